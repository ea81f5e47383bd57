/*
 * Carries out the controls that tRefVoltageManager sends to a controller: two switch the loading
 * of stored trims, and one writes a single trim. A code is reported as handled even if it failed,
 * as the failure is in the status.
 */
#include "kvvaror/calibration/qrt/tRefVoltageControllerSupervisor.h"

#include "kvrtkit/tParameterBlockValidateHelper.h"
#include "kvvaror/calibration/qrt/tRefVoltageManager.h"

namespace nSylR100 {

bool tRefVoltageControllerSupervisor::controlOwn(u32 code, iControlParameterBlock* in,
                                                 iControlParameterBlock*, tStatus2& status) {
    using enum nSylP100::tRefVoltageController::tLoadingState;
    switch (code) {
        case kControlDisableLoading: getPrimitive()->setLoadingState(kLoadingDisabled, status); return true;
        case kControlEnableLoading: getPrimitive()->setLoadingState(kLoadingEnabled, status); return true;
        case kControlWriteCaldac: writeCaldac(in, status); return true;
        default: return false;
    }
}

void tRefVoltageControllerSupervisor::writeCaldac(iControlParameterBlock* in, tStatus2& status) {
    using nKvRtkit100::tParameterBlockValidateHelper;
    tParameterBlockValidateHelper::checkPresent(in, status);
    if (status.code < 0)
        return;
    // The three reads share one code, checked once after the last, so an incomplete block never
    // reaches the primitive. Their order must match the one in tRefVoltageManager::write().
    i32 code = 0;
    const u32 kind = in->readU32(&code);
    const u32 channel = in->readU32(&code);
    const u32 value = in->readU32(&code);
    tParameterBlockValidateHelper::checkReadStatus(code, status);
    if (status.code >= 0)
        getPrimitive()->writeCaldac(kind, channel, value, status);
}

}  // namespace nSylR100
