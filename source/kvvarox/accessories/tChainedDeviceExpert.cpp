/*
 * Stacks a device expert on another one, channel by channel. Creating a channel first has the
 * parent create its own, then puts a new one on top and links the two; disabling removes both.
 * Questions about device attributes go straight to the parent. The task, the device and the parent
 * must be set before the first channel is created.
 */
#include "kvvarox/accessories/tChainedDeviceExpert.h"

#include <algorithm>

namespace nSylX100 {

void tChainedDeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    if (status.code < 0)
        return;
    task_ = task;
    device_ = std::move(device);
}

void tChainedDeviceExpert::setParentExpert(iDeviceExpert* parent, tStatus2& status) {
    if (status.code >= 0)
        parent_ = parent;
}

iChannelExpert* tChainedDeviceExpert::createChannel(
    const tName& name, const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
    tStatus2& status) {
    if (parent_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return nullptr;
    // The parent works one level further down, so it gets the parent configuration of this
    // channel, under the same name.
    iChannelExpert* const below =
        parent_->createChannel(name, physicalChannel.getParentPhysicalChannelConfigurationItr(), status);
    // A null channel counts as a failure even if the parent reported none.
    if (below == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return nullptr;

    std::unique_ptr<tChannelExpert> channel = makeChannel(name, *physicalChannel, below, status);
    // The link is a plain pointer. It stays valid when the unique_ptr moves into the list, since
    // the channel itself does not move.
    if (status.code >= 0)
        below->setChildChannelExpert(channel.get(), status);
    if (tryAllocate(&status.code, [&] { channels_.push_back(std::move(channel)); }))
        return channels_.back().get();
    // The parent's channel already exists at this point and has to be taken back. The undoing has
    // a status of its own, because the main one has failed already.
    nKvDiag100::runMerged(status, [&](tStatus2& undoing) { parent_->disableChannel(name, undoing); });
    return nullptr;
}

void tChainedDeviceExpert::disableChannel(const tName& name, tStatus2& status) {
    // `name` may be the member of the channel that is erased here, so it is read before that.
    const auto own = std::ranges::find(channels_, name, &tChannelExpert::getName);
    // The parent is asked even if this expert has no channel of that name.
    if (parent_ != nullptr)
        nKvDiag100::runMerged(status, [&](tStatus2& disabling) { parent_->disableChannel(name, disabling); });
    if (own != channels_.end())
        channels_.erase(own);
}

iAttribute* tChainedDeviceExpert::queryDeviceAttributePtr(i32 id, const tName& channelName,
                                                          tStatus2& status) {
    // Without a parent the answer is null and no error.
    return parent_ != nullptr ? parent_->queryDeviceAttributePtr(id, channelName, status) : nullptr;
}

iAttribute* tChainedDeviceExpert::queryDeviceAttributePtr(i32 id, tStatus2& status) {
    return parent_ != nullptr ? parent_->queryDeviceAttributePtr(id, status) : nullptr;
}

void tChainedDeviceExpert::exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) {
    if (parent_ != nullptr)
        parent_->exportDeviceAttributes(writer, status);
}

}  // namespace nSylX100
