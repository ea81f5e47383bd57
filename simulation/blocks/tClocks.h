#pragma once

#include <algorithm>
#include <optional>

#include "simulation/blocks/tSettlingBit.h"
#include "simulation/blocks/tSignals.h"

namespace nSimulation {

// The clocks beside the sample clocks: where the timebase comes from, frequency output, and on the newer
// boards PLL and 10 MHz for the lines. A reference that is present has the rate that the board expects,
// unless the test has put a clock on its line.
class tClocks {
  public:
    explicit tClocks(tSignals& signals) : signals_(signals) {}

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value, u64 now);
    void setReferenceClock(bool present);
    void takeTimebaseFromLine(bool on) { isTimebaseFromLine_ = on; }  // older boards: trigger line 7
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
    bool canLock() const;
    u64 findTick() const;

    tSignals& signals_;
    tTicker frequencyOutput_{kFrequencyOutput, 0};
    tTicker clock_{k10MHzClock, 100};
    bool isReferenceSelected_ = false, isPLLRunning_ = false, isReferencePresent_ = true;
    bool isTimebaseFromLine_ = false;
    u32 reference_ = kOwnSource, multiplier_ = 0;  // of the PLL
    tSettlingBit isLocked_;
};

}  // namespace nSimulation
