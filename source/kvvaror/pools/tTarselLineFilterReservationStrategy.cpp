#include "kvvaror/pools/tTarselLineFilterReservationStrategy.h"

#include <algorithm>

#include "kvdiagp/reportItems.h"
#include "kvvarorlp/statusDescriptions.h"

namespace nSylR100 {

namespace {

using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

constexpr std::string_view kUnit = "tTarselLineFilterReservationStrategy";

std::string getLineName(u32 line) {
    constexpr u32 kPFILines = tTarselLineFilterIdentifier::kPFILines;
    return line < kPFILines ? "PFI" + std::to_string(line) : "XSYN" + std::to_string(line - kPFILines);
}

const char* getFilterName(u32 filter) {
    constexpr std::array<const char*, 4> kNames{"No filter", "Small Filter", "Medium Filter", "Large Filter"};
    return filter < kNames.size() ? kNames[filter] : "Illegal";
}

void reportConflict(const nKvBroker100::tGUID& device, u32 line, u32 wanted, u32 current, tStatus2& status) {
    nKvUmbrel_1_0::tGenericStatusDescription description;
    description.addGUIDReportItem(nKvDiag100::kItemDevice, device);
    description.addNarrowStringReportItem(nKvDiag100::kItemTerminal, getLineName(line));
    description.addNarrowStringReportItem(nKvDiag100::kItemRequestedValue, getFilterName(wanted));
    description.addNarrowStringReportItem(nKvDiag100::kItemCurrentValue, getFilterName(current));
    raise(status, kStatusFilterWidthInUse, description, {kUnit, tReportID{224}});
}

}  // namespace

u32 tTarselLineFilterReservationStrategy::reserve(nKvRt100::iResourceIdentifier* identifier,
                                                  tStatus2& status) {
    if (status.code < 0)
        return 0;
    const auto* request = nKvBroker100::castTo<const tTarselLineFilterIdentifier>(identifier);
    if (request == nullptr) {
        raise(status, kStatusWrongClass);
        return 0;
    }
    for (u32 line = 0; line < lines_.size(); ++line) {
        const bool isWanted = request->getFilter(line) != tTarselLineFilterIdentifier::kNotPartOfThis;
        if (isWanted && lines_[line].users != 0 && lines_[line].filter != request->getFilter(line)) {
            reportConflict(request->getDeviceId().getGUID(), line, request->getFilter(line),
                           lines_[line].filter, status);
            return 0;
        }
    }
    for (u32 line = 0; line < lines_.size(); ++line)
        if (request->getFilter(line) != tTarselLineFilterIdentifier::kNotPartOfThis)
            lines_[line] = {lines_[line].users + 1, request->getFilter(line)};
    return 1;
}

void tTarselLineFilterReservationStrategy::release(nKvRt100::iResourceIdentifier* identifier, tStatus2&) {
    const auto* request = nKvBroker100::castTo<const tTarselLineFilterIdentifier>(identifier);
    if (request == nullptr)
        return;
    for (u32 line = 0; line < lines_.size(); ++line)
        if (request->getFilter(line) != tTarselLineFilterIdentifier::kNotPartOfThis)
            --lines_[line].users;
}

u32 tTarselLineFilterReservationStrategy::isReserved(tStatus2&) {
    return std::any_of(lines_.begin(), lines_.end(), [](const tLine& line) { return line.users != 0; });
}

}  // namespace nSylR100
