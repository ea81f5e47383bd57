#include "acquisition/tTaskSettings.h"

#include <algorithm>
#include <cmath>

#include "kvvarorlp/statusHelpers.h"

namespace nAcquisition {

namespace {

constexpr i32 kLow = 31;  // a source that never changes

i32 getSource(const tTrigger& line) {
    return static_cast<i32>(line.pfi < 10 ? 1 + line.pfi : 11 + line.pfi);
}
nSylR100::tTriggerSetting toEdge(const tTrigger& line) {
    return {.source = getSource(line), .polarity = line.isInverted};
}

}  // namespace

tLimits getLimits(const nSylRLP100::tBoardDescriptor& board) {
    const nSylRLP100::tAIRecord& input = *board.aiRecord;
    const nSylRLP100::tAIConverterParameters& converter = *input.converter->parameters;
    return {.channels = input.channelCount,
            .minimumRate = board.timingRecord->rate / converter.maximumDivisor,
            .maximumRate = board.timingRecord->rate / converter.minimumDivisor,
            .minimumScans = input.timing->postTriggerCount.minimum,
            .maximumScans = input.timing->postTriggerCount.maximum - converter.scanCountOffset};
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
        entry.isGroupEnd = channel + 1 == request_.channels;
        entry.range = request_.range;
        entry.negativeInput = inputs[channel].keyB;
        entry.positiveInput = inputs[channel].keyA;
        entry.channel = channel;
    }
}

f64 tTaskSettings::getRate() const {
    return board_.timingRecord->rate / timing_.siLoadB;
}

void tTaskSettings::setTiming(tStatus2& status) {
    const nSylRLP100::tAITimingRecord& limits = *board_.aiRecord->timing;
    constexpr f64 kTolerance = 1e-7;
    const tLimits board = getLimits(board_);
    if (request_.rate >= board.maximumRate + kTolerance)
        raise(status, kWarningRateTooHigh);
    if (!(request_.rate >= board.minimumRate))
        raise(status, kWarningRateTooLow);
    const f64 divisor = std::floor(board_.timingRecord->rate / request_.rate + kTolerance);

    timing_.sourcesEnabled = 1;
    timing_.timingMode = 3;  // scans by a clock
    timing_.si2LoadB = 20;
    timing_.si2LoadA = 2;
    timing_.siLoadA = limits.startDelay.minimum;
    timing_.siLoadB = static_cast<u32>(
        std::fmin(std::fmax(divisor, limits.sampleClockDivisor.minimum), limits.sampleClockDivisor.maximum));
    timing_.acquisitionKind = request_.scans == 0 && !isOnDemand() ? 1 : 2;
    if (isOnDemand())
        setScanOnDemand();
    else if (request_.scans != 0)
        setLength(status);
}

// A record has two scans at least. Each read starts one and drops the second.
void tTaskSettings::setScanOnDemand() {
    timing_.retriggerable = 1;
    timing_.scanCount = 2 + board_.aiRecord->converter->parameters->scanCountOffset;
    immediateTap_.skipping = immediateTap_.skipAfterFirst = immediateTap_.skipAfterLater = 1;
}

void tTaskSettings::setLength(tStatus2& status) {
    const nSylRLP100::tAITimingRecord& limits = *board_.aiRecord->timing;
    if (request_.scans < limits.scanCount.minimum)
        raise(status, kStatusValueOutOfRange);
    timing_.preTriggerScans = request_.referenceTrigger ? request_.preTriggerScans : 0;
    if (timing_.preTriggerScans + u64{limits.postTriggerCount.minimum} > request_.scans)
        raise(status, kStatusTooFewScansAfterTrigger);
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
    if (request_.pauseTrigger)
        timing_.pauseTrigger = {.source = getSource(*request_.pauseTrigger),
                                .polarity = request_.pauseTrigger->isInverted};
    subsystem_.acceptsStart = !request_.startTrigger;
}

