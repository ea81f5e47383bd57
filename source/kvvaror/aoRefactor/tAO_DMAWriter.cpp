/*
 * Switches the DMA requests of an output FIFO on and off around a run, while the buffer library
 * moves the samples. An arm enables the requests, and a start then waits for samples. In
 * onboard-only mode it waits for the whole transfer and turns the requests off again, since the
 * FIFO repeats what it holds; otherwise they stay on until disarm. Timing, channel and coordinator
 * must be set before the commit.
 */
#include "kvvaror/aoRefactor/tAO_DMAWriter.h"

#include "kvdiagp/statusHelpers.h"
#include "kvvarop/awaitFirstSamples.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nSylP100::iAO_FIFO;

tAO_DMAWriter::tAO_DMAWriter(tStatus2& status)
    : tBaseAOBufferedWriter("tAO_DMAWriter", status),
      transferComplete_(syncOpen({.kind = kSyncEvent, .objectType = 12}, &status.code)) {}

void tAO_DMAWriter::setDMAChannelNumber(u32 number, tStatus2& status) {
    if (timing_ == nullptr)
        raise(status, kStatusObjectMissing);
    else if (number == nSylP100::iAO_FIFO::kNoChannel)
        timing_->getFIFO().clearDMAChannel(status);
    else
        timing_->getFIFO().setDMAChannel(number, status);
}

void tAO_DMAWriter::setDMAChannel(iDMAChannel* channel) {
    // The uncommit must come before the pointer changes, because detach unregisters the observer
    // from channel_.
    nKvDiag100::runDropped([this](tStatus2& own) { uncommit(own); });
    channel_ = channel;
}

void tAO_DMAWriter::setTransferCoordinator(nKvBufD100::iDMATransferCoordinator* coordinator) {
    nKvDiag100::runDropped([this](tStatus2& own) { uncommit(own); });
    coordinator_ = coordinator;
}

void tAO_DMAWriter::attach(tStatus2& status) {
    if (channel_ == nullptr || coordinator_ == nullptr)
        return raise(status, kStatusObjectMissing);
    // Fixed here for the whole commit, so that detach undoes what attach did even if settings_
    // changes in between.
    isOnboardOnly_ = settings_.useOnlyOnboardMemory != 0;
    if (isOnboardOnly_)
        channel_->registerObserver(kDMATransferComplete, *this, &status.code);
}

void tAO_DMAWriter::detach(tStatus2& status) {
    // detach also runs after a failed attach. If attach returned early, the flag is still false,
    // and a null channel_ is not touched.
    if (std::exchange(isOnboardOnly_, false))
        channel_->unregisterObserver(kDMATransferComplete, &status.code);
}

void tAO_DMAWriter::arm(tStatus2& status) {
    if (!beginRun(settings_.isContinuous != 0, status))
        return;
    isCancelled_ = false;
    // The event is reset before the requests go on; otherwise the completion of a fast transfer
    // could be wiped out, and start would wait in vain.
    transferComplete_->reset(&status.code);
    coordinator_->setSpareAggregate(!isOnboardOnly_, status);
    timing_->getFIFO().setRequestEnable(true, status);
}

void tAO_DMAWriter::start(tStatus2& status) {
    constexpr u32 kFillMilliseconds = 10'000;
    if (!isCommitted(status))
        return;
    iAO_FIFO& fifo = timing_->getFIFO();
    if (!isOnboardOnly_)
        return nSylP100::awaitFirstSamples(
            *channel_, 1, [this] { return coordinator_->countSupplied(); },
            [&] { return fifo.isAskingForDMA(status); }, isCancelled_, status);
    const bool hasSamples = coordinator_->countSupplied() != 0;  // else there is nothing to wait for
    // cancel signals the same event, so a successful wait alone does not prove that the FIFO is
    // filled. That is why isCancelled_ is tested first.
    const bool isFilled = hasSamples && transferComplete_->wait(kFillMilliseconds, nullptr) != 0;
    if (isCancelled_)
        raise(status, kStatusCancelled);
    else if (!isFilled)
        raise(status, hasSamples ? kStatusHardwareTimeout : kStatusNoSamplesToGenerate);
    fifo.setRequestEnable(false, status);
}

void tAO_DMAWriter::cancel() {
    // The flag is set before the signal, so that the start which wakes up finds it set.
    isCancelled_ = true;
    transferComplete_->signal(nullptr);
}

void tAO_DMAWriter::disarm(tStatus2& status) {
    if (timing_ != nullptr)
        runMerged(status, [this](tStatus2& own) { timing_->getFIFO().setRequestEnable(false, own); });
}

// A run whose spare update has not come yet still counts as kSpare, so that an underflow is an error: a bus
// that delivers the spare late may have been late before.
tAO_DMAWriter::tSupply tAO_DMAWriter::getSupply() {
    return isOnboardOnly_ ? tSupply::kExact : tSupply::kSpare;
}

void tAO_DMAWriter::reportEnd(const tStatus2& finalStatus, tStatus2& status) {
    coordinator_->reportEnd(finalStatus, status);
}

}  // namespace nSylR100
