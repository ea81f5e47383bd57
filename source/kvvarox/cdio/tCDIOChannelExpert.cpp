/*
 * Gives the channels of a correlated port their transfer attributes and brings the channels of one
 * task to a common choice. tCDIOChannelGroup::compile passes one tCDIOTransfer through agreeOn of
 * channel after channel and stores the result in the shared tCDIODeviceNode.
 * setCoercedAndMarkVerified copies the node's values back into a channel's attributes, so it has
 * to run after the group's compile.
 */
#include "kvvarox/cdio/tCDIOChannelExpert.h"

#include "kvvarox/cdio/tCDIODeviceCapabilities.h"

namespace nSylX100 {

void tCDIOChannelExpert::initialize(iTaskFacade* task, tDigDeviceCapabilities& capabilities,
                                    tLineTree& lineTree, const tName& name,
                                    const nKvExpert200::tPhysicalChannelConfiguration& physicalChannel,
                                    tStatus2& status) {
    tDigChannelExpert::initialize(task, capabilities, lineTree, name, physicalChannel, status);
    node_ = castPart<tCDIODeviceNode>(lineTree.getDeviceNodeRef(), status);
    attributes_.setOwner(task);
    if (const auto* const board = castPart<tCDIODeviceCapabilities>(capabilities, status))
        board->applyChannelDefaults(attributes_, status);
}

// Forgets what an earlier compile has chosen, because only the user's own values count.
void tCDIOChannelExpert::compile(tStatus2& status) {
    attributes_.forgetCoercions(status);
    tDigChannelExpert::compile(status);
}

bool tCDIOChannelExpert::agreeOn(tCDIOTransfer& transfer, tReport& differences) const {
    bool agrees = true;
    // Does not stop at the first difference: if mechanism and condition both contradict, both IDs
    // end up in `differences`.
    const auto admit = [&](auto& shared, const auto& attribute) {
        if (shared.admit(attribute))
            return;
        differences.attribute(attribute.getID());
        agrees = false;
    };
    const tDirection& own = isOutput() ? output_ : input_;
    admit(transfer.mechanism, own.mechanism);
    admit(transfer.condition, own.condition);
    if (isOutput())
        admit(transfer.onboardOnly, onboardOnly_);
    return agrees;
}

// Fills the attributes of both directions, so the one that the task does not use takes whatever
// the node holds for it.
void tCDIOChannelExpert::setCoercedAndMarkVerified(tStatus2& status) {
    tDigChannelExpert::setCoercedAndMarkVerified(status);
    const auto take = [&](tDirection& own, const tCDIOTransfer& chosen) {
        own.mechanism.setCoercedValue(chosen.mechanism.value, status);
        own.condition.setCoercedValue(chosen.condition.value, status);
    };
    take(input_, node_->transfers[kDigChannelInput]);
    take(output_, node_->transfers[kDigChannelOutput]);
    onboardOnly_.setCoercedValue(node_->transfers[kDigChannelOutput].onboardOnly.value, status);
    attributes_.markAllVerified(status);
}

iAttribute* tCDIOChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    resolveDirection(status);
    iAttribute* const own = attributes_.getAttributePtr(id, status);
    // An attribute of the other direction is left to the base. On an output channel,
    // input_.mechanism makes isOfInput and isOutput() both true, so it is not answered here;
    // onboardOnly_ makes them false and true, so it is. While the direction is pending, both sides
    // answer.
    const bool isOfInput = own == &input_.mechanism || own == &input_.condition;
    return own != nullptr && (isDirectionPending() || isOfInput != isOutput())
               ? own
               : tDigChannelExpert::queryChannelAttributePtr(id, status);
}

// Unlike queryChannelAttributePtr, this finds the attributes of both directions, whatever the
// channel's own is.
iAttribute* tCDIOChannelExpert::getAttributePtr(i32 id, tStatus2& status) {
    iAttribute* const own = attributes_.getAttributePtr(id, status);
    return own != nullptr ? own : tDigChannelExpert::getAttributePtr(id, status);
}

nKvBroker100::tObject* tCDIOChannelExpert::queryChannelExpertInterfaceChainToChild(
    const nKvBroker100::tClass& wanted, tStatus2& status) {
    // A timed output hides iInputProviderExpert from the search, even if a parent offers it.
    if (node_->streamKind == tCDIOStreamKind::kTimedOutput &&
        nKvExpert200::isClassOf<iInputProviderExpert>(wanted))
        return nullptr;
    return queryChannelExpertInterfaceChainToParent(wanted, status);
}

void tCDIOChannelExpert::exportChannelAttributes(iObjectWriter& writer, tStatus2& status) {
    attributes_.exportAttributes(writer, status);
    tDigChannelExpert::exportChannelAttributes(writer, status);
}

void tCDIOChannelGroup::compile(tStatus2& status) {
    tChannelGroup::compile(status);
    tCDIOTransfer transfer{{kProgrammedIO}, {kFIFOHalfFull}};  // holds only without channels
    for (const auto& expert : *channelExperts) {
        const auto* const channel = castPart<tCDIOChannelExpert>(*expert, status);
        tReport differences;
        // The status is tested first because `channel` can be used only after a successful cast.
        // After the first disagreement the test also skips the remaining channels, so the error
        // names one channel.
        if (status.code >= 0 && !channel->agreeOn(transfer, differences))
            raise(status, kStatusChannelsDisagree,
                  differences.device(capabilities->getDeviceGUID()).channel(channel->getName()));
    }
    auto* const node = castPart<tCDIODeviceNode>(lineTree->getDeviceNodeRef(), status);
    // Only the entry of the group's direction is replaced, and after an error the node keeps its
    // former values.
    if (status.code >= 0)
        node->transfers[isOutput()] = transfer;
}

}  // namespace nSylX100
