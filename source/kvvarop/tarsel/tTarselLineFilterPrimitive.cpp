/*
 * Holds a two-bit filter code for each line in one word per line group, and touches the filter
 * registers only in apply, which writes both words.
 */
#include "kvvarop/tarsel/tTarselLineFilterPrimitive.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

void tTarselLineFilterPrimitive::checkLineFilter(u32 line, u32 filter, u32 group, tStatus2& status) {
    if (group < kLineGroups && (line >= fitted_[group] || filter >= kFilters))
        raise(status, kStatusInconsistent);
}

void tTarselLineFilterPrimitive::setLineFilter(u32 line, u32 filter, u32 group, tStatus2& status) {
    checkLineFilter(line, filter, group, status);
    // checkLineFilter lets an unknown group pass without an error, so the group is tested again
    // before it indexes pending_.
    if (status.code < 0 || group >= kLineGroups)
        return;
    constexpr u8 kWidth = 2;
    const tField field{kPFIFilter, static_cast<u8>(kWidth * line), kWidth};
    const tGroupGuard guard(map_, kPFIGroup, &status);
    pending_[group] = (pending_[group] & ~field.mask()) | field.place(filter);
}

void tTarselLineFilterPrimitive::apply(tStatus2& status) {
    const tGroupGuard guard(map_, kPFIGroup, &status);
    map_.writeRegister(kPFIFilter, pending_[kFilteredPFI], &status);
    map_.writeRegister(kXSYNFilter, pending_[kFilteredTriggers], &status);
    map_.synchronize(&status);
}

}  // namespace nSylP100
