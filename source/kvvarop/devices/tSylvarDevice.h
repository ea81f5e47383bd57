#pragma once

#include "kvvarop/ai/qrt/tAISubsystem.h"
#include "kvvarop/aoRefactor/qrt/tSylvarAOSubsystem.h"
#include "kvvarop/calibration/qrt/tCalSubsystem.h"
#include "kvvarop/cdio/qrt/tQRTCDIOSubsystem.h"
#include "kvvarop/qrt/tAnalogTriggerPrimitive.h"
#include "kvvarop/qrt/tMemorySizes.h"
#include "kvvarop/qrt/tSylvarPLLProgrammer.h"

namespace nSylP100 {

// An older board whose FPGAs are loaded, with all of its primitives, each of which uses only members above
// it. After an error in the constructor it holds only what was made before, and can only be deleted.
class tSylvarDevice {
  public:
    // `skipInitialWrite`: the board has been in use, and its outputs keep their voltages.
    tSylvarDevice(iDevice& node, const nSylRLP100::tBoardDescriptor& descriptor,
                  const nKvBroker100::tGUID& deviceGUID, bool skipInitialWrite, tMemorySizes memory,
                  const tDeviceInfo& info, nKvDiag100::tStatus2& status);

    const nSylRLP100::tBoardDescriptor* const descriptor;
    std::unique_ptr<tSylvarRegisterMaps> maps;
    std::unique_ptr<tQRTCDIOSubsystem> cdio;  // null on a board that cannot clock its lines
    std::unique_ptr<tCalSubsystem> calibration;
    std::unique_ptr<tAnalogTriggerPrimitive> analogTrigger;  // null on a board without one
    std::unique_ptr<tCTRDMATap> counterDMATap;
    std::unique_ptr<tSylvarAOSubsystem> ao;  // null on a board without outputs
    std::unique_ptr<tAISubsystem> ai;
    std::unique_ptr<tSylvarPLLProgrammer> pll;
};

}  // namespace nSylP100
