#pragma once

#include "kvdiagp/status.h"
#include "kvhostp/iThread.h"
#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// Waits until the hardware has done something, giving up the processor between two looks. True as soon as the
// condition holds; false when the time is over first, or with an error in the status. The caller reports the
// time-out. The time ends it only after some looks, the last of them when it was over, so a thread that was
// held up does not see a time-out that never was.
template <class Condition>
bool pollUntil(Condition&& condition, u64 time, u32 unit, nKvDiag100::tStatus2& status) {
    if (status.code >= 0 && condition())  // often at once, and then without a look at the clock
        return status.code >= 0;
    tTimeLimit limit;
    limit.arm(time, unit, &status.code);
    limit.start(&status.code);
    constexpr u32 kLeastLooks = 4;
    for (u32 looks = 1; status.code >= 0; ++looks) {
        const bool isLastLook = limit.isLimitReached(&status.code) && looks >= kLeastLooks;
        if (condition())
            return status.code >= 0;
        if (isLastLook)
            return false;
        tThreadUtility::yield();
    }
    return false;
}

}  // namespace nSylP100
