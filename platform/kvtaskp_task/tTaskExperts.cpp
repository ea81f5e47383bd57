#include "kvtaskp_task/tTaskExperts.h"

#include <ranges>

#include "kvtaskp/tReport.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

tTaskExperts::tExpert* tTaskExperts::provideExpert(const tPhysicalChannelConfiguration& level,
                                                   tExpert* parent, iTaskFacade& task,
                                                   const IkelmObjectEZPtr& store, tStatus2& status) {
    for (const auto& entry : experts_)
        if (entry->parent == parent && entry->component == level.componentGUID &&
            entry->className == level.expertClassName)
            return entry.get();

    // Nothing may fail once the parent knows its child, because a parent cannot be told to forget one.
    std::unique_ptr<tExpert> entry;
    tryAllocate(&status.code, [&] {
        experts_.reserve(experts_.size() + 1);
        entry.reset(new tExpert{nullptr, level.expertClassName, level.componentGUID, parent});
    });
    IkelmObjectEZPtr device = store.openObject(level.componentGUID, status);
    i32 result = status.code;
    auto expert = nKvBroker100::createByName<iDeviceExpert>(level.expertClassName, &result);
    if (expert == nullptr)
        raise(status, result, tReport().device(level.componentGUID).add(kItemPhysicalChannel, level.names));
    tryAllocate(&status.code, [&] { expert->initialize(&task, std::move(device), status); });
    if (status.code >= 0 && parent != nullptr)
        expert->setParentExpert(parent->expert.get(), status);
    if (status.code >= 0 && parent != nullptr)
        parent->expert->addChildExpert(expert.get(), status);
    if (status.code < 0) {
        nKvBroker100::deleteBrokerObject(expert.release(), nullptr);
        return nullptr;
    }
    entry->expert = std::move(expert);
    return experts_.emplace_back(std::move(entry)).get();
}

tTaskChannel* tTaskExperts::createChannel(const tName& name,
                                          std::vector<tPhysicalChannelConfiguration> levels,
                                          iTaskFacade& task, const IkelmObjectEZPtr& store,
                                          tStatus2& status) {
    if (levels.empty())
        raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] { channels_.reserve(channels_.size() + 1); });
    auto channel = tryMake<tTaskChannel>(&status.code, name, std::move(levels), task);
    if (!tryAllocate(&status.code, [&] { channelsByName_.emplace(name, channel.get()); }))
        return nullptr;
    tExpert* last = nullptr;
    for (const tPhysicalChannelConfiguration& level : channel->getLevels())
        if (status.code >= 0)
            last = provideExpert(level, last, task, store, status);
    tryAllocate(&status.code, [&] { channel->open(*last->expert, status); });
    if (status.code < 0) {
        channelsByName_.erase(name);
        destroyUnused();
        return nullptr;
    }
    countChannel(*channel, +1);
    return channels_.emplace_back(std::move(channel)).get();
}

void tTaskExperts::removeChannel(const tName& name, tStatus2& status) {
    const auto channel = std::ranges::find(channels_, name, &tTaskChannel::getName);
    if (channel == channels_.end())
        return;
    (*channel)->close(status);
    countChannel(**channel, -1);
    channelsByName_.erase(name);
    channels_.erase(channel);
    destroyUnused();
}

void tTaskExperts::clear() {
    for (const auto& entry : experts_)
        entry->channelCount = 0;
    destroyUnused();
    channelsByName_.clear();
    channels_.clear();
}

void tTaskExperts::countChannel(const tTaskChannel& channel, i32 change) {
    for (const auto& last : experts_)
        if (last->expert.get() == channel.getDeviceExpert())
            for (tExpert* entry = last.get(); entry != nullptr; entry = entry->parent)
                entry->channelCount += change;
}

// A parent keeps its children to its end, so an accessory's expert goes only with that of its board.
void tTaskExperts::destroyUnused() {
    for (std::size_t index = experts_.size(); index-- > 0;) {
        const tExpert* board = experts_[index].get();
        while (board->parent != nullptr)
            board = board->parent;
        if (board->channelCount != 0)
            continue;
        nKvBroker100::deleteBrokerObject(experts_[index]->expert.release(), nullptr);
        experts_.erase(experts_.begin() + index);
    }
}

tTaskChannel* tTaskExperts::findChannel(const tName& name) const {
    const auto found = channelsByName_.find(name);
    return found != channelsByName_.end() ? found->second : nullptr;
}

iAttribute* tTaskExperts::findDeviceAttribute(i32 id, tStatus2& status) const {
    for (const auto& entry : experts_ | std::views::reverse) {
        if (entry->channelCount == 0)
            continue;
        if (iAttribute* const attribute = entry->expert->queryDeviceAttributePtr(id, status))
            return attribute;
        if (auto* const timing = queryInterface<iTimingExpert>(*entry->expert, status))
            if (iAttribute* const attribute = timing->queryAttribute(id, status))
                return attribute;
    }
    return nullptr;
}

void tTaskExperts::exportAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) const {
    constexpr i32 kEndOfGroup = 0;
    forEachInUse(status, [&](const tExpert& entry) {
        entry.expert->exportDeviceAttributes(writer, status);
        if (auto* const timing = queryInterface<iTimingExpert>(*entry.expert, status))
            timing->exportUserDesiredValues(writer, status);
        writer.writeI32(kEndOfGroup, &status.code);
    });
    for (const auto& channel : channels_) {
        writer.writeWideString(channel->getName().str(), &status.code);
        channel->exportChannelAttributes(writer, status);
        writer.writeI32(kEndOfGroup, &status.code);
    }
}

void tTaskExperts::compile(tStatus2& status) {
    if (channels_.empty())
        return raise(status, kStatusInconsistent, tReport().add(kItemTaskChannelCount, 0u));
    forEachInUse(status, [&](const tExpert& entry) { entry.expert->analyzeChannels(status); });
    forEachInUse(status, [&](const tExpert& entry) {
        if (entry.parent == nullptr)
            entry.expert->analyzeTiming(status);
    });
    forEachInUse(status, [&](const tExpert& entry) { entry.expert->compile(status); });
}

}  // namespace nKvExpert200
