/*
 * Handles the control codes that are special to the output timing engine, and the application's
 * wait for a sample clock. controlOwn sorts the codes: it can refuse a commit, change the update
 * interval of a running task, or count updates. The results of the last two travel back through
 * the output parameter block, while the wait reports through its status alone.
 */
#include "kvvaror/aoRefactor/timingSupervisors.h"

#include "kvrtkit/tParameterBlockValidateHelper.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRtkit100::tParameterBlockValidateHelper;

bool tAOTimingSupervisor::controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                                     tStatus2& status) {
    // Only a refused commit is dealt with here. With refuseCommit at 0 the commit code runs
    // through to the final return false.
    if (code == nKvRt100::kControlCommit && settings_.refuseCommit != 0)
        raise(status, kStatusCommitRefused, {kAOTimingTraits.unit});
    else if (code == kControlChangeInterval)
        changeInterval(in, out, status);
    else if (code == kControlCountUpdates)
        countUpdates(out, status);
    else
        return false;
    return true;
}

void tAOTimingSupervisor::changeInterval(iControlParameterBlock* in, iControlParameterBlock* out,
                                         tStatus2& status) {
    tParameterBlockValidateHelper::checkPresent(in, status);
    tParameterBlockValidateHelper::checkPresent(out, status);
    iAOTiming* const timing = getPrimitive(status);
    if (status.code < 0)
        return;
    // An unsuitable state is no error: the caller gets 0 in the output block, and the interval
    // stays as it is.
    const bool canChange =
        settings_.noRuntimeControl == 0 && tracker_.getState() == nKvRtkit100::kSupStateRunning;
    i32 code = 0;
    if (canChange) {
        const u32 ticks = in->readU32(&code);
        tParameterBlockValidateHelper::checkReadStatus(code, status);
        timing->changeUpdateInterval(ticks, status);
    }
    out->writeU32(canChange && status.code >= 0, &code);
    tParameterBlockValidateHelper::checkReadStatus(code, status);
}

void tAOTimingSupervisor::countUpdates(iControlParameterBlock* out, tStatus2& status) {
    tParameterBlockValidateHelper::checkPresent(out, status);
    iAOTiming* const timing = getPrimitive(status);
    if (status.code < 0)
        return;
    // The count has its own status, whose code goes out as a value behind the count, so a failed
    // count does not by itself fail the control call.
    tStatus2 counting;
    i32 code = 0;
    out->writeU64(settings_.noRuntimeControl == 0 ? timing->getTotalUpdates(counting) : 0, &code);
    out->writeI32(counting.code, &code);
    tParameterBlockValidateHelper::checkReadStatus(code, status);
}

// An application may wait through its handle when the primitive is no longer reserved.
void tAOWaitForNextSampleClockSupervisor::wait(tStatus2& status) {
    tAOWaitForNextSampleClock* const primitive = getPrimitive(status);
    if (status.code < 0 || settings_.skipWait != 0)
        return;
    primitive->wait(status);
    if (status.code == kStatusWaitCancelled) {
        // The cancel code is replaced by kStatusCancelled under this supervisor's unit; other
        // errors pass unchanged.
        status.clear();
        raise(status, kStatusCancelled, {kAOWFNSCTraits.unit});
    }
}

}  // namespace nSylR100
