#include "kvvarop/ai/taps/tBaseAIImmediateDMATap.h"

#include <algorithm>

#include "kvhostp/iDMAChannel.h"
#include "kvhostp/iThread.h"
#include "kvvarop/pollUntil.h"
#include "kvvarorlp/deviceStatus.h"

using nKvDiag100::tStatus2;
using nSylRLP100::runMerged;

namespace nSylP100 {

using namespace nSylRLP100::nVELT;

namespace {

// The channel moves samples from the FIFO into the ring, link by link.
struct tSetting {
    tChannelField field;
    u32 value;
};
// clang-format off
constexpr tSetting kProgram[] = {
    {requestSource(kMemoryPort), 0},
    {keepsAddress(kMemoryPort),  0},
    {accessMode(kMemoryPort),    1},
    {option13(kMemoryPort),      0},
    {burstLimit(kMemoryPort),    7},

    {keepsAddress(kDevicePort),  1},
    {accessMode(kDevicePort),    1},
    {option13(kDevicePort),      0},
    {burstLimit(kDevicePort),    7},

    {kTransferMode,              4},
    {kControlOption14,           0},
    {kControlOption15,           1},
    {kControlOption3,            1},

    {kLinkOption,                0},
    {widthCode(kLinkPort),       kWidth32},
    {keepsAddress(kLinkPort),    0},
    {kLinkAccessMode,            1},
    {burstLimit(kLinkPort),      7},
};
// clang-format on
constexpr tChannelRegisterID kPrograms[] = {kMemoryPort, kDevicePort, kChannelControl, kLinkPort};

}  // namespace

// ---- Life

void tBaseAIImmediateDMATap::onReserve(tStatus2& status) {
    constexpr i32 kAnyEngine = -1, kLowestFree = -2;
    constexpr u32 kChannelNumber = 4;
    channel_ = windows_.getBus()->acquireDMAChannel(kAnyEngine, kLowestFree, &status.code);
    if (channel_ == nullptr)
        return;
    channelNumber_ = channel_->getAttribute(kChannelNumber, &status.code);
    map_ = windows_.getChannelMap(channelNumber_);
    if (map_ == nullptr)
        raise(status, kStatusObjectMissing);
    else
        resetChannelRegisters(status);
}

void tBaseAIImmediateDMATap::onRelease(tStatus2& status) {
    if (channel_ != nullptr)
        windows_.getBus()->releaseDMAChannel(channel_, &status.code);
    channel_ = nullptr;
}

void tBaseAIImmediateDMATap::onAttach(tStatus2& status) {
    tBaseAIRunTap::onAttach(status);
    fifo_.settings.isOneSamplePerWord = true;

    const auto& timing = engine_.getSettings();
    const u32 scanStop = timing.scanStop.source;
    const auto& channels = frontEnd_.getChannels();
    const auto sampled = std::count_if(channels.begin(), channels.end(), [](const tAIChannelEntry& channel) {
        return channel.producesSample();
    });
    if (timing.timingMode == tAITimingMode::kOnDemand)
        samplesPerScan_ = 1;
    else if (scanStop == kAISoftwareStop)
        samplesPerScan_ = static_cast<u32>(sampled) * timing.divisor;
    else
        samplesPerScan_ = scanStop == kAIConstantLow ? static_cast<u32>(sampled) : 0;
    if (settings.newestOnly && !port_.usesMarkers)
        engine_.sampleClocks.setReader(this);
}

void tBaseAIImmediateDMATap::onDetach(tStatus2& status) {
    engine_.sampleClocks.setReader(nullptr);
    tBaseAIRunTap::onDetach(status);
    fifo_.settings.isOneSamplePerWord = false;
}

void tBaseAIImmediateDMATap::onCommit(tStatus2& status) {
    if (samplesPerScan_ == 0) {
        raise(status, kStatusInconsistent);
        return;
    }
    constexpr u32 kLargestFIFO = 0x8000;  // a FIFO in an FPGA's memory would make the ring far too large
    const u32 scans = (std::min(fifo_.getSize(), kLargestFIFO) + samplesPerScan_ - 1) / samplesPerScan_;
    ring_.allocate(std::max(scans, 2u), samplesPerScan_, &status.code);
    if (status.code < 0)
        return;
    tScanRing::tHeader& header = ring_.getHeader();
    header.newestOnly = settings.newestOnly;
    header.waitsForInterrupt = settings.waiterMode == tWaiterMode::kBlocking;
    header.yields = settings.waiterMode == tWaiterMode::kYield;
    header.checksLateness = settings.checksLateness;
    header.exemptReads = settings.exemptReads;
    header.latenessIsWarning = settings.latenessIsWarning;

    buildChannelProgram(status);
    interruptCount_ = 0;
    if (header.waitsForInterrupt != 0 && scanDone_ == nullptr)  // never deleted: a cancel may be using it
        scanDone_.reset(syncOpen({.kind = kSyncEvent, .objectType = 44}, &status.code));
    if (header.waitsForInterrupt != 0 || schedulerAction_ != nullptr)
        interrupt_ = windows_.getBus()->attachInterrupt(1, *this, nullptr, &status.code);
}

void tBaseAIImmediateDMATap::onUncommit(tStatus2& status) {
    if (interrupt_ != 0)
        map_->writeField(kLinkInterruptOff, 1, &status);
    windows_.getBus()->detachInterrupt(std::exchange(interrupt_, 0), &status.code);
    resetChannelRegisters(status);
}

void tBaseAIImmediateDMATap::onArm(tStatus2& status) {
    isRecordOver_ = false;
    readPosition_ = oldEnd_ = 0;
    clocksAtRead_ = engine_.sampleClocks.get();
    engine_.sampleClocks.setNewestKnown(clocksAtRead_);
    scansPassed_ = 0;
    isFirstRead_ = true;
    if (!isChannelProgrammed_)  // the end of the last run has reset it
        buildChannelProgram(status);
    map_->writeRegister(kMemoryLimit, ring_.getLastAddress(ring_.getPrevious(0)), &status,
                        nKvChip100::kForced);
    if (schedulerAction_ != nullptr)
        schedulerAction_->arm(status);
    map_->writeRegister(kLinkAddress, ring_.getChainAddress(), &status, nKvChip100::kForced);
    path_.selectDMAChannel(channelNumber_, status);
    if (status.code < 0)
        return;
    if (port_.usesMarkers)
        ring_.markAll();
    ring_.begin();
    expectEnd();
    if (interrupt_ != 0) {
        for (const tChannelField field :
             {kClearInterrupt16, kClearInterrupt24, kLinkInterruptOn, kInterruptsOn})
            map_->setField(field, 1, &status);
        map_->flush(kChannelControl, &status);
    }
    map_->writeDirect(kChannelCommand, kStartChannel, &status);
}

void tBaseAIImmediateDMATap::onDisarm(tStatus2& status) {
    {
        const std::lock_guard lock(endMutex_);
        expectNoEnd();
    }
    map_->writeDirect(kChannelCommand, kStopChannel, &status);
    map_->writeField(kInterruptsOff, 1, &status);
    map_->writeField(kLinkInterruptOff, 1, &status);
    path_.selectDMAChannel(iAIDataPath::kNoChannel, status);
    if (isRecordOver_.exchange(false))
        resetChannelRegisters(status);
    if (schedulerAction_ != nullptr)
        runMerged(status, [this](tStatus2& own) { schedulerAction_->disarm(own); });
}

void tBaseAIImmediateDMATap::resetChannelRegisters(tStatus2& status) {
    isChannelProgrammed_ = false;
    map_->writeDirect(kChannelCommand, kResetChannel, &status);
    for (const tChannelRegisterID id :
         {kChannelControl, kChannelIdle2C, kChannelIdle08, kMemoryPort, kDevicePort, kLinkPort, kLinkAddress,
          kChannelIdle28, kMemoryAddress, kDeviceAddress})
        map_->refresh(id, &status);
}

void tBaseAIImmediateDMATap::buildChannelProgram(tStatus2& status) {
    for (const tSetting& setting : kProgram)
        map_->setField(setting.field, setting.value, &status);
    map_->setField(kHasMemoryLimit, !port_.usesMarkers, &status);  // stops the channel before unread scans
    for (const tChannelRegisterID port : {kMemoryPort, kDevicePort})
        map_->setField(widthCode(port), port_.isWordWide ? kWidth32 : kWidth16, &status);
    constexpr u32 kFirstRequestLine = 4, kRequestLines = 4;
    map_->setField(requestSource(kDevicePort), kFirstRequestLine + channelNumber_ % kRequestLines, &status);
    for (const tChannelRegisterID id : kPrograms)
        map_->flush(id, &status);
    if (port_.isWordWide) {
        map_->setField(kControlOption4, 2, &status);
        map_->writeField(kControlOption6, 1, &status);
    }
    map_->writeRegister(kDeviceAddress, 0, &status);
    isChannelProgrammed_ = status.code >= 0;
}

// ---- End

// The interrupt comes when the last scan begins.
void tBaseAIImmediateDMATap::onRecordEnd(tStatus2& status) {
    path_.awaitLastConversion();
    if (const i32 loss = watch_.look().code)  // the interrupt of the loss may still be on its way
        reportLoss(loss, status);
    else
        endRun(tStatus2(), status);
}

void tBaseAIImmediateDMATap::finishPendingRead(const tStatus2& result, tStatus2& status) {
    const std::lock_guard lock(endMutex_);
    if (hasEnded() && !isRecordOver_)
        return;
    ring_.end(result.code);
    endRun(result, status);
    wakeReader();
}

void tBaseAIImmediateDMATap::endReading() {
    i32 endCode = 0;
    if (getState() >= kCommitted && !ring_.hasEnded(endCode))
        ring_.end(kStatusRunHasEnded);
    wakeReader();
}

void tBaseAIImmediateDMATap::wakeReader() {
    if (scanDone_ != nullptr)
        scanDone_->signal(nullptr);
}

// After a record without a loss the channel goes on, and a reader still gets what the ring and the FIFO hold.
void tBaseAIImmediateDMATap::reportEnd(const tStatus2& given, tStatus2& status) {
    tStatus2 result = given;
    if (result.code == kStatusFIFOOverflow && map_->readField(kHasOverrun, nullptr) != 0) {
        // The FIFO overflows behind a ring that nobody reads.
        result.clear();
        raise(result, kStatusOverwritten);
    }
    i32 endCode = 0;
    if (result.code >= 0 && !ring_.hasEnded(endCode)) {
        isRecordOver_ = true;
    } else {
        ring_.end(result.code);  // before the reset: a reader would take the reset address for progress
        runMerged(status, [this](tStatus2& own) { resetChannelRegisters(own); });
        runMerged(status, [&](tStatus2& own) { engine_.stopWith(result.code, own); });
    }
    wakeReader();
    nKvRt110::postEnd(eventSink_, result, status);
}

// The bus calls this at interrupt level after each scan.
u32 tBaseAIImmediateDMATap::resolve() {
    tStatus2 status;
    if (map_->readField(kIsLinkDone, &status) == 0)
        return 0;
    map_->writeDirect(kChannelCommand, kAcknowledgeLink, &status);
    wakeReader();
    if (schedulerAction_ != nullptr)
        schedulerAction_->fire(interruptCount_++, 0);
    return 2;
}

// ---- Reading

u32 tBaseAIImmediateDMATap::readScans(u16* destination, u32 scans, u32 timeout, u32 timeUnit,
                                      tStatus2& status) {
    const tReadersTurn turn(*this, timeout, timeUnit, device_, status);
    if (status.code < 0)
        return 0;
    i32 endCode = 0;
    const bool hasFailed = getState() >= kCommitted && ring_.hasEnded(endCode) && endCode < 0;
    if (getState() < kArmed && !hasFailed) {
        nSylRLP100::raiseWithDevice(status, kStatusRunHasEnded, device_);
        return 0;
    }
    tScanRing::tHeader& header = ring_.getHeader();
    const bool isExempt = header.checksLateness == 0 || header.exemptReadsDone <= header.exemptReads;
    if (header.checksLateness != 0 && isExempt)
        ++header.exemptReadsDone;
    deadline_ = turn.getDeadline();

    u32 done = 0;
    while (done < scans && status.code >= 0 &&
           readScan(destination + done * samplesPerScan_, isExempt, status))
        ++done;
    if (done < scans && status.code < 0 && !ring_.hasEnded(endCode)) {
        const tStatus2 result = status;
        endRun(result, status);
    }
    if (done > 0)
        isFirstRead_ = false;
    return done;
}

bool tBaseAIImmediateDMATap::readScan(u16* destination, bool isExempt, tStatus2& status) {
    bool isOnTime = isExempt;
    std::optional<tLossWatch::tLoss> loss;  // empty: nobody has looked since the scan came
    if (!(port_.usesMarkers ? takeByMarkers(destination, isOnTime, status)
                            : takeByPosition(destination, isOnTime, loss, status)))
        return false;
    if (!loss)
        loss = watch_.look();
    if (loss->code != 0) {
        raise(status, loss->code);
        return false;
    }
    if (!isOnTime)
        raise(status, ring_.getHeader().latenessIsWarning != 0 ? kWarningLate : kStatusLate);
    return true;
}

// False when the run ends, or the time is over, before the scan is whole.
template <class IsWhole>
bool tBaseAIImmediateDMATap::awaitScan(IsWhole isWhole, tStatus2& status) {
    i32 endCode = 0;
    while (status.code >= 0 && !ring_.hasEnded(endCode) && !isWhole()) {
        if (!port_.usesMarkers && map_->readField(kHasOverrun, &status) != 0)
            raise(status, kStatusOverwritten);
        else if (isRecordOver_ && hasMovedAll(status) && !isWhole())
            nSylRLP100::raiseWithDevice(status, kStatusRunHasEnded, device_);
        else if (deadline_.endsLooking(&status.code))
            nSylRLP100::raiseWithDevice(status, kStatusTimeout, device_);
        else
            waitForData();
    }
    const bool hasEnded = ring_.hasEnded(endCode);
    setCode(&status.code, endCode);
    return !hasEnded && status.code >= 0;
}

// Answers the scan behind the newest when there are unread ones. The one that the channel was about to fill
// may still be in the converters or on its way from there.
template <class FindFilling>
u32 tBaseAIImmediateDMATap::findNewestFilling(u32 filling, FindFilling findFilling, tStatus2& status) {
    constexpr u32 kLongestWay = 1;
    path_.awaitPresentScan();
    pollUntil([&] { return hasMovedAll(status) || findFilling() != filling; }, kLongestWay, kMilliseconds,
              status);
    return findFilling();
}

// Moves `oldEnd_` behind the newest scan that has begun. The scan of the next clock will stand there, and the
// reader finds it without a search.
bool tBaseAIImmediateDMATap::passOldScans() {
    return actBetweenReads([this] {
        tStatus2 dropped;
        const auto findFilling = [&] { return ring_.findScan(map_->readRegister(kMemoryAddress, &dropped)); };
        const bool hasClockCome = engine_.sampleClocks.getSinceNewest() != 0;
        if (hasClockCome && oldEnd_ != readPosition_)  // a loop that only waits needs no second search
            return false;
        const u32 filling = findFilling();
        if (!hasClockCome && filling == oldEnd_)  // no scan has begun
            return false;
        oldEnd_ = findNewestFilling(filling, findFilling, dropped);
        engine_.sampleClocks.setNewestKnown(engine_.sampleClocks.get());
        return true;
    });
}

bool tBaseAIImmediateDMATap::hasReadAll() {
    return actBetweenReads([this] {
        tStatus2 dropped;
        const auto isAtEnd = [&] {
            return ring_.findScan(map_->readRegister(kMemoryAddress, &dropped)) == readPosition_;
        };
        if (!isAtEnd())
            return false;
        path_.awaitPresentScan();
        return hasMovedAll(dropped) && isAtEnd();  // else DMA stands still, perhaps because the ring is full
    });
}

bool tBaseAIImmediateDMATap::takeByPosition(u16* destination, bool& isOnTime,
                                            std::optional<tLossWatch::tLoss>& loss, tStatus2& status) {
    u32 address = 0;  // where the next sample will stand
    const auto findFilling = [&] {
        address = map_->readRegister(kMemoryAddress, &status);
        return ring_.findScan(address);
    };
    const u32 clocks = engine_.sampleClocks.get();
    const u32 newClocks = ring_.getHeader().newestOnly != 0 ? engine_.sampleClocks.getSinceNewest() : 0;
    const bool isNextNewest = newClocks == 1;
    if (newClocks != 0 && clocks != clocksAtRead_)
        deadline_.allowForScan(&status.code);
    const u32 filling = findFilling();
    u32 scan = isNextNewest ? oldEnd_ : readPosition_;
    if (isNextNewest && filling == ring_.getNext(scan))
        loss = watch_.look();
    const bool isNewest = filling == scan || (loss && !loss->hasScanBegun);
    if (ring_.getHeader().newestOnly != 0 && !isNewest) {
        loss.reset();
        scan = ring_.getPrevious(findNewestFilling(filling, findFilling, status));
        engine_.sampleClocks.setNewestKnown(clocks);
    } else if (isNextNewest) {
        engine_.sampleClocks.setNewestKnown(clocks);
    }
    const auto isWhole = [&] {
        if (hasWholeRecord(status))
            return scansPassed_ < getRecordLength();
        return ring_.findScan(address) != scan || findFilling() != scan;
    };
    if (!awaitScan(isWhole, status))
        return false;
    if (newClocks != 0 && ring_.findScan(address) != scan)
        scan = ring_.getPrevious(ring_.findScan(address));  // after a pause, DMA brings several at once
    const u32 next = ring_.getNext(scan);
    clocksAtRead_ = clocks;

    ring_.copyScan(scan, destination);
    scansPassed_ += ring_.getDistance(readPosition_, next);
    if (scansPassed_ == getRecordLength() && hasWholeRecord(status) &&
        !fifo_.isEmpty(status, tBaseAIDeviceFIFO::kCountsSingleSample)) {
        // DMA leaves the last of an odd number of samples alone. The reader fetches it, but not before DMA is
        // off, which would otherwise take it away.
        path_.selectDMAChannel(iAIDataPath::kNoChannel, status);
        fifo_.read(destination + samplesPerScan_ - 1, 1, status);
    }
    isOnTime = isOnTime || (scan == readPosition_ && ring_.placeInRing(address) == ring_.getAddress(next) &&
                            map_->readField(kWaitingBytes, &status) == 0);
    readPosition_ = oldEnd_ = next;
    if (map_->readField(kHasOverrun, &status) != 0)
        raise(status, kStatusOverwritten);
    map_->writeRegister(kMemoryLimit, ring_.getLastAddress(scan), &status, nKvChip100::kForced);
    return status.code >= 0;
}

// Once DMA has moved a whole record, its length tells which scans have come. The channel's address does not:
// it is the same in a full ring and an empty one.
bool tBaseAIImmediateDMATap::hasWholeRecord(tStatus2& status) {
    return isRecordOver_ && engine_.getSettings().isFinite() && engine_.hasWholeRecord() &&
           hasMovedAll(status);
}

u32 tBaseAIImmediateDMATap::getRecordLength() const {
    return engine_.getSettings().scanCount - engine_.getLag();
}

// When the channel has begun the scan just before the read position, it has gone round the ring, and is about
// to overwrite scans that nobody has read.
bool tBaseAIImmediateDMATap::takeByMarkers(u16* destination, bool& isOnTime, tStatus2& status) {
    const u32 last = ring_.getPrevious(readPosition_);
    const auto findFilling = [&] {
        u32 scan = readPosition_;
        while (scan != last && ring_.isWhole(scan))
            scan = ring_.getNext(scan);
        return scan;
    };
    const bool skips = ring_.getHeader().newestOnly != 0 && ring_.isWhole(readPosition_);
    const u32 scan =
        skips ? ring_.getPrevious(findNewestFilling(findFilling(), findFilling, status)) : readPosition_;
    const u32 next = ring_.getNext(scan);
    if (!awaitScan([&] { return ring_.isWhole(scan); }, status))
        return false;

    ring_.copyScan(scan, destination);
    if (ring_.hasBegun(last)) {
        raise(status, kStatusOverwritten);
        return false;
    }
    isOnTime = isOnTime || (scan == readPosition_ && !ring_.hasBegun(next) &&
                            map_->readField(kWaitingBytes, &status) == 0);
    for (; readPosition_ != next; readPosition_ = ring_.getNext(readPosition_))
        ring_.mark(readPosition_);
    return true;
}

bool tBaseAIImmediateDMATap::hasMovedAll(tStatus2& status) {
    return fifo_.isEmpty(status) && map_->readField(kWaitingBytes, &status) == 0;
}

// Until there may be a new scan or the time is over. A scan that the end of the record has cut short gives no
// interrupt, so after that end the reader polls.
void tBaseAIImmediateDMATap::waitForData() {
    const tScanRing::tHeader& header = ring_.getHeader();
    if (header.waitsForInterrupt != 0 && !isRecordOver_)
        scanDone_->wait(deadline_.waitTimeout(nullptr), nullptr);
    else if (header.yields != 0)
        tThreadUtility::yield();
}

}  // namespace nSylP100
