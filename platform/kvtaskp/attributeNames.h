#pragma once

#include <vector>

#include "kvtaskp/attributeId.h"

namespace nKvTaskS100 {
class tCaseInsensitiveWString;
}

// The public numbers of all attributes and of their enumerated values. They stand here and nowhere else.
// An attribute or value whose role this driver does not know is named by its owner and its number. One
// without effect is accepted and changes nothing.
namespace nKvAttributes {

using tIntegerId = nKvExpert200::tAttributeId<i32>;
using tUnsignedId = nKvExpert200::tAttributeId<u32>;
using tCountId = nKvExpert200::tAttributeId<u64>;
using tRealId = nKvExpert200::tAttributeId<f64>;
using tTextId = nKvExpert200::tAttributeId<nKvTaskS100::tCaseInsensitiveWString>;
using tIntegerListId = nKvExpert200::tAttributeId<std::vector<i32>>;
using tRealListId = nKvExpert200::tAttributeId<std::vector<f64>>;
using tTextListId = nKvExpert200::tAttributeId<std::vector<nKvTaskS100::tCaseInsensitiveWString>>;

// Every channel
inline constexpr tIntegerId kChannelType{6271};   // tChannelType
inline constexpr tTextId kPhysicalChannel{6389};  // "Dev1/ai0"
inline constexpr tTextId kChannelAttribute6438{6438};
inline constexpr tUnsignedId kChannelCount{8577};  // stands in reports only

// Analog-input channel: what is measured
inline constexpr tIntegerId kAIMeasurementType{1685};        // tUsageTypeAI; no effect: always volts
inline constexpr tIntegerId kAITerminalConfiguration{4247};  // tTerminalConfiguration
inline constexpr tTextId kAIInputSource{8600};               // "_external_channel", or a source on the board
inline constexpr tIntegerId kAICoupling{100};                // tCoupling
inline constexpr tIntegerId kAIAutoZeroMode{5984};           // tAutoZeroType
inline constexpr tUnsignedId kAIFilterEnable{6146};
inline constexpr tRealId kAIFilterCutoff{6147};     // hertz
inline constexpr tTextId kAICustomScaleName{6112};  // no effect

// Analog-input channel: range and scaling
inline constexpr tRealId kAIMinimum{6110};  // in the channel's units
inline constexpr tRealId kAIMaximum{6109};
inline constexpr tIntegerId kAIVoltageUnits{4244};  // tVoltageUnits
inline constexpr tIntegerId kAINativeUnits{10681};  // tAINativeUnits
inline constexpr tRealId kAIRangeLow{6166};         // the hardware's range
inline constexpr tRealId kAIRangeHigh{6165};
inline constexpr tRealId kAIDeviceLimitLow{8901};
inline constexpr tRealId kAIDeviceLimitHigh{8902};
inline constexpr tIntegerId kAIResolutionType{5988};  // tResolutionType
inline constexpr tRealId kAIResolution{5989};
inline constexpr tIntegerId kAIDataJustification{80};           // tDataJustification
inline constexpr tRealId kAIUserOffset{6430};                   // in codes
inline constexpr tRealListId kAICalibrationCoefficients{6448};  // codes to volts, lowest order first

// Analog-input channel: transfer. One at half a FIFO or at a threshold needs a buffer (kInputBufferSize) of
// twice as many samples, or most are overwritten.
inline constexpr tIntegerId kAITransferMechanism{6177};   // tDataTransferActiveTransferMode
inline constexpr tIntegerId kAITransferCondition{6283};   // tInputDataTransferCondition
inline constexpr tUnsignedId kAITransferThreshold{8972};  // samples
inline constexpr tUnsignedId kAIMemoryOnly{6284};
inline constexpr tUnsignedId kAICrossChannelCheck{8586};  // 0: the channels need not agree

// Analog-input channel: excitation, bridge, resistance
inline constexpr tIntegerId kAIExcitationSource{6132};  // tExcitationSource
inline constexpr tRealId kAIExcitationValue{6133};
inline constexpr tRealId kAIExcitationValueForScaling{6275};
inline constexpr tIntegerId kAIExcitationVoltageOrCurrent{6134};  // tExcitationVoltageOrCurrent
inline constexpr tIntegerId kAIExcitationDCorAC{6139};            // tExcitationDCorAC
inline constexpr tUnsignedId kAIExcitationAttribute6140{6140};
inline constexpr tIntegerId kAIBridgeConfiguration{135};    // tBridgeConfiguration
inline constexpr tIntegerId kAIStrainGageBridgeType{2434};  // tStrainGageBridgeType
inline constexpr tIntegerId kAIShuntCalSelect{8661};        // tShuntCalSelect
inline constexpr tUnsignedId kAIBridgeAttribute148{148};
inline constexpr tRealId kAIBridgeAttribute6124{6124};
inline constexpr tIntegerId kAIResistanceConfiguration{6273};  // tResistanceConfiguration

// Analog-input channel: accessories
inline constexpr tTextId kAICJCChannelName{6432};     // the channel that carries the cold-junction sensor
inline constexpr tTextId kAISensorInitializer{6436};  // class name
inline constexpr tIntegerId kAICJCCapability{7506};   // tCJCCapability
inline constexpr tIntegerId kAIChannelKind{6385};     // tAIChannelKind

// Analog-input channel: wiring, read only
inline constexpr tTextId kAIPositiveInputTerminal{8654};
inline constexpr tTextId kAINegativeInputTerminal{8655};
inline constexpr tTextId kAIConnectorLabel{8853};
inline constexpr tTextId kAIAccessoryName{8650};
inline constexpr tTextId kAIPositiveVoltageExcitationTerminal{8659};
inline constexpr tTextId kAINegativeVoltageExcitationTerminal{8660};
inline constexpr tTextId kAIPositiveCurrentExcitationTerminal{8657};
inline constexpr tTextId kAINegativeCurrentExcitationTerminal{8658};
inline constexpr tTextId kAIPositiveExternalExcitationTerminal{10676};
inline constexpr tTextId kAINegativeExternalExcitationTerminal{10677};
inline constexpr tTextId kAICommonTerminal{8677};
inline constexpr tTextId kAIWiringAttribute8649{8649};

// Analog-input channel: the rest
inline constexpr tTextId kAINameRegistryKey{6431};
inline constexpr tUnsignedId kAIChannelAttribute104{104};
inline constexpr tRealId kAIChannelAttribute6168{6168};
inline constexpr tUnsignedId kAIChannelAttribute6392{6392};
inline constexpr tRealId kAIChannelAttribute8552{8552};
inline constexpr tUnsignedId kAIChannelAttribute8922{8922};
inline constexpr tUnsignedId kAIChannelAttribute9048{9048};
inline constexpr tUnsignedId kAIChannelAttribute10748{10748};

// An accessory's cold-junction sensor
inline constexpr tRealId kSensorAttribute4193{4193};
inline constexpr tRealId kSensorAttribute6345{6345};
inline constexpr tRealId kSensorAttribute6346{6346};
inline constexpr tRealId kSensorAttribute6347{6347};
inline constexpr tRealId kSensorAttribute6383{6383};
inline constexpr tRealId kSensorAttribute6384{6384};

// Scanning accessories
inline constexpr tTextId kAccessoryAdvanceOutputTerminal{6381};
inline constexpr tIntegerId kAccessoryAdvancePulsePolarity{6382};

// Input device, analog or digital
inline constexpr tUnsignedId kInputBufferSize{6252};         // samples per channel; 0: no buffer
inline constexpr tUnsignedId kInputOnboardBufferSize{8970};  // samples per channel; no effect
inline constexpr tIntegerId kOverwriteMode{4625};            // tOverwriteMode
inline constexpr tIntegerId kReadWaitMode{8754};             // tWaitMode
inline constexpr tRealId kReadSleepTime{8880};               // seconds
inline constexpr tUnsignedId kAIDeviceAttribute8903{8903};
inline constexpr tUnsignedId kAIChecksLateness{8985};  // not 0: a single point that is read late is reported
inline constexpr tUnsignedId kAIDeviceAttribute10726{10726};
inline constexpr tTextListId kAIDeviceAttribute10727{10727};
inline constexpr tUnsignedId kAIDeviceAttribute10902{10902};
inline constexpr tTextListId kAIDeviceAttribute10903{10903};
inline constexpr tUnsignedId kAIDeviceAttribute10904{10904};
inline constexpr tTextListId kAIDeviceAttribute10905{10905};

// Analog-output channel
inline constexpr tIntegerId kAOOutputType{4360};             // tUsageTypeAO
inline constexpr tIntegerId kAOTerminalConfiguration{6286};  // tTerminalConfiguration
inline constexpr tRealId kAOMinimum{4487};                   // in the channel's units
inline constexpr tRealId kAOMaximum{4486};
inline constexpr tIntegerId kAOVoltageUnits{4484};  // tVoltageUnits
inline constexpr tIntegerId kAOCurrentUnits{4361};  // tCurrentUnits
inline constexpr tTextId kAOCustomScaleName{4488};  // no effect
inline constexpr tRealId kAORangeLow{6189};         // volts
inline constexpr tRealId kAORangeHigh{6190};
inline constexpr tIntegerId kAOReferenceSource{306};        // tSourceSelection
inline constexpr tTextId kAOExternalReferenceSource{8786};  // a terminal
inline constexpr tRealId kAOReferenceValue{6194};           // volts
inline constexpr tIntegerId kAOOffsetSource{8787};          // tSourceSelection
inline constexpr tTextId kAOExternalOffsetSource{8788};     // a terminal
inline constexpr tRealId kAOOffsetValue{8789};              // volts
inline constexpr tIntegerId kAOResolutionUnits{6187};       // tResolutionType
inline constexpr tRealId kAOResolution{6188};
inline constexpr tRealListId kAOOutputCoefficients{6449};  // volts to codes, lowest order first
inline constexpr tIntegerId kAOTransferMechanism{308};     // tDataTransferActiveTransferMode
inline constexpr tIntegerId kAOTransferCondition{6204};    // tOutputDataTransferCondition
inline constexpr tUnsignedId kAOOnlyOnboardMemory{6202};
inline constexpr tUnsignedId kAOGroundReference{304};  // not 0: all outputs of the board are at 0 V
inline constexpr tUnsignedId kAOChannelAttribute307{307};
inline constexpr tUnsignedId kAOAllowGroundReference{6192};
inline constexpr tUnsignedId kAOChannelAttribute6287{6287};

// Output device, analog or digital
inline constexpr tUnsignedId kOutputBufferSize{6253};          // samples per channel; 0: no buffer
inline constexpr tUnsignedId kOutputOnboardBufferSize{8971};   // samples per channel
inline constexpr tIntegerId kRegenerationMode{5203};           // tRegenerationMode
inline constexpr tIntegerId kWriteWaitMode{8881};              // tWaitMode
inline constexpr tRealId kWriteSleepTime{8882};                // seconds
inline constexpr tUnsignedId kAOFirstDACQuery{10730};          // the answers of all DACs, joined by OR
inline constexpr tTextListId kAOFirstDACQueryChannels{10731};  // those whose answer is not 0
inline constexpr tUnsignedId kAOSecondDACQuery{10732};
inline constexpr tTextListId kAOSecondDACQueryChannels{10733};

// Digital channel
inline constexpr tUnsignedId kDITristate{6288};
inline constexpr tIntegerId kDITransferMechanism{8803};  // tDataTransferActiveTransferMode
inline constexpr tIntegerId kDITransferCondition{8804};  // tInputDataTransferCondition
inline constexpr tUnsignedId kDOTristate{6289};
inline constexpr tIntegerId kDOTransferMechanism{8806};  // tDataTransferActiveTransferMode
inline constexpr tIntegerId kDOTransferCondition{8807};  // tOutputDataTransferCondition
inline constexpr tUnsignedId kDOOnlyOnboardMemory{8805};

// Frequency-output channel
inline constexpr tIntegerId kCOUsageType{6325};  // tUsageTypeCO
inline constexpr tTextId kCOOutputTerminal{6369};
inline constexpr tIntegerId kCOLevel{4464};           // tLevel
inline constexpr tIntegerId kCOFrequencyUnits{6357};  // tFrequencyUnits
inline constexpr tRealId kCOFrequency{4472};          // hertz
inline constexpr tRealId kCOChannelAttribute4470{4470};
inline constexpr tRealId kCOChannelAttribute665{665};

// Timing: samples
inline constexpr tIntegerId kSampleTimingType{4935};  // tSampleTimingType
inline constexpr tIntegerId kSampleMode{4864};        // tAcquisitionType
inline constexpr tCountId kSamplesPerChannel{4880};
inline constexpr tRealId kMaximumSampleRate{8904};         // hertz; what the board can do, no effect when set
inline constexpr tUnsignedId kInputTransferGranule{8980};  // samples per channel
inline constexpr tUnsignedId kOutputTransferGranule{8981};
inline constexpr tUnsignedId kAOSampleClockIsTimebase{8608};  // with on-demand timing

// Timing: clocks
inline constexpr tRealId kSampleClockRate{4932};  // hertz
inline constexpr tUnsignedId kSampleClockDivisor{6379};
inline constexpr tTextId kSampleClockSource{6226};
inline constexpr tIntegerId kSampleClockActiveEdge{4865};  // tEdge
inline constexpr tTextListId kSampleClockDestinations{5731};
inline constexpr tIntegerId kSampleSignalExportAction{6251};     // tExportAction
inline constexpr tRealId kSampleClockTimebaseRate{4867};         // hertz
inline constexpr tUnsignedId kSampleClockTimebaseDivisor{4869};  // of the master timebase
inline constexpr tTextId kSampleClockTimebaseSource{4872};
inline constexpr tIntegerId kSampleClockTimebaseEdge{6380};  // tEdge
inline constexpr tRealId kMasterTimebaseRate{5269};          // hertz
inline constexpr tTextId kMasterTimebaseSource{4931};
inline constexpr tTextListId kMasterTimebaseDestinations{5719};
inline constexpr tRealId kReferenceClockRate{4885};  // hertz
inline constexpr tTextId kReferenceClockSource{4886};
inline constexpr tTextListId kReferenceClockDestinations{8814};

// Timing: hardware-timed single point
inline constexpr tUnsignedId kUncheckedSampleClocks{8941};   // reads or waits that may be late; at least 10
inline constexpr tUnsignedId kLatenessIsWarning{8942};       // not 0: being late is a warning
inline constexpr tIntegerId kNextSampleClockWaitMode{8943};  // tWaitMode
inline constexpr tUnsignedId kTimedLoopAction{8784};         // a scheduler action's id; 0xFFFFFFFF: none
inline constexpr tIntegerId kTimedLoopSignal{8783};          // tSignal

// Timing: the rest
inline constexpr tRealId kAIAuxiliaryTime{9556};  // seconds; carried in the settings block, used by no board
inline constexpr tIntegerId kAITimingAttribute10592{10592};
inline constexpr tIntegerId kAIRecordStartOption1{10910};  // tAITimingOption
inline constexpr tIntegerId kAIRecordStartOption2{10911};  // tAITimingOption
inline constexpr tUnsignedId kTimingAttribute12540{12540};

// Start trigger
inline constexpr tIntegerId kStartTriggerType{5011};  // tTriggerType
inline constexpr tTextListId kStartTriggerDestinations{1412};
inline constexpr tTextId kStartTriggerDigitalSource{5127};
inline constexpr tIntegerId kStartTriggerDigitalEdge{5124};  // tEdge
inline constexpr tTextId kStartTriggerAnalogSource{5016};    // a channel or a terminal
inline constexpr tIntegerId kStartTriggerSlope{5015};        // tSlope
inline constexpr tRealId kStartTriggerLevel{5014};
inline constexpr tRealId kStartTriggerHysteresis{5013};
inline constexpr tIntegerId kStartTriggerCoupling{8755};  // tCoupling
inline constexpr tTextId kStartTriggerWindowSource{5120};
inline constexpr tIntegerId kStartTriggerWindowCondition{5121};  // tWindowTriggerCondition1
inline constexpr tRealId kStartTriggerWindowTop{5123};
inline constexpr tRealId kStartTriggerWindowBottom{5122};
inline constexpr tIntegerId kStartTriggerWindowCoupling{8756};  // tCoupling
inline constexpr tRealId kStartTriggerDelay{6230};              // in kStartTriggerDelayUnits
inline constexpr tIntegerId kStartTriggerDelayUnits{6344};      // tDigitalWidthUnits; default: ticks

// Reference trigger
inline constexpr tIntegerId kReferenceTriggerType{5145};  // tTriggerType
inline constexpr tTextListId kReferenceTriggerDestinations{1424};
inline constexpr tTextId kReferenceTriggerDigitalSource{5172};
inline constexpr tIntegerId kReferenceTriggerDigitalEdge{5168};  // tEdge
inline constexpr tTextId kReferenceTriggerAnalogSource{5156};    // a channel or a terminal
inline constexpr tIntegerId kReferenceTriggerSlope{5155};        // tSlope
inline constexpr tRealId kReferenceTriggerLevel{5154};
inline constexpr tRealId kReferenceTriggerHysteresis{5153};
inline constexpr tIntegerId kReferenceTriggerCoupling{8757};  // tCoupling
inline constexpr tTextId kReferenceTriggerWindowSource{5158};
inline constexpr tIntegerId kReferenceTriggerWindowCondition{5159};  // tWindowTriggerCondition1
inline constexpr tRealId kReferenceTriggerWindowTop{5161};
inline constexpr tRealId kReferenceTriggerWindowBottom{5160};
inline constexpr tIntegerId kReferenceTriggerWindowCoupling{6231};  // tCoupling
inline constexpr tUnsignedId kPreTriggerSamples{5189};

// Pause trigger
inline constexpr tIntegerId kPauseTriggerType{4966};  // tTriggerType
inline constexpr tTextListId kPauseTriggerDestinations{5653};
inline constexpr tTextId kPauseTriggerDigitalSource{4985};
inline constexpr tIntegerId kPauseTriggerDigitalLevel{4992};  // tLevel
inline constexpr tTextId kPauseTriggerAnalogSource{4976};     // a channel or a terminal
inline constexpr tIntegerId kPauseTriggerActiveLevel{4977};   // tActiveLevel
inline constexpr tRealId kPauseTriggerLevel{4969};
inline constexpr tRealId kPauseTriggerHysteresis{4968};
inline constexpr tIntegerId kPauseTriggerCoupling{8758};  // tCoupling
inline constexpr tTextId kPauseTriggerWindowSource{4979};
inline constexpr tIntegerId kPauseTriggerWindowCondition{4980};  // tWindowTriggerCondition2
inline constexpr tRealId kPauseTriggerWindowTop{4982};
inline constexpr tRealId kPauseTriggerWindowBottom{4981};
inline constexpr tIntegerId kPauseTriggerWindowCoupling{8759};  // tCoupling

// Calibration context
inline constexpr tUnsignedId kCalibrationDeviceKind{8962};    // tCalibrationDeviceKind
inline constexpr tUnsignedId kCalibrationContextKind{10757};  // tCalibrationContextKind
inline constexpr tRealId kCalibrationReferenceValue{8960};    // volts

// What a device can do: the board
inline constexpr tUnsignedId kDeviceHasAnalogTrigger{10628};
inline constexpr tUnsignedId kDeviceHasRouting{10629};
inline constexpr tUnsignedId kDeviceHasMasterTimebase{10739};
inline constexpr tRealId kDeviceMasterTimebaseRate{10740};
inline constexpr tUnsignedId kDeviceHasSecondClock{10741};
inline constexpr tRealId kDeviceSecondClockFrequency{10742};
inline constexpr tUnsignedId kDeviceDMAChannelCount{9020};
inline constexpr tUnsignedId kDeviceAttribute10743{10743};

// What a device can do: analog input
inline constexpr tRealId kDeviceAIMemorySize{9017};     // bytes
inline constexpr tIntegerId kDeviceAIResolution{9025};  // bits
inline constexpr tRealId kDeviceAIFastestRate{9021};
inline constexpr tRealId kDeviceAIFastestSingleChannelRate{10636};
inline constexpr tRealId kDeviceAIFastestMultiChannelRate{10637};
inline constexpr tRealId kDeviceAISlowestRate{10638};
inline constexpr tUnsignedId kDeviceAIHasSeveralChannels{10639};
inline constexpr tRealListId kDeviceAIRangeMaxima{9022};  // of a channel
inline constexpr tRealListId kDeviceAIRangeMinima{9023};
inline constexpr tIntegerListId kDeviceAITerminalConfigurations{9026};  // of a channel
inline constexpr tIntegerListId kDeviceAICouplings{10644};
inline constexpr tIntegerListId kDeviceAITransferMechanisms{9043};
inline constexpr tIntegerListId kDeviceAISampleModes{12252};
inline constexpr tIntegerListId kDeviceAITriggers{10630};    // tTriggerUsage
inline constexpr tRealListId kDeviceAIVoltageRanges{10640};  // pairs of minimum and maximum
inline constexpr tRealListId kDeviceAICurrentRanges{10641};
inline constexpr tRealListId kDeviceAIResistanceRanges{10773};
inline constexpr tRealListId kDeviceAIBridgeRanges{10774};
inline constexpr tRealListId kDeviceAIFilterCutoffs{10645};
inline constexpr tRealListId kDeviceAIExcitationVoltages{10697};
inline constexpr tRealListId kDeviceAIExcitationCurrents{10699};
inline constexpr tRealListId kDeviceAIAttribute9016{9016};
inline constexpr tUnsignedId kDeviceAIAttribute9018{9018};
inline constexpr tTextListId kDeviceAIAttribute9019{9019};
inline constexpr tRealId kDeviceAIAttribute9038{9038};
inline constexpr tUnsignedId kDeviceAIMaximumScanEntries{9047};

// What a device can do: analog output
inline constexpr tIntegerId kDeviceAOResolution{9030};  // bits
inline constexpr tIntegerListId kDeviceAOSampleTimingTypes{9028};
inline constexpr tUnsignedId kDeviceAOHasSampleClock{10646};
inline constexpr tRealId kDeviceAOFastestRate{9029};
inline constexpr tRealId kDeviceAOFastestOrOverrideRate{10647};
inline constexpr tRealId kDeviceAOSlowestRate{10648};
inline constexpr tRealListId kDeviceAORangeMagnitudes{9032};
inline constexpr tRealId kDeviceAOUpperLimit{9045};
inline constexpr tRealId kDeviceAOLowerLimit{9046};
inline constexpr tRealListId kDeviceAOVoltageRanges{10651};  // pairs of minimum and maximum
inline constexpr tRealListId kDeviceAOCurrentRanges{10652};
inline constexpr tIntegerListId kDeviceAOTerminalConfigurations{10659};  // of a channel
inline constexpr tIntegerListId kDeviceAOTransferMechanisms{9044};
inline constexpr tIntegerListId kDeviceAOSampleModes{12253};
inline constexpr tRealId kDeviceAOMemorySize{9027};  // samples
inline constexpr tRealListId kDeviceAOOffsets{9031};
inline constexpr tRealId kDeviceAOAttribute9039{9039};
inline constexpr tIntegerListId kDeviceAOTriggers{10631};  // tTriggerUsage

// What a device can do: digital lines
inline constexpr tRealId kDeviceDIFastestRate{10649};
inline constexpr tRealId kDeviceDOFastestRate{10650};
inline constexpr tUnsignedId kDeviceDILinesInPort{10660};
inline constexpr tUnsignedId kDeviceDOLinesInPort{10663};
inline constexpr tUnsignedId kDeviceDIIsCorrelated{10661};  // of a port or line
inline constexpr tUnsignedId kDeviceDOIsCorrelated{10664};
inline constexpr tIntegerListId kDeviceDISampleModes{12256};
inline constexpr tIntegerListId kDeviceDOSampleModes{12257};
inline constexpr tUnsignedId kDeviceDIAttribute10662{10662};
inline constexpr tUnsignedId kDeviceDigitalAttribute9033{9033};
inline constexpr tUnsignedId kDeviceDigitalAttribute9034{9034};
inline constexpr tRealId kDeviceDigitalAttribute9040{9040};
inline constexpr tRealId kDeviceDigitalAttribute9041{9041};
inline constexpr tUnsignedId kDeviceDigitalAttribute9050{9050};
inline constexpr tUnsignedId kDeviceDigitalAttribute12362{12362};
inline constexpr tUnsignedId kDeviceDigitalAttribute12363{12363};

// What a device can do: counters
inline constexpr tRealListId kDeviceCounterTimebases{9035};
inline constexpr tUnsignedId kDeviceCounterWidth{9036};  // bits
inline constexpr tRealId kDeviceCounterAttribute9042{9042};
inline constexpr tIntegerId kDeviceCounterAttribute9506{9506};  // tCounterValue9506
inline constexpr tIntegerListId kDeviceCITriggers{10634};       // tTriggerUsage
inline constexpr tIntegerListId kDeviceCOTriggers{10635};       // tTriggerUsage
inline constexpr tUnsignedId kDeviceCounterAttribute10654{10654};
inline constexpr tUnsignedId kDeviceCIWidth{10655};
inline constexpr tRealId kDeviceCIFastestTimebase{10656};
inline constexpr tUnsignedId kDeviceCOWidth{10657};
inline constexpr tRealId kDeviceCOFastestTimebase{10658};
inline constexpr tUnsignedId kDeviceCounterAttribute12123{12123};
inline constexpr tUnsignedId kDeviceCounterAttribute12138{12138};
inline constexpr tIntegerListId kDeviceCISampleModes{12254};  // tAcquisitionType
inline constexpr tIntegerListId kDeviceCOSampleModes{12255};  // tAcquisitionType

// Values: channels
enum tChannelType : i32 {
    kAnalogInput = 10100,
    kAnalogOutput = 10102,
    kCounterInput = 10131,
    kCounterOutput = 10132,
    kDigitalInput = 10151,
    kDigitalOutput = 10153,
};
enum tDigChannelType : i32 {
    kDigChannelInput = 0,
    kDigChannelOutput = 1,
};
enum tUsageTypeAI : i32 {
    kMeasureVoltage = 10322,
    kMeasureCurrent = 10134,
    kMeasureResistance = 10278,
    kAIUsage10300 = 10300,
    kAIUsage10301 = 10301,
    kAIUsage10302 = 10302,
    kAIUsage10303 = 10303,
    kMeasureColdJunction = 10311,
    kMeasureBridge = 10323,
    kAIUsage10350 = 10350,
    kAIUsage10351 = 10351,
    kAIUsage10354 = 10354,
    kAIUsage10356 = 10356,
    kAIUsage14835 = 14835,
};
enum tUsageTypeAO : i32 {
    kGenerateVoltage = 10322,
    kGenerateCurrent = 10134,
    kAOUsage14750 = 14750,
};
enum tUsageTypeCI : i32 {
    kCIUsage10125 = 10125,
    kCIUsage10179 = 10179,
    kCIUsage10256 = 10256,
    kCIUsage10267 = 10267,
    kCIUsage10289 = 10289,
    kCIUsage10359 = 10359,
    kCIUsage10360 = 10360,
    kCIUsage10361 = 10361,
};
enum tUsageTypeCO : i32 {
    kGenerateFrequency = 10119,
    kCOUsage10062 = 10062,
    kCOUsage10063 = 10063,
    kCOUsage10064 = 10064,
    kCOUsage10268 = 10268,
    kCOUsage10269 = 10269,
};
enum tUsageTypeDigital : i32 {
    kDigitalInputUsage = 10420,
    kDigitalOutputUsage = 10421,
};
enum tTerminalConfiguration : i32 {
    kDifferentialTerminal = 10106,
    kPseudodifferentialTerminal = 12529,
    kGroundReferencedTerminal = 10083,
    kTerminalConfiguration10078 = 10078,
};
enum tCoupling : i32 {
    kCouplingAC = 10045,
    kCouplingDC = 10050,
    kCouplingGround = 10066,
};
enum tVoltageUnits : i32 { kInVolts = 10348 };
enum tCurrentUnits : i32 { kInAmperes = 10342 };
enum tFrequencyUnits : i32 { kInHertz = 10373 };
enum tAINativeUnits : i32 { kNativeVolts = 10348 };
enum tResolutionType : i32 { kBits = 10109 };
enum tDataJustification : i32 {
    kRightJustified = 10279,
    kLeftJustified = 10209,
};
enum tAutoZeroType : i32 {
    kNoAutoZero = 10230,
    kAutoZero10244 = 10244,
    kAutoZeroEveryScan = 10164,
};
enum tSourceSelection : i32 {
    kSourceSelectionInternal = 10200,
    kSourceSelectionExternal = 10167,
};
enum tExcitationSource : i32 {
    kInternalExcitation = 10200,
    kExternalExcitation = 10167,
    kNoExcitation = 10230,
};
enum tExcitationVoltageOrCurrent : i32 {
    kVoltageExcitation = 10322,
    kCurrentExcitation = 10134,
};
enum tExcitationDCorAC : i32 { kExcitationDC = 10050 };
enum tBridgeConfiguration : i32 {
    kBridgeConfiguration10182 = 10182,
    kBridgeConfiguration10187 = 10187,
    kQuarterBridge = 10270,
    kBridgeConfiguration10228 = 10228,
};
enum tStrainGageBridgeType : i32 { kStrainGageBridge10183 = 10183 };
enum tShuntCalSelect : i32 { kShuntCal12513 = 12513 };
enum tResistanceConfiguration : i32 {
    kResistanceConfiguration2 = 2,
    kResistanceConfiguration3 = 3,
};
enum tCJCCapability : i32 {
    kHasNoCJC = 11456,
    kHasCJC = 11458,
};
enum tAIChannelKind : i32 {
    kOrdinaryChannel = 10442,
    kCJCChannel10444 = 10444,
    kCJCChannel10445 = 10445,
};

// Values: transfer
enum tDataTransferActiveTransferMode : i32 {
    kDMA = 10054,
    kInterrupts = 10204,
    kProgrammedIO = 10264,            // no buffer
    kTransferMechanism12590 = 12590,  // treated as DMA
};
enum tInputDataTransferCondition : i32 {
    kFIFONotEmpty = 10241,
    kFIFOHalfFull = 10237,
    kInputCondition10238 = 10238,  // as kFIFOHalfFull, but interrupts select another threshold
    kFIFOFull = 10236,
    kAfterAcquisition = 12546,  // from the onboard memory
    kCustomThreshold = 12577,
};
enum tOutputDataTransferCondition : i32 {
    kRequestOneSample = 10235,
    kRequestHalfFIFO = 10239,
    kRequestWholeFIFO = 10242,
    kOutputCondition10240 = 10240,
};
enum tOverwriteMode : i32 {
    kOverwrite = 10252,
    kDoNotOverwrite = 10159,
};
enum tRegenerationMode : i32 {
    kRegenerate = 10097,
    kDoNotRegenerate = 10158,
    kRegenerationMode10381 = 10381,
};
enum tWaitMode : i32 {
    kWaitBlocking = 12523,
    kWaitPoll = 12524,
    kWaitYield = 12525,
    kWaitSleep = 12547,
};
enum tReadPosition : i32 {
    kReadWithoutReferenceTrigger = 10425,
    kReadWithReferenceTrigger = 12578,
    kReadFromOnboardMemory = 12579,
};

// Values: timing
enum tAcquisitionType : i32 {
    kFinite = 10178,
    kContinuous = 10123,
    kHardwareTimedSinglePoint = 12522,
};
enum tSampleTimingType : i32 {
    kSampleClock = 10388,
    kOnDemand = 10390,
    kFrequencyOutputTiming = 10451,
};
enum tExportAction : i32 {
    kExportScanInProgress = 10210,
    kExportSampleStart = 10265,
};
enum tSignal : i32 {
    kSignalSampleStart = 12487,
    kSignalSampleEnd = 12530,
};
enum tAITimingOption : i32 {
    kAITimingOptionOn = 14831,
    kAITimingOptionOff = 14832,
};

// Values: triggers
enum tTriggerType : i32 {
    kNoTrigger = 10230,
    kDigitalEdge = 10150,
    kDigitalLevel = 10152,
    kAnalogEdge = 10099,
    kAnalogLevel = 10101,
    kAnalogWindow = 10103,
};
enum tEdge : i32 {
    kRising = 10280,
    kFalling = 10171,
};
using tSlope = tEdge;
enum tLevel : i32 {
    kHigh = 10192,
    kLow = 10214,
};
enum tActiveLevel : i32 {
    kAboveLevel = 10093,
    kBelowLevel = 10107,
};
enum tWindowTriggerCondition1 : i32 {
    kWindowEdge = 10163,
    kWindowEdgeInverted = 10208,
};
enum tWindowTriggerCondition2 : i32 {
    kWindowLevel = 10199,
    kWindowLevelInverted = 10251,
};
enum tDigitalWidthUnits : i32 {
    kInSampleClockPeriods = 10286,
    kInTicks = 10304,
    kInSeconds = 10364,
};

// Values: devices and their calibration
enum tTriggerUsage : i32 {
    kUsageStartTrigger = 12491,
    kUsageReferenceTrigger = 12490,
    kUsagePauseTrigger = 12489,
};
enum tCounterValue9506 : i32 { kCounterValue13590 = 13590 };
enum tCalibrationDeviceKind : i32 { kCalibrationDeviceKind15856 = 15856 };
enum tCalibrationContextKind : i32 { kCalibrationContextKind14830 = 14830 };

}  // namespace nKvAttributes
