/*
 * Serves a wait either by a direct call on the supervisor behind a handle or by a control call
 * that carries a new time-out. It tries the present handle first; where that finds no supervisor,
 * it opens a wait for a new handle and tries once more. Threads share the handle and the
 * remembered time-out, so the lock is held for the whole wait.
 */
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"

#include <cmath>
#include <limits>

#include "kvhostp/iSync.h"
#include "kvrtp/handles.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"
#include "kvvarox/tRange.h"

namespace nSylX100 {

using nKvRt100::tFixedSizeControlParameterBlock;
using tWaiter = nSylR100::iWaitForNextSampleClockPrimitiveSupervisor;
using nSylR100::tSampleClockWaitSupervisor;

u32 convertTimeout(f64 seconds, tStatus2& status) {
    constexpr f64 kForever = -1.0, kMillisecondsPerSecond = 1000.0;
    if (status.code < 0)
        return 0;
    if (seconds == kForever || seconds == std::numeric_limits<f64>::infinity())
        return kWaitForever;
    // Rounding up keeps a short wait from becoming none: 0.0015 s gives 2 ms. Negative times and
    // NaN fail the first test below; a result equal to kWaitForever would mean an endless wait.
    const u32 milliseconds = ceilToUnsigned32(seconds * kMillisecondsPerSecond);
    if (seconds >= 0.0 && milliseconds < kWaitForever)
        return milliseconds;
    raise(status, kStatusInvalidTimeout, tReport().add(kItemTimeout, seconds));
    return 0;
}

void tWaitForNextSampleClockExpert::initialize(u32 primitiveID, iTaskFacade* task, tStatus2& status) {
    if (status.code < 0)
        return;
    primitiveID_ = primitiveID;
    task_ = task;
    handle_ = 0;
    timeout_.reset();
}

void tWaitForNextSampleClockExpert::waitForNextSampleClock(f64 seconds, u32& late, tStatus2& status) {
    if (status.code < 0)
        return;
    if (task_ == nullptr)
        return raise(status, kStatusObjectMissing);
    const tRecursiveLockGuard turn(turn_);
    if (!tryToWait(seconds, status)) {
        tFixedSizeControlParameterBlock answer(sizeof(u32), status);
        sendTimeout(tSampleClockWaitSupervisor::kControlOpenWait, seconds, &answer, status);
        handle_ = status.code >= 0 ? answer.readU32(&status.code) : 0;
        if (!tryToWait(seconds, status))
            raise(status, kStatusObjectMissing);
    }
    // The warnings and errors of being late have these bits in common.
    constexpr i64 kLateBits = 0x33380;
    // Warnings are positive and errors negative, hence the magnitude; i64 has room for that of the
    // lowest i32.
    late = (std::abs(i64{status.code}) & kLateBits) == kLateBits;
}

// False when there is no handle, or its supervisor has withdrawn it.
bool tWaitForNextSampleClockExpert::tryToWait(f64 seconds, tStatus2& status) {
    {
        const nKvRt100::tHandleUse use(handle_);
        tWaiter* const waiter = castTo<tWaiter>(use.getObject());
        if (waiter == nullptr)
            return false;
        if (timeout_ == seconds) {
            waiter->waitForNextSampleClock(status);
            return true;
        }
    }
    // This control brings the new time-out and waits too, so no direct call follows it.
    sendTimeout(tSampleClockWaitSupervisor::kControlWaitWithTimeout, seconds, nullptr, status);
    return true;
}

// After a control that failed nobody knows which time-out the supervisor has.
void tWaitForNextSampleClockExpert::sendTimeout(u32 controlCode, f64 seconds,
                                                nKvRt100::iControlParameterBlock* out, tStatus2& status) {
    const u32 milliseconds = convertTimeout(seconds, status);
    tFixedSizeControlParameterBlock in(sizeof(u32), status);
    if (status.code < 0)
        return;
    in.writeU32(milliseconds, &status.code);
    task_->controlPrimitive({primitiveID_, controlCode}, &in, out, status);
    // Seconds are kept, so 0.0015 and 0.002 count as different though both are sent as 2 ms. An
    // empty value equals no time-out, which forces a control call next time.
    timeout_ = status.code >= 0 ? std::optional(seconds) : std::nullopt;
}

}  // namespace nSylX100
