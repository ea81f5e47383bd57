/*
 * Acquires finite bursts of analog input outside a task by building the whole chain of primitives
 * itself. reserve fills the settings blocks, files them with the private runtime and reserves it.
 * configure changes what differs from burst to burst and sends only those blocks. read starts the
 * chain step by step, fetches the samples and takes the steps back. scans_ joins the two: it is
 * nonzero only after a configure that succeeded, and read refuses to run without it. The samples
 * lie in buffer_, and samples_ is a view of them.
 */
#include "kvvaror/calibration/runtimes/tAIRuntimeManager.h"

#include <algorithm>
#include <array>

#include "kvbufp/dma.h"
#include "kvbufp/streamProxy.h"
#include "kvbufp/streamSettings.h"
#include "kvdiagp/steps.h"
#include "kvvaror/localHost.h"
#include "kvvaror/settings/aiSettings.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using namespace nKvBufD100;

void iAIRuntimeManager::readAverages(std::span<f64> averages, tStatus2& status) {
    const tInterleavedSamples samples = read(status);
    // The span may be longer than the number of channels, and its other elements stay as they are.
    // If it is too short, nothing is written at all.
    if (averages.size() < samples.channelCount)
        raise(status, kStatusInconsistent);
    for (u32 channel = 0; channel < samples.channelCount && status.code >= 0; ++channel)
        averages[channel] = samples.getMean(channel);
}

// ---- The settings of the input path

struct tAIRuntimeManager::tBlocks {
    // clang-format off
    enum tPrimitive { kFrontEnd, kTiming, kConverter, kFIFO, kSubsystem, kStream, kBuffer,
                      kChannel, kCoordinator, kDMATap, kInterruptTap, kProxy, kDispatcher, kCount };
    // clang-format on

    tAIScanningFrontEndSettings frontEnd;
    tAITimingControllerSettings timing;
    tAIADCSettings converter;
    tAIDeviceFIFOSettings fifo;
    tAISubsystemSettings subsystem;
    nKvBufR100::tBufferInputStreamUserModeSettings stream;
    nKvBufR100::tBufferInputStreamKernelModeSettings buffer;
    tDMATapPrimitiveSettings channel;
    tDMATransferCoordinatorPrimitiveSettingsEx coordinator;
    tAIDMATapSettings dmaTap;
    tAIInterruptTapSettings interruptTap;
    nKvBufR100::tStreamProxySettings proxy;
    nKvBufR100::tStreamDispatcherSettings dispatcher;

    // takeIDs must fill these before the describe methods run, since those copy IDs from here to
    // link the blocks.
    std::array<u32, kCount> ids{};
    // What fetch reads through: the stream itself, or the proxy once fileProxy has run.
    tPrimitive reader = kStream;

    void takeIDs(tPrivateRuntime& runtime, tStatus2& status);
    void describePath(const nSylRLP100::tAIRecord& inputs, tStatus2& status);
    void describeDMA(const tCalibrationTarget& target, tStatus2& status);
    void describeLength(u32 scans, u32 scanSize, tStatus2& status);
};

void tAIRuntimeManager::tBlocks::takeIDs(tPrivateRuntime& runtime, tStatus2& status) {
    // Must keep the order of tPrimitive, because the enumerator later picks the ID: kFIFO is 3,
    // and so is the index of &fifo. A block left out would leave a null pointer at the end, which
    // the loop would dereference.
    nKvRt100::iPrimitiveSettings* const all[kCount] = {
        &frontEnd, &timing,      &converter, &fifo,         &subsystem, &stream,    &buffer,
        &channel,  &coordinator, &dmaTap,    &interruptTap, &proxy,     &dispatcher};
    // Blocks that may never be filed, such as the proxy, get an ID as well.
    for (u32 primitive = 0; primitive < kCount; ++primitive)
        ids[primitive] = runtime.takePrimitiveID(*all[primitive], status);
}

