#pragma once

#include <array>

#include "kvhostp/hostTypes.h"

enum tTimerTimeUnit : u32 {
    kPicoseconds,
    kNanoseconds,
    kMicroseconds,
    kMilliseconds,
    kSeconds,
    kMinutes,
    kHours
};

struct tTimerUtility {
    // The ratio of two units: the first index is the unit that is converted, the second the one that is
    // wanted. It is at least 1 and the same both ways. Multiply when from >= to, divide when from < to.
    static const std::array<std::array<u64, 7>, 7> conversionTable;
};

// Time now is counter x resolution, in the resolution unit. Reading a counter is a poll of the platform
// clock.
struct tTimerTimebasePrecise {
    u64 getCounter() const;
    u64 getResolution() const;
    tTimerTimeUnit getResolutionUnit() const;
};

struct tTimerTimebaseEfficient {
    u64 getCounter() const;
    u64 getResolution() const;
    tTimerTimeUnit getResolutionUnit() const;
};

// Takes microseconds and gives up the processor. At interrupt level it may not and returns at once.
struct tTimerTimeWasterSleep {
    bool maySleepNow() const;
    void sleep(u64 duration) const;
    tTimerTimeUnit getResolutionUnit() const;
};

// ISR-safe. Takes nanoseconds and keeps the processor.
struct tTimerTimeWasterSpin {
    bool maySleepNow() const;
    void sleep(u64 duration) const;
    tTimerTimeUnit getResolutionUnit() const;
};
