#pragma once

#include <optional>

#include "kvvaror/calibration/tarsel/tTarselSWCalibrationLib.h"

namespace nSylR100 {

// Calibrates one newer model into the EEPROM's cache.
class iTarselBoardCalibrator : public virtual nKvBroker100::tObject {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual void selfCalibrate(tStatus2& status) = 0;
    virtual void adjust(f64 referenceVolts, tStatus2& status) = 0;
    // These two go with the last calibration: degrees by an LM50, and the board's own reference in volts.
    virtual f64 measureTemperature(tStatus2& status) = 0;
    virtual f64 getLastValue(tStatus2& status) = 0;
};

struct tCalibrationRecipe;

// Runs a recipe; without one it does nothing.
class tTarselBoardCalibrator : public virtual iTarselBoardCalibrator {
  public:
    explicit tTarselBoardCalibrator(const tCalibrationRecipe* recipe = nullptr) : recipe_(recipe) {}

    void initialize(tCalibrationRuntimes& runtimes) { runtimes_ = &runtimes; }
    void selfCalibrate(tStatus2& status) final { run(std::nullopt, status); }
    void adjust(f64 referenceVolts, tStatus2& status) final { run(referenceVolts, status); }
    f64 measureTemperature(tStatus2& status) final;
    f64 getLastValue(tStatus2& status) final;

  private:
    void run(std::optional<f64> referenceVolts, tStatus2& status);
    void calibrateOutputs(tStatus2& status);

    const tCalibrationRecipe* const recipe_;
    tCalibrationRuntimes* runtimes_ = nullptr;
    std::optional<tTarselSWCalibrationLib> library_;  // of the last calibration
};

// The R754.
class tTarselSylvarBoardCalibrator final : public tTarselBoardCalibrator {
  public:
    tTarselSylvarBoardCalibrator();
};

// The R784.
class tIsolatedTarselSylvarBoardCalibrator final : public tTarselBoardCalibrator {
  public:
    tIsolatedTarselSylvarBoardCalibrator();
};

}  // namespace nSylR100
