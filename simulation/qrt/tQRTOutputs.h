#pragma once

#include "simulation/blocks/analog/tOutputs.h"
#include "simulation/qrt/tOutputRing.h"

namespace nSimulation {

// The high-speed output block of the older boards. Its samples come from the FIFO beside the timing chip, or
// from the FPGA's ring.
class tQRTOutputs final : public tOutputs {
  public:
    tQRTOutputs(const tModelRecord& model, tAnalogModel& analog);

    std::optional<u32> read(u32 key) const { return hasRing_ ? ring_.read(key) : std::nullopt; }
    bool write(u32 key, u32 value);
    tOutputRing& getRing() { return ring_; }
    const tOutputRing& getRing() const { return ring_; }

    bool fetch(u32 samples) override;
    u32 getFIFOStatus() const override { return hasRing_ ? 1 << 12 : tOutputs::getFIFOStatus(); }
    u32 getSampleCount() const override { return hasRing_ ? ring_.getCount() : fifo_.getCount(); }
    bool isRequesting() const override { return !hasRing_ && tOutputs::isRequesting(); }

    std::optional<u32> getDMAChannel() const {
        return !hasRing_ || ring_.isDMAOn() ? tOutputs::getDMAChannel() : std::nullopt;
    }
    template <class F>
    void fill(F&& take) {
        if (hasRing_)
            ring_.fill(take);
        else
            tOutputs::fill(take);
    }

  private:
    bool writeBehindPort(u32 value);
    void configure(u32 value);

    const bool hasRing_;
    tOutputRing ring_;
    u32 address_ = 0;
    u32 timed_ = 0, immediate_ = 0;  // masks of channels
    std::array<u8, 16> list_{};      // the channel of each sample of a fetch
    u32 listSize_ = 0;
};

}  // namespace nSimulation
