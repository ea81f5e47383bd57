#pragma once

#include <optional>

#include "simulation/blocks/tSignals.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// Static port lines, and the newer boards' change detection over port and PFI lines.
class tPort {
  public:
    tPort(const tModelRecord& model, tSignals& signals);

    std::optional<u32> read(u32 key) const;
    bool write(u32 key, u32 value);

    void setLevels(u32 levels);
    void setOutputs(u32 lines);
    void setCorrelatedLines(u32 lines);
    u32 getPins() const { return signals_.getPins(tLines::kPort) & lines_; }
    void setCorrelatedOutput(u8 levels);  // drives the lines that belong to it
    void onLine(u32 line, tEvent event);
    bool isAwaited() const { return enabled_ != 0; }
    bool isLineUp() const { return ((changed_ | changedAgain_) & enabled_) != 0; }

  private:
    void drive();
    void note(u32 mask);

    const u32 lines_;  // mask of those that the board has
    const bool isOlder_;
    tSignals& signals_;
    u32 levels_ = 0, outputs_ = 0;
    u32 correlatedLines_ = 0, correlatedLevels_ = 0;
    // Change words: port lines, then PFI lines from bit 8 up.
    u32 rising_ = 0, falling_ = 0, enabled_ = 0;
    u32 changed_ = 0, changedAgain_ = 0;
};

}  // namespace nSimulation
