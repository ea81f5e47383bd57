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

// The block of the calibration manager that serves an application on another host.
struct tRemotingCalibrationManagerSettings : tSettingsBlock<tRemotingCalibrationManagerSettings> {
    u32 productID = 0;  // carried, the manager asks the driver
    nKvBroker100::tGUID deviceGUID;
    std::string managerClassName;

    static auto listFields(auto& r) { return fields(r.productID, r.deviceGUID, r.managerClassName); }
};

}  // namespace nSylR100
