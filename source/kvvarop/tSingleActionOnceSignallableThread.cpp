#include "kvvarop/tSingleActionOnceSignallableThread.h"

#include <utility>

#include "kvvarorlp/statusHelpers.h"

using nKvDiag100::tStatus2;
using nSylRLP100::raise;

namespace nSylP100 {

namespace {

constexpr char kUnit[] = "tSingleActionOnceSignallableThread";

tSyncPointer openSync(u32 kind, u32 objectType, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    i32 code = 0;
    tSyncPointer sync(syncOpen({.kind = kind, .objectType = objectType}, &code));
    if (sync == nullptr)
        raise(status, -50150, kUnit, __LINE__);
    return sync;
}

}  // namespace

tSingleActionOnceSignallableThread::tSingleActionOnceSignallableThread(tStatus2& status)
    : startEvent_(openSync(kSyncEvent, 0x6C, status)),
      doneEvent_(openSync(kSyncLatchedEvent, 0x4C, status)),
      lock_(openSync(kSyncInterruptSafeLock, 0, status)) {}

tSingleActionOnceSignallableThread::~tSingleActionOnceSignallableThread() {
    if (controller_ == nullptr)
        return;
    tStatus2 dropped;
    stop(dropped);
    join(dropped);
}

void tSingleActionOnceSignallableThread::start(tStatus2& status) {
    if (status.code < 0)
        return;
    isEnding_ = false;
    isStopRequested_ = false;
    isWanted_ = false;
    isDone_ = false;
    result_ = 0;
    startEvent_->reset(&status.code);
    doneEvent_->reset(&status.code);
    controller_ = tThreadControllerFactory::create(*this, &status.code);
}

void tSingleActionOnceSignallableThread::trigger(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld())
        return;
    isWanted_ = true;
    startEvent_->signal(&status.code);
}

void tSingleActionOnceSignallableThread::requestStop(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld())
        return;
    isStopRequested_ = true;
    isWanted_ = true;
    if (!isDone_)
        startEvent_->signal(&status.code);
}

u32 tSingleActionOnceSignallableThread::waitForDone(u32 timeout, tStatus2& status) {
    if (status.code < 0)
        return 0;
    i32 code = 0;
    const bool isSignalled = doneEvent_->wait(timeout, &code) != 0;
    if (code == -50550)
        raise(status, -224606, kUnit, __LINE__);
    else
        setCode(&status.code, code);
    return result_ != 0 || (isSignalled && !isStopRequested_ && !isEnding_);
}

// A trigger that came while the action ran, or after it, is forgotten here: the next run needs one of its
// own.
void tSingleActionOnceSignallableThread::reset(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld())
        return;
    isStopRequested_ = false;
    isWanted_ = false;
    isDone_ = false;
    result_ = 0;
    if (isEnding_)
        return;  // both events are set for the end
    startEvent_->reset(&status.code);
    doneEvent_->reset(&status.code);
}

void tSingleActionOnceSignallableThread::stop(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld())
        return;
    isEnding_ = true;
    doneEvent_->signal(&status.code);
    startEvent_->signal(&status.code);
}

void tSingleActionOnceSignallableThread::join(tStatus2& status) {
    if (controller_ == nullptr) {
        raise(status, -50004, kUnit, __LINE__);
        return;
    }
    doneEvent_->signal(&status.code);
    controller_->waitForEnd(&status.code);
    controller_.reset();
}

// A thread that is woken just before a reset must not take that for a trigger of the next run.
bool tSingleActionOnceSignallableThread::takeTrigger() {
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    return std::exchange(isWanted_, false) && !isDone_;
}

u32 tSingleActionOnceSignallableThread::run() {
    i32 code = 0;
    while (startEvent_->wait(kWaitForever, &code) != 0 && !isEnding_) {
        if (!takeTrigger())
            continue;
        tStatus2 status;
        const u32 result = action(status);
        const tSyncGuard guard(lock_.get(), kWaitForever, &code);
        result_ = result;
        isDone_ = true;
        doneEvent_->signal(&code);
    }
    return 0;
}

}  // namespace nSylP100
