/*
 * Runs transfers in which DMA moves the samples and the tap only supervises. The words are set
 * first, link then ties the tap to a channel and an endpoint, and start and stop bracket each run
 * by routing the FIFO's requests to the channel and away again. The end of a run goes back to the
 * endpoint through reportEnd. The input also answers the stream's questions about lost samples,
 * from the live latches or, after a halt, from the result kept in loss_. The output holds back
 * until its FIFO has samples, and after the last transfer polls until they have left.
 */
#include "kvvarop/cdio/dmaTaps.h"

#include "kvchipp/runAtomically.h"
#include "kvvarop/awaitFirstSamples.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

// ---- Both directions

template <class Tap>
void tCDIODMATap<Tap>::setWords(const tCDIODMATapWords& words, tStatus2& status) {
    // Link decides by the sample mode whether to watch for completion, so the words have to stay
    // as they are until unlink.
    if (endpoint_ != nullptr)
        raise(status, kStatusWrongState, {this->reports_.unit, this->reports_.wordsWhileLinked});
    if (status.code >= 0)
        words_ = words;
}

template <class Tap>
void tCDIODMATap<Tap>::link(iDMAChannel* channel, iCDIODMAEndpoint& endpoint, tStatus2& status) {
    if (endpoint_ != nullptr)
        raise(status, kStatusWrongState, {this->reports_.unit, this->reports_.linkedTwice});
    if (status.code < 0)
        return;
    // The channel may be null here; start is what refuses to run without one.
    channel_ = channel;
    endpoint_ = &endpoint;
    if (words_.sampleMode == tCDIOSampleMode::kFinite)
        endpoint.watchFiniteCompletion(this, status);
    this->observeErrors(status);
    undoOnError(status, [this](tStatus2& own) { unlink(own); });
}

template <class Tap>
void tCDIODMATap<Tap>::unlink(tStatus2& status) {
    if (endpoint_ == nullptr)
        return;
    stop(status);
    // Once this returns, no completion call is still running, so none can meet the null endpoint
    // set below.
    runMerged(status, [this](tStatus2& own) { endpoint_->watchFiniteCompletion(nullptr, own); });
    this->stopObserving();
    endpoint_ = nullptr;
    channel_ = nullptr;
}

template <class Tap>
void tCDIODMATap<Tap>::start(tStatus2& status) {
    constexpr u32 kChannelNumber = 4;
    if (channel_ == nullptr)
        raise(status, kStatusObjectMissing, {this->reports_.unit});
    if (status.code < 0)
        return;
    this->endLastRun(status);
    dmaFIFO_.clear(status);
    this->beginRun(words_.sampleMode, status);
    // Routing comes last, so that DMA cannot fill or drain the FIFO before it has been cleared and
    // the run has begun.
    dmaFIFO_.routeDmaRequest(channel_->getAttribute(kChannelNumber, &status.code), status);
    undoOnError(status, [this](tStatus2& own) { stop(own); });
}

template <class Tap>
void tCDIODMATap<Tap>::stop(tStatus2& status) {
    this->endLastRun(status);
    runMerged(status,
              [this](tStatus2& own) { dmaFIFO_.routeDmaRequest(tCDIOFIFOObservable::kNoChannel, own); });
}

template <class Tap>
void tCDIODMATap<Tap>::reportEnd(const tStatus2& result, tStatus2& status) {
    endpoint_->stopTransfer(result, status);
}

// The template's bodies are in this source, so it is instantiated here for both directions.
template class tCDIODMATap<tCDIOTap>;
template class tCDIODMATap<tCDOTap>;

// ---- Input

constexpr tCDIOTap::tReports kCDIDMAReports{
    .unit = "tBaseCDIDMATap",
    .stoppedEarly = tReportID{281},
    .bufferErrorCode = kStatusFIFOOverflow,
    .bufferError = tReportID{330},
    .overrunCode = kStatusDigitalInputOverrun,
    .overrun = tReportID{352},
    .linkedTwice = tReportID{179},
    .wordsWhileLinked = tReportID{233},
};

tBaseCDIDMATap::tBaseCDIDMATap(tBaseCDIFIFO& fifo, const tDeviceInfo& info, tStatus2& status)
    : tCDIODMATap(fifo, kCDIDMAReports, info, status) {}

// Only halts the run, because the buffer's stream has ended by itself.
void tBaseCDIDMATap::finishFiniteTransfer(tStatus2&) {
    halt({});
}

