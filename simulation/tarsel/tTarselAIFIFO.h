#pragma once

#include <array>
#include <optional>

#include "simulation/blocks/tSettlingBit.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// The FIFO between the converters and the bus, with its interrupt register.
class tTarselAIFIFO {
  public:
    tTarselAIFIFO(const tModelRecord& model, const tBoardTime& time)
        : depth_(model.inputFIFOWords), emptyRequest_(time) {}

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value);
    void holdEmptyRequest(bool on) { emptyRequest_.hold(on); }

    void put(u16 sample);
    void forceOverflow() { hasOverflowed_ = true; }
    u64 getSampleNumber() const { return sampleNumber_; }  // since the FIFO was emptied

    bool isLineUp() const { return isMasterOn_ && isAnyAsserted(); }

    // How many samples are still to come until an enabled interrupt; 0: none will.
    u64 getSamplesToInterrupt() const;

    // DMA: everything goes while the FIFO holds its DMA level.
    bool isDMAOn() const { return true; }
    u64 getSamplesToTransfer() const;  // still to come until then
    u32 getCount() const { return count_; }
    u32 getDepth() const { return depth_; }
    bool isEmpty() const { return count_ == 0; }
    u16 getFirstSample() const;
    void dropFirstSample();
    template <class F>
    void transfer(F&& give);  // give(data, bytes) answers the bytes taken

  private:
    static constexpr u32 kSize = 8192;
    static u32 atLeastOne(u32 level) { return level == 0 ? 1 : level; }

    u64 getSamplesTo(u32 level) const;
    void putWord(u32 word);
    u32 takeWord();
    void drop(u32 words);
    void command(u32 value);
    void setInterrupts(u32 value);
    void empty();
    bool isDataAsserted() const { return count_ >= atLeastOne(dataLevel_); }
    bool isAnyAsserted() const {
        return (isDataEnabled_ && isDataAsserted()) || (isOverflowEnabled_ && hasOverflowed_);
    }

    const u32 depth_;               // in words
    std::array<u32, kSize> words_;  // the earlier sample in the lower half, as memory wants it
    u32 first_ = 0;
    u32 count_ = 0;
    u32 bytesGone_ = 0;  // of the first word, by DMA
    std::optional<u16> single_;
    u64 sampleNumber_ = 0;

    u32 dataLevel_ = 0, dmaLevel_ = 0;
    bool isSingleInWord_ = false;  // one sample for each word
    tSettlingBit emptyRequest_;
    bool isEmptyRequested_ = false;

    bool hasOverflowed_ = false;
    bool isDataEnabled_ = false, isOverflowEnabled_ = false, isMasterOn_ = false;
};

template <class F>
void tTarselAIFIFO::transfer(F&& give) {
    std::array<u16, 512> samples;
    while (count_ > 0) {
        u32 words = count_ < kSize - first_ ? count_ : kSize - first_;
        u32 moved = 0;
        if (isSingleInWord_) {
            words = words < samples.size() ? words : samples.size();
            for (u32 i = 0; i < words; ++i)
                samples[i] = static_cast<u16>(words_[first_ + i]);
            moved = give(samples.data(), words * 2) / 2;
        } else {
            const u8* data = reinterpret_cast<const u8*>(&words_[first_]);
            const u32 gone = bytesGone_ + give(data + bytesGone_, words * 4 - bytesGone_);
            moved = gone / 4;
            bytesGone_ = gone % 4;
        }
        const u32 rest = bytesGone_;
        drop(moved);
        bytesGone_ = rest;
        if (moved < words)
            return;
    }
}

}  // namespace nSimulation
