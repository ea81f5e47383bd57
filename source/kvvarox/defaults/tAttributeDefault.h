#pragma once

#include <array>
#include <limits>
#include <span>
#include <type_traits>
#include <variant>

#include "kvvarox/defaults/attributeInitializers.h"

namespace nSylX100 {

// The default of a text that names a channel.
struct tChannelNameDefault {
    const char16_t* name;
};

// One row of a list of defaults: {name, default} or {name, default, allowed}. The types of the three choose
// the initialiser. Attributes refer to the row's range, so rows are constant data.
class tAttributeDefault {
  public:
    enum class tKind {
        kU64,
        kI32,
        kU32Continuous,
        kF64Continuous,
        kI32Discrete,
        kU32Discrete,
        kF64Discrete,
        kString,
        kStringDiscrete,
        kChannelName,
        kStringList
    };
    using tText = const char16_t*;

    // clang-format off
    constexpr tAttributeDefault(tCountId id, u64 value) : id_(id), kind_(tKind::kU64), value_(value) {}
    constexpr tAttributeDefault(tIntegerId id, i32 value) : id_(id), kind_(tKind::kI32), value_(value) {}
    constexpr tAttributeDefault(tUnsignedId id, u32 value) : id_(id), kind_(tKind::kI32), value_(static_cast<i32>(value)) {}
    constexpr tAttributeDefault(tTextId id, tText value) : id_(id), kind_(tKind::kString), value_(value) {}
    constexpr tAttributeDefault(tTextId id, tChannelNameDefault value) : id_(id), kind_(tKind::kChannelName), value_(value.name) {}
    constexpr tAttributeDefault(tTextListId id, tText value) : id_(id), kind_(tKind::kStringList), value_(value) {}
    // clang-format on
    constexpr tAttributeDefault(tUnsignedId id, u32 value, tContinuousRangeFlyweight<u32> allowed)
        : id_(id), kind_(tKind::kU32Continuous), value_(value), allowed_(allowed) {}
    constexpr tAttributeDefault(tRealId id, f64 value, tContinuousRangeFlyweight<f64> allowed)
        : id_(id), kind_(tKind::kF64Continuous), value_(value), allowed_(allowed) {}
    constexpr tAttributeDefault(tIntegerId id, i32 value, tDiscreteRangeFlyweight<i32> allowed)
        : id_(id), kind_(tKind::kI32Discrete), value_(value), allowed_(allowed) {}
    constexpr tAttributeDefault(tUnsignedId id, u32 value, tDiscreteRangeFlyweight<u32> allowed)
        : id_(id), kind_(tKind::kU32Discrete), value_(value), allowed_(allowed) {}
    constexpr tAttributeDefault(tRealId id, f64 value, tDiscreteRangeFlyweight<f64> allowed)
        : id_(id), kind_(tKind::kF64Discrete), value_(value), allowed_(allowed) {}
    constexpr tAttributeDefault(tTextId id, tText value, tDiscreteRangeFlyweight<tText> allowed)
        : id_(id), kind_(tKind::kStringDiscrete), value_(value), allowed_(allowed) {}

    i32 getID() const { return id_; }
    tKind getKind() const { return kind_; }
    iAttribute* apply(iAttributeProvider& provider, tStatus2& status) const;

  private:
    i32 id_;
    tKind kind_;
    std::variant<i32, u32, u64, f64, tText> value_;
    std::variant<std::monostate, tContinuousRangeFlyweight<u32>, tContinuousRangeFlyweight<f64>,
                 tDiscreteRangeFlyweight<i32>, tDiscreteRangeFlyweight<u32>, tDiscreteRangeFlyweight<f64>,
                 tDiscreteRangeFlyweight<tText>>
        allowed_;
};

using tDefaultRows = std::span<const tAttributeDefault>;

// All defaults of one expert: lists of rows in their order, and rows that replace those of the same name. Of
// two replacements the later one holds. A setter without rows sets nothing.
struct tDefaultsSetter {
    std::span<const tDefaultRows> lists = {};
    std::array<tDefaultRows, 4> differences = {};

    explicit operator bool() const { return !lists.empty(); }
    void operator()(iAttributeProvider& provider, tStatus2& status) const;
    // What holds for this model in place of a row of the lists.
    const tAttributeDefault& resolve(const tAttributeDefault& row) const;
};

// What the third column of a row, the allowed values, is written with.
namespace nAllowed {

using nKvExpert200::kRoundDown;
using nKvExpert200::kRoundUp;

template <class T, std::size_t N>
constexpr tDiscreteRangeFlyweight<T> listed(const T (&values)[N],
                                            nKvExpert200::tRounding rounding = nKvExpert200::kRefuseOthers) {
    return {values, N, rounding};
}

template <class T, auto... values>
inline constexpr T kValues[]{values...};

// Enumerators make a list of i32, other values one of their own type.
template <auto first, auto... others>
inline constexpr auto oneOf = listed(
    kValues<std::conditional_t<std::is_enum_v<decltype(first)>, i32, decltype(first)>, first, others...>);

template <class T>
constexpr tContinuousRangeFlyweight<T> between(T minimum, T maximum) {
    return {minimum, maximum, {}};
}

inline constexpr f64 kLargest = std::numeric_limits<f64>::max();
inline constexpr auto kAnyNumber = between(-kLargest, kLargest);
inline constexpr auto kAnyResistance = between(1e-7, std::numeric_limits<f64>::infinity());
inline constexpr const char16_t* kEmptyText[]{u""};

}  // namespace nAllowed
}  // namespace nSylX100
