#pragma once

#include <cstdint>

#include "kvhostp/status/statusCodes.h"

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using f32 = float;
using f64 = double;

// A result is computed with more bits than a double has where the registers are wider, as those of the x87
// are. Take it through this before you cut it to an integer or compare it, so that it is the same everywhere.
inline f64 asDouble(f64 result) {
    const volatile f64 stored = result;
    return stored;
}

// The rule for every code word: null keeps no code, an error is never replaced, a warning only by an error.
inline bool hasFailed(const i32* code) {
    return code != nullptr && *code < 0;
}

inline void setCode(i32* code, i32 value) {
    if (code != nullptr && ((value < 0 && *code >= 0) || (value > 0 && *code == 0)))
        *code = value;
}
