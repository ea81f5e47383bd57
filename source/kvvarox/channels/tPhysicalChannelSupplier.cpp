/*
 * Turns the fixed channel table of a board into the list that the hardware configuration reads.
 * The public call finds the board by product number and walks the table's four lists in order.
 * appendChannelInfo translates each entry; digital ones go through appendPortInfo, which adds
 * port, line and alias data to the record just appended. makeAliases is the hook for subclasses:
 * the numbering one keeps a running count between its calls, so the table's order decides the
 * numbers.
 */
#include "kvvarox/channels/tPhysicalChannelSupplier.h"

#include "kvvarorlp/boards/channelCodes.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylX100 {

using nKvDevCfg100::tPhysicalChannelInfo;
using nKvDevCfg100::tPhysicalChannelList;
using nSylRLP100::tPhysicalChannelEntry;

namespace {

void appendChannelInfo(const tGUID& device, const tPhysicalChannelEntry& entry,
                       tPhysicalChannelList& channels, tStatus2& status) {
    constexpr u32 kWithoutTerminals = 4, kLastKind = 2;
    std::vector<i32> terminalConfigurations, usageTypes;
    // Index 4 stands for no terminals and is dropped before the lookup, so an entry with only {4}
    // gives an empty list.
    for (const u32 index : entry.terminalConfigurations)
        if (index != kWithoutTerminals)
            terminalConfigurations.push_back(nSylRLP100::terminalConfigurationCode(index, status));
    for (const u32 index : entry.usageTypes)
        usageTypes.push_back(nSylRLP100::usageTypeCode(index, status));
    // A kind above 2 sets the error but does not stop the append: the record still goes into the
    // list with that kind, so the status has to be looked at before the list is used.
    if (entry.kind > kLastKind)
        raise(status, kStatusInconsistent, {"tPhysicalChannelSupplier", tReportID{138}});

    tPhysicalChannelInfo& info = channels.emplace_back();
    info.setName(entry.name, status);
    info.setSupportedTerminalConfigurationTypes(terminalConfigurations, status);
    info.setExpert(entry.expertName, status);
    info.setUsageTypes(usageTypes, status);
    info.device = device;
    info.isLine = entry.isLine;
    info.kind = entry.kind;
}

}  // namespace

void tPhysicalChannelSupplier::supplyPhysicalChannels(const tGUID& device, tPhysicalChannelList& channels,
                                                      nKvDevCfg100::tDevCfgConfiguration& configuration,
                                                      tStatus2& status) {
    const nSylRLP100::tBoardDescriptor* board = nSylRLP100::findBoardDescriptor(
        configuration.getDeviceConfiguration().getProductNumber(device, status), status);
    if (board == nullptr)
        return;
    const nSylRLP100::tPhysicalChannelDescriptor& table = *board->routingRecord;
    // Pointers rather than copies, so that the comparison with &table.digitalChannels below can
    // pick out the digital list.
    for (const auto* list :
         {&table.aiChannels, &table.aoChannels, &table.digitalChannels, &table.counterChannels})
        for (const tPhysicalChannelEntry& entry : *list)
            tryAllocate(&status.code, [&] {
                if (list == &table.digitalChannels)
                    appendPortInfo(device, entry, channels, status);
                else
                    appendChannelInfo(device, entry, channels, status);
            });
}

void tPhysicalChannelSupplier::appendPortInfo(const tGUID& device, const tPhysicalChannelEntry& entry,
                                              tPhysicalChannelList& channels, tStatus2& status) {
    appendChannelInfo(device, entry, channels, status);
    // This is the record of this very entry, since appendChannelInfo appends one whenever it
    // returns; an exception there leaves this method before this line.
    tPhysicalChannelInfo& info = channels.back();
    info.isNotPort = !entry.isPort;
    info.isPort = entry.isPort;
    info.portNumber = static_cast<u32>(entry.keyA);
    info.lineNumber = static_cast<u32>(entry.keyB);
    info.setExpansionList({entry.lineNames.begin(), entry.lineNames.end()}, status);
    info.setAliases(makeAliases(entry, status), status);
}

std::vector<std::u16string> tPhysicalChannelSupplier::makeAliases(const tPhysicalChannelEntry&, tStatus2&) {
    return {};
}

void tVaroPhysicalChannelSupplier::supplyPhysicalChannels(const tGUID& device, tPhysicalChannelList& channels,
                                                          nKvDevCfg100::tDevCfgConfiguration& configuration,
                                                          tStatus2& status) {
    // Each call starts again at line0; without this a second device would go on from the count of
    // the first.
    lineCount_ = 0;
    tPhysicalChannelSupplier::supplyPhysicalChannels(device, channels, configuration, status);
}

std::vector<std::u16string> tVaroPhysicalChannelSupplier::makeAliases(const tPhysicalChannelEntry& entry,
                                                                      tStatus2& status) {
    std::vector<std::u16string> aliases;
    // Ports take no number. With two ports of eight lines each, the first port's lines become
    // line0 to line7 and the second port's first line becomes line8.
    if (!entry.isPort)
        aliases.push_back(nSylRLP100::bytesToWideString("line" + std::to_string(lineCount_++), status));
    if (!entry.alias.empty())
        aliases.push_back(nSylRLP100::bytesToWideString(entry.alias, status));
    return aliases;
}

}  // namespace nSylX100