// By interrupts a fast acquisition moves half a FIFO at a time; nobody should wait so long for a slow one.
void tTaskSettings::setFIFO() {
    constexpr f64 kSlow = 1000;
    const nSylRLP100::tAIFIFORecord& memory = *board_.aiRecord->fifo;
    fifo_.fifoMode = isByDMA() ? 2 : isOnDemand() ? 0 : 1;
    fifo_.dualLevel = isByDMA() && board_.aiRecord->hasProgrammableThreshold;
    const u32 samplesPerWord = memory.wordSizeInBytes / memory.sampleSizeInBytes;
    fifo_.transferBlockSize = samplesPerWord;
    const u32 halfInSamples = memory.sizeInBytes / 2 / memory.sampleSizeInBytes;
    if (request_.transfer == tTransfer::kInterrupt && request_.rate > kSlow &&
        u64{getBufferSize()} * request_.channels >= halfInSamples) {
        fifo_.requestCondition = 1;
        fifo_.thresholdSelect = 1;
        fifo_.transferBlockSize = halfInSamples / samplesPerWord * samplesPerWord;
    }
}

u32 tTaskSettings::getBufferSize() const {
    constexpr u32 kLeast = 34, kUsual = 1'000'000;
    if (request_.referenceTrigger)
        return request_.scans;
    if (request_.bufferScans != 0)
        return request_.bufferScans;
    const u32 second = std::max(kUsual, static_cast<u32>(getRate()));
    return request_.scans == 0 ? second : std::clamp(request_.scans, kLeast, second);
}

void tTaskSettings::setStream(tStatus2& status) {
    const u32 scanSize = request_.channels * board_.aiRecord->fifo->sampleSizeInBytes;
    stream_.setKernelPrimitiveID(kBuffer, status);
    stream_.setMainBufferSizeInSampleAggregates(getBufferSize(), status);
    stream_.setSampleAggregateSizeInBytes(scanSize, status);
    stream_.setIsContinuous(request_.scans == 0, status);
    stream_.setIsOverwritingInMainBufferAllowed(request_.referenceTrigger.has_value(), status);
    stream_.setPreReferenceTriggerSampleAggregates(timing_.preTriggerScans, status);
    stream_.setTotalSampleAggregatesToAcquire(request_.scans, status);
    stream_.setSampleAggregatesPerSecond(getRate(), status);
    interruptTap_.bufferSupervisorID = kBuffer;
    interruptTap_.fifoSupervisorID = kFIFO;
}

void tTaskSettings::setDMA(tStatus2& status) {
    const nSylRLP100::tAIFIFORecord& memory = *board_.aiRecord->fifo;
    const u32 scanSize = stream_.getSampleAggregateSizeInBytes();
    nKvBufD100::tDMAConfigParamBlock configuration;
    configuration.setEnumerated(0x10001, 0x10005, status);
    configuration.set(nKvBufD100::kDMABytesPerTransfer, memory.wordSizeInBytes, status);
    configuration.set(3, 4, status);
    configuration.set(nKvBufD100::kDMABytesPerCount, scanSize, status);
    dmaChannel_.setDeviceGUID(device_, status);
    dmaChannel_.setDMAConfiguration(configuration, status);

    // The tap tells the end of a record whose begin only the reference trigger decides.
    const bool hasTotal = request_.scans != 0 && !request_.referenceTrigger;
    coordinator_.setKernelModeStreamPrimitiveID(kBuffer, status);
    coordinator_.setDMATapPrimitiveID(kDMAChannel, status);
    coordinator_.setDeviceGUID(device_, status);
    coordinator_.setSampleAggregateSizeInBytes(scanSize, status);
    coordinator_.setTotalSampleAggregatesToTransfer(hasTotal ? request_.scans : 0, status);
    coordinator_.setIsContinuous(request_.scans == 0, status);
    coordinator_.setIsOverTransferAllowed(1, status);

    dmaTap_.fifoSupervisorID = kFIFO;
    dmaTap_.dmaChannelSupervisorID = kDMAChannel;
    dmaTap_.transferCoordinatorSupervisorID = kCoordinator;
    dmaTap_.readsRemainder = request_.scans != 0 && memory.wordSizeInBytes > memory.sampleSizeInBytes;
}

void tTaskSettings::file(nKvRt100::iRuntimeSpecificationChangeList& list, tStatus2& status) {
    const nKvRt100::tEnvironmentID application(1, 0, status), board(2, 0, status);
    const auto add = [&](tPrimitive id, auto& block, std::string_view supervisor, const auto& environment) {
        block.setRuntimePrimitiveID(id, status);
        list.addPrimitive(block, supervisor, environment, status);
    };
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
        for (const tPrimitive id : {kStream, kBuffer, kDMAChannel, kCoordinator})
            list.removePrimitive(id, board, status);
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
