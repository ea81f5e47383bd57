#pragma once

#include <array>

#include "kvtaskp/attributes.h"

// What values an attribute takes. A descriptor is constant data that lives as long as the program.
namespace nKvExpert200 {

template <class T>
struct tContinuousRangeFlyweight {
    T minimum;
    T maximum;
    std::array<u32, 2> reserved{};
};

// What an attribute takes in place of a number that its list does not hold: {0, first choice, second choice},
// each one of the two directions, or 0 to refuse the number.
using tRounding = std::array<u32, 3>;
inline constexpr u32 kToLowerValue = 1, kToHigherValue = 2;
inline constexpr tRounding kRefuseOthers{0, 0, 0};
inline constexpr tRounding kRoundUp{0, kToHigherValue, kToLowerValue};
inline constexpr tRounding kRoundDown{0, kToLowerValue, kToHigherValue};

template <class T>
struct tDiscreteRangeFlyweight {
    const T* values;
    u32 count;
    tRounding rounding = kRefuseOthers;
};

// Refuses with kStatusValueOutOfRange, naming attribute, value and what is allowed. What is not a number is
// always refused; a text takes the list's spelling.
template <class T>
class iRange {
  public:
    virtual ~iRange() = default;
    virtual void coerce(T& value, i32 attributeID, const void* descriptor,
                        nKvDiag100::tStatus2& status) const = 0;
};

// One stateless range for each kind of descriptor, usable to the very end of the process.
class tRangeFactory {
  public:
    // clang-format off
    static iRange<u32>*   getRangeInstancePtr(const tContinuousRangeFlyweight<u32>& descriptor, nKvDiag100::tStatus2& status);
    static iRange<f64>*   getRangeInstancePtr(const tContinuousRangeFlyweight<f64>& descriptor, nKvDiag100::tStatus2& status);
    static iRange<i32>*   getRangeInstancePtr(const tDiscreteRangeFlyweight<i32>& descriptor, nKvDiag100::tStatus2& status);
    static iRange<u32>*   getRangeInstancePtr(const tDiscreteRangeFlyweight<u32>& descriptor, nKvDiag100::tStatus2& status);
    static iRange<f64>*   getRangeInstancePtr(const tDiscreteRangeFlyweight<f64>& descriptor, nKvDiag100::tStatus2& status);
    static iRange<tName>* getRangeInstancePtr(const tDiscreteRangeFlyweight<const char16_t*>& descriptor, nKvDiag100::tStatus2& status);
    // clang-format on
};

}  // namespace nKvExpert200
