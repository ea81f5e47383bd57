#pragma once

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"
#include "kvvaror/calibration/tarsel/boardCalibrators.h"

namespace nSylR100 {

// The calibration manager of a newer board. Its constants are used by the experts, so new ones go into the
// configuration store too.
class tTarselCalibrationManager final : public tBoardCalibrationManager {
  public:
    tTarselCalibrationManager()
        : tBoardCalibrationManager(
              {.unit = "tTarselCalibrationManager", .timeSize = 8, .writesAlone = true}) {}

  private:
    void calibrate(std::optional<f64> referenceVolts, tStatus2& status) override;
    void writeCircumstances(bool isAdjustment, tStatus2& status) override;
    f64 toDegrees(u32 stored, tStatus2&) override { return std::bit_cast<f32>(stored); }
    void announceConstants(tStatus2& status) override;

    std::unique_ptr<tTarselBoardCalibrator> calibrator_;
};

}  // namespace nSylR100
