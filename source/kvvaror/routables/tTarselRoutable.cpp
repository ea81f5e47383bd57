#include "kvvaror/routables/tTarselRoutable.h"

#include <algorithm>

namespace nSylR100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;
using nKvRoute210::tSettingPair;

namespace {

// Direction and source of the pins: the fields 0 to lastField.
struct tOutputSelect {
    tRegisterID id;
    u32 lastField;
};
constexpr tOutputSelect kOutputSelects[] = {
    {kPFIDirection, 16},       {kPortDirection, 32},      {kPFIOutputSelect, 3},
    {kPFIOutputSelect + 1, 3}, {kPFIOutputSelect + 2, 3}, {kPFIOutputSelect + 3, 3},
    {kPFIOutputSelect + 4, 3}, {kPFIOutputSelect + 5, 1},
};

constexpr u32 kFixedOutputs = 172;
// The directions of PFI6 to PFI9.
constexpr u32 kFirstFixedDirection = 7, kLastFixedDirection = 10;

}  // namespace

bool tTarselRoutable::isHeldBack(u32 id) const {
    const tCompositeID field(id);
    return areOutputsHeldBack_ && std::ranges::any_of(kOutputSelects, [&](const tOutputSelect& select) {
               return field.id == static_cast<u32>(select.id) && field.field <= select.lastField;
           });
}

void tTarselRoutable::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    if (!isHeldBack(id))
        map_.writeFieldLocked(id, value, &status);
}

void tTarselRoutable::setRoutingAttributes(const std::vector<tSettingPair>& pairs, tStatus2& status) {
    tRegisterGroupSet groups;
    for (const tSettingPair& pair : pairs) {
        if (const auto found = map_.findRegister(tCompositeID(pair.id).id, &status))
            groups.select(found.getRegisterGroup());
    }
    if (status.code < 0)
        return;
    const tGroupGuard guard(map_, groups, &status);
    for (const tSettingPair& pair : pairs) {
        if (!isHeldBack(pair.id))
            map_.writeFieldById(pair.id, pair.value, &status);
    }
}

void tTarselRoutable::enableOutputRoutes(tStatus2& status) {
    if (status.code >= 0)
        areOutputsHeldBack_ = false;
}

void tTarselRoutableWrapperFor37PinSylvar::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    const tCompositeID field(id);
    if (id == kFixedOutputs) {
        const tGroupGuard guard(boardMap_, kFixedOutputGroup, &status);
        boardMap_.writeRegister(kFixedOutputControl, value, &status);
        return;
    }
    // These lines can't become inputs.
    const bool isFixedOutput = field.id == static_cast<u32>(kPFIDirection) &&
                               field.field >= kFirstFixedDirection && field.field <= kLastFixedDirection;
    if (!isFixedOutput || value != 0)
        tTarselRoutable::setRoutingAttribute(id, value, status);
}

void tTarselRoutableWrapperFor37PinSylvar::setRoutingAttributes(const std::vector<tSettingPair>& pairs,
                                                                tStatus2& status) {
    for (const tSettingPair& pair : pairs)
        setRoutingAttribute(pair.id, pair.value, status);
}

}  // namespace nSylR100
