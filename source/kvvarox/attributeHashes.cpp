#include "kvhostp/tPermanent.h"
#include "kvtaskp/attributeNames.h"
#include "kvvarox/tVaroAttributeMap.h"

namespace nSylX100 {

namespace {

using namespace nKvAttributes;

constexpr i32 kAIChannelKeys[]{kAIExcitationValue,
                               kAIChannelAttribute8552,
                               kPhysicalChannel,
                               kAITransferMechanism,
                               kAIChannelAttribute6168,
                               kAIResolutionType,
                               kAIChannelAttribute104,
                               kAIExcitationAttribute6140,
                               kAIExcitationDCorAC,
                               kAIChannelAttribute6392,
                               kAIExcitationVoltageOrCurrent,
                               kAICoupling,
                               kAIExcitationSource,
                               kAIChannelKind,
                               kAIBridgeAttribute6124,
                               kAIMinimum,
                               kAIMaximum,
                               kAIShuntCalSelect,
                               kAIChannelAttribute8922,
                               kAIDeviceLimitHigh,
                               kAIDeviceLimitLow,
                               kAIInputSource,
                               kAIBridgeAttribute148,
                               kAIVoltageUnits,
                               kAITerminalConfiguration,
                               kAIMemoryOnly,
                               kAITransferCondition,
                               kAICrossChannelCheck,
                               kAIBridgeConfiguration,
                               kAIExcitationValueForScaling,
                               kAIResistanceConfiguration,
                               kChannelType,
                               kAIResolution,
                               kAIAutoZeroMode,
                               kAIDataJustification,
                               kAINativeUnits,
                               kAICalibrationCoefficients,
                               kChannelAttribute6438,
                               kAISensorInitializer,
                               kAIChannelAttribute9048,
                               kAICJCChannelName,
                               kAINameRegistryKey,
                               kAIUserOffset,
                               kAICJCCapability,
                               kAIRangeLow,
                               kAIRangeHigh,
                               kAITransferThreshold,
                               kAIStrainGageBridgeType,
                               kAIMeasurementType,
                               kAIFilterCutoff,
                               kAIFilterEnable};
constexpr i32 kAIChannelExports[]{kChannelType,
                                  kAIMeasurementType,
                                  kAIAutoZeroMode,
                                  kAIBridgeConfiguration,
                                  kAIBridgeAttribute6124,
                                  kAIBridgeAttribute148,
                                  kAIShuntCalSelect,
                                  kAICoupling,
                                  kAITransferThreshold,
                                  kAITransferMechanism,
                                  kAITransferCondition,
                                  kAICalibrationCoefficients,
                                  kAIChannelAttribute104,
                                  kAIExcitationValueForScaling,
                                  kAIExcitationDCorAC,
                                  kAIExcitationSource,
                                  kAIExcitationAttribute6140,
                                  kAIExcitationValue,
                                  kAIExcitationVoltageOrCurrent,
                                  kAIChannelAttribute6392,
                                  kAIChannelAttribute6168,
                                  kAIInputSource,
                                  kAIFilterCutoff,
                                  kAIFilterEnable,
                                  kAIMaximum,
                                  kAIMemoryOnly,
                                  kAIMinimum,
                                  kAIDataJustification,
                                  kAIChannelAttribute8922,
                                  kAIResistanceConfiguration,
                                  kAIResolution,
                                  kAIResolutionType,
                                  kAIRangeHigh,
                                  kAIRangeLow,
                                  kAIStrainGageBridgeType,
                                  kAITerminalConfiguration,
                                  kAIVoltageUnits,
                                  kChannelAttribute6438,
                                  kAISensorInitializer,
                                  kAIDeviceLimitHigh,
                                  kAIDeviceLimitLow,
                                  kAINativeUnits,
                                  kAINameRegistryKey,
                                  kAICJCChannelName,
                                  kAIUserOffset,
                                  kAICJCCapability,
                                  kAIChannelAttribute9048,
                                  kAIChannelAttribute8552,
                                  kAICrossChannelCheck,
                                  kPhysicalChannel,
                                  kAIChannelKind};

constexpr i32 kAIDeviceKeys[]{kAIDeviceAttribute8903, kReadSleepTime, kInputBufferSize,       kReadWaitMode,
                              kAIChecksLateness,      kOverwriteMode, kInputOnboardBufferSize};
constexpr i32 kAIDeviceExports[]{kInputBufferSize, kInputOnboardBufferSize, kOverwriteMode,   kReadWaitMode,
                                 kReadSleepTime,   kAIDeviceAttribute8903,  kAIChecksLateness};

constexpr i32 kAIWiringKeys[]{kAICommonTerminal,
                              kAINegativeVoltageExcitationTerminal,
                              kAIPositiveVoltageExcitationTerminal,
                              kAINegativeCurrentExcitationTerminal,
                              kAIPositiveCurrentExcitationTerminal,
                              kAINegativeInputTerminal,
                              kAIPositiveInputTerminal,
                              kAIAccessoryName,
                              kAIWiringAttribute8649,
                              kAINegativeExternalExcitationTerminal,
                              kAIPositiveExternalExcitationTerminal,
                              kAIConnectorLabel};
constexpr i32 kAIWiringExports[]{kAIConnectorLabel,
                                 kAIAccessoryName,
                                 kAINegativeCurrentExcitationTerminal,
                                 kAINegativeVoltageExcitationTerminal,
                                 kAINegativeExternalExcitationTerminal,
                                 kAINegativeInputTerminal,
                                 kAIPositiveCurrentExcitationTerminal,
                                 kAIPositiveVoltageExcitationTerminal,
                                 kAIPositiveExternalExcitationTerminal,
                                 kAIPositiveInputTerminal,
                                 kAICommonTerminal,
                                 kAIWiringAttribute8649};

}  // namespace

const iAttributeHash& getAIChannelExpertAttributeHash() {
    static const tPermanent<tAttributeHash<kAIChannelKeys, kAIChannelExports>> hash;
    return *hash;
}

const iAttributeHash& getAIDeviceExpertAttributeHash() {
    static const tPermanent<tAttributeHash<kAIDeviceKeys, kAIDeviceExports>> hash;
    return *hash;
}

const iAttributeHash& getAIWiringSubExpertAttributeHash() {
    static const tPermanent<tAttributeHash<kAIWiringKeys, kAIWiringExports>> hash;
    return *hash;
}

}  // namespace nSylX100
