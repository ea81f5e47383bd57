#pragma once

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// Whether a newer board accepts an access although no block acts on it: it stores without effect and reads 0.
bool isAcceptedByTarsel(u32 offset, u32 width, bool isWrite);

}  // namespace nSimulation
