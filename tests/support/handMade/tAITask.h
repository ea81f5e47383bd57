/*
 * Puts a simulated analog-input board into the resource pool and builds input tasks from settings
 * blocks that refer to it by the same GUID and names. A task goes through describe(), apply(),
 * reserve and link, commit and start, and is taken down in the opposite direction. Samples come
 * back through the stream supervisor, or through the tap when there is no buffer, and are compared
 * with the ramp that the board converts. Errors gather in one status, whose code the operations
 * return through takeCode().
 */
#pragma once

#include <array>
#include <vector>

#include "kvbufp/dma.h"
#include "kvbufp/streamSettings.h"
#include "kvrtp/runtime.h"
#include "kvtaskp/streams.h"
#include "kvvaror/pools/tPool.h"
#include "kvvaror/settings/aiSettings.h"
#include "support/tSimulatedAI.h"
#include "support/tStatusHolder.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;
using nSylP100::tSimulatedAI;

// A simulated board whose analog-input primitives are filed as a driver files them. Sample n of a run has the
// value n.
class tAIDevice {
  public:
    // Also the default of tAITask::device, so a task finds the board without being told. Two
    // boards alive at once would be filed under the same GUID.
    static constexpr nKvBroker100::tGUID kGUID{std::array<u32, 4>{1, 2, 3, 4}};

    // channels_ takes simulated.status, so simulated has to stay declared before it.
    explicit tAIDevice(tSimulatedAI::tModel model = tSimulatedAI::tModel::kR754, bool isTimeVirtual = true)
        : simulated(model, isTimeVirtual), channels_(tSimulatedAI::tDevice::kID, simulated.status) {
        simulated.ai.frontEnd->clearChannels(simulated.status);
        nKvBufD100::tDeviceRegistrar::registerDevice(kGUID, &channels_, simulated.status);
        // The base class is named here so that the pool holds a tBaseAISubsystem*. The other calls
        // take the type from the pointer they are given.
        file<nSylP100::tBaseAISubsystem>("AISubsystem", &simulated.ai);
        file("AIScanningFrontEnd", simulated.ai.frontEnd.get());
        file("AITimingController", simulated.ai.engine.get());
        file("AIADC", simulated.ai.converter.get());
        file("AIDeviceFIFO", simulated.ai.fifo.get());
        file("AIDMATap", simulated.ai.dmaTap.get());
        file("AIInterruptTap", simulated.ai.interruptTap.get());
        file("AIImmediateTap", simulated.ai.immediateTap.get());
        // This name goes with singlePointTap; tAITask::apply() asks for it when the way is
        // kSinglePoint.
        file("AIImmediateDMATap", simulated.ai.singlePointTap.get());
        file("AIWFNSCPrimitive", simulated.ai.sampleClockWait.get());
    }
    // The pool and the registrar hold bare pointers into this object, so they must let go before
    // the members are destroyed.
    ~tAIDevice() { remove(); }

    // Ends every task on the device first.
    void remove() {
        // One call covers the ten entries, because file() put each of them under this GUID.
        nKvRt100::tResourcePool::instance(simulated.status)
            ->removeResource(nKvRt100::tGUIDIdentifier(kGUID), simulated.status);
        nKvBufD100::tDeviceRegistrar::unregisterDevice(kGUID, simulated.status);
        // The constructor's calls used this same status, so an error still held from there fails
        // the check too.
        EXPECT_EQ(simulated.status.code, 0);
    }

    tSimulatedAI simulated;

  private:
    template <class Primitive>
    void file(std::string_view name, Primitive* primitive) {
        // A pool of one primitive, which stays owned by simulated. The unique_ptr keeps the pool's
        // address unchanged when the vector grows, as addResource() is given the bare pointer.
        pools_.push_back(std::make_unique<tSingularResourcePool<Primitive*>>(primitive));
        nKvRt100::tResourcePool::instance(simulated.status)
            ->addResource(nKvRt100::tGeneralIdentifier(kGUID, name, 0), pools_.back().get(),
                          simulated.status);
    }

    nKvBufD100::tHostDMAReservationStrategy channels_;
    std::vector<std::unique_ptr<nKvRt100::iResourcePool>> pools_;
};

