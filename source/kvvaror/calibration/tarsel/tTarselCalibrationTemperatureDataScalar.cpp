#include "kvvaror/calibration/tarsel/tTarselCalibrationTemperatureDataScalar.h"

#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"

namespace nSylR100 {

using namespace nSylP100;

f64 tTarselCalibrationTemperatureDataScalar::scale(f64 raw, nKvDiag100::tStatus2& status) {
    f32 gain = 0, offset = 0;
    withEEPROM(proxy_, descriptor_, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
        const auto read = [&](u32 kind, f32& value) {
            eeprom.readCoefficient(tEEPROMPath::kCached, {kind, kInputSection, 0, nSylRLP100::k10V},
                                   bytesOf(value), status);
        };
        eeprom.setArea(kSelfCalibrationArea, status);
        read(kCoefficient1, gain);
        read(kCoefficient0, offset);
    });
    const f64 volts = status.code >= 0 ? gain * raw + offset : 0;
    return descriptor_.calRecord->isTemperatureInverted ? -volts : volts;
}

}  // namespace nSylR100
