#include "kvtaskp/calibration.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvCalMgr110 {

namespace {

template <class T>
T findValue(const std::map<i32, T>& values, i32 id, T missing, nKvDiag100::tStatus2& status) {
    const auto found = values.find(id);
    if (found == values.end())
        raise(status, kStatusInconsistent);
    return status.code >= 0 ? found->second : missing;
}

}  // namespace

u32 tCalibrationContext::getU32(i32 id, nKvDiag100::tStatus2& status) const {
    return findValue(wholeNumbers_, id, u32{0xFFFFFFFF}, status);
}

f64 tCalibrationContext::getF64(i32 id, nKvDiag100::tStatus2& status) const {
    return findValue(realNumbers_, id, 0.0, status);
}

}  // namespace nKvCalMgr110
