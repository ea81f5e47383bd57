#include "kvvarox/cdio/streamBuilders.h"

#include <algorithm>

#include "kvvarop/cdio/tCDIOTap.h"
#include "kvvarox/hostTime.h"
#include "kvvarox/waitModes.h"

namespace nSylX100 {

using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

namespace {

using nKvScale200::tStreamFlavorFactory;
using nSylP100::tCDIOSampleMode;
using tCDIOFIFO = nSylP100::tCDIOFIFOObservable;
using tClassNames = nSylRLP100::tCDIOClassNames;
using tDMASteps = nKvExpert200::iControlProviderExpert;

struct tPrimitiveRow {
    std::string_view resource;
    std::string_view tClassNames::*supervisor;
};

struct tStreamRow {
    std::string_view unit;
    i32 transferGranuleID;
    tPrimitiveRow fifo, dmaTap, interruptTap, immediateTap;
    std::unique_ptr<nKvScale200::iStreamFlavor> (*createBufferedFlavor)(tStatus2&),
        (*createImmediateFlavor)(tStatus2&);
};

// clang-format off
constexpr tStreamRow kStreamRows[]{  // by tDigChannelType
    {"tCDIOInputStreamSettingsBuilder", kInputTransferGranule,
     {"CDIFIFO",         &tClassNames::inputFIFO},
     {"CDIDMATap",       &tClassNames::inputDMATap},
     {"CDIInterruptTap", &tClassNames::inputInterruptTap},
     {"CDIImmediateTap", &tClassNames::inputImmediateTap},
     tStreamFlavorFactory::createBufferInputStreamFlavor, tStreamFlavorFactory::createInputStreamFlavor},
    {"tCDIOOutputStreamSettingsBuilder", kOutputTransferGranule,
     {"CDOFIFO",         &tClassNames::outputFIFO},
     {"CDODMATap",       &tClassNames::outputDMATap},
     {"CDOInterruptTap", &tClassNames::outputInterruptTap},
     {"CDOImmediateTap", &tClassNames::outputImmediateTap},
     tStreamFlavorFactory::createBufferOutputStreamFlavor, tStreamFlavorFactory::createOutputStreamFlavor},
};
// clang-format on

i32 toTransferCondition(i32 requestCondition) {
    switch (requestCondition) {
        case kFIFONotEmpty: return tCDIOFIFO::kInputNotEmpty;
        case kRequestWholeFIFO: return tCDIOFIFO::kOutputNotFull;
        case kFIFOHalfFull:
        case kRequestHalfFIFO: return tCDIOFIFO::kHalf;
        default: return tCDIOFIFO::kNoCondition;
    }
}

constexpr i32 kResidentMode = static_cast<i32>(tCDIOSampleMode::kResident);

i32 toSampleMode(const tCDIOStream& plan) {
    return static_cast<i32>(plan.isFinite() ? tCDIOSampleMode::kFinite : tCDIOSampleMode::kContinuous);
}

}  // namespace

// ---- Both directions

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::initialize(iTaskFacade* task,
                                                   nKvDigX100::iDigControlProviderExpert& controlProvider,
                                                   tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                                                   nKvDigX100::tChannelGroup& channelGroup,
                                                   tStatus2& status) {
    const tStreamRow& row = kStreamRows[Parts::kDirection];
    node_ = castPart<tCDIODeviceNode>(lineTree.getDeviceNodeRef(), status);
    board_ = castPart<tCDIODeviceCapabilities>(capabilities, status);
    if (status.code < 0)
        return;
    controlProvider_ = &controlProvider;
    lineTree_ = &lineTree;
    channelGroup_ = &channelGroup;

    const auto bind = [&](auto& manager, const tPrimitiveRow& primitive) {
        manager.initialize(task, getBoardEnvironment(), {board_->getDeviceGUID(), primitive.resource, 0},
                           board_->getSupervisorNames().*primitive.supervisor, status);
    };
    bind(fifo_, row.fifo);
    bind(dmaTap_, row.dmaTap);
    bind(interruptTap_, row.interruptTap);
    bind(immediateTap_, row.immediateTap);
    stream_.initialize(task, getUserModeEnvironment(), stream_.settings.getSupervisorClassName(), status);
    buffer_.initialize(task, getBoardEnvironment(), buffer_.settings.getSupervisorClassName(), status);
    bufferedFlavor_ = row.createBufferedFlavor(status);
    immediateFlavor_ = row.createImmediateFlavor(status);
    dma_ = createDMAExpert(status);
    if (status.code < 0)
        return;
    dma_->initialize(task, status);

    // Who works with whom is the same in every compile.
    stream_.settings.setKernelPrimitiveID(buffer_.getPrimitiveID(), status);
    interruptTap_.settings.bufferSupervisorId = buffer_.getPrimitiveID();
    interruptTap_.settings.fifoSupervisorId = immediateTap_.settings.fifoSupervisorId =
        fifo_.getPrimitiveID();
    dmaTap_.settings.dmaChannelSupervisorId = dma_->getTapParameterA(status);
    dmaTap_.settings.transferCoordinatorSupervisorId = dma_->getTapParameterB(status);
}

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::compile(tStatus2& status) {
    if (status.code < 0)
        return;
    const tCDIOTransfer& transfer = getTransfer();
    const typename Parts::tFIFO usual;
    const bool isImmediate = transfer.mechanism.value == kProgrammedIO;
    fifo_.settings.transferCondition =
        isImmediate ? usual.transferCondition : toTransferCondition(transfer.condition.value);
    fifo_.settings.fifoModeWord = usual.fifoModeWord;
    publish(transfer.isByDMA() ? compileDMAPath(status)
            : isImmediate      ? compileImmediatePath(status)
                               : compileInterruptPath(status),
            status);
    controlProvider_->registerControlProvider(this, 1, 1, status);
}

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::keepOnly(const tSettingsManagerBase* tap, tStatus2& status) {
    if (tap != &dmaTap_) {
        dmaTap_.uncommit(status);
        dma_->reset(status);
    }
    if (tap != &interruptTap_) {
        interruptTap_.uncommit(status);
        stream_.uncommit(status);
        buffer_.uncommit(status);
    }
    if (tap != &immediateTap_)
        immediateTap_.uncommit(status);
}

template <class Parts>
u32 tCDIOStreamSettingsBuilder<Parts>::compileDMAPath(tStatus2& status) {
    using namespace nKvBufD100;
    const tStreamRow& row = kStreamRows[Parts::kDirection];
    const tCDIOStream& plan = getPlan();
    const u32 sampleSize = board_->getSampleSizeInBytes();
    keepOnly(&dmaTap_, status);
    if (plan.transferGranule != 0 && plan.bufferSize % plan.transferGranule != 0)
        raise(status, kStatusBufferNotAMultipleOfInterval,
              tReport()
                  .addID(kItemProperty, row.transferGranuleID)
                  .add(kItemRequestedValue, plan.transferGranule)
                  .add(kItemBufferSize, plan.bufferSize),
              {row.unit});

    dma_->setDeviceGUID(board_->getDeviceGUID(), status);
    dma_->setSampleAggregateSizeInBytes(sampleSize, status);
    dma_->setIsContinuous(!plan.isFinite(), status);
    dma_->setSampleAggregatesPerSecond(plan.rate, status);
    dma_->setMainBufferSizeInSampleAggregates(plan.bufferSize, status);
    dma_->setTransferGranule(plan.transferGranule, status);
    dma_->setTransferGranuleEnabled(plan.transferGranule != 0, status);
    applyWaitMode(*dma_, plan.waitMode, plan.sleepTime, status);
    tDMAConfigParamBlock configuration;
    configuration.set(kDMABytesPerTransfer, sampleSize, status);
    configuration.set(kDMAAttribute3, kDMAAttribute3Value, status);
    configuration.set(kDMABytesPerCount, sampleSize, status);
    dmaTap_.settings.finite = toSampleMode(plan);
    completeDMAPath(configuration, status);

    dma_->setDMAConfiguration(configuration, status);
    dma_->finishConfiguration(status);
    dmaTap_.commit(1, status);
    fifo_.commit(0, status);
    return dma_->getStreamPrimitiveID(status);
}

template <class Parts>
u32 tCDIOStreamSettingsBuilder<Parts>::compileInterruptPath(tStatus2& status) {
    const tCDIOStream& plan = getPlan();
    keepOnly(&interruptTap_, status);
    stream_.settings.setMainBufferSizeInSampleAggregates(plan.bufferSize, status);
    stream_.settings.setSampleAggregateSizeInBytes(board_->getSampleSizeInBytes(), status);
    auto& tap = interruptTap_.settings;
    tap.samplesPerInterrupt = 2 * board_->getFIFOSize();
    tap.sampleMode = toSampleMode(plan);
    tap.samplesPerTransfer =
        fifo_.settings.transferCondition == tCDIOFIFO::kHalf ? board_->getHalfFIFOSize() : 1;
    completeInterruptPath(status);

    fifo_.commit(0, status);
    stream_.commit(0, status);
    buffer_.commit(0, status);
    interruptTap_.commit(0, status);
    stream_.updateTerminal(terminal_, board_->getSampleSizeInBytes(), bufferedFlavor_.get(), status);
    return stream_.getPrimitiveID();
}

template <class Parts>
u32 tCDIOStreamSettingsBuilder<Parts>::compileImmediatePath(tStatus2& status) {
    keepOnly(&immediateTap_, status);
    auto& tap = immediateTap_.settings;
    tap.fifoSize = board_->getFIFOSize();
    tap.sampleMode = toSampleMode(getPlan());
    tap.totalSamples = getPlan().samplesPerChannel;
    completeImmediatePath();

    fifo_.commit(0, status);
    immediateTap_.commit(0, status);
    immediateTap_.updateTerminal(terminal_, board_->getSampleSizeInBytes(), immediateFlavor_.get(), status);
    return immediateTap_.getPrimitiveID();
}

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::removeSettings(tStatus2& status) {
    keepOnly(nullptr, status);
    fifo_.uncommit(status);
}

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::addTerminals(nKvDigX100::tTerminalAdder& collector, u32& provided,
                                                     tStatus2& status) {
    if (status.code < 0)
        return;
    if (dmaTap_.isCommitted())
        return dma_->addTerminals(collector, provided, status);
    collector.addItem(terminal_, status);
    provided = 1;
}

template class tCDIOStreamSettingsBuilder<tCDIParts>;
template class tCDIOStreamSettingsBuilder<tCDOParts>;

// ---- Input

std::unique_ptr<tCDIParts::tDMAExpert> tCDIOInputStreamSettingsBuilder::createDMAExpert(tStatus2& status) {
    return nKvBufX100::tDMAExpertFactory::createInputExpert(0, status);
}

void tCDIOInputStreamSettingsBuilder::completeDMAPath(nKvBufD100::tDMAConfigParamBlock&, tStatus2& status) {
    dma_->setTotalSampleAggregatesToAcquire(getPlan().samplesPerChannel, status);
    dma_->setIsOverwritingInMainBufferAllowed(getPlan().overwrites, status);
}

void tCDIOInputStreamSettingsBuilder::completeInterruptPath(tStatus2& status) {
    const tCDIOStream& plan = getPlan();
    const u32 total = plan.isFinite() ? plan.samplesPerChannel : 0;
    stream_.settings.setIsContinuous(!plan.isFinite(), status);
    stream_.settings.setIsOverwritingInMainBufferAllowed(plan.overwrites, status);
    stream_.settings.setTotalSampleAggregatesToAcquire(total, status);
    stream_.settings.setSampleAggregatesPerSecond(plan.rate, status);
    interruptTap_.settings.totalSamples = total;
}

void tCDIOInputStreamSettingsBuilder::completeImmediatePath() {
    immediateTap_.settings.samplePeriod = toHostTime(getPlan().rate > 0 ? 1 / getPlan().rate : 0);
}

void tCDIOInputStreamSettingsBuilder::publish(u32 streamID, tStatus2& status) {
    channelGroup_->setInputStreamID(streamID, status);
}

// clang-format off
void tCDIOInputStreamSettingsBuilder::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {stream_, kControlCommit}, {fifo_, kControlCommit},
        {interruptTap_, kControlCommit}, {immediateTap_, kControlCommit}, {dmaTap_, kControlCommit},
        stepsOf<&tDMASteps::addCommitControlOperations>(dma_.get()),
    }, adder, status);
}

