#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"

#include "kvdiagp/statusHelpers.h"
#include "kvrtkit/tParameterBlockValidateHelper.h"
#include "kvrtp/handles.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRtkit100::tParameterBlockValidateHelper;

void tSampleClockWaitSupervisor::waitForNextSampleClock(tStatus2& status) {
    if (getRuntime().beginBlockingCall(status) == 0)
        return;
    setTimeout(timeout_, status);  // the primitive of a new reservation may have another one
    wait(status);
    runMerged(status, [this](tStatus2& own) { getRuntime().endBlockingCall(own); });
}

bool tSampleClockWaitSupervisor::controlWait(u32 code, iControlParameterBlock* in,
                                             iControlParameterBlock* out, tStatus2& status) {
    if (code != kControlWait && code != kControlWaitWithTimeout && code != kControlOpenWait)
        return false;
    if (code != kControlWait)
        takeTimeout(in, status);
    if (code == kControlOpenWait)
        handOutHandle(out, status);
    else if (status.code >= 0)
        wait(status);
    return true;
}

void tSampleClockWaitSupervisor::takeTimeout(iControlParameterBlock* in, tStatus2& status) {
    tParameterBlockValidateHelper::checkPresent(in, status);
    if (status.code < 0)
        return;
    i32 readCode = 0;
    const u32 timeout = in->readU32(&readCode);
    tParameterBlockValidateHelper::checkReadStatus(readCode, status);
    if (status.code < 0)
        return;
    timeout_ = timeout;
    setTimeout(timeout, status);
}

void tSampleClockWaitSupervisor::handOutHandle(iControlParameterBlock* out, tStatus2& status) {
    tParameterBlockValidateHelper::checkPresent(out, status);
    if (status.code < 0)
        return;
    if (handle_ == 0)
        handle_ = nKvRt100::registerHandle(this, status);
    i32 writeCode = 0;
    out->writeU32(handle_, &writeCode);
    tParameterBlockValidateHelper::checkReadStatus(writeCode, status);
}

void tSampleClockWaitSupervisor::withdrawHandle() {
    if (handle_ != 0)
        nKvRt100::unregisterHandle(handle_);
}

}  // namespace nSylR100
