#pragma once

#include <algorithm>
#include <cmath>

#include "kvhostp/hostTypes.h"

// Comparisons of doubles that forgive an absolute error, of two tolerances the smaller one. Nothing compares
// with a NaN.
namespace nSylRLP100 {

inline bool approxEqual(f64 a, f64 toleranceA, f64 b, f64 toleranceB) {
    return a == b || std::abs(a - b) < std::min(toleranceA, toleranceB);
}
inline bool lessOrApproxEqual(f64 a, f64 toleranceA, f64 b, f64 toleranceB) {
    return a < b || approxEqual(a, toleranceA, b, toleranceB);
}
inline bool greaterOrApproxEqual(f64 a, f64 toleranceA, f64 b, f64 toleranceB) {
    return a > b || approxEqual(a, toleranceA, b, toleranceB);
}

inline bool lessOrApproxEqualTol(f64 a, f64 tolerance, f64 b) {
    return lessOrApproxEqual(a, tolerance, b, tolerance);
}
inline bool greaterOrApproxEqualTol(f64 a, f64 tolerance, f64 b) {
    return greaterOrApproxEqual(a, tolerance, b, tolerance);
}

}  // namespace nSylRLP100
