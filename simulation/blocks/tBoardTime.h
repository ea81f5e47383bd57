#pragma once

#include "kvhostp/simulatedBus/tImperfections.h"

namespace nSimulation {

using nKvHostSim::tImperfections;

// The time of a board, for blocks that take some on a real one.
struct tBoardTime {
    nKvHostSim::tChance& chance;
    const u64& now;

    u64 drawEnd(u64 tImperfections::* limit) const { return now + chance.draw(limit); }
};

}  // namespace nSimulation
