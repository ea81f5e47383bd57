#pragma once

#include "kvhostp/hostTypes.h"

// What an analog trigger's comparator compares, and when it triggers. Above and below are meant in codes.
namespace nSylP100 {

enum tComparatorMode : i32 {
    kCompareBelow = 0,
    kCompareAbove = 1,
    kCompareWindow = 2,
    kCompareAboveWithHysteresis = 3,
    kCompareBelowWithHysteresis = 4,
};
enum tComparatorSource : i32 { kComparePFI0 = 0, kCompareChannel = 1, kCompareAPFI0 = 2, kCompareAPFI1 = 3 };
enum tComparatorCoupling : i32 { kCompareDC = 0, kCompareAC = 1 };

}  // namespace nSylP100
