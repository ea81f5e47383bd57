#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylR100 {

// What initialisers, clients and calibration managers send to a board's driver.
// clang-format off
enum tDriverControl : u32 {
    kDriverRebuild           = 1,
    kDriverRelease           = 2,   // the whole device goes to somebody outside
    kDriverReclaim           = 3,
    kDriverReserveRouting    = 5,   // older boards answer a word...
    kDriverReleaseRouting    = 6,   // ...that comes back here
    kDriverGetDeviceID       = 7,
    kDriverCreateResources   = 8,   // older boards
    kDriverDownload          = 10,  // older boards
    kDriverGetProductID      = 11,
    kDriverReserveDevice     = 12,  // newer boards
    kDriverReleaseDevice     = 13,  // newer boards
    kDriverGetKind           = 15,
    kDriverTearDown          = 17,  // older boards
    kDriverStartFailed       = 18,  // older boards
    kDriverIsSimulated       = 19,
    kDriverCountChildDevices = 35,  // newer boards
    kDriverGetChildDevices   = 36,  // newer boards
};

// The block of kDriverDownload holds this kind, the image's length and its bytes.
enum tImageKind : i32 {
    kFirstFPGAImage       = 1,
    kAIMainImage          = 2,  // answers the bytes of input memory
    kAIMemoryDetectImage  = 3,
    kAOMainImage          = 4,
    kAOMemoryDetectImage  = 5,  // answers the bytes of output memory
};
// clang-format on
constexpr u32 kImageHeaderSize = 8;

}  // namespace nSylR100
