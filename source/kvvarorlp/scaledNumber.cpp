/*
 * Compares scaled numbers and ranges by value, in integers. Both mantissas are brought to one
 * power, so 2 x 10^0 against 2000 x 10^-3 becomes 2000 against 2000.
 */
#include "kvvarorlp/scaledNumber.h"

#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

constexpr bool fits(i64 mantissa) {
    return mantissa == static_cast<i32>(mantissa);
}

// In steps of three, as the boards' EEPROMs count. Stops as soon as the mantissa is too large for any number.
void lowerPower(i64& mantissa, i32& power, i32 target) {
    // An i32 times 1000 fits i64, so stopping after the first mantissa beyond 32 bits rules out
    // overflow.
    while (power > target && fits(mantissa)) {
        mantissa *= 1000;
        power -= 3;
    }
}

}  // namespace

bool equalScaledNumber(const tScaledNumber& a, const tScaledNumber& b, tStatus2& status) {
    if (a.unit != b.unit)
        return false;
    i64 mantissaA = a.mantissa, mantissaB = b.mantissa;
    i32 powerA = a.power, powerB = b.power;
    lowerPower(mantissaA, powerA, powerB);
    // If the first call overshot b's power, this one lowers b in turn.
    lowerPower(mantissaB, powerB, powerA);
    if (powerA == powerB && fits(mantissaA) && fits(mantissaB))
        return mantissaA == mantissaB;
    raise(status, kStatusValueOutsideTable, "tScaledNumber", __LINE__);
    return false;
}

bool equalRange(const tScaledRange& a, const tScaledRange& b, tStatus2& status) {
    // Different minimums end the comparison, and the maximums then raise nothing.
    return equalScaledNumber(a.minimum, b.minimum, status) && equalScaledNumber(a.maximum, b.maximum, status);
}

bool rangesEqual(const tScaledRange* a, const tScaledRange* b, tStatus2& status) {
    return a != nullptr && b != nullptr && equalRange(*a, *b, status);
}

}  // namespace nSylRLP100
