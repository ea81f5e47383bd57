#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

// The bytes of memory behind an older board's FIFOs.
struct tMemorySizes {
    u32 ai = 0, ao = 0;
};

}  // namespace nSylP100
