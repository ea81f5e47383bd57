/*
 * Passes the waits of an application loop to the primitive, with isWaitWanted as the gate before
 * both setTimeout and wait.
 */
#include "kvvaror/ai/tBaseAIWFNSCSupervisor.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

void tBaseAIWFNSCSupervisor::applySettings(tBaseAIWFNSCPrimitive& primitive, tStatus2&) {
    primitive.settings = {
        .waitsWhenLate = settings_.waitAfterMiss != 0,
        .uncheckedWaits = settings_.uncheckedWaits,
        .lateIsWarning = settings_.missedClockIsWarning != 0,
        .polls = settings_.waitMode != tClockWaitMode::kByInterrupt,
    };
}

bool tBaseAIWFNSCSupervisor::isWaitWanted(tStatus2& status) const {
    // A skipped wait succeeds before the state is looked at, so it raises no error even without a
    // commit.
    if (settings_.skipWait != 0)
        return false;
    if (tracker_.getState() < nKvRtkit100::kSupStateCommitted)
        raise(status, kStatusNotCommitted, {kAIWFNSCTraits.unit, tReportID{88}});
    return status.code >= 0;
}

void tBaseAIWFNSCSupervisor::setTimeout(u32 milliseconds, tStatus2& status) {
    if (isWaitWanted(status))
        getPrimitive()->setTimeout(milliseconds, status);
}

void tBaseAIWFNSCSupervisor::wait(tStatus2& status) {
    if (!isWaitWanted(status))
        return;
    getPrimitive()->wait(status);
    // Asked after the wait, because wakeWaiting may have made the request meanwhile.
    if (getPrimitive()->isStopRequested())
        raise(status, kStatusCancelled, {kAIWFNSCTraits.unit});
}

void tBaseAIWFNSCSupervisor::wakeWaiting(tBaseAIWFNSCPrimitive& primitive, tStatus2&) {
    // The same limit as in isWaitWanted: below it no wait gets through to the primitive.
    if (tracker_.getState() >= nKvRtkit100::kSupStateCommitted)
        primitive.requestStop();
}

}  // namespace nSylR100
