/*
 * Drives two small board primitives, each through its own private runtime. The first setValue or
 * read files and reserves the primitive, and later calls reuse it until release. Values travel as
 * words in parameter blocks, in an order that the supervisors at the other end share.
 */
#include "kvvaror/calibration/runtimes/smallRuntimeManagers.h"

#include "kvvaror/settings/calibrationSettings.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::tFixedSizeControlParameterBlock;

tCalPWMRuntimeManager::~tCalPWMRuntimeManager() {
    nKvDiag100::runDropped([this](tStatus2& own) { release(own); });
}

void tCalPWMRuntimeManager::setValue(u32 value, tStatus2& status) {
    if (status.code >= 0 && !runtime_.exists()) {
        primitiveID_ = runtime_.addPooled<tCalPWMSettings>(
            target_.deviceGUID, "CalibrationPWM", target_.descriptor->calRecord->pwmSupervisorName, status);
        runtime_.reserve(status);
    }
    tFixedSizeControlParameterBlock in(sizeof value, status);
    in.writeU32(value, &status.code);
    runtime_.control(primitiveID_, kControlSetReference, &in, nullptr, status);
}

void tCalPWMRuntimeManager::release(tStatus2& status) {
    // Rest must be set while the primitive is still reserved, and with a separate status, so that
    // an earlier error does not prevent it. Without the test, setValue would reserve a primitive
    // just to write 0.
    if (runtime_.exists())
        runMerged(status, [this](tStatus2& own) { setValue(0, own); });
    runtime_.release(status);
}

u32 tTemperatureSensorRuntimeManager::read(tStatus2& status) {
    if (status.code >= 0 && !runtime_.exists()) {
        primitiveID_ = runtime_.addPooled<tTemperatureSensorSettings>(
            target_.deviceGUID, "TemperatureSensor", target_.descriptor->calRecord->temperatureSupervisorName,
            status);
        runtime_.reserve(status);
    }
    // The reply has room for two words: the count, then the one reading asked for. A count of 0
    // means there is no sensor.
    tFixedSizeControlParameterBlock in(sizeof(u32), status), out(2 * sizeof(u32), status);
    in.writeU32(1, &status.code);
    runtime_.control(primitiveID_, kControlReadSensor, &in, &out, status);
    if (out.readU32(&status.code) == 0)
        raise(status, kStatusNoTemperatureSensor);
    return status.code >= 0 ? out.readU32(&status.code) : 0;
}

}  // namespace nSylR100
