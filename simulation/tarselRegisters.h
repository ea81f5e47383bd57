#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// Whether a newer board accepts an access although no block acts on it: stores without effect, and the
// registers of blocks that are not simulated yet, which read 0.
bool isAcceptedByTarsel(u32 offset, u32 width, bool isWrite);

}  // namespace nSimulation
