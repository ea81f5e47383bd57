#pragma once

#include "kvhostp/timebase.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

inline constexpr i32 kStatusNotRunning = -50104;
inline constexpr i32 kStatusWrongMoment = -50006;  // runs already, does not run, or may not sleep now
inline constexpr i32 kStatusClockWentBack = 50202;

// Elapsed time on one of the platform's timebases. A stopwatch belongs to one thread of control.
template <class Timebase>
class tStopwatchOn {
  public:
    void start(i32* code);
    i32 stop(i32* code);  // acts with an error in the code too
    void reset() { *this = {}; }
    u64 elapsed(u32 unit, i32* code) const;
    bool isRunning() const { return isRunning_; }

  private:
    static u64 getNow() { return Timebase{}.getCounter() * Timebase{}.getResolution(); }
    u64 getRunTime(i32* code) const;

    u64 start_ = 0;
    u64 accumulated_ = 0;  // both in the timebase's resolution unit
    bool isRunning_ = false;
};

// A limit on a stopwatch: arm it, start it, then ask or wait.
template <class Timebase, class TimeWaster>
class tTimeLimitOn : public tStopwatchOn<Timebase> {
  public:
    void arm(u64 duration, u32 unit, i32* code);
    bool isLimitReached(i32* code) const;  // true with an error in the code
    bool waitUntilExpired(i32* code) const;
    u64 remaining(u32 unit, i32* code) const;

  private:
    u64 limit_ = 0;
    u32 limitUnit_ = 0;
};

using tStopwatch = tStopwatchOn<tTimerTimebaseEfficient>;
using tTimeLimit = tTimeLimitOn<tTimerTimebaseEfficient, tTimerTimeWasterSleep>;
// For delays too short to give up the processor.
using tDeadlineTimer = tTimeLimitOn<tTimerTimebasePrecise, tTimerTimeWasterSpin>;

// The time-out of a read or a wait. For each one: setTimeout, reset, startIfFinite, then isExpired or
// waitTimeout as it loops.
class tDeadline : public tTimeLimit {
  public:
    static constexpr u32 kNever = 0xFFFFFFFF;

    void setTimeout(u32 timeout, u32 unit, i32* code);  // 0 expires at once, kNever never
    void reset();
    void startIfFinite(i32* code);
    bool isExpired(i32* code) const;
    u32 waitTimeout(i32* code) const;  // for the platform's waits, in milliseconds

  private:
    enum class tMode { atOnce, never, finite };
    tMode mode_ = tMode::never;
};

template <class Timebase>
void tStopwatchOn<Timebase>::start(i32* code) {
    if (hasFailed(code))
        return;
    if (isRunning_) {
        setCode(code, kStatusWrongMoment);
        return;
    }
    start_ = getNow();
    isRunning_ = true;
}

template <class Timebase>
i32 tStopwatchOn<Timebase>::stop(i32* code) {
    i32 ownCode = 0;
    if (code == nullptr)
        code = &ownCode;
    if (isRunning_)
        accumulated_ += getRunTime(code);
    else
        setCode(code, kStatusWrongMoment);
    start_ = 0;
    isRunning_ = false;
    return *code;
}

template <class Timebase>
u64 tStopwatchOn<Timebase>::elapsed(u32 unit, i32* code) const {
    if (hasFailed(code))
        return 0;
    const u64 time = accumulated_ + (isRunning_ ? getRunTime(code) : 0);
    return nSylRLP100::convertTimeUnits(time, Timebase{}.getResolutionUnit(), unit, code);
}

template <class Timebase>
u64 tStopwatchOn<Timebase>::getRunTime(i32* code) const {
    const u64 now = getNow();
    if (now >= start_)
        return now - start_;
    setCode(code, kStatusClockWentBack);
    return 0;
}

template <class Timebase, class TimeWaster>
void tTimeLimitOn<Timebase, TimeWaster>::arm(u64 duration, u32 unit, i32* code) {
    if (hasFailed(code))
        return;
    if (this->isRunning()) {
        setCode(code, kStatusWrongMoment);
        return;
    }
    // The clock may be about to tick, so the limit is one step later than asked for. A duration finer than
    // the clock was rounded down besides, which shows only when it comes out as whole steps.
    const Timebase timebase;
    const u64 step = timebase.getResolution();
    const u32 clockUnit = timebase.getResolutionUnit();
    const u64 ticks = nSylRLP100::convertTimeUnits(duration, unit, clockUnit, code);
    limit_ = step + ticks;
    if (unit < clockUnit && ticks % step == 0)
        limit_ += step;
    if (limit_ < ticks)
        limit_ = ticks;
    limitUnit_ = clockUnit;
}

template <class Timebase, class TimeWaster>
bool tTimeLimitOn<Timebase, TimeWaster>::isLimitReached(i32* code) const {
    return hasFailed(code) || this->elapsed(limitUnit_, code) >= limit_;
}

template <class Timebase, class TimeWaster>
bool tTimeLimitOn<Timebase, TimeWaster>::waitUntilExpired(i32* code) const {
    if (hasFailed(code))
        return false;
    if (!this->isRunning()) {
        setCode(code, kStatusNotRunning);
        return false;
    }
    const TimeWaster waster;
    while (!isLimitReached(code)) {
        if (!waster.maySleepNow()) {
            setCode(code, kStatusWrongMoment);
            return false;
        }
        waster.sleep(remaining(waster.getResolutionUnit(), code));
    }
    return !hasFailed(code);
}

template <class Timebase, class TimeWaster>
u64 tTimeLimitOn<Timebase, TimeWaster>::remaining(u32 unit, i32* code) const {
    const u64 limit = nSylRLP100::convertTimeUnits(limit_, limitUnit_, unit, code);
    const u64 elapsed = this->elapsed(unit, code);
    return hasFailed(code) || elapsed >= limit ? 0 : limit - elapsed;
}

}  // namespace nSylP100
