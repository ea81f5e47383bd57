#pragma once

#include "kvvarop/aoRefactor/tBaseAOSubsystem.h"
#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvarop/qrt/tCTRDMATap.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

// The analog output of an older board. Its outputs go to 0 V, unless `skipInitialWrite` is set.
class tSylvarAOSubsystem final : public tBaseAOSubsystem {
  public:
    // `memoryInBytes`: behind the output FIFO of the second FPGA.
    tSylvarAOSubsystem(const nSylRLP100::tAOCapabilityRecord& outputs, const tSylvarRegisterMaps& maps,
                       const tCTRDMATap& counterDMA, bool skipInitialWrite, tRefVoltageController& trims,
                       u32 memoryInBytes, nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
