#pragma once

#include <array>

#include "simulation/tModelRecord.h"
#include "simulation/tSignals.h"

namespace nSimulation {

// The newer boards' registers for PFI and trigger lines: direction, signals, filters.
class tTarselRouting {
  public:
    tTarselRouting(const tModelRecord& model, tSignals& signals) : model_(model), signals_(signals) {}

    bool write(u32 key, u32 value);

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
