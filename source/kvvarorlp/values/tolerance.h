#pragma once

#include <cmath>

#include "kvhostp/hostTypes.h"

// Comparisons of doubles that forgive an absolute error below the tolerance. For "greater", swap the two
// values. None holds for a NaN.
namespace nSylRLP100 {

inline constexpr f64 kUsualTolerance = 1e-7;  // of rates, levels and voltages that a user asks for

inline bool approximatelyEqual(f64 a, f64 b, f64 tolerance = kUsualTolerance) {
    return a == b || std::abs(a - b) < tolerance;
}
inline bool lessOrApproxEqualTol(f64 a, f64 b, f64 tolerance = kUsualTolerance) {
    return a < b || approximatelyEqual(a, b, tolerance);
}
inline bool definitelyLess(f64 a, f64 b, f64 tolerance = kUsualTolerance) {
    return a < b && !approximatelyEqual(a, b, tolerance);
}

}  // namespace nSylRLP100
