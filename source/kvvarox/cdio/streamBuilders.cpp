/*
 * Turns the transfer plan in the device node into settings for the port's FIFO, for one of three
 * taps and for the stream behind it. The plan must be complete before compile runs, and initialize
 * must have succeeded, since it sets the pointers and links the blocks. The shared template writes
 * the common fields, lets the direction's class add its own, files the blocks and passes the
 * resulting stream ID to the channel group. The builder then registers itself as a control
 * provider, and its four lists fix the order in which the blocks are committed, started, stopped
 * and uncommitted.
 */
#include "kvvarox/cdio/streamBuilders.h"

#include <algorithm>

#include "kvvarop/cdio/tCDIOTap.h"
#include "kvvarox/hostTime.h"
#include "kvvarox/waitModes.h"

namespace nSylX100 {

using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

namespace {

using nSylP100::tCDIOSampleMode;
using nSylP100::tCDIOTransferCondition;
using tClassNames = nSylRLP100::tCDIOClassNames;
using tDMASteps = nKvExpert200::iControlProviderExpert;

// The supervisor is a pointer to a member, so the table can be constexpr while the name itself is
// read from the board's own set of names in initialize.
struct tPrimitiveRow {
    std::string_view resource;
    std::string_view tClassNames::* supervisor;
};

// Parts::kDirection is used directly as the index into the table of these rows, so their order
// must follow the values of tDigChannelType.
struct tStreamRow {
    std::string_view unit;
    i32 transferGranuleID;
    tPrimitiveRow fifo, dmaTap, interruptTap, immediateTap;
};

// clang-format off
constexpr tStreamRow kStreamRows[]{  // by tDigChannelType
    {"tCDIOInputStreamSettingsBuilder", kInputTransferGranule,
     {"CDIFIFO",         &tClassNames::inputFIFO},
     {"CDIDMATap",       &tClassNames::inputDMATap},
     {"CDIInterruptTap", &tClassNames::inputInterruptTap},
     {"CDIImmediateTap", &tClassNames::inputImmediateTap}},
    {"tCDIOOutputStreamSettingsBuilder", kOutputTransferGranule,
     {"CDOFIFO",         &tClassNames::outputFIFO},
     {"CDODMATap",       &tClassNames::outputDMATap},
     {"CDOInterruptTap", &tClassNames::outputInterruptTap},
     {"CDOImmediateTap", &tClassNames::outputImmediateTap}},
};
// clang-format on

tCDIOTransferCondition toTransferCondition(i32 requestCondition) {
    // Input and output have their own codes for half a FIFO, and both become kHalf. A value
    // outside the four cases gives kNone. Programmed I/O does not come through here, as compile
    // takes the default condition for it.
    switch (requestCondition) {
        case kFIFONotEmpty: return tCDIOTransferCondition::kInputNotEmpty;
        case kRequestWholeFIFO: return tCDIOTransferCondition::kOutputNotFull;
        case kFIFOHalfFull:
        case kRequestHalfFIFO: return tCDIOTransferCondition::kHalf;
        default: return tCDIOTransferCondition::kNone;
    }
}

tCDIOSampleMode toSampleMode(const tCDIOStream& plan) {
    return plan.isFinite() ? tCDIOSampleMode::kFinite : tCDIOSampleMode::kContinuous;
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
    // Both casts report through status, so this return keeps a failed cast from reaching bind,
    // which reads board_.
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
    paths_.initialize(task, status);
    if (status.code < 0)
        return;

    // The blocks refer to each other in the same way in every compile.
    interruptTap_.settings.bufferSupervisorId = paths_.buffer.getPrimitiveID();
    // The IDs exist only once the managers and paths_ are initialized, so these links come last.
    // The immediate tap gets only the FIFO's ID, because its path has no buffer.
    interruptTap_.settings.fifoSupervisorId = immediateTap_.settings.fifoSupervisorId =
        fifo_.getPrimitiveID();
    dmaTap_.settings.dmaChannelSupervisorId = paths_.dma->getTapParameterA(status);
    dmaTap_.settings.transferCoordinatorSupervisorId = paths_.dma->getTapParameterB(status);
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
    // Must be rewritten each time: completeImmediatePath sets the output's word to 0, and without
    // this line a later compile for DMA or interrupts would keep that 0.
    fifo_.settings.fifoModeWord = usual.fifoModeWord;
    // The FIFO's fields must be set by now, because each path commits fifo_ and the interrupt path
    // also reads its transferCondition. The path's return value is the stream ID that publish
    // hands on.
    publish(transfer.isByDMA() ? compileDMAPath(status)
            : isImmediate      ? compileImmediatePath(status)
                               : compileInterruptPath(status),
            status);
    controlProvider_->registerControlProvider(this, nKvDigX100::kWithCommit, nKvDigX100::kWithStart, status);
}

template <class Parts>
u32 tCDIOStreamSettingsBuilder<Parts>::compileDMAPath(tStatus2& status) {
    using namespace nKvBufD100;
    const tStreamRow& row = kStreamRows[Parts::kDirection];
    const tCDIOStream& plan = getPlan();
    const u32 sampleSize = board_->getSampleSizeInBytes();
    paths_.keepOnly({&dmaTap_}, status);
    checkBufferForGranule(plan.bufferSize, row.transferGranuleID, plan.transferGranule, status, {row.unit});

    paths_.describeDMA(board_->getDeviceGUID(), sampleSize, plan.rate, plan.transferGranule, status);
    // Has to come before completeDMAPath, which sets this back to 0 for a continuous output that
    // moves its buffer only once.
    paths_.dma->setIsContinuous(!plan.isFinite(), status);
    paths_.dma->setMainBufferSizeInSampleAggregates(plan.bufferSize, status);
    applyWaitMode(*paths_.dma, plan.waitMode, plan.sleepTime, status);
    tDMAConfigParamBlock configuration;
    configuration.set(kDMABytesPerTransfer, sampleSize, status);
    configuration.set(kDMAAttribute3, kDMAAttribute3Value, status);
    configuration.set(kDMABytesPerCount, sampleSize, status);
    dmaTap_.settings.sampleMode = toSampleMode(plan);
    completeDMAPath(configuration, status);

    // Handed over only after completeDMAPath, since the output adds an attribute of its own to the
    // block there.
    paths_.dma->setDMAConfiguration(configuration, status);
    paths_.dma->finishConfiguration(status);
    dmaTap_.commit(kLinksChanged, status);
    fifo_.commit(kLinksKept, status);
    return paths_.dma->getStreamPrimitiveID(status);
}

template <class Parts>
u32 tCDIOStreamSettingsBuilder<Parts>::compileInterruptPath(tStatus2& status) {
    const tCDIOStream& plan = getPlan();
    paths_.keepOnly({&interruptTap_}, status);
    auto& tap = interruptTap_.settings;
    tap.samplesPerInterrupt = 2 * board_->getFIFOSize();
    tap.sampleMode = toSampleMode(plan);
    // With a half FIFO of 1024 samples, kHalf moves 1024 at a time. Under the other conditions
    // only one sample is sure to be there or to have room, so they move 1.
    tap.samplesPerTransfer =
        fifo_.settings.transferCondition == tCDIOTransferCondition::kHalf ? board_->getHalfFIFOSize() : 1;
    completeInterruptPath(status);

    fifo_.commit(kLinksKept, status);
    return paths_.fileInterruptPath(board_->getSampleSizeInBytes(), plan.bufferSize, status);
}

template <class Parts>
u32 tCDIOStreamSettingsBuilder<Parts>::compileImmediatePath(tStatus2& status) {
    paths_.keepOnly({&immediateTap_}, status);
    auto& tap = immediateTap_.settings;
    tap.fifoSize = board_->getFIFOSize();
    tap.sampleMode = toSampleMode(getPlan());
    tap.totalSamples = getPlan().samplesPerChannel;
    // Must run before fifo_.commit, because the output changes a FIFO field in it.
    completeImmediatePath();

    fifo_.commit(kLinksKept, status);
    return paths_.fileImmediatePath(immediateTap_, kLinksKept, board_->getSampleSizeInBytes(), status);
}

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::removeSettings(tStatus2& status) {
    paths_.keepOnly({}, status);
    fifo_.uncommit(status);
}

template <class Parts>
void tCDIOStreamSettingsBuilder<Parts>::addTerminals(nKvDigX100::tTerminalAdder& collector, u32& provided,
                                                     tStatus2& status) {
    paths_.addTerminals(collector, provided, status);
}

// The members are defined in this file and the header declares both instantiations extern, so
// these two lines supply the code that other files link to.
template class tCDIOStreamSettingsBuilder<tCDIParts>;
template class tCDIOStreamSettingsBuilder<tCDOParts>;

// ---- Input

void tCDIOInputStreamSettingsBuilder::completeDMAPath(nKvBufD100::tDMAConfigParamBlock&, tStatus2& status) {
    paths_.dma->setPreReferenceTriggerSampleAggregates(0, status);
    paths_.dma->setTotalSampleAggregatesToAcquire(getPlan().samplesPerChannel, status);
    paths_.dma->setIsOverwritingInMainBufferAllowed(getPlan().overwrites, status);
}

void tCDIOInputStreamSettingsBuilder::completeInterruptPath(tStatus2& status) {
    const tCDIOStream& plan = getPlan();
    // Here 0 stands for a run without end, unlike the output's interrupt path, which uses
    // 0xFFFFFFFF.
    const u32 total = plan.isFinite() ? plan.samplesPerChannel : 0;
    paths_.stream.settings.setIsContinuous(!plan.isFinite(), status);
    paths_.stream.settings.setIsOverwritingInMainBufferAllowed(plan.overwrites, status);
    paths_.stream.settings.setTotalSampleAggregatesToAcquire(total, status);
    paths_.stream.settings.setSampleAggregatesPerSecond(plan.rate, status);
    interruptTap_.settings.totalSamples = total;
}

void tCDIOInputStreamSettingsBuilder::completeImmediatePath() {
    // A rate of 0 gives a period of 0 instead of a division by zero. A rate of 1000 gives 0.001
    // before the conversion.
    immediateTap_.settings.samplePeriod = toHostTime(getPlan().rate > 0 ? 1 / getPlan().rate : 0);
}

void tCDIOInputStreamSettingsBuilder::publish(u32 streamID, tStatus2& status) {
    channelGroup_->setInputStreamID(streamID, status);
}

// clang-format off
void tCDIOInputStreamSettingsBuilder::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    // This list and the three below name the blocks of every path, so they do not depend on the
    // mechanism that was compiled.
    addControlSteps({
        {paths_.stream, kControlCommit}, {fifo_, kControlCommit},
        {interruptTap_, kControlCommit}, {immediateTap_, kControlCommit}, {dmaTap_, kControlCommit},
        stepsOf<&tDMASteps::addCommitControlOperations>(paths_.dma.get()),
    }, adder, status);
}

// Works from the receiving end towards the port: the DMA steps come first, then arming, then the
// stream, and the taps start last. Samples thus find their destination running.
void tCDIOInputStreamSettingsBuilder::addStartControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tDMASteps::addStartControlOperations>(paths_.dma.get()),
        {fifo_, kControlArm}, {interruptTap_, kControlArm}, {dmaTap_, kControlArm},
        {paths_.stream, kControlStart},
        {interruptTap_, kControlStart}, {immediateTap_, kControlStart}, {dmaTap_, kControlStart},
    }, adder, status);
}

