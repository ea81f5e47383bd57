/*
 * Answers the control codes of the small runtime managers on the board's side: it checks the
 * parameter blocks, reads one word and calls the primitive. A result of false means that the code
 * belongs to someone else; true means that it was handled, even if status now holds an error.
 */
#include "kvvaror/calibration/runtimes/smallSupervisors.h"

#include "kvrtkit/tParameterBlockValidateHelper.h"
#include "kvvaror/calibration/runtimes/smallRuntimeManagers.h"

namespace nSylR100 {

using nKvRtkit100::tParameterBlockValidateHelper;

namespace {

// Gives 0 on any error, and does not touch a block that is missing. The read reports into its own
// code, which is then checked into status.
u32 readOneWord(nKvRt100::iControlParameterBlock* in, nKvDiag100::tStatus2& status) {
    tParameterBlockValidateHelper::checkPresent(in, status);
    i32 code = 0;
    const u32 word = status.code >= 0 ? in->readU32(&code) : 0;
    tParameterBlockValidateHelper::checkReadStatus(code, status);
    return word;
}

}  // namespace

bool tCalPWMSupervisor::controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock*,
                                   tStatus2& status) {
    if (code != kControlSetReference)
        return false;
    const u32 value = readOneWord(in, status);
    if (status.code >= 0)
        getPrimitive()->setValue(value, status);
    return true;
}

// A sensor has one reading, however many are wanted.
bool tTemperatureSensorSupervisor::controlOwn(u32 code, iControlParameterBlock* in,
                                              iControlParameterBlock* out, tStatus2& status) {
    if (code != kControlReadSensor)
        return false;
    tParameterBlockValidateHelper::checkPresent(out, status);
    const u32 wanted = readOneWord(in, status);
    u32 raw = 0;
    // Neither a request for 0 readings nor an unreadable request reaches the sensor.
    const bool hasReading = wanted != 0 && getPrimitive()->readRaw(raw, status);
    if (status.code < 0)
        return true;
    i32 written = 0;
    // The count is 0 or 1 and comes first; the raw bits follow only after a 1. A request for 5
    // readings still gets 1 and one value.
    out->writeU32(hasReading, &written);
    if (hasReading)
        out->writeU32(raw, &written);
    tParameterBlockValidateHelper::checkReadStatus(written, status);
    return true;
}

}  // namespace nSylR100
