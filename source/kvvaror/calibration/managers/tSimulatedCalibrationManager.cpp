/*
 * Answers calibration calls for a simulated device by checks alone. Opening asks whether the model
 * can be calibrated externally and then hands out a handle, which closing takes back; passwords
 * are not compared and nothing is measured.
 */
#include "kvvaror/calibration/managers/tSimulatedCalibrationManager.h"

#include "kvvarop/eeprom/eepromItems.h"

namespace nSylR100 {

void tSimulatedCalibrationManager::openExternalCalibration(const std::u16string&, std::uintptr_t& handle,
                                                           tStatus2& status) {
    checkExternal(status);
    if (isOpen())
        raise(status, kStatusCalibrationAlreadyOpen);
    // Only after both checks, so a refused call leaves the caller's handle alone.
    if (status.code >= 0)
        openHandle(handle);
}

void tSimulatedCalibrationManager::closeExternalCalibration(u32, std::uintptr_t& handle, tStatus2& status) {
    closeHandle(handle, {}, status);
}

// Accepts a password that is one character longer than a real board takes.
void tSimulatedCalibrationManager::changePassword(const std::u16string&, const std::u16string& newPassword,
                                                  tStatus2& status) {
    if (newPassword.size() > nSylP100::kStringItemUnits)
        raise(status, kStatusPasswordTooLong);
}

void tSimulatedCalibrationManager::selfCalibrate(tStatus2& status) {
    if (isSelfCalibrationSupported(status) == 0)
        raise(status, kStatusNoExternalCalibration);
}

void tSimulatedCalibrationManager::checkExternal(tStatus2& status) const {
    // isReady is asked first, so the record is not read when it says no.
    if (isReady(status) && !getRecord().canCalibrateExternally)
        raise(status, kStatusNoExternalCalibration);
}

}  // namespace nSylR100
