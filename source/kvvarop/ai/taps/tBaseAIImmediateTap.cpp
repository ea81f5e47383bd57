#include "kvvarop/ai/taps/tBaseAIImmediateTap.h"

#include <algorithm>
#include <numeric>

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
                                         const tBaseAIScanningFrontEndPrimitive& frontEnd, iAIDataPath& path,
                                         tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                                         tBaseAIDeviceFIFO& fifo)
    : device_(device),
      frontEnd_(frontEnd),
      path_(path),
      converter_(converter),
      engine_(engine),
      fifo_(fifo),
      scanCountOffset_(record.converter->parameters->scanCountOffset),
      lagWindow_(getLagWindow(*record.fifo)),
      watch_(converter, fifo) {}

tBaseAIImmediateTap::~tBaseAIImmediateTap() {
    unwind();
}

void tBaseAIImmediateTap::onAttach(tStatus2& status) {
    engine_.addLastConvertObserver(*this, status);
    buildScanTable(status);
    prepareSkipping(status);
    fifo_.settings.isOneSamplePerWord = getRepeatedRecord() % 2 != 0;  // FIFOs without this mode ignore it
    const bool waitsInAnyCase = settings.isPrimed && settings.waiterMode == tWaiterMode::kNone;
    setWaiter(
        createWaiter(waitsInAnyCase ? tWaiterMode::kPoll : settings.waiterMode, engine_, deadline_, status));
    if (settings.isDraining && !settings.isPrimed)
        engine_.sampleClocks.setReader(this);
}

void tBaseAIImmediateTap::onDetach(tStatus2&) {
    engine_.sampleClocks.setReader(nullptr);
    setWaiter(nullptr);
    fifo_.settings.isOneSamplePerWord = false;
    engine_.removeLastConvertObserver(*this);
}

void tBaseAIImmediateTap::setWaiter(std::unique_ptr<iWaiter> waiter) {
    const std::lock_guard lock(waiterMutex_);
    waiter_.swap(waiter);
}

void tBaseAIImmediateTap::onArm(tStatus2&) {
    isCancelled_ = false;
    hasRecordEnded_ = false;
    scanIndex_ = 0;
    samplesTaken_ = keptCount_ = passedCount_ = scansPassed_ = left_ = leftAtLook_ = takenSinceLook_ = 0;
    isFirstScan_ = true;
    isScanStarted_ = isComplete_ = isNextInDoubt_ = false;
    engine_.sampleClocks.setNewestKnown(engine_.sampleClocks.get());
    scansRead_ = 0;
    countedReads_ = 0;
}

