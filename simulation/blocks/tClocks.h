#pragma once

#include <algorithm>
#include <optional>

#include "simulation/blocks/tSettlingBit.h"
#include "simulation/blocks/tSignals.h"

namespace nSimulation {

// The clocks beside the sample clocks: frequency output, and on the newer boards PLL and 10 MHz for the
// lines.
class tClocks {
  public:
    explicit tClocks(tSignals& signals) : signals_(signals) {}

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value, u64 now);
    void setReferenceClock(bool present);
    void holdLock(bool on) { isLocked_.hold(on); }

    u64 getNext() const { return std::min(frequencyOutput_.due, clock_.due); }
    void run(u64 now);
    void follow(u64 now);  // ticks only while somebody follows

  private:
    struct tTicker {
        tSignal signal;
        u64 period;  // nanoseconds; 0: off
        u64 due = tPlatformClock::kNever;

        void follow(const tSignals& signals, u64 now);
        void run(tSignals& signals, u64 now);
    };
    void updateLock();

    tSignals& signals_;
    tTicker frequencyOutput_{kFrequencyOutput, 0};
    tTicker clock_{k10MHzClock, 100};
    bool isReferenceSelected_ = false, isPLLRunning_ = false, isReferencePresent_ = true;
    tSettlingBit isLocked_;
};

}  // namespace nSimulation
