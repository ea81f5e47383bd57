/*
 * Takes the two FIFOs through commit, arm, disarm and uncommit. Commit attaches the interrupts and
 * applies the settings, arm enables the interrupts, and the other two take these steps back; a
 * failed commit or arm undoes itself. The output adds a worker thread to this, which polls until
 * the FIFO is empty and then calls its observers. A lock shared by that thread and the methods
 * that add or remove observers guards the list.
 */
#include "kvvarop/cdio/baseFIFOs.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;
using nSylRLP100::tCDIORecord;

// ---- Both directions

tCDIOFIFOObservable::tCDIOFIFOObservable(const tCDIORecord& record, iCDIODispatcher& dispatcher,
                                         const tDirection& direction, tStatus2& status)
    : request(dispatcher, direction.request, status),
      bufferError(dispatcher, direction.bufferError, status),
      overrun(dispatcher, direction.overrun, status),
      record_(record),
      singleSampleCondition_(direction.singleSampleCondition) {}

void tCDIOFIFOObservable::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    for (tCDIOInterrupt* interrupt : {&request, &bufferError, &overrun})
        interrupt->attach(status);
    applyTransferCondition(status);
    applyFIFOResidentMode(status);
    applyModeOption(settings.modeOption, status);
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tCDIOFIFOObservable::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    for (tCDIOInterrupt* interrupt : {&request, &bufferError, &overrun})
        interrupt->enable(status);
    undoOnError(status, [this](tStatus2& own) { disarm(own); });
}

void tCDIOFIFOObservable::disarm(tStatus2&) {
    for (tCDIOInterrupt* interrupt : {&request, &bufferError, &overrun})
        interrupt->disable();
}

void tCDIOFIFOObservable::uncommit(tStatus2& status) {
    disarm(status);
    for (tCDIOInterrupt* interrupt : {&request, &bufferError, &overrun})
        interrupt->detach();
}

void tCDIOFIFOObservable::applyTransferCondition(tStatus2& status) {
    const bool isHalf = settings.transferCondition == tCDIOTransferCondition::kHalf;
    // Half-full requests write true and the direction's own single-sample condition writes false.
    // Any other condition, such as kNone, leaves the register as it is.
    if (isHalf || settings.transferCondition == singleSampleCondition_)
        writeRequestsHalf(isHalf, status);
}

// ---- Input

tBaseCDIFIFO::tBaseCDIFIFO(const tCDIORecord& record, iCDIODispatcher& dispatcher, tStatus2& status)
    : tCDIOFIFOObservable(record, dispatcher,
                          {tCDIOInterruptKind::kCDIFIFO, tCDIOInterruptKind::kCDIBufferError,
                           tCDIOInterruptKind::kCDIOverrun, tCDIOTransferCondition::kInputNotEmpty},
                          status) {}

// ---- Output

tBaseCDOFIFO::tBaseCDOFIFO(const tCDIORecord& record, iCDIODispatcher& dispatcher, tStatus2& status)
    : tCDIOFIFOObservable(record, dispatcher,
                          {tCDIOInterruptKind::kCDOFIFO, tCDIOInterruptKind::kCDOBufferError,
                           tCDIOInterruptKind::kCDOOverrun, tCDIOTransferCondition::kOutputNotFull},
                          status),
      empty(dispatcher, tCDIOInterruptKind::kCDOFIFOEmpty, status),
      observersLock_(syncOpen({.kind = kSyncMutex}, &status.code)),
      worker_(*this, status) {}

void tBaseCDOFIFO::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    empty.attach(status);
    // The thread is made only if an observer is registered by now; one added later has to wait for
    // another commit. The flag keeps a repeated commit from starting the thread twice.
    if (!hasWorker_ && !emptyPolledObservers_.isEmpty()) {
        worker_.start(status);
        hasWorker_ = status.code >= 0;
    }
    tCDIOFIFOObservable::commit(status);
    // The base's commit returns at once on a status that is already bad and then undoes nothing,
    // so the worker and the empty interrupt need this undo of their own.
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tBaseCDOFIFO::arm(tStatus2& status) {
    if (hasWorker_)
        worker_.reset(status);
    tCDIOFIFOObservable::arm(status);
}

void tBaseCDOFIFO::disarm(tStatus2& status) {
    constexpr u32 kTimeout = 5000;
    if (hasWorker_) {
        // The request makes the polling loop give up after its current pause, so the wait that
        // follows is normally short. Each step gets a status of its own, so that an earlier error
        // does not keep it from running.
        runMerged(status, [this](tStatus2& own) { worker_.requestStop(own); });
        runMerged(status, [this](tStatus2& own) { worker_.waitForDone(kTimeout, own); });
    }
    tCDIOFIFOObservable::disarm(status);
    empty.disable();
}

void tBaseCDOFIFO::uncommit(tStatus2& status) {
    // This can run twice for one failure, because the base's undo calls this override and then the
    // output's undo calls it again. The exchange lets the thread be stopped and joined just once.
    if (std::exchange(hasWorker_, false)) {
        runMerged(status, [this](tStatus2& own) { worker_.stop(own); });
        runMerged(status, [this](tStatus2& own) { worker_.join(own); });
    }
    tCDIOFIFOObservable::uncommit(status);
    empty.detach();
}

void tBaseCDOFIFO::addEmptyPolledObserver(iCDOFIFOEmptyPolledObserver& observer, tStatus2& status) {
    const tSyncGuard guard(observersLock_.get(), kWaitForever, nullptr);
    emptyPolledObservers_.add(observer, status);
}

void tBaseCDOFIFO::removeEmptyPolledObserver(iCDOFIFOEmptyPolledObserver& observer) {
    const tSyncGuard guard(observersLock_.get(), kWaitForever, nullptr);
    emptyPolledObservers_.remove(observer);
}

u32 tBaseCDOFIFO::tEmptyPoll::action(tStatus2& status) {
    constexpr u32 kPause = 10;
    while (!isStopRequested() && !fifo_.readFlags(status).isEmpty && status.code >= 0)
        tThreadUtility::sleep(kPause);
    // A stop can also come while the loop sleeps or just as the FIFO runs empty; then no observer
    // is called.
    if (isStopRequested())
        return 0;
    const tSyncGuard guard(fifo_.observersLock_.get(), kWaitForever, nullptr);
    // A failed read of the flags ends the loop too, so observers may be called with a bad status
    // and must look at it. The lock is held during these calls.
    fifo_.emptyPolledObservers_.forEach(
        [&](iCDOFIFOEmptyPolledObserver& observer) { observer.onEmpty(status); });
    return 1;
}

}  // namespace nSylP100
