/*
 * Turns a finished transfer plan into the settings of one of three writers: straight into the
 * DACs, out of a buffer by interrupts, or out of a buffer by DMA. The bindings and the links that
 * initialize sets are not set again later, so it must run before compile. Each compile picks one
 * path, has paths_ keep the blocks of that path, fills in their settings and returns the id of the
 * primitive to write to. The functions at the end add the control steps of a run and name the
 * blocks of both buffered paths without looking at the plan.
 */
#include "kvvarox/ao/tAOStreamSubExpert.h"

#include <algorithm>

#include "kvvaror/aoRefactor/timingSupervisors.h"
#include "kvvarox/waitModes.h"

namespace nSylX100 {

using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

void tAOStreamSubExpert::initialize(const tAOBoard& device, u32 dacPrimitiveID, u32 timingPrimitiveID,
                                    tStatus2& status) {
    // Kept as a member because getUpdateCounter and compileImmediatePath need the id later, at
    // each compile.
    timingID_ = timingPrimitiveID;
    const auto bind = [&](tSettingsManagerBase& manager, std::string_view supervisor) {
        manager.initialize(device.task, getBoardEnvironment(), supervisor, status);
    };
    // clang-format off
    bind(immediateWriter_, device.getOutput().classNames->immediateWriter);
    // These three supervisor classes are the same for every board, whereas the immediate writer's
    // class comes from the board's capability record.
    bind(clockWait_,       "nSylR100::tAOWaitForNextSampleClockSupervisor");
    bind(interruptWriter_, "nSylR100::tAOInterruptWriterSupervisor");
    bind(dmaWriter_,       "nSylR100::tAO_DMAWriterSupervisor");
    // clang-format on
    paths_.initialize(device.task, status);
    // The code below follows paths_.dma and asks the blocks for their ids, so it must not run
    // after a failed initialization.
    if (status.code < 0)
        return;

    // The blocks refer to each other in the same way in every compile.
    tryAllocate(&status.code, [&] {
        // Assigning these names may allocate memory, hence the wrapper, which is handed the status
        // code.
        immediateWriter_.settings.factoryClassName = "nSylR100::tAOImmedWriterFactory";
        interruptWriter_.settings.factoryClassName = "nSylR100::tAOInterruptWriterFactory";
        dmaWriter_.settings.factoryClassName = "nSylR100::tAO_DMAWriterFactory";
    });
    immediateWriter_.settings.dacSupervisorID = dacPrimitiveID;
    // The immediate writer is left out here: whether it needs the timing supervisor depends on the
    // plan, so compileImmediatePath sets that at each compile.
    clockWait_.settings.timingSupervisorID = interruptWriter_.settings.timingSupervisorID =
        dmaWriter_.settings.timingSupervisorID = timingID_;
    interruptWriter_.settings.outputBufferSupervisorID = paths_.buffer.getPrimitiveID();
    dmaWriter_.settings.dmaChannelSupervisorID = paths_.dma->getTapParameterA(status);
    dmaWriter_.settings.transferCoordinatorSupervisorID = paths_.dma->getTapParameterB(status);
    // A simulated device has no hardware that could send an event or a clock edge, so nothing may
    // wait for one.
    immediateWriter_.settings.noDoneEvents = clockWait_.settings.skipWait = device.isSimulated;
}

u32 tAOStreamSubExpert::compile(const tAOTransferPlan& plan, tAORefactorTimingExpert& timing,
                                tStatus2& status) {
    // An error raised while the plan was made ends here, so the paths below can count on a plan
    // whose parts agree.
    if (status.code < 0)
        return nKvRt100::kNoPrimitiveID;
    // The buffer is asked about before the mechanism. Without one the samples take the immediate
    // path.
    if (!plan.isBuffered())
        return compileImmediatePath(plan, timing, status);
    // Whatever is not by interrupts is taken to be DMA. A buffered plan with programmed I/O does
    // not belong here, as chooseMechanism raises an error for it.
    return plan.isByInterrupts() ? compileInterruptPath(plan, status) : compileDMAPath(plan, status);
}

// The control code by which a stream asks how far the output has come. There is none when the board plays
// from its own memory.
nKvRt100::tControlOperation tAOStreamSubExpert::getUpdateCounter(const tAOTransferPlan& plan) const {
    if (plan.isOnlyOnboard)
        return {nKvRt100::kNoPrimitiveID, 0};
    return {timingID_, nSylR100::tAOTimingSupervisor::kControlCountUpdates};
}

// ---- By interrupts

u32 tAOStreamSubExpert::compileInterruptPath(const tAOTransferPlan& plan, tStatus2& status) {
    constexpr u32 kMostBytesPerInterrupt = 100'000;
    // A task may have been compiled with another mechanism before, so the path is narrowed to this
    // writer before anything is filled in.
    paths_.keepOnly({&interruptWriter_}, status);
    // Samples that the board plays from its own memory are moved there as a whole. Otherwise no size need
    // exceed the task's samples.
    const auto fitToTask = [&](u32 bytes) {
        // For example, a finite task of 100 updates of 4 bytes has 400 bytes, so a request level
        // of 8192 bytes comes down to 400. The smaller value is found in 64 bits and is at most
        // `bytes`, so the cast loses nothing.
        return plan.isOnlyOnboard           ? plan.getBufferBytes()
               : plan.timing.isContinuous() ? bytes
                                            : static_cast<u32>(std::min<u64>(bytes, plan.getTotalBytes()));
    };

    nKvBufR100::tBufferOutputStreamUserModeSettings& stream = paths_.stream.settings;
    stream.setIsRegenerationFromMainBufferAllowed(plan.attributes.allowsRegeneration(), status);
    // The stream hears of onboard playing only when the board plays the buffer more than once. The
    // writer below gets isOnlyOnboard, which is also true for a single pass.
    stream.setUseOnlyOnboardMemory(plan.isRepeatedByBoard(), status);
    stream.setSampleAggregatesProducedPrimitiveID(getUpdateCounter(plan).primitiveID, status);
    stream.setSampleAggregatesProducedControlCode(getUpdateCounter(plan).controlCode, status);
    stream.setDeviceFIFOTransferRequestConditionInBytes(fitToTask(plan.getConditionBytes()), status);
    applyWaitMode(stream, plan.attributes.waitMode.getCoercedValue(),
                  plan.attributes.sleepTime.getCoercedValue(), status);

    const nSylRLP100::tAOCapabilityRecord& output = plan.device.getOutput();
    nSylR100::tAOInterruptWriterSettings& writer = interruptWriter_.settings;
    writer.totalBytes = plan.getTotalBytes();
    writer.refillBytes = plan.samplesPerRefill * output.sampleSizeInBytes;
    // The size of one hardware transfer: two samples of 2 bytes each make 4 bytes.
    writer.altRefillBytes = output.transferGranularity * output.sampleSizeInBytes;
    writer.maxBytesPerInterrupt = kMostBytesPerInterrupt;
    writer.isContinuous = plan.timing.isContinuous();
    writer.useOnlyOnboardMemory = plan.isOnlyOnboard;
    writer.prefillBytes =
        fitToTask(plan.condition == kRequestOneSample ? plan.updateSize * plan.samplesPerRefill
                                                      : plan.getOnboardBytes());
    // When the user names no condition, resolveRequestCondition chooses half a FIFO or one sample
    // for interrupts. This is therefore true only if the whole FIFO was asked for.
    writer.adaptiveRefill = plan.condition == kRequestWholeFIFO;
    // compileImmediatePath sets this to 1, so it has to be set back when a task changes from
    // single values to a buffer.
    paths_.terminal.setMaskingEnabled(0, status);
    return paths_.fileInterruptPath(plan.updateSize, plan.getBufferSize(), status);
}

// ---- By DMA

u32 tAOStreamSubExpert::compileDMAPath(const tAOTransferPlan& plan, tStatus2& status) {
    using namespace nKvBufD100;
    paths_.keepOnly({&dmaWriter_}, status);
    const tAOTiming& timing = plan.timing;
    const nSylRLP100::tAOCapabilityRecord& output = plan.device.getOutput();
    const u32 transferUnit = output.transferGranularity * output.sampleSizeInBytes;

    tDMAConfigParamBlock configuration;
    // The plan's own condition decides here, not getConditionInUse, which answers the whole FIFO
    // for every buffered DMA plan.
    configuration.setEnumerated(kDMAOutputRequest,
                                plan.condition == kRequestOneSample ? kDMAOneSampleAhead : kDMAKeepFIFOFilled,
                                status);
    configuration.set(kDMAAttribute3, kDMAAttribute3Value, status);
    configuration.set(kDMABytesPerTransfer, transferUnit, status);
    configuration.set(kDMABytesPerCount, plan.updateSize, status);

    paths_.describeDMA(plan.device.guid, plan.updateSize, timing.rate, timing.transferGranule, status);
    paths_.dma->setDMAConfiguration(configuration, status);
    paths_.dma->setIsRegenerationFromMainBufferAllowed(plan.attributes.allowsRegeneration(), status);
    // What plays from the board's memory is moved there once.
    paths_.dma->setUseOnlyOnboardMemory(plan.isRepeatedByBoard(), status);
    // Counted in updates, not in bytes or single samples. With onboard playing the DMA moves the
    // buffer's content and no more, however long the task runs.
    paths_.dma->setTotalSampleAggregatesToGenerate(
        plan.isOnlyOnboard ? plan.getBufferSize() : timing.samplesPerChannel, status);
    // A continuous task that plays from the board's memory is finite for the DMA, since its
    // transfer ends with the one pass. The writer's own settings below still say continuous.
    paths_.dma->setIsContinuous(timing.isContinuous() && !plan.isOnlyOnboard, status);
    paths_.dma->setMainBufferSizeInSampleAggregates(plan.getBufferSize(), status);
    paths_.dma->setTransferThreshold(0, status);
    paths_.dma->setSampleAggregatesProduced(getUpdateCounter(plan).primitiveID,
                                            getUpdateCounter(plan).controlCode, status);
    paths_.dma->setIsOverTransferAllowed(0, status);
    applyWaitMode(*paths_.dma, plan.attributes.waitMode.getCoercedValue(),
                  plan.attributes.sleepTime.getCoercedValue(), status);
    paths_.dma->setIsOnboardMemoryPreloaded(1, status);
    paths_.dma->setOnboardMemorySizeInBytes(plan.getOnboardBytes(), status);
    paths_.dma->setTransferGranularityInBytes(transferUnit, status);
    // Comes after the last setter. The writer, which refers to the DMA channel by id, is committed
    // next, and the changes are accepted after that.
    paths_.dma->finishConfiguration(status);

    dmaWriter_.settings.isContinuous = timing.isContinuous();
    dmaWriter_.settings.useOnlyOnboardMemory = plan.isOnlyOnboard;
    dmaWriter_.commit(kLinksChanged, status);
    paths_.dma->acceptChanges(status);
    return paths_.dma->getStreamPrimitiveID(status);
}

// ---- Without a buffer

u32 tAOStreamSubExpert::compileImmediatePath(const tAOTransferPlan& plan, tAORefactorTimingExpert& timing,
                                             tStatus2& status) {
    const bool hasClock = plan.timing.timingType == kSampleClock;
    // Without a sample clock the wait block is not among those kept. getClockWaitExpert relies on
    // this when it tests isCommitted.
    paths_.keepOnly({&immediateWriter_, hasClock ? &clockWait_ : nullptr}, status);
    if (hasClock) {
        // The record has to be in the settings before the commit, and the expert is given the
        // block's id after it.
        clockWait_.settings.wfnscRecord = timing.fillWaitForNextSampleClockRecord(status);
        clockWait_.commit(kLinksChanged, status);
        clockWaitExpert_.initialize(clockWait_.getPrimitiveID(), plan.device.task, status);
    }

    nSylR100::tAOImmedWriterSettings& writer = immediateWriter_.settings;
    writer.stride = plan.device.getOutput().sampleSizeInBytes;
    writer.softwareUpdate = plan.timing.isSoftwareUpdate;
    // With a sample clock the writer has no update to trigger, so it gets 0 in place of the timing
    // supervisor.
    writer.timingSupervisorID = plan.timing.isSoftwareUpdate ? timingID_ : 0;
    paths_.terminal.setMaskingEnabled(1, status);
    return paths_.fileImmediatePath(immediateWriter_, kLinksChanged, plan.updateSize, status);
}

// ---- The life of a run. A writer is armed before its buffer moves, and started after it.

using tDMAControls = nKvExpert200::iControlProviderExpert;

// clang-format off
void tAOStreamSubExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    // The writer is committed before its buffer, in both buffered paths. The immediate writer has
    // no step here, nor at start or uncommit.
    addControlSteps({
        {dmaWriter_, kControlCommit}, stepsOf<&tDMAControls::addCommitControlOperations>(paths_.dma.get()),
        {interruptWriter_, kControlCommit}, {paths_.stream, kControlCommit}, {paths_.buffer, kControlCommit},
    }, adder, status);
}

