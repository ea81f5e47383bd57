/*
 * Lets calibration code wait for a time limit to expire, and exchange one particular error for
 * another.
 */
#include "kvvaror/calibration/calibrationBasics.h"

#include "kvvarop/tDeadline.h"

namespace nSylR100 {

void waitMicroseconds(u64 duration, nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return;
    nSylP100::tTimeLimit limit;
    limit.arm(duration, kMicroseconds, &status.code);
    limit.start(&status.code);
    limit.waitUntilExpired(&status.code);
}

void replaceError(nKvDiag100::tStatus2& status, i32 found, i32 replacement,
                  const nKvDiag100::tOrigin& origin) {
    if (status.code != found)
        return;
    // The old error has to go first, so that raise() starts from a clear status.
    status.clear();
    raise(status, replacement, origin);
}

}  // namespace nSylR100
