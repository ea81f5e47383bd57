#pragma once

#include <optional>

#include "kvroute2p/taskRoutes.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

// For attributes whose value may name one of the board's physical channels as a terminal.
namespace nSylX100 {

// "Dev1/ao0" is the terminal "ao0" of the device "Dev1"; "ao0" names no device.
struct tTerminalNamePair {
    tName terminal;
    std::optional<tName> device;
};

tTerminalNamePair splitTerminalName(const tName& name, tStatus2& status);  // at its first "/"

// Whether the terminal is one of the board's physical channels.
bool hasTerminal(const tTerminalNamePair& name, const nSylRLP100::tBoardDescriptor& board,
                 const tStatus2& status);
// Whether the name fits this device: it names this one or none.
bool matchTerminalPattern(const tTerminalNamePair& name, const tGUID& device,
                          nKvRoute220::iTerminalUtilities& terminals, tStatus2& status);
// The terminal on this device, written as a physical channel: "Dev1/ao0".
tName buildTerminalName(const tTerminalNamePair& name, const tGUID& device,
                        nKvRoute220::iTerminalUtilities& terminals, tStatus2& status);

}  // namespace nSylX100
