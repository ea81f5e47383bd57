#pragma once

#include <algorithm>
#include <array>

#include "kvhostp/hostTypes.h"

namespace nSylX100 {

// The fixed set of attribute ids of one class of expert.
class iAttributeHash {
  public:
    static constexpr i32 kNotFound = -1;

    virtual ~iAttributeHash() = default;
    virtual u32 size() const = 0;
    virtual i32 index(i32 id) const = 0;  // its slot, below size()
    // The ids in export order.
    virtual const i32* begin() const = 0;
    virtual const i32* end() const = 0;
};

// A perfect hash that the compiler finds: the remainder by the smallest number that tells all keys apart.
// `kKeys` in slot order and `kExports` in export order are arrays of i32 with the same ids.
template <const auto& kKeys, const auto& kExports>
class tAttributeHash final : public iAttributeHash {
  public:
    u32 size() const override { return kSize; }
    i32 index(i32 id) const override {
        const u8 slot = kSlots[static_cast<u32>(id) % kDivisor];
        return kKeys[slot] == id ? slot : kNotFound;
    }
    const i32* begin() const override { return std::begin(kExports); }
    const i32* end() const override { return std::end(kExports); }

  private:
    static constexpr u32 kSize = std::size(kKeys);
    static_assert(kSize <= 256 && std::ranges::is_permutation(kKeys, kExports));

    static constexpr u32 kDivisor = [] {
        const auto tellsApart = [](u32 divisor) {
            for (u32 first = 0; first < kSize; ++first)
                for (u32 second = 0; second < first; ++second)
                    if (kKeys[first] % divisor == kKeys[second] % divisor)
                        return false;
            return true;
        };
        u32 divisor = kSize;
        while (!tellsApart(divisor))
            ++divisor;
        return divisor;
    }();

    // A remainder that no key has leads to slot 0, whose key then differs.
    static constexpr std::array<u8, kDivisor> kSlots = [] {
        std::array<u8, kDivisor> slots{};
        for (u32 slot = 0; slot < kSize; ++slot)
            slots[kKeys[slot] % kDivisor] = static_cast<u8>(slot);
        return slots;
    }();
};

}  // namespace nSylX100