// Takes the stages of the start in reverse, so the taps stop delivering before the stream and the
// DMA behind them are stopped.
void tCDIOInputStreamSettingsBuilder::addStopControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaTap_, kControlStop}, {interruptTap_, kControlStop}, {immediateTap_, kControlStop},
        {paths_.stream, kControlStop},
        {dmaTap_, kControlDisarm}, {interruptTap_, kControlDisarm}, {fifo_, kControlDisarm},
        stepsOf<&tDMASteps::addStopControlOperations>(paths_.dma.get()),
    }, adder, status);
}

void tCDIOInputStreamSettingsBuilder::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tDMASteps::addUncommitControlOperations>(paths_.dma.get()),
        {dmaTap_, kControlUncommit}, {interruptTap_, kControlUncommit}, {immediateTap_, kControlUncommit},
        {fifo_, kControlUncommit}, {paths_.stream, kControlUncommit},
    }, adder, status);
}
// clang-format on

// ---- Output

void tCDIOOutputStreamSettingsBuilder::initialize(iTaskFacade* task,
                                                  nKvDigX100::iDigControlProviderExpert& controlProvider,
                                                  tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                                                  nKvDigX100::tChannelGroup& channelGroup, tStatus2& status) {
    // The call is qualified with the base class because a plain initialize would call this same
    // method again without end.
    tCDIOStreamSettingsBuilder::initialize(task, controlProvider, capabilities, lineTree, channelGroup,
                                           status);
    readBack_.initialize(task, status);
}