void tAIRuntimeManager::tBlocks::describePath(const nSylRLP100::tAIRecord& inputs, tStatus2& status) {
    timing.sourcesEnabled = 1;
    timing.timingMode = tAITimingMode::kSampleClocked;
    timing.si2LoadB = 20;
    timing.si2LoadA = 2;
    // True at once: when all channels are done.
    timing.scanStop = {nSylP100::kAIConstantLow, nSylP100::kAIInverted};
    timing.siLoadA = 2;
    timing.acquisitionKind = tAIAcquisitionKind::kFinite;

    const nSylRLP100::tAIFIFORecord& memory = *inputs.fifo;
    fifo.fifoMode = inputs.hasDMA ? tAIFIFOMode::kByDMA : tAIFIFOMode::kByInterrupt;
    // Counted in samples: a window block of 512 bytes holds 256 samples of 2 bytes. Without a
    // window the field keeps its default.
    if (memory.inputWindow != nullptr)
        fifo.transferBlockSize = memory.inputWindow->blockSizeInBytes / memory.sampleSizeInBytes;
    fifo.dualLevel = inputs.hasProgrammableThreshold;

    stream.setKernelPrimitiveID(ids[kBuffer], status);
    stream.setIsEventMessagingEnabled(0, status);
    // Filled in for every board, but filed only where there is no DMA.
    interruptTap.bufferSupervisorID = ids[kBuffer];
    interruptTap.fifoSupervisorID = ids[kFIFO];
}

void tAIRuntimeManager::tBlocks::describeDMA(const tCalibrationTarget& target, tStatus2& status) {
    constexpr u32 kSharedAccessor = 3, kCalibrationCoordinator = 5;
    constexpr u32 kDMACalibrationAttribute = 0, kDMACalibrationAttributeValue = 0;  // for real boards alone
    // The framework finds the buffer by this given name, which no class here has.
    const std::string updater = "nOstR100::tAIRuntimeManager::" + target.deviceGUID.toString();
    // Stream and buffer must agree on the deployment and the name. The device's GUID in the name
    // keeps two boards apart.
    stream.setAccessorDeployment(kSharedAccessor, status);
    stream.setBufferUpdaterDispatcherName(updater, status);
    buffer.setAccessorDeployment(kSharedAccessor, status);
    buffer.setBufferUpdaterDispatcherName(updater, status);

    const nSylRLP100::tAIFIFORecord& memory = *target.descriptor->aiRecord->fifo;
    tDMAConfigParamBlock configuration;
    configuration.set(kDMABytesPerCount, 1, status);
    configuration.setEnumerated(kDMACalibrationAttribute, kDMACalibrationAttributeValue, status);
    configuration.setEnumerated(
        kDMAInputFIFOKind, memory.inputWindow != nullptr ? kDMAFromLargeMemory : kDMAFromSmallFIFO, status);
    configuration.set(kDMABytesPerTransfer, memory.wordSizeInBytes, status);
    configuration.set(kDMAAttribute3, kDMAAttribute3Value, status);
    channel.setDeviceGUID(target.deviceGUID, status);
    channel.setDMAConfiguration(configuration, status);

    // The coordinator joins the buffer to the DMA channel, so it needs the IDs of both.
    coordinator.setKernelModeStreamPrimitiveID(ids[kBuffer], status);
    coordinator.setDMATapPrimitiveID(ids[kChannel], status);
    coordinator.setDeviceGUID(target.deviceGUID, status);
    coordinator.setIsErrorEventObserved(1, status);
    coordinator.setIsPauseEventObserved(1, status);
    coordinator.setBufferCoordinator(kCalibrationCoordinator, status);

    dmaTap.fifoSupervisorID = ids[kFIFO];
    dmaTap.dmaChannelSupervisorID = ids[kChannel];
    dmaTap.transferCoordinatorSupervisorID = ids[kCoordinator];
    // When a FIFO word holds several samples, a burst can end inside a word. Three samples of 2
    // bytes fill one word of 4 bytes and half of the next.
    dmaTap.readsRemainder = memory.sampleSizeInBytes < memory.wordSizeInBytes;
}

