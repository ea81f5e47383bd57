/*
 * Fills in the base manager's calls for a device without hardware: what would be read comes back
 * empty or 0, and what would be written is dropped. Operations that depend on the model go through
 * checkExternal or a check of their own.
 */
#pragma once

#include "kvvaror/calibration/managers/tBaseVaroCalibrationManager.h"

namespace nSylR100 {

// The calibration manager of a simulated device: it can do what its model can, has nothing stored and changes
// nothing.
class tSimulatedCalibrationManager final : public tBaseVaroCalibrationManager {
  public:
    void openExternalCalibration(const std::u16string& password, std::uintptr_t& handle,
                                 tStatus2& status) override;
    void closeExternalCalibration(u32 action, std::uintptr_t& handle, tStatus2& status) override;
    // A real board gives an error when no time is stored; here the status stays as it was.
    void getCalibrationTime(tHostTimeAbsolute& time, u32, tStatus2&) override { time = {}; }
    f64 getCalibrationTemperature(u32, tStatus2&) override { return 0; }
    void changePassword(const std::u16string& oldPassword, const std::u16string& newPassword,
                        tStatus2& status) override;
    void getUserInformation(std::u16string& text, tStatus2&) override { text.clear(); }
    void setUserInformation(const std::u16string&, tStatus2&) override {}
    void selfCalibrate(tStatus2& status) override;
    void restoreExternalCalibration(tStatus2& status) override { checkExternal(status); }

  private:
    void initialize(nKvRt120::tDriverProxy&, tStatus2&) override {}
    // Looks at neither the voltage nor whether a calibration is open.
    void adjustWithReference(f64, tStatus2& status) override { checkExternal(status); }
    void checkExternal(tStatus2& status) const;
};

}  // namespace nSylR100
