#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// Whether a board accepts an access, by the newer boards' offsets, although no block acts on it: it stores
// without effect and reads 0.
bool isIdleRegister(u32 offset, u32 width, bool isWrite);

}  // namespace nSimulation
