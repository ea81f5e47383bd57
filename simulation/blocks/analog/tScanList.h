#pragma once

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "simulation/blocks/analog/tAITiming.h"
#include "simulation/blocks/analog/tAnalogModel.h"

namespace nSimulation {

// The converters with the list of what they see; fills the FIFO.
template <class FIFO>
class tScanList final : public iConverter {
  public:
    tScanList(const tModelRecord& model, tAnalogModel& analog, FIFO& fifo)
        : model_(model), analog_(analog), fifo_(fifo) {
        constexpr u32 kMostEntries = 16;  // so that a store to a register needs no memory
        entries_.reserve(kMostEntries);
        underWay_.reserve(kMostEntries * (model.lag + 1));
    }

    void append(const tAnalogView& entry) {
        entries_.push_back(entry);
        underWay_.resize(entries_.size() * (model_.lag + 1));
        analog_.setRangeEnd(entry.channel, entry.rangeEnd);
    }
    void clear() {
        entries_.clear();
        hasTaken_ = false;
        lagging_ = 0;
    }
    template <class Change>
    void changeAll(Change&& change) {
        std::ranges::for_each(entries_, change);
        preparedVersion_ = ~analog_.getVersion();
    }
    void setLeftJustified(bool on) { factor_ = on ? 4 : 1; }

    void sample(u64 now) override {
        if (std::exchange(preparedVersion_, analog_.getVersion()) != analog_.getVersion()) {
            for (tAnalogView& entry : entries_)
                analog_.prepare(entry);
        }
        u16* sample = getScan();
        for (const tAnalogView& entry : entries_)
            *sample++ = static_cast<u16>(analog_.convert(entry, now) * factor_);
        hasTaken_ = true;
    }
    void store() override {
        if (!std::exchange(hasTaken_, false))
            return;
        scan_ = scan_ == model_.lag ? 0 : scan_ + 1;  // the oldest
        if (lagging_ < model_.lag) {
            ++lagging_;
            return;
        }
        const u64 rampMask = (u32{1} << (model_.inputBits - 1)) - 1;
        for (const u16 sample : std::span(getScan(), entries_.size()))
            fifo_.put(analog_.isRamp() ? static_cast<u16>(fifo_.getSampleNumber() & rampMask) : sample);
    }
    u32 getSampleCount() const override { return static_cast<u32>(entries_.size()); }

  private:
    u16* getScan() { return underWay_.data() + scan_ * entries_.size(); }

    const tModelRecord& model_;
    tAnalogModel& analog_;
    FIFO& fifo_;
    std::vector<tAnalogView> entries_;
    std::vector<u16> underWay_;  // a ring of scans inside the converters
    u32 scan_ = 0;               // its place for the next one
    u32 lagging_ = 0;            // scans in it
    bool hasTaken_ = false;
    u32 preparedVersion_ = 0;
    i32 factor_ = 1;
};

}  // namespace nSimulation
