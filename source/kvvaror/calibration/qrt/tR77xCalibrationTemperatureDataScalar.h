#pragma once

#include "kvvaror/calibration/runtimes/thermometers.h"

namespace nSylR100 {

// The R773 reads its thermometer at +-5 V, through an input that is trimmed.
class tR77xCalibrationTemperatureDataScalar final : public iCalibrationTemperatureDataScalar {
  public:
    explicit tR77xCalibrationTemperatureDataScalar(const nSylRLP100::tBoardDescriptor& descriptor)
        : codes_(u32{1} << descriptor.aiRecord->converter->parameters->resolution) {}

    f64 scale(f64 raw, nKvDiag100::tStatus2&) override { return raw / codes_ * kSpanVolts; }

  private:
    static constexpr f64 kSpanVolts = 10;

    const u32 codes_;
};

}  // namespace nSylR100
