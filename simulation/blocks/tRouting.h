#pragma once

#include <array>

#include "simulation/blocks/tSignals.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// The registers for PFI and trigger lines, by the newer boards' offsets: direction, signals, filters.
class tRouting {
  public:
    tRouting(const tModelRecord& model, tSignals& signals) : model_(model), signals_(signals) {}

    bool write(u32 key, u32 value);
    void offerTimebase(bool on);  // older boards: on trigger line 7

  private:
    void setFilters(tLines lines, u32 count, u32 value);
    void routePFI();
    void routeTriggers();
    bool isPFIOutput(u32 line) const;

    const tModelRecord& model_;
    tSignals& signals_;
    u32 pfiOutputs_ = 0, triggerOutputs_ = 0;  // masks
    std::array<u32, 6> pfiSignals_{};          // three lines each
    std::array<u32, 2> triggerSignals_{};      // four lines each
    bool areFixedOutputsOn_ = false;
};

}  // namespace nSimulation
