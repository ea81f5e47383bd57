#pragma once

#include "kvtaskp/calibration.h"
#include "kvvaror/calibration/calibrationBasics.h"

// Sensors that tell a board's temperature in degrees Celsius, from any host. A simulated device has 0
// degrees. A sensor that was created by its class name has no board and gives kStatusObjectMissing.
namespace nSylR100 {

class iAIRuntimeManager;

// A sensor with a converter of its own, which answers in two's complement.
class tDigitalCalibrationTemperature : public virtual nKvCalMgr100::iCalibrationTemperature {
  public:
    f64 readTemperature(nKvDiag100::tStatus2& status) final;
    u32 readRaw(nKvDiag100::tStatus2& status);
    f64 convertRaw(u32 raw) const;

  protected:
    struct tScale {
        u32 bits;
        f64 degreesPerCount;
    };
    tDigitalCalibrationTemperature(const tScale& scale, tCalibrationTarget target, bool isSimulated)
        : scale_(scale), target_(std::move(target)), isSimulated_(isSimulated) {}

  private:
    const tScale scale_;
    const tCalibrationTarget target_;
    const bool isSimulated_;
};

class tAD7814CalibrationTemperature final : public tDigitalCalibrationTemperature {
  public:
    explicit tAD7814CalibrationTemperature(tCalibrationTarget target = {}, bool isSimulated = false)
        : tDigitalCalibrationTemperature({.bits = 10, .degreesPerCount = 0.25}, std::move(target),
                                         isSimulated) {}
};

class tDS1620CalibrationTemperature final : public tDigitalCalibrationTemperature {
  public:
    explicit tDS1620CalibrationTemperature(tCalibrationTarget target = {}, bool isSimulated = false)
        : tDigitalCalibrationTemperature({.bits = 9, .degreesPerCount = 0.5}, std::move(target),
                                         isSimulated) {}
};

// Converts a code of the input that reads the LM50 into the sensor's volts.
class iCalibrationTemperatureDataScalar {
  public:
    virtual ~iCalibrationTemperatureDataScalar() = default;
    virtual f64 scale(f64 raw, nKvDiag100::tStatus2& status) = 0;
};

// An analog sensor, read through input 0. While a task uses the inputs it gives kStatusHeldByOther, and on a
// board without the sensor kStatusNoTemperatureSensor.
class tLM50CalibrationTemperature final : public virtual nKvCalMgr100::iCalibrationTemperature {
  public:
    static constexpr u32 kSamples = 1000;
    static constexpr f64 toDegrees(f64 volts) { return (volts - kVoltsAtZero) * kDegreesPerVolt; }

    // The scalar is borrowed.
    explicit tLM50CalibrationTemperature(tCalibrationTarget target = {},
                                         iCalibrationTemperatureDataScalar* scalar = nullptr,
                                         bool isSimulated = false)
        : target_(std::move(target)), scalar_(scalar), isSimulated_(isSimulated) {}

    // A caller that holds the inputs itself lends them to the sensor.
    void attachAIRuntimeManager(iAIRuntimeManager& inputs) { attached_ = &inputs; }
    void detachAIRuntimeManager() { attached_ = nullptr; }

    f64 readTemperature(nKvDiag100::tStatus2& status) override;
    i32 readRawRounded(nKvDiag100::tStatus2& status);
    f64 convertRaw(f64 raw, nKvDiag100::tStatus2& status);

  private:
    static constexpr f64 kVoltsAtZero = 0.5, kDegreesPerVolt = 100;

    f64 readRaw(nKvDiag100::tStatus2& status);

    const tCalibrationTarget target_;
    iCalibrationTemperatureDataScalar* const scalar_;
    const bool isSimulated_;
    iAIRuntimeManager* attached_ = nullptr;
};

}  // namespace nSylR100
