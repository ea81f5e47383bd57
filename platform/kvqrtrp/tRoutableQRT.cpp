/*
 * Writes routing attributes into register fields. A single attribute is written directly, while a
 * list is checked in full before the routing group is guarded and the first pair is written.
 */
#include "kvqrtrp/tRoutableQRT.h"

#include <bit>

namespace nKvQrtR100 {

using nKvDiag100::tStatus2;
using nKvRoute210::tSettingPair;

void tRoutableQRT::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    map_.writeFieldLocked(id, value, &status);
}

void tRoutableQRT::setRoutingAttributes(const std::vector<tSettingPair>& pairs, tStatus2& status) {
    writePairs(pairs, status);
}

void tRoutableQRT::writePairs(std::span<const tSettingPair> pairs, tStatus2& status) {
    for (const tSettingPair& pair : pairs)
        check(pair, status);
    const nKvChip100::tGroupGuard routing(map_, nKvQrt200::kRoutingGroup, &status);
    for (const tSettingPair& pair : pairs)
        map_.writeFieldById(pair.id, pair.value, &status);
}

void tRoutableQRT::check(const tSettingPair& pair, tStatus2& status) {
    const nKvChip100::tCompositeID composite(pair.id);
    if (!map_.findRegister(composite.id, &status))
        return;
    const u32 mask = nKvQrt200::tMemMappedQRT::tRegister::getFieldMask(
        static_cast<nKvQrt200::tRegisterID>(composite.id), composite.field, &status);
    // Shifts the mask down to the greatest value the field holds: 0xF0 has four trailing zeros and
    // gives 15, so 16 is refused.
    if (pair.value > mask >> std::countr_zero(mask))
        raise(status, kStatusFieldValueTooWide);
}

}  // namespace nKvQrtR100
