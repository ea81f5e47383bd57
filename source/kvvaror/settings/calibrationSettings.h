#pragma once

#include "kvvaror/settings/tSettingsBlock.h"

// The runtime pieces of calibration: each block names the primitive to reserve.
namespace nSylR100 {

struct tCalPWMSettings : tSettingsBlock<tCalPWMSettings, tBasePart::kLast, tEntryCheck::kNone> {
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) { return fields(r.primitiveId); }
};

struct tTemperatureSensorSettings
    : tSettingsBlock<tTemperatureSensorSettings, tBasePart::kLast, tEntryCheck::kNone> {
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) { return fields(r.primitiveId); }
};

struct tRefVoltageControllerSettings : tSettingsBlock<tRefVoltageControllerSettings> {
    nKvRt100::tGeneralIdentifier primitiveId;

    static auto listFields(auto& r) { return fields(r.primitiveId); }
};

struct tEEPROMSettings : tSettingsBlock<tEEPROMSettings> {
    nKvRt100::tGeneralIdentifier primitiveId;
    u32 eepromSetting = 0xFFFFFFFF;  // carried, the supervisor does not read it

    static auto listFields(auto& r) { return fields(r.primitiveId, r.eepromSetting); }
};

}  // namespace nSylR100