void tBaseAIImmediateTap::buildScanTable(tStatus2& status) {
    const auto& timing = engine_.getSettings();
    const u32 scanStop = timing.scanStop.source;

    scanTable_.clear();
    tryAllocate(&status.code, [&] {
        if (timing.timingMode == tAITimingMode::kOnDemand) {
            scanTable_.push_back(1);
        } else if (scanStop == kAIOwnSource) {
            for (const tAIChannelEntry& channel : frontEnd_.getChannels())
                scanTable_.push_back(channel.producesSample() ? timing.divisor : 0);
        } else if (scanStop == kAISoftwareStop || scanStop == kAIConstantLow) {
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
    samplesPerRound_ = std::accumulate(scanTable_.begin(), scanTable_.end(), u64{0});
    largestScan_ = scanTable_.empty() ? 0 : std::ranges::max(scanTable_);
    constexpr u32 kLargestFIFO = 0x4000;  // a FIFO in an FPGA's memory holds seconds of samples
    scansAtOnce_ = std::max(std::min(fifo_.getCapacity(), kLargestFIFO) / std::max(largestScan_, 1u), 1u);
}

// Chooses how many samples are dropped around each scan, and makes room for the longest scan with all of
// them.
void tBaseAIImmediateTap::prepareSkipping(tStatus2& status) {
    constexpr u64 kLongest = 1 << 24;
    isSkipping_ = settings.isSkipping && !isPlain();
    firstSkip_ = isSkipping_ ? tSkip{settings.skipBeforeFirst, settings.skipAfterFirst} : tSkip{};
    laterSkip_ = isSkipping_ ? tSkip{settings.skipBeforeLater, settings.skipAfterLater} : tSkip{};
    const u64 scan = largestScan_;
    const u64 rounds =
        1 + std::max(u64{firstSkip_.before} + firstSkip_.after, u64{laterSkip_.before} + laterSkip_.after);
    if (scan > kLongest / rounds)
        raise(status, kStatusNoMemory);
    tryAllocate(&status.code, [&] { kept_.resize(static_cast<std::size_t>(scan * rounds)); });
    tryAllocate(&status.code, [&] { passed_.resize(largestScan_); });
}

// ---- Reading

u32 tBaseAIImmediateTap::readScans(u16* destination, u32 scans, u32 timeout, u32 timeUnit, tStatus2& status) {
    if (timeout == 0 && settings.isPrimed) {  // the scans that a read starts itself take only microseconds
        timeout = 100;
        timeUnit = kMilliseconds;
    }
    const tReadersTurn turn(*this, timeout, timeUnit, device_, status);
    if (status.code < 0)
        return 0;
    const i32 refusal = isComplete_ || getState() < kArmed ? kStatusRunHasEnded
                        : waiter_ == nullptr               ? kStatusObjectMissing
                        : scanTable_.empty()               ? kStatusInconsistent
                                                           : 0;
    if (refusal != 0) {
        nSylRLP100::raiseWithDevice(status, refusal, device_);
        return 0;
    }
    deadline_ = turn.getDeadline();

    const auto& timing = engine_.getSettings();
    const u32 recordLength = timing.scanCount > scanCountOffset_ ? timing.scanCount - scanCountOffset_ : 0;
    const bool endsWithRecord = timing.isFinite() && timing.retriggerable == 0 && timing.preTriggerScans == 0;
    if (endsWithRecord)
        scans = std::min(scans, recordLength - scansRead_);

    u32 done = 0;
    if (isPlain())
        done = awaitScans(destination, scans, status);
    else
        while (done < scans && readOne(destination, status)) {
            ++done;
            if (endsCancelled(done < scans, status))
                break;
            // A read that starts its scans itself finds each at its first looks, and those do not ask for the
            // time. So it is asked here, after the first scan and then now and then.
            constexpr u32 kScansBetweenLooks = 16;
            if (settings.isPrimed && done < scans && done % kScansBetweenLooks == 1 &&
                deadline_.endsLooking(&status.code)) {
                nSylRLP100::raiseWithDevice(status, kStatusTimeout, device_);
                break;
            }
        }

    scansRead_ += done;
    isComplete_ = endsWithRecord && scansRead_ >= recordLength;
    return done;
}

// Starts the scan of a read. An earlier read that ran out of time has left its own. That is old now, but to
// start another before it is there would be an overrun.
bool tBaseAIImmediateTap::startScan(u16* dropped, tStatus2& status) {
    if (isScanStarted_ && awaitScans(dropped, 1, status) == 0)
        return false;
    if (deadline_.isLastLook()) {  // that was for the scan before
        nSylRLP100::raiseWithDevice(status, kStatusTimeout, device_);
        return false;
    }
    engine_.startNextRecord(hasRecordEnded_, status);
    isScanStarted_ = status.code >= 0;
    return true;
}

// Reads one scan in the way that the settings choose. False when it is not whole.
bool tBaseAIImmediateTap::readOne(u16*& destination, tStatus2& status) {
    if (settings.isPrimed && !startScan(destination, status))
        return false;
    const bool isExempt = countedReads_ <= settings.backlogGraceReads;
    if (settings.isCounted && isExempt)
        ++countedReads_;
    const bool isWhole =
        settings.isDraining ? readNewest(destination, status) : awaitScans(destination, 1, status) != 0;
    const bool isLate = settings.isDraining ? scansPassed_ > 1 : left_ != 0;
    scansPassed_ = 0;
    if (settings.isCounted && !isExempt && isLate && !isCancelled_)
        nSylRLP100::raiseWithDevice(status, settings.backlogIsWarning ? kWarningLate : kStatusLate, device_);
    return isWhole;
}

// Reads the newest scan. Counts in `scansPassed_` this one and those that it passes over.
bool tBaseAIImmediateTap::readNewest(u16*& destination, tStatus2& status) {
    const u32 clocks = engine_.sampleClocks.get(), newClocks = engine_.sampleClocks.getSinceNewest();
    bool isNextNewest = newClocks == 1;
    if (newClocks != 0)
        deadline_.allowForScan(&status.code);
    if (!isNextNewest && (scansPassed_ != 0 || !fifo_.isEmpty(status)))
        path_.awaitPresentScan();  // a newer scan may be under way
    if (takePassedScan(destination, isNextNewest, status))
        return true;

    // Every pass writes to the same place, so the newest scan stays. A very fast clock fills the FIFO as
    // quickly as this drains it. After as many samples as it holds, this scan is newer than the call.
    bool isMoreWaiting;
    u16* end;
    u64 moved = 0;
    do {
        end = destination;
        ++scansPassed_;
        if (awaitScans(end, 1, status) == 0)
            return false;
        moved += static_cast<u64>(end - destination) * sizeof(u16);
        if (settings.isCounted && moved > fifo_.getSize())
            nSylRLP100::raiseWithDevice(status, kStatusOverwritten, device_);
        isMoreWaiting = left_ != 0;
        if (isNextNewest && (isMoreWaiting || hasNextBegun_)) {
            isNextNewest = false;  // it was not, and another may be under way
            path_.awaitPresentScan();
            isMoreWaiting = !fifo_.isEmpty(status);
        }
    } while (isMoreWaiting && status.code >= 0 && !isCancelled_ && moved <= fifo_.getSize());
    destination = end;
    engine_.sampleClocks.setNewestKnown(clocks);
    return !endsCancelled(kShort, status);  // newer scans may have been left
}

// Keeps the newest scan that has begun for a reader that comes before the next clock. Does so only once
// between two reads, so that a FIFO that nobody reads still overflows.
bool tBaseAIImmediateTap::passOldScans() {
    return actBetweenReads([this] {
        tStatus2 dropped;
        if (passedCount_ != 0 || (engine_.sampleClocks.getSinceNewest() == 0 && fifo_.isEmpty(dropped)))
            return false;
        path_.awaitPresentScan();
        // The scans of a very fast clock come as quickly as they are passed over, so its next one ends this.
        // A wait for the interrupt does not see that clock here, hence the limit; the reader takes the rest.
        constexpr u32 kMostAtOnce = 100;
        do {
            u16* end = passed_.data();
            if ((isSkipping_ ? readScanSkipping(end, dropped) : takeScans(end, 1, dropped)) == 0)
                break;
            passedCount_ = static_cast<u32>(end - passed_.data());
            ++scansPassed_;
        } while (scansPassed_ < kMostAtOnce && !converter_.isSampleStartPending(dropped));
        engine_.sampleClocks.setNewestKnown(engine_.sampleClocks.get());
        return true;
    });
}

bool tBaseAIImmediateTap::hasReadAll() {
    return actBetweenReads([this] {
        tStatus2 dropped;
        if (passedCount_ != 0 || !fifo_.isEmpty(dropped))
            return false;
        path_.awaitPresentScan();
        return fifo_.isEmpty(dropped);
    });
}

// Gives the newest of the scans that have been passed over when no other has come since.
bool tBaseAIImmediateTap::takePassedScan(u16*& destination, bool isNextNewest, tStatus2& status) {
    const u32 count = std::exchange(passedCount_, 0);
    if (count == 0 || isNextNewest || !fifo_.isEmpty(status))
        return false;
    destination = std::copy_n(passed_.begin(), count, destination);
    return true;
}

// Takes what there is and waits for the rest. Answers how many scans are whole.
u32 tBaseAIImmediateTap::awaitScans(u16*& destination, u32 scans, tStatus2& status) {
    u32 done = 0;
    bool isOnItsWay = false;
    looksInVain_ = 0;
    while (done < scans && status.code >= 0) {
        const u32 taken = isSkipping_ ? readScanSkipping(destination, status)
                                      : takeScans(destination, std::min(scans - done, scansAtOnce_), status);
        done += taken;
        if (endsCancelled(done < scans, status))
            break;
        if (taken > 0) {  // this may also clear the signal of a later scan, so look again before a wait
            waiter_->onScanComplete();
            isOnItsWay = false;
            looksInVain_ = 0;
            continue;
        }
        if (status.code < 0)
            break;
        ++looksInVain_;
        if (deadline_.endsLooking(&status.code)) {
            nSylRLP100::raiseWithDevice(status, kStatusTimeout, device_);
            break;
        }
        if (!isOnItsWay && waiter_->wait(status))
            break;
        isOnItsWay = !waiter_->isPolling();
    }
    return done;
}

// Answers whether a cancel ends the read. When scans are missing because the run has ended, the status says
// so.
bool tBaseAIImmediateTap::endsCancelled(bool isShort, tStatus2& status) const {
    if (!isCancelled_)  // read only once, because a cancel may come at any moment
        return false;
    if (isShort && !engine_.isRunning())
        nSylRLP100::raiseWithDevice(status, kStatusRunHasEnded, device_);
    return true;
}

// ---- Taking what is there, without a wait

// Takes up to `scans` scans in one go. Answers how many are whole, and keeps the begun one for the next call.
u32 tBaseAIImmediateTap::takeScans(u16*& destination, u32 scans, tStatus2& status) {
    std::copy_n(kept_.begin(), keptCount_, destination);
    u32 samples =
        keptCount_ + takeSamples(destination + keptCount_, countSamples(scans) - keptCount_, status);
    u32 done = 0;
    if (const u32 entries = static_cast<u32>(scanTable_.size()); scans > entries && samplesPerRound_ != 0) {
        // Whole rounds of the table at once.
        const u32 rounds = std::min(scans / entries, static_cast<u32>(samples / samplesPerRound_));
        const u32 whole = static_cast<u32>(rounds * samplesPerRound_);
        done = rounds * entries;
        samples -= whole;
        destination += whole;
    }
    for (; done < scans && samples >= scanTable_[scanIndex_]; ++done) {
        samples -= scanTable_[scanIndex_];
        finishScan(destination);
    }
    std::copy_n(destination, samples, kept_.begin());
    keptCount_ = samples;
    return done;
}

// Takes one scan and drops the samples around it. Answers 0 until all of them have come.
u32 tBaseAIImmediateTap::readScanSkipping(u16*& destination, tStatus2& status) {
    const tSkip& skip = isFirstScan_ ? firstSkip_ : laterSkip_;
    const u32 scan = scanTable_[scanIndex_];
    const u32 all = scan * (skip.before + 1 + skip.after);
    keptCount_ += takeSamples(kept_.data() + keptCount_, all - keptCount_, status);
    if (keptCount_ < all)
        return 0;
    std::copy_n(kept_.begin() + scan * skip.before, scan, destination);
    keptCount_ = 0;
    finishScan(destination);
    return 1;
}

// Answers how many of the samples count. A loss is reported when all that came before it have been taken.
u32 tBaseAIImmediateTap::takeSamples(u16* destination, u32 wanted, tStatus2& status) {
    if (isNextInDoubt_) {
        nSylRLP100::raiseWithDevice(status, kStatusConverterOverrun, device_);
        return 0;
    }
    u32 taken = fifo_.readWords(destination, wanted, status);
    samplesTaken_ += taken;
    if (taken < wanted) {
        const u32 last = takeLastSamples(destination + taken, wanted - taken, status);
        samplesTaken_ += last;
        taken += last;
    }

    left_ = taken == wanted && !fifo_.isEmpty(status) ? fifo_.countReady(status) : 0;
    tLossWatch::tLoss loss = watch_.look();
    hasNextBegun_ = loss.hasScanBegun;
    if (loss.code == 0) {
        leftAtLook_ = left_;
        takenSinceLook_ = 0;
        return taken;
    }
    loss.margin = std::max(loss.margin, leftAtLook_);
    taken = std::min(taken, loss.getMarginAfter(takenSinceLook_));
    takenSinceLook_ += taken;
    if (taken < wanted)
        nSylRLP100::raiseWithDevice(status, loss.code, device_);
    return taken;
}

// The last samples of a record have no partners to fill a FIFO word with, and are fetched alone. To fetch one
// whose partner is just coming would lose the partner.
u32 tBaseAIImmediateTap::takeLastSamples(u16* destination, u32 missing, tStatus2& status) {
    if (getRepeatedRecord() != 0)
        return takeBetweenRecords(destination, missing, status);
    // The interrupt that tells of the end may be late. So a reader that has looked for long for a scan of its
    // own asks the board itself, and so does every last look.
    constexpr u32 kQuickLooks = 20;
    const bool asksBoard = deadline_.isLastLook() || (settings.isPrimed && looksInVain_ > kQuickLooks);
    const bool hasEnded = hasRecordEnded_ || (asksBoard && engine_.isRecordEndPending());
    if (!hasEnded || (settings.isPrimed && missing > lagWindow_))
        return 0;
    path_.awaitLastConversion();  // the end of a record is told when its last scan begins
    return fifo_.read(destination, missing, status);
}

// When the board begins the next record by itself, only the number of samples tells that a record has ended,
// and only the latch of the sample start tells that no new scan has begun meanwhile.
u32 tBaseAIImmediateTap::takeBetweenRecords(u16* destination, u32 missing, tStatus2& status) {
    u32 single = 0;
    const auto isRecordWhole = [&] {
        single = fifo_.countSingleSamples(status);
        const u64 converted = samplesTaken_ + single + samplesPerRound_ * scanCountOffset_;
        return single != 0 && converted % getRepeatedRecord() == 0 && fifo_.isEmpty(status);
    };
    if (!isRecordWhole())
        return 0;
    converter_.acknowledgeSampleStart(status);
    path_.awaitLastConversion();
    if (!isRecordWhole() || converter_.isSampleStartPending(status))
        return 0;
    const u32 taken = fifo_.read(destination, std::min(missing, single), status);
    isNextInDoubt_ = converter_.isSampleStartPending(status);
    return taken;
}

// The samples in a record, when one record follows another without the reader's doing; else 0.
u64 tBaseAIImmediateTap::getRepeatedRecord() const {
    const auto& timing = engine_.getSettings();
    if (settings.isPrimed)
        return 0;
    if (timing.timingMode == tAITimingMode::kTriggeredScans)
        return samplesPerRound_;
    return timing.isFinite() && timing.retriggerable != 0 ? samplesPerRound_ * timing.scanCount : 0;
}

// The samples in the present scan and those that follow it, `scans` in all.
u32 tBaseAIImmediateTap::countSamples(u32 scans) const {
    const std::size_t entries = scanTable_.size();
    u64 samples = scans / entries * samplesPerRound_;
    for (std::size_t scan = 0; scan < scans % entries; ++scan)
        samples += scanTable_[(scanIndex_ + scan) % entries];
    return static_cast<u32>(std::min<u64>(samples, ~u32{0}));
}

void tBaseAIImmediateTap::finishScan(u16*& destination) {
    destination += scanTable_[scanIndex_];
    if (++scanIndex_ == scanTable_.size())
        scanIndex_ = 0;
    isFirstScan_ = isScanStarted_ = false;
}

// ---- The end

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

// Wakes the reader: only now can it fetch the last samples, and it may have used up the signal of their scan.
// This needs no lock against setWaiter, which is called only while the engine does not run.
u32 tBaseAIImmediateTap::notify(tBaseAITimingControllerPrimitive&, tStatus2&) {
    hasRecordEnded_ = true;
    if (waiter_ != nullptr)
        waiter_->wake();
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
