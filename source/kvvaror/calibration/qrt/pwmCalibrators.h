#pragma once

#include "kvvaror/calibration/qrt/tSylvarBoardCalibrator.h"

namespace nSylR100 {

struct tPWMRecipe;

// For the boards with one fixed reference and a PWM: the PWM's amplitude is measured where the gain is known,
// and then gives the gain of each range.
class tPWMCalibrator : public tSylvarBoardCalibrator {
  protected:
    explicit tPWMCalibrator(const tPWMRecipe& recipe);

  private:
    f64 readReference(tStatus2& status) final;
    f64 measureReference(f64 knownVolts, tStatus2& status) final;
    void writeReference(f64 volts, tStatus2& status) final;
    void calibrateInputs(f64 referenceVolts, tStatus2& status) final;

    void trimGains(const tTrims& inputs, const tDutySweep& duties, f64 amplitude, tStatus2& status);

    const tPWMRecipe& recipe_;
};

// The R752, R753, R762 and R763.
class tR753_R763BoardCalibrator : public tPWMCalibrator {
  public:
    tR753_R763BoardCalibrator();
};

class tR773Calibrator : public tPWMCalibrator {
  public:
    tR773Calibrator();
};

}  // namespace nSylR100
