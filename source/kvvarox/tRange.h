#pragma once

#include <optional>

#include "kvdiagp/status.h"

// The numbers that experts check requests with.
namespace nSylX100 {

// A double that may be unknown.
class f64k {
  public:
    constexpr f64k() = default;
    constexpr f64k(f64 value) : value_(value) {}

    bool isSet() const { return value_.has_value(); }
    void set(f64 value) { value_ = value; }
    f64 get(nKvDiag100::tStatus2& status) const;  // unknown: kStatusValueNotSet and 0.0
    f64 getOr(f64 otherwise) const { return value_.value_or(otherwise); }

  private:
    std::optional<f64> value_;
};

// A range of numbers. Without a low end it reaches down without limit; without a high end it contains
// nothing.
class tRange {
  public:
    constexpr tRange() = default;
    constexpr tRange(f64 low, f64 high) : low_(low), high_(high) {}

    void setLow(f64 value, const nKvDiag100::tStatus2& status);
    void setHigh(f64 value, const nKvDiag100::tStatus2& status);
    f64 getLow(nKvDiag100::tStatus2& status) const;
    f64 getHigh(nKvDiag100::tStatus2& status) const;
    f64 getSpan(nKvDiag100::tStatus2& status) const;

    bool contains(f64 value) const;
    bool excludes(f64 value) const { return !contains(value); }
    bool contains(const tRange& other) const { return containsWithin(other, 0); }
    bool containsWithin(const tRange& other, f64 tolerance) const;  // end by end: `other` may be upside down
    bool reachesBelowZero() const;

  private:
    f64k low_, high_;
};

// Maps a value along the line through the ends of both ranges. The ends of `from` must differ.
f64 mapBetweenRanges(f64 value, const tRange& from, const tRange& to, nKvDiag100::tStatus2& status);

// Both stop at the ends of a u32 and give 0 for a NaN. Halves round up.
u32 roundToUnsigned32(f64 value);
u32 ceilToUnsigned32(f64 value);

f64 roundDownToMultiple(f64 value, f64 step);

}  // namespace nSylX100
