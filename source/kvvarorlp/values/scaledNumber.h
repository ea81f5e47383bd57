#pragma once

#include "kvbrokerp/externalFields.h"
#include "kvhostp/hostTypes.h"

namespace nKvDiag100 {
class tStatus2;
}

namespace nSylRLP100 {

inline constexpr i16 kVolts = 1;
inline constexpr i16 kAmperes = 2;

// mantissa x 10^power, in the same layout as in settings blocks and EEPROM contents.
struct tScaledNumber {
    i32 mantissa = 0;
    i16 power = 0;
    i16 unit = kVolts;
    static auto listFields(auto& r) { return nKvBroker100::fields(r.mantissa, r.power, r.unit); }

    // Knows the powers -15 to 6 in steps of three; any other counts as 0.
    f64 toDouble() const;
};

struct tScaledRange {
    tScaledNumber minimum, maximum;
    static auto listFields(auto& r) { return nKvBroker100::fields(r.minimum, r.maximum); }

    f64 width(
        nKvDiag100::tStatus2& status) const;  // a maximum below the minimum gives kStatusInconsistent and 0
    bool contains(f64 value) const;           // with a tolerance of 1e-7
};

// A value and what it is for.
struct tKindedValue {
    i32 kind = 0;
    tScaledNumber value;
    static auto listFields(auto& r) { return nKvBroker100::fields(r.kind, r.value); }
};

// What stands for "no range chosen".
inline constexpr tScaledRange kNoRange{};

// The ranges of the boards and their calibration. Board tables name them by address.
inline constexpr tScaledRange k50V{{-50}, {50}};
inline constexpr tScaledRange k20V{{-20}, {20}};
inline constexpr tScaledRange k10V{{-10}, {10}};
inline constexpr tScaledRange k5V{{-5}, {5}};
inline constexpr tScaledRange k2500mV{{-2500, -3}, {2500, -3}};
inline constexpr tScaledRange k2V{{-2}, {2}};
inline constexpr tScaledRange k1250mV{{-1250, -3}, {1250, -3}};
inline constexpr tScaledRange k1V{{-1}, {1}};
inline constexpr tScaledRange k500mV{{-500, -3}, {500, -3}};
inline constexpr tScaledRange k200mV{{-200, -3}, {200, -3}};

// Compares by value: -500 x 10^-3 V equals -0.5 V, whatever the powers. Numbers of different units are
// unequal. So are two that cannot be brought to one power of ten, which also gives kStatusInconsistent.
bool equalScaledNumber(const tScaledNumber& a, const tScaledNumber& b, nKvDiag100::tStatus2& status);
bool equalRange(const tScaledRange& a, const tScaledRange& b, nKvDiag100::tStatus2& status);
// False when either is null.
bool rangesEqual(const tScaledRange* a, const tScaledRange* b, nKvDiag100::tStatus2& status);
bool equalKindedValue(const tKindedValue& a, const tKindedValue& b, nKvDiag100::tStatus2& status);

// The values that an input is to measure, for which a range is chosen.
struct tRangeProbe {
    f64 low = 0, high = 0;
    i16 unit = kVolts;

    // How much of the range the values fill; 0 when they leave it or have another unit. A high below the low
    // gives kStatusInconsistent.
    f64 spanFraction(const tScaledRange& range, nKvDiag100::tStatus2& status) const;

    // Strict orders to sort by: the widest range first, and behind it what fits tighter. The second puts
    // ranges that reach below zero before those that don't. Nothing stands before or behind null.
    bool fitsTighter(const tScaledRange* a, const tScaledRange* b) const;
    bool orderByFit(const tScaledRange* a, const tScaledRange* b) const;
};

}  // namespace nSylRLP100
