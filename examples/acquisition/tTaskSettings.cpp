/*
 * Translates a request for analog input into settings of the driver's parts and files them for the
 * framework. The constructor's order counts: timing yields the divisor and the pre-trigger scans
 * that FIFO and stream build on, and the DMA step reads the scan size back from the stream.
 * Problems are raised in the status while the later steps still run. file then adds the parts for
 * one way of transfer, on demand, by DMA or by interrupt, and removes those that this way doesn't
 * use.
 */
#include "acquisition/tTaskSettings.h"

#include <algorithm>
#include <cmath>

#include "kvvarop/ai/tBaseAIDeviceFIFO.h"
#include "kvvarorlp/statusHelpers.h"

namespace nAcquisition {

namespace {

constexpr i32 kLow = 31;  // a source that never changes

i32 getSource(const tTrigger& line) {
    // PFI 0 to 9 give 1 to 10, and PFI 10 goes on at 21.
    return static_cast<i32>(line.pfi < 10 ? 1 + line.pfi : 11 + line.pfi);
}
nSylR100::tTriggerSetting toEdge(const tTrigger& line) {
    return {.source = getSource(line), .polarity = line.isInverted};
}

}  // namespace

tLimits getLimits(const nSylRLP100::tBoardDescriptor& board) {
    const nSylRLP100::tAIRecord& input = *board.aiRecord;
    const nSylRLP100::tAIConverterParameters& converter = *input.converter->parameters;
    const auto ranges = input.converter->frontEnd->ranges->supportedRanges;
    // Compares addresses, so the list must hold k10V itself. Without it, the first range listed is
    // the usual one.
    const bool has10V = std::ranges::count(ranges, &nSylRLP100::k10V) != 0;
    // Rates are the timebase over a divisor: the largest that both converter and counter take
    // gives the lowest rate. maximumScans leaves room for scanCountOffset, which setLength adds to
    // the count.
    return {.channels = input.channelCount,
            .minimumRate = board.timingRecord->rate /
                           std::min(converter.maximumDivisor, input.timing->sampleClockDivisor.maximum),
            .maximumRate = board.timingRecord->rate / converter.minimumDivisor,
            .minimumScans = input.timing->postTriggerCount.minimum,
            .maximumScans = input.timing->postTriggerCount.maximum - converter.scanCountOffset,
            .usualRange = has10V ? nSylRLP100::k10V : *ranges.front()};
}

tTaskSettings::tTaskSettings(const nSylRLP100::tBoardDescriptor& board, const nKvBroker100::tGUID& device,
                             const tRequest& request, tStatus2& status)
    : board_(board), device_(device), request_(request) {
    setChannels(status);
    setTiming(status);
    setTriggers(status);
    setFIFO();
    setStream(status);
    setDMA(status);
}

void tTaskSettings::setChannels(tStatus2& status) {
    const auto& inputs = board_.routingRecord->aiChannels;
    if (request_.channels == 0 || request_.channels > inputs.size()) {
        raise(status, kStatusNoSuchChannel);
        return;
    }
    for (u32 channel = 0; channel < request_.channels; ++channel) {
        nSylP100::tAIChannelEntry& entry = frontEnd_.channels.emplace_back();
        // True for the last entry alone: with three channels no, no, yes.
        entry.isGroupEnd = channel + 1 == request_.channels;
        entry.range = request_.range;
        entry.negativeInput = inputs[channel].keyB;
        entry.positiveInput = inputs[channel].keyA;
        entry.channel = channel;
    }
}

// Holds once setTiming has set siLoadB. The divisor is whole, so the result may differ from the
// requested rate.
f64 tTaskSettings::getRate() const {
    return board_.timingRecord->rate / timing_.siLoadB;
}

void tTaskSettings::setTiming(tStatus2& status) {
    const nSylRLP100::tAITimingRecord& limits = *board_.aiRecord->timing;
    constexpr f64 kTolerance = 1e-7;
    const tLimits board = getLimits(board_);
    if (request_.rate >= board.maximumRate + kTolerance)
        raise(status, kWarningRateTooHigh);
    // Put as a negation so that a NaN, which fails every comparison, is caught too.
    if (!(request_.rate >= board.minimumRate))
        raise(status, kWarningRateTooLow);
    // Rounds the divisor down and so the rate up: with a timebase of 20 MHz, say, 30 kHz gives
    // 666.67, thus 666 and about 30030 Hz. The tolerance saves a whole quotient that came out a
    // little too small.
    const f64 divisor = std::floor(board_.timingRecord->rate / request_.rate + kTolerance);

    timing_.sourcesEnabled = 1;
    timing_.timingMode = 3;  // scans by a clock
    timing_.si2LoadB = 20;
    timing_.si2LoadA = 2;
    timing_.siLoadA = limits.startDelay.minimum;
    // A rate of 0 makes the divisor infinite and ends at the maximum; fmax passes over a NaN and
    // gives the minimum. So the cast gets a number in range.
    timing_.siLoadB = static_cast<u32>(
        std::fmin(std::fmax(divisor, limits.sampleClockDivisor.minimum), limits.sampleClockDivisor.maximum));
    timing_.acquisitionKind = request_.scans == 0 && !isOnDemand() ? 1 : 2;
    if (isOnDemand())
        setScanOnDemand();
    else if (request_.scans != 0)
        setLength(status);
}

// Each read starts a record and wants its first scan. A record has two scans at least, and a converter that
// lags gives a scan only for so many more: these are dropped, then or with the next read.
void tTaskSettings::setScanOnDemand() {
    const u32 lag = board_.aiRecord->converter->parameters->scanCountOffset;
    timing_.retriggerable = 1;
    // Without lag a record has 2 scans: the read takes the first and drops the other at once. With
    // a lag of 3 it has 4: the read leaves 3 behind, and the next one skips them before it takes
    // its own.
    timing_.scanCount = 1 + std::max(lag, 1u);
    immediateTap_.skipping = 1;
    immediateTap_.skipBeforeLater = lag;
    immediateTap_.skipAfterFirst = immediateTap_.skipAfterLater = lag == 0;
}

void tTaskSettings::setLength(tStatus2& status) {
    const nSylRLP100::tAITimingRecord& limits = *board_.aiRecord->timing;
    if (request_.scans < limits.scanCount.minimum)
        raise(status, kStatusValueOutOfRange);
    timing_.preTriggerScans = request_.referenceTrigger ? request_.preTriggerScans : 0;
    // Added in 64 bits, as the sum could wrap in 32. When the check is passed, the subtraction
    // below can't go under zero.
    if (timing_.preTriggerScans + u64{limits.postTriggerCount.minimum} > request_.scans)
        raise(status, kStatusTooFewScansAfterTrigger);
    // Of 1000 scans with 100 before the trigger, 900 remain to be counted, plus the converter's
    // offset.
    timing_.scanCount =
        request_.scans - timing_.preTriggerScans + board_.aiRecord->converter->parameters->scanCountOffset;
}

void tTaskSettings::setTriggers(tStatus2& status) {
    timing_.scanStop = {.source = kLow, .polarity = 1};  // true at once: when all channels are done
    if (request_.sampleClock)
        timing_.scanStart = toEdge(*request_.sampleClock);
    if (request_.startTrigger)
        timing_.recordStart = toEdge(*request_.startTrigger);
    if (request_.referenceTrigger) {
        if (request_.scans == 0 || request_.preTriggerScans < board_.aiRecord->timing->scanCount.minimum)
            raise(status, kStatusValueOutOfRange);
        timing_.recordReference = toEdge(*request_.referenceTrigger);
    }
    // Samples can stay on the board only with a reference trigger, by DMA and through an FPGA
    // window for the input; the two checks tell these apart by their codes.
    if (request_.staysOnBoard && !request_.referenceTrigger)
        raise(status, kStatusConditionNeedsReferenceTrigger);
    if (request_.staysOnBoard && (!isByDMA() || board_.aiRecord->fifo->inputWindow == nullptr))
        raise(status, kStatusValueOutOfRange);
    if (request_.pauseTrigger)
        timing_.pauseTrigger = {.source = getSource(*request_.pauseTrigger),
                                .polarity = request_.pauseTrigger->isInverted};
    // With a start trigger the line begins the record, so a start by software isn't accepted.
    subsystem_.acceptsStart = !request_.startTrigger;
}

void tTaskSettings::setFIFO() {
    using tFIFO = nSylP100::tBaseAIDeviceFIFO;
    fifo_.fifoMode = isByDMA() ? tFIFO::kByDMA : isOnDemand() ? tFIFO::kByReading : tFIFO::kByInterrupt;
    fifo_.dualLevel = isByDMA() && board_.aiRecord->hasProgrammableThreshold;
    if (request_.staysOnBoard)
        fifo_.requestCondition = tFIFO::kHeld;
    // Comes last, since it may replace the request condition set above.
    setInterruptBlocks();
}

// A fast acquisition moves many samples at a time; nobody should wait so long for a slow one.
void tTaskSettings::setInterruptBlocks() {
    constexpr f64 kSlow = 1000;
    const nSylRLP100::tAIFIFORecord& memory = *board_.aiRecord->fifo;
    const nSylRLP100::tFPGAWindow* const fpga = memory.inputWindow;
    const u32 few = fpga != nullptr ? fpga->blockSizeInBytes : memory.wordSizeInBytes;
    // Half the memory, cut to whole words: of 1022 bytes in words of 4, 508.
    const u32 many = fpga != nullptr ? fpga->halfLevelInBytes : memory.sizeInBytes / 2 / few * few;
    fifo_.transferBlockSize = few / memory.sampleSizeInBytes;
    // A large block needs a buffer that holds at least one: half of 8192 bytes is 4096, but 1000
    // scans of 2 channels at 2 bytes are 4000, so the small block stays. Exactly 1000 Hz still
    // counts as slow.
    if (request_.transfer == tTransfer::kInterrupt && request_.rate > kSlow &&
        u64{getBufferSize()} * request_.channels * memory.sampleSizeInBytes >= many) {
        fifo_.requestCondition = fifo_.thresholdSelect = nSylP100::tBaseAIDeviceFIFO::kHalfFull;
        fifo_.transferBlockSize = many / memory.sampleSizeInBytes;
    }
}

u32 tTaskSettings::getBufferSize() const {
    constexpr u32 kLeast = 34, kUsual = 1'000'000;
    // The buffer goes round until the trigger comes and has room for just the record.
    if (request_.referenceTrigger)
        return request_.scans;
    if (request_.bufferScans != 0)
        return request_.bufferScans;
    // A second's worth, but at least a million scans, which also keeps clamp's upper bound above
    // kLeast. At 250 kHz, 10 scans get a buffer of 34, 5000 get 5000 and 3 million get 1 million.
    const u32 second = std::max(kUsual, static_cast<u32>(getRate()));
    return request_.scans == 0 ? second : std::clamp(request_.scans, kLeast, second);
}

void tTaskSettings::setStream(tStatus2& status) {
    const u32 scanSize = request_.channels * board_.aiRecord->fifo->sampleSizeInBytes;
    stream_.setKernelPrimitiveID(kBuffer, status);
    stream_.setMainBufferSizeInSampleAggregates(getBufferSize(), status);
    stream_.setSampleAggregateSizeInBytes(scanSize, status);
    stream_.setIsContinuous(request_.scans == 0, status);
    // Before the reference trigger comes, old scans must make room for new ones. In other runs,
    // unread scans mustn't be lost.
    stream_.setIsOverwritingInMainBufferAllowed(request_.referenceTrigger.has_value(), status);
    stream_.setPreReferenceTriggerSampleAggregates(timing_.preTriggerScans, status);
    stream_.setTotalSampleAggregatesToAcquire(request_.scans, status);
    stream_.setSampleAggregatesPerSecond(getRate(), status);
    stream_.setIsEventMessagingEnabled(!request_.staysOnBoard, status);
    interruptTap_.bufferSupervisorID = kBuffer;
    interruptTap_.fifoSupervisorID = kFIFO;
}

void tTaskSettings::setDMA(tStatus2& status) {
    const nSylRLP100::tAIFIFORecord& memory = *board_.aiRecord->fifo;
    const u32 scanSize = stream_.getSampleAggregateSizeInBytes();
    nKvBufD100::tDMAConfigParamBlock configuration;
    configuration.setEnumerated(0x10001, memory.inputWindow != nullptr ? 0x10004 : 0x10005, status);
    configuration.set(nKvBufD100::kDMABytesPerTransfer, memory.wordSizeInBytes, status);
    configuration.set(3, 4, status);
    configuration.set(nKvBufD100::kDMABytesPerCount, scanSize, status);
    dmaChannel_.setDeviceGUID(device_, status);
    dmaChannel_.setDMAConfiguration(configuration, status);

    // The tap tells the end of a record whose begin only the reference trigger decides.
    const bool hasTotal = request_.scans != 0 && (!request_.referenceTrigger || request_.staysOnBoard);
    coordinator_.setKernelModeStreamPrimitiveID(kBuffer, status);
    coordinator_.setDMATapPrimitiveID(kDMAChannel, status);
    coordinator_.setDeviceGUID(device_, status);
    coordinator_.setSampleAggregateSizeInBytes(scanSize, status);
    // 0 stands for no total: the run is endless, or the tap tells its end.
    coordinator_.setTotalSampleAggregatesToTransfer(hasTotal ? request_.scans : 0, status);
    coordinator_.setIsContinuous(request_.scans == 0, status);
    coordinator_.setIsOverTransferAllowed(1, status);

    dmaTap_.fifoSupervisorID = kFIFO;
    dmaTap_.dmaChannelSupervisorID = kDMAChannel;
    dmaTap_.transferCoordinatorSupervisorID = kCoordinator;
    // DMA moves whole words: 15 samples of 2 bytes in words of 4 leave one over, which has to be
    // read separately.
    dmaTap_.readsRemainder =
        request_.scans != 0 && memory.wordSizeInBytes > memory.sampleSizeInBytes && !request_.staysOnBoard;
    dmaTap_.streamFlag = request_.staysOnBoard;
}

void tTaskSettings::file(nKvRt100::iRuntimeSpecificationChangeList& list, tStatus2& status) {
    const nKvRt100::tEnvironmentID application(1, 0, status), board(2, 0, status);
    const auto add = [&](tPrimitive id, auto& block, std::string_view supervisor, const auto& environment) {
        block.setRuntimePrimitiveID(id, status);
        list.addPrimitive(block, supervisor, environment, status);
    };
    // For the parts that are hardware of this device: device, pool and index 0 say which one is
    // meant.
    const auto addOfBoard = [&](tPrimitive id, auto& block, std::string_view pool,
                                std::string_view supervisor) {
        block.setPrimitiveIdentifier({device_, pool, 0}, status);
        add(id, block, supervisor, board);
    };
    const nSylRLP100::tAIClassNames& names = *board_.aiRecord->classNames;
    addOfBoard(kSubsystem, subsystem_, "AISubsystem", names.subsystem);
    addOfBoard(kFrontEnd, frontEnd_, "AIScanningFrontEnd", names.frontEnd);
    addOfBoard(kTimingEngine, timing_, "AITimingController", names.timingController);
    addOfBoard(kConverter, converter_, "AIADC", names.converter);
    addOfBoard(kFIFO, fifo_, "AIDeviceFIFO", names.fifo);
    if (isOnDemand()) {
        // An earlier request may have streamed, so its parts are taken out; a read on demand does
        // without them.
        for (const tPrimitive id : {kStream, kBuffer, kDMAChannel, kCoordinator})
            list.removePrimitive(id, board, status);
        // The three kinds of tap share the ID kTap, so there is no removal for the other two.
        return addOfBoard(kTap, immediateTap_, "AIImmediateTap", names.immediateTap);
    }
    add(kStream, stream_, stream_.getSupervisorClassName(), application);
    add(kBuffer, buffer_, buffer_.getSupervisorClassName(), board);
    if (isByDMA()) {
        add(kDMAChannel, dmaChannel_, dmaChannel_.getSupervisorClassName(), board);
        add(kCoordinator, coordinator_, coordinator_.getSupervisorClassName(), board);
        addOfBoard(kTap, dmaTap_, "AIDMATap", names.dmaTap);
    } else {
        list.removePrimitive(kDMAChannel, board, status);
        list.removePrimitive(kCoordinator, board, status);
        addOfBoard(kTap, interruptTap_, "AIInterruptTap", names.interruptTap);
    }
}

}  // namespace nAcquisition
