#pragma once

#include "kvvarop/ai/qrt/tAISubsystem.h"
#include "kvvarop/calibration/qrt/tCalSubsystem.h"
#include "kvvarop/qrt/tAnalogTriggerPrimitive.h"
#include "kvvarop/qrt/tSylvarPLLProgrammer.h"

namespace nSylP100 {

// An older board whose FPGAs are loaded, with all of its primitives, which stand on each other in the order
// of the members. After an error in its construction it holds what stood before, for its destructor alone.
class tSylvarDevice {
  public:
    // `aiMemorySize`: the bytes behind the input FIFO of the second FPGA.
    tSylvarDevice(iDevice& node, const nSylRLP100::tBoardDescriptor& descriptor,
                  const nKvBroker100::tGUID& deviceGUID, u32 aiMemorySize, bool isSimulated,
                  nKvDiag100::tStatus2& status);

    const nSylRLP100::tBoardDescriptor* const descriptor;
    std::unique_ptr<tSylvarRegisterMaps> maps;
    std::unique_ptr<tCalSubsystem> calibration;
    std::unique_ptr<tAnalogTriggerPrimitive> analogTrigger;  // null on a board without one
    std::unique_ptr<tCTRDMATap> counterDMATap;
    std::unique_ptr<tAISubsystem> ai;
    std::unique_ptr<tSylvarPLLProgrammer> pll;
};

}  // namespace nSylP100
