/*
 * Each reference writes its value unchanged to one register, and the thermometer reads one field;
 * errors are reported through the status.
 */
#include "kvvarop/calibration/tarsel/tarselSources.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

void tTarselCalibrationPWM::setValue(u32 value, tStatus2& status) {
    map_.writeRegister(kCalibrationPWM, value, &status);
}

void tTarselGeneralPWM::setValue(u32 value, tStatus2& status) {
    map_.writeRegister(kGeneralPWM + index_, value, &status);
}

tAD7814TemperatureSensor::tAD7814TemperatureSensor(tTarselSylvar& boardMap, tStatus2& status)
    : boardMap_(boardMap) {
    // The reading is dropped: it is taken so that a failing register access already shows in the
    // constructor's status.
    u32 first = 0;
    readRaw(first, status);
}

bool tAD7814TemperatureSensor::readRaw(u32& value, tStatus2& status) {
    const u32 reading = boardMap_.readField(kTemperature, &status);
    // After an error the caller's value stays as it was.
    if (status.code >= 0)
        value = reading;
    return status.code >= 0;
}

}  // namespace nSylP100
