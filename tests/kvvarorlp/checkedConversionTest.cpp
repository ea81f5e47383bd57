/*
 * Checks that doubles become integers by dropping the fraction if the result fits; otherwise
 * tryToInteger gives nothing, toInteger gives 0 and an error, and clampToInteger gives the nearest
 * limit.
 */
#include "kvvarorlp/values/checkedConversion.h"

#include <gtest/gtest.h>

namespace nSylRLP100 {
namespace {

TEST(CheckedConversion, TakesExactlyWhatFits) {
    EXPECT_EQ(tryToInteger<u32>(4294967295.9), 0xFFFFFFFFu);
    EXPECT_EQ(tryToInteger<u32>(-0.9), 0u);
    EXPECT_EQ(tryToInteger<i16>(-32768.9), -32768);
    EXPECT_EQ(tryToInteger<i64>(-0x1p63), std::numeric_limits<i64>::min());
    EXPECT_FALSE(tryToInteger<i16>(32768));
    EXPECT_FALSE(tryToInteger<i64>(0x1p63));
    EXPECT_FALSE(tryToInteger<u64>(0x1p64));
    // NaN has no nearest limit and clamps to 0; -1 also gives 0, the lowest u32.
    for (const auto& [value, clamped] :
         {std::pair(0x1p32, 0xFFFFFFFFu), {-1, 0}, {INFINITY, 0xFFFFFFFF}, {NAN, 0}}) {
        nKvDiag100::tStatus2 status;
        EXPECT_EQ(toInteger<u32>(value, status), 0u);
        EXPECT_EQ(status.code, kStatusValueExceeds32Bits) << value;
        EXPECT_EQ(clampToInteger<u32>(value), clamped);
    }
}

}  // namespace
}  // namespace nSylRLP100
