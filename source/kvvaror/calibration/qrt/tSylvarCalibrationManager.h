#pragma once

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"
#include "kvvaror/calibration/qrt/tRefVoltageManager.h"

namespace nSylR100 {

// The calibration manager of an older board. Its constants are the codes of trims, which tasks load from the
// EEPROM when they commit.
class tSylvarCalibrationManager final : public tBoardCalibrationManager {
  public:
    tSylvarCalibrationManager()
        : tBoardCalibrationManager(
              {.unit = "tSylvarCalibrationManager", .timeSize = kTimeSize, .writesAlone = false}) {}
    ~tSylvarCalibrationManager() override { cancelOpenCalibration(); }

  private:
    static constexpr u32 kTimeSize = 6;

    void calibrate(std::optional<f64> referenceVolts, tStatus2& status) override;
    void writeCircumstances(bool isAdjustment, tStatus2& status) override;
    f64 toDegrees(u32 stored, tStatus2& status) override;
    void copyExternalArea(tStatus2& status) override;
    void announceConstants(tStatus2&) override {}
    void releaseRuntimes(tStatus2& status) override;

    void reserveCaldacs(tStatus2& status);
    bool hasDigitalSensor() const;

    std::unique_ptr<tRefVoltageManager> caldacs_;  // from its first use on
};

}  // namespace nSylR100
