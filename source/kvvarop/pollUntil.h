#pragma once

#include "kvdiagp/status.h"
#include "kvhostp/iThread.h"
#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// Waits until the hardware has done something, giving up the processor between two looks. True as soon as the
// condition holds; false when the time is over first, or with an error in the status. The caller reports the
// time-out. It comes up to twice as late as asked, because the thread may have been held up.
template <class Condition>
bool pollUntil(Condition&& condition, u32 time, u32 unit, nKvDiag100::tStatus2& status) {
    tDeadline deadline;
    deadline.setTimeout(time, unit, &status.code);
    while (status.code >= 0 && !condition()) {
        if (deadline.endsLooking(&status.code))
            return false;
        tThreadUtility::yield();
    }
    return status.code >= 0;
}

}  // namespace nSylP100
