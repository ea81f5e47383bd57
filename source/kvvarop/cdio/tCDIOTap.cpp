#include "kvvarop/cdio/tCDIOTap.h"

#include "kvchipp/runAtomically.h"

namespace nSylP100 {

using nKvChip100::runAtomically;
using nKvDiag100::runDropped;
using nKvDiag100::tStatus2;

tCDIOTap::tCDIOTap(tCDIOFIFOObservable& fifo, const tReports& reports, tSyncPointer lock)
    : reports_(reports), lock_(std::move(lock)), fifo_(fifo) {}

// ---- A run

void tCDIOTap::endLastRun(tStatus2& status) {
    stopTransfer({}, status);
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    phase_ = tPhase::kIdle;
}

void tCDIOTap::beginRun(tCDIOSampleMode mode, tStatus2& status) {
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    runAtomically(fifo_.getBus(), status, [&] {
        result_.clear();
        isFinite_ = mode == tCDIOSampleMode::kFinite;
        isHalted_ = hasStarted_ = isInDoubt_ = false;
        phase_ = tPhase::kPrepared;
    });
}

// Switches the interrupt sources on, because one that came before the run was prepared has paused its source.
void tCDIOTap::startFIFO(tStatus2& status) {
    awaitSamples(status);
    if (status.code < 0)
        return;
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (phase_ != tPhase::kPrepared)
        return raise(status, kStatusWrongState, {reports_.unit});
    runAtomically(fifo_.getBus(), status, [&] {
        if (isHalted_) {
            status.mergeStatus(result_);
            return raise(status, kStatusWrongState, {reports_.unit});
        }
        for (tCDIOInterrupt* interrupt : {&fifo_.request, &fifo_.bufferError, &fifo_.overrun})
            interrupt->resume(status);
        onStart();
        fifo_.start(status);
        hasStarted_ = status.code >= 0;
    });
    if (status.code >= 0)
        phase_ = tPhase::kRunning;
}

void tCDIOTap::finish(tStatus2& status) {
    const nKvDiag100::tOrigin origin{reports_.unit, reports_.stoppedEarly};
    tStatus2 warning;
    raise(warning, kWarningStoppedEarly, origin);
    halt(isFinite_ ? warning : tStatus2());
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    report(status);
    if (std::exchange(phase_, tPhase::kIdle) != tPhase::kReported)
        return;
    if (isFinite_ && result_.code != 0 && !hasWholeRecord())
        status.mergeStatus(warning);
    else if (isInDoubt_)
        raise(status, kWarningWriteLate, origin);
}

void tCDIOTap::stopTransfer(const tStatus2& reason, tStatus2& status) {
    halt(reason);
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    report(status);
}

void tCDIOTap::halt(const tStatus2& result) {
    runAtomically(fifo_.getBus(), nullptr, [&] {
        if (isHalted_)
            return;
        result_ = result;
        isHalted_ = true;
        runDropped([this](tStatus2& own) { fifo_.stop(own); });
        onHalt(result_);
    });
}

void tCDIOTap::haltWith(i32 code, tReportID id) {
    tStatus2 result;
    raise(result, code, {reports_.unit, id});
    halt(result);
}

// The caller holds the lock. If it had to wait for the lock, another thread may have reported the end
// meanwhile, or prepared the next run; then there is nothing to report.
void tCDIOTap::report(tStatus2& status) {
    if (phase_ != tPhase::kRunning || !isHalted_)
        return;
    phase_ = tPhase::kReported;
    runMerged(status, [this](tStatus2& own) { fifo_.clear(own); });
    runMerged(status, [this](tStatus2& own) { reportEnd(result_, own); });
}

// ---- Interrupts

// Observes both errors, because the board clears both latches together: an error that nobody observed would
// be lost when the other one is acknowledged.
void tCDIOTap::observeErrors(tStatus2& status) {
    fifo_.bufferError.addObserver(*this, status);
    fifo_.overrun.addObserver(*this, status);
    observesErrors_ = true;
}

void tCDIOTap::stopObserving() {
    for (tCDIOInterrupt* interrupt : {&fifo_.request, &fifo_.bufferError, &fifo_.overrun})
        interrupt->removeObserver(*this);
    observesErrors_ = false;
}

void tCDIOTap::raiseLatched(const tCDIOFIFOObservable::tFlags& flags, tStatus2& status) const {
    if (flags.isOverrun)
        raise(status, reports_.overrunCode, {reports_.unit, reports_.overrun});
    if (flags.hasBufferError)
        raise(status, reports_.bufferErrorCode, {reports_.unit, reports_.bufferError});
}

u32 tCDIOTap::notify(tCDIOInterrupt& interrupt, tStatus2&) {
    if (!isHalted_) {
        if (&interrupt == &fifo_.overrun)
            haltWith(reports_.overrunCode, reports_.overrun);
        else if (&interrupt == &fifo_.bufferError)
            onBufferError();
        else if (!onRequest())
            return 0;
    }
    interrupt.pause();
    return 1;
}

void tCDIOTap::deferredNotify(tCDIOInterrupt&, tStatus2& status) {
    if (!isHalted_)
        return;
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    report(status);
}

// ---- Output

void tCDOTap::observeEmpty(bool on, tStatus2& status) {
    fifo_.removeEmptyPolledObserver(*this);
    if (on)
        fifo_.addEmptyPolledObserver(*this, status);
}

void tCDOTap::pollForEmpty(tStatus2& status) {
    if (isFinite() && !isHalted())
        fifo_.signalEmptyPoll(status);
}

// The worker polls until the FIFO is empty. That ends after a halt too, because the report of the end empties
// the FIFO.
void tCDOTap::onEmpty(tStatus2& status) {
    const tStatus2 result = status;
    stopTransfer(result, status);
}

// Asks for the last sample first. In the other order, the last sample could come into a FIFO that has just
// been found empty, and the run would seem complete.
tCDOTap::tVerdict tCDOTap::judge() {
    tStatus2 own;
    const bool isSupplied = isFinite() && lookForLastSample();
    const auto flags = fifo_.readFlags(own);
    const bool isComplete = isSupplied && flags.isEmpty;
    return {.isComplete = isComplete,
            .isLate = flags.hasBufferError && !isComplete,
            .isInDoubt = flags.hasBufferError && isComplete && !isSuppliedInTime_,
            .isOverrun = flags.isOverrun};
}

// The clock behind the last sample finds the FIFO empty too, which is no error.
void tCDOTap::onBufferError() {
    if (judge().isComplete)
        halt({});
    else
        tCDIOTap::onBufferError();
}

// Before the start no clock can have found the FIFO empty, and the latch means nothing yet.
void tCDOTap::onStart() {
    isSuppliedInTime_ = lookForLastSample();
}

void tCDOTap::lookAtSupply() {
    runAtomically(fifo_.getBus(), nullptr, [&] {
        if (isHalted() || !hasStarted() || !isFinite())
            return;
        tStatus2 own;
        if (fifo_.readFlags(own).hasBufferError)
            onBufferError();
        else
            isSuppliedInTime_ = true;
    });
}

// Looks at the FIFO when it has stopped, because until then a clock may complete the run. It reads the error
// latches too, because the interrupt of an error may still be on its way, and would find the run ended.
void tCDOTap::onHalt(tStatus2& result) {
    if (!hasStarted())
        return;
    const tVerdict verdict = judge();
    if (verdict.isComplete && result.code == kWarningStoppedEarly)
        result.clear();
    if (!observesErrors())
        return;
    isInDoubt_ = verdict.isInDoubt;
    raiseLatched({.isOverrun = verdict.isOverrun, .hasBufferError = verdict.isLate}, result);
}

}  // namespace nSylP100