void tCDIOInputStreamSettingsBuilder::addStartControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tDMASteps::addStartControlOperations>(dma_.get()),
        {fifo_, kControlArm}, {interruptTap_, kControlArm}, {dmaTap_, kControlArm},
        {stream_, kControlStart},
        {interruptTap_, kControlStart}, {immediateTap_, kControlStart}, {dmaTap_, kControlStart},
    }, adder, status);
}

void tCDIOInputStreamSettingsBuilder::addStopControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaTap_, kControlStop}, {interruptTap_, kControlStop}, {immediateTap_, kControlStop},
        {stream_, kControlStop},
        {dmaTap_, kControlDisarm}, {interruptTap_, kControlDisarm}, {fifo_, kControlDisarm},
        stepsOf<&tDMASteps::addStopControlOperations>(dma_.get()),
    }, adder, status);
}

void tCDIOInputStreamSettingsBuilder::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tDMASteps::addUncommitControlOperations>(dma_.get()),
        {dmaTap_, kControlUncommit}, {interruptTap_, kControlUncommit}, {immediateTap_, kControlUncommit},
        {fifo_, kControlUncommit}, {stream_, kControlUncommit},
    }, adder, status);
}
// clang-format on

// ---- Output

void tCDIOOutputStreamSettingsBuilder::initialize(iTaskFacade* task,
                                                  nKvDigX100::iDigControlProviderExpert& controlProvider,
                                                  tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                                                  nKvDigX100::tChannelGroup& channelGroup, tStatus2& status) {
    tCDIOStreamSettingsBuilder::initialize(task, controlProvider, capabilities, lineTree, channelGroup,
                                           status);
    readBack_.initialize(task, status);
}

