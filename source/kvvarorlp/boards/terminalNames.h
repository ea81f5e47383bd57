#pragma once

#include <array>
#include <string_view>

// The names of the boards' terminals and signals, for experts, descriptors and topographies. Users spell them
// too, in any letter case. Each is zero-terminated.
namespace nSylRLP100::nTerminal {

using tText = std::u16string_view;

// clang-format off
// Lines
inline constexpr std::array<tText, 16> kPFI{
    u"PFI0", u"PFI1", u"PFI2",  u"PFI3",  u"PFI4",  u"PFI5",  u"PFI6",  u"PFI7",
    u"PFI8", u"PFI9", u"PFI10", u"PFI11", u"PFI12", u"PFI13", u"PFI14", u"PFI15"};
// The trigger lines, on PCI and on PXI.
inline constexpr std::array<tText, 8> kXSYN{
    u"XSYN0", u"XSYN1", u"XSYN2", u"XSYN3", u"XSYN4", u"XSYN5", u"XSYN6", u"XSYN7"};
inline constexpr std::array<tText, 8> kPXITrig{
    u"PXI_Trig0", u"PXI_Trig1", u"PXI_Trig2", u"PXI_Trig3", u"PXI_Trig4", u"PXI_Trig5", u"PXI_Trig6", u"PXI_Trig7"};
inline constexpr tText kAPFI0                  = u"APFI0";
inline constexpr tText kAPFI1                  = u"APFI1";
inline constexpr tText kChassisTrigger0        = u"_cndxPxiTrig0";
inline constexpr tText kChassisTrigger1        = u"_cndxPxiTrig1";

// Constant sources, and words that stand in the place of a terminal
inline constexpr tText kHigh                   = u"High";
inline constexpr tText kLow                    = u"Low";
inline constexpr tText kSoftware               = u"Software";
inline constexpr tText kNone                   = u"None";
inline constexpr tText kOnboardClock           = u"OnboardClock";
inline constexpr tText kEmpty                  = u"";
inline constexpr tText kNoValue                = u"-";

// Timebases and reference clock
inline constexpr tText k100kHzTimebase         = u"100kHzTimebase";
inline constexpr tText k20MHzTimebase          = u"20MHzTimebase";
inline constexpr tText k80MHzTimebase          = u"80MHzTimebase";
inline constexpr tText kMasterTimebase         = u"MasterTimebase";
inline constexpr tText kMasterTimebaseDiv200   = u"MasterTimebaseDiv200";
inline constexpr tText k10MHzRefClock          = u"10MHzRefClock";
inline constexpr tText k20MHzRefClock          = u"20MHzRefClock";
inline constexpr tText kPXIClk10               = u"PXI_Clk10";
inline constexpr tText kRefClock               = u"RefClock";
inline constexpr tText k10MHzRefClockRate      = u"10MHzRefClockRate";
inline constexpr tText k20MHzRefClockRate      = u"20MHzRefClockRate";
inline constexpr tText kRefClockRate           = u"RefClockRate";
inline constexpr tText kSharedSampleClockTimebase = u"SharedSampleClockTimebase";
inline constexpr tText kSyncPulse              = u"SyncPulse";
inline constexpr tText kDelayedSyncPulse       = u"DelayedSyncPulse";

// Analog input
inline constexpr tText kAIConvertClock         = u"ai/ConvertClock";
inline constexpr tText kAIConvertClockTimebase = u"ai/ConvertClockTimebase";
inline constexpr tText kAIHoldComplete         = u"AIHoldComplete";
inline constexpr tText kAIHoldCompleteEvent    = u"ai/HoldCompleteEvent";
inline constexpr tText kAIPauseTrigger         = u"ai/PauseTrigger";
inline constexpr tText kAIReadClock            = u"ai/ReadClock";
inline constexpr tText kAIReadClockTimebase    = u"ai/ReadClockTimebase";
inline constexpr tText kAIReferenceTrigger     = u"ai/ReferenceTrigger";
inline constexpr tText kAISafeStartTrigger     = u"ai/SafeStartTrigger";
inline constexpr tText kAISampleClock          = u"ai/SampleClock";
inline constexpr tText kAISampleClockTimebase  = u"ai/SampleClockTimebase";
inline constexpr tText kAISampleEnd            = u"ai/SampleEnd";
inline constexpr tText kAISamplePulse          = u"ai/SamplePulse";
inline constexpr tText kAISampleStart          = u"ai/SampleStart";
inline constexpr tText kAISampleStop           = u"ai/SampleStop";
inline constexpr tText kAIScanInProgress       = u"ai/ScanInProgress";
inline constexpr tText kAIStartTrigger         = u"ai/StartTrigger";
// Internal channels of analog input
inline constexpr tText kExternalChannel        = u"_external_channel";
inline constexpr tText kColdJunctionChannel    = u"_cjtemp";
inline constexpr tText kGroundChannel          = u"_aignd_vs_aignd";

// Analog output
inline constexpr tText kAOPauseTrigger         = u"ao/PauseTrigger";
inline constexpr tText kAOSampleClock          = u"ao/SampleClock";
inline constexpr tText kAOSampleClockTimebase  = u"ao/SampleClockTimebase";
inline constexpr tText kAOStartTrigger         = u"ao/StartTrigger";

// Digital lines and counters
inline constexpr tText kDISampleClock          = u"di/SampleClock";
inline constexpr tText kDOSampleClock          = u"do/SampleClock";
inline constexpr tText kChangeDetectionEvent   = u"ChangeDetectionEvent";
inline constexpr tText kFrequencyOutput        = u"FrequencyOutput";

// Analog trigger. On the older boards it takes PFI0, and two routes from the lock-outs keep others off the pin.
inline constexpr tText kAnalogComparisonEvent  = u"AnalogComparisonEvent";
inline constexpr tText kPFI0InputLockOut       = u"PFI0InputLockOut";
inline constexpr tText kPFI0OutputLockOut      = u"PFI0OutputLockOut";

// Signals that exist only inside a path
inline constexpr tText kPFI0Input              = u"PFI0Input";
inline constexpr tText kSharedSignal           = u"SharedSignal";
inline constexpr tText kRefClockLine           = u"RefClockLine";
// clang-format on

}  // namespace nSylRLP100::nTerminal
