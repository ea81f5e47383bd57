#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"

namespace nAcquisition {

// What a board can be asked for; longer acquisitions go on until they are stopped.
struct tLimits {
    u32 channels;
    f64 minimumRate, maximumRate;
    u32 minimumScans, maximumScans;
    nSylRLP100::tScaledRange usualRange;  // 10 V where there is that one
};
tLimits getLimits(const nSylRLP100::tBoardDescriptor& board);

}  // namespace nAcquisition
