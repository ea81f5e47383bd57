#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>
#include <vector>

#include "support/tRandom.h"

namespace nTest {

// What happens to bytes on their way. The same in every run; under --gtest_shuffle other damage with each
// repetition, which --gtest_random_seed brings back.
class tDamage : public nStress::tRandom {
  public:
    tDamage() : tRandom(GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0) {}

    // A flipped bit, any byte, or a number at which checks tend to fail.
    void hit(std::span<u8> bytes) {
        if (bytes.empty())
            return;
        bytes = bytes.subspan(below(bytes.size()));
        if (oneIn(3))
            bytes[0] ^= 1 << below(8);
        else if (oneIn(4))
            bytes[0] = static_cast<u8>(below(256));
        else
            put(bytes, pickWord());
    }
    // Several of those, and at times the end is lost.
    std::vector<u8> spoil(std::vector<u8> bytes) {
        for (u32 hits = spreadCount(1, 8); hits > 0; --hits)
            hit(bytes);
        if (!bytes.empty() && oneIn(4))
            bytes.resize(below(bytes.size()));
        return bytes;
    }

    u32 pickWord() {
        constexpr u32 kEdges[] = {0,          1,          0xFF,       0xFFFF,    0x10000,
                                  0x7FFFFFFF, 0x80000000, 0xFFFFFFFE, 0xFFFFFFFF};
        return oneIn(2) ? kEdges[below(std::size(kEdges))] : spreadCount(1, 300);
    }
    f64 pickReal() {
        using tLimits = std::numeric_limits<f64>;
        constexpr f64 kEdges[] = {0, tLimits::denorm_min(), tLimits::max(), tLimits::infinity(),
                                  tLimits::quiet_NaN()};
        return (oneIn(2) ? kEdges[below(std::size(kEdges))] : spread(1e-20, 1e20)) * (oneIn(3) ? -1 : 1);
    }

  private:
    static void put(std::span<u8> bytes, u32 word) {
        std::memcpy(bytes.data(), &word, std::min(bytes.size(), sizeof word));
    }
};

}  // namespace nTest
