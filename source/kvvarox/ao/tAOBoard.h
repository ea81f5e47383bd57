#pragma once

#include "kvroute2p/taskRoutes.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// What the analog-output experts of a task know of their board. The device expert lends it to the others.
struct tAOBoard {
    iTaskFacade* task = nullptr;
    nKvRoute220::iTerminalUtilities* terminals = nullptr;
    const nSylRLP100::tBoardDescriptor* board = nullptr;
    tGUID guid;
    tName name;      // "Dev1"
    u32 memory = 0;  // samples that can wait on the board
    bool isSimulated = false;

    const nSylRLP100::tAOCapabilityRecord& getOutput() const { return *board->aoRecord; }
    bool hasLargeMemory() const { return getOutput().outputWindow != nullptr; }
};

}  // namespace nSylX100
