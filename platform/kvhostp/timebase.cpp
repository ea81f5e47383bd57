/*
 * Turns the platform clock into counters, and durations into waits that either give up the
 * processor or keep it. Both counters go through readClock, which takes a step and calls holdUp
 * before it reads the clock in nanoseconds. The waits turn their duration into a deadline on the
 * clock first. The efficient timebase scales its reading by a unit and a resolution shared by the
 * whole process, so a caller must not hold on to either across a call of setEfficientResolution.
 */
#include "kvhostp/timebase.h"

#include <atomic>

#include "kvhostp/kernel.h"
#include "kvhostp/threading/tClock.h"

// clang-format off
const std::array<std::array<u64, 7>, 7> tTimerUtility::conversionTable = {{
    //  ps                  ns              us           ms         s        min    h
    {{ 1,                  1000,           1000000,     1000000000, 1000000000000, 60000000000000, 3600000000000000 }},
    {{ 1000,               1,              1000,        1000000,    1000000000,    60000000000,    3600000000000    }},
    {{ 1000000,            1000,           1,           1000,       1000000,       60000000,       3600000000       }},
    {{ 1000000000,         1000000,        1000,        1,          1000,          60000,          3600000          }},
    {{ 1000000000000,      1000000000,     1000000,     1000,       1,             60,             3600             }},
    {{ 60000000000000,     60000000000,    60000000,    60000,      60,            1,              60               }},
    {{ 3600000000000000,   3600000000000,  3600000000,  3600000,    3600,          60,             1                }},
}};
// clang-format on

namespace {

// The resolution of the efficient timebase. Tests may make it coarser.
std::atomic<u64> efficientResolution = 1;
std::atomic<tTimerTimeUnit> efficientUnit = kMicroseconds;

u64 readClock() {
    tPlatformClock::takeStep();
    nKvHostSim::tClock::get().holdUp();
    return tPlatformClock::now();
}

void waitFor(u64 duration, u64 nanosecondsPerUnit) {
    nKvHostSim::tClock::get().wait(nKvHostSim::getDeadline(duration, nanosecondsPerUnit), nullptr);
}

}  // namespace

void nKvHostSim::tVirtualTime::setEfficientResolution(u64 resolution, tTimerTimeUnit unit) {
    efficientResolution = resolution;
    efficientUnit = unit;
}

u64 tTimerTimebasePrecise::getCounter() const {
    return readClock();
}

u64 tTimerTimebasePrecise::getResolution() const {
    return 1;
}

tTimerTimeUnit tTimerTimebasePrecise::getResolutionUnit() const {
    return kNanoseconds;
}

// The unit is loaded once so that the ratio and the choice between multiplying and dividing agree.
// In microseconds with a resolution of 10, a clock at 1234567 ns gives 1234567 / 1000 / 10 = 123,
// which stands for 1230 us; both divisions round down.
u64 tTimerTimebaseEfficient::getCounter() const {
    const tTimerTimeUnit unit = efficientUnit;
    const u64 ratio = tTimerUtility::conversionTable[kNanoseconds][unit];
    const u64 now = readClock();
    return (unit < kNanoseconds ? now * ratio : now / ratio) / efficientResolution;
}

u64 tTimerTimebaseEfficient::getResolution() const {
    return efficientResolution;
}

tTimerTimeUnit tTimerTimebaseEfficient::getResolutionUnit() const {
    return efficientUnit;
}

bool tTimerTimeWasterSleep::maySleepNow() const {
    return !isInterruptLevel();
}

// At interrupt level the call returns without having waited and without telling the caller, so
// code that depends on the delay must ask maySleepNow first.
void tTimerTimeWasterSleep::sleep(u64 duration) const {
    if (maySleepNow())
        waitFor(duration, 1000);
}

tTimerTimeUnit tTimerTimeWasterSleep::getResolutionUnit() const {
    return kMicroseconds;
}

bool tTimerTimeWasterSpin::maySleepNow() const {
    return true;
}

void tTimerTimeWasterSpin::sleep(u64 duration) const {
    if (nKvHostSim::tClock::isVirtualNow())
        return waitFor(duration, 1);
    // The deadline is fixed before the loop, so time lost to preemption counts towards the wait.
    const u64 deadline = nKvHostSim::getDeadline(duration, 1);
    while (tPlatformClock::now() < deadline) {
    }
}

tTimerTimeUnit tTimerTimeWasterSpin::getResolutionUnit() const {
    return kNanoseconds;
}
