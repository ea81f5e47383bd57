/*
 * Takes terminal names apart, tests them against a board's channel table and a device, and puts
 * them together again as channel names. The pair from splitTerminalName is the input of the other
 * three; buildTerminalName ignores the pair's device, so matchTerminalPattern has to be asked
 * first where the name may belong to another device.
 */
#include "kvvarox/channels/tTerminalNamePair.h"

namespace nSylX100 {

tTerminalNamePair splitTerminalName(const tName& name, tStatus2& status) {
    tTerminalNamePair pair;
    tryAllocate(&status.code, [&] {
        const std::size_t slash = name.str().find(u'/');
        // Without a slash, npos + 1 wraps to 0 and the whole name is the terminal.
        // "Dev1/port0/line1" gives "port0/line1".
        pair.terminal = name.str().substr(slash + 1);
        if (slash != std::u16string::npos)
            pair.device = name.str().substr(0, slash);
    });
    return pair;
}

bool hasTerminal(const tTerminalNamePair& name, const nSylRLP100::tBoardDescriptor& board,
                 const tStatus2& status) {
    const nSylRLP100::tPhysicalChannelDescriptor& table = *board.routingRecord;
    for (const auto list : {table.aiChannels, table.aoChannels, table.digitalChannels, table.counterChannels})
        for (const nSylRLP100::tPhysicalChannelEntry& entry : list)
            if (nKvTaskS100::compareIgnoreCase(entry.name, name.terminal.str()) == 0)
                return status.code >= 0;
    return false;
}

bool matchTerminalPattern(const tTerminalNamePair& name, const tGUID& device,
                          nKvRoute220::iTerminalUtilities& terminals, tStatus2& status) {
    if (!name.device)
        return status.code >= 0;
    // No default device is given here, so that a first part that names no device is not taken for this one.
    tGUID named;
    std::string localName;
    tryAllocate(&status.code, [&] {
        terminals.parseTerminalName(name.device->str() + u'/' + name.terminal.str(), {}, named, localName,
                                    status);
    });
    return status.code >= 0 && named == device;
}

tName buildTerminalName(const tTerminalNamePair& name, const tGUID& device,
                        nKvRoute220::iTerminalUtilities& terminals, tStatus2& status) {
    tName full;
    terminals.expandTerminalName(name.terminal, device, full, status);
    // Drops the leading slash of "/Dev1/ao0". The test is needed because substr(1) throws on an
    // empty string.
    if (!full.empty())
        tryAllocate(&status.code, [&] { full = full.str().substr(1); });
    return status.code >= 0 ? full : tName();
}

}  // namespace nSylX100
