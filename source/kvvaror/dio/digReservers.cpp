/*
 * Reserves digital lines given as a bit mask in which bit n means line n. PFI lines are taken one
 * at a time as routing terminals, with a rollback on refusal, whereas front connector lines go to
 * the resource pool in one request. Both releases collect errors in a separate status.
 */
#include "kvvaror/dio/digReservers.h"

#include "kvdiagp/reportItems.h"
#include "kvroute2p/routing.h"
#include "kvvarorlp/boards/terminalNames.h"
#include "kvvarorlp/statusDescriptions.h"

namespace nSylR100 {

using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;
using nKvRoute210::tPoolOfRoutingPools;

void tTarselPFIDigReserver::reserve(u32 lines, tStatus2& status) {
    // Refuses lines beyond the table: with a count of 16, the mask 0x10000 leaves 1 after the
    // shift. The count must stay below 32, because shifting a u32 by its full width is undefined.
    if (lines >> table_.count != 0)
        raise(status, kStatusInconsistent, {"tTarselPFIDigReserver"});
    for (u32 line = 0; line < table_.count && status.code >= 0; ++line) {
        if ((lines >> line & 1) == 0)
            continue;
        const std::u16string_view terminal = nSylRLP100::nTerminal::kPFI[table_.first + line];
        // Kept apart from the caller's status, which gets kStatusTerminalInUse with the device and
        // the terminal instead of the refusal's own code.
        tStatus2 refusal;
        tPoolOfRoutingPools::reserveTerminal(device_, terminal, refusal);
        if (refusal.code >= 0)
            continue;
        nKvUmbrel_1_0::tGenericStatusDescription description;
        description.addGUIDReportItem(nKvDiag100::kItemDevice, device_.getGUID());
        description.addWideStringReportItem(nKvDiag100::kItemTerminal, std::u16string(terminal));
        raise(status, kStatusTerminalInUse, description, {"tTarselPFIDigReserver", tReportID{75}});
        release(lines & ((1u << line) - 1), status);
    }
}

void tTarselPFIDigReserver::release(u32 lines, tStatus2& status) {
    for (u32 line = 0; line < table_.count; ++line) {
        if ((lines >> line & 1) == 0)
            continue;
        runMerged(status, [&](tStatus2& own) {
            tPoolOfRoutingPools::releaseTerminal(device_, nSylRLP100::nTerminal::kPFI[table_.first + line],
                                                 own);
        });
    }
}

void tTarselFrontConnectorDigReserver::reserve(u32 lines, tStatus2& status) {
    nKvRt100::tResourcePool::instance(status)->reserveResource(identify(lines), nullptr, status);
}

void tTarselFrontConnectorDigReserver::release(u32 lines, tStatus2& status) {
    runMerged(status, [&](tStatus2& own) {
        nKvRt100::tResourcePool::instance(own)->releaseResource(identify(lines), nullptr, own);
    });
}

const nKvRt100::tGeneralIdentifier& tTarselFrontConnectorDigReserver::identify(u32 lines) {
    // The constructor has linked port_ to lines_, so setting the mask here changes what the
    // returned identifier names. The next call changes it again.
    lines_ = {lines, nKvDigR100::tCNDXMaskedIdentifier::kFrontConnector};
    return port_;
}

}  // namespace nSylR100