std::unique_ptr<tCDOParts::tDMAExpert> tCDIOOutputStreamSettingsBuilder::createDMAExpert(tStatus2& status) {
    return nKvBufX100::tDMAExpertFactory::createOutputExpert(0, status);
}

bool tCDIOOutputStreamSettingsBuilder::isResident(tStatus2& status) const {
    const bool isWanted =
        !getPlan().isFinite() && getTransfer().onboardOnly.value != 0 && getPlan().regenerates;
    if (isWanted && !board_->canRegenerateFromFIFO())
        raise(status, kStatusOnboardOnlyNeedsRegeneration, {kStreamRows[kDigChannelOutput].unit});
    return isWanted;
}

// For a continuous output that stays on the board the buffer moves once. A finite one moves all its samples,
// whatever the size of the buffer: the FIFO puts out what it is given.
void tCDIOOutputStreamSettingsBuilder::completeDMAPath(nKvBufD100::tDMAConfigParamBlock& configuration,
                                                       tStatus2& status) {
    constexpr u32 kDMAOutputAttribute = 0x10004, kDMAOutputAttributeValue = 0x1000F;  // a channel keeps it
    const tCDIOStream& plan = getPlan();
    const u32 onboardOnly = getTransfer().onboardOnly.value;
    const bool movesOnce = onboardOnly != 0 && !plan.isFinite();
    const u32 total = movesOnce ? plan.bufferSize : plan.samplesPerChannel;
    if (movesOnce)
        dma_->setIsContinuous(0, status);
    dma_->setTotalSampleAggregatesToGenerate(total, status);
    dma_->setIsRegenerationFromMainBufferAllowed(plan.regenerates, status);
    dma_->setUseOnlyOnboardMemory(onboardOnly, status);
    dma_->setTransferThreshold(0, status);
    dma_->setIsOverTransferAllowed(0, status);
    dma_->setIsOnboardMemoryPreloaded(1, status);
    dma_->setOnboardMemorySizeInBytes(board_->getSampleSizeInBytes() * board_->getFIFOSize(), status);
    configuration.setEnumerated(kDMAOutputAttribute, kDMAOutputAttributeValue, status);

    nSylR100::tCDODMATapSettings& tap = dmaTap_.settings;
    if (isResident(status))
        tap.finite = kResidentMode;
    const bool isCounted = plan.isFinite() || tap.finite == kResidentMode;
    tap.sampleCount = static_cast<i32>(isCounted ? total : 0);
    tap.fifoRequestCount =
        static_cast<i32>(isCounted ? board_->getRequestSize(getTransfer().condition.value) : 0);
}

