#pragma once

#include <initializer_list>
#include <span>
#include <string>

#include "kvbrokerp/broker.h"
#include "kvdiagp/statusHelpers.h"

namespace nKvRoute210 {

// An error that names the device, the terminals (source, then destination) and the attributes that chose
// them.
void raiseAboutTerminals(nKvDiag100::tStatus2& status, i32 code, const nKvBroker100::tGUID& device,
                         std::initializer_list<std::u16string_view> terminals,
                         std::span<const i32> attributeIDs = {},
                         const nKvDiag100::tOrigin& origin = std::source_location::current());

}  // namespace nKvRoute210
