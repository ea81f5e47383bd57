/*
 * Lets a thread wait until a scheduler action fires and hands it the count of that event. A call
 * of arm opens the way for fire, which stores the count and signals the event that waitForFire
 * waits on. A cancel uses the same event and sets a flag to tell the two apart. The steps for
 * reserving and linking are empty, except that linkResource clears what an earlier cancel left
 * behind.
 */
#include "kvrtp/scheduler.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvSync100 {

using nKvDiag100::tStatus2;

std::unique_ptr<nKvBroker100::iCloneable> tSchedulerActionSettings::clone(i32* code) const {
    return nKvBroker100::copyObject(*this, code);
}

tSchedulerActionSupervisor::tSchedulerActionSupervisor() : fired_(syncOpen({.kind = kSyncEvent}, nullptr)) {}

u32 tSchedulerActionSupervisor::waitForFire(u32 timeout, u64& count, tStatus2& status) {
    // When beginBlockingCall refuses, there is no call to end, so endBlockingCall is left out.
    if (runtime_ == nullptr || runtime_->beginBlockingCall(status) == 0)
        return 0;
    i32 timedOut = 0;
    // The cancel flag is used up only when the event was signalled; after a time-out it stays set.
    // In both cases count is left untouched.
    const u32 hasFired = fired_->wait(timeout, &timedOut) != 0 && !isCancelled_.exchange(false) ? 1 : 0;
    if (hasFired != 0)
        count = count_;
    runtime_->endBlockingCall(status);
    return hasFired;
}

iSchedulerAction* tSchedulerActionSupervisor::getSchedulerAction(tStatus2&) {
    return this;
}

void tSchedulerActionSupervisor::initialize(const nKvRt100::iPrimitiveSettings&,
                                            nKvRt100::iRuntimeFacade* runtime, tStatus2&) {
    runtime_ = runtime;
}

void tSchedulerActionSupervisor::control(u32, nKvRt100::iControlParameterBlock*,
                                         nKvRt100::iControlParameterBlock*, tStatus2& status) {
    raise(status, kStatusNotSupported);
}

void tSchedulerActionSupervisor::requestCancel(tStatus2&) {
    // Set before the signal, so that the woken thread does not take the cancel for a fire.
    isCancelled_ = true;
    fired_->signal(nullptr);
}

void tSchedulerActionSupervisor::commitCancel(tStatus2&) {
    isCancelled_ = false;
    fired_->reset(nullptr);
}

// A tear-down signals the event even when nobody waits for it, so that signal is cleared here.
void tSchedulerActionSupervisor::linkResource(tStatus2& status) {
    commitCancel(status);
}

void tSchedulerActionSupervisor::deploy(const nKvRt100::iPrimitiveSettings&, tStatus2&) {}
void tSchedulerActionSupervisor::link(nKvRt100::iPrimitiveSupervisorMap&, tStatus2&) {}
void tSchedulerActionSupervisor::reserveResource(tStatus2&) {}
void tSchedulerActionSupervisor::unlinkResource(tStatus2&) {}
void tSchedulerActionSupervisor::releaseResource(tStatus2&) {}
void tSchedulerActionSupervisor::unlink(tStatus2&) {}

void tSchedulerActionSupervisor::arm(tStatus2&) {
    // Reset before isArmed_ is set; the other way round, a fire coming in between would be lost.
    fired_->reset(nullptr);
    isArmed_ = true;
}

void tSchedulerActionSupervisor::disarm(tStatus2&) {
    isArmed_ = false;
}

void tSchedulerActionSupervisor::fire(u64 count, u32) {
    if (!isArmed_)
        return;
    // Stored before the signal, so the woken thread reads this count or a later one.
    count_ = count;
    fired_->signal(nullptr);
}

}  // namespace nKvSync100
