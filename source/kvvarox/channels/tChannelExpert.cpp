/*
 * Links the experts that describe one channel into a chain and passes questions along it. A search
 * for an interface asks the expert itself and then moves one link up or down, until one answers or
 * the chain ends with null. Attribute queries and exports go straight to the parent, so a derived
 * class must look at its own attributes first. With a failed status nothing is passed on.
 */
#include "kvvarox/channels/tChannelExpert.h"

#include "kvhostp/tPermanent.h"

namespace nSylX100 {

using nKvBroker100::tClass;
using nKvBroker100::tObject;

tChannelExpert::tChannelExpert(const tName& name, iTaskFacade* task, iChannelExpert* parent,
                               tStatus2& status) {
    // The qualified name fixes the call to this class, as virtual dispatch cannot reach a derived
    // override from a constructor.
    tChannelExpert::initialize(name, task, parent, status);
}

void tChannelExpert::initialize(const tName& name, iTaskFacade* task, iChannelExpert* parent,
                                tStatus2& status) {
    // Copying the name can run out of memory; then the task and the parent stay as they were.
    if (!tryAllocate(&status.code, [&] { name_ = name; }))
        return;
    task_ = task;
    parent_ = parent;
}

void tChannelExpert::setChildChannelExpert(iChannelExpert* child, tStatus2& status) {
    if (status.code >= 0)
        child_ = child;
}

tObject* tChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& interfaceClass,
                                                                  tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (tObject* own = queryOwnInterface(interfaceClass, status))
        return own;
    return parent_ != nullptr ? parent_->queryChannelExpertInterfaceChainToParent(interfaceClass, status)
                              : nullptr;
}

tObject* tChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& interfaceClass,
                                                                 tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (tObject* own = queryOwnInterface(interfaceClass, status))
        return own;
    return child_ != nullptr ? child_->queryChannelExpertInterfaceChainToChild(interfaceClass, status)
                             : nullptr;
}

iAttribute* tChannelExpert::queryChannelAttributePtr(i32 id, const tName& name, tStatus2& status) {
    return parent_ != nullptr && status.code >= 0 ? parent_->queryChannelAttributePtr(id, name, status)
                                                  : nullptr;
}

iAttribute* tChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    return parent_ != nullptr && status.code >= 0 ? parent_->queryChannelAttributePtr(id, status) : nullptr;
}

void tChannelExpert::exportChannelAttributes(iObjectWriter& writer, tStatus2& status) {
    if (parent_ != nullptr && status.code >= 0)
        parent_->exportChannelAttributes(writer, status);
}

void tChannelExpert::addChannelToStatus(tStatus2& status) const {
    const auto* report = castTo<nKvDiag100::tStatus2Description>(status.getDescription());
    // An error without a readable report has no device item to show either, so it gets the channel
    // too.
    if (report == nullptr || !report->hasReportItem(kItemDevice))
        insistOnChannelInStatus(status);
}

void tChannelExpert::insistOnChannelInStatus(tStatus2& status) const {
    nKvExpert200::nameChannel(name_, status);
}

const tName& getPhysicalName(const tPhysicalChannelConfiguration& configuration) {
    // The function returns a reference, so the empty name has to outlive the call. Otherwise the
    // result refers into the configuration and is valid only as long as its first name.
    static const tPermanent<tName> kNoName;
    return configuration.names.empty() ? *kNoName : configuration.names.front();
}

}  // namespace nSylX100
