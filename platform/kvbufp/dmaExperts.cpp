#include "kvbufp/dmaExperts.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "kvbufp/streamSettings.h"
#include "kvtaskp/controlLists.h"
#include "kvtaskp/scaling.h"

namespace nKvBufX100 {

namespace {

using nKvExpert200::addControlSteps;
using nKvExpert200::tSettingsManager;
using nKvRt100::kControlCommit, nKvRt100::kControlStart, nKvRt100::kControlStop, nKvRt100::kControlUncommit;
using nKvScale200::tStreamFlavorFactory;

u32 saturate(u64 count) {
    return static_cast<u32>(std::min<u64>(count, std::numeric_limits<u32>::max()));
}

template <class T>
void keep(T& member, const std::type_identity_t<T>& value, const tStatus2& status) {
    if (status.code >= 0)
        member = value;
}

// What both directions share.
template <class Interface, class StreamBlock, class BufferBlock>
class tDMAExpert : public Interface {
  public:
    using tAdder = nKvExpert200::iControlProviderExpert::tAdder;

    explicit tDMAExpert(std::unique_ptr<nKvScale200::iStreamFlavor> flavor) : flavor_(std::move(flavor)) {}

    void initialize(nKvExpert200::iTaskFacade* task, tStatus2& status) override {
        const auto bind = [&](auto& manager, const nKvRt100::tEnvironmentID& environment) {
            manager.initialize(task, environment, manager.settings.getSupervisorClassName(), status);
        };
        bind(stream_, nKvExpert200::getUserModeEnvironment());
        bind(buffer_, nKvExpert200::getBoardEnvironment());
        bind(channel_, nKvExpert200::getBoardEnvironment());
        bind(coordinator_, nKvExpert200::getBoardEnvironment());
        stream_.settings.setKernelPrimitiveID(buffer_.getPrimitiveID(), status);
        coordinator_.settings.setKernelModeStreamPrimitiveID(buffer_.getPrimitiveID(), status);
        coordinator_.settings.setDMATapPrimitiveID(channel_.getPrimitiveID(), status);
    }
    u32 getStreamPrimitiveID(tStatus2&) override { return stream_.getPrimitiveID(); }
    u32 getTapParameterA(tStatus2&) override { return channel_.getPrimitiveID(); }
    u32 getTapParameterB(tStatus2&) override { return coordinator_.getPrimitiveID(); }

    void setDeviceGUID(const nKvBroker100::tGUID& device, tStatus2& status) override {
        channel_.settings.setDeviceGUID(device, status);
        coordinator_.settings.setDeviceGUID(device, status);
    }
    void setDMAConfiguration(const nKvBufD100::tDMAConfigParamBlock& configuration,
                             tStatus2& status) override {
        tryAllocate(&status.code, [&] { channel_.settings.setDMAConfiguration(configuration, status); });
    }
    void setSampleAggregateSizeInBytes(u32 bytes, tStatus2& status) override {
        stream_.settings.setSampleAggregateSizeInBytes(bytes, status);
        coordinator_.settings.setSampleAggregateSizeInBytes(bytes, status);
    }
    void setIsContinuous(u32 continuous, tStatus2& status) override {
        coordinator_.settings.setIsContinuous(continuous, status);
    }
    void setSampleAggregatesPerSecond(f64 rate, tStatus2& status) override { keep(rate_, rate, status); }
    void setBehavior(nKvBuf100::tBehavior behavior, tStatus2& status) override {
        stream_.settings.setBehavior(behavior, status);
    }
    void setSleepTime(u32 milliseconds, tStatus2& status) override {
        stream_.settings.setSleepTime(milliseconds, status);
    }

