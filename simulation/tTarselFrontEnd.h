/*
 * Turns the programmed scan list into samples for the input FIFO. Register writes set up the list
 * and the modes, `sample` and `store` are the two steps of a conversion, and `taken_` keeps the
 * readings between them.
 */
#pragma once

#include <optional>
#include <vector>

#include "simulation/tAITiming.h"
#include "simulation/tAnalogModel.h"
#include "simulation/tTarselAIFIFO.h"

namespace nSimulation {

// Scan list, ranges and input sources of the newer boards; fills the FIFO.
class tTarselFrontEnd : public iConverter {
  public:
    tTarselFrontEnd(const tModelRecord& model, tAnalogModel& analog, tTarselAIFIFO& fifo);

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value);
    void holdListBusy(bool on) { listBusy_.hold(on); }
    void holdModeBusy(bool on) { modeBusy_.hold(on); }

    void sample(u64 now) override;
    void store() override;
    // A scan makes one sample for each list entry, so an empty list gives 0.
    u32 getSampleCount() const override { return static_cast<u32>(list_.size()); }

  private:
    void setModes(u32 value);
    void prepare();

    const u32 rampMask_;
    tAnalogModel& analog_;
    tTarselAIFIFO& fifo_;
    std::vector<tAnalogView> list_;
    std::vector<u16> taken_;  // by the conversion under way
    u32 preparedVersion_ = 0;
    u32 nextChannel_ = 0;
    u32 inputCode_ = 0;
    bool isMode14_ = false, isMode15_ = false;
    tSettlingBit listBusy_, modeBusy_;
};

}  // namespace nSimulation
