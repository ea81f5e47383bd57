/*
 * Tells for a connection diagram where a channel's signals land on an accessory. The device expert
 * puts a channel expert on top of the board's channel and hands it the accessory's product number
 * and the board's descriptor. A query for one of the wiring texts reads the parent's current
 * texts, replaces the ground by a pin of the accessory and returns the channel's own attribute.
 * Other queries go to the base class.
 */
#include "kvvarox/accessories/connectionExperts.h"

#include "kvvarorlp/values/numberText.h"
#include "kvvarorlp/values/textConversion.h"
#include "kvvarox/accessories/accessoryTable.h"
#include "kvvarox/expertInterfaces.h"

namespace nSylX100 {

namespace {

// "AIGND/3" becomes the pin of that input's ground; what the accessory has no pin for stays as it is.
tName translateGround(const tName& terminal, std::span<const u32> groundPins, tStatus2& status) {
    constexpr std::u16string_view kGround = u"AIGND/";
    if (!nKvTaskS100::startsWithIgnoreCase(terminal.str(), kGround))
        return terminal;
    std::size_t digits = 0;
    const u32 input =
        nSylRLP100::wideToUnsigned(std::u16string_view(terminal.str()).substr(kGround.size()), &digits, 10);
    // Text without digits and inputs beyond the list keep their name. With kGrounds2, "AIGND/2"
    // becomes "25", while "AIGND/8" stays, as that list ends at input 7.
    if (digits == 0 || input >= groundPins.size())
        return terminal;
    return nSylRLP100::bytesToWideString(nSylRLP100::unsignedToString(groundPins[input]), status);
}

}  // namespace

tConnectionChannelExpert::tConnectionChannelExpert(iTaskFacade* task, iChannelExpert* parent,
                                                   const tName& name, u32 productID,
                                                   const nSylRLP100::tBoardDescriptor& board,
                                                   tStatus2& status)
    : tChannelExpert(name, task, parent, status), productID_(productID), board_(board) {
    attributes_.setOwner(task);
    // The empty defaults are what a reader gets when no wiring can be built.
    for (tAttribute<tName>* text : {&positive_, &negative_, &connector_, &accessory_})
        text->setDefault({}, status);
}

iAttribute* tConnectionChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    iAttribute* const own = attributes_.getAttributePtr(id, status);
    if (own == nullptr)
        return tChannelExpert::queryChannelAttributePtr(id, status);
    // A query for any of the four texts rebuilds all of them, so they follow the parent's present
    // values. After a failure the caller gets null and not a half-built text.
    tryAllocate(&status.code, [&] { buildWiring(status); });
    return status.code >= 0 ? own : nullptr;
}

void tConnectionChannelExpert::buildWiring(tStatus2& status) {
    const tAccessoryDescriptor* row = findAccessory(productID_, &board_, status);
    // This is no error: the query still succeeds and returns the attribute as it stands.
    if (row == nullptr || !row->hasPinMap)
        return;
    // A name that the parent already has takes precedence over the one in the table.
    const tName named = readParent(kAIAccessoryName, status);
    accessory_.setDefault(named.empty() ? tName(row->name) : named, status);
    positive_.setCoercedValue(readParent(kAIPositiveInputTerminal, status), status);
    connector_.setCoercedValue(readParent(kAIConnectorLabel, status), status);
    negative_.setCoercedValue(
        translateGround(readParent(kAINegativeInputTerminal, status), row->groundPins, status), status);
}

tName tConnectionChannelExpert::readParent(i32 id, tStatus2& status) {
    // The call must name the base class. Unqualified, it would reach the override above, which
    // calls buildWiring again, without end.
    tAttribute<tName>* text =
        castToAttribute<tName>(tChannelExpert::queryChannelAttributePtr(id, status), status);
    return text != nullptr ? text->getValue(status) : tName();
}

std::unique_ptr<tChannelExpert> tConnectionExpert::makeChannel(const tName& name,
                                                               const tPhysicalChannelConfiguration&,
                                                               iChannelExpert* parent, tStatus2& status) {
    // parent_ can be dereferenced because createChannel has refused a null parent before it calls
    // this.
    const iCapsProvider* caps = nKvExpert200::queryInterface<iCapsProvider>(*parent_, status);
    if (caps == nullptr || caps->getBoardDescriptor() == nullptr)
        raise(status, kStatusObjectMissing);
    const u32 productID = device_.getU32Property(nKelm100::kProductID, status);
    if (status.code < 0)
        return nullptr;
    // The channel keeps a reference to the descriptor, so the descriptor must outlive it.
    return tryMake<tConnectionChannelExpert>(&status.code, task_, parent, name, productID,
                                             *caps->getBoardDescriptor(), status);
}

}  // namespace nSylX100
