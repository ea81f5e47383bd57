#pragma once

#include <cmath>

#include "kvhostp/hostInfo.h"
#include "kvvarorlp/values/checkedConversion.h"

namespace nSylX100 {

// Seconds with 64 bits of fraction; what is too long for them becomes the longest time.
inline tHostTimeAbsolute toHostTime(f64 time) {
    constexpr int kFractionBits = 64, kWordBits = 32;
    const f64 seconds = asDouble(time);
    const i64 whole = nSylRLP100::clampToInteger<i64>(seconds);
    const u64 fraction =
        nSylRLP100::clampToInteger<u64>(std::ldexp(seconds - static_cast<f64>(whole), kFractionBits));
    return {{static_cast<u32>(fraction), static_cast<u32>(fraction >> kWordBits), static_cast<u32>(whole),
             static_cast<u32>(whole >> kWordBits)}};
}

}  // namespace nSylX100