    void setMainBufferSizeInSampleAggregates(u32 size, tStatus2& status) override {
        keep(bufferSize_, size, status);
    }
    u32 getMainBufferSizeInSampleAggregates(tStatus2&) override {
        return stream_.settings.getMainBufferSizeInSampleAggregates();
    }
    void setTransferGranule(u32 aggregates, tStatus2& status) override { keep(granule_, aggregates, status); }
    void setTransferGranuleEnabled(u32 enabled, tStatus2& status) override {
        keep(hasGranule_, enabled != 0, status);
    }

    void finishConfiguration(tStatus2& status) override {
        const std::optional<u32> size = std::exchange(bufferSize_, std::nullopt);
        stream_.settings.setMainBufferSizeInSampleAggregates(size.value_or(chooseBufferSize()), status);
        coordinator_.settings.setTotalSampleAggregatesToTransfer(isContinuous() ? 0 : total_, status);
        completeBlocks(status);
        for (nKvExpert200::tSettingsManagerBase* manager : getManagers())
            manager->commit(nKvExpert200::kLinksKept, status);
    }
    void reset(tStatus2& status) override {
        for (nKvExpert200::tSettingsManagerBase* manager : getManagers())
            manager->uncommit(status);
    }

    // clang-format off
    void addCommitControlOperations(tAdder& adder, tStatus2& status) override {
        addControlSteps({{channel_, kControlCommit}, {coordinator_, kControlCommit}, {stream_, kControlCommit}}, adder, status);
    }
    void addStartControlOperations(tAdder& adder, tStatus2& status) override {
        addControlSteps({{stream_, kControlStart}, {coordinator_, kControlStart}, {channel_, kControlStart}}, adder, status);
    }
    void addStopControlOperations(tAdder& adder, tStatus2& status) override {
        addControlSteps({{channel_, kControlStop}, {coordinator_, kControlStop}, {stream_, kControlStop}}, adder, status);
    }
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override {
        addControlSteps({{stream_, kControlUncommit}, {coordinator_, kControlUncommit}, {channel_, kControlUncommit}}, adder, status);
    }
    // clang-format on

    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status) override {
        nKvScale200::tTerminal terminal;
        stream_.updateDataTerminal(terminal, stream_.settings.getSampleAggregateSizeInBytes(), flavor_.get(),
                                   status);
        collector.addItem(terminal, status);
        keep(provided, 1, status);
    }

  protected:
    virtual void completeBlocks(tStatus2&) {}
    bool isContinuous() const { return coordinator_.settings.getIsContinuous() != 0; }

    const std::unique_ptr<nKvScale200::iStreamFlavor> flavor_;
    tSettingsManager<StreamBlock> stream_;
    tSettingsManager<BufferBlock> buffer_;
    tSettingsManager<nKvBufD100::tDMATapPrimitiveSettings> channel_;
    tSettingsManager<nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx> coordinator_;
    u64 total_ = 0;
    std::optional<f64> rate_;

  private:
    std::array<nKvExpert200::tSettingsManagerBase*, 4> getManagers() {
        return {&stream_, &buffer_, &channel_, &coordinator_};
    }

    u32 chooseBufferSize() const {
        u64 size = std::max<u64>(saturate(total_), kSmallestAutomaticBuffer);
        if (isContinuous() || flavor_->isInput() == 0)
            size = std::max<u64>(
                size, rate_ ? nKvScale200::getDefaultContinuousBufferSize(*rate_) : kBufferWithoutRate);
        if (hasGranule_ && granule_ != 0)
            size = (size + granule_ - 1) / granule_ * granule_;
        return saturate(size);
    }