// Both buffers hold the whole burst. Two channels of 2 bytes make a scan of 4 bytes, so 1000 scans
// take 4000 bytes. The coordinator's part matters only with DMA, as it is not filed otherwise.
void tAIRuntimeManager::tBlocks::describeLength(u32 scans, u32 scanSize, tStatus2& status) {
    stream.setSampleAggregateSizeInBytes(scanSize, status);
    stream.setTotalSampleAggregatesToAcquire(scans, status);
    stream.setMainBufferSizeInSampleAggregates(scans, status);
    coordinator.setSampleAggregateSizeInBytes(scanSize, status);
    coordinator.setTotalSampleAggregatesToTransfer(scans, status);
    coordinator.setPageLockedBufferSizeInSampleAggregates(scans, status);
}

// ---- Life cycle

tAIRuntimeManager::tAIRuntimeManager(const tCalibrationTarget& target)
    : target_(target), inputs_(*target.descriptor->aiRecord), runtime_(target.hostName) {
    samples_.width = inputs_.fifo->sampleSizeInBytes;
}

// Defined here because deleting blocks_ needs the complete tBlocks, which only this file has.
tAIRuntimeManager::~tAIRuntimeManager() = default;

void tAIRuntimeManager::reserve(tStatus2& status) {
    constexpr u32 kScansAtFirst = 1000;
    // blocks_ doubles as the sign that the chain is reserved, so configure can call this before
    // each burst at no cost.
    if (status.code < 0 || blocks_ != nullptr)
        return;
    tryAllocate(&status.code, [&] {
        blocks_ = std::make_unique<tBlocks>();
        blocks_->takeIDs(runtime_, status);
        blocks_->describePath(inputs_, status);
        if (inputs_.hasDMA)
            blocks_->describeDMA(target_, status);
        // A provisional length for one channel. configure sets the real one before anything is
        // read.
        blocks_->describeLength(kScansAtFirst, samples_.width, status);
        file(status);
        if (!isLocalHostName(target_.hostName.c_str(), status))
            fileProxy(status);
    });
    runtime_.reserve(status);
    replaceError(status, kStatusResourceGone, kStatusNotInThisMode);
    // release also clears blocks_. Otherwise the next reserve would take a chain that was only
    // half built for a finished one.
    undoOnError(status, [this](tStatus2& own) { release(own); });
}

void tAIRuntimeManager::file(tStatus2& status) {
    // For the primitives that belong to the board: their identifier is made of the device, the
    // pool and index 0, and the supervisor's name comes from the board's records.
    const auto addOfBoard = [&](auto& block, std::string_view pool, std::string_view supervisorName) {
        block.setPrimitiveIdentifier({target_.deviceGUID, pool, 0}, status);
        runtime_.add(block, supervisorName, status);
    };
    const nSylRLP100::tAIPrimitiveClassNames& names = *inputs_.classNames;
    tBlocks& blocks = *blocks_;
    addOfBoard(blocks.frontEnd, "AIScanningFrontEnd", names.frontEnd);
    addOfBoard(blocks.timing, "AITimingController", names.timingController);
    addOfBoard(blocks.converter, "AIADC", names.converter);
    addOfBoard(blocks.fifo, "AIDeviceFIFO", names.fifo);
    addOfBoard(blocks.subsystem, "AISubsystem", names.subsystem);
    runtime_.add(blocks.stream, blocks.stream.getSupervisorClassName(), status,
                 tPrivateRuntime::kApplicationSide);
    runtime_.add(blocks.buffer, blocks.buffer.getSupervisorClassName(), status);
    // The interrupt tap takes the place of the three DMA blocks, so the method ends here.
    if (!inputs_.hasDMA)
        return addOfBoard(blocks.interruptTap, "AIInterruptTap", names.interruptTap);
    runtime_.add(blocks.channel, blocks.channel.getSupervisorClassName(), status);
    runtime_.add(blocks.coordinator, blocks.coordinator.getSupervisorClassName(), status);
    addOfBoard(blocks.dmaTap, "AIDMATap", names.dmaTap);
}

