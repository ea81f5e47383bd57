#include "kvvarop/ai/tBaseAIImmediateTap.h"

#include <algorithm>
#include <array>

#include "kvvarorlp/deviceStatus.h"

using nKvDiag100::tStatus2;

namespace nSylP100 {

namespace {

u32 getLagWindow(const nSylRLP100::tAIFIFORecord& fifo) {
    const u32 unit = fifo.inputWindow != nullptr ? fifo.inputWindow->blockSizeInBytes : fifo.wordSizeInBytes;
    return unit / fifo.sampleSizeInBytes - 1;
}

}  // namespace

tBaseAIImmediateTap::tBaseAIImmediateTap(const nKvBroker100::tGUID& device,
                                         const nSylRLP100::tAIRecord& record,
                                         const tBaseAIScanningFrontEndPrimitive& frontEnd,
                                         tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                                         tBaseAIDeviceFIFO& fifo)
    : device_(device),
      frontEnd_(frontEnd),
      converter_(converter),
      engine_(engine),
      fifo_(fifo),
      scanCountOffset_(record.converter->parameters->scanCountOffset),
      lagWindow_(getLagWindow(*record.fifo)) {}

tBaseAIImmediateTap::~tBaseAIImmediateTap() {
    unwind();
}

void tBaseAIImmediateTap::onAttach(tStatus2& status) {
    engine_.addLastConvertObserver(*this, status);
    buildScanTable(status);
    setWaiter(createWaiter(settings.waiterMode, device_, engine_, deadline_, status));
}

void tBaseAIImmediateTap::onDetach(tStatus2&) {
    setWaiter(nullptr);
    engine_.removeLastConvertObserver(*this);
}

void tBaseAIImmediateTap::setWaiter(std::unique_ptr<iWaiter> waiter) {
    const std::lock_guard lock(waiterMutex_);
    waiter_.swap(waiter);
}

void tBaseAIImmediateTap::onArm(tStatus2&) {
    isCancelled_ = false;
    lastConverts_ = 0;
    scanIndex_ = 0;
    samplesLeft_ = skipBefore_ = skipAfter_ = 0;
    isFirstScan_ = true;
    isComplete_ = false;
    scansRead_ = 0;
    countedReads_ = 0;
}

void tBaseAIImmediateTap::buildScanTable(tStatus2& status) {
    const auto& timing = engine_.getSettings();
    const u32 scanStop = timing.scanStop.source;
    constexpr u32 kSoftware = 19, kLow = 31;

    scanTable_.clear();
    tryAllocate(&status.code, [&] {
        if (timing.timingMode == tBaseAITimingControllerPrimitive::kOnDemand) {
            scanTable_.push_back(1);
        } else if (scanStop == 0) {
            for (const tAIChannelEntry& channel : frontEnd_.getChannels())
                scanTable_.push_back(channel.producesSample() ? timing.divisor : 0);
        } else if (scanStop == kSoftware || scanStop == kLow) {
            u32 samples = 0;
            for (const tAIChannelEntry& channel : frontEnd_.getChannels()) {
                if (!channel.producesSample())
                    continue;
                samples += timing.divisor;
                if (channel.isGroupEnd != 0)
                    scanTable_.push_back(std::exchange(samples, 0));
            }
        }
    });
}

u32 tBaseAIImmediateTap::readScans(u16* destination, u32 scans, u32 timeout, u32 timeUnit, tStatus2& status) {
    if (status.code < 0)
        return 0;
    const tRecursiveLockGuard reading(reading_);
    const i32 refusal = isComplete_ || getState() < kArmed ? kStatusRunHasEnded
                        : waiter_ == nullptr               ? kStatusObjectMissing
                        : scanTable_.empty()               ? kStatusInconsistent
                                                           : 0;
    if (refusal != 0) {
        nSylRLP100::raiseWithDevice(status, refusal, device_);
        return 0;
    }
    deadline_.setTimeout(timeout, timeUnit, &status.code);
    deadline_.startIfFinite(&status.code);

    const auto& timing = engine_.getSettings();
    const u32 recordLength = timing.scanCount > scanCountOffset_ ? timing.scanCount - scanCountOffset_ : 0;
    const bool endsWithRecord = timing.isFinite() && timing.retriggerable == 0 && timing.preTriggerScans == 0;
    if (endsWithRecord)
        scans = std::min(scans, recordLength - scansRead_);

    u32 done = 0;
    if (isPlain())
        done = fill(destination, scans, status);
    else
        while (done < scans && readOne(destination, status))
            ++done;

    scansRead_ += done;
    if (scansRead_ >= recordLength) {
        lastConverts_ = 0;
        isComplete_ = endsWithRecord;
    }
    return done;
}

// One scan by the chosen routine. False when it is not whole.
bool tBaseAIImmediateTap::readOne(u16*& destination, tStatus2& status) {
    if (settings.isPrimed) {
        lastConverts_ = 0;
        engine_.start(status);
    }
    const bool isExempt = countedReads_ <= settings.backlogGraceReads;
    if (settings.isCounted && isExempt)
        ++countedReads_;

    // Draining, every pass writes to the same place.
    bool isWhole, isMoreWaiting;
    u16* end;
    u32 passes = 0;
    u64 moved = 0;
    do {
        end = destination;
        isWhole = fill(end, 1, status) != 0;
        ++passes;
        moved += static_cast<u64>(end - destination) * sizeof(u16);
        if (settings.isDraining && settings.isCounted && moved > fifo_.getSize())
            nSylRLP100::raiseWithDevice(status, kStatusOverwritten, device_);
        isMoreWaiting = (settings.isDraining || settings.isCounted) && status.code >= 0 && !isCancelled_ &&
                        !fifo_.isEmpty(status);
    } while (settings.isDraining && isMoreWaiting);
    destination = end;

    const bool isLate = settings.isDraining ? passes > 1 : isMoreWaiting;
    if (settings.isCounted && !isExempt && isLate && status.code == 0)
        nSylRLP100::raiseWithDevice(status, settings.backlogIsWarning ? kWarningLate : kStatusLate, device_);
    return isWhole;
}

// Takes what there is and waits for the rest. Answers how many scans are whole.
u32 tBaseAIImmediateTap::fill(u16*& destination, u32 scans, tStatus2& status) {
    u32 done = 0;
    bool isOnItsWay = false;
    while (done < scans && status.code >= 0) {
        const u32 taken = settings.isSkipping && !isPlain() ? takeSkipping(destination, status)
                                                            : takeScans(destination, scans - done, status);
        done += taken;
        checkForLoss(status);
        if (isCancelled_) {
            if (done < scans && !engine_.isRunning())
                nSylRLP100::raiseWithDevice(status, kStatusRunHasEnded, device_);
            break;
        }
        if (taken > 0) {  // with its signal that of a later scan may go, so look again before a wait
            waiter_->onScanComplete();
            isOnItsWay = false;
            continue;
        }
        if (status.code < 0)
            break;
        if (deadline_.isExpired(&status.code)) {
            nSylRLP100::raiseWithDevice(status, kStatusTimeout, device_);
            break;
        }
        if (!isOnItsWay && waiter_->wait(status))
            break;
        isOnItsWay = !waiter_->isPolling();
    }
    return done;
}

// All that the FIFO holds of so many scans, in one go.
u32 tBaseAIImmediateTap::takeScans(u16*& destination, u32 scans, tStatus2& status) {
    u64 wanted = samplesLeft_;
    if (scanTable_.size() == 1) {
        wanted += u64{scans - (samplesLeft_ > 0)} * scanTable_.front();
    } else {
        std::size_t index = scanIndex_;
        for (u32 scan = samplesLeft_ > 0; scan < scans; ++scan) {
            wanted += scanTable_[index];
            index = (index + 1) % scanTable_.size();
        }
    }
    const u32 taken = fifo_.readWords(destination, static_cast<u32>(wanted), status);
    destination += taken;
    u32 done = passSamples(taken, scans);
    if (done < scans && samplesLeft_ <= lagWindow_ && takeLast(destination, status)) {
        ++destination;
        done += passSamples(1, scans - done);
    }
    return done;
}

// Moves on by so many samples, over at most so many scans, and answers how many of them are whole now.
u32 tBaseAIImmediateTap::passSamples(u32 samples, u32 scans) {
    u32 done = 0;
    if (samplesLeft_ == 0 && scanTable_.size() == 1 && scanTable_.front() > 0) {  // all alike, none begun
        done = std::min(samples / scanTable_.front(), scans);
        samples -= done * scanTable_.front();
    }
    for (; done < scans; ++done) {
        if (samplesLeft_ == 0)
            beginScan();
        const u32 passed = std::min(samples, samplesLeft_);
        samples -= passed;
        samplesLeft_ -= passed;
        if (samplesLeft_ > 0)
            return done;
    }
    return scans;
}

void tBaseAIImmediateTap::beginScan() {
    samplesLeft_ = scanTable_[scanIndex_];
    if (++scanIndex_ == scanTable_.size())
        scanIndex_ = 0;
}

// One scan between the samples that are dropped.
u32 tBaseAIImmediateTap::takeSkipping(u16*& destination, tStatus2& status) {
    if (skipBefore_ + samplesLeft_ + skipAfter_ == 0) {
        beginScan();
        skipBefore_ = samplesLeft_ * (isFirstScan_ ? settings.skipBeforeFirst : settings.skipBeforeLater);
        skipAfter_ = samplesLeft_ * (isFirstScan_ ? settings.skipAfterFirst : settings.skipAfterLater);
        isFirstScan_ = false;
    }
    skipBefore_ -= drop(skipBefore_, samplesLeft_ + skipAfter_, status);
    if (skipBefore_ == 0) {
        const u32 taken = take(destination, samplesLeft_, skipAfter_, status);
        destination += taken;
        samplesLeft_ -= taken;
    }
    if (skipBefore_ + samplesLeft_ == 0)
        skipAfter_ -= drop(skipAfter_, 0, status);
    return skipBefore_ + samplesLeft_ + skipAfter_ == 0;
}

// `rest`: what the scan still needs after these samples.
u32 tBaseAIImmediateTap::take(u16* destination, u32 samples, u32 rest, tStatus2& status) {
    u32 taken = fifo_.readWords(destination, samples, status);
    if (taken < samples && samples - taken + rest <= lagWindow_ && takeLast(destination + taken, status))
        ++taken;
    return taken;
}

u32 tBaseAIImmediateTap::drop(u32 samples, u32 rest, tStatus2& status) {
    std::array<u16, 64> scratch;
    u32 dropped = 0;
    while (dropped < samples) {
        const u32 block = std::min<u32>(samples - dropped, scratch.size());
        const u32 taken = take(scratch.data(), block, samples - dropped - block + rest, status);
        if (taken == 0)
            break;
        dropped += taken;
    }
    return dropped;
}

// The last sample of a record has no partner to fill a FIFO word with.
bool tBaseAIImmediateTap::takeLast(u16* destination, tStatus2& status) {
    if (lastConverts_ == 0 || fifo_.read(destination, 1, status) == 0)
        return false;
    lastConverts_ = 0;
    return true;
}

void tBaseAIImmediateTap::checkForLoss(tStatus2& status) {
    if (converter_.isOverrunPending(status))
        nSylRLP100::raiseWithDevice(status, kStatusConverterOverrun, device_);
    else if (fifo_.hasOverflowed(status))
        nSylRLP100::raiseWithDevice(status, kStatusFIFOOverflow, device_);
}

void tBaseAIImmediateTap::cancel() {
    const std::lock_guard lock(waiterMutex_);
    isCancelled_ = true;
    if (waiter_ != nullptr)
        waiter_->wake();
}

void tBaseAIImmediateTap::stop(tStatus2& status) {
    if (settings.isPrimed || engine_.getSettings().retriggerable != 0)
        postDone(status);
}

u32 tBaseAIImmediateTap::notify(tBaseAITimingControllerPrimitive&, tStatus2&) {
    ++lastConverts_;
    return 1;
}

void tBaseAIImmediateTap::deferredNotify(tBaseAITimingControllerPrimitive&, tStatus2& status) {
    if (engine_.getSettings().retriggerable == 0)
        postDone(status);
}

void tBaseAIImmediateTap::postDone(tStatus2& status) {
    nKvRt110::postEnd(eventSink_, tStatus2(), status);
}

}  // namespace nSylP100
