#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

// The terminal accessories that plug into a board's connector.
namespace nSylX100 {

// The classes that set the defaults of a channel on an accessory, and of the sensor that it reads.
struct tAccessoryInitializer {
    std::u16string_view channelName;  // empty: every channel without an entry of its own
    std::string_view channelClassName;
    std::string_view sensorClassName = "";
};

// A model has one row for each connector that it can serve.
struct tAccessoryDescriptor {
    u32 productID;
    std::u16string_view name;
    u32 connectorIndex;
    bool hasPinMap;  // it may stand in connection diagrams
    u32 pinCount;
    std::span<const u32> groundPins = {};  // by analog input
    bool hasCJCSensor = false;
    u32 cjcChannelOffset = 0;  // of the input that reads the sensor, among those of the connector
    std::span<const tAccessoryInitializer> initializers = {};
};

std::span<const tAccessoryDescriptor> getAccessoryTable();

// Both are null without an error when there is none. With a board only rows of its connector count, and a
// board that names an accessory of its own falls back on that.
const tAccessoryDescriptor* findAccessory(u32 productID, const nSylRLP100::tBoardDescriptor* board,
                                          const tStatus2& status);
const tAccessoryInitializer* findAccessoryInitializer(u32 productID, const tName& channelName,
                                                      const nSylRLP100::tBoardDescriptor* board,
                                                      const tStatus2& status);

// "Connector 1", as a board's list of pins has it.
std::u16string makeConnectorName(u32 number, tStatus2& status);

}  // namespace nSylX100
