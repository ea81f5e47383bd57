#pragma once

#include "kvvarorlp/values/scaledNumber.h"

// The names of what a board's EEPROM holds. The content maps know where.
namespace nSylP100 {

// Each area has a full set of calibration items and fixed items.
inline constexpr u32 kSelfCalibrationArea = 14693;      // the constants in use
inline constexpr u32 kExternalCalibrationArea = 14694;  // those of the last external calibration

enum tFixedItem : u32 {
    kCalibrationTimeItem = 14687,
    kCalibrationTemperatureItem = 14688,
    kReferenceVoltageItem = 14689,
};

// Texts. There is one of each, whatever area is selected.
enum tStringItem : u32 {
    kUserInformationItem = 14690,
    kSecondPasswordItem = 14691,
    kPasswordItem = 14692,
};
inline constexpr u32 kStringItemUnits = 5;  // of UTF-16
inline constexpr u32 kStringItemSize = kStringItemUnits * sizeof(char16_t);

enum tCalibrationSection : u32 { kInputSection = 1, kOutputSection = 2, kTriggerSection = 3 };

// clang-format off
enum tCalibrationKind : u32 {
    // Older boards: codes of the trimming DACs
    kGainTrim = 0, kFineGainTrim = 1, kOffsetTrim = 6, kFineOffsetTrim = 7,
    kR77xOutputGainTrim = 11, kR77xOutputOffsetTrim = 12,
    kMode1OffsetTrim = 34, kMode2OffsetTrim = 35,  // the offset trim at +-10 V behind a filter
    // Older boards: gain and offset of the two analog-trigger thresholds
    kFirstTriggerGain = 57, kFirstTriggerOffset = 58, kSecondTriggerGain = 60, kSecondTriggerOffset = 61,
    // Newer boards: c0 to c3 of a polynomial
    kCoefficient0 = 18, kCoefficient1 = 17, kCoefficient2 = 16, kCoefficient3 = 15,
};
// clang-format on

// In the order in which they are stored.
inline constexpr tCalibrationKind kTriggerKinds[] = {kFirstTriggerGain, kFirstTriggerOffset,
                                                     kSecondTriggerGain, kSecondTriggerOffset};
inline constexpr tCalibrationKind kCoefficientKinds[] = {kCoefficient0, kCoefficient1, kCoefficient2,
                                                         kCoefficient3};

struct tCalibrationItem {
    u32 kind = 0, section = 0, channel = 0;
    nSylRLP100::tScaledRange range{};
    u32 mode = 0;  // newer boards: 0 the entry of the range, else a mode entry
};

// The newer boards' tables for power-up states: the states by port, and the marks that show whether they are
// valid.
enum tTableKind : u32 {
    kFirstStateTable = 0,
    kSecondStateTable = 2,
    kFirstMarkTable = 3,
    kSecondMarkTable = 4
};

// How a value of several bytes is stored.
enum class tByteOrder : u32 { kMostSignificantFirst = 0, kAsGiven = 1 };

struct tEEPROMPlace {
    u32 address = 0, size = 0;

    bool operator==(const tEEPROMPlace&) const = default;
    bool liesWithin(std::size_t chipSize) const { return u64{address} + size <= chipSize; }
    bool overlaps(const tEEPROMPlace& other) const {
        return size != 0 && other.size != 0 && address < u64{other.address} + other.size &&
               other.address < u64{address} + size;
    }
};

}  // namespace nSylP100
