/*
 * Narrows 64-bit values and converts times between units, reporting failures through a plain
 * status code.
 */
#include "kvvarorlp/statusHelpers.h"

#include "kvhostp/timebase.h"

namespace nSylRLP100 {

u32 narrowU64ToU32(u64 value, i32* code) {
    if (value > 0xFFFFFFFF)
        setCode(code, kStatusValueExceeds32Bits);
    return static_cast<u32>(value);
}

u64 convertTimeUnits(u64 value, u32 fromUnit, u32 toUnit, i32* code) {
    if (fromUnit == toUnit)
        return value;
    // Equal units have already returned their value, even after an earlier failure.
    if (hasFailed(code))
        return 0;
    const auto& table = tTimerUtility::conversionTable;
    if (fromUnit >= table.size() || toUnit >= table.size()) {
        setCode(code, kStatusInconsistent);
        return 0;
    }
    const u64 factor = table[fromUnit][toUnit];
    // A higher unit number is the coarser unit, so going down multiplies and going up divides.
    return fromUnit > toUnit ? value * factor : value / factor;
}

}  // namespace nSylRLP100
