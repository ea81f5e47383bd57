/*
 * Sets up accessory channels, which take their input from an expert above them and carry the
 * cold-junction channel and sensor class of their accessory. The device works first: its
 * initialize finds the product and the name of the sensor's input, and makeChannel hands both to
 * each new channel. The channel then fills its attributes from the table entry of the product.
 * Compiling fetches the input expression from the parents, and getScaledInputExpression passes it
 * on, so it has to come after compileChannel.
 */
#include "kvvarox/accessories/accessoriesExperts.h"

#include <algorithm>

#include "kvvarorlp/values/numberText.h"
#include "kvvarorlp/values/textConversion.h"
#include "kvvarox/accessories/accessoryTable.h"

namespace nSylX100 {

// ---- The channel

void tAccessoriesChannelExpert::initializeAccessoryChannel(
    iTaskFacade* task, iChannelExpert* parent, const tName& name,
    const tPhysicalChannelConfiguration& physicalChannel, u32 productID, const tName& cjcChannelName,
    tStatus2& status) {
    initialize(name, task, parent, status);
    attributes_.setOwner(task);
    const tAccessoryInitializer* entry =
        findAccessoryInitializer(productID, getPhysicalName(physicalChannel), nullptr, status);
    // Without an entry the ranges, the cold-junction channel and the sensor class all stay unset.
    if (entry == nullptr)
        return;
    // The table names the class that sets the attribute ranges, so a new kind of accessory needs
    // an entry and a class, but no change here.
    if (const auto initializer = nKvBroker100::createByName<nKvExpert200::iAttributeRangeInitializer>(
            entry->channelClassName, &status.code))
        initializer->apply(attributes_, status);
    cjcChannel_.setCoercedValue(cjcChannelName, status);
    sensorInitializer_.setCoercedValue(nSylRLP100::bytesToWideString(entry->sensorClassName, status), status);
}

void tAccessoriesChannelExpert::compileChannel(tStatus2& status) {
    if (status.code < 0)
        return;
    // The search starts at the parent, not at this channel, which is an input provider too and
    // would otherwise find itself. A channel without a parent ends in kStatusWrongClass, like one
    // whose parents provide no input.
    auto* const provider = getParent() != nullptr
                               ? nKvExpert200::queryTowardsParent<iInputProviderExpert>(*getParent(), status)
                               : nullptr;
    // The provider gets the flag itself, so a change is kept until somebody asks this channel for
    // its expression.
    if (provider != nullptr)
        expression_ = provider->getScaledInputExpression(isExpressionChanged_, status);
    else
        raise(status, kStatusWrongClass);
    addChannelToStatus(status);
}

iAttribute* tAccessoriesChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    iAttribute* const own = attributes_.getAttributePtr(id, status);
    // Own attributes win over those of the base class for the same ID.
    return own != nullptr ? own : tChannelExpert::queryChannelAttributePtr(id, status);
}

void tAccessoriesChannelExpert::exportChannelAttributes(iObjectWriter& writer, tStatus2& status) {
    attributes_.exportAttributes(writer, status);
    tChannelExpert::exportChannelAttributes(writer, status);
}

nKvScale200::iInputExpression* tAccessoriesChannelExpert::getScaledInputExpression(u32& changed,
                                                                                   tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    // Reports a change once and clears the flag. `changed` is set but never reset, so a caller can
    // gather changes over several calls. After an error the flag stays as it is for a later call.
    if (std::exchange(isExpressionChanged_, 0) != 0)
        changed = 1;
    return expression_;
}

nKvBroker100::tObject* tAccessoriesChannelExpert::queryOwnInterface(
    const nKvBroker100::tClass& interfaceClass, tStatus2&) {
    // Answers to the one interface that compileChannel looks for in parents, and gives null for
    // others.
    return nKvExpert200::isClassOf<iInputProviderExpert>(interfaceClass) ? this : nullptr;
}

// ---- The device

void tAccessoriesDeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    // `device` is moved from here, so the lines below read device_.
    tChainedDeviceExpert::initialize(task, std::move(device), status);
    // Follows a link of the device to another object, the accessory or the board that it is
    // connected to, and reads the product there.
    const auto productOf = [&](u32 link) {
        return device_.getObjectProperty(link, status).getU32Property(nKelm100::kProductID, status);
    };
    const std::u16string connector =
        makeConnectorName(device_.getU32Property(nKelm100::kConnectorNumber, status), status);
    productID_ = productOf(nKelm100::kAccessory);
    const nSylRLP100::tBoardDescriptor* board =
        nSylRLP100::findBoardDescriptor(productOf(nKelm100::kParentBoard), status);
    // Must stay ahead of the next step, which follows `board`.
    if (status.code < 0)
        return;

    // The sensor's input is counted from the first one of its connector.
    const std::span<const nSylRLP100::tPinRecord> pins = board->routingRecord->aiPins;
    // A pin without a connector name matches whatever the connector is.
    const auto first = std::ranges::find_if(
        pins, [&](const auto& pin) { return pin.connector.empty() || pin.connector == connector; });
    const tAccessoryDescriptor* row = findAccessory(productID_, nullptr, status);
    // The position of that pin plus the offset of the accessory: first pin at 16 and offset 1 give
    // "ai17". An accessory without a row counts as offset 0.
    const u32 input = static_cast<u32>(first - pins.begin()) + (row != nullptr ? row->cjcChannelOffset : 0);
    cjcChannelName_ = nSylRLP100::bytesToWideString("ai" + nSylRLP100::unsignedToString(input), status);
}

std::unique_ptr<tChannelExpert> tAccessoriesDeviceExpert::makeChannel(
    const tName& name, const tPhysicalChannelConfiguration& physicalChannel, iChannelExpert* parent,
    tStatus2& status) {
    auto channel = tryMake<tAccessoriesChannelExpert>(&status.code);
    if (channel != nullptr)
        channel->initializeAccessoryChannel(task_, parent, name, physicalChannel, productID_, cjcChannelName_,
                                            status);
    // The channel is returned even when its initialization failed, so the status decides whether
    // it can be used.
    return channel;
}

void tAccessoriesDeviceExpert::compile(tStatus2& status) {
    // The cast relies on channels_ holding nothing but what makeChannel builds. After an error the
    // remaining channels return at once and keep their old expression.
    for (const auto& channel : channels_)
        static_cast<tAccessoriesChannelExpert&>(*channel).compileChannel(status);
}

}  // namespace nSylX100
