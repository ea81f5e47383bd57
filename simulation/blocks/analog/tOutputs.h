#pragma once

#include <array>
#include <optional>
#include <vector>

#include "simulation/blocks/analog/tAOTiming.h"
#include "simulation/blocks/analog/tAnalogModel.h"
#include "simulation/blocks/tSampleFIFO.h"
#include "simulation/blocks/tSparseArray.h"

namespace nSimulation {

// What the analog outputs of both generations have: DACs, and the timing chip's FIFO of samples.
class tOutputs : public iOutputs {
  public:
    std::vector<tUpdate> takeUpdates() { return updates_.take(); }

    void update(u64 now) override;
    u32 getFIFOStatus() const override;
    u32 getSampleCount() const override { return fifo_.getCount(); }
    u32 getSamplesToRequest() const override;
    bool isRequesting() const override { return request_ == kBelowHalfUntilFull ? isRefilling_ : isLow(); }

    bool writeFIFOControl(u32 key, u32 value);  // by the newer boards' offsets
    void setDMAChannel(std::optional<u32> channel) { channel_ = channel; }
    std::optional<u32> getDMAChannel() const { return isDMAOn_ ? channel_ : std::nullopt; }
    template <class F>
    void fill(F&& take) {
        fifo_.fill(take);
        updateRefilling();
    }

  protected:
    struct tDAC {
        u32 code = 0, waitingCode = 0;
        bool isTimed = false, isBipolar = false;
        f64 span = 0, offset = 0;  // volts
    };

    tOutputs(const tModelRecord& model, u32 fifoDepth, tAnalogModel& analog)
        : model_(model), fifo_(fifoDepth), analog_(analog) {}

    void store(u32 channel, u32 code);
    void show(u32 channel);
    void setAllAtZero(bool on);
    void updateRefilling();

    const tModelRecord& model_;
    std::array<tDAC, tAnalogModel::kOutputs> dacs_;
    tSampleFIFO<u16> fifo_;

  private:
    enum tRequest { kWhileEmpty, kBelowHalf, kWhileNotFull, kBelowHalfUntilFull };

    i32 getValue(const tDAC& dac) const;
    bool isLow() const { return tOutputs::getSamplesToRequest() == 0; }

    tAnalogModel& analog_;
    bool areAllAtZero_ = !model_.isOlder();
    tRequest request_ = kWhileEmpty;
    bool isRefilling_ = true;  // kBelowHalfUntilFull: since it was below half
    std::optional<u32> channel_;
    bool isDMAOn_ = false;
    tRecording<tUpdate> updates_;
};

}  // namespace nSimulation
