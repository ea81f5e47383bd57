#pragma once

#include "kvbufp/buffers.h"
#include "kvvarop/tClockWaitMode.h"
#include "kvvarorlp/values/checkedConversion.h"
#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// Tells a buffered stream how its reads or writes wait. `stream` is a user-mode block or a DMA expert. Both
// values are written in every mode, so that nothing of an earlier compile stays.
template <class Stream>
void applyWaitMode(Stream& stream, i32 waitMode, f64 sleepSeconds, tStatus2& status) {
    using nKvBuf100::tBehavior;
    constexpr f64 kMillisecondsPerSecond = 1000;
    stream.setBehavior(waitMode == kWaitSleep   ? tBehavior::sleep
                       : waitMode == kWaitYield ? tBehavior::yield
                                                : tBehavior::wait,
                       status);
    stream.setSleepTime(nSylRLP100::clampToInteger<u32>(sleepSeconds * kMillisecondsPerSecond), status);
}

// The same for the block of a wait for the next sample clock.
inline nSylP100::tClockWaitMode getClockWaitMode(i32 waitMode) {
    using nSylP100::tClockWaitMode;
    return waitMode == kWaitPoll    ? tClockWaitMode::kPoll
           : waitMode == kWaitYield ? tClockWaitMode::kYield
           : waitMode == kWaitSleep ? tClockWaitMode::kSleep
                                    : tClockWaitMode::kByInterrupt;
}

// At least so many waits at the start of a single-point loop are not checked for lateness.
inline constexpr u32 kLeastUncheckedClocks = 10;

}  // namespace nSylX100