void tBaseCDIDMATap::start(tStatus2& status) {
    tCDIODMATap::start(status);
    if (status.code < 0)
        return;
    nKvChip100::runAtomically(dmaFIFO_.getBus(), status, [this] {
        // An error interrupt may have halted the new run already. Its finding must then survive;
        // otherwise what is left from the last run is wiped.
        if (!isHalted())
            loss_.clear();
    });
    // The watcher is set after the wipe, so that the stream cannot be told of a loss from the run
    // before.
    endpoint_->setLossWatcher(this, status);
    undoOnError(status, [this](tStatus2& own) { stop(own); });
}

void tBaseCDIDMATap::stop(tStatus2& status) {
    tCDIODMATap::stop(status);
    // Without a link there is no endpoint, and so no watcher to remove.
    if (endpoint_ != nullptr)
        runMerged(status, [this](tStatus2& own) { endpoint_->setLossWatcher(nullptr, own); });
}

// Empties the FIFO, so that DMA brings no more. That clears the error latches too, so this is the last look
// at them.
void tBaseCDIDMATap::onHalt(tStatus2&) {
    loss_ = readLoss();
    nKvDiag100::runDropped([this](tStatus2& own) { dmaFIFO_.clear(own); });
}

// Answers how many bytes before the loss surely follow those that had arrived at the last look: a whole FIFO
// before an overflow, and none before an overrun, which may come anywhere.
u32 tBaseCDIDMATap::lookForLoss(tStatus2& loss) {
    nKvChip100::runAtomically(dmaFIFO_.getBus(), nullptr, [&] {
        // A halt has cleared the latches, so from then on the kept result is the one to trust. The
        // atomic sequence keeps a halt from coming between the test and the read.
        loss = isHalted() ? loss_ : readLoss();
        if (loss.code < 0)
            halt(loss);
    });
    // With a depth of 2048 samples of 4 bytes, an overflow answers 8192; an overrun, another error
    // or no loss answers 0.
    return loss.code == reports_.bufferErrorCode ? dmaFIFO_.getDepth() * dmaFIFO_.getBytesPerSample() : 0;
}

tStatus2 tBaseCDIDMATap::readLoss() {
    tStatus2 loss;
    // An error in reading the flags lands in the same status, so it is treated as a loss too.
    raiseLatched(dmaFIFO_.readFlags(loss), loss);
    return loss;
}

// ---- Output

constexpr tCDIOTap::tReports kCDODMAReports{
    .unit = "tBaseCDODMATap",
    .stoppedEarly = tReportID{388},
    .bufferErrorCode = kStatusFIFOUnderflow,
    .bufferError = tReportID{476},
    .overrunCode = kStatusDigitalOutputOverrun,
    .overrun = tReportID{498},
    .linkedTwice = tReportID{53},
    .wordsWhileLinked = tReportID{109},
};

tBaseCDODMATap::tBaseCDODMATap(tBaseCDOFIFO& fifo, const tDeviceInfo& info, tStatus2& status)
    : tCDIODMATap(fifo, kCDODMAReports, info, status) {}

void tBaseCDODMATap::link(iDMAChannel* channel, iSource& source, tStatus2& status) {
    tCDIODMATap::link(channel, source, status);
    if (status.code < 0)
        return;
    observeEmpty(words_.sampleMode == tCDIOSampleMode::kFinite, status);
    undoOnError(status, [this](tStatus2& own) { unlink(own); });
}

void tBaseCDODMATap::unlink(tStatus2& status) {
    // This comes before the base's unlink, which clears the endpoint that lookForLastSample asks.
    observeEmpty(false, status);
    tCDIODMATap::unlink(status);
}

void tBaseCDODMATap::arm(tStatus2&) {
    fifo_.isResident = words_.sampleMode == tCDIOSampleMode::kResident;
}

void tBaseCDODMATap::start(tStatus2& status) {
    // Cleared before anything else, so that an abort requested during this start still counts,
    // while one from an earlier run is forgotten.
    isAborted_ = false;
    tCDIODMATap::start(status);
}

// Waits until the FIFO has samples, because the clock may be running already. An output that repeats from the
// FIFO needs all of them there, or it would repeat only a part.
void tBaseCDODMATap::awaitSamples(tStatus2& status) {
    // A resident output of 1000 samples waits for 1000; the other modes go on after the first.
    const u32 needed = words_.sampleMode == tCDIOSampleMode::kResident ? words_.totalSamples : 1;
    if (channel_ != nullptr)
        awaitFirstSamples(
            *channel_, needed, [this] { return endpoint_->countSupplied(); },
            [&] { return fifo_.readFlags(status).isTransferRequested; }, isAborted_, status);
}

void tBaseCDODMATap::allDataMoved(tStatus2& status) {
    lookAtSupply();
    // DMA has delivered the last samples to the FIFO, but they may not have left it, so the run's
    // end has to wait until it is empty.
    pollForEmpty(status);
}

}  // namespace nSylP100
