#include "kvvaror/pools/tTarselLineFilterReservationStrategy.h"

#include <algorithm>

#include "kvvaror/settings/tTarselLineFilterIdentifier.h"
#include "kvvarorlp/statusDescriptions.h"

namespace nSylR100 {

namespace {

using nKvDiag100::tStatus2;

constexpr std::string_view kUnit = "tTarselLineFilterReservationStrategy";

struct tLineGroup {
    const char* name;
    u32 firstLine, lines;
};
constexpr std::array<tLineGroup, 2> kLineGroups{{{"PFI", 0, 16}, {"XSYN", 16, 8}}};

// What the identifier asks for, in the order of the strategy's lines.
std::array<u32, 24> getFilters(const tTarselLineFilterIdentifier& identifier, tStatus2& status) {
    std::array<u32, 24> filters;
    filters.fill(tTarselLineFilterIdentifier::kNotPartOfThis);
    for (u32 group = 0; group < kLineGroups.size(); ++group)
        if (const u32* const asked = identifier.filters(group, status))
            std::copy_n(asked, kLineGroups[group].lines, filters.begin() + kLineGroups[group].firstLine);
    return filters;
}

std::string getLineName(u32 line) {
    const tLineGroup& group = kLineGroups[line < kLineGroups[1].firstLine ? 0 : 1];
    return group.name + std::to_string(line - group.firstLine);
}

const char* getFilterName(u32 filter) {
    constexpr std::array<const char*, 4> kNames{"No filter", "Small Filter", "Medium Filter", "Large Filter"};
    return filter < kNames.size() ? kNames[filter] : "Illegal";
}

void reportConflict(const nKvBroker100::tGUID& device, u32 line, u32 wanted, u32 current, tStatus2& status) {
    nKvUmbrel_1_0::tGenericStatusDescription description;
    description.addGUIDReportItem(1, device);
    description.addNarrowStringReportItem(2, getLineName(line));
    description.addNarrowStringReportItem(36, getFilterName(wanted));
    description.addNarrowStringReportItem(227, getFilterName(current));
    raise(status, kStatusFilterWidthInUse, description, {kUnit, 224});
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
    const auto wanted = getFilters(*request, status);
    for (u32 line = 0; line < lines_.size(); ++line) {
        const bool isWanted = wanted[line] != tTarselLineFilterIdentifier::kNotPartOfThis;
        if (isWanted && lines_[line].users != 0 && lines_[line].filter != wanted[line]) {
            reportConflict(request->getDeviceId().getGUID(), line, wanted[line], lines_[line].filter, status);
            return 0;
        }
    }
    for (u32 line = 0; line < lines_.size(); ++line)
        if (wanted[line] != tTarselLineFilterIdentifier::kNotPartOfThis)
            lines_[line] = {lines_[line].users + 1, wanted[line]};
    return 1;
}

void tTarselLineFilterReservationStrategy::release(nKvRt100::iResourceIdentifier* identifier, tStatus2&) {
    const auto* request = nKvBroker100::castTo<const tTarselLineFilterIdentifier>(identifier);
    if (request == nullptr)
        return;
    tStatus2 own;
    const auto given = getFilters(*request, own);
    for (u32 line = 0; line < lines_.size(); ++line)
        if (given[line] != tTarselLineFilterIdentifier::kNotPartOfThis)
            --lines_[line].users;
}

u32 tTarselLineFilterReservationStrategy::isReserved(tStatus2&) {
    return std::any_of(lines_.begin(), lines_.end(), [](const tLine& line) { return line.users != 0; });
}

}  // namespace nSylR100