bool tCDIOOutputStreamSettingsBuilder::isResident(tStatus2& status) const {
    const bool isWanted =
        !getPlan().isFinite() && getTransfer().onboardOnly.value != 0 && getPlan().regenerates;
    // The result is still true after the raise, so callers go on to set kResident and the failure
    // is seen only in status.
    if (isWanted && !board_->canRegenerateFromFIFO())
        raise(status, kStatusOnboardOnlyNeedsRegeneration, {kStreamRows[kDigChannelOutput].unit});
    return isWanted;
}

// For a continuous output from the board's memory alone, DMA moves the buffer once. For a finite one it moves
// all samples of the run, even if these are several rounds of the buffer.
void tCDIOOutputStreamSettingsBuilder::completeDMAPath(nKvBufD100::tDMAConfigParamBlock& configuration,
                                                       tStatus2& status) {
    constexpr u32 kDMAOutputAttribute = 0x10004, kDMAOutputAttributeValue = 0x1000F;  // for real boards alone
    const tCDIOStream& plan = getPlan();
    const u32 onboardOnly = getTransfer().onboardOnly.value;
    const bool movesOnce = onboardOnly != 0 && !plan.isFinite();
    // With onboard memory only and a buffer of 1000, a continuous output moves 1000 samples in
    // total. A finite run of 5000 moves 5000, five rounds of the same buffer.
    const u32 total = movesOnce ? plan.bufferSize : plan.samplesPerChannel;
    if (movesOnce)
        paths_.dma->setIsContinuous(0, status);
    paths_.dma->setTotalSampleAggregatesToGenerate(total, status);
    paths_.dma->setIsRegenerationFromMainBufferAllowed(plan.regenerates, status);
    paths_.dma->setUseOnlyOnboardMemory(onboardOnly, status);
    paths_.dma->setTransferThreshold(0, status);
    paths_.dma->setIsOverTransferAllowed(0, status);
    paths_.dma->setIsOnboardMemoryPreloaded(1, status);
    paths_.dma->setOnboardMemorySizeInBytes(board_->getSampleSizeInBytes() * board_->getFIFOSize(), status);
    configuration.setEnumerated(kDMAOutputAttribute, kDMAOutputAttributeValue, status);

    nSylR100::tCDODMATapSettings& tap = dmaTap_.settings;
    if (isResident(status))
        tap.sampleMode = tCDIOSampleMode::kResident;
    // sampleMode is already final here: compileDMAPath wrote the plan's mode and the lines above
    // may have replaced it. A continuous output that is not resident has no end, so both counts
    // are 0.
    const bool isCounted = plan.isFinite() || tap.sampleMode == tCDIOSampleMode::kResident;
    tap.sampleCount = static_cast<i32>(isCounted ? total : 0);
    tap.fifoRequestCount =
        static_cast<i32>(isCounted ? board_->getRequestSize(getTransfer().condition.value) : 0);
}

