/*
 * Runs a virtual action on a thread of its own, at most once between two resets. Callers move
 * stage_ from waiting to triggered under the lock and signal the start event; the thread takes it
 * on to working and done, stores the result and signals the done event, on which waitForDone
 * sleeps. A stop sets isEnding_ and wakes the thread, which then leaves its loop. Only start
 * clears isEnding_ again.
 */
#include "kvvarop/tSingleActionOnceSignallableThread.h"

#include "kvvarorlp/statusHelpers.h"

using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

namespace nSylP100 {

namespace {

constexpr std::string_view kWorkerUnit = "tSingleActionOnceSignallableThread";

tSyncPointer openSync(u32 kind, u32 objectType, tReportID id, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    // The code from syncOpen goes no further: the caller gets kStatusInconsistent, with the id
    // that tells which of the three objects is missing.
    i32 code = 0;
    tSyncPointer sync(syncOpen({.kind = kind, .objectType = objectType}, &code));
    if (sync == nullptr)
        raise(status, kStatusInconsistent, {kWorkerUnit, id});
    return sync;
}

}  // namespace

tSingleActionOnceSignallableThread::tSingleActionOnceSignallableThread(tStatus2& status)
    : startEvent_(openSync(kSyncEvent, 0x6C, tReportID{69}, status)),
      doneEvent_(openSync(kSyncLatchedEvent, 0x4C, tReportID{83}, status)),
      lock_(openSync(kSyncInterruptSafeLock, 0, tReportID{92}, status)) {}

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
    // The old controller goes before isEnding_ is cleared, because an old thread that has not yet
    // seen the flag would miss its stop. The flag in turn is cleared before clear runs, which
    // otherwise leaves the done event signalled.
    controller_.reset();
    isEnding_ = false;
    clear();
    controller_ = tThreadControllerFactory::create(*this, &status.code);
    if (controller_ == nullptr)
        end();
}

void tSingleActionOnceSignallableThread::trigger(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (guard.isHeld())
        wake();
}

void tSingleActionOnceSignallableThread::requestStop(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld())
        return;
    isStopRequested_ = true;
    // A worker that was never triggered is started too. Its action finds the stop request, returns
    // and signals the done event, so a following waitForDone does not wait for a run that never
    // began.
    wake();
}

u32 tSingleActionOnceSignallableThread::waitForDone(u32 timeout, tStatus2& status) {
    if (status.code < 0)
        return 0;
    i32 code = 0;
    const bool isSignalled = doneEvent_->wait(timeout, &code) != 0;
    if (code == kStatusWaitTimedOut)
        raise(status, kStatusWorkerTimedOut, {kWorkerUnit, tReportID{365}});
    else
        setCode(&status.code, code);
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    // A nonzero result counts even if the wait timed out or a stop was requested. A zero result
    // counts only if the event came and nobody asked for a stop: zero without a request gives 1,
    // zero after requestStop gives 0. The signal from end gives 0 as well, because isEnding_ is
    // part of isStopRequested.
    return result_ != 0 || (isSignalled && !isStopRequested());
}

void tSingleActionOnceSignallableThread::reset(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    // This belongs between runs: an action still under way would later write its result and kDone
    // over the cleared state.
    if (guard.isHeld())
        clear();
}

void tSingleActionOnceSignallableThread::stop(tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld())
        return;
    // Set before the signal, so that the thread finds it on waking. A trigger that is still
    // pending then loses to the stop.
    isEnding_ = true;
    startEvent_->signal(&status.code);
}

void tSingleActionOnceSignallableThread::join(tStatus2& status) {
    if (controller_ == nullptr) {
        raise(status, kStatusObjectMissing, {kWorkerUnit, tReportID{218}});
        return;
    }
    controller_->waitForEnd(&status.code);
    controller_.reset();
}

// The event only wakes the thread. Whether there is work is told by the stage, which is read under the lock.
// So a signal from before a reset starts nothing.
u32 tSingleActionOnceSignallableThread::run() {
    while (startEvent_->wait(kWaitForever, nullptr) != 0 && !isEnding_) {
        {
            const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
            if (stage_ != tStage::kTriggered)
                continue;
            stage_ = tStage::kWorking;
        }
        tStatus2 status;
        const u32 result = action(status);
        // The action itself runs without the lock, so requestStop can get through to it. Result
        // and stage change together before the signal, and a waiter that wakes reads the result of
        // this run.
        const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
        result_ = result;
        stage_ = tStage::kDone;
        doneEvent_->signal(nullptr);
    }
    end();
    return 0;
}

// Signals the event too, so that nobody waits for a thread that has ended or has never begun.
void tSingleActionOnceSignallableThread::end() {
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    isEnding_ = true;
    doneEvent_->signal(nullptr);
}

void tSingleActionOnceSignallableThread::wake() {
    // A second trigger before the next reset ends here, which is what keeps the action to one run.
    if (stage_ != tStage::kWaiting)
        return;
    stage_ = tStage::kTriggered;
    startEvent_->signal(nullptr);
}

void tSingleActionOnceSignallableThread::clear() {
    stage_ = tStage::kWaiting;
    isStopRequested_ = false;
    result_ = 0;
    // With the thread ending, no further run would signal the event, so it must stay as it is or a
    // waiter could hang.
    if (!isEnding_)
        doneEvent_->reset(nullptr);
}

}  // namespace nSylP100
