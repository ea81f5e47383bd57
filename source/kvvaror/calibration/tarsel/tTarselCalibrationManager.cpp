#include "kvvaror/calibration/tarsel/tTarselCalibrationManager.h"

#include "kvvaror/calibration/runtimes/thermometers.h"
#include "kvvaror/eeprom/calibrationLoaders.h"

namespace nSylR100 {

using namespace nSylP100;

void tTarselCalibrationManager::calibrate(std::optional<f64> referenceVolts, tStatus2& status) {
    calibrator_ =
        nKvBroker100::createByName<tTarselBoardCalibrator>(getRecord().boardCalibratorName, &status.code);
    if (calibrator_ == nullptr)
        return;
    calibrator_->initialize(*runtimes_);
    if (referenceVolts)
        calibrator_->adjust(*referenceVolts, status);
    else
        calibrator_->selfCalibrate(status);
}

void tTarselCalibrationManager::writeCircumstances(bool isAdjustment, tStatus2& status) {
    const auto write = [&](tFixedItem item, f64 value) {
        f32 stored = static_cast<f32>(value);
        runtimes_->eeprom.writeFixedItem(tEEPROMPath::kCached, item, bytesOf(stored), status);
    };
    if (isAdjustment)
        write(kReferenceVoltageItem, calibrator_->getLastValue(status));
    const bool isDigital = getRecord().temperatureSensor == nSylRLP100::tTemperatureSensorKind::kAD7814;
    write(kCalibrationTemperatureItem, isDigital
                                           ? tAD7814CalibrationTemperature(target_).readTemperature(status)
                                           : calibrator_->measureTemperature(status));
}

void tTarselCalibrationManager::announceConstants(tStatus2& status) {
    tTarselSylvarCalKelmLoader::loadCalibrationData(target_.deviceGUID, target_.hostName, runtimes_->eeprom,
                                                    status);
}

}  // namespace nSylR100
