#include "kvvaror/calibration/runtimes/thermometers.h"

#include "kvhostp/hostMemory.h"
#include "kvvaror/calibration/runtimes/smallRuntimeManagers.h"
#include "kvvaror/calibration/runtimes/tAIRuntimeManager.h"
#include "kvvarorlp/values/checkedConversion.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

// ---- Digital sensors

f64 tDigitalCalibrationTemperature::readTemperature(tStatus2& status) {
    const u32 raw = readRaw(status);
    return status.code >= 0 ? convertRaw(raw) : 0;
}

u32 tDigitalCalibrationTemperature::readRaw(tStatus2& status) {
    if (target_.descriptor == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0 || isSimulated_)
        return 0;
    const auto sensor = tryMake<tTemperatureSensorRuntimeManager>(&status.code, target_);
    if (sensor == nullptr)
        return 0;
    const u32 raw = sensor->read(status);
    sensor->release(status);
    return raw;
}

f64 tDigitalCalibrationTemperature::convertRaw(u32 raw) const {
    const u32 sign = u32{1} << (scale_.bits - 1);
    return (static_cast<f64>(raw & (sign - 1)) - (raw & sign)) * scale_.degreesPerCount;
}

// ---- The analog sensor

f64 tLM50CalibrationTemperature::readTemperature(tStatus2& status) {
    return isSimulated_ ? 0 : convertRaw(readRaw(status), status);
}

i32 tLM50CalibrationTemperature::readRawRounded(tStatus2& status) {
    return isSimulated_ ? 0 : nSylRLP100::toInteger<i32>(readRaw(status) + 0.5, status);
}

f64 tLM50CalibrationTemperature::convertRaw(f64 raw, tStatus2& status) {
    if (scalar_ == nullptr)
        raise(status, kStatusObjectMissing);
    const f64 volts = status.code >= 0 ? scalar_->scale(raw, status) : 0;
    return status.code >= 0 ? toDegrees(volts) : 0;
}

f64 tLM50CalibrationTemperature::readRaw(tStatus2& status) {
    if (target_.descriptor == nullptr)
        raise(status, kStatusObjectMissing);
    else if (target_.descriptor->calRecord->temperatureSensor != nSylRLP100::tTemperatureSensorKind::kLM50)
        raise(status, kStatusNoTemperatureSensor);
    const auto own = attached_ == nullptr ? tryMake<tAIRuntimeManager>(&status.code, target_) : nullptr;
    if (status.code < 0)
        return 0;
    const nSylRLP100::tCalRecord& record = *target_.descriptor->calRecord;
    iAIRuntimeManager& inputs = own != nullptr ? *own : *attached_;
    inputs.configureChannel({.positiveInput = kPointThermometer,
                             .negativeInput = kPointGround,
                             .range = *record.temperatureRange,
                             .divisor = record.temperatureDivisor,
                             .samples = kSamples,
                             .interval = 1},
                            0, status);
    f64 mean = 0;
    inputs.readAverages({&mean, 1}, status);
    if (own != nullptr)
        own->release(status);
    return mean;
}

}  // namespace nSylR100