void tCDIOOutputStreamSettingsBuilder::completeInterruptPath(tStatus2& status) {
    // Cannot be mistaken for a finite count, because analyzeHardwareTimed raises an error for
    // finite runs above 0xFFFFFFFE.
    constexpr u32 kWithoutEnd = 0xFFFFFFFF;
    const tCDIOStream& plan = getPlan();
    const u32 requestSize = board_->getRequestSize(getTransfer().condition.value);
    paths_.stream.settings.setIsRegenerationFromMainBufferAllowed(plan.regenerates, status);
    paths_.stream.settings.setUseOnlyOnboardMemory(getTransfer().onboardOnly.value, status);
    // The condition is in bytes. With 4-byte samples and a request size of 1024, it is 4096. A run
    // of 100 that fits the FIFO asks for 400 instead, as it could never supply a full request.
    paths_.stream.settings.setDeviceFIFOTransferRequestConditionInBytes(
        board_->getSampleSizeInBytes() * (plan.fitsFIFO ? plan.samplesPerChannel : requestSize), status);

    nSylR100::tCDOInterruptTapSettings& tap = interruptTap_.settings;
    tap.totalSamples = plan.isFinite() ? plan.samplesPerChannel : kWithoutEnd;
    // A run of 100 with a request size of 1024 starts with 100 samples. A continuous one starts
    // with 1024, since its total is the largest u32. A resident output needs its whole buffer in
    // the FIFO from the start, so that replaces the value below.
    tap.initialFill = std::min(requestSize, tap.totalSamples);
    if (isResident(status)) {
        tap.sampleMode = tCDIOSampleMode::kResident;
        tap.initialFill = plan.bufferSize;
    }
}

