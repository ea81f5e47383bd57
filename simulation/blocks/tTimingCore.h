#pragma once

#include <array>
#include <optional>

#include "simulation/blocks/analog/tAITiming.h"
#include "simulation/blocks/analog/tAOTiming.h"
#include "simulation/blocks/digital/tCounter.h"

namespace nSimulation {

constexpr u32 kPassThrough = 1 << 0;  // in both status words of the older boards: a line from beside the chip

// The timing chip that both generations share: analog input and output, two counters, and the interrupt
// groups of its two status words. Registers go by the newer boards' offsets; the time is that of the access.
class tTimingCore {
  public:
    tTimingCore(const tModelRecord& model, tSignals& signals, iConverter& converter, iOutputs& outputs);

    std::optional<u32> read(u32 key, u64 now);
    bool write(u32 key, u32 value, u64 now);

    void onSource(u32 code, tEvent event, u64 now);
    bool isWatching(u32 source) const;
    bool isAwaiting(u32 source) const;  // an event of it may bring an enabled interrupt
    u64 getNext() const;
    void run(u64 now);  // one thing that is due
    u64 getNextReport() const;

    tAITiming& getAI() { return ai_; }
    const tAITiming& getAI() const { return ai_; }
    tAOTiming& getAO() { return ao_; }
    const tAOTiming& getAO() const { return ao_; }
    tCounter& getCounter(u32 number) { return counters_[number]; }
    tInterruptGroup& getGroupA() { return groupA_; }
    const tInterruptGroup& getGroupA() const { return groupA_; }
    tInterruptGroup& getGroupB() { return groupB_; }
    bool isLineUp() const { return groupA_.isLineUp() || groupB_.isLineUp(); }

  private:
    void reset(u32 value);
    bool writeCounter(u32 key, u32 value, u64 now);

    tInterruptGroup groupA_, groupB_;
    tSignals& signals_;
    tAITiming ai_;
    tAOTiming ao_;
    std::array<tCounter, 2> counters_;
};

}  // namespace nSimulation
