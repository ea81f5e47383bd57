#pragma once

#include <cmath>
#include <concepts>
#include <limits>
#include <optional>

#include "kvdiagp/statusHelpers.h"

// The only way from a double to an integer: a cast of one that does not fit is undefined. All of them drop
// the fraction; who wants the nearest integer rounds first.
namespace nSylRLP100 {

// None for a value that the type cannot hold, and for one that is not a number.
template <std::integral Integer>
std::optional<Integer> tryToInteger(f64 value) {
    using tLimits = std::numeric_limits<Integer>;
    // Powers of two, and therefore exact, which the largest 64-bit integers are not.
    constexpr f64 kFirst = static_cast<f64>(tLimits::min());
    constexpr f64 kBeyond = 2 * static_cast<f64>(tLimits::max() / 2 + 1);
    const f64 whole = std::trunc(asDouble(value));
    if (whole >= kFirst && whole < kBeyond)
        return static_cast<Integer>(whole);
    return std::nullopt;
}

// A value that the type cannot hold is an error, and the answer is 0.
template <std::integral Integer>
Integer toInteger(f64 value, nKvDiag100::tStatus2& status,
                  const nKvDiag100::tOrigin& origin = std::source_location::current()) {
    const std::optional<Integer> converted = tryToInteger<Integer>(value);
    if (!converted)
        raise(status, kStatusValueExceeds32Bits, origin);
    return converted.value_or(0);
}

// A value that the type cannot hold gives the nearest limit of the type; one that is not a number gives 0.
template <std::integral Integer>
Integer clampToInteger(f64 value) {
    using tLimits = std::numeric_limits<Integer>;
    return tryToInteger<Integer>(value).value_or(value > 0 ? tLimits::max() : value < 0 ? tLimits::min() : 0);
}

}  // namespace nSylRLP100
