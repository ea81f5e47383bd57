// A task's channels, attributes and texts, and what it answers its experts.
#include "kvtaskp_task/task.h"

#include "kvdevcfgp/configuration.h"
#include "kvrtp/hosts.h"
#include "kvtaskp/tReport.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2, nKvDiag100::tStatus2Description;

namespace {

class tDeviceNameTranslator : public nKvDiag100::tPlainReportableTranslator {
  public:
    explicit tDeviceNameTranslator(nKvDevCfg100::tDevCfgConfiguration* configuration)
        : configuration_(configuration) {}

    std::u16string translateDevice(const nKvBroker100::tGUID& device) const override {
        tStatus2 unknown;
        const tName name = configuration_ != nullptr
                               ? configuration_->getDeviceConfiguration().getDeviceIdentifier(device, unknown)
                               : tName();
        return name.empty() ? tPlainReportableTranslator::translateDevice(device) : name.str();
    }

  private:
    nKvDevCfg100::tDevCfgConfiguration* const configuration_;
};

}  // namespace

tTask::tTask(std::u16string_view hostName, tStatus2& status) {
    constexpr char16_t kLastNarrow = 0xFF;
    std::string narrowName;
    tryAllocate(&status.code, [&] {
        narrowName.assign(hostName.begin(), hostName.end());
        if (!nKvRt110::isCurrentHost(narrowName))
            hostName_ = hostName;
    });
    if (std::ranges::any_of(hostName, [](char16_t unit) { return unit > kLastNarrow; }))
        raise(status, kStatusTextNotNarrow);
    configuration_ = nKvDevCfg100::tDevCfgConfiguration::initialize(hostName_, 0, status);
    runtime_ = nKvRt110::tRuntimeFactory::createRuntime(narrowName, status);
}

tTask::~tTask() {
    nKvDiag100::runDropped([this](tStatus2& own) { unreserve(own); });
    experts_.clear();
}

// A task whose construction has failed does nothing.
bool tTask::isUsable(tStatus2& status) const {
    if (runtime_ == nullptr)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

tTask::tState tTask::getState() const {
    const tState level = level_;
    return isEdited_ && level != kRunning ? kEdited : level;
}

// The description of an error from interrupt level is a device alone, and cannot look up its name.
std::u16string tTask::describe(const tStatus2& status) const {
    const std::string_view sentence = describeStatusCode(status.code);
    std::u16string text(sentence.begin(), sentence.end());
    if (!text.empty())
        text += u'\n';
    tStatus2 named = status;
    const nKvDiag100::iStatus2Description* const description = status.getDescription();
    const nKvBroker100::tGUID* const device = description != nullptr ? description->getDeviceGUID() : nullptr;
    if (device != nullptr && nKvBroker100::castTo<const tStatus2Description>(description) == nullptr)
        named.setDescription(tReport().device(*device));
    return text + named.toString(tDeviceNameTranslator(configuration_.get()));
}

// ---- Channels

void tTask::forgetCompile() {
    isEdited_ = true;
    input_.forget();
    output_.forget();
    const tRecursiveLockGuard turn(clockWaits_);
    clockWaiter_ = nullptr;
}

bool tTask::beginChangeOfChannels(tStatus2& status) {
    if (level_ == kRunning)
        raise(status, kStatusNotWhileRunning);
    if (status.code < 0)
        return false;
    unreserve(status);
    forgetCompile();
    return status.code >= 0;
}

iChannelExpert* tTask::createChannel(const tName& name, const tName& physicalChannel, tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    if (!isUsable(status))
        return nullptr;
    const tName& channelName = name.empty() ? physicalChannel : name;
    if (experts_.findChannel(channelName) != nullptr)
        raise(status, kStatusInconsistent, tReport().channel(channelName));
    std::vector<tPhysicalChannelConfiguration> levels;
    configuration_->getDeviceConfiguration().getPhysicalChannelConfigurations(physicalChannel, levels,
                                                                              status);
    const IkelmObjectEZPtr store = configuration_->getStorage(status);
    if (!beginChangeOfChannels(status))
        return nullptr;
    return experts_.createChannel(channelName, std::move(levels), *this, store, status);
}

void tTask::removeChannel(const tName& name, tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    nKvDiag100::runMerged(status, [&](tStatus2& own) {
        if (experts_.findChannel(name) == nullptr)
            raise(own, kStatusObjectMissing, tReport().channel(name));
        if (beginChangeOfChannels(own))
            experts_.removeChannel(name, own);
    });
}

iChannelExpert* tTask::getChannelExpert(const tName& channelName, tStatus2& status) {
    return status.code >= 0 ? experts_.findChannel(channelName) : nullptr;
}

// ---- Attributes

iAttribute* tTask::findAttribute(i32 id, const tName& channelName, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (channelName.empty())
        return experts_.findDeviceAttribute(id, status);
    tTaskChannel* const channel = experts_.findChannel(channelName);
    return channel != nullptr ? channel->findAttribute(id, status) : nullptr;
}

// If no channel is named and no device has the attribute, the first channel that has it speaks for all.
iAttribute* tTask::getExisting(i32 id, const tName& channelName, tStatus2& status) {
    if (iAttribute* const attribute = findAttribute(id, channelName, status))
        return attribute;
    if (!channelName.empty()) {
        raise(status, kStatusUnknownAttribute, tReport().attribute(id).channel(channelName));
        return nullptr;
    }
    for (const auto& channel : experts_.getChannels())
        if (iAttribute* const attribute = channel->findAttribute(id, status))
            return attribute;
    raise(status, kStatusUnknownAttribute, tReport().attribute(id));
    return nullptr;
}

// After an abort the task may be compiled by a thread that writes, while its owner changes it.
void tTask::import(i32 id, std::span<const u8> record, const tName& channelName, tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    const auto handOver = [&](iAttribute& attribute) {
        nKvBroker100::tBufferObjectReader reader(record);
        attribute.importUserDesiredValue(reader, status);
        if (status.code >= 0)
            isEdited_ = true;
    };
    if (iAttribute* const attribute = findAttribute(id, channelName, status))
        return handOver(*attribute);
    if (getExisting(id, channelName, status) == nullptr)
        return;
    for (const auto& channel : experts_.getChannels())
        if (iAttribute* const attribute = channel->findAttribute(id, status))
            handOver(*attribute);
}

void tTask::exportConfiguration(nKvBroker100::iObjectWriter& writer, tStatus2& status) {
    experts_.exportAttributes(writer, status);
}

// ---- For the experts

u32 tTask::allocatePrimitiveID(tStatus2& status) {
    return isUsable(status) ? runtime_->newPrimitiveID(status) : nKvRt100::kNoPrimitiveID;
}

void tTask::releasePrimitiveID(u32 id, tStatus2&) {
    blocks_.withdraw(id);
}

void tTask::addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                 std::string_view supervisorClassName,
                                 const nKvRt100::tEnvironmentID& environment, tStatus2& status) {
    blocks_.add(block, supervisorClassName, environment, status);
}

void tTask::removePrimitiveSettings(u32 id, const nKvRt100::tEnvironmentID&, tStatus2&) {
    blocks_.withdraw(id);
}

void tTask::updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                    const nKvRt100::tEnvironmentID&, u32 linksChanged, tStatus2& status) {
    blocks_.update(block, linksChanged != 0, status);
}

// Takes no lock of the task, because some controls wait for the hardware.
void tTask::controlPrimitive(const nKvRt100::tControlOperation& operation,
                             nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                             tStatus2& status) {
    if (isUsable(status))
        runtime_->control(operation, in, out, status);
}

}  // namespace nKvExpert200
