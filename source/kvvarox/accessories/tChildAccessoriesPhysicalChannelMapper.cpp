/*
 * Expands one physical channel into the list of experts that will handle it. The channel itself
 * comes first; for an analog input the connected accessories are then searched for those on the
 * input's connector. These can add an expert for their sensor and one for the connection diagram,
 * and the first accessory with a pin map ends the search.
 */
#include "kvvarox/accessories/tChildAccessoriesPhysicalChannelMapper.h"

#include "kvvarorlp/boards/boardLookups.h"
#include "kvvarorlp/values/numberText.h"
#include "kvvarox/accessories/accessoryTable.h"
#include "kvvarox/channels/tChannelExpert.h"

namespace nSylX100 {

using nKvDevCfg100::tDevCfgConfiguration;

namespace {

constexpr std::u16string_view kInputPrefix = u"ai";

// The name of the connector that has this input; empty where the board has only one.
std::u16string_view findConnector(const nSylRLP100::tBoardDescriptor& board, const tName& input,
                                  tStatus2& status) {
    const std::span<const nSylRLP100::tPinRecord> pins = board.routingRecord->aiPins;
    // The prefix is cut off before the number is read, so "ai17" looks for the record of input 17.
    const u32 index =
        nSylRLP100::wideToUnsigned(std::u16string_view(input.str()).substr(kInputPrefix.size()), nullptr, 10);
    const nSylRLP100::tPinRecord* pin = nSylRLP100::findPinRecord(pins, static_cast<i32>(index));
    // An empty pin list is accepted and gives an empty connector name. An input missing from a
    // list that has entries is an error.
    if (pin == nullptr && !pins.empty())
        raise(status, kStatusNoSuchChannel, tReport().add(kItemPhysicalChannel, input),
              {"tChildAccessoriesPhysicalChannelMapper", tReportID{185}});
    return pin != nullptr ? pin->connector : u"";
}

bool isSensorSwitchedOff(const IkelmObjectEZPtr& entry, tStatus2& status) {
    const IkelmObjectEZPtr sensor =
        tDevCfgConfiguration::getCapabilityByCLSID(entry, nKelm100::kSensorSectionClass, status);
    // An entry without a sensor section counts as switched on.
    return sensor && sensor.getU32Property(nKelm100::kSensorEnabled, status) == 0;
}

}  // namespace

void tChildAccessoriesPhysicalChannelMapper::mapPhysicalChannel(
    tDevCfgConfiguration& configuration, const tPhysicalChannelConfiguration& channel,
    nKvDevCfg100::tChannelConfigurationList& configurations, tStatus2& status) {
    const tName& name = getPhysicalName(channel);
    const auto insertMapping = [&](std::size_t position, const tGUID& component, const char* expert) {
        tryAllocate(&status.code, [&] {
            configurations.insert(configurations.begin() + position, {component, {name}, expert, {}});
        });
    };
    // Position 1 is right behind the first element, which exists because the channel is added
    // before this is called. A diagram therefore goes ahead of a sensor expert added earlier: a
    // TQ-601 gives channel, tConnectionExpert, tAccessoriesDeviceExpert.
    const auto addDiagram = [&](const tGUID& component) {
        insertMapping(1, component, "nSylX100::tConnectionExpert");
    };

    tryAllocate(&status.code, [&] { configurations.push_back(channel); });
    // Channels without the prefix in their name are passed on alone.
    if (nKvTaskS100::findIgnoreCase(name.str(), 0, kInputPrefix) < 0)
        return;
    nKvDevCfg100::tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
    const auto* board =
        nSylRLP100::findBoardDescriptor(devices.getProductNumber(channel.componentGUID, status), status);
    std::vector<tGUID> accessories, entries;
    // The two lists run in parallel: the same index gives an accessory and its entry on this
    // device.
    devices.getConnectedAccessoriesForDevice(channel.componentGUID, accessories, entries, status);
    if (status.code < 0)
        return;

    const std::u16string_view connector = accessories.empty() ? u"" : findConnector(*board, name, status);
    for (std::size_t i = 0; i < accessories.size(); ++i) {
        const tAccessoryDescriptor* row =
            findAccessory(devices.getProductNumber(accessories[i], status), board, status);
        const IkelmObjectEZPtr entry = configuration.getStorage(status).openObject(entries[i], status);
        // An empty connector name lets every known accessory through. Otherwise an input on
        // "Connector 1" skips an accessory whose entry has the number 0.
        if (row == nullptr ||
            (!connector.empty() &&
             connector !=
                 makeConnectorName(entry.getU32Property(nKelm100::kConnectorNumber, status), status)))
            continue;
        // The sensor expert is given the entry, but the diagram the accessory itself. A model with
        // a sensor and no pin map, such as the TQ-610, lets the search go on.
        if (row->hasCJCSensor && !isSensorSwitchedOff(entry, status))
            insertMapping(configurations.size(), entries[i], "nSylX100::tAccessoriesDeviceExpert");
        if (row->hasPinMap)
            return addDiagram(accessories[i]);
    }
    // Reached only when no accessory supplied a diagram. The board then stands in as its own
    // accessory, and its row can be found by its model text.
    if (board->routingRecord->matchesAccessoriesByName)
        addDiagram(channel.componentGUID);
}

}  // namespace nSylX100
