#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

// When a FIFO of clocked lines requests a transfer. Each direction knows kHalf and one of the conditions for
// single samples; other values leave the hardware as it is.
enum class tCDIOTransferCondition : i32 {
    kNone = -1,
    kInputNotEmpty = 0,
    kHalf = 1,
    kOutputNotFull = 2,
};

}  // namespace nSylP100
