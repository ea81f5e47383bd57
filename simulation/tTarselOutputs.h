/*
 * Keeps the state of the analog outputs and offers it to three sides: `write` for the registers,
 * the `iOutputs` methods for the timing, and `getDMAChannel` with `fill` for DMA. They all meet in
 * the FIFO and the DAC records.
 */
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "simulation/tAOTiming.h"
#include "simulation/tAnalogModel.h"
#include "simulation/tSampleFIFO.h"

namespace nSimulation {

// The analog outputs of the newer boards: DACs, their settings, and the FIFO of timed samples.
class tTarselOutputs : public iOutputs {
  public:
    tTarselOutputs(const tModelRecord& model, tAnalogModel& analog);

    bool write(u32 key, u32 value);
    std::vector<tUpdate> takeUpdates();

    bool fetch(u32 samples) override;
    void update(u64 now) override;
    u32 getFIFOStatus() const override;
    u32 getSampleCount() const override { return fifo_.getCount(); }
    u32 getSamplesToRequest() const override;
    // Three modes follow from the present count alone; the fourth needs the memory in
    // `isRefilling_`.
    bool isRequesting() const override { return request_ == kBelowHalfUntilFull ? isRefilling_ : isLow(); }

    // None while DMA is off, even if a channel has been selected.
    std::optional<u32> getDMAChannel() const { return isDMAOn_ ? channel_ : std::nullopt; }
    template <class F>
    void fill(F&& take) {
        fifo_.fill(take);
        updateRefilling();
    }

  private:
    static constexpr u32 kPlaces = 16;
    // The order counts: `write` casts a two-bit register field to this type.
    enum tRequest { kWhileEmpty, kBelowHalf, kWhileNotFull, kBelowHalfUntilFull };

    struct tDAC {
        // `code` is what the output shows, `waitingCode` what the next `update` gives a timed
        // channel.
        u32 code = 0, waitingCode = 0;
        u8 settings = 0;
        bool isDivided = false;

        bool isTimed() const { return (settings >> 6 & 1) != 0; }
        i32 getValue() const;
        f64 getVolts() const;
    };

    void store(u32 channel, u32 code);
    void show(u32 channel);
    void updateRefilling();
    bool isLow() const { return getSamplesToRequest() == 0; }

    const u32 dacCount_;
    tAnalogModel& analog_;
    // The size is the same for all models; only the first `dacCount_` are put out.
    std::array<tDAC, tAnalogModel::kOutputs> dacs_;
    std::array<u8, kPlaces> places_;  // of a channel in a set of samples
    // Outputs stay at 0 V until a write to 0x0A3 clears bit 0.
    bool areAllAtZero_ = true;

    tSampleFIFO<u16> fifo_{8191};
    tRequest request_ = kWhileEmpty;
    bool isRefilling_ = true;  // kBelowHalfUntilFull: since it was below half
    std::optional<u32> channel_;
    bool isDMAOn_ = false;

    std::vector<tUpdate> updates_;
};

}  // namespace nSimulation
