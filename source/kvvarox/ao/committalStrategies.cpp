/*
 * Applies two attributes of an analog output to a board that may be running: the sample clock rate
 * and the ground reference. Each commit() checks that the attribute is its own, tests the value
 * against what the constructor or configure() was given, and sends a control code to a primitive
 * of the task. The new value is recorded only after the primitive has taken it, and a value
 * already in effect is not sent again.
 */
#include "kvvarox/ao/committalStrategies.h"

#include "kvrtp/parameterBlocks.h"
#include "kvvaror/aoRefactor/tAO_DACSupervisor.h"
#include "kvvaror/aoRefactor/timingSupervisors.h"
#include "kvvarox/tRange.h"

namespace nSylX100 {

namespace {

constexpr u32 kApplied = 0, kOldValueKept = 1;

}  // namespace

// ---- The update rate

tUpdateRateCommittalStrategy::tUpdateRateCommittalStrategy(iTaskFacade& task, u32 timingPrimitiveID,
                                                           const tAttribute<f64>& timebaseRate,
                                                           nSylRLP100::tLimits divisorLimits,
                                                           tAttribute<u32>& divisor)
    : task_(task),
      primitiveID_(timingPrimitiveID),
      timebaseRate_(timebaseRate),
      lowestRate_(timebaseRate.getCoercedValue() / divisorLimits.maximum),
      highestRate_(timebaseRate.getCoercedValue() / divisorLimits.minimum),
      divisor_(divisor) {}

// The rate can only be the timebase over a whole divisor, so the coerced rate is computed back
// from the divisor. If 300 kHz of a 20 MHz timebase gives divisor 67, the attribute then shows
// about 298,507 Hz.
u32 tUpdateRateCommittalStrategy::commit(iAttribute& attribute, tStatus2& status) {
    tAttribute<f64>* const rate = castToAttribute<f64>(&attribute);
    if (status.code < 0 || rate == nullptr || rate->getID() != kSampleClockRate)
        return kApplied;
    f64 wanted = rate->getCoercedValue();
    if (wanted > highestRate_) {
        raise(status, kStatusRateNotAchievable,
              tReport()
                  .attribute(timebaseRate_)
                  .add(kItemRate, wanted)
                  .add(kItemLowLimit, lowestRate_)
                  .add(kItemHighLimit, highestRate_));
        return kOldValueKept;
    }
    // A rate that is too low is replaced by the lowest one with a warning, while one that is too
    // high fails above. With a 100 kHz timebase and a largest divisor of 50,000, a wish for 1 Hz
    // becomes 2 Hz.
    if (wanted < lowestRate_) {
        wanted = lowestRate_;
        raise(status, kWarningRateRaised);
    }

    const u32 divisor = roundToUnsigned32(timebaseRate_.getCoercedValue() / wanted);
    if (divisor != divisor_.getCoercedValue() && !sendDivisor(divisor, status))
        return kOldValueKept;
    divisor_.setCoercedValue(divisor, status);
    rate->setCoercedValue(timebaseRate_.getCoercedValue() / divisor, status);
    return kApplied;
}

bool tUpdateRateCommittalStrategy::sendDivisor(u32 divisor, tStatus2& status) {
    nKvRt100::tFixedSizeControlParameterBlock in(sizeof(u32), status), out(sizeof(u32), status);
    if (status.code < 0)
        return false;
    in.writeU32(divisor, &status.code);
    task_.controlPrimitive({primitiveID_, nSylR100::tAOTimingSupervisor::kControlChangeInterval}, &in, &out,
                           status);
    // The primitive answers with one word. Zero means that it did not take the divisor, and
    // commit() then keeps the old value although no error was raised.
    return status.code >= 0 && nKvRt100::tDelegatingControlParameterBlock(out).readU32(&status.code) != 0;
}

// ---- The ground reference

void tGroundDACReferenceCommittalStrategy::configure(iTaskFacade* task, u32 dacPrimitiveID, bool isAllowed) {
    task_ = task;
    primitiveID_ = dacPrimitiveID;
    isAllowed_ = isAllowed;
    lastApplied_.reset();
}

u32 tGroundDACReferenceCommittalStrategy::commit(iAttribute& attribute, tStatus2& status) {
    using nSylR100::tAO_DACSupervisor;
    if (task_ == nullptr || task_->isControlAllowed(status) == 0)
        raise(status, kStatusControlNotAllowedNow);
    const tAttribute<u32>* const isGrounded = castToAttribute<u32>(&attribute);
    if (status.code < 0 || isGrounded == nullptr || isGrounded->getID() != kAOGroundReference)
        return kApplied;
    const u32 wanted = isGrounded->getCoercedValue();
    // Without permission a wish for 0 passes silently, and nothing is sent for it.
    if (!isAllowed_ && wanted != 0)
        refuseGroundReference(status);
    if (!isAllowed_ || wanted == lastApplied_)
        return kApplied;

    const u32 code =
        wanted != 0 ? tAO_DACSupervisor::kControlGroundOutputs : tAO_DACSupervisor::kControlReleaseOutputs;
    task_->controlPrimitive({primitiveID_, code}, nullptr, nullptr, status);
    if (status.code < 0)
        return kOldValueKept;
    // Remembered only after success, so that a failed change is sent again at the next commit.
    lastApplied_ = wanted;
    return kApplied;
}

void refuseGroundReference(tStatus2& status) {
    raise(status, kStatusGroundReferenceNotAllowed,
          tReport().attribute(kAOGroundReference, 1u).attribute(kAOAllowGroundReference, 0u));
}

}  // namespace nSylX100
