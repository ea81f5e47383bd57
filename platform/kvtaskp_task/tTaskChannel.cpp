/*
 * Forms the task's end of a chain of channel experts: it answers for its scale names itself and
 * passes other questions to its parent. The device expert creates that parent in open, so open has
 * to succeed before attributes are looked up or exported. Where the chain knows no attribute,
 * findAttribute asks the device expert.
 */
#include "kvtaskp_task/tTaskChannel.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

tTaskChannel::tTaskChannel(const tName& name, std::vector<tPhysicalChannelConfiguration> levels,
                           iTaskFacade& task)
    : name_(name), levels_(std::move(levels)) {
    for (tAttribute<tName>& scaleName : scaleNames_)
        scaleName.setOwner(&task);
}

// The scale names go back to an empty default before the expert is involved, and setDefault does
// not ask the owner whether the task accepts changes.
void tTaskChannel::open(iDeviceExpert& expert, tStatus2& status) {
    for (tAttribute<tName>& scaleName : scaleNames_)
        scaleName.setDefault({}, status);
    if (status.code < 0)
        return;
    expert_ = &expert;
    // The second member is the position of the last level, 2 for three levels. levels_ must not be
    // empty, or the subtraction wraps round.
    parent_ = expert.createChannel(name_, {levels_, levels_.size() - 1}, status);
    if (parent_ == nullptr)
        return raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;  // the expert has undone its own failure
    parent_->setChildChannelExpert(this, status);
    // If the parent refuses this object as its child, the channel that was just created is
    // disabled again under a separate status, and the first error stays.
    nKvDiag100::undoOnError(status, [this](tStatus2& own) { close(own); });
}

// Needs the expert_ that open has stored.
void tTaskChannel::close(tStatus2& status) {
    expert_->disableChannel(name_, status);
}

iAttribute* tTaskChannel::findAttribute(i32 id, tStatus2& status) {
    iAttribute* const own = queryChannelAttributePtr(id, status);
    // The device expert is asked only when the chain found nothing without an error; an error goes
    // back to the caller as it is.
    return own != nullptr || status.code < 0 ? own : expert_->queryDeviceAttributePtr(id, name_, status);
}

// Nothing can hang below this channel, which is also why the search towards the child ends here
// with null and no error.
void tTaskChannel::setChildChannelExpert(iChannelExpert*, tStatus2& status) {
    raise(status, kStatusNotSupported);
}

// A lookup with a name goes straight to the parent and does not consider the scale names.
iAttribute* tTaskChannel::queryChannelAttributePtr(i32 id, const tName& name, tStatus2& status) {
    return parent_->queryChannelAttributePtr(id, name, status);
}

iAttribute* tTaskChannel::queryChannelAttributePtr(i32 id, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    for (tAttribute<tName>& scaleName : scaleNames_)
        if (scaleName.getID() == id)
            return &scaleName;
    return parent_->queryChannelAttributePtr(id, status);
}

nKvBroker100::tObject* tTaskChannel::queryChannelExpertInterfaceChainToParent(
    const nKvBroker100::tClass& interfaceClass, tStatus2& status) {
    return parent_->queryChannelExpertInterfaceChainToParent(interfaceClass, status);
}

nKvBroker100::tObject* tTaskChannel::queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass&,
                                                                             tStatus2&) {
    return nullptr;
}

// The order of the output is fixed: first the scale names, each with id, state and user value,
// then whatever the parent writes.
void tTaskChannel::exportChannelAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) {
    for (const tAttribute<tName>& scaleName : scaleNames_)
        scaleName.exportUserDesiredValue(writer, status);
    parent_->exportChannelAttributes(writer, status);
}

}  // namespace nKvExpert200
