/*
 * Writes routing attributes straight to the ASIC's register map, so nothing is left for a flush.
 * Both setters ask isHeldBack first, which drops output settings of the starting thread until
 * enableOutputRoutes clears starter_. The variant for the 37-pin boards filters the settings of
 * its fixed outputs before it calls the base.
 */
#include "kvvaror/routables/tTarselRoutable.h"

#include <algorithm>

#include "kvvaror/topographies/routingIDs.h"

namespace nSylR100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;
using nKvRoute210::tSettingPair;

namespace {

// The directions of PFI6 to PFI9.
constexpr u32 kFirstFixedDirection = 7, kLastFixedDirection = 10;

// clang-format off
// What decides whether a pin is driven, and by what.
constexpr struct tOutputRegisters { tRegisterID first; u32 count, lastField; } kOutputSelects[] = {
    {kPFIDirection,        1, 16},
    {kPortDirection,       1, 32},
    {kPFIOutputSelect,     5, 3},
    {kPFIOutputSelect + 5, 1, 1},
};
// clang-format on

}  // namespace

// A default thread id matches no running thread, so from here on isHeldBack is false for all
// callers. After a failed start the hold stays.
void tTarselRoutable::enableOutputRoutes(tStatus2& status) {
    if (status.code >= 0)
        starter_ = std::thread::id();
}

bool tTarselRoutable::isHeldBack(u32 id) const {
    const tCompositeID field(id);
    const auto holdsField = [&](const tOutputRegisters& row) {
        // The subtraction is unsigned: a register below the first of the row wraps to a huge
        // number and fails the comparison. Register kPFIOutputSelect + 5 with field 2 matches
        // neither of the last two rows: its offset 5 is outside the first of them, and field 2 is
        // above the last field of the other.
        return field.id - static_cast<u32>(row.first) < row.count && field.field <= row.lastField;
    };
    return starter_.load() == std::this_thread::get_id() && std::ranges::any_of(kOutputSelects, holdsField);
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
    // The lookups come before the first write, so a failure among them leaves the registers
    // untouched.
    if (status.code < 0)
        return;
    // Covers the groups of all the pairs until the end of the method, which is why the loop uses
    // writeFieldById and not writeFieldLocked.
    const tGroupGuard guard(map_, groups, &status);
    for (const tSettingPair& pair : pairs) {
        if (!isHeldBack(pair.id))
            map_.writeFieldById(pair.id, pair.value, &status);
    }
}

void tTarselRoutableWrapperFor37PinSylvar::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    const tCompositeID field(id);
    if (id == kFixedOutputsID) {
        const tGroupGuard guard(boardMap_, kFixedOutputGroup, &status);
        boardMap_.writeRegister(kFixedOutputControl, value, &status);
        return;
    }
    // PFI6 to PFI9 cannot become inputs.
    const bool isFixedOutput = field.id == static_cast<u32>(kPFIDirection) &&
                               field.field >= kFirstFixedDirection && field.field <= kLastFixedDirection;
    // Only a zero is dropped, and only for fields 7 to 10 of kPFIDirection; other values still
    // pass through the hold of the base.
    if (!isFixedOutput || value != 0)
        tTarselRoutable::setRoutingAttribute(id, value, status);
}

void tTarselRoutableWrapperFor37PinSylvar::setRoutingAttributes(const std::vector<tSettingPair>& pairs,
                                                                tStatus2& status) {
    // Goes through the setter above for each pair, since the base's list method knows neither
    // kFixedOutputsID nor the fixed directions.
    for (const tSettingPair& pair : pairs)
        setRoutingAttribute(pair.id, pair.value, status);
}

}  // namespace nSylR100