void tAOStreamSubExpert::addStartControlOperations(tControlAdder& adder, tStatus2& status) {
    // In each path the buffer's start stands between the arming and the start of its writer. By
    // the time the writer runs, it is armed and its buffer is moving.
    addControlSteps({
        {dmaWriter_, kControlArm}, stepsOf<&tDMAControls::addStartControlOperations>(paths_.dma.get()), {dmaWriter_, kControlStart},
        {interruptWriter_, kControlArm}, {paths_.stream, kControlStart}, {paths_.buffer, kControlStart}, {interruptWriter_, kControlStart},
    }, adder, status);
}

void tAOStreamSubExpert::addStopControlOperations(tControlAdder& adder, tStatus2& status) {
    // The writer stops before its buffer, so that it no longer asks for samples from a buffer at
    // rest. It is disarmed after the buffer has stopped.
    addControlSteps({
        {immediateWriter_, kControlStop},
        {dmaWriter_, kControlStop}, stepsOf<&tDMAControls::addStopControlOperations>(paths_.dma.get()), {dmaWriter_, kControlDisarm},
        {interruptWriter_, kControlStop}, {paths_.stream, kControlStop}, {paths_.buffer, kControlStop}, {interruptWriter_, kControlDisarm},
    }, adder, status);
}

void tAOStreamSubExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    // The reverse of the commit order: the buffers go first and the writers that were committed
    // before them go last.
    addControlSteps({
        stepsOf<&tDMAControls::addUncommitControlOperations>(paths_.dma.get()), {dmaWriter_, kControlUncommit},
        {paths_.stream, kControlUncommit}, {paths_.buffer, kControlUncommit}, {interruptWriter_, kControlUncommit},
    }, adder, status);
}
// clang-format on

}  // namespace nSylX100