void tCDIOOutputStreamSettingsBuilder::completeInterruptPath(tStatus2& status) {
    constexpr u32 kWithoutEnd = 0xFFFFFFFF;
    const tCDIOStream& plan = getPlan();
    const u32 requestSize = board_->getRequestSize(getTransfer().condition.value);
    stream_.settings.setIsRegenerationFromMainBufferAllowed(plan.regenerates, status);
    stream_.settings.setUseOnlyOnboardMemory(getTransfer().onboardOnly.value, status);
    stream_.settings.setDeviceFIFOTransferRequestConditionInBytes(
        board_->getSampleSizeInBytes() * (plan.fitsFIFO ? plan.samplesPerChannel : requestSize), status);

    nSylR100::tCDOInterruptTapSettings& tap = interruptTap_.settings;
    tap.totalSamples = plan.isFinite() ? plan.samplesPerChannel : kWithoutEnd;
    tap.initialFill = std::min(requestSize, tap.totalSamples);
    if (isResident(status)) {
        tap.sampleMode = kResidentMode;
        tap.initialFill = plan.bufferSize;
    }
}

void tCDIOOutputStreamSettingsBuilder::completeImmediatePath() {
    fifo_.settings.fifoModeWord = 0;
}

void tCDIOOutputStreamSettingsBuilder::publish(u32 streamID, tStatus2& status) {
    channelGroup_->setOutputStreamID(streamID, status);
    channelGroup_->setInputStreamID(readBack_.compile(*lineTree_, board_->getSampleSizeInBytes(), status),
                                    status);
}

