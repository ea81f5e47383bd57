#include "kvvarorlp/values/scaledNumber.h"

#include "kvvarorlp/statusHelpers.h"
#include "kvvarorlp/values/tolerance.h"

namespace nSylRLP100 {
namespace {

constexpr bool fits(i64 mantissa) {
    return mantissa == static_cast<i32>(mantissa);
}

// Lowers the power in steps of three, as the boards' EEPROMs count, until the mantissa is too large for any
// number.
void lowerPower(i64& mantissa, i32& power, i32 target) {
    // The product of an i32 and 1000 always fits i64. The loop therefore ends one step past 32
    // bits at most, before anything can overflow.
    while (power > target && fits(mantissa)) {
        mantissa *= 1000;
        power -= 3;
    }
}

}  // namespace

f64 tScaledNumber::toDouble() const {
    const auto times = [this](f64 factor) { return asDouble(mantissa * factor); };
    switch (power) {
        case -15: return times(1e-15);
        case -12: return times(1e-12);
        case -9: return times(1e-9);
        case -6: return times(1e-6);
        case -3: return times(1e-3);
        case 3: return times(1e3);
        case 6: return times(1e6);
        // The mantissa stands as it is, for power 0 as for those not listed.
        default: return mantissa;
    }
}

f64 tScaledRange::width(tStatus2& status) const {
    if (status.code < 0)
        return 0;
    const f64 width = maximum.toDouble() - minimum.toDouble();
    if (width >= 0)
        return width;
    raise(status, kStatusInconsistent);
    return 0;
}

// The tolerance widens both ends: 10.00000005 still lies in k10V, 10.000001 does not.
bool tScaledRange::contains(f64 value) const {
    constexpr f64 kTolerance = 1e-7;
    return lessOrApproxEqualTol(minimum.toDouble(), value, kTolerance) &&
           lessOrApproxEqualTol(value, maximum.toDouble(), kTolerance);
}

bool equalScaledNumber(const tScaledNumber& a, const tScaledNumber& b, tStatus2& status) {
    if (a.unit != b.unit)
        return false;
    i64 mantissaA = a.mantissa, mantissaB = b.mantissa;
    i32 powerA = a.power, powerB = b.power;
    lowerPower(mantissaA, powerA, powerB);
    lowerPower(mantissaB, powerB, powerA);
    // Powers that differ by no multiple of three never meet: 0 against -2 goes to -3, then -2 goes
    // to -5. A mantissa beyond 32 bits fails even at equal powers.
    if (powerA == powerB && fits(mantissaA) && fits(mantissaB))
        return mantissaA == mantissaB;
    raise(status, kStatusInconsistent, {"tScaledNumber"});
    return false;
}

bool equalRange(const tScaledRange& a, const tScaledRange& b, tStatus2& status) {
    return equalScaledNumber(a.minimum, b.minimum, status) && equalScaledNumber(a.maximum, b.maximum, status);
}

bool rangesEqual(const tScaledRange* a, const tScaledRange* b, tStatus2& status) {
    return a != nullptr && b != nullptr && equalRange(*a, *b, status);
}

bool equalKindedValue(const tKindedValue& a, const tKindedValue& b, tStatus2& status) {
    // Different kinds are unequal before the values are looked at, and so raise nothing.
    return a.kind == b.kind && equalScaledNumber(a.value, b.value, status);
}

f64 tRangeProbe::spanFraction(const tScaledRange& range, tStatus2& status) const {
    // These tests come before the one for a reversed probe, which therefore raises an error only
    // when both values lie in the range.
    if (status.code < 0 || unit != range.minimum.unit || unit != range.maximum.unit || !range.contains(low) ||
        !range.contains(high))
        return 0;
    if (high < low) {
        raise(status, kStatusInconsistent);
        return 0;
    }
    const f64 width = range.width(status);
    // Values 0 to 5 fill 5 / 20 = 0.25 of k10V and 5 / 10 = 0.5 of k5V. A range without width,
    // such as kNoRange, gives 0 instead of a division by zero.
    return width > 0 ? asDouble((high - low) / width) : 0;
}

// The smaller fraction stands in front, so k10V comes before k5V for 0 to 5. A range that the
// values leave counts as 0 and goes to the front as well. Errors are dropped, since a sort order
// has no status to give them to.
bool tRangeProbe::fitsTighter(const tScaledRange* a, const tScaledRange* b) const {
    tStatus2 dropped;
    return a != nullptr && b != nullptr && spanFraction(*b, dropped) > spanFraction(*a, dropped);
}

bool tRangeProbe::orderByFit(const tScaledRange* a, const tScaledRange* b) const {
    if (a == nullptr || b == nullptr)
        return false;
    // The mantissa alone tells the sign, as no power of ten changes it.
    const bool isNegativeA = a->minimum.mantissa < 0, isNegativeB = b->minimum.mantissa < 0;
    return isNegativeA != isNegativeB ? isNegativeA : fitsTighter(a, b);
}

}  // namespace nSylRLP100
