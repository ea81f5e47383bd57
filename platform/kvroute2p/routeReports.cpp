/*
 * Builds a report from a device, its terminals and attributes, and raises the given code with it.
 */
#include "kvroute2p/routeReports.h"

#include "kvtaskp/tReport.h"

namespace nKvRoute210 {

void raiseAboutTerminals(nKvDiag100::tStatus2& status, i32 code, const nKvBroker100::tGUID& device,
                         std::initializer_list<std::u16string_view> terminals,
                         std::span<const i32> attributeIDs, const nKvDiag100::tOrigin& origin) {
    // An earlier error is kept, and no report is built for it.
    if (status.code < 0)
        return;
    nKvExpert200::tReport report;
    report.device(device);
    for (const std::u16string_view terminal : terminals)
        report.add(nKvDiag100::kItemTerminal, terminal);
    for (const i32 id : attributeIDs)
        report.attribute(id);
    raise(status, code, report, origin);
}

}  // namespace nKvRoute210
