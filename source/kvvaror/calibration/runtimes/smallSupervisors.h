/*
 * Declares the supervisors that turn a control call into a call on the reference voltage or the
 * temperature sensor. Each one ties an interface, a settings class and its traits together through
 * tPlainSupervisor, and adds only controlOwn.
 */
#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/iTemperatureSensor.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "kvvaror/supervisors/tPlainSupervisor.h"

// The board's end of the small runtime managers. They take none of the standard control codes.
namespace nSylR100 {

// Must be a constant, because it serves as a template argument below.
inline constexpr tPlainTraits<nSylP100::iReferenceVoltage> kCalPWMTraits{.unit = "tCalPWMSupervisor"};

class tCalPWMSupervisor final
    : public tPlainSupervisor<nSylP100::iReferenceVoltage, tCalPWMSettings, kCalPWMTraits> {
  private:
    // Uses only in, which holds the value; nothing is written to out.
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
};

inline constexpr tPlainTraits<nSylP100::iTemperatureSensor> kTemperatureSensorTraits{
    .unit = "tTemperatureSensorSupervisor"};

class tTemperatureSensorSupervisor final
    : public tPlainSupervisor<nSylP100::iTemperatureSensor, tTemperatureSensorSettings,
                              kTemperatureSensorTraits> {
  private:
    // Needs both blocks: in says how many readings are wanted, out takes the count and the
    // reading.
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
};

}  // namespace nSylR100
