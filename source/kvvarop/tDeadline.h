#pragma once

#include "kvhostp/timebase.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// Elapsed time. A stopwatch belongs to one thread of control.
class tStopwatch {
  public:
    void start(i32* code);
    i32 stop(i32* code);  // acts with an error in the code too
    void reset() { *this = {}; }
    u64 elapsed(u32 unit, i32* code) const;
    bool isRunning() const { return isRunning_; }

  private:
    u64 getRunTime(i32* code) const;

    u64 start_ = 0;
    u64 accumulated_ = 0;  // both in the timebase's resolution unit
    bool isRunning_ = false;
};

// A limit on a stopwatch: arm it, start it, then ask or wait.
class tTimeLimit : public tStopwatch {
  public:
    void arm(u64 duration, u32 unit, i32* code);
    bool isLimitReached(i32* code) const;  // true with an error in the code
    bool waitUntilExpired(i32* code) const;
    u64 remaining(u32 unit, i32* code) const;

  private:
    u64 limit_ = 0;
    u32 limitUnit_ = 0;
};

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

}  // namespace nSylP100
