/*
 * Declares the clocked digital subsystem for the Tarsel bus, whose constructor fills in the
 * members of the base class.
 */
#pragma once

#include "kvvarop/cdio/tBaseCDIOSubsystem.h"
#include "kvvarop/tarsel/tTarselBus.h"

namespace nSylP100 {

class tTarselCDIOSubsystem final : public tBaseCDIOSubsystem {
  public:
    tTarselCDIOSubsystem(const nSylRLP100::tCDIORecord& record, tTarselBus& bus, const tDeviceInfo& info,
                         nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
