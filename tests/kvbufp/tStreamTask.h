/*
 * Bundles a runtime with four blocks, a stream, its buffer, a DMA channel and a transfer
 * coordinator, so that a test can drive them in single calls. The order is file(), commit(),
 * start(), then readRamp() and stop(); what reaches a supervisor through get() needs file() first.
 * Calls on the test's thread share the inherited status, from which a test has to take each code
 * it expects. The samples read are compared with next, which runs on from call to call until a
 * test resets it.
 */
#pragma once

#include <gtest/gtest.h>

#include "kvbufp/dma.h"
#include "kvbufp/registerClasses.h"
#include "kvbufp/streamSettings.h"
#include "kvrtp/runtime.h"
#include "kvtaskp/streams.h"
#include "support/tStatusHolder.h"

// A runtime with an input stream that a device can fill by DMA, and short words for what its owner does with
// it.
class tStreamTask : public nKvBufD100::iCoordinatorDataMovementCompleteObserver, public tStatusHolder {
  public:
    using tStatus2 = nKvDiag100::tStatus2;
    enum tID : u32 { kStream = 1, kBuffer, kChannel, kCoordinator };

    explicit tStreamTask(u32 deviceID) : strategy_(deviceID, status) {
        nKvBufR100::registerClasses();
        nKvBufD100::tDeviceRegistrar::registerDevice(kDevice, &strategy_, status);
        // 4 bytes per transfer and 2 per count mean that a transfer carries two 16-bit samples and
        // that the channel counts in samples.
        dma.set(nKvBufD100::kDMABytesPerTransfer, 4, status);
        dma.set(nKvBufD100::kDMABytesPerCount, 2, status);
        dma.setEnumerated(0x10001, 0x10005, status);
    }
    ~tStreamTask() override {
        // The runtime must go before the device is unregistered and before strategy_ dies. Left to
        // the members' own order it would go last, since it is declared before strategy_.
        runtime.reset();
        nKvBufD100::tDeviceRegistrar::unregisterDevice(kDevice, status);
        // A code that a test has not taken fails it here.
        EXPECT_EQ(status.code, 0);
    }

    // Files the blocks, or updates them.
    void file(u32 aggregateSize, u32 bufferSize, u64 total) {
        stream.setKernelPrimitiveID(kBuffer, status);
        stream.setSampleAggregateSizeInBytes(aggregateSize, status);
        stream.setMainBufferSizeInSampleAggregates(bufferSize, status);
        stream.setTotalSampleAggregatesToAcquire(total, status);
        // Stream and coordinator both point to the same buffer and are told the same aggregate
        // size and total, so that they agree on where the record ends.
        coordinator.setKernelModeStreamPrimitiveID(kBuffer, status);
        coordinator.setDMATapPrimitiveID(kChannel, status);
        coordinator.setSampleAggregateSizeInBytes(aggregateSize, status);
        coordinator.setTotalSampleAggregatesToTransfer(total, status);
        channel.setDeviceGUID(kDevice, status);
        channel.setDMAConfiguration(dma, status);
        const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
        add(*list, stream, kStream);
        add(*list, buffer, kBuffer);
        add(*list, channel, kChannel);
        add(*list, coordinator, kCoordinator);
        runtime->applyChangeList(*list, status);
        runtime->reserve(status);
        runtime->link(status);
        // This has to follow the steps above, because the coordinator is reached through its
        // supervisor in the runtime.
        getCoordinator().registerDataMovementCompleteObserver(this, status);
    }
    void control(tID id, u32 code) { runtime->control({id, code}, nullptr, nullptr, status); }
    void controlEach(std::initializer_list<tID> ids, u32 code) {
        for (const tID id : ids)
            control(id, code);
    }
    // Commit and stop go from the channel to the stream, start and uncommit the other way. So the
    // receiving side runs before the first sample can come, and the source falls silent before its
    // receivers stop.
    void commit() { controlEach({kChannel, kCoordinator, kStream}, nKvRt100::kControlCommit); }
    void start() { controlEach({kStream, kCoordinator, kChannel}, nKvRt100::kControlStart); }
    void stop() { controlEach({kChannel, kCoordinator, kStream}, nKvRt100::kControlStop); }
    void uncommit() { controlEach({kStream, kCoordinator, kChannel}, nKvRt100::kControlUncommit); }

