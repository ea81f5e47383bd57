/*
 * Holds the default values as tables, grouped by the part of a device they describe: timing,
 * analog input, analog output, correlated digital lines and frequency output. A row gives an
 * attribute id, its default and, where there is a limit, the allowed values; the constants at the
 * top are limits that several tables share. Some ids occur in more than one table with different
 * values, so the choice of tables matters. As everything is inline constexpr, all files that
 * include this share one set of objects that lives as long as the program.
 */
#pragma once

#include "kvvarox/defaults/tAttributeDefault.h"

// All lists of defaults, each with the values of the first model that has it. modelDefaults.cpp tells how the
// other models differ.
namespace nSylX100::nDefaults {

using namespace nAllowed;

// For f64, min() is the smallest positive normal number, about 2.2e-308, and not the most negative
// one, which is lowest(). As a lower bound it keeps zero and negative rates out.
inline constexpr f64 kSmallest = std::numeric_limits<f64>::min();  // above zero
// The upper bound times 1000 is 4294967295, the largest u32, so a time multiplied by 1000 still
// fits into 32 bits.
inline constexpr auto kSleepTimes = between(0.0, 4294967.295);
// Leaves out kWaitBlocking. kAIDevice does allow that mode for reading and therefore spells out
// its own set.
inline constexpr auto kBufferWaitModes = oneOf<kWaitPoll, kWaitYield, kWaitSleep>;
// Shared by analog and digital transfers in both directions; in each of those rows the default is
// kProgrammedIO.
inline constexpr auto kMechanisms = oneOf<kDMA, kInterrupts, kProgrammedIO>;
// Serves clock edges, digital trigger edges and the slopes of analog triggers alike, so a value
// added here would be allowed for all of them.
inline constexpr auto kEdges = oneOf<kRising, kFalling>;
// For triggers only. The coupling of an input channel, kAICoupling, has a narrower set with
// kCouplingDC alone.
inline constexpr auto kCouplings = oneOf<kCouplingAC, kCouplingDC>;
// For the start and reference triggers, which mark a moment. The pause trigger lasts for a time
// and has a set of its own, with levels in place of edges.
inline constexpr auto kEdgeTriggers = oneOf<kAnalogEdge, kAnalogWindow, kDigitalEdge, kNoTrigger>;
// Analog trigger sources take a channel name, hence the separate type; digital sources use the
// same kind of terminal text as a plain string.
inline constexpr tChannelNameDefault kPFI0{nTerminal::kPFI[0].data()};

// ---- Timing of analog input and output ----

inline constexpr tAttributeDefault kMasterTimebase[]{
    {kMasterTimebaseSource, nTerminal::k20MHzTimebase.data()},
    {kMasterTimebaseRate, 20e6, between(0.0, 20e6)},
    {kSampleClockTimebaseDivisor, 1, oneOf<1u, 200u>},
    {kMasterTimebaseDestinations, u""},
};
// The rate is one of two values and nothing between them. It has a default even though the default
// source is kNone, so choosing a source alone gives a complete setting of 10 MHz.
inline constexpr tAttributeDefault kReferenceClock[]{
    {kReferenceClockSource, nTerminal::kNone.data()},
    {kReferenceClockRate, 10e6, oneOf<10e6, 20e6>},
    {kReferenceClockDestinations, u""},
};
// Three defaults belong together: a timebase of 20e6 divided by 20000 gives the sample clock rate
// of 1000.0. The bounds fit as well, as the smallest divisor, 2, gives 10e6, the highest rate
// allowed. The largest divisor is 2 to the power of 24, which brings 20e6 down to about 1.19.
// Whoever changes one of these numbers has to work out the others again.
inline constexpr tAttributeDefault kClocks[]{
    {kSampleClockDivisor, 20000, between(2u, 16777216u)},
    {kSampleClockTimebaseRate, 20e6, between(kSmallest, 20e6)},
    {kSampleClockTimebaseSource, nTerminal::kMasterTimebase.data()},
    {kSampleClockTimebaseEdge, kRising, kEdges},
    {kSampleClockActiveEdge, kRising, kEdges},
    {kUncheckedSampleClocks, 100},
    {kLatenessIsWarning, 0},
    {kNextSampleClockWaitMode, kWaitBlocking, oneOf<kWaitBlocking, kWaitPoll>},
    {kSampleClockRate, 1000.0, between(kSmallest, 10e6)},
};
// The default sits at the top of its range and equals the upper bound of kSampleClockRate in
// kClocks.
inline constexpr tAttributeDefault kAIMaximumRate[]{
    {kMaximumSampleRate, 10e6, between(kSmallest, 10e6)},
};
// There is no trigger by default, yet the other rows are filled in, so that setting the type alone
// is enough: kDigitalEdge then means a rising edge on the first PFI terminal. The delay is a
// floating-point number because its unit may be seconds; by default it is 2 ticks. Both window
// edges start at 0.0, so a window has no height until the user sets them.
inline constexpr tAttributeDefault kStartTrigger[]{
    {kStartTriggerType, kNoTrigger, kEdgeTriggers},
    {kStartTriggerDelay, 2.0, kAnyNumber},
    {kStartTriggerDelayUnits, kInTicks, oneOf<kInSampleClockPeriods, kInSeconds, kInTicks>},
    {kStartTriggerDigitalSource, nTerminal::kPFI[0].data()},
    {kStartTriggerDigitalEdge, kRising, kEdges},
    {kStartTriggerDestinations, u""},
    {kStartTriggerAnalogSource, kPFI0},
    {kStartTriggerSlope, kRising, kEdges},
    {kStartTriggerLevel, 0.0, kAnyNumber},
    {kStartTriggerHysteresis, 0.0, kAnyNumber},
    {kStartTriggerCoupling, kCouplingDC, kCouplings},
    {kStartTriggerWindowSource, kPFI0},
    {kStartTriggerWindowCondition, kWindowEdge, oneOf<kWindowEdge, kWindowEdgeInverted>},
    {kStartTriggerWindowTop, 0.0, kAnyNumber},
    {kStartTriggerWindowBottom, 0.0, kAnyNumber},
    {kStartTriggerWindowCoupling, kCouplingDC, kCouplings},
};
// Follows kStartTrigger but takes the second PFI terminal as its digital source, so that the two
// triggers do not share one by default; the analog sources are the same. There are no delay rows.
// At least 2 samples before the trigger are required, which is also the default, and at most 2 to
// the power of 24.
inline constexpr tAttributeDefault kReferenceTrigger[]{
    {kReferenceTriggerType, kNoTrigger, kEdgeTriggers},
    {kPreTriggerSamples, 2, between(2u, 16777216u)},
    {kReferenceTriggerDigitalSource, nTerminal::kPFI[1].data()},
    {kReferenceTriggerDigitalEdge, kRising, kEdges},
    {kReferenceTriggerDestinations, u""},
    {kReferenceTriggerAnalogSource, kPFI0},
    {kReferenceTriggerSlope, kRising, kEdges},
    {kReferenceTriggerLevel, 0.0, kAnyNumber},
    {kReferenceTriggerHysteresis, 0.0, kAnyNumber},
    {kReferenceTriggerCoupling, kCouplingDC, kCouplings},
    {kReferenceTriggerWindowSource, kPFI0},
    {kReferenceTriggerWindowCondition, kWindowEdge, oneOf<kWindowEdge, kWindowEdgeInverted>},
    {kReferenceTriggerWindowTop, 0.0, kAnyNumber},
    {kReferenceTriggerWindowBottom, 0.0, kAnyNumber},
    {kReferenceTriggerWindowCoupling, kCouplingDC, kCouplings},
};
// Its rows for level and window conditions replace the edges of the other triggers, and there is
// no row for destinations. The default digital source is the same second PFI terminal as in
// kReferenceTrigger, so using both triggers digitally calls for setting at least one source.
inline constexpr tAttributeDefault kPauseTrigger[]{
    {kPauseTriggerType, kNoTrigger, oneOf<kAnalogLevel, kAnalogWindow, kDigitalLevel, kNoTrigger>},
    {kPauseTriggerDigitalSource, nTerminal::kPFI[1].data()},
    {kPauseTriggerDigitalLevel, kHigh, oneOf<kHigh, kLow>},
    {kPauseTriggerAnalogSource, kPFI0},
    {kPauseTriggerActiveLevel, kAboveLevel, oneOf<kAboveLevel, kBelowLevel>},
    {kPauseTriggerLevel, 0.0, kAnyNumber},
    {kPauseTriggerHysteresis, 0.0, kAnyNumber},
    {kPauseTriggerCoupling, kCouplingDC, kCouplings},
    {kPauseTriggerWindowSource, kPFI0},
    {kPauseTriggerWindowCondition, kWindowLevel, oneOf<kWindowLevel, kWindowLevelInverted>},
    {kPauseTriggerWindowTop, 0.0, kAnyNumber},
    {kPauseTriggerWindowBottom, 0.0, kAnyNumber},
    {kPauseTriggerWindowCoupling, kCouplingDC, kCouplings},
};
// Both options are on by default and can only be switched between on and off.
inline constexpr tAttributeDefault kAIOptions[]{
    {kAIRecordStartOption2, kAITimingOptionOn, oneOf<kAITimingOptionOn, kAITimingOptionOff>},
    {kAIRecordStartOption1, kAITimingOptionOn, oneOf<kAITimingOptionOn, kAITimingOptionOff>},
};
// The default timing is on demand. The clock source, mode and count are filled in all the same, so
// that a change to kSampleClock finds them ready. The count has no allowed values here, so this
// table sets no upper limit for it.
inline constexpr tAttributeDefault kSamples[]{
    {kSampleMode, kContinuous, oneOf<kFinite, kContinuous, kHardwareTimedSinglePoint>},
    {kSamplesPerChannel, 1000},
    {kSampleTimingType, kOnDemand, oneOf<kSampleClock, kOnDemand>},
    {kSampleClockSource, nTerminal::kAISampleClockTimebase.data()},
};
// A set with a single value, as for kSampleSignalExportAction, makes the attribute readable but in
// effect fixed. The default of kTimedLoopAction has all 32 bits set and is written as an unsigned
// literal because it does not fit an i32.
inline constexpr tAttributeDefault kAITimingEnd[]{
    {kSampleSignalExportAction, kExportSampleStart, oneOf<kExportSampleStart>},
    {kSampleClockDestinations, u""},
    {kAITimingAttribute10592, 3},
    {kTimedLoopAction, 0xFFFFFFFF},
    {kTimedLoopSignal, kSignalSampleEnd, oneOf<kSignalSampleEnd, kSignalSampleStart>},
    {kAIAuxiliaryTime, 0.0, between(0.0, 1e6)},
    {kInputTransferGranule, 0},
};
// None of these rows limits its attribute. kSampleClockDestinations is in kAITimingEnd too, as
// each direction has its own end of the timing list.
inline constexpr tAttributeDefault kAOTimingEnd[]{
    {kSampleClockDestinations, u""},
    {kAOSampleClockIsTimebase, 0},
    {kOutputTransferGranule, 0},
    {kTimingAttribute12540, 0},
};

// ---- Analog input ----

inline constexpr f64 kWideRangeLows[]{-50, -20, -10, -5, -2, -1, -0.5, -0.2};
// The mirror image of kWideRangeLows: both lists rise, so -50 at the front of one belongs to 50 at
// the back of the other. A range added to one list needs its partner in the other.
inline constexpr f64 kWideRangeHighs[]{0.2, 0.5, 1, 2, 5, 10, 20, 50};
// Four of these nine texts name ao0 or ao1, so the list suits a board with two analog outputs. The
// first is the default of kAIInputSource and has to be spelled the same in both places.
inline constexpr const char16_t* kSourcesWithOutputs[]{
    u"_external_channel", u"_aognd_vs_aognd",  u"_aognd_vs_aignd", u"_ao0_vs_aognd", u"_ao1_vs_aognd",
    u"_calref_vs_calref", u"_calref_vs_aignd", u"_ao0_vs_calref",  u"_ao1_vs_calref"};

// The onboard buffer starts at its full size of 8192 and may only be made smaller. Reading polls
// by default, whereas kAODevice and kCDIODevice sleep.
inline constexpr tAttributeDefault kAIDevice[]{
    {kInputBufferSize, 0},
    {kAIDeviceAttribute10726, 0},
    {kAIDeviceAttribute10727, u""},
    {kAIDeviceAttribute10902, 0},
    {kAIDeviceAttribute10903, u""},
    {kAIDeviceAttribute10904, 0},
    {kAIDeviceAttribute10905, u""},
    {kInputOnboardBufferSize, 8192, between(0u, 8192u)},
    {kAIDeviceAttribute8903, 1, oneOf<1u>},
    {kOverwriteMode, kDoNotOverwrite, oneOf<kOverwrite, kDoNotOverwrite>},
    {kReadWaitMode, kWaitPoll, oneOf<kWaitBlocking, kWaitPoll, kWaitYield, kWaitSleep>},
    {kReadSleepTime, 0.001, kSleepTimes},
    {kAIChecksLateness, 0},
};
// Many rows allow just one value, which states a fixed property of the board: asking for 12 bits
// succeeds, any other resolution is refused. The user's minimum and maximum take any number,
// because under a scale they are not in volts and cannot be judged here. The range rows round
// outwards, the low end down and the high end up, so that a request for -3 to 3 ends in the range
// -5 to 5, which contains it. The highest transfer threshold, 8192, equals the full onboard buffer
// of kAIDevice.
inline constexpr tAttributeDefault kAIChannel[]{
    {kAINameRegistryKey, u""},
    {kAIAutoZeroMode, kNoAutoZero, oneOf<kNoAutoZero>},
    {kChannelAttribute6438, u""},
    {kChannelType, kAnalogInput, oneOf<kAnalogInput>},
    {kAIMinimum, -10.0, kAnyNumber},
    {kAIMaximum, 10.0, kAnyNumber},
    {kAIVoltageUnits, kInVolts, oneOf<kInVolts>},
    {kAIRangeLow, -10.0, listed(kWideRangeLows, kRoundDown)},
    {kAIRangeHigh, 10.0, listed(kWideRangeHighs, kRoundUp)},
    {kAIDeviceLimitLow, -42.0, oneOf<-42.0>},
    {kAIDeviceLimitHigh, 42.0, oneOf<42.0>},
    {kAIChannelAttribute104, 0, oneOf<0u>},
    {kAIFilterEnable, 0, oneOf<0u>},
    {kAIFilterCutoff, 0.0, kAnyNumber},
    {kAIResolutionType, kBits, oneOf<kBits>},
    {kAIResolution, 12.0, oneOf<12.0>},
    {kAIChannelAttribute8922, 16, oneOf<16u>},
    {kAIDataJustification, kRightJustified, oneOf<kRightJustified>},
    {kAITransferMechanism, kProgrammedIO, kMechanisms},
    {kAIMemoryOnly, 0, oneOf<0u>},
    {kAITransferCondition, kFIFONotEmpty,
     oneOf<kFIFONotEmpty, kFIFOFull, kFIFOHalfFull, kInputCondition10238>},
    {kAIChannelAttribute6392, 0},
    {kAIChannelAttribute10748, 0},
    {kAICrossChannelCheck, 1},
    {kAIChannelAttribute8552, 0.0, kAnyNumber},
    {kAIChannelAttribute9048, 1},
    {kAITransferThreshold, 256, between(6u, 8192u)},
    {kAIUserOffset, 0.0, kAnyNumber},
    {kAIInputSource, u"_external_channel", listed(kSourcesWithOutputs)},
    {kAIExcitationSource, kExternalExcitation, oneOf<kExternalExcitation>},
    {kAIExcitationValue, 0.0, kAnyNumber},
    {kAIExcitationVoltageOrCurrent, kVoltageExcitation},
    {kAIExcitationValueForScaling, 0.0, kAnyNumber},
    {kAIStrainGageBridgeType, kStrainGageBridge10183},
    {kAIBridgeConfiguration, kBridgeConfiguration10228},
    {kAIBridgeAttribute148, 0, oneOf<0u>},
    {kAIShuntCalSelect, kShuntCal12513, oneOf<kShuntCal12513>},
    {kAINativeUnits, kNativeVolts, oneOf<kNativeVolts>},
    {kAIExcitationAttribute6140, 0},
    {kAIBridgeAttribute6124, 350.0, kAnyResistance},
    {kAIResistanceConfiguration, kResistanceConfiguration2},
    {kAIExcitationDCorAC, kExcitationDC, oneOf<kExcitationDC>},
};
// Only the measurement type offers a real choice, with nine values, and the last row takes any
// number. The others are fixed to one value each; for the texts, kEmptyText does this.
inline constexpr tAttributeDefault kAccessoryAIChannel[]{
    {kAIMeasurementType, kMeasureVoltage,
     oneOf<kMeasureCurrent, kMeasureResistance, kAIUsage10300, kAIUsage10301, kAIUsage10302, kAIUsage10303,
           kMeasureVoltage, kMeasureBridge, kAIUsage14835>},
    {kAITerminalConfiguration, kDifferentialTerminal, oneOf<kDifferentialTerminal>},
    {kAIChannelKind, kOrdinaryChannel, oneOf<kOrdinaryChannel>},
    {kAISensorInitializer, u"", listed(kEmptyText)},
    {kAICoupling, kCouplingDC, oneOf<kCouplingDC>},
    {kAICJCCapability, kHasNoCJC, oneOf<kHasNoCJC>},
    {kAICJCChannelName, u"", listed(kEmptyText)},
    {kAIChannelAttribute6168, 1.0, kAnyNumber},
};

// ---- Analog output ----

inline constexpr tAttributeDefault kAODevice[]{
    {kOutputBufferSize, 0},
    {kOutputOnboardBufferSize, 2048, between(0u, 2048u)},
    {kWriteWaitMode, kWaitSleep, kBufferWaitModes},
    {kWriteSleepTime, 0.001, kSleepTimes},
    {kRegenerationMode, kRegenerate, oneOf<kRegenerate, kDoNotRegenerate, kRegenerationMode10381>},
};
// The maximum and minimum both start at 0.0, unlike the -10 and 10 of an input, so the defaults
// describe no usable span. between(0.0, 0.0) pins the offset to zero while keeping the form of a
// continuous range. Reference and offset sources are internal only, and the rows for external ones
// accept no text but that of kEmptyText.
inline constexpr tAttributeDefault kAOChannel[]{
    {kAOChannelAttribute307, 0, oneOf<0u>},
    {kAOOnlyOnboardMemory, 0},
    {kAOChannelAttribute6287, 0, oneOf<0u>},
    {kChannelAttribute6438, u""},
    {kAOTerminalConfiguration, kGroundReferencedTerminal, oneOf<kGroundReferencedTerminal>},
    {kChannelType, kAnalogOutput, oneOf<kAnalogOutput>},
    {kAOOutputType, kGenerateVoltage, oneOf<kGenerateVoltage>},
    {kAOVoltageUnits, kInVolts, oneOf<kInVolts>},
    {kAOMaximum, 0.0, kAnyNumber},
    {kAOMinimum, 0.0, kAnyNumber},
    {kAOCurrentUnits, kInAmperes, oneOf<kInAmperes>},
    {kAOAllowGroundReference, 0, oneOf<0u>},
    {kAOGroundReference, 0},
    {kAOTransferCondition, kRequestWholeFIFO,
     oneOf<kRequestWholeFIFO, kRequestOneSample, kRequestHalfFIFO, kOutputCondition10240>},
    {kAOTransferMechanism, kProgrammedIO, kMechanisms},
    {kAORangeHigh, 10.0, between(-10.0, 10.0)},
    {kAORangeLow, -10.0, between(-10.0, 10.0)},
    {kAOReferenceValue, 10.0, between(0.0, 10.0)},
    {kAOReferenceSource, kSourceSelectionInternal, oneOf<kSourceSelectionInternal>},
    {kAOExternalReferenceSource, u"", listed(kEmptyText)},
    {kAOOffsetValue, 0.0, between(0.0, 0.0)},
    {kAOOffsetSource, kSourceSelectionInternal, oneOf<kSourceSelectionInternal>},
    {kAOExternalOffsetSource, u"", listed(kEmptyText)},
    {kAOResolutionUnits, kBits, oneOf<kBits>},
    {kAOResolution, 16.0, oneOf<16.0>},
};

// ---- Correlated digital lines ----

inline constexpr tAttributeDefault kCDIODevice[]{
    {kInputBufferSize, 0},
    {kInputOnboardBufferSize, 2044, oneOf<2044u>},
    {kOverwriteMode, kDoNotOverwrite, oneOf<kOverwrite, kDoNotOverwrite>},
    {kOutputBufferSize, 0},
    {kOutputOnboardBufferSize, 2044, oneOf<2044u>},
    {kRegenerationMode, kRegenerate, oneOf<kRegenerate, kDoNotRegenerate, kRegenerationMode10381>},
    {kReadWaitMode, kWaitSleep, kBufferWaitModes},
    {kReadSleepTime, 0.001, kSleepTimes},
    {kWriteWaitMode, kWaitSleep, kBufferWaitModes},
    {kWriteSleepTime, 0.001, kSleepTimes},
};
// Shares ids with kClocks and kSamples but differs in values: the rate may be zero and goes up to
// 20e6 instead of 10e6, the clock source names no terminal, and hardware-timed single points are
// not allowed. Applied to the same attributes, the tables would contradict each other.
inline constexpr tAttributeDefault kCDIOTiming[]{
    {kSampleTimingType, kOnDemand, oneOf<kSampleClock, kOnDemand>},
    {kSampleMode, kContinuous, oneOf<kFinite, kContinuous>},
    {kSamplesPerChannel, 1000},
    {kSampleClockRate, 1000.0, between(0.0, 20e6)},
    {kSampleClockSource, u""},
    {kSampleClockActiveEdge, kRising, kEdges},
    {kSampleClockDestinations, u""},
    {kInputTransferGranule, 0},
    {kOutputTransferGranule, 0},
    {kTimingAttribute12540, 0},
};
// The defaults are those of the analog channels, but the conditions are fewer: input has no
// kFIFOFull and output no kRequestOneSample.
inline constexpr tAttributeDefault kCDIOChannel[]{
    {kDITransferMechanism, kProgrammedIO, kMechanisms},
    {kDOTransferMechanism, kProgrammedIO, kMechanisms},
    {kDITransferCondition, kFIFONotEmpty, oneOf<kFIFONotEmpty, kFIFOHalfFull>},
    {kDOTransferCondition, kRequestWholeFIFO, oneOf<kRequestWholeFIFO, kRequestHalfFIFO>},
    {kDOOnlyOnboardMemory, 0},
};

// ---- Frequency output ----

inline constexpr tAttributeDefault kCounterOutputChannel[]{
    {kChannelType, kCounterOutput, oneOf<kCounterOutput>},
    {kChannelAttribute6438, u""},
    {kCOUsageType, kGenerateFrequency, oneOf<kGenerateFrequency>},
    {kCOOutputTerminal, nTerminal::kPFI[14].data()},
    {kCOLevel, kLow, oneOf<kLow>},
    {kCOFrequencyUnits, kInHertz, oneOf<kInHertz>},
    {kCOFrequency, 10e6, between(0.0, 10e6)},
    {kCOChannelAttribute4470, 0.5, oneOf<0.5>},
    {kCOChannelAttribute665, 0.0, oneOf<0.0>},
};
// The output runs without end by its own kind of timing, so type and mode have one allowed value
// each.
inline constexpr tAttributeDefault kCounterOutputTiming[]{
    {kSampleTimingType, kFrequencyOutputTiming, oneOf<kFrequencyOutputTiming>},
    {kSampleMode, kContinuous, oneOf<kContinuous>},
    {kSamplesPerChannel, 1000},
};
// The same three rows as kReferenceClock in another order; a change to one table does not reach
// the other. The default rate of 10e6 is also the default and highest kCOFrequency.
inline constexpr tAttributeDefault kCounterOutputReferenceClock[]{
    {kReferenceClockDestinations, u""},
    {kReferenceClockRate, 10e6, oneOf<10e6, 20e6>},
    {kReferenceClockSource, nTerminal::kNone.data()},
};

}  // namespace nSylX100::nDefaults