    std::optional<u32> bufferSize_;
    u32 granule_ = 0;
    bool hasGranule_ = false;
};

class tInputDMAExpert final
    : public tDMAExpert<iInputDMADataTransferExpert, nKvBufR100::tBufferInputStreamUserModeSettings,
                        nKvBufR100::tBufferInputStreamKernelModeSettings> {
  public:
    using tDMAExpert::tDMAExpert;

    void setTransferFlag(u32 duringAcquisition, tStatus2& status) override {
        stream_.settings.setIsEventMessagingEnabled(duringAcquisition != 0, status);
    }
    void setTotalSampleAggregatesToAcquire(u64 total, tStatus2& status) override {
        keep(total_, total, status);
    }
    void setPreReferenceTriggerSampleAggregates(u64 count, tStatus2& status) override {
        stream_.settings.setPreReferenceTriggerSampleAggregates(saturate(count), status);
    }
    void setIsOverwritingInMainBufferAllowed(u32 allowed, tStatus2& status) override {
        stream_.settings.setIsOverwritingInMainBufferAllowed(allowed, status);
    }
    void setReadPositionCode(i32 code, tStatus2& status) override {
        nKvBroker100::castTo<nKvScale200::iBufferInputStreamFlavor>(flavor_.get())
            ->setReadPositionCode(code, status);
    }
    void setTransferMode(u32 mode, tStatus2& status) override {
        stream_.settings.setAccessorDeployment(mode, status);
        buffer_.settings.setAccessorDeployment(mode, status);
    }

  private:
    void completeBlocks(tStatus2& status) override {
        auto& stream = stream_.settings;
        stream.setIsContinuous(isContinuous(), status);
        stream.setTotalSampleAggregatesToAcquire(isContinuous() ? 0 : total_, status);
        stream.setSampleAggregatesPerSecond(rate_.value_or(0), status);
        coordinator_.settings.setIsOverTransferAllowed(1, status);
        // Any number of samples may pass before a reference trigger; the module's tap reports the end.
        if (stream.getPreReferenceTriggerSampleAggregates() != 0 && stream.getIsEventMessagingEnabled() != 0)
            coordinator_.settings.setTotalSampleAggregatesToTransfer(0, status);
    }
};

class tOutputDMAExpert final
    : public tDMAExpert<iOutputDMADataTransferExpert, nKvBufR100::tBufferOutputStreamUserModeSettings,
                        nKvBufR100::tBufferOutputStreamKernelModeSettings> {
  public:
    using tDMAExpert::tDMAExpert;

    void setTotalSampleAggregatesToGenerate(u64 total, tStatus2& status) override {
        keep(total_, total, status);
    }
    void setIsRegenerationFromMainBufferAllowed(u32 allowed, tStatus2& status) override {
        stream_.settings.setIsRegenerationFromMainBufferAllowed(allowed, status);
    }
    void setUseOnlyOnboardMemory(u32 only, tStatus2& status) override {
        stream_.settings.setUseOnlyOnboardMemory(only, status);
    }
    void setTransferThreshold(u32 threshold, tStatus2& status) override {
        coordinator_.settings.setTransferThreshold(threshold, status);
    }
    void setSampleAggregatesProduced(u32 primitiveID, u32 controlCode, tStatus2& status) override {
        stream_.settings.setSampleAggregatesProducedPrimitiveID(primitiveID, status);
        stream_.settings.setSampleAggregatesProducedControlCode(controlCode, status);
    }
    void setIsOverTransferAllowed(u32 allowed, tStatus2& status) override {
        coordinator_.settings.setIsOverTransferAllowed(allowed, status);
    }
    void setOnboardMemorySizeInBytes(u32 bytes, tStatus2& status) override {
        stream_.settings.setDeviceFIFOTransferRequestConditionInBytes(bytes, status);
    }
};

}  // namespace

std::unique_ptr<iInputDMADataTransferExpert> tDMAExpertFactory::createInputExpert(u32, tStatus2& status) {
    auto flavor = tStreamFlavorFactory::createBufferInputStreamFlavor(status);
    return tryMake<tInputDMAExpert>(&status.code, std::move(flavor));
}

std::unique_ptr<iOutputDMADataTransferExpert> tDMAExpertFactory::createOutputExpert(u32, tStatus2& status) {
    auto flavor = tStreamFlavorFactory::createBufferOutputStreamFlavor(status);
    return tryMake<tOutputDMAExpert>(&status.code, std::move(flavor));
}

}  // namespace nKvBufX100
