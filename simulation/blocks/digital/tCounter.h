#pragma once

#include "simulation/blocks/tInterruptGroup.h"
#include "simulation/blocks/tSampleFIFO.h"
#include "simulation/blocks/tSignals.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

// Events of a counter in its status word; a stored count is read elsewhere and stands above the word.
enum tCounterEvent : u32 { kCounterTC = 1 << 3, kCountStored = 1 << 16 };

// A general counter. With a clock of known rate the count follows from the time, and only its end is an
// event.
class tCounter {
  public:
    tCounter(const tModelRecord& model, tSignal output, tInterruptGroup& events, tSignals& signals);

    // Registers by role, as the two counters have offsets of their own.
    void command(u32 value, u64 now);
    void setMode(u32 value, u64 now);
    void setSources(u32 value, u64 now);
    void setLoadA(u32 value) { loadA_ = value; }
    void setLoadB(u32 value) { loadB_ = value; }
    void setStoring(u32 value);
    u32 getCount(u64 now) const;
    bool hasStored() const { return (events_.get() & kCountStored) != 0; }
    void reset();

    void onSource(u32 code, tEvent event, u64 now);
    bool isWatching(u32 source) const;
    void run(u64 now);  // the end that is due
    u64 getNext() const { return due_; }
    u64 getNextReport() const { return events_.isAwaited(kCounterTC) ? due_ : tPlatformClock::kNever; }

    tSampleFIFO<u32>& getStored() { return stored_; }  // counts on their way to DMA

  private:
    enum tGate : u32 { kNoGate, kWhileActive, kStartsAtEdge };

    void settle(u64 now);    // brings the count to the present
    void schedule(u64 now);  // counts on from here, as armed and gated
    void finish();
    void store(u64 now);
    bool isCounting() const { return isArmed_ && isGateOpen_; }
    u64 getStepsToEnd() const { return isUp_ ? mask_ - count_ : count_; }

    const u32 mask_;
    const u32 ownTickTime_;  // half nanoseconds
    const tSignal output_;
    tInterruptGroup& events_;
    tSignals& signals_;

    tSelection source_, gate_;
    tGate gateMode_ = kNoGate;
    u32 loadA_ = 0, loadB_ = 0;
    bool isUp_ = false, stopsAtEnd_ = false, alternatesLoads_ = false, storesByDMA_ = false;
    bool togglesOutput_ = false;

    bool isArmed_ = false, isGateOpen_ = false, isLoadBNext_ = false, isOutputHigh_ = false;
    u32 count_ = 0;
    u32 tickTime_ = 0;    // half nanoseconds; 0: counts events
    u64 lastStepAt_ = 0;  // half nanoseconds
    u64 due_ = tPlatformClock::kNever;
    tSampleFIFO<u32> stored_{1023};
};

}  // namespace nSimulation
