#include "kvvarox/ao/tAOStreamSubExpert.h"

#include <algorithm>

#include "kvvaror/aoRefactor/timingSupervisors.h"
#include "kvvarox/waitModes.h"

namespace nSylX100 {

using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

void tAOStreamSubExpert::initialize(const tAOBoard& device, u32 dacPrimitiveID, u32 timingPrimitiveID,
                                    tStatus2& status) {
    timingID_ = timingPrimitiveID;
    const auto bind = [&](tSettingsManagerBase& manager, std::string_view supervisor) {
        manager.initialize(device.task, getBoardEnvironment(), supervisor, status);
    };
    stream_.initialize(device.task, getUserModeEnvironment(), stream_.settings.getSupervisorClassName(),
                       status);
    // clang-format off
    bind(buffer_,          buffer_.settings.getSupervisorClassName());
    bind(immediateWriter_, device.getOutput().classNames->immediateWriter);
    bind(clockWait_,       "nSylR100::tAOWaitForNextSampleClockSupervisor");
    bind(interruptWriter_, "nSylR100::tAOInterruptWriterSupervisor");
    bind(dmaWriter_,       "nSylR100::tAO_DMAWriterSupervisor");
    // clang-format on
    immediateFlavor_ = nKvScale200::tStreamFlavorFactory::createOutputStreamFlavor(status);
    bufferedFlavor_ = nKvScale200::tStreamFlavorFactory::createBufferOutputStreamFlavor(status);
    dma_ = nKvBufX100::tDMAExpertFactory::createOutputExpert(0, status);
    if (status.code < 0)
        return;
    dma_->initialize(device.task, status);

    // Who works with whom is the same in every compile.
    tryAllocate(&status.code, [&] {
        immediateWriter_.settings.factoryClassName = "nSylR100::tAOImmedWriterFactory";
        interruptWriter_.settings.factoryClassName = "nSylR100::tAOInterruptWriterFactory";
        dmaWriter_.settings.factoryClassName = "nSylR100::tAO_DMAWriterFactory";
    });
    immediateWriter_.settings.dacSupervisorID = dacPrimitiveID;
    clockWait_.settings.timingSupervisorID = interruptWriter_.settings.timingSupervisorID =
        dmaWriter_.settings.timingSupervisorID = timingID_;
    stream_.settings.setKernelPrimitiveID(buffer_.getPrimitiveID(), status);
    interruptWriter_.settings.outputBufferSupervisorID = buffer_.getPrimitiveID();
    dmaWriter_.settings.dmaChannelSupervisorID = dma_->getTapParameterA(status);
    dmaWriter_.settings.transferCoordinatorSupervisorID = dma_->getTapParameterB(status);
    immediateWriter_.settings.noDoneEvents = clockWait_.settings.skipWait = device.isSimulated;
}

u32 tAOStreamSubExpert::compile(const tAOTransferPlan& plan, tAORefactorTimingExpert& timing,
                                tStatus2& status) {
    if (status.code < 0)
        return nKvRt100::kNoPrimitiveID;
    if (!plan.isBuffered())
        return compileImmediatePath(plan, timing, status);
    return plan.isByInterrupts() ? compileInterruptPath(plan, status) : compileDMAPath(plan, status);
}

void tAOStreamSubExpert::keepOnly(std::initializer_list<const tSettingsManagerBase*> used, tStatus2& status) {
    for (tSettingsManagerBase* manager : std::initializer_list<tSettingsManagerBase*>{
             &interruptWriter_, &stream_, &buffer_, &dmaWriter_, &immediateWriter_, &clockWait_}) {
        if (std::ranges::count(used, manager) == 0)
            manager->uncommit(status);
    }
    if (std::ranges::count(used, &dmaWriter_) == 0)
        dma_->reset(status);
}

// Whom a stream asks how far the output has come; nobody when the board plays from its own memory.
nKvRt100::tControlOperation tAOStreamSubExpert::getUpdateCounter(const tAOTransferPlan& plan) const {
    if (plan.isOnlyOnboard)
        return {nKvRt100::kNoPrimitiveID, 0};
    return {timingID_, nSylR100::tAOTimingSupervisor::kControlCountUpdates};
}

// ---- By interrupts

u32 tAOStreamSubExpert::compileInterruptPath(const tAOTransferPlan& plan, tStatus2& status) {
    constexpr u32 kMostBytesPerInterrupt = 100'000;
    keepOnly({&interruptWriter_, &stream_, &buffer_}, status);
    // What plays from the board's memory goes there whole, and nothing needs more than the task has.
    const auto fitToTask = [&](u32 bytes) {
        return plan.isOnlyOnboard           ? plan.getBufferBytes()
               : plan.timing.isContinuous() ? bytes
                                            : static_cast<u32>(std::min<u64>(bytes, plan.getTotalBytes()));
    };

    nKvBufR100::tBufferOutputStreamUserModeSettings& stream = stream_.settings;
    stream.setMainBufferSizeInSampleAggregates(plan.getBufferSize(), status);
    stream.setSampleAggregateSizeInBytes(plan.updateSize, status);
    stream.setIsRegenerationFromMainBufferAllowed(plan.attributes.allowsRegeneration(), status);
    stream.setUseOnlyOnboardMemory(plan.isRepeatedByBoard(), status);
    stream.setSampleAggregatesProducedPrimitiveID(getUpdateCounter(plan).primitiveID, status);
    stream.setSampleAggregatesProducedControlCode(getUpdateCounter(plan).controlCode, status);
    stream.setDeviceFIFOTransferRequestConditionInBytes(fitToTask(plan.getConditionBytes()), status);
    applyWaitMode(stream, plan.attributes.waitMode.getCoercedValue(),
                  plan.attributes.sleepTime.getCoercedValue(), status);
    stream_.commit(0, status);
    buffer_.commit(0, status);

    const nSylRLP100::tAOCapabilityRecord& output = plan.device.getOutput();
    nSylR100::tAOInterruptWriterSettings& writer = interruptWriter_.settings;
    writer.totalBytes = plan.getTotalBytes();
    writer.refillBytes = plan.samplesPerRefill * output.sampleSizeInBytes;
    writer.altRefillBytes = output.transferGranularity * output.sampleSizeInBytes;
    writer.maxBytesPerInterrupt = kMostBytesPerInterrupt;
    writer.isContinuous = plan.timing.isContinuous();
    writer.useOnlyOnboardMemory = plan.isOnlyOnboard;
    writer.prefillBytes =
        fitToTask(plan.condition == kRequestOneSample ? plan.updateSize * plan.samplesPerRefill
                                                      : plan.getOnboardBytes());
    writer.adaptiveRefill = plan.condition == kRequestWholeFIFO;
    interruptWriter_.commit(0, status);

    stream_.updateTerminal(terminal_, plan.updateSize, bufferedFlavor_.get(), status);
    terminal_.setMaskingEnabled(0, status);
    return stream_.getPrimitiveID();
}

// ---- By DMA

u32 tAOStreamSubExpert::compileDMAPath(const tAOTransferPlan& plan, tStatus2& status) {
    using namespace nKvBufD100;
    keepOnly({&dmaWriter_}, status);
    const tAOTiming& timing = plan.timing;
    const nSylRLP100::tAOCapabilityRecord& output = plan.device.getOutput();
    const u32 transferUnit = output.transferGranularity * output.sampleSizeInBytes;

    tDMAConfigParamBlock configuration;
    configuration.setEnumerated(kDMAOutputRequest,
                                plan.condition == kRequestOneSample ? kDMAOneSampleAhead : kDMAKeepFIFOFilled,
                                status);
    configuration.set(kDMAAttribute3, kDMAAttribute3Value, status);
    configuration.set(kDMABytesPerTransfer, transferUnit, status);
    configuration.set(kDMABytesPerCount, plan.updateSize, status);

    dma_->setTransferGranule(timing.transferGranule, status);
    dma_->setTransferGranuleEnabled(timing.transferGranule != 0, status);
    dma_->setDeviceGUID(plan.device.guid, status);
    dma_->setDMAConfiguration(configuration, status);
    dma_->setSampleAggregateSizeInBytes(plan.updateSize, status);
    dma_->setIsRegenerationFromMainBufferAllowed(plan.attributes.allowsRegeneration(), status);
    // What plays from the board's memory is moved there once.
    dma_->setUseOnlyOnboardMemory(plan.isRepeatedByBoard(), status);
    dma_->setTotalSampleAggregatesToGenerate(
        plan.isOnlyOnboard ? plan.getBufferSize() : timing.samplesPerChannel, status);
    dma_->setIsContinuous(timing.isContinuous() && !plan.isOnlyOnboard, status);
    dma_->setSampleAggregatesPerSecond(timing.rate, status);
    dma_->setMainBufferSizeInSampleAggregates(plan.getBufferSize(), status);
    dma_->setTransferThreshold(0, status);
    dma_->setSampleAggregatesProduced(getUpdateCounter(plan).primitiveID, getUpdateCounter(plan).controlCode,
                                      status);
    dma_->setIsOverTransferAllowed(0, status);
    applyWaitMode(*dma_, plan.attributes.waitMode.getCoercedValue(),
                  plan.attributes.sleepTime.getCoercedValue(), status);
    dma_->setIsOnboardMemoryPreloaded(1, status);
    dma_->setOnboardMemorySizeInBytes(plan.getOnboardBytes(), status);
    dma_->setTransferGranularityInBytes(transferUnit, status);
    dma_->finishConfiguration(status);

    dmaWriter_.settings.isContinuous = timing.isContinuous();
    dmaWriter_.settings.useOnlyOnboardMemory = plan.isOnlyOnboard;
    dmaWriter_.commit(1, status);
    dma_->acceptChanges(status);
    return dma_->getStreamPrimitiveID(status);
}

// ---- Without a buffer

u32 tAOStreamSubExpert::compileImmediatePath(const tAOTransferPlan& plan, tAORefactorTimingExpert& timing,
                                             tStatus2& status) {
    const bool hasClock = plan.timing.timingType == kSampleClock;
    keepOnly({&immediateWriter_, hasClock ? &clockWait_ : nullptr}, status);
    if (hasClock) {
        clockWait_.settings.wfnscRecord = timing.fillWaitForNextSampleClockRecord(status);
        clockWait_.commit(1, status);
        clockWaitExpert_.initialize(clockWait_.getPrimitiveID(), plan.device.task, status);
    }

    nSylR100::tAOImmedWriterSettings& writer = immediateWriter_.settings;
    writer.stride = plan.device.getOutput().sampleSizeInBytes;
    writer.softwareUpdate = plan.timing.isSoftwareUpdate;
    writer.timingSupervisorID = plan.timing.isSoftwareUpdate ? timingID_ : 0;
    immediateWriter_.commit(1, status);

    immediateWriter_.updateTerminal(terminal_, plan.updateSize, immediateFlavor_.get(), status);
    terminal_.setMaskingEnabled(1, status);
    return immediateWriter_.getPrimitiveID();
}

void tAOStreamSubExpert::addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector,
                                      u32& provided, tStatus2& status) {
    if (status.code < 0)
        return;
    provided = 1;
    if (dmaWriter_.isCommitted())
        dma_->addTerminals(collector, provided, status);
    else
        collector.addItem(terminal_, status);
}

