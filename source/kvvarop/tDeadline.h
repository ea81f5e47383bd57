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

    // The time of the timebase, in its resolution unit, and when this was last asked or started.
    static u64 getNow();
    static tTimerTimeUnit getUnit() { return tTimerTimebaseEfficient().getResolutionUnit(); }
    u64 getLastLook() const { return lastLook_; }

  protected:
    void turnBack(u64 time) { start_ += time; }  // no more than has elapsed, in the timebase's unit

  private:
    u64 getRunTime(i32* code) const;

    u64 start_ = 0;
    u64 accumulated_ = 0;  // both in the timebase's resolution unit
    mutable u64 lastLook_ = 0;
    bool isRunning_ = false;
};

// A limit on a stopwatch: arm it, start it, then ask or wait.
class tTimeLimit : public tStopwatch {
  public:
    void arm(u64 duration, u32 unit, i32* code);
    bool isLimitReached(i32* code) const;  // true with an error in the code
    bool waitUntilExpired(i32* code) const;
    u64 remaining(u32 unit, i32* code) const;

  protected:
    // From a limit that was reached some time ago to one that is as far ahead, at least far enough for a scan
    // and at most as far as at first.
    void putOff(i32* code);

  private:
    u64 limit_ = 0;
    u32 limitUnit_ = 0;
};

// The time-out of a read or a wait. For each one: setTimeout, reset, startIfFinite, then endsLooking or
// waitTimeout as it loops. Without startIfFinite the time begins with the first endsLooking, so that whoever
// finds enough at the first look does not ask for the time.
class tDeadline : public tTimeLimit {
  public:
    static constexpr u32 kNever = 0xFFFFFFFF;

    void setTimeout(u32 timeout, u32 unit, i32* code);  // 0 expires at once, kNever never
    void reset();
    void startIfFinite(i32* code);
    // The scan of a clock that has come takes only microseconds, and gets them also with a time-out of 0.
    void allowForScan(i32* code);
    bool isExpired(i32* code) const;
    // To be asked after each look at the board that has found too little: whether to give up. A thread that
    // was held up sees no time-out that never was: it gets the time that it has lost, once and up to the
    // time-out, and the last look comes after the time. A time-out of 0 allows one look.
    bool endsLooking(i32* code);
    bool isLastLook() const { return isLastLook_; }
    u32 waitTimeout(i32* code) const;  // for the platform's waits, in milliseconds

  private:
    enum class tMode { atOnce, never, finite };
    tMode mode_ = tMode::never;
    bool isPutOff_ = false;
    bool isLastLook_ = false;  // the next one
};

}  // namespace nSylP100
