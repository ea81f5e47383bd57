#pragma once

#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/iTemperatureSensor.h"
#include "kvvarop/eeprom/tEEPROM.h"
#include "kvvarop/tarsel/tTarselBus.h"

namespace nSylP100 {

// The calibration hardware of a newer board; each part uses only those above it. A board whose EEPROM is
// blank or damaged comes up with an empty content map, so that it can be programmed. After an error in the
// constructor it holds only what was made before, and can only be deleted.
class tTarselSylvarCalSubsystem {
  public:
    tTarselSylvarCalSubsystem(const nSylRLP100::tBoardDescriptor& descriptor, tTarselSylvarBus& bus,
                              bool isSimulated, nKvDiag100::tStatus2& status);

    std::unique_ptr<iBaseEEPROM> chip;
    std::unique_ptr<iEEPROMContentMap> contentMap;
    std::unique_ptr<tEEPROM> eeprom;
    std::unique_ptr<iReferenceVoltage> reference;
    std::unique_ptr<iTemperatureSensor>
        temperatureSensor;  // null where an analog input reads the temperature
};

}  // namespace nSylP100
