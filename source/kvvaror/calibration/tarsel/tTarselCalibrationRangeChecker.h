#pragma once

#include "kvvaror/calibration/fits.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// Checks whether measured constants are possible on a board that works. Index 0 is the offset, 1 the gain. A
// value that lies on a bound is refused, and so is one that is not a number. An output's mode is its
// reference.
struct tTarselCalibrationRangeChecker {
    static bool checkAICoefficient(f64 value, const nSylRLP100::tScaledRange& range, u32 index,
                                   const nSylRLP100::tBoardDescriptor& descriptor,
                                   nKvDiag100::tStatus2& status);
    static bool checkAOCoefficient(f64 value, i32 mode, u32 index,
                                   const nSylRLP100::tBoardDescriptor& descriptor,
                                   nKvDiag100::tStatus2& status);
    // Whether the line from volts to codes reaches the ends of the range with codes that the DAC has.
    static bool checkAOFullScale(const tFittedLine& line, i32 mode, bool isBipolar,
                                 const nSylRLP100::tBoardDescriptor& descriptor,
                                 nKvDiag100::tStatus2& status);
};

}  // namespace nSylR100