void tAIRuntimeManager::fileProxy(tStatus2& status) {
    // A new name each time, given to both dispatcher and proxy, so that the pair shares it with no
    // other connection.
    const std::string name = nKvBroker100::tGUID(generateGUID(&status.code)).toString();
    const auto add = [&](auto& block) {
        block.setCommonName(name, status);
        block.setHostName(target_.hostName, status);
        block.setSampleSizeInBytes(samples_.width, status);
        runtime_.add(block, block.getSupervisorClassName(), status, tPrivateRuntime::kApplicationSide);
    };
    // The dispatcher serves the stream, so it needs the stream's ID, which takeIDs has already
    // set.
    blocks_->dispatcher.setStreamPrimitiveID(blocks_->ids[tBlocks::kStream], status);
    add(blocks_->dispatcher);
    add(blocks_->proxy);
    blocks_->reader = tBlocks::kProxy;
}

void tAIRuntimeManager::release(tStatus2& status) {
    runtime_.release(status);
    // With blocks_ null the next reserve builds everything anew, and with scans_ at 0 read refuses
    // until configure has run again. buffer_ keeps its memory.
    blocks_.reset();
    scans_ = 0;
}

// ---- A burst

void tAIRuntimeManager::configure(const tAIMeasurement& measurement, std::span<const u32> channels,
                                  tStatus2& status) {
    constexpr std::size_t kUsualSamples = 100'000;  // a longer burst makes the buffer grow
    if (channels.empty() || measurement.samples == 0)
        raise(status, kStatusInconsistent);
    reserve(status);
    if (status.code < 0)
        return;
    // Cleared before anything changes and set again only at the end. If a step between fails, read
    // cannot start a burst with settings that are half old and half new.
    scans_ = 0;
    tBlocks& blocks = *blocks_;
    samples_.channelCount = static_cast<u32>(channels.size());
    // The sign follows from the range: -10 V to 10 V gives signed samples, 0 V to 10 V unsigned
    // ones.
    samples_.isSigned = measurement.range.minimum.mantissa < 0;
    const u32 scanSize = samples_.channelCount * samples_.width;
    // Widened before the multiplication, because the product can exceed 32 bits: 256 bytes a scan
    // times 20,000,000 scans is 5,120,000,000.
    const std::size_t size = std::size_t{scanSize} * measurement.samples;
    blocks.frontEnd.channels.clear();
    tryAllocate(&status.code, [&] {
        // The buffer never shrinks. With samples of 2 bytes it has at least 200,000 bytes, so a
        // burst of 8000 bytes does not resize it again.
        buffer_.resize(std::max({buffer_.size(), size, kUsualSamples * samples_.width}));
        // Must follow the resize, which may move the memory and leave an older view dangling.
        samples_.bytes = std::span(buffer_).first(size);
        // The entries keep the caller's order, and a channel that is listed twice gets two
        // entries. Apart from the channel number they are all alike.
        for (const u32 channel : channels) {
            nSylP100::tAIChannelEntry& entry = blocks.frontEnd.channels.emplace_back();
            entry.isGroupEnd = 1;
            entry.interval = measurement.interval;
            entry.range = measurement.range;
            entry.negativeInput = measurement.negativeInput;
            entry.positiveInput = measurement.positiveInput;
            entry.coupling = measurement.coupling;
            entry.channel = channel;
            entry.filter = measurement.filter;
        }
    });
    // Higher bits are dropped, so 65537 acts as 1.
    blocks.timing.siLoadB = static_cast<u16>(measurement.divisor);
    // The offset changes only what the timing controller counts. For 1000 samples and an offset of
    // 1 it gets 1001, while stream and buffers still expect 1000.
    blocks.timing.scanCount = measurement.samples + inputs_.converter->parameters->scanCountOffset;
    blocks.describeLength(measurement.samples, scanSize, status);

    // Only blocks that changed since they were filed are sent. The coordinator is left out without
    // DMA because it was never filed, and the stream is updated on the application side, where it
    // was added.
    runtime_.update(blocks.frontEnd, status);
    if (inputs_.hasDMA)
        runtime_.update(blocks.coordinator, status);
    runtime_.update(blocks.timing, status);
    runtime_.update(blocks.stream, status, tPrivateRuntime::kApplicationSide);
    if (status.code >= 0)
        scans_ = measurement.samples;
}

