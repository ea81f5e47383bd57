#pragma once

#include <optional>

#include "simulation/tAITiming.h"

namespace nSimulation {

// The timing chip that both generations share: analog input and output, counters, and the interrupt groups of
// its two status words. Registers go by the newer boards' offsets; the time is that of the access.
class tTimingCore {
  public:
    tTimingCore(const tModelRecord& model, tSignals& signals, iConverter& converter);

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value, u64 now);

    void onSource(u32 code, tEvent event, u64 now) { ai_.onSource(code, event, now); }
    u64 getNext() const { return ai_.getNext(); }
    void run(u64 now) { ai_.run(now); }  // one thing that is due

    tAITiming& getAI() { return ai_; }
    const tAITiming& getAI() const { return ai_; }
    tInterruptGroup& getGroupA() { return groupA_; }
    bool isLineUp() const { return groupA_.isLineUp() || groupB_.isLineUp(); }

  private:
    tInterruptGroup groupA_, groupB_;
    tSignals& signals_;
    tAITiming ai_;
};

}  // namespace nSimulation