void tCDIOOutputStreamSettingsBuilder::removeSettings(tStatus2& status) {
    tCDIOStreamSettingsBuilder::removeSettings(status);
    readBack_.removeSettings(status);
}

void tCDIOOutputStreamSettingsBuilder::addTerminals(nKvDigX100::tTerminalAdder& collector, u32& provided,
                                                    tStatus2& status) {
    tCDIOStreamSettingsBuilder::addTerminals(collector, provided, status);
    collector.addItem(readBack_.getTerminal(), status);
}

// clang-format off
void tCDIOOutputStreamSettingsBuilder::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {stream_, kControlCommit},
        stepsOf<&tDMASteps::addCommitControlOperations>(dma_.get()),
        {dmaTap_, kControlCommit}, {interruptTap_, kControlCommit}, {immediateTap_, kControlCommit},
        {fifo_, kControlCommit},
    }, adder, status);
}

void tCDIOOutputStreamSettingsBuilder::addStartControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaTap_, kControlArm}, {interruptTap_, kControlArm}, {fifo_, kControlArm},
        {stream_, kControlStart},
        stepsOf<&tDMASteps::addStartControlOperations>(dma_.get()),
        {interruptTap_, kControlStart}, {immediateTap_, kControlStart}, {dmaTap_, kControlStart},
    }, adder, status);
}

void tCDIOOutputStreamSettingsBuilder::addStopControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaTap_, kControlStop}, {interruptTap_, kControlStop}, {immediateTap_, kControlStop},
        stepsOf<&tDMASteps::addStopControlOperations>(dma_.get()),
        {stream_, kControlStop},
        {fifo_, kControlDisarm}, {interruptTap_, kControlDisarm}, {dmaTap_, kControlDisarm},
    }, adder, status);
}

void tCDIOOutputStreamSettingsBuilder::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {fifo_, kControlUncommit},
        {interruptTap_, kControlUncommit}, {immediateTap_, kControlUncommit}, {dmaTap_, kControlUncommit},
        stepsOf<&tDMASteps::addUncommitControlOperations>(dma_.get()),
        {stream_, kControlUncommit},
    }, adder, status);
}
// clang-format on

}  // namespace nSylX100
