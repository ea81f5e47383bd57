/*
 * Makes the calibration hardware of an older board step by step, each part from those before it:
 * the serial line, the trigger DACs, the EEPROM chip with its content map, the EEPROM itself, then
 * the reference, the two trim controllers and the thermometer. One status collects the errors. The
 * checks on it come before a pointer is used that a failed step may have left null.
 */
#include "kvvarop/calibration/qrt/tCalSubsystem.h"

#include "kvhostp/hostMemory.h"
#include "kvvarop/calibration/qrt/qrtSources.h"
#include "kvvarop/eeprom/qrt/contentMaps.h"
#include "kvvarop/eeprom/qrt/tSerialEEPROM.h"
#include "kvvarop/pollUntil.h"
#include "kvvarop/serialLine/tGenericSerialCommand.h"

namespace nSylP100 {

using namespace nSylRLP100;

namespace {

// clang-format off
constexpr struct {
    tAnalogTriggerRecord::tKind kind;
    tCalSubsystem::tTriggerDACSlot slot;
    u32 deviceLine, address;
} kTriggerDACs[] = {
    {tAnalogTriggerRecord::kDAC,            tCalSubsystem::kUpperCoarse, 1, 5},
    {tAnalogTriggerRecord::kDAC,            tCalSubsystem::kLowerCoarse, 1, 6},
    {tAnalogTriggerRecord::kCoarseFineDACs, tCalSubsystem::kUpperCoarse, 4, 8},
    {tAnalogTriggerRecord::kCoarseFineDACs, tCalSubsystem::kUpperFine,   4, 9},
    {tAnalogTriggerRecord::kCoarseFineDACs, tCalSubsystem::kLowerCoarse, 4, 10},
    {tAnalogTriggerRecord::kCoarseFineDACs, tCalSubsystem::kLowerFine,   4, 11},
};
// clang-format on

// A board whose FPGA has just been loaded needs a moment.
void waitUntilReady(tQRT_Sylvar& map, tStatus2& status) {
    constexpr u64 kReadyMilliseconds = 250;
    // The board is ready when the busy field reads 0. If that does not happen within the 250 ms,
    // the constructor goes on with an error in the status and makes no EEPROM.
    const auto isReady = [&] { return map.readField(nQRT::kIsInputModeBusy, &status) == 0; };
    if (!pollUntil(isReady, kReadyMilliseconds, kMilliseconds, status))
        raise(status, kStatusHardwareNotReady);
}

}  // namespace

// Members are destroyed in the reverse of their declaration order, so the parts that hold
// references to the line or the EEPROM go first. Keep that order in the class when adding a part.
tCalSubsystem::tCalSubsystem(const tBoardDescriptor& descriptor, tQRT_Sylvar& map, bool isSimulated,
                             tStatus2& status) {
    i32* const code = &status.code;
    serialLine = tryMake<tGenericSerialCommand>(code, map, status);
    if (status.code < 0)
        return;
    const tAnalogTriggerRecord* const trigger = descriptor.aiRecord->analogTrigger;
    for (const auto& row : kTriggerDACs)
        if (trigger != nullptr && trigger->kind == row.kind)
            triggerDACs[row.slot] = tryMake<tTriggerDAC>(code, *serialLine, row.deviceLine, row.address);

    // Whatever is not a kX25040 is handled as a kX25080.
    const bool isSmallChip = descriptor.eepromRecord->chip == tEEPROMKind::kX25040;
    chip = tryMake<tSerialEEPROM>(code, isSmallChip ? kX25040 : kX25080, *serialLine);
    contentMap = createQRTContentMap(descriptor, status);
    // Without this error, the EEPROM below would be made from a null content map.
    if (contentMap == nullptr)
        raise(status, kStatusObjectMissing);
    if (descriptor.fpgaRecord != nullptr && !isSimulated)
        waitUntilReady(map, status);
    if (status.code >= 0)
        eeprom = tryMake<tEEPROM>(code, *contentMap, *chip);
    if (status.code < 0)
        return;
    eeprom->load(status);

    if (descriptor.calRecord->calReference == tCalReferenceKind::kPWM)
        reference = tryMake<tR77xCalPwm>(code, map);
    else
        reference = tryMake<tR7xxNoPellumCalRefVoltage>(code, map);
    aiController =
        tryMake<tRefVoltageController>(code, descriptor, *serialLine, *eeprom, kInputSection, status);
    aoController =
        tryMake<tRefVoltageController>(code, descriptor, *serialLine, *eeprom, kOutputSection, status);
    // The constructor of the thermometer already talks to the sensor, so the serial line must be
    // working by now.
    if (descriptor.calRecord->temperatureSensor == tTemperatureSensorKind::kDS1620)
        temperatureSensor = tryMake<tDS1620TemperatureSensor>(code, *serialLine, status);
}

}  // namespace nSylP100
