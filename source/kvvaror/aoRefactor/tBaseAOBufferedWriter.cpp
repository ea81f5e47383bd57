#include "kvvaror/aoRefactor/tBaseAOBufferedWriter.h"

#include <utility>

#include "kvdiagp/statusHelpers.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nSylP100::iAO_FIFO;

tBaseAOBufferedWriter::tBaseAOBufferedWriter(std::string_view unit, tStatus2& status)
    : unit_(unit), lock_(syncOpen({.kind = kSyncInterruptSafeLock}, &status.code)) {}

// Before the writer changes to another timing engine, it detaches its handlers from the old one.
void tBaseAOBufferedWriter::setTiming(nSylP100::iAOTiming* timing) {
    nKvDiag100::runDropped([this](tStatus2& own) { uncommit(own); });
    timing_ = timing;
}

void tBaseAOBufferedWriter::commit(tStatus2& status) {
    if (timing_ == nullptr)
        raise(status, kStatusObjectMissing, {unit_});
    if (status.code < 0)
        return;
    uncommit(status);
    isCommitted_ = true;
    attach(status);
    timing_->getFIFO().attachErrorHandler(*this, status);
    timing_->setBufferCountHandler(*this, status);
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tBaseAOBufferedWriter::uncommit(tStatus2& status) {
    if (!std::exchange(isCommitted_, false))
        return;
    runMerged(status, [this](tStatus2& own) { timing_->clearBufferCountHandler(own); });
    runMerged(status, [this](tStatus2& own) { timing_->getFIFO().detachErrorHandler(own); });
    runMerged(status, [this](tStatus2& own) { detach(own); });
}

bool tBaseAOBufferedWriter::isCommitted(tStatus2& status) const {
    if (!isCommitted_)
        raise(status, kStatusObjectMissing, {unit_});
    return status.code >= 0;
}

bool tBaseAOBufferedWriter::beginRun(bool isContinuous, tStatus2& status) {
    if (!isCommitted(status))
        return false;
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    isContinuous_ = isContinuous;
    hasEnded_ = false;
    error_ = tFoundError{};
    isReported_ = false;
    timing_->getFIFO().acknowledgeErrors(status);  // the start does so too, but a stop may come first
    hasErrorLatches_ = !timing_->getFIFO().hasError(status);
    return status.code >= 0;
}

void tBaseAOBufferedWriter::stop(tStatus2& status) {
    if (!isCommitted_)
        return;
    haltRefill();
    runMerged(status, [this](tStatus2& own) {
        const tSyncGuard guard(lock_.get(), kWaitForever, &own.code);
        if (isReported_)
            return;
        const bool isComplete = judgeAtStop();
        const bool isCutOff = !isContinuous_ && !isComplete && error_.load().code == 0;
        report(isCutOff, own);
        if (isCutOff)  // events carry no warning, and the next write to the stream belongs to the next run
            raise(own, kWarningStoppedEarly, {unit_});
    });
}

// ---- At interrupt level

u32 tBaseAOBufferedWriter::onError(iAO_FIFO::tErrorKind kind) {
    tStatus2 dropped;
    haltRefill();
    timing_->stop(dropped);
    judgeAtError(kind);
    hasEnded_ = true;
    return nSylP100::kSecondaryWanted;
}

u32 tBaseAOBufferedWriter::onTerminalCount() {
    if (!judgeAtTerminalCount(kNoUnderflow))
        return nSylP100::kHandled;
    hasEnded_ = true;
    return nSylP100::kSecondaryWanted;
}

// ---- The verdict on a run: from what the board shows at its end

// Returns whether a finite run has made all its updates. Each update fetches the samples of the next one from
// the FIFO. The last update does so too, and normally finds the FIFO empty. One latch shows both this
// harmless underflow and an earlier, real one whose interrupt is late. So the latch means an error only if
// the last fetch had samples to find. Otherwise missed fetches show as samples that are left in the FIFO. A
// single missed fetch does not, because the last fetch takes the samples that it leaves. A writer whose
// samples may come late must therefore provide a spare update, or look at the latch in time.
bool tBaseAOBufferedWriter::judgeAtTerminalCount(bool hasUnderflowed) {
    tStatus2 dropped;
    if (isContinuous_ ||
        !(timing_->isBufferCountTCActive(dropped) || timing_->hasBufferCountTerminated(dropped)))
        return false;
    iAO_FIFO& fifo = timing_->getFIFO();
    const tSupply supply = getSupply();
    const bool hasMissed = supply == tSupply::kSpare || fifo.hasRepeatedRun()
                               ? hasUnderflowed || fifo.hasUnderflowed(dropped)
                               : fifo.hasSamplesLeft(dropped);
    if (supply == tSupply::kTooLittle || hasMissed)
        recordError(kStatusFIFOUnderflow);
    return true;
}

void tBaseAOBufferedWriter::judgeAtError(iAO_FIFO::tErrorKind kind) {
    if (kind != iAO_FIFO::kFIFOError)
        recordError(kStatusDACOverrun);
    else if (!judgeAtTerminalCount(kUnderflow))
        recordError(kStatusFIFOUnderflow);
}

// A stop may come before the interrupt of an error, so it reads the error latches itself. Returns whether a
// finite run has made all its updates.
bool tBaseAOBufferedWriter::judgeAtStop() {
    tStatus2 dropped;
    iAO_FIFO& fifo = timing_->getFIFO();
    if (hasErrorLatches_ && fifo.hasError(dropped) && !fifo.hasUnderflowed(dropped))
        recordError(kStatusDACOverrun);
    const bool hasUnderflowed = fifo.hasUnderflowed(dropped);
    const bool isComplete = judgeAtTerminalCount(hasUnderflowed);
    if (hasUnderflowed && !isComplete)
        recordError(kStatusFIFOUnderflow);
    return isComplete;
}

void tBaseAOBufferedWriter::recordError(i32 code, std::source_location place) {
    tFoundError none{};
    error_.compare_exchange_strong(none, {code, static_cast<i32>(place.line())});
}

// ---- The report

// The secondary stage of a stopped run may come only when the next run is armed. That run has not ended, so
// nothing is reported.
void tBaseAOBufferedWriter::reportIfEnded() {
    tStatus2 dropped;
    const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
    if (hasEnded_ && !isReported_)
        report(kNotCutOff, dropped);
}

void tBaseAOBufferedWriter::report(bool isCutOff, tStatus2& status) {
    const tFoundError error = error_;
    nKvDiag100::tOrigin origin(unit_);
    origin.line = error.line;
    tStatus2 finalStatus;
    raise(finalStatus, error.code, origin);
    if (isCutOff)
        raise(finalStatus, kWarningStoppedEarly, {unit_});
    reportEnd(finalStatus, status);
    isReported_ = true;
}

}  // namespace nSylR100
