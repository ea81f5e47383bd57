#pragma once

#include "kvvaror/calibration/qrt/tSylvarBoardCalibrator.h"

namespace nSylR100 {

struct tReferenceSelectRecipe;

// For the boards that can connect any multiple of 1/200 of their reference to the inputs. They have outputs
// too, which are trimmed through input 0 and end at 0 V.
class tReferenceSelectCalibrator : public tSylvarBoardCalibrator {
  protected:
    explicit tReferenceSelectCalibrator(const tReferenceSelectRecipe& recipe);

  private:
    f64 readReference(tStatus2& status) final;
    f64 measureReference(f64 knownVolts, tStatus2& status) final;
    void writeReference(f64 volts, tStatus2& status) final;
    void calibrateInputs(f64 referenceVolts, tStatus2& status) final;
    void calibrateOutputs(tStatus2& status) final;
    void finish(tStatus2& status) final;

    void trimFilterOffsets(tStatus2& status);
    void trimOutputGain(const tTrims& output, tStatus2& status);
    void trimOutputOffset(const tTrims& output, tStatus2& status);

    const tReferenceSelectRecipe& recipe_;
};

// The R740 and the R741.
class tR7xxNoPellumBoardCalibrator : public tReferenceSelectCalibrator {
  public:
    tR7xxNoPellumBoardCalibrator();
};

class tR745BoardCalibrator : public tReferenceSelectCalibrator {
  public:
    tR745BoardCalibrator();
};

class tR750BoardCalibrator : public tReferenceSelectCalibrator {
  public:
    tR750BoardCalibrator();
};

}  // namespace nSylR100