void tCDIOOutputStreamSettingsBuilder::completeImmediatePath() {
    // compileImmediatePath commits the FIFO after this, and compile puts the usual word back next
    // time.
    fifo_.settings.fifoModeWord = 0;
}

void tCDIOOutputStreamSettingsBuilder::publish(u32 streamID, tStatus2& status) {
    channelGroup_->setOutputStreamID(streamID, status);
    // An output task also gets an input stream, compiled from the line tree, so that its lines can
    // be read back.
    channelGroup_->setInputStreamID(readBack_.compile(*lineTree_, board_->getSampleSizeInBytes(), status),
                                    status);
}

void tCDIOOutputStreamSettingsBuilder::removeSettings(tStatus2& status) {
    tCDIOStreamSettingsBuilder::removeSettings(status);
    readBack_.removeSettings(status);
}

void tCDIOOutputStreamSettingsBuilder::addTerminals(nKvDigX100::tTerminalAdder& collector, u32& provided,
                                                    tStatus2& status) {
    // The read-back path has a terminal of its own, which the shared code does not know of.
    tCDIOStreamSettingsBuilder::addTerminals(collector, provided, status);
    collector.addItem(readBack_.getTerminal(), status);
}

// clang-format off
void tCDIOOutputStreamSettingsBuilder::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    // Unlike the input, the output commits its FIFO last, after the stream, the DMA and the taps
    // that feed it.
    addControlSteps({
        {paths_.stream, kControlCommit},
        stepsOf<&tDMASteps::addCommitControlOperations>(paths_.dma.get()),
        {dmaTap_, kControlCommit}, {interruptTap_, kControlCommit}, {immediateTap_, kControlCommit},
        {fifo_, kControlCommit},
    }, adder, status);
}

// The stream and then the DMA start before the taps, so data can already flow when the taps begin
// to ask for it.
void tCDIOOutputStreamSettingsBuilder::addStartControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaTap_, kControlArm}, {interruptTap_, kControlArm}, {fifo_, kControlArm},
        {paths_.stream, kControlStart},
        stepsOf<&tDMASteps::addStartControlOperations>(paths_.dma.get()),
        {interruptTap_, kControlStart}, {immediateTap_, kControlStart}, {dmaTap_, kControlStart},
    }, adder, status);
}

// The stages of the start in reverse: taps, DMA, stream, then disarming from the FIFO back to the
// DMA tap.
void tCDIOOutputStreamSettingsBuilder::addStopControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaTap_, kControlStop}, {interruptTap_, kControlStop}, {immediateTap_, kControlStop},
        stepsOf<&tDMASteps::addStopControlOperations>(paths_.dma.get()),
        {paths_.stream, kControlStop},
        {fifo_, kControlDisarm}, {interruptTap_, kControlDisarm}, {dmaTap_, kControlDisarm},
    }, adder, status);
}

// Begins with the FIFO and ends with the stream, the reverse of the commit, so a block is released
// before those committed ahead of it.
void tCDIOOutputStreamSettingsBuilder::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {fifo_, kControlUncommit},
        {interruptTap_, kControlUncommit}, {immediateTap_, kControlUncommit}, {dmaTap_, kControlUncommit},
        stepsOf<&tDMASteps::addUncommitControlOperations>(paths_.dma.get()),
        {paths_.stream, kControlUncommit},
    }, adder, status);
}
// clang-format on

}  // namespace nSylX100
