/*
 * Checks a value meant for an attribute against a constant descriptor and, for lists, replaces it
 * with the entry found. A caller picks a range through tRangeFactory by the descriptor's type and
 * hands that descriptor to coerce, which casts it back from an untyped pointer, so range and
 * descriptor must be of the same kind. Continuous ranges only accept or refuse; discrete ones look
 * for the value itself and then, for numbers, for a neighbour.
 */
#include "kvtaskp/ranges.h"

#include <algorithm>
#include <optional>

#include "kvhostp/tPermanent.h"
#include "kvtaskp/tReport.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

namespace {

template <class T>
class tContinuousRange final : public iRange<T> {
  public:
    void coerce(T& value, i32 attributeID, const void* descriptor, tStatus2& status) const override {
        const auto& range = *static_cast<const tContinuousRangeFlyweight<T>*>(descriptor);
        // Written as a negation because both comparisons are false for a NaN, which is thereby
        // refused.
        if (!(range.minimum <= value && value <= range.maximum))
            raise(status, kStatusValueOutOfRange,
                  tReport().outsideRange(attributeID, value, range.minimum, range.maximum));
    }
};

// A NaN has no neighbours.
template <class T>
std::optional<T> findNeighbour(std::span<const T> list, T value, u32 direction) {
    // The list need not be sorted, as the search goes through all of it. From {5, 1, 2}, the value
    // 3 gives 2 downwards and 5 upwards; direction 0 gives nothing.
    std::optional<T> nearest;
    for (const T listed : list) {
        if (direction == kToLowerValue && listed < value)
            nearest = std::max(listed, nearest.value_or(listed));
        if (direction == kToHigherValue && listed > value)
            nearest = std::min(listed, nearest.value_or(listed));
    }
    return nearest;
}

template <class T>
std::optional<T> findInList(std::span<const T> list, T value, const tRounding& rounding) {
    if (std::ranges::find(list, value) != list.end())
        return value;
    // With {1, 2, 5} and kRoundUp, 3 becomes 5, while 7 has nothing above it and gets 5 through
    // the second choice.
    const std::optional<T> firstChoice = findNeighbour(list, value, rounding[1]);
    return firstChoice ? firstChoice : findNeighbour(list, value, rounding[2]);
}

// Returns the list's own pointer, not a copy; rounding plays no part for texts.
std::optional<const char16_t*> findInList(std::span<const char16_t* const> list, const tName& text,
                                          const tRounding&) {
    for (const char16_t* listed : list)
        if (nKvTaskS100::compareIgnoreCase(listed, text.str()) == 0)
            return listed;
    return std::nullopt;
}

template <class T, class Listed = T>
class tDiscreteRange final : public iRange<T> {
  public:
    void coerce(T& value, i32 attributeID, const void* descriptor, tStatus2& status) const override {
        const auto& range = *static_cast<const tDiscreteRangeFlyweight<Listed>*>(descriptor);
        const std::span<const Listed> list(range.values, range.count);
        const std::optional<Listed> found = findInList(list, value, range.rounding);
        // A refused value stays as it was. Assigning a text may allocate, hence tryAllocate.
        if (!found)
            raise(status, kStatusValueOutOfRange, tReport().notInList(attributeID, value, list));
        else if constexpr (std::is_same_v<T, tName>)
            tryAllocate(&status.code, [&] { value = *found; });
        else if (status.code >= 0)
            value = *found;
    }
};

// Never destroyed: attributes may be set while the process ends.
template <class Range>
Range* getSharedRange(const tStatus2& status) {
    // One object for each Range type, shared by all callers, which is possible because coerce
    // keeps no state.
    static tPermanent<Range> range;
    return status.code >= 0 ? &*range : nullptr;
}

}  // namespace

// The descriptor only selects the overload here; its limits are first read in coerce.
iRange<u32>* tRangeFactory::getRangeInstancePtr(const tContinuousRangeFlyweight<u32>&, tStatus2& status) {
    return getSharedRange<tContinuousRange<u32>>(status);
}

iRange<f64>* tRangeFactory::getRangeInstancePtr(const tContinuousRangeFlyweight<f64>&, tStatus2& status) {
    return getSharedRange<tContinuousRange<f64>>(status);
}

iRange<i32>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<i32>&, tStatus2& status) {
    return getSharedRange<tDiscreteRange<i32>>(status);
}

iRange<u32>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<u32>&, tStatus2& status) {
    return getSharedRange<tDiscreteRange<u32>>(status);
}

iRange<f64>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<f64>&, tStatus2& status) {
    return getSharedRange<tDiscreteRange<f64>>(status);
}

iRange<tName>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<const char16_t*>&,
                                                  tStatus2& status) {
    return getSharedRange<tDiscreteRange<tName, const char16_t*>>(status);
}

}  // namespace nKvExpert200
