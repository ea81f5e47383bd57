#include "kvvarop/cdio/interruptTaps.h"

#include <algorithm>

namespace nSylP100 {

using nKvDiag100::tStatus2;

// ---- Both directions

template <class Tap>
void tCDIOInterruptTap<Tap>::attachObservers(iCDIOInterruptEndpoint& endpoint, tStatus2& status) {
    if (status.code < 0)
        return;
    endpoint_ = &endpoint;
    this->observeErrors(status);
    servedFIFO_.request.addObserver(*this, status);
    undoOnError(status, [this](tStatus2& own) { detachObservers(own); });
}

template <class Tap>
void tCDIOInterruptTap<Tap>::detachObservers(tStatus2& status) {
    this->endLastRun(status);
    this->stopObserving();
    endpoint_ = nullptr;
}

template <class Tap>
void tCDIOInterruptTap<Tap>::arm(tStatus2& status) {
    if (endpoint_ == nullptr)
        raise(status, kStatusObjectMissing, {this->reports_.unit});
    if (words.samplesPerInterrupt == 0 || words.samplesPerTransfer == 0 ||
        words.sampleMode == tCDIOSampleMode::kNotSet ||
        (words.sampleMode == tCDIOSampleMode::kFinite && words.totalSamples == 0))
        raise(status, kStatusInconsistent, {this->reports_.unit});
    if (status.code < 0)
        return;
    this->endLastRun(status);
    run_ = words;
    moved_ = 0;
    servedFIFO_.clear(status);
    prepare(status);
    this->beginRun(run_.sampleMode, status);
}

template <class Tap>
u32 tCDIOInterruptTap<Tap>::transfer(u32 samples, tStatus2& status) {
    const u32 size = servedFIFO_.getBytesPerSample();
    tStatus2 own;
    const u32 bytes = endpoint_->transfer(samples * size, own);
    if (own.code < 0)
        status.mergeStatus(own);
    const u32 moved = bytes == samples * size ? samples : bytes / size;
    moved_ += moved;
    return moved;
}

template <class Tap>
u32 tCDIOInterruptTap<Tap>::getNextTransferSize() const {
    const u32 samples = std::min(run_.samplesPerTransfer, servedFIFO_.getRequestSize());
    return this->isFinite() ? std::min(samples, getRemaining()) : samples;
}

template <class Tap>
void tCDIOInterruptTap<Tap>::reportEnd(const tStatus2& result, tStatus2& status) {
    endpoint_->stopTransfer(result, status);
}

template class tCDIOInterruptTap<tCDIOTap>;
template class tCDIOInterruptTap<tCDOTap>;

// ---- Input

constexpr tCDIOTap::tReports kCDIInterruptReports{
    .unit = "tBaseCDIInterruptTap",
    .stoppedEarly = tReportID{248},
    .bufferErrorCode = kStatusFIFOOverflow,
    .bufferError = tReportID{370},
    .overrunCode = kStatusDigitalInputOverrun,
    .overrun = tReportID{467},
};

tBaseCDIInterruptTap::tBaseCDIInterruptTap(tBaseCDIFIFO& fifo, const tDeviceInfo& info, tStatus2& status)
    : tCDIOInterruptTap(fifo, kCDIInterruptReports, info, status) {}

// The last run may have left the FIFO requesting single samples.
void tBaseCDIInterruptTap::prepare(tStatus2& status) {
    servedFIFO_.applyTransferCondition(status);
    switchForRest(status);
}

// The last samples of a finite run may be too few for a request at half a FIFO, so the FIFO then requests
// single samples.
void tBaseCDIInterruptTap::switchForRest(tStatus2& status) {
    if (run_.sampleMode == tCDIOSampleMode::kFinite && getRemaining() <= servedFIFO_.getRequestSize())
        servedFIFO_.requestSingleSamples(status);
}

// A transfer takes less than a whole FIFO. So its samples came before an overflow that shows only after it.
bool tBaseCDIInterruptTap::onRequest() {
    tStatus2 own;
    const u32 before = moved_;
    for (auto flags = servedFIFO_.readFlags(own); flags.isTransferRequested;) {
        if (!fetch(getNextTransferSize()))
            return true;
        switchForRest(own);
        flags = servedFIFO_.readFlags(own);
        if (flags.isOverrun)
            haltWith(reports_.overrunCode, reports_.overrun);
        else if (flags.hasBufferError)
            tCDIOTap::onBufferError();
        else if (moved_ - before >= run_.samplesPerInterrupt)
            haltWith(kStatusTooMuchAtOnce, tReportID{415});
        if (isHalted())
            return true;
    }
    return false;
}

// Nothing has been fetched since the overflow, so a full FIFO holds the samples before the gap. They may be
// all that a finite run still needs.
void tBaseCDIInterruptTap::onBufferError() {
    tStatus2 own;
    const auto flags = servedFIFO_.readFlags(own);
    if (isFinite() && getRemaining() <= servedFIFO_.getDepth() && flags.isFull && !flags.isOverrun)
        fetch(getRemaining());
    tCDIOTap::onBufferError();
}

// Fetches `samples` samples. False when the run has ended with them.
bool tBaseCDIInterruptTap::fetch(u32 samples) {
    tStatus2 result;
    if (transfer(samples, result) != samples)
        raise(result, kStatusSamplesRefused, {reports_.unit, tReportID{361}});
    if (result.code >= 0 && !hasMovedAll())
        return true;
    halt(result);
    return false;
}

// ---- Output

constexpr tCDIOTap::tReports kCDOInterruptReports{
    .unit = "tBaseCDOInterruptTap",
    .stoppedEarly = tReportID{303},
    .bufferErrorCode = kStatusFIFOUnderflow,
    .bufferError = tReportID{474},
    .overrunCode = kStatusDigitalOutputOverrun,
    .overrun = tReportID{629},
};

tBaseCDOInterruptTap::tBaseCDOInterruptTap(tBaseCDOFIFO& fifo, const tDeviceInfo& info, tStatus2& status)
    : tCDIOInterruptTap(fifo, kCDOInterruptReports, info, status) {}

// Observes the empty FIFO in every sample mode, because new words may change the mode while the tap stays
// linked.
void tBaseCDOInterruptTap::attachObservers(iSource& source, tStatus2& status) {
    if (status.code < 0)
        return;
    tCDIOInterruptTap::attachObservers(source, status);
    observeEmpty(true, status);
    undoOnError(status, [this](tStatus2& own) { detachObservers(own); });
}

void tBaseCDOInterruptTap::detachObservers(tStatus2& status) {
    observeEmpty(false, status);
    tCDIOInterruptTap::detachObservers(status);
}

void tBaseCDOInterruptTap::commit(tStatus2&) {
    fifo_.isResident = words.sampleMode == tCDIOSampleMode::kResident;
}

void tBaseCDOInterruptTap::prepare(tStatus2& status) {
    isPollDue_ = false;
    const u32 samples = run_.sampleMode == tCDIOSampleMode::kFinite
                            ? std::min(run_.initialFill, run_.totalSamples)
                            : run_.initialFill;
    if (run_.sampleMode == tCDIOSampleMode::kResident && samples > fifo_.getDepth())
        raise(status, kStatusFIFOFull, {reports_.unit});
    if (status.code >= 0)
        transfer(std::min(samples, fifo_.getDepth()), status);
}

// The FIFO requests samples before the start too.
bool tBaseCDOInterruptTap::onRequest() {
    if (run_.sampleMode == tCDIOSampleMode::kResident)
        return true;
    tStatus2 own;
    const u32 before = moved_;
    for (auto flags = fifo_.readFlags(own); !hasMovedAll();) {
        if (!flags.isTransferRequested)
            return false;
        if (!refill(getNextTransferSize()))
            return true;
        flags = fifo_.readFlags(own);
        if (flags.hasBufferError && !judge().isComplete)
            haltWith(reports_.bufferErrorCode, hasMovedAll() ? tReportID{507} : reports_.bufferError);
        else if (moved_ - before >= run_.samplesPerInterrupt && !hasMovedAll())
            haltWith(kStatusTooMuchAtOnce, tReportID{530});
        if (isHalted())
            return true;
    }
    lookAtSupply();
    isPollDue_ = true;
    return true;
}

// Writes `samples` samples. False when the run has ended with them. The buffer may give less than that, but
// not in the last transfer.
bool tBaseCDOInterruptTap::refill(u32 samples) {
    const bool isLast = isFinite() && getRemaining() < run_.samplesPerTransfer && samples == getRemaining();
    tStatus2 result;
    const u32 moved = transfer(samples, result);
    if (isLast && moved != samples)
        raise(result, kStatusSamplesRefused, {reports_.unit, tReportID{498}});
    else if (moved == 0)
        raise(result, kStatusNoSamplesToGenerate, {reports_.unit, tReportID{464}});
    if (result.code < 0)
        halt(result);
    return result.code >= 0;
}

void tBaseCDOInterruptTap::deferredNotify(tCDIOInterrupt& interrupt, tStatus2& status) {
    if (isPollDue_)
        pollForEmpty(status);
    tCDIOTap::deferredNotify(interrupt, status);
}

}  // namespace nSylP100