// The steps go from the receiving end to the source: the stream, the coordinator and the DMA
// channel all run before the subsystem starts, so the first samples already have somewhere to go.
// Each step names its own opposite, which lets the same table serve for stopping.
tInterleavedSamples tAIRuntimeManager::read(tStatus2& status) {
    using namespace nKvRt100;
    struct tStartStep {
        tBlocks::tPrimitive primitive;
        u32 forward, back;
        bool isForDMA;
    };
    // clang-format off
    static constexpr tStartStep kSteps[] = {
        {tBlocks::kSubsystem,   kControlCommit, kControlUncommit, false},
        {tBlocks::kChannel,     kControlCommit, kControlUncommit, true},
        {tBlocks::kCoordinator, kControlCommit, kControlUncommit, true},
        {tBlocks::kStream,      kControlCommit, kControlUncommit, false},
        {tBlocks::kStream,      kControlStart,  kControlStop,     false},
        {tBlocks::kSubsystem,   kControlArm,    kControlDisarm,   false},
        {tBlocks::kCoordinator, kControlStart,  kControlStop,     true},
        {tBlocks::kChannel,     kControlStart,  kControlStop,     true},
        {tBlocks::kSubsystem,   kControlStart,  kControlStop,     false},
    };
    // clang-format on
    const auto send = [this](u32 tStartStep::* code) {
        // The pointer to member picks the column of the table, so one lambda serves both
        // directions.
        return [this, code](std::size_t index, tStatus2& own) {
            const tStartStep& step = kSteps[index];
            // Without DMA such a step does nothing and counts as done, so the indexes stay the
            // same for both kinds of board.
            if (inputs_.hasDMA || !step.isForDMA)
                runtime_.control(blocks_->ids[step.primitive], step.*code, nullptr, nullptr, own);
            if (step.primitive == tBlocks::kSubsystem && step.*code == kControlCommit && own.code >= 0)
                runtime_.get(own)->synchronize(own);  // before the next steps rely on the commit
        };
    };
    if (scans_ == 0)
        raise(status, kStatusWrongState);
    // Gets the opposite steps as well, to take back a start that fails halfway. That is why the
    // return below undoes nothing itself.
    nKvDiag100::runInOrder(std::size(kSteps), status, send(&tStartStep::forward), send(&tStartStep::back));
    if (status.code < 0)
        return {};
    fetch(status);
    // Nothing may return between fetch and this line: after a failed read the chain must be
    // stopped and uncommitted too, so that the next read can begin with a commit.
    nKvDiag100::undoInReverse(std::size(kSteps), status, send(&tStartStep::back));
    // Stopping may give this warning, but it says nothing about the samples, because fetch has
    // already checked that all scans arrived.
    if (status.code == kWarningStoppedEarly)
        status.clear();
    return status.code >= 0 ? samples_ : tInterleavedSamples{};
}

// Keeps the stream in place while the read waits in it, also when the read goes through the proxy.
void tAIRuntimeManager::fetch(tStatus2& status) {
    constexpr u32 kTimeout = 3000;  // milliseconds
    nKvRt110::iRuntime& runtime = *runtime_.get(status);
    const u32 streamID = blocks_->ids[tBlocks::kStream];
    // If this fails there is no use to end, so returning at once is right. Every later path must
    // reach endStreamUse.
    if (runtime.beginStreamUse(streamID, status) == nullptr)
        return raise(status, kStatusObjectMissing);
    // Stream and proxy offer the same interface, so the read below is the same for a local and a
    // remote board. The use that is begun and ended is that of the stream in both cases.
    auto* const reader = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
        runtime.getPrimitiveSupervisor(blocks_->ids[blocks_->reader], status));
    // Errors are only recorded here, without a return, so that the use of the stream still ends.
    if (reader == nullptr)
        raise(status, kStatusWrongClass);
    else if (nKvStream100::iInputStream* const stream = reader->getInputStream(status))
        if (stream->read(scans_, kTimeout, buffer_.data(), nullptr, nullptr, status) < scans_)
            raise(status, kStatusCalibrationSamplesLost);
    runtime.endStreamUse(streamID, status);
    // Both kinds of loss get the code that a short read gives, so callers have a single code to
    // test for lost samples.
    for (const i32 loss : {kStatusFIFOOverflow, kStatusBufferOverwritten})
        replaceError(status, loss, kStatusCalibrationSamplesLost);
}

}  // namespace nSylR100
