#pragma once

#include <span>
#include <string_view>

#include "kvhostp/hostTypes.h"

namespace nKvDiag100 {
class tStatus2;
}

// Which products carry counters of the ASIC's counter family. The table is shared with the family's other
// boards.
namespace nSylRLP100 {

struct tCounterDeviceDescriptor {
    std::string_view name;
    std::span<const u32> productIDs;
    std::string_view pinoutTopic;
    std::string_view filterLineManagerName;  // empty: the counters' inputs have no line filters
};

inline constexpr u32 kCounterDeviceCount = 13;

std::span<const tCounterDeviceDescriptor, kCounterDeviceCount> getCounterDeviceDescriptors();

// Null with kStatusProductNotSupported when the product has no such counters.
const tCounterDeviceDescriptor* findCounterDeviceDescriptor(u32 productID, nKvDiag100::tStatus2& status);

}  // namespace nSylRLP100
