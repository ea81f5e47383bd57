#pragma once

#include "kvvarop/eeprom/tEEPROM.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "kvvaror/supervisors/tPlainSupervisor.h"

namespace nSylR100 {

inline constexpr tPlainControl<nSylP100::tEEPROM> kEEPROMSupervisorControls[] = {
    {nKvRt100::kControlCommit, {}, kPlainCommitted},
    {nKvRt100::kControlUncommit, {}, kPlainResourceLinked},
};
inline constexpr tPlainTraits<nSylP100::tEEPROM> kEEPROMSupervisorTraits{
    .unit = "tBaseEEPROMSupervisor", .controls = kEEPROMSupervisorControls};

// Holds a board's EEPROM for one client and runs the protocol on it. However the client lets go, the next one
// finds the chip closed and nothing that was left uncommitted.
class tBaseEEPROMSupervisor
    : public tPlainSupervisor<nSylP100::tEEPROM, tEEPROMSettings, kEEPROMSupervisorTraits> {
  private:
    void attach(nSylP100::tEEPROM& eeprom, tStatus2& status) override;
    void detach(nSylP100::tEEPROM& eeprom, tStatus2& status) override;
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
};

// Board descriptors name the supervisor by these classes, one for each generation.
class tTarselEEPROMSupervisor final : public tBaseEEPROMSupervisor {};
class tQRTEEPROMSupervisor final : public tBaseEEPROMSupervisor {};

}  // namespace nSylR100
