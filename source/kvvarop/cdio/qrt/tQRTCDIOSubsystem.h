/*
 * The constructor makes both FIFOs, then the taps that refer to them, and the redirector only
 * without an error.
 */
#pragma once

#include "kvvarop/cdio/tBaseCDIOSubsystem.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

class tQRTCDIOSubsystem final : public tBaseCDIOSubsystem {
  public:
    tQRTCDIOSubsystem(const nSylRLP100::tCDIORecord& record, const tSylvarRegisterMaps& maps,
                      const tDeviceInfo& info, nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
