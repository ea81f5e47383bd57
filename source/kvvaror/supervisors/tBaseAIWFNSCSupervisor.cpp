/*
 * Two ways lead to the wait for the next sample clock: control codes that controlOwn handles, and
 * a direct call to waitForNextSampleClock on the object behind the handle. Both demand a committed
 * supervisor and then block in the primitive. A cancel from another thread comes in through
 * wakeWaiting and asks the primitive to stop. The timeout is kept by the primitive, so the direct
 * call, which carries none, relies on the one set earlier.
 */
#include "kvvaror/supervisors/tBaseAIWFNSCSupervisor.h"

#include "kvrtkit/tParameterBlockValidateHelper.h"
#include "kvrtp/handles.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRtkit100::tParameterBlockValidateHelper;

tBaseAIWFNSCSupervisor::~tBaseAIWFNSCSupervisor() {
    // The handle leads to this object and must not outlive it.
    if (handle_ != 0)
        nKvRt100::unregisterHandle(handle_);
}

void tBaseAIWFNSCSupervisor::applySettings(tBaseAIWFNSCPrimitive& primitive, tStatus2&) {
    primitive.settings = {
        .waitsWhenLate = settings_.waitAfterMiss != 0,
        .uncheckedWaits = settings_.uncheckedWaits,
        .lateIsWarning = settings_.missedClockIsWarning != 0,
        .polls = settings_.waitMode != 0,
    };
}

bool tBaseAIWFNSCSupervisor::controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                                        tStatus2& status) {
    // 400 waits with the timeout as it stands, 401 sets it first, 402 sets it and returns the
    // handle without waiting.
    constexpr u32 kWait = 400, kWaitWithTimeout = 401, kOpenWaitWithTimeout = 402;
    if (code != kWait && code != kWaitWithTimeout && code != kOpenWaitWithTimeout)
        return false;

    u32 timeout = 0;
    if (code != kWait) {
        tParameterBlockValidateHelper::checkPresent(in, status);
        // True although it failed: the code was recognised, and status carries the error.
        if (status.code < 0)
            return true;
        i32 readCode = 0;
        timeout = in->readU32(&readCode);
        tParameterBlockValidateHelper::checkReadStatus(readCode, status);
    }
    // With skipWait set, the parameter is still read and 402 still yields a handle.
    if (settings_.skipWait == 0) {
        checkWait(status);
        if (code != kWait)
            getPrimitive()->setTimeout(timeout, status);
        if (code != kOpenWaitWithTimeout)
            wait(status);
    }
    if (code == kOpenWaitWithTimeout)
        handOutHandle(out, status);
    return true;
}

void tBaseAIWFNSCSupervisor::handOutHandle(iControlParameterBlock* out, tStatus2& status) {
    tParameterBlockValidateHelper::checkPresent(out, status);
    if (status.code < 0)
        return;
    // Registered at the first request; later ones get the same handle.
    if (handle_ == 0)
        handle_ = nKvRt100::registerHandle(this, status);
    i32 writeCode = 0;
    out->writeU32(handle_, &writeCode);
    tParameterBlockValidateHelper::checkReadStatus(writeCode, status);
}

void tBaseAIWFNSCSupervisor::waitForNextSampleClock(tStatus2& status) {
    // On 0 no blocking call has begun, so none is ended.
    if (runtime_->beginBlockingCall(status) == 0)
        return;
    if (settings_.skipWait == 0) {
        checkWait(status);
        wait(status);
    }
    // Has to run after a failed wait too, to balance beginBlockingCall, hence the separate status.
    nSylRLP100::runMerged(status, [this](tStatus2& own) { runtime_->endBlockingCall(own); });
}

void tBaseAIWFNSCSupervisor::checkWait(tStatus2& status) const {
    if (tracker_.getState() < nKvRtkit100::kSupStateCommitted)
        raise(status, kStatusNotCommitted, {kAIWFNSCTraits.unit, 88});
}

void tBaseAIWFNSCSupervisor::wait(tStatus2& status) {
    // Keeps a failed checkWait from reaching the primitive.
    if (status.code < 0)
        return;
    getPrimitive()->wait(status);
    checkCancelled(status);
}

void tBaseAIWFNSCSupervisor::wakeWaiting(tBaseAIWFNSCPrimitive& primitive, tStatus2&) {
    // Below the committed state checkWait lets no wait begin, so there is nobody to wake.
    if (tracker_.getState() >= nKvRtkit100::kSupStateCommitted)
        primitive.requestStop();
}

}  // namespace nSylR100
