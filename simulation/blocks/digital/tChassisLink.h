#pragma once

#include "simulation/blocks/tSettlingBit.h"
#include "simulation/registerKeys.h"

namespace nSimulation {

// The link to the chassis: data bytes out, a status byte in.
struct tChassisLink {
    void control(u32 value) {
        if (bit(value, 6))
            isBusy.beginBusy();
    }

    u8 status = 0;
    tSettlingBit isBusy;
};

}  // namespace nSimulation