// A task that reads channels at 10 kHz, made of settings blocks alone, and short words for what an
// application does with it.
class tAITask : public tStatusHolder {
  public:
    // The first two ways go through the stream and its buffer, the last two read straight from the
    // tap.
    enum tWay { kByDMA, kByInterrupt, kByReading, kSinglePoint };
    // The order counts: run() passes ids below kStream on for every way, so what each way has must
    // stay before it. All taps share kTap, since a task files just one.
    enum tID : u32 {
        kSubsystem = 1,
        kFrontEnd,
        kEngine,
        kConverter,
        kFIFO,
        kTap,
        kStream,
        kBuffer,
        kChannel,
        kCoordinator,
        kClockWait,
        kTimedLoop,
    };

    using tEvents = std::vector<std::pair<u32, i32>>;  // kind, code

    // Nothing is filed yet, so a test can still change the blocks before apply().
    explicit tAITask(tWay way, u32 channels = 4, u32 scans = 10'000, std::string_view host = "")
        : way(way), runtime(nKvRt110::tRuntimeFactory::createRuntime(host, status)) {
        subsystem.acceptsStart = 1;
        describe(channels, scans);
    }

    // Finite; no scans: until the task is stopped.
    void describe(u32 channels, u32 scans) {
        // May be called again, followed by apply(), to give the task another shape. The parameters
        // hide the fields, hence this->.
        this->channels = channels;
        this->scans = scans;
        // Without this, a second call would append to the channels of the first.
        frontEnd.channels.clear();
        for (u32 channel = 0; channel < channels; ++channel) {
            frontEnd.channels.push_back(tSimulatedAI::makeEntry(channel));
            // Marks the last channel of the scan: with 4 channels, channel 3.
            frontEnd.channels.back().isGroupEnd = channel + 1 == channels;
        }
        engine.sourcesEnabled = 1;
        engine.timingMode = tAITimingMode::kSampleClocked;
        // 2000 ticks of 20 MHz are 100 microseconds, hence 10 kHz. The rate given to the stream
        // below has to agree with it.
        engine.siLoadA = engine.siLoadB = 2000;  // of 20 MHz
        engine.acquisitionKind = scans == 0 ? tAIAcquisitionKind::kContinuous : tAIAcquisitionKind::kFinite;
        engine.scanCount = scans;
        engine.scanStop = {nSylP100::kAIConstantLow, nSylP100::kAIInverted};
        fifo.dualLevel = way == kByDMA;
        // kSinglePoint falls through to kByReading as well.
        fifo.fifoMode = way == kByDMA         ? tAIFIFOMode::kByDMA
                        : way == kByInterrupt ? tAIFIFOMode::kByInterrupt
                                              : tAIFIFOMode::kByReading;

        // Two bytes a sample, so 4 channels make scans of 8 bytes.
        const u32 scanSize = channels * 2;
        const bool isContinuous = scans == 0;
        stream.setKernelPrimitiveID(kBuffer, status);
        stream.setSampleAggregateSizeInBytes(scanSize, status);
        // A finite buffer holds the whole run, so reading can wait until the end. A continuous run
        // has no total to go by and gets 10,000 scans, one second at this rate.
        stream.setMainBufferSizeInSampleAggregates(isContinuous ? 10'000 : scans, status);
        stream.setIsContinuous(isContinuous, status);
        stream.setTotalSampleAggregatesToAcquire(scans, status);
        stream.setSampleAggregatesPerSecond(10'000, status);

        nKvBufD100::tDMAConfigParamBlock configuration;
        // Transfers move two samples, but counting goes by scans: 3 channels make 6 bytes, which
        // is not a whole number of transfers.
        configuration.set(nKvBufD100::kDMABytesPerTransfer, 4, status);
        configuration.set(nKvBufD100::kDMABytesPerCount, scanSize, status);
        channel.setDMAConfiguration(configuration, status);
        // The ids here and in the taps below must be those under which apply() files the blocks;
        // they are how one supervisor finds another.
        coordinator.setKernelModeStreamPrimitiveID(kBuffer, status);
        coordinator.setDMATapPrimitiveID(kChannel, status);
        coordinator.setSampleAggregateSizeInBytes(scanSize, status);
        coordinator.setIsContinuous(isContinuous, status);
        coordinator.setTotalSampleAggregatesToTransfer(scans, status);
        coordinator.setIsOverTransferAllowed(1, status);

        dmaTap.fifoSupervisorID = interruptTap.fifoSupervisorID = kFIFO;
        dmaTap.dmaChannelSupervisorID = kChannel;
        dmaTap.transferCoordinatorSupervisorID = kCoordinator;
        dmaTap.readsRemainder = 1;
        interruptTap.bufferSupervisorID = kBuffer;
    }

    // Files the blocks in the runtime, or updates what it has of them.
    i32 apply() {
        const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
        const auto add = [&](tID id, auto& block, std::string_view className) {
            block.setRuntimePrimitiveID(id, status);
            list->addPrimitive(block, className, {}, status);
        };
        // For primitives of the board: device, name and index 0 must match what tAIDevice filed.
        // The stream, buffer, coordinator and timed loop have no such entry and go through add().
        const auto addOwn = [&](tID id, auto& block, std::string_view name, std::string_view className) {
            block.primitiveId = {device, name, 0};
            add(id, block, className);
        };
        addOwn(kSubsystem, subsystem, "AISubsystem", "nSylR100::tBaseAISubsystemSupervisor");
        addOwn(kFrontEnd, frontEnd, "AIScanningFrontEnd", "nSylR100::tBaseAIScanningFrontEndSupervisor");
        addOwn(kEngine, engine, "AITimingController", "nSylR100::tBaseAITimingControllerSupervisor");
        addOwn(kConverter, converter, "AIADC", "nSylR100::tBaseAIADCSupervisor");
        if (way == kByDMA)
            addOwn(kTap, dmaTap, "AIDMATap", "nSylR100::tBaseAIDMATapSupervisor");
        if (way == kByInterrupt)
            addOwn(kTap, interruptTap, "AIInterruptTap", "nSylR100::tBaseAIInterruptTapSupervisor");
        if (way == kByReading)
            addOwn(kTap, immediateTap, "AIImmediateTap", "nSylR100::tTarselSylvarAIImmediateTapSupervisor");
        // Shares the immediateTap block with kByReading; the name and the supervisor class make
        // the difference.
        if (way == kSinglePoint)
            addOwn(kTap, immediateTap, "AIImmediateDMATap", "nSylR100::tAIImmediateDMATapSupervisor");
        if (hasTimedLoop)
            add(kTimedLoop, timedLoop, "nKvSync100::tSchedulerActionSupervisor");
        if (hasClockWait)
            addOwn(kClockWait, clockWait, "AIWFNSCPrimitive", "nSylR100::tBaseAIWFNSCSupervisor");
        addOwn(kFIFO, fifo, "AIDeviceFIFO", "nSylR100::tBaseAIDeviceFIFOSupervisor");
        if (way == kByDMA || way == kByInterrupt) {
            add(kStream, stream, stream.getSupervisorClassName());
            add(kBuffer, buffer, buffer.getSupervisorClassName());
        }
        if (way == kByDMA) {
            // Reservation of a DMA channel goes by device, so this must be the GUID registered
            // with tDeviceRegistrar.
            channel.setDeviceGUID(device, status);
            add(kChannel, channel, channel.getSupervisorClassName());
            add(kCoordinator, coordinator, coordinator.getSupervisorClassName());
        }
        runtime->applyChangeList(*list, status);
        return takeCode();
    }
    // A nonzero code from apply() ends it before anything is reserved.
    i32 bringUp() {
        if (const i32 code = apply())
            return code;
        runtime->reserve(status);
        runtime->link(status);
        return takeCode();
    }

    // Goes to the runtime without the filter of run(), so the id must be one that this way has
    // filed.
    i32 control(u32 id, u32 code, nKvRt100::iControlParameterBlock* in = nullptr,
                nKvRt100::iControlParameterBlock* out = nullptr) {
        runtime->control({id, code}, in, out, status);
        return takeCode();
    }
    // What the experts list, in their order.
    i32 commit() {
        // Code 0 makes run() skip the entry: by interrupt, the stream is started and stopped but
        // not committed here.
        return run({{kSubsystem, kControlCommit},
                    {kChannel, kControlCommit},
                    {kCoordinator, kControlCommit},
                    {kStream, way == kByDMA ? kControlCommit : 0}});
    }
    i32 start() {
        // The receiving side starts first and the board last, so the first samples already have
        // somewhere to go.
        return run({{kStream, kControlStart},
                    {kCoordinator, kControlStart},
                    {kChannel, kControlStart},
                    {kSubsystem, kControlArm},
                    {kSubsystem, kControlStart}});
    }
    i32 stop() {
        // The board stops first, then the path behind it, from the channel to the stream.
        return run({{kSubsystem, kControlStop},
                    {kSubsystem, kControlDisarm},
                    {kChannel, kControlStop},
                    {kCoordinator, kControlStop},
                    {kStream, kControlStop}});
    }
    i32 uncommit() {
        // The reverse of commit().
        return run({{kStream, kControlUncommit},
                    {kCoordinator, kControlUncommit},
                    {kChannel, kControlUncommit},
                    {kSubsystem, kControlUncommit}});
    }
    i32 unreserve() {
        runtime->unreserve(status);
        return takeCode();
    }

    // How many scans came.
    u32 readInto(std::vector<u16>& samples, u32 count, u32 timeout, tStatus2& status,
                 nKvStream100::iTimingListener* listener = nullptr) {
        // Without a buffer the tap's own supervisor serves as the input stream.
        const tID id = way == kByDMA || way == kByInterrupt ? kStream : kTap;
        auto* const supervisor = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
            runtime->beginStreamUse(id, status));
        if (supervisor == nullptr)
            return 0;
        // Only a bare pointer is passed, so samples must have room for count * channels values.
        // The status parameter hides the inherited one, which lets a second thread bring its own.
        const u32 done = supervisor->getInputStream(status)->read(count, timeout, samples.data(), nullptr,
                                                                  listener, status);
        runtime->endStreamUse(id, status);
        return done;
    }
    std::vector<u16> read(u32 count, u32 timeout = 5000, nKvStream100::iTimingListener* listener = nullptr) {
        std::vector<u16> samples(count * channels);
        // Cuts the vector to what came: 3 scans of 4 channels leave 12 samples.
        samples.resize(readInto(samples, count, timeout, status, listener) * channels);
        return samples;
    }
    // Scans that continue the ramp which the board converts.
    u32 readRamp(u32 count, u32 timeout = 5000, nKvStream100::iTimingListener* listener = nullptr) {
        const std::vector<u16> samples = read(count, timeout, listener);
        // next goes on from call to call, and the expected value wraps to 0 after 32767. At a
        // wrong sample the whole scans before it are returned: index 9 with 4 channels gives 2.
        for (u32 i = 0; i < samples.size(); ++i)
            if (samples[i] != (next++ & 0x7FFF))
                return i / channels;
        return static_cast<u32>(samples.size()) / channels;
    }
    // All that have come when a run is done.
    tEvents takeEvents() {
        tEvents events;
        nKvRt110::tSoftwareEvent event;
        // Waits long until the run is done, then briefly for stragglers. If no done event comes,
        // the loop ends with the first long wait that brings nothing.
        for (u32 timeout = 1000;
             runtime->getSoftwareActionStream().waitForEvent(event, timeout, status) != 0;) {
            events.emplace_back(event.kind, event.status.code);
            if (event.kind == nKvRt110::kActionDone)
                timeout = 20;
        }
        return events;
    }

    const tWay way;
    nKvBroker100::tGUID device = tAIDevice::kGUID;
    u32 channels = 0, scans = 0;
    bool hasClockWait = false, hasTimedLoop = false;
    // Counts samples, not scans. A new run converts from 0 again, so set it back before reading
    // one.
    u32 next = 0;  // sample of the ramp
    std::unique_ptr<nKvRt110::iRuntime> runtime;

    tAISubsystemSettings subsystem;
    tAIScanningFrontEndSettings frontEnd;
    tAITimingControllerSettings engine;
    tAIADCSettings converter;
    tAIDeviceFIFOSettings fifo;
    tAIDMATapSettings dmaTap;
    tAIInterruptTapSettings interruptTap;
    tAIImmediateTapSettings immediateTap;
    tAIWFNSCSettings clockWait;
    nKvSync100::tSchedulerActionSettings timedLoop;
    nKvBufR100::tBufferInputStreamUserModeSettings stream;
    nKvBufR100::tBufferInputStreamKernelModeSettings buffer;
    nKvBufD100::tDMATapPrimitiveSettings channel;
    nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx coordinator;

  private:
    // Without what this way does not have.
    i32 run(std::initializer_list<nKvRt100::tControlOperation> operations) {
        // By reading, for instance, start() comes down to arming and starting the subsystem. An
        // error does not end the loop; later operations get the same status.
        for (const nKvRt100::tControlOperation& operation : operations)
            if (operation.controlCode != 0 && (operation.primitiveID < kStream || way == kByDMA ||
                                               (way == kByInterrupt && operation.primitiveID == kStream)))
                runtime->control(operation, nullptr, nullptr, status);
        return takeCode();
    }
};

}  // namespace nSylR100
