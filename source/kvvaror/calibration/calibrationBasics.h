#pragma once

#include <string>

#include "kvbrokerp/broker.h"
#include "kvdiagp/statusHelpers.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/boards/inputPoints.h"

namespace nSylR100 {

// The board that is measured, as seen from the host on which the calibration runs.
struct tCalibrationTarget {
    std::string hostName;  // empty: this one
    nKvBroker100::tGUID deviceGUID;
    const nSylRLP100::tBoardDescriptor* descriptor = nullptr;
};

using nKvDiag100::tReportID;
using enum nSylRLP100::tInputPoint;

// Other threads can run during this wait.
void waitMicroseconds(u64 duration, nKvDiag100::tStatus2& status);
inline void waitMilliseconds(u64 duration, nKvDiag100::tStatus2& status) {
    waitMicroseconds(1000 * duration, status);
}

// Replaces an error that means something else to the caller. Any other code stays.
void replaceError(nKvDiag100::tStatus2& status, i32 found, i32 replacement,
                  const nKvDiag100::tOrigin& origin = std::source_location::current());

}  // namespace nSylR100
