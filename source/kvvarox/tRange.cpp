/*
 * Checks and converts numbers against ranges whose ends may be unknown. The getters report an
 * unknown end through the status and give 0, while the containment tests put a limit in its place
 * and report nothing. mapBetweenRanges builds on the getters, so it needs both ends of both
 * ranges.
 */
#include "kvvarox/tRange.h"

#include <cmath>

#include "kvdiagp/statusHelpers.h"
#include "kvvarorlp/values/checkedConversion.h"
#include "kvvarorlp/values/tolerance.h"

namespace nSylX100 {

using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

f64 f64k::get(tStatus2& status) const {
    if (!isSet())
        raise(status, kStatusValueNotSet, {"f64k", tReportID{53}});
    return getOr(0);
}

void tRange::setLow(f64 value, const tStatus2& status) {
    if (status.code >= 0)
        low_.set(value);
}

void tRange::setHigh(f64 value, const tStatus2& status) {
    if (status.code >= 0)
        high_.set(value);
}

f64 tRange::getLow(tStatus2& status) const {
    return status.code >= 0 ? low_.get(status) : 0;
}

f64 tRange::getHigh(tStatus2& status) const {
    return status.code >= 0 ? high_.get(status) : 0;
}

f64 tRange::getSpan(tStatus2& status) const {
    const f64 low = getLow(status), high = getHigh(status);
    return status.code >= 0 ? high - low : 0;
}

bool tRange::contains(f64 value) const {
    // An unknown low end is replaced by the value itself, so that comparison holds for every
    // number; a NaN still fails.
    return high_.isSet() && low_.getOr(value) <= value && value <= high_.getOr(value);
}

bool tRange::containsWithin(const tRange& other, f64 tolerance) const {
    using nSylRLP100::lessOrApproxEqualTol;
    return high_.isSet() &&
           lessOrApproxEqualTol(low_.getOr(-HUGE_VAL), other.low_.getOr(-HUGE_VAL), tolerance) &&
           lessOrApproxEqualTol(other.high_.getOr(HUGE_VAL), high_.getOr(0), tolerance);
}

bool tRange::reachesBelowZero() const {
    return low_.getOr(-HUGE_VAL) < 0;
}

f64 mapBetweenRanges(f64 value, const tRange& from, const tRange& to, tStatus2& status) {
    const f64 fromSpan = from.getSpan(status), toSpan = to.getSpan(status);
    const f64 distance = asDouble(value - from.getLow(status));
    // Mapping 2.5 from 0..10 to -10..10 gives 20 * 2.5 / 10 = 5, and adding the low end -10 gives
    // -5.
    const f64 mapped = asDouble(asDouble(toSpan * distance) / fromSpan);
    return status.code >= 0 ? asDouble(mapped + to.getLow(status)) : 0;
}

u32 roundToUnsigned32(f64 value) {
    // The conversion drops the fraction, so 2.4 becomes 2.9 and then 2, while 2.5 becomes 3.
    return nSylRLP100::clampToInteger<u32>(value + 0.5);
}

u32 ceilToUnsigned32(f64 value) {
    return nSylRLP100::clampToInteger<u32>(std::ceil(asDouble(value)));
}

f64 roundDownToMultiple(f64 value, f64 step) {
    // Down means towards minus infinity: with a step of 5, 17 gives 15 and -7 gives -10.
    return std::floor(asDouble(value / step)) * step;
}

}  // namespace nSylX100
