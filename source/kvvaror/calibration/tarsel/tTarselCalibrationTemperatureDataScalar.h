#pragma once

#include "kvrtp/drivers.h"
#include "kvvaror/calibration/runtimes/thermometers.h"

namespace nSylR100 {

// Uses the present constants of input 0 at +-10 V, which it reads from the EEPROM each time.
class tTarselCalibrationTemperatureDataScalar final : public iCalibrationTemperatureDataScalar {
  public:
    tTarselCalibrationTemperatureDataScalar(nKvRt120::tDriverProxy& proxy,
                                            const nSylRLP100::tBoardDescriptor& descriptor)
        : proxy_(proxy), descriptor_(descriptor) {}

    f64 scale(f64 raw, nKvDiag100::tStatus2& status) override;

  private:
    nKvRt120::tDriverProxy& proxy_;
    const nSylRLP100::tBoardDescriptor& descriptor_;
};

}  // namespace nSylR100