    template <class T>
    T& get(tID id) {
        // The block must be filed and its supervisor must offer T, as the pointer is dereferenced
        // at once.
        return *nKvBroker100::castTo<T>(runtime->getPrimitiveSupervisor(id, status));
    }
    nKvBufD100::iDMATransferCoordinator& getCoordinator() {
        return *get<nKvBufD100::iDMATransferCoordinatorSupervisor>(kCoordinator)
                    .getTransferCoordinator(status);
    }
    nKvBufR100::iBufferWriteable& getBuffer() {
        return *get<nKvBufR100::iBufferWriteablePrimitiveSupervisor>(kBuffer).getBufferWriteable(status);
    }
    // Aggregates of 16-bit samples that continue the ramp; what comes instead ends the count.
    u32 readRamp(u32 aggregates, u32 timeout = 5000) {
        // Samples have 2 bytes, so an aggregate of 6 bytes holds three.
        const u32 samples = stream.getSampleAggregateSizeInBytes() / 2;
        std::vector<u16> data(std::size_t{aggregates} * samples);
        auto* const supervisor = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
            runtime->beginStreamUse(kStream, status));
        if (supervisor == nullptr)
            return 0;
        const u32 count = supervisor->getInputStream(status)->read(aggregates, timeout, data.data(), nullptr,
                                                                   nullptr, status);
        runtime->endStreamUse(kStream, status);
        // next is cut to 16 bits for the comparison, so a ramp may pass 65535. It also moves past
        // a wrong sample. If sample 7 is wrong in aggregates of three, 7 / 3 = 2 whole aggregates
        // count.
        for (u32 i = 0; i < count * samples; ++i)
            if (data[i] != static_cast<u16>(next++))
                return i / samples;
        return count;
    }
    std::vector<i32> takeDoneEvents() {
        std::vector<i32> codes;
        nKvRt110::tSoftwareEvent event;
        // Waits up to 1000 for each event until the first done event has come, then collects only
        // what is there already. Events of other kinds are dropped.
        while (runtime->getSoftwareActionStream().waitForEvent(event, codes.empty() ? 1000 : 0, status) != 0)
            if (event.kind == nKvRt110::kActionDone)
                codes.push_back(event.status.code);
        return codes;
    }

    static constexpr nKvBroker100::tGUID kDevice{std::array<u32, 4>{1, 2, 3, 4}};

    std::unique_ptr<nKvRt110::iRuntime> runtime = nKvRt110::tRuntimeFactory::createRuntime("", status);
    nKvBufR100::tBufferInputStreamUserModeSettings stream;
    nKvBufR100::tBufferInputStreamKernelModeSettings buffer;
    nKvBufD100::tDMATapPrimitiveSettings channel;
    nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx coordinator;
    nKvBufD100::tDMAConfigParamBlock dma;
    u32 next = 0;  // sample of the ramp
    // Atomic because the observer may be called on a thread other than the test's.
    std::atomic<u32> completions = 0;

  private:
    template <class Block>
    void add(nKvRt100::iRuntimeSpecificationChangeList& list, Block& block, u32 id) {
        // The block must carry its ID before it joins the list, since the other blocks refer to it
        // by that number.
        block.setRuntimePrimitiveID(id, status);
        list.addPrimitive(block, block.getSupervisorClassName(), {}, status);
    }
    void onDataMovementComplete(tStatus2&) override { ++completions; }

    nKvBufD100::tHostDMAReservationStrategy strategy_;
};
