/*
 * Turns a plan into the settings blocks of an output task, runs the task and compares what the
 * simulated board puts out with a known ramp. The constructor fills the blocks for all ways, and
 * apply() files those that the plan's way needs. The operation lists are common to all ways too,
 * and run() drops entries that accepts() refuses. writeRamp() and checkRamp() both rely on
 * getCode(), so the expected codes follow from position alone. prepare() and then expectWholeRun()
 * make up a complete finite test.
 */
#include "support/handMade/tAOTask.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kvtaskp/streams.h"
#include "kvvaror/aoRefactor/timingSupervisors.h"

namespace nSylR100 {

using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

// The plan is const and read once here. To vary a task afterwards, change its blocks and call
// apply() again.
tAOTask::tAOTask(const nKvBroker100::tGUID& device, const tPlan& plan) : plan(plan) {
    tStatus2 status;
    runtime = nKvRt110::tRuntimeFactory::createRuntime("", status);
    // kAllAtOnce and kSinglePoint end in the last case, where the samples wait in the DACs for an
    // update.
    const nSylP100::tDACUpdateMode updateMode = plan.way == kOnDemand ? nSylP100::kDACUpdateAtOnce
                                                : isBuffered()        ? nSylP100::kDACUpdateFromFIFO
                                                                      : nSylP100::kDACUpdateByClock;
    for (const u32 number : plan.channels)
        dacs.channels.push_back({{.channel = number, .updateMode = updateMode}, {device, "AODAC", number}});
    immediateWriter.stride = 2;
    immediateWriter.softwareUpdate = plan.way == kAllAtOnce;
    immediateWriter.dacSupervisorID = kDACs;
    // Only kAllAtOnce ties the writer to the timing. kSinglePoint files a timing supervisor too,
    // but its writer gets 0.
    immediateWriter.timingSupervisorID = plan.way == kAllAtOnce ? u32{kTiming} : 0;
    immediateWriter.factoryClassName = "nSylR100::tAOImmedWriterFactory";
    clockWait.timingSupervisorID = kTiming;
    // This order is needed: describeTransfer() reads the halfWindow that describeTiming() sets.
    describeTiming(device);
    describeTransfer(device);
}

void tAOTask::describeTiming(const nKvBroker100::tGUID& device) {
    timing.identifier = {device, "AOTiming", 0};
    nSylP100::tAOTimingRecord& record = timing.timingRecord;
    // In ticks of 20 MHz: the default of 200 makes 10 microseconds, or 100,000 updates a second.
    record.updateInterval = plan.interval;
    // A finite run is one buffer: 1000 updates give 1000, 0 and 1, and it ends with that buffer.
    // An endless one puts endlessCount in all three and runs on; a small endlessCount reaches the
    // change of buffers sooner.
    record.firstBufferUpdates = plan.updates != 0 ? plan.updates : plan.endlessCount;
    record.laterBufferUpdates = plan.updates != 0 ? 0 : plan.endlessCount;
    record.buffers = plan.updates != 0 ? 1 : plan.endlessCount;
    record.stopMode = plan.updates == 0 ? nSylP100::kAORunsOn : nSylP100::kAOEndsWithLastBuffer;
    record.takesSamplesFromFIFO = record.stopOption3 = isBuffered();
    // The plan's condition is meant for interrupts, so DMA does not look at it.
    record.requestCondition = plan.way == kByDMA ? nSylP100::kAORequestUnlessFull : plan.condition;
    record.regeneratesFromFIFO = plan.isOnboardOnly;
    if (isBuffered())
        record.channels = plan.channels;
    if (plan.hasRing) {
        record.hasOwnMemoryWindow = 1;
        // In bytes, at two a sample. Half of it is therefore fifoSize bytes, which the next line
        // caps at 4096: 2048 samples give 4096 and 2048, while 8191 give 16382 and 4096.
        record.memoryWindow = 2 * plan.fifoSize;
        record.halfWindow = std::min(plan.fifoSize, 4096u);
        // u64 comes first so that the product cannot wrap at 32 bits. From onboard memory the size
        // of the buffer counts, not the length of the run; otherwise an endless run gives 0.
        record.totalBytes =
            u64{plan.isOnboardOnly ? plan.bufferSize : plan.updates} * 2 * plan.channels.size();
    }
}

// Fills the blocks of DMA and interrupts alike, whatever the way.
void tAOTask::describeTransfer(const nKvBroker100::tGUID& device) {
    tStatus2 status;
    const u32 count = static_cast<u32>(plan.channels.size());
    // onboard is how many whole updates the FIFO holds: 8191 samples and 2 channels give 4095. The
    // plan needs at least one channel, or this divides by zero.
    const u32 bytes = 2 * count, onboard = plan.fifoSize / count;
    // An endless plan has to name its bufferSize, as its updates are 0.
    const u32 size = plan.bufferSize != 0 ? plan.bufferSize : plan.updates;
    stream.setKernelPrimitiveID(kBuffer, status);
    stream.setMainBufferSizeInSampleAggregates(size, status);
    stream.setSampleAggregateSizeInBytes(bytes, status);
    stream.setIsRegenerationFromMainBufferAllowed(plan.isRegenerating, status);
    // The stream learns how far the output has come by sending the timing supervisor the same code
    // that countUpdates() uses.
    stream.setSampleAggregatesProducedPrimitiveID(kTiming, status);
    stream.setSampleAggregatesProducedControlCode(iAOTimingSupervisor::kControlCountUpdates, status);

    nKvBufD100::tDMAConfigParamBlock configuration;
    configuration.set(nKvBufD100::kDMABytesPerTransfer, 2 * plan.granularity, status);
    configuration.set(nKvBufD100::kDMABytesPerCount, bytes, status);
    channel.setDeviceGUID(device, status);
    channel.setDMAConfiguration(configuration, status);
    coordinator.setKernelModeStreamPrimitiveID(kBuffer, status);
    coordinator.setDMATapPrimitiveID(kChannel, status);
    coordinator.setSampleAggregateSizeInBytes(bytes, status);
    // From onboard memory the buffer crosses once, however long the run is.
    coordinator.setTotalSampleAggregatesToTransfer(plan.isOnboardOnly ? size : plan.updates, status);

    dmaWriter.isContinuous = interruptWriter.isContinuous = plan.updates == 0;
    dmaWriter.useOnlyOnboardMemory = interruptWriter.useOnlyOnboardMemory = plan.isOnboardOnly;
    dmaWriter.timingSupervisorID = interruptWriter.timingSupervisorID = kTiming;
    dmaWriter.dmaChannelSupervisorID = kChannel;
    dmaWriter.transferCoordinatorSupervisorID = kCoordinator;
    dmaWriter.factoryClassName = "nSylR100::tAO_DMAWriterFactory";

    interruptWriter.totalBytes = u64{plan.updates} * bytes;
    // One update for condition 0, otherwise half the FIFO: with 2 channels and 8191 samples, 4 *
    // 2047 = 8188 bytes.
    interruptWriter.refillBytes = bytes * (plan.condition == 0 ? 1 : onboard / 2);
    // With a ring, the refill must match the half window of the timing record, so this replaces
    // the value above.
    if (plan.hasRing && plan.condition != 0)
        interruptWriter.refillBytes = timing.timingRecord.halfWindow;
    interruptWriter.altRefillBytes = 2 * plan.granularity;
    interruptWriter.maxBytesPerInterrupt = 100'000;
    // Onboard memory takes the whole buffer before the start. Otherwise the FIFO is filled, 4 *
    // 4095 = 16380 bytes in the example above, except for condition 0, which gets as many updates
    // as there are channels.
    interruptWriter.prefillBytes = bytes * (plan.isOnboardOnly    ? size
                                            : plan.condition == 0 ? count
                                                                  : onboard);
    interruptWriter.adaptiveRefill = plan.condition == 2;
    interruptWriter.outputBufferSupervisorID = kBuffer;
    interruptWriter.factoryClassName = "nSylR100::tAOInterruptWriterFactory";
}

i32 tAOTask::apply() {
    tStatus2 status;
    const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    // Unwanted blocks get their id as well but stay off the list.
    const auto add = [&](bool isWanted, tID id, nKvRt100::iPrimitiveSettings& block,
                         std::string_view className) {
        block.setRuntimePrimitiveID(id, status);
        if (isWanted)
            list->addPrimitive(block, className, {}, status);
    };
    add(true, kDACs, dacs, "nSylR100::tAO_DACSupervisor");
    add(plan.way != kOnDemand, kTiming, timing, "nSylR100::tAOTimingSupervisor");
    // Three blocks compete for kWriter. The conditions exclude one another, so one writer is filed
    // whatever the way, and the operation lists need not know which.
    add(!isBuffered(), kWriter, immediateWriter, "nSylR100::tAOImmedWriterSupervisor");
    add(plan.way == kSinglePoint, kClockWait, clockWait, "nSylR100::tAOWaitForNextSampleClockSupervisor");
    add(isBuffered(), kStream, stream, stream.getSupervisorClassName());
    add(isBuffered(), kBuffer, buffer, buffer.getSupervisorClassName());
    add(plan.way == kByInterrupt, kWriter, interruptWriter, "nSylR100::tAOInterruptWriterSupervisor");
    add(plan.way == kByDMA, kChannel, channel, channel.getSupervisorClassName());
    add(plan.way == kByDMA, kCoordinator, coordinator, coordinator.getSupervisorClassName());
    add(plan.way == kByDMA, kWriter, dmaWriter, "nSylR100::tAO_DMAWriterSupervisor");
    runtime->applyChangeList(*list, status);
    return status.code;
}

i32 tAOTask::bringUp() {
    tStatus2 status;
    // Unlike a plain return on error, this hands apply()'s code on to reserve and link in the
    // status they get.
    status.code = apply();
    runtime->reserve(status);
    runtime->link(status);
    return status.code;
}

// ---- What the experts list, in their order

i32 tAOTask::commit() {
    // What the others refer to comes first: the DACs and the timing before the writer, and the
    // stream last.
    return run({{kDACs, kControlCommit},
                {kClockWait, kControlCommit},
                {kTiming, kControlCommit},
                {kWriter, kControlCommit},
                {kChannel, kControlCommit},
                {kCoordinator, kControlCommit},
                {kStream, kControlCommit}});
}

i32 tAOTask::start() {
    // The clock starts last, after the stream, the transfer and the writer, so that samples are
    // under way before the first update is due.
    return run({{kTiming, kControlArm},
                {kClockWait, kControlArm},
                {kWriter, kControlArm},
                {kStream, kControlStart},
                {kCoordinator, kControlStart},
                {kChannel, kControlStart},
                {kWriter, kControlStart},
                {kTiming, kControlStart}});
}

i32 tAOTask::stop() {
    // The clock stops first, so no update falls due while the supply is taken down. Disarming
    // waits until the transfer has stopped.
    return run({{kTiming, kControlStop},
                {kWriter, kControlStop},
                {kChannel, kControlStop},
                {kCoordinator, kControlStop},
                {kStream, kControlStop},
                {kWriter, kControlDisarm},
                {kTiming, kControlDisarm}});
}

i32 tAOTask::uncommit() {
    // The exact reverse of commit().
    return run({{kStream, kControlUncommit},
                {kCoordinator, kControlUncommit},
                {kChannel, kControlUncommit},
                {kWriter, kControlUncommit},
                {kTiming, kControlUncommit},
                {kClockWait, kControlUncommit},
                {kDACs, kControlUncommit}});
}

bool tAOTask::accepts(const nKvRt100::tControlOperation& operation) const {
    const u32 code = operation.controlCode;
    switch (operation.primitiveID) {
        case kTiming:
            // With kAllAtOnce the updates come from software, so the timing is committed and
            // uncommitted but not armed, started or stopped.
            return plan.way == kAllAtOnce ? code == kControlCommit || code == kControlUncommit
                                          : plan.way != kOnDemand;
        // Of the operations in the lists, an immediate writer gets only the stop.
        case kWriter: return isBuffered() || code == kControlStop;
        case kClockWait: return plan.way == kSinglePoint;
        case kStream: return isBuffered();
        case kChannel:
        case kCoordinator: return plan.way == kByDMA;
        default: return true;
    }
}

i32 tAOTask::run(std::initializer_list<nKvRt100::tControlOperation> operations) {
    tStatus2 status;
    for (const nKvRt100::tControlOperation& operation : operations)
        if (accepts(operation))
            runtime->control(operation, nullptr, nullptr, status);
    // An error does not end the loop; the remaining operations are still sent, with the same
    // status.
    return status.code;
}

i32 tAOTask::control(u32 id, u32 code, nKvRt100::iControlParameterBlock* in,
                     nKvRt100::iControlParameterBlock* out) {
    tStatus2 status;
    runtime->control({id, code}, in, out, status);
    return status.code;
}

// i64 holds both kinds of answer apart: an error of -5 stays negative, while a value of 0xFFFFFFFB
// comes back as 4294967291.
i64 tAOTask::ask(u32 id, u32 code, u32 value) {
    tStatus2 status;
    nKvRt100::tFixedSizeControlParameterBlock in(4, status), out(4, status);
    in.writeU32(value, nullptr);
    const i32 result = control(id, code, &in, &out);
    return result != 0 ? i64{result} : out.readU32(nullptr);
}

u64 tAOTask::countUpdates() {
    tStatus2 status;
    // The answer takes 12 bytes, of which the count is the first 8. On an error the result is the
    // largest u64.
    nKvRt100::tFixedSizeControlParameterBlock out(12, status);
    return control(kTiming, iAOTimingSupervisor::kControlCountUpdates, nullptr, &out) == 0
               ? out.readU64(nullptr)
               : ~u64{0};
}

nSylP100::iAOTiming& tAOTask::getTiming() {
    tStatus2 status;
    // The supervisor is dereferenced at once, so the plan must have a timing, which kOnDemand does
    // not.
    return *nKvBroker100::castTo<iAOTimingSupervisor>(runtime->getPrimitiveSupervisor(kTiming, status))
                ->getTiming(status);
}

// ---- Samples

i32 tAOTask::write(const std::vector<i16>& codes, u32 timeout) {
    tStatus2 status;
    const tID id = isBuffered() ? kStream : kWriter;
    auto* const supervisor = nKvBroker100::castTo<nKvStream100::iOutputStreamPrimitiveSupervisor>(
        runtime->beginStreamUse(id, status));
    if (supervisor == nullptr)
        return status.code;
    // Codes lie update by update, one for each channel in the plan's order; a remainder is
    // dropped, so 5 codes for 2 channels are 2 updates. written grows by what was accepted, which
    // lets the next writeRamp() go on correctly after a partial write.
    written += supervisor->getOutputStream(status)->write(
        static_cast<u32>(codes.size() / plan.channels.size()), timeout, codes.data(), 0, status);
    runtime->endStreamUse(id, status);
    return status.code;
}

i32 tAOTask::writeRamp(u32 updates, u32 timeout) {
    std::vector<i16> codes;
    // For channels 0 and 1 the row begins 0, 10000, 1, 10001. Codes wrap as i16, so update 40000
    // of channel 0 is -25536.
    for (u64 update = written; update < written + updates; ++update)
        for (const u32 number : plan.channels)
            codes.push_back(getCode(update, number));
    return write(codes, timeout);
}

i64 tAOTask::checkRamp(const std::vector<nSimulation::tUpdate>& updates, u32 period,
                       bool isEvenlySpaced) const {
    // Within an update the board's record is expected in ascending channels, whatever order the
    // plan names them in.
    std::vector<u32> ascending = plan.channels;
    std::ranges::sort(ascending);
    for (std::size_t i = 0; i < updates.size(); ++i) {
        const u64 update = i / ascending.size();
        const u32 number = ascending[i % ascending.size()];
        const i32 unused = 1 << (16 - plan.resolution);
        // Keeps the low bits that the DAC has, with their sign. At 12 bits unused is 16: code 3000
        // becomes 48000, as i16 -17536, and divided by 16 gives -1096.
        const i32 code = static_cast<i16>(getCode(update % period, number) * unused) / unused;
        // A tick of 20 MHz is 50 nanoseconds, so an interval of 200 puts updates 10,000 apart,
        // counted from the first. The channels of one update must share one time.
        if (updates[i].channel != number || updates[i].code != code ||
            (isEvenlySpaced && updates[i].time != updates[0].time + update * plan.interval * 50))
            return -1;
    }
    return static_cast<i64>(updates.size() / ascending.size());
}

std::vector<i32> tAOTask::takeDoneEvents(u32 timeout) {
    tStatus2 status;
    std::vector<i32> codes;
    nKvRt110::tSoftwareEvent event;
    // The full timeout holds until the first done event; after it, a wait of 1 picks up further
    // ones. Events of other kinds are dropped. No done event gives an empty vector.
    while (runtime->getSoftwareActionStream().waitForEvent(event, codes.empty() ? timeout : 1, status) != 0)
        if (event.kind == nKvRt110::kActionDone)
            codes.push_back(event.status.code);
    return codes;
}

void prepare(tAOTask& task, u32 updates) {
    EXPECT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.commit(), 0);
    // Written before the start, so that the run begins with samples at hand.
    EXPECT_EQ(task.writeRamp(updates), 0);
}

// Needs a finite plan and a task that prepare() has brought this far, since the results are
// compared with plan.updates.
void expectWholeRun(nSimulation::tBoard& board, tAOTask& task, u32 period) {
    EXPECT_EQ(task.start(), 0);
    EXPECT_EQ(task.takeDoneEvents(), std::vector<i32>{0});
    EXPECT_EQ(task.stop(), 0);
    EXPECT_EQ(task.countUpdates(), task.plan.updates);
    EXPECT_EQ(task.checkRamp(board.takeUpdates(), period), task.plan.updates);
    // A second done event, for instance one caused by stop(), would show up here.
    EXPECT_EQ(task.takeDoneEvents(1), std::vector<i32>{});
}

}  // namespace nSylR100
