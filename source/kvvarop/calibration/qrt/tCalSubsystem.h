#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/iTemperatureSensor.h"
#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

namespace nSylP100 {

// The calibration hardware of an older board; each part uses only those above it. After an error in the
// constructor it holds only what was made before, and can only be deleted.
class tCalSubsystem {
  public:
    enum tTriggerDACSlot { kUpperCoarse, kUpperFine, kLowerCoarse, kLowerFine, kTriggerDACCount };

    tCalSubsystem(const nSylRLP100::tBoardDescriptor& descriptor, nSylRLP100::tQRT_Sylvar& map,
                  bool isSimulated, nKvDiag100::tStatus2& status);

    std::unique_ptr<tBaseSerialCommand> serialLine;
    std::array<std::unique_ptr<iReferenceVoltage>, kTriggerDACCount> triggerDACs;  // null where there is none
    std::unique_ptr<iBaseEEPROM> chip;
    std::unique_ptr<iEEPROMContentMap> contentMap;
    std::unique_ptr<tEEPROM> eeprom;
    std::unique_ptr<iReferenceVoltage> reference;
    std::unique_ptr<tRefVoltageController> aiController, aoController;  // no channels on a board without AO
    std::unique_ptr<iTemperatureSensor>
        temperatureSensor;  // null where an analog input reads the temperature
};

}  // namespace nSylP100
