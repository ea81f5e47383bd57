/*
 * Builds digital tasks directly from settings blocks and drives them through a runtime with
 * control codes. The base class files blocks under IDs, reserves and links them, sends codes and
 * moves samples through streams. The derived tasks choose the blocks for static lines, correlated
 * sampling or change detection, and link them by naming each other's IDs. A correlated task is
 * taken through commit, start, stop and uncommit, with an order of codes that depends on its
 * direction and on the way its data travels.
 */
#include "support/handMade/digitalTasks.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kvbufp/dma.h"
#include "kvbufp/streamSettings.h"
#include "kvroute2p/tRouteSupervisor.h"
#include "kvvaror/dio/tChangeDetectionSup.h"
#include "kvvaror/settings/cdioSettings.h"
#include "kvvaror/settings/tarselSettings.h"

namespace nTest {

using nKvBroker100::castTo;
using nKvDiag100::tStatus2;
using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

// A failure to create the runtime is only kept in lastFailure, so it must be looked at before
// bringUp() clears it.
tDigitalTask::tDigitalTask(const nKvBroker100::tGUID& device) : device(device) {
    runtime = nKvRt110::tRuntimeFactory::createRuntime("", lastFailure);
}

// The ID decides between adding and updating: the first block under an ID creates its supervisor,
// and later ones only bring new settings. The class name therefore counts only the first time. The
// list is applied at once, so each call is a complete change of its own.
i32 tDigitalTask::file(tID id, nKvRt100::tPrimitiveSettings& block, std::string_view className) {
    tStatus2 status;
    const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    block.setRuntimePrimitiveID(id, status);
    if (runtime->getPrimitiveSupervisor(id, status) == nullptr)
        list->addPrimitive(block, className, {}, status);
    else
        list->updatePrimitive(block, {}, 0, status);
    runtime->applyChangeList(*list, status);
    return status.code;
}

i32 tDigitalTask::bringUp() {
    // Without this, a failure of an earlier attempt would still be in the status and could be
    // answered again.
    lastFailure.clear();
    runtime->reserve(lastFailure);
    runtime->link(lastFailure);
    return lastFailure.code;
}

i32 tDigitalTask::unreserve() {
    tStatus2 status;
    runtime->unreserve(status);
    return status.code;
}

i32 tDigitalTask::cancel() {
    tStatus2 status;
    runtime->requestCancel(status);
    runtime->commitCancel(status);
    return status.code;
}

i32 tDigitalTask::control(tID id, u32 code) {
    tStatus2 status;
    runtime->control({id, code}, nullptr, nullptr, status);
    return status.code;
}

i32 tDigitalTask::control(tID id, u32 code, u32 word, u32 size) {
    tStatus2 status;
    nKvRt100::tFixedSizeControlParameterBlock in(size, status);
    in.writeU32(word, nullptr);
    runtime->control({id, code}, &in, nullptr, status);
    return status.code;
}

// The word is widened without its sign, so it can't be mistaken for an error: 0xFFFFFFFF comes
// back as 4294967295, while a code of -1 stays -1. A warning is dropped in favour of the word.
i64 tDigitalTask::ask(tID id, u32 code) {
    tStatus2 status;
    nKvRt100::tFixedSizeControlParameterBlock out(sizeof(u32), status);
    runtime->control({id, code}, nullptr, &out, status);
    return status.code < 0 ? i64{status.code} : out.readU32(nullptr);
}

tDigitalTask::tReading tDigitalTask::readFrom(tID id, u32 samples, u32 width, u32 timeout, const u8* mask) {
    tStatus2 status;
    // The extra byte keeps data() a real pointer when no samples are asked for.
    tBytes bytes(samples * width + 1);
    u32 done = 0;
    if (auto* const supervisor =
            castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(runtime->beginStreamUse(id, status))) {
        done =
            supervisor->getInputStream(status)->read(samples, timeout, bytes.data(), mask, nullptr, status);
        runtime->endStreamUse(id, status);
    }
    // Cut to what has arrived: if 10 samples of 2 bytes were asked for and 4 came, 8 of the 21
    // bytes stay. Without a stream nothing stays, and the code tells why.
    bytes.resize(done * width);
    return {bytes, status.code};
}

// The number of samples is rounded down, so the bytes of an incomplete last sample are not sent:
// 10 bytes at a width of 4 make 2 samples. The answer holds how many of them the stream took.
tDigitalTask::tWriting tDigitalTask::writeTo(tID id, std::span<const u8> bytes, u32 width, u32 timeout) {
    tStatus2 status;
    u32 done = 0;
    if (auto* const supervisor =
            castTo<nKvStream100::iOutputStreamPrimitiveSupervisor>(runtime->beginStreamUse(id, status))) {
        done = supervisor->getOutputStream(status)->write(static_cast<u32>(bytes.size()) / width, timeout,
                                                          bytes.data(), 0, status);
        runtime->endStreamUse(id, status);
    }
    return {done, status.code};
}

// The timeout applies to each wait and not to the whole call, so it begins anew with each event.
// Once the run is done, the wait shrinks to 15 ms at most, enough to collect events that come just
// behind. A shorter timeout of the caller is kept.
tDigitalTask::tEvents tDigitalTask::takeEvents(u32 timeout) {
    constexpr u32 kForStragglers = 15;
    tEvents events;
    tStatus2 status;
    nKvRt110::tSoftwareEvent event;
    while (runtime->getSoftwareActionStream().waitForEvent(event, timeout, status) != 0) {
        // The status of a done event is left out, so comparisons with expected events don't depend
        // on it.
        events.emplace_back(event.kind, event.kind == nKvRt110::kActionDone ? 0 : event.status.code);
        if (event.kind == nKvRt110::kActionDone)
            timeout = std::min(timeout, kForStragglers);
    }
    return events;
}

nKvDigR110::tImmedDigSettings tDigitalTask::describeLines(u32 port, u32 mask, nKvDigP100::tLineMode mode,
                                                          std::string_view resource) const {
    // Both output modes select their lines and mark them for the initial write. For inputs these
    // two masks are 0, and only the line mask names the lines.
    const bool isOutput =
        mode == nKvDigP100::kLineModeOutput || mode == nKvDigP100::kLineModeCorrelatedOutput;
    tStatus2 status;
    nKvDigR110::tImmedDigSettings lines;
    lines.setPrimitiveIdentifier({device, resource, port}, status);
    lines.setLineMask(mask, status);
    lines.setLineMode(mode, status);
    lines.setSelectedLineMask(isOutput ? mask : 0, status);
    lines.setInitialWriteMask(isOutput ? mask : 0, status);
    return lines;
}

// ---- Static lines

tStaticTask::tStaticTask(const nKvBroker100::tGUID& device, std::string_view supervisor, u32 port, u32 mask,
                         nKvDigP100::tLineMode mode)
    : tDigitalTask(device), lines(describeLines(port, mask, mode)), supervisor_(supervisor) {}

// Files the lines first, then a reader and a writer that refer to them, then the input stream that
// refers to the reader. Reads thus pass through kInput and kReader, while writes go straight to
// kOutput. A failed filing fails the test but doesn't end the function; the answer is that of
// bringUp() or of the commit of the lines.
i32 tStaticTask::commit() {
    tStatus2 status;
    nKvDigR100::tImmedDigStreamSettings ports;
    ports.setPorts({{lines.getLineMask(), kLines, sizeof(u32)}}, status);
    nKvDigR100::tDigStreamSettings input;
    input.setReaderPrimitiveID(kReader, status);
    input.setRawDataWidth(sizeof(u32), status);
    EXPECT_EQ(deploy(), 0);
    // One block serves both supervisors, because file() puts the ID into it before each filing.
    EXPECT_EQ(file(kReader, ports, nKvDigR100::kImmedDigReaderSupName), 0);
    EXPECT_EQ(file(kOutput, ports, nKvDigR100::kImmedDigWriterSupName), 0);
    EXPECT_EQ(file(kInput, input, nKvDigR100::kDigInputStreamSupName), 0);
    const i32 code = bringUp();
    return code != 0 ? code : control(kLines, kControlCommit);
}

i32 tStaticTask::write(u32 value) {
    // The lowest byte goes first: 0x01020304 is sent as 04 03 02 01, the order in which read()
    // puts the value together again.
    return writeTo(kOutput, tBytes{u8(value), u8(value >> 8), u8(value >> 16), u8(value >> 24)}, sizeof value,
                   0)
        .code;
}

i64 tStaticTask::read() {
    const auto [bytes, code] = readFrom(kInput, 1, sizeof(u32), 0);
    return code != 0 ? i64{code} : i64{bytes[0] | bytes[1] << 8 | bytes[2] << 16} | i64{bytes[3]} << 24;
}

// ---- Correlated lines

template <class Block>
i32 tCorrelatedTask::fileOwn(tID id, Block& block, std::string_view name) {
    // The resource is also the middle of the class name: "FIFO" of an output gives "CDOFIFO" and
    // "nSylR100::tBaseCDOFIFOSupervisor". A new kind of block must fit this pattern to be filed
    // here.
    const std::string resource = (plan.isOutput ? "CDO" : "CDI") + std::string(name);
    block.primitiveId = {device, resource, 0};
    return file(id, block, "nSylR100::tBase" + resource + "Supervisor");
}

i32 tCorrelatedTask::deploy() {
    tStatus2 status;
    // The defaults take different halves of the port, so an output and an input task can run side
    // by side with their lines wired together.
    const u32 mask = plan.lines != 0 ? plan.lines : plan.isOutput ? 0x0F : 0xF0;
    auto lines = describeLines(
        0, mask,
        plan.isOutput ? nKvDigP100::kLineModeCorrelatedOutput : nKvDigP100::kLineModeCorrelatedInput);
    lines.setOverrideMask(mask, status);
    lines.setOverrideValues(plan.firstLevels, status);
    nKvRoute210::tRouteSettings route;
    route.device = device;
    route.routes = {{plan.clock, plan.isOutput ? "do/SampleClock" : "di/SampleClock"}};
    // Taken by value, so that a temporary can be passed and still be changed. On demand, the
    // transfer condition keeps its default. DMA and interrupts at half share the half-full
    // condition; interrupts at each sample wait for a FIFO that is not full on output or not empty
    // on input.
    const auto fileFIFO = [&](auto fifo) {
        if (plan.way != kOnDemand)
            fifo.transferCondition = plan.way != kByInterruptAtEach ? nSylP100::tCDIOTransferCondition::kHalf
                                     : plan.isOutput ? nSylP100::tCDIOTransferCondition::kOutputNotFull
                                                     : nSylP100::tCDIOTransferCondition::kInputNotEmpty;
        fifo.fifoModeWord = plan.way != kOnDemand || !plan.isOutput;
        return fileOwn(kFIFO, fifo, "FIFO");
    };
    // A braced list is evaluated from left to right, so this is also the order of filing. A
    // failure doesn't keep the later entries from being filed. The lowest code is answered, so an
    // error wins over the zeros of what was left out or went well.
    const i32 codes[] = {
        file(kLines, lines, "nSylR100::tCDIOImmedDigSupervisor"),
        file(kRoute, route, nKvRoute210::tRouteSupervisor::kClassName),
        plan.way != kOnDemand ? fileBuffer() : 0,
        plan.way == kByDMA ? fileDMA() : 0,
        plan.isOutput ? fileFIFO(nSylR100::tCDOFIFOSettings()) : fileFIFO(nSylR100::tCDIFIFOSettings()),
        fileTap()};
    return *std::ranges::min_element(codes);
}

i32 tCorrelatedTask::fileBuffer() {
    tStatus2 status;
    // The stream that the application uses and the buffer behind it are separate blocks. The
    // stream finds its buffer through kBuffer, so both must be filed under these IDs.
    const auto fileBoth = [&](auto& stream, auto buffer) {
        stream.setKernelPrimitiveID(kBuffer, status);
        stream.setMainBufferSizeInSampleAggregates(plan.bufferSize, status);
        return std::min(file(kStream, stream, stream.getSupervisorClassName()),
                        file(kBuffer, buffer, buffer.getSupervisorClassName()));
    };
    if (plan.isOutput) {
        nKvBufR100::tBufferOutputStreamUserModeSettings stream;
        // A resident output allows regeneration even if the plan doesn't ask for it.
        stream.setIsRegenerationFromMainBufferAllowed(plan.regenerates || plan.isResident, status);
        stream.setUseOnlyOnboardMemory(plan.isResident, status);
        return fileBoth(stream, nKvBufR100::tBufferOutputStreamKernelModeSettings());
    }
    nKvBufR100::tBufferInputStreamUserModeSettings stream;
    stream.setIsContinuous(plan.total == 0, status);
    stream.setTotalSampleAggregatesToAcquire(plan.total, status);
    return fileBoth(stream, nKvBufR100::tBufferInputStreamKernelModeSettings());
}

i32 tCorrelatedTask::fileDMA() {
    tStatus2 status;
    nKvBufD100::tDMAConfigParamBlock configuration;
    // A sample of a correlated task is one byte, as read() and write() also assume, so with these
    // two settings counts of bytes and of samples are the same.
    configuration.set(nKvBufD100::kDMABytesPerTransfer, 1, status);
    configuration.set(nKvBufD100::kDMABytesPerCount, 1, status);
    nKvBufD100::tDMATapPrimitiveSettings channel;
    channel.setDeviceGUID(device, status);
    channel.setDMAConfiguration(configuration, status);
    nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx coordinator;
    coordinator.setKernelModeStreamPrimitiveID(kBuffer, status);
    coordinator.setDMATapPrimitiveID(kChannel, status);
    // A resident output is a finite transfer of one buffer, whatever the total: with a total of 0
    // and a buffer of 1000, the coordinator is not continuous and moves 1000 samples. Otherwise a
    // total of 0 means continuous.
    coordinator.setIsContinuous(plan.total == 0 && !plan.isResident, status);
    coordinator.setTotalSampleAggregatesToTransfer(plan.isResident ? plan.bufferSize : plan.total, status);
    coordinator.setIsOverTransferAllowed(!plan.isOutput, status);
    return std::min(file(kChannel, channel, channel.getSupervisorClassName()),
                    file(kCoordinator, coordinator, coordinator.getSupervisorClassName()));
}

i32 tCorrelatedTask::fileTap() {
    using nSylP100::tCDIOSampleMode;
    // Resident comes before the total, so a resident plan with a total is still resident and not
    // finite.
    const tCDIOSampleMode mode = plan.isResident   ? tCDIOSampleMode::kResident
                                 : plan.total != 0 ? tCDIOSampleMode::kFinite
                                                   : tCDIOSampleMode::kContinuous;
    // Half is rounded up: a FIFO of 2047 gives 1024. With interrupts at each sample the request
    // count is the whole 2047; DMA and interrupts at half use 1024.
    const u32 half = (plan.fifoSize + 1) / 2,
              requestCount = plan.way == kByInterruptAtEach ? plan.fifoSize : half;
    const auto fileDMATap = [&](auto& tap) {
        tap.dmaChannelSupervisorId = kChannel;
        tap.transferCoordinatorSupervisorId = kCoordinator;
        tap.sampleMode = mode;
        return fileOwn(kTap, tap, "DMATap");
    };
    // The lambdas are generic because input and output taps are different types with the same
    // members; what only one direction has is set before the call.
    const auto fileInterruptTap = [&](auto& tap) {
        tap.bufferSupervisorId = kBuffer;
        tap.fifoSupervisorId = kFIFO;
        tap.samplesPerInterrupt = 2 * plan.fifoSize;
        tap.sampleMode = mode;
        tap.samplesPerTransfer = plan.way == kByInterruptAtEach ? 1 : half;
        // A run without an end is written differently for each direction: 0 for an input, the
        // largest u32 for an output.
        tap.totalSamples = plan.total != 0 || !plan.isOutput ? plan.total : 0xFFFFFFFF;
        return fileOwn(kTap, tap, "InterruptTap");
    };
    const auto fileImmediateTap = [&](auto& tap) {
        tap.sampleMode = mode;
        tap.totalSamples = plan.total;
        return fileOwn(kTap, tap, "ImmediateTap");
    };
    if (plan.way == kByDMA) {
        nSylR100::tCDIDMATapSettings input;
        nSylR100::tCDODMATapSettings output;
        output.sampleCount = static_cast<i32>(plan.isResident ? plan.bufferSize : plan.total);
        // A continuous output gives 0 here; finite and resident ones give the half, as this branch
        // is reached with DMA alone.
        output.fifoRequestCount = mode != tCDIOSampleMode::kContinuous ? static_cast<i32>(requestCount) : 0;
        return plan.isOutput ? fileDMATap(output) : fileDMATap(input);
    }
    if (plan.way == kOnDemand) {
        nSylR100::tCDIImmediateTapSettings input;
        nSylR100::tCDOImmediateTapSettings output;
        // Single point switches on all three flags, but only the block of the plan's direction is
        // filed.
        input.keepNewest = input.warnOnLeftovers = output.writeAndWait = plan.isSinglePoint;
        return plan.isOutput ? fileImmediateTap(output) : fileImmediateTap(input);
    }
    nSylR100::tCDIInterruptTapSettings input;
    nSylR100::tCDOInterruptTapSettings output;
    // A finite run never asks for more than it has: with a total of 100 and a request count of
    // 1024, the initial fill is 100. A resident one takes the whole buffer.
    output.initialFill = plan.isResident   ? plan.bufferSize
                         : plan.total != 0 ? std::min(requestCount, plan.total)
                                           : requestCount;
    return plan.isOutput ? fileInterruptTap(output) : fileInterruptTap(input);
}

// Without what this way does not have. The way down goes on after an error.
i32 tCorrelatedTask::run(tOperations operations, bool goesOn) {
    i32 code = 0;
    for (const auto [id, control] : operations) {
        // Dropped are codes of 0, which callers use as placeholders, the stream when none was
        // filed, and the DMA channel and coordinator without DMA. That test compares IDs, so
        // kChannel and kCoordinator must stay behind all other IDs used here. An on-demand tap
        // gets only the codes below kControlArm.
        const bool isLeftOut = control == 0 || (id == kStream && plan.way == kOnDemand) ||
                               (id >= kChannel && plan.way != kByDMA) ||
                               (id == kTap && plan.way == kOnDemand && control >= nKvRt100::kControlArm);
        // On the way up, the first error ends the sequence, while a warning lets it go on. On the
        // way down each remaining operation is still sent, so that one failure doesn't leave the
        // rest running.
        if (!isLeftOut && (code >= 0 || goesOn))
            code = nKvDiag100::mergeStatusCode(code, this->control(static_cast<tID>(id), control));
    }
    return code;
}

i32 tCorrelatedTask::commit() {
    // In state 4 the blocks are not filed again, but bringUp() runs all the same. Warnings from
    // the filing are turned into 0 and only errors end the commit there; then bringUp() is skipped
    // and lastFailure keeps its old content.
    if (const i32 code = runtime->getState(lastFailure) == 4 ? 0 : std::min(deploy(), 0);
        code != 0 || bringUp() != 0)
        return code != 0 ? code : lastFailure.code;
    if (plan.isOutput)
        return run({{kRoute, kControlCommit},
                    {kLines, kControlCommit},
                    {kStream, kControlCommit},
                    {kChannel, kControlCommit},
                    {kCoordinator, kControlCommit},
                    {kTap, kControlCommit},
                    {kFIFO, kControlCommit}},
                   false);
    // Unlike an output, an input commits its FIFO before the tap, and the DMA channel and
    // coordinator come last.
    return run({{kRoute, kControlCommit},
                {kLines, kControlCommit},
                {kStream, kControlCommit},
                {kFIFO, kControlCommit},
                {kTap, kControlCommit},
                {kChannel, kControlCommit},
                {kCoordinator, kControlCommit}},
               false);
}

// In both directions the tap starts last, when everything it works with has been armed or started.
i32 tCorrelatedTask::start() {
    const bool isDMA = plan.way == kByDMA;
    if (plan.isOutput)
        return run({{kTap, kControlArm},
                    {kFIFO, kControlArm},
                    {kStream, kControlStart},
                    {kCoordinator, kControlStart},
                    {kChannel, kControlStart},
                    {kTap, kControlStart}},
                   false);
    // The stream stands in the list twice, and one of the two has the code 0, which run() drops.
    // With DMA it starts before everything else; with interrupts it starts only after the FIFO and
    // the tap are armed.
    return run({{kStream, isDMA ? kControlStart : 0},
                {kCoordinator, kControlStart},
                {kChannel, kControlStart},
                {kFIFO, kControlArm},
                {kTap, kControlArm},
                {kStream, isDMA ? 0 : kControlStart},
                {kTap, kControlStart}},
               false);
}

// The tap stops first, so no more samples are moved while the rest is taken down. Errors are
// merged and don't end the sequence.
i32 tCorrelatedTask::stop() {
    const bool isDMA = plan.way == kByDMA;
    if (plan.isOutput)
        return run({{kTap, kControlStop},
                    {kChannel, kControlStop},
                    {kCoordinator, kControlStop},
                    {kStream, kControlStop},
                    {kFIFO, kControlDisarm},
                    {kTap, kControlDisarm}},
                   true);
    // The stream again has two places: last with DMA, where it was started first, and directly
    // after the tap with interrupts.
    return run({{kTap, kControlStop},
                {kStream, isDMA ? 0 : kControlStop},
                {kTap, kControlDisarm},
                {kFIFO, kControlDisarm},
                {kChannel, kControlStop},
                {kCoordinator, kControlStop},
                {kStream, isDMA ? kControlStop : 0}},
               true);
}

// Close to the reverse of the commit: exactly so for an input, while an output releases its stream
// before the coordinator and the channel. The lines are not uncommitted in either direction.
i32 tCorrelatedTask::uncommit() {
    if (plan.isOutput)
        return run({{kFIFO, kControlUncommit},
                    {kTap, kControlUncommit},
                    {kStream, kControlUncommit},
                    {kCoordinator, kControlUncommit},
                    {kChannel, kControlUncommit},
                    {kRoute, kControlUncommit}},
                   true);
    return run({{kCoordinator, kControlUncommit},
                {kChannel, kControlUncommit},
                {kTap, kControlUncommit},
                {kFIFO, kControlUncommit},
                {kStream, kControlUncommit},
                {kRoute, kControlUncommit}},
               true);
}

// ---- Change detection

i32 tChangeTask::start() {
    // The detector numbers its lines differently from the port: PFI lines begin at bit 8 there and
    // at bit 0 in the port's mask. For a firstPFI of 2, the mask is 0x0C and risingLines is 0x400.
    constexpr u32 kFirstPFIOfChanges = 8;
    const u32 mask = 3 << firstPFI_;
    tStatus2 status;
    auto lines = describeLines(1, mask, nKvDigP100::kLineModeInput, "ImmedDigLatchingPrim");
    nKvDigR100::tImmedDigStreamSettings reader;
    reader.setPorts({{mask, kLines, sizeof(u16)}}, status);
    nSylR100::tChangeDetectionSettings detector;
    detector.primitiveId = {device, "ChangeDetectionPrim", 0};
    detector.digitalInputSupervisorID = kReader;
    detector.risingLines = 1 << (kFirstPFIOfChanges + firstPFI_);
    detector.sampleWidth = sizeof(u16);
    // Each block is filed after the one it names: the reader needs the lines and the detector
    // needs the reader. A step runs only if all before it answered 0, so a warning ends the start
    // as well.
    i32 code = file(kLines, lines, "nSylR100::tTarselPFIDigSupervisor");
    code = code != 0 ? code : file(kReader, reader, nKvDigR100::kImmedDigReaderSupName);
    code = code != 0 ? code : file(kDetector, detector, "nSylR100::tChangeDetectionSup");
    code = code != 0 ? code : bringUp();
    code = code != 0 ? code : control(kDetector, kControlCommit);
    return code != 0 ? code : control(kDetector, kControlStart);
}

i64 tChangeTask::hasMissedChange() {
    return ask(kDetector, nSylR100::tChangeDetectionSup::kControlTakeMissedChange);
}

tBytes makePattern(u32 samples, u32 seed) {
    tBytes pattern(samples);
    u32 state = seed, last = 0;
    for (u8& sample : pattern) {
        state = state * 1664525 + 1013904223;
        // The step is from 1 to 15 modulo 16, so a sample never equals the one before it, and the
        // first is never 0. With a seed of 0 the first step is 6, which makes the first sample 6.
        // The upper bits of the state are used because the low bits of such a generator repeat
        // after a few values.
        last = (last + 1 + (state >> 16) % 15) % 16;
        sample = static_cast<u8>(last);
    }
    return pattern;
}

tBytes echoOf(const tBytes& pattern, u8 firstLevels) {
    tBytes echo;
    for (const u8 sample : pattern)
        echo.push_back(static_cast<u8>(std::exchange(firstLevels, sample) * 0x11));
    return echo;
}

// GoogleTest calls this when a comparison fails. The bytes are widened to u32 so that they are
// printed as plain numbers and not as characters.
void PrintTo(const tDigitalTask::tReading& reading, std::ostream* out) {
    *out << reading.bytes.size() << " bytes "
         << testing::PrintToString(std::vector<u32>(reading.bytes.begin(), reading.bytes.end())) << ", code "
         << reading.code;
}

void PrintTo(const tDigitalTask::tWriting& writing, std::ostream* out) {
    *out << writing.count << " samples, code " << writing.code;
}

}  // namespace nTest
