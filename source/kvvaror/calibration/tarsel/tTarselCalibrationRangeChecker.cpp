#include "kvvaror/calibration/tarsel/tTarselCalibrationRangeChecker.h"

#include <cmath>

#include "kvdiagp/statusHelpers.h"
#include "kvvarop/aoRefactor/aoRecords.h"
#include "kvvarorlp/boards/boardLookups.h"

namespace nSylR100 {

using namespace nSylRLP100;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

namespace {

template <class Entry>
bool isWithinLimits(f64 value, const Entry* entry, u32 index) {
    return entry != nullptr && index < entry->limits.size() && value > entry->limits[index].lower &&
           value < entry->limits[index].upper;
}

f64 getFullScale(i32 mode, tStatus2& status) {
    switch (mode) {
        case nSylP100::kDACSource10V: return 10;
        case nSylP100::kDACSource5V: return 5;
        case nSylP100::kDACSource2V: return 2;
        case nSylP100::kDACSource1V: return 1;
        default:
            raise(status, kStatusCalibrationFailed, {"tTarselCalibrationRangeChecker", tReportID{158}});
            return 0;
    }
}

}  // namespace

bool tTarselCalibrationRangeChecker::checkAICoefficient(f64 value, const tScaledRange& range, u32 index,
                                                        const tBoardDescriptor& descriptor,
                                                        tStatus2& status) {
    return isWithinLimits(value, findCalRangeEntry(descriptor.calRecord->ranges, &range, status), index);
}

bool tTarselCalibrationRangeChecker::checkAOCoefficient(f64 value, i32 mode, u32 index,
                                                        const tBoardDescriptor& descriptor,
                                                        tStatus2& status) {
    return isWithinLimits(value, findCalRangeEntryById(descriptor.calRecord->ranges, mode, status), index);
}

bool tTarselCalibrationRangeChecker::checkAOFullScale(const tFittedLine& line, i32 mode, bool isBipolar,
                                                      const tBoardDescriptor& descriptor, tStatus2& status) {
    const tAOCapabilityRecord& outputs = *descriptor.aoRecord;
    const bool isFixed = outputs.fixedRange != nullptr && outputs.fixedRange->isEnabled;
    const f64 high = isFixed ? outputs.fixedRange->high : getFullScale(mode, status);
    const f64 low = isBipolar ? -high : 0;
    const f64 codes = std::exp2(outputs.resolution);
    const f64 lowest = isBipolar && !outputs.isUnipolarCapable ? -codes / 2 : 0;
    const f64 highest = lowest + codes - 1;
    return status.code >= 0 && line.slope * high + line.intercept < highest + 0.5 &&
           (!outputs.checksLowEnd || line.slope * low + line.intercept > lowest - 0.5);
}

}  // namespace nSylR100
