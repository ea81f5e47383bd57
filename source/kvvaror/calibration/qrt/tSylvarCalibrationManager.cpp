#include "kvvaror/calibration/qrt/tSylvarCalibrationManager.h"

#include <algorithm>

#include "kvvaror/calibration/qrt/tR77xCalibrationTemperatureDataScalar.h"
#include "kvvaror/calibration/qrt/tSylvarBoardCalibrator.h"
#include "kvvarorlp/boards/productIDs.h"

namespace nSylR100 {

using namespace nSylP100;

void tSylvarCalibrationManager::calibrate(std::optional<f64> referenceVolts, tStatus2& status) {
    const auto calibrator =
        nKvBroker100::createByName<tSylvarBoardCalibrator>(getRecord().boardCalibratorName, &status.code);
    reserveCaldacs(status);
    if (status.code < 0)
        return;
    caldacs_->disableLoading(status);
    calibrator->initialize(*runtimes_, *caldacs_);
    if (referenceVolts)
        calibrator->externalCalibrate(*referenceVolts, status);
    else
        calibrator->selfCalibrate(status);
}

// The temperature is stored as its sensor gives it. Only 0 is stored as 1, because 0 stands for "never".
void tSylvarCalibrationManager::writeCircumstances(bool, tStatus2& status) {
    using namespace nSylRLP100::nProductID;
    // The PXI-R745 is missing on purpose: it gets no mark.
    constexpr u32 kMarkedProducts[] = {kPCI_R740, kPCI_R741, kPCI_R745, kPCI_R750, kPXI_R750};
    constexpr struct {
        u32 address;
        u8 value;
    } kMark[] = {{255, 0x00}, {254, 0xF3}};
    if (std::ranges::count(kMarkedProducts, target_.descriptor->productID) != 0)
        for (const auto& [address, value] : kMark)
            runtimes_->eeprom.writeByteCached(address, value, status);

    tDS1620CalibrationTemperature digitalSensor(target_);
    tLM50CalibrationTemperature analogSensor(target_);
    analogSensor.attachAIRuntimeManager(runtimes_->inputs);
    const u32 raw = hasDigitalSensor() ? digitalSensor.readRaw(status)
                                       : static_cast<u32>(analogSensor.readRawRounded(status));
    const u32 stored = std::max(raw, u32{1});
    runtimes_->eeprom.writeFixedItem(tEEPROMPath::kCached, kCalibrationTemperatureItem, bytesOf(stored),
                                     status);
}

f64 tSylvarCalibrationManager::toDegrees(u32 stored, tStatus2& status) {
    if (hasDigitalSensor())
        return tDS1620CalibrationTemperature().convertRaw(stored);
    tR77xCalibrationTemperatureDataScalar scalar(*target_.descriptor);
    return tLM50CalibrationTemperature({}, &scalar).convertRaw(static_cast<i32>(stored), status);
}

// In the smaller EEPROMs an area's time and temperature lie outside the area, so they are copied separately.
// Even if the copy fails, the controllers must forget the trims that they have loaded. They do so when
// loading is enabled.
void tSylvarCalibrationManager::copyExternalArea(tStatus2& status) {
    reserveCaldacs(status);
    if (status.code < 0)
        return;
    tVaroEEPROMRuntimeManager& eeprom = runtimes_->eeprom;
    eeprom.copyArea(status);
    for (const auto& [item, size] :
         {std::pair(kCalibrationTemperatureItem, u32{sizeof(u32)}), {kCalibrationTimeItem, kTimeSize}}) {
        u64 value = 0;
        eeprom.setArea(kExternalCalibrationArea, status);
        eeprom.readFixedItem(tEEPROMPath::kDirect, item, bytesOf(value).first(size), status);
        eeprom.setArea(kSelfCalibrationArea, status);
        eeprom.writeFixedItem(tEEPROMPath::kDirect, item, bytesOf(value).first(size), status);
    }
    caldacs_->enableLoading(status);
}

// Tasks load their trims through the EEPROM's cache. So the cache drops what has not reached the chip before
// a task can commit.
void tSylvarCalibrationManager::releaseRuntimes(tStatus2& status) {
    if (caldacs_ != nullptr && caldacs_->isReserved()) {
        runMerged(status, [this](tStatus2& own) { runtimes_->eeprom.invalidateCache(own); });
        caldacs_->enableLoading(status);
        caldacs_->release(status);
    }
    tBoardCalibrationManager::releaseRuntimes(status);
}

void tSylvarCalibrationManager::reserveCaldacs(tStatus2& status) {
    if (caldacs_ == nullptr)
        caldacs_ = tryMake<tRefVoltageManager>(&status.code, target_);
    if (status.code >= 0)
        caldacs_->reserve(status);
}

bool tSylvarCalibrationManager::hasDigitalSensor() const {
    return getRecord().temperatureSensor == nSylRLP100::tTemperatureSensorKind::kDS1620;
}

}  // namespace nSylR100
