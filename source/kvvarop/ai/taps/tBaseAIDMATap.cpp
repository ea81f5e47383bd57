#include "kvvarop/ai/taps/tBaseAIDMATap.h"

#include "kvvarop/pollUntil.h"

using nKvDiag100::tStatus2;
using nSylRLP100::runMerged;

namespace nSylP100 {

tBaseAIDMATap::tBaseAIDMATap(iAIDataPath& path, const tBaseAIScanningFrontEndPrimitive& frontEnd,
                             tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                             tBaseAIDeviceFIFO& fifo, tStatus2& status)
    : tBaseAIRunTap("tBaseAIDMATap", converter, engine, fifo),
      tSingleActionOnceSignallableThread(status),
      path_(path),
      frontEnd_(frontEnd) {}

tBaseAIDMATap::~tBaseAIDMATap() {
    unwind();
}

void tBaseAIDMATap::onAttach(tStatus2& status) {
    start(status);
    tBaseAIRunTap::onAttach(status);
}

void tBaseAIDMATap::onDetach(tStatus2& status) {
    tBaseAIRunTap::onDetach(status);
    runMerged(status, [this](tStatus2& own) { stop(own); });
    runMerged(status, [this](tStatus2& own) { join(own); });
}

void tBaseAIDMATap::onArm(tStatus2& status) {
    path_.selectDMAChannel(channel_, status);
    if (isEnding())  // a cancel has ended the worker
        start(status);
    reset(status);
    if (destination_ != nullptr)
        destination_->setLossWatcher(this, status);
    if (status.code >= 0)
        expectEnd();
}

void tBaseAIDMATap::onDisarm(tStatus2& status) {
    constexpr u32 kTimeout = 5000;
    runMerged(status, [this](tStatus2& own) { path_.selectDMAChannel(iAIDataPath::kNoChannel, own); });
    runMerged(status, [this](tStatus2& own) { requestStop(own); });
    runMerged(status, [this](tStatus2& own) { waitForDone(kTimeout, own); });
    if (destination_ != nullptr)
        destination_->setLossWatcher(nullptr, status);
}

u32 tBaseAIDMATap::lookForLoss(tStatus2& loss) {
    const tLossWatch::tLoss found = watch_.look();
    if (found.code != 0)
        raise(loss, found.code);
    return found.margin * fifo_.getSampleSize();
}

// Samples from behind a loss are of no use, so DMA takes no more of them. But it may still be bringing a
// record that has ended.
void tBaseAIDMATap::onLoss() {
    if (hasEnded())
        return;
    nSylRLP100::runDropped([this](tStatus2& own) { path_.selectDMAChannel(iAIDataPath::kNoChannel, own); });
}

void tBaseAIDMATap::onRecordEnd(tStatus2& status) {
    path_.awaitLastConversion();
    if (isRecordHeld())
        return releaseHeldRecord(status);
    fifo_.releaseLastWords(status);
    trigger(status);
}

bool tBaseAIDMATap::isRecordHeld() {
    tStatus2 dropped;
    return fifo_.getDataInterruptCondition(dropped) == tAIFIFOCondition::kHeld;
}

// When a record was cut off, the board's memory may also hold samples of earlier runs, so DMA takes nothing
// from it.
void tBaseAIDMATap::releaseHeldRecord(tStatus2& status) {
    if (hasEnded())  // a loss has ended the run
        return;
    const auto& timing = engine_.getSettings();
    const u64 scans = u64{timing.scanCount} - engine_.getLag() + timing.preTriggerScans;
    tStatus2 result;
    lookForLoss(result);
    if (engine_.hasWholeRecord() && result.code >= 0)
        fifo_.keepLastSamples(scans * frontEnd_.getChannels().size(), result);
    if (!engine_.hasWholeRecord() || result.code < 0)
        endRun(result, status);
    else if (takeEnd())  // the destination ends with the last sample
        nKvRt110::postEnd(eventSink_, result, status);
}

// The worker waits while DMA moves the rest of the record. DMA never moves a single sample at its end; the
// destination fetches that when it hears of the end.
u32 tBaseAIDMATap::action(tStatus2& status) {
    constexpr u32 kPause = 10;
    while (!isStopRequested() && !fifo_.isEmpty(status) && status.code >= 0) {
        if (destination_ != nullptr && engine_.hasWholeRecord() && watch_.look().code == 0)
            destination_->announceEnd();
        tThreadUtility::sleep(kPause);
    }
    tStatus2 result = status;
    if (!hasEnded())  // the interrupt of a loss may still be on its way
        lookForLoss(result);
    runMerged(status, [&](tStatus2& own) { endRun(result, own); });
    return 1;
}

// What has left the FIFO reaches the destination some microseconds later, or samples that are fetched now
// would take its place. A look at the board pushes it on. Of a record everything has arrived when no more is
// missing than the single samples, which stay in the FIFO until they are fetched.
void tBaseAIDMATap::awaitArrival() {
    constexpr u32 kLongestWay = 100;  // a poll in vain takes twice as long
    tStatus2 dropped;
    const auto hasArrived = [&] {
        const u64 single = fifo_.countSingleSamples(dropped);
        return fifo_.isEmpty(dropped) && destination_->countMissing() <= single * fifo_.getSampleSize();
    };
    pollUntil(hasArrived, kLongestWay, kMicroseconds, dropped);
}

// The destination fetches what is still in the FIFO, so DMA must not: it would take a single sample for a
// pair.
void tBaseAIDMATap::reportEnd(const tStatus2& result, tStatus2& status) {
    runMerged(status, [this](tStatus2& own) { path_.selectDMAChannel(iAIDataPath::kNoChannel, own); });
    if (destination_ != nullptr) {
        if (result.code >= 0) {
            awaitArrival();
            fifo_.beginRest();
        }
        destination_->reportEnd(result, status);
    }
    if (isRecordHeld())
        nKvRt110::postEnd(eventSink_, result, status);
    if (result.code < 0)  // the worker has nothing to wait for
        runMerged(status, [this](tStatus2& own) { requestStop(own); });
}

}  // namespace nSylP100