// ---- The life of a run. A writer is armed before its buffer moves, and started after it.

using tDMAControls = nKvExpert200::iControlProviderExpert;

// clang-format off
void tAOStreamSubExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaWriter_, kControlCommit}, stepsOf<&tDMAControls::addCommitControlOperations>(dma_.get()),
        {interruptWriter_, kControlCommit}, {stream_, kControlCommit}, {buffer_, kControlCommit},
    }, adder, status);
}

void tAOStreamSubExpert::addStartControlOperations(tControlAdder& adder, tStatus2& status) {
    addControlSteps({
        {dmaWriter_, kControlArm}, stepsOf<&tDMAControls::addStartControlOperations>(dma_.get()), {dmaWriter_, kControlStart},
        {interruptWriter_, kControlArm}, {stream_, kControlStart}, {buffer_, kControlStart}, {interruptWriter_, kControlStart},
    }, adder, status);
}

void tAOStreamSubExpert::addStopControlOperations(tControlAdder& adder, tStatus2& status) {
    addControlSteps({
        {immediateWriter_, kControlStop},
        {dmaWriter_, kControlStop}, stepsOf<&tDMAControls::addStopControlOperations>(dma_.get()), {dmaWriter_, kControlDisarm},
        {interruptWriter_, kControlStop}, {stream_, kControlStop}, {buffer_, kControlStop}, {interruptWriter_, kControlDisarm},
    }, adder, status);
}

void tAOStreamSubExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tDMAControls::addUncommitControlOperations>(dma_.get()), {dmaWriter_, kControlUncommit},
        {stream_, kControlUncommit}, {buffer_, kControlUncommit}, {interruptWriter_, kControlUncommit},
    }, adder, status);
}
// clang-format on

}  // namespace nSylX100
