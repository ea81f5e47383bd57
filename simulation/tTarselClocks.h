#pragma once

#include <algorithm>
#include <optional>

#include "simulation/tSettlingBit.h"
#include "simulation/tSignals.h"

namespace nSimulation {

// The clocks of the newer boards beside the sample clocks: PLL, frequency output, 10 MHz for the lines.
class tTarselClocks {
  public:
    explicit tTarselClocks(tSignals& signals) : signals_(signals) {}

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
