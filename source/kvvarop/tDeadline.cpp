/*
 * Measures time for waits in three layers: a stopwatch that adds up its runs, a limit on it, and a
 * time-out that may also be zero or endless. Times are kept in the timebase's unit and converted
 * when asked for. Errors travel through the code pointer, and start and arm do nothing once it
 * holds one. A loop calls endsLooking after each vain look; the first call starts a finite
 * time-out that is not yet running.
 */
#include "kvvarop/tDeadline.h"

#include <algorithm>
#include <utility>

namespace nSylP100 {

namespace {

constexpr tTimerTimebaseEfficient kTimebase{};

}  // namespace

// ---- The stopwatch

u64 tStopwatch::getNow() {
    return kTimebase.getCounter() * kTimebase.getResolution();
}

void tStopwatch::start(i32* code) {
    if (hasFailed(code))
        return;
    if (isRunning_) {
        setCode(code, kStatusWrongMoment);
        return;
    }
    start_ = lastLook_ = getNow();
    isRunning_ = true;
}

i32 tStopwatch::stop(i32* code) {
    i32 ownCode = 0;
    // With a null pointer from the caller, the local code carries the result that is returned.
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

u64 tStopwatch::elapsed(u32 unit, i32* code) const {
    if (hasFailed(code))
        return 0;
    const u64 time = accumulated_ + (isRunning_ ? getRunTime(code) : 0);
    return nSylRLP100::convertTimeUnits(time, kTimebase.getResolutionUnit(), unit, code);
}

u64 tStopwatch::getRunTime(i32* code) const {
    const u64 now = lastLook_ = getNow();
    if (now >= start_)
        return now - start_;
    setCode(code, kStatusClockWentBack);
    return 0;
}

// ---- The limit

void tTimeLimit::arm(u64 duration, u32 unit, i32* code) {
    if (hasFailed(code))
        return;
    if (isRunning()) {
        setCode(code, kStatusWrongMoment);
        return;
    }
    // The clock may be about to tick, so the limit is one step later than asked for. A duration finer than
    // the clock was rounded down besides, which shows only when it comes out as whole steps.
    const u64 step = kTimebase.getResolution();
    const u32 clockUnit = kTimebase.getResolutionUnit();
    const u64 ticks = nSylRLP100::convertTimeUnits(duration, unit, clockUnit, code);
    // With a step of 10, a duration of 50 ticks gives 60, or 70 if it came from a finer unit; 57
    // gives 67 in both cases.
    limit_ = step + ticks;
    if (unit < clockUnit && ticks % step == 0)
        limit_ += step;
    // A sum that wrapped around is smaller than ticks; the plain duration is kept then.
    if (limit_ < ticks)
        limit_ = ticks;
    limitUnit_ = clockUnit;
}

bool tTimeLimit::isLimitReached(i32* code) const {
    return hasFailed(code) || elapsed(limitUnit_, code) >= limit_;
}

bool tTimeLimit::waitUntilExpired(i32* code) const {
    if (hasFailed(code))
        return false;
    if (!isRunning()) {
        setCode(code, kStatusNotInitialized);
        return false;
    }
    constexpr tTimerTimeWasterSleep kWaster{};
    // An error also counts as the limit reached, so it ends the loop, and the return below tells
    // the two apart.
    while (!isLimitReached(code)) {
        if (!kWaster.maySleepNow()) {
            setCode(code, kStatusWrongMoment);
            return false;
        }
        kWaster.sleep(remaining(kWaster.getResolutionUnit(), code));
    }
    return !hasFailed(code);
}

u64 tTimeLimit::remaining(u32 unit, i32* code) const {
    const u64 limit = nSylRLP100::convertTimeUnits(limit_, limitUnit_, unit, code);
    const u64 passed = elapsed(unit, code);
    return hasFailed(code) || passed >= limit ? 0 : limit - passed;
}

void tTimeLimit::putOff(i32* code) {
    constexpr u64 kForScan = 100;  // microseconds
    const u64 passed = elapsed(limitUnit_, code);
    const u64 least = nSylRLP100::convertTimeUnits(kForScan, kMicroseconds, limitUnit_, code);
    // Afterwards the limit lies as far ahead as it was overrun, within the bounds. With a limit of
    // 1000 and a least of 100, an elapsed time of 1300 becomes 700, 1010 becomes 900 and 5000
    // becomes 0.
    if (passed >= limit_)
        turnBack(passed - limit_ + std::min(std::max(passed - limit_, least), limit_));
}

// ---- The time-out

void tDeadline::setTimeout(u32 timeout, u32 unit, i32* code) {
    if (hasFailed(code))
        return;
    isPutOff_ = isLastLook_ = false;
    mode_ = timeout == 0 ? tMode::atOnce : timeout == kNever ? tMode::never : tMode::finite;
    if (mode_ == tMode::finite) {
        // Needed because arm refuses a running stopwatch.
        tTimeLimit::reset();
        arm(timeout, unit, code);
    }
}

void tDeadline::reset() {
    isPutOff_ = isLastLook_ = false;
    // Clears the stopwatch part alone: the limit stays armed for the next start.
    if (mode_ == tMode::finite)
        tTimeLimit::reset();
}

void tDeadline::startIfFinite(i32* code) {
    if (mode_ == tMode::finite)
        start(code);
}

void tDeadline::allowForScan(i32* code) {
    if (mode_ != tMode::atOnce)
        return;
    setTimeout(1, kMilliseconds, code);
}

bool tDeadline::isExpired(i32* code) const {
    return mode_ == tMode::atOnce || (mode_ == tMode::finite && isLimitReached(code));
}

bool tDeadline::endsLooking(i32* code) {
    if (mode_ == tMode::atOnce || isLastLook_)
        return true;
    // The first expiry sets isPutOff_ and gains time, the second sets isLastLook_. Both still
    // return false, so one more look follows before the next call returns true.
    if (mode_ == tMode::finite && !isRunning())
        start(code);
    else if (isExpired(code) && !(isLastLook_ = std::exchange(isPutOff_, true)))
        putOff(code);
    return false;
}

u32 tDeadline::waitTimeout(i32* code) const {
    if (mode_ != tMode::finite)
        return mode_ == tMode::atOnce ? 0 : kNever;
    const u64 left = remaining(kMilliseconds, code);
    // A remainder too large for u32 turns into kNever.
    return left < kNever ? static_cast<u32>(left) : kNever;
}

}  // namespace nSylP100
