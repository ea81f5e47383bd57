#pragma once

#include <algorithm>
#include <utility>

#include "kvhostp/tPlatformClock.h"
#include "simulation/blocks/tSignals.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

constexpr u32 kOlderCounterMask = 0xFFFFFF;

// `from` and `count` intervals more; never when no clock gets there.
constexpr u64 addIntervals(u64 from, u64 count, u64 interval) {
    u64 duration = 0, time = 0;
    if (__builtin_mul_overflow(count, interval, &duration) || __builtin_add_overflow(from, duration, &time))
        return tPlatformClock::kNever;
    return time;
}

// Counts ticks of a clock down: by time where its rate is known, by events where it is a line.
class tIntervalCounter {
  public:
    explicit tIntervalCounter(const tSignals& signals) : signals_(signals) {}

    // Due after `ticks` ticks from now. The timebase counts as it is now, until the next start.
    void start(u32 source, u64 ticks, u64 now) {
        source_ = source;
        tickTime_ = signals_.getTickTime(source);
        isRunning_ = true;
        count(ticks, now);
    }
    void restart(u64 ticks, u64 now) { count(ticks, now); }
    void stop() {
        isRunning_ = false;
        due_ = tPlatformClock::kNever;
    }
    // A paused counter keeps what is left of its interval.
    void setPaused(bool on, u64 now) {
        if (on == isPaused_)
            return;
        isPaused_ = on;
        if (!isRunning_ || tickTime_ == 0)
            return;
        if (on)
            rest_ = std::exchange(due_, tPlatformClock::kNever) - now;
        else
            due_ = now + rest_;
    }
    // One tick by event; true: it was the last.
    bool tick() { return isRunning_ && !isPaused_ && tickTime_ == 0 && --rest_ == 0; }

    bool isRunning() const { return isRunning_; }
    u32 getSource() const { return source_; }
    u64 getDue() const { return due_; }  // kNever while paused or counting events
    u64 getTime(u64 ticks) const { return ticks * tickTime_; }

  private:
    void count(u64 ticks, u64 now) {
        rest_ = tickTime_ == 0 ? ticks : ticks * tickTime_;
        due_ = tickTime_ == 0 || isPaused_ ? tPlatformClock::kNever : now + rest_;
    }

    const tSignals& signals_;
    u64 due_ = tPlatformClock::kNever;
    u64 rest_ = 0;  // ticks while counting events, nanoseconds while paused
    u64 tickTime_ = 0;
    u32 source_ = 0;
    bool isRunning_ = false;
    bool isPaused_ = false;
};

}  // namespace nSimulation
