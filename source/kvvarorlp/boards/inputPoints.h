#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylRLP100 {

// The points between which a front end can connect its converters. Each model can connect only some pairs of
// them. Smaller numbers are the terminals of the connector.
// clang-format off
enum tInputPoint : i32 {
    kPointConnector       = 0,    // together with the next: the terminals of each channel
    kPointConnectorReturn = 8,
    kPointOutputGround    = 256,
    kPointGround          = 257,
    kPointReference       = 261,
    kPointThermometer     = 264,
    kPointNone            = 269,  // gives no sample
    kPointMiddlePWM       = 271,
    kPointHighPWM         = 272,
    kPointOutput0         = 300,  // the other outputs follow
    kPointOutput1         = 301,
    kPointOwnOutput       = 332,  // of the channel's own number
};
// clang-format on

}  // namespace nSylRLP100
