#pragma once

#include "kvroute2p/topography.h"

namespace nSylR100 {

// The two settings of a routable that connect a terminal. The topographies name them, and the routables of
// analog input and output obey them.
struct tRoutingIDs {
    u32 source;
    u32 polarity = nKvRoute210::kNoAttribute;
};

// clang-format off
inline constexpr tRoutingIDs kAIConvertClockIDs        {0x40000006, 0x30000006};
inline constexpr tRoutingIDs kAISampleClockIDs         {0x0800000A, 0x4000000A};
inline constexpr tRoutingIDs kAISampleStopIDs          {0x2000000A, 0x3800000A};
inline constexpr tRoutingIDs kAIStartTriggerIDs        {0x0800000B, 0x4000000B};
inline constexpr tRoutingIDs kAIReferenceTriggerIDs    {0x2000000B, 0x3800000B};
inline constexpr tRoutingIDs kAIPauseTriggerIDs        {0x08000009, 0x10000009};
inline constexpr tRoutingIDs kAISampleClockTimebaseIDs {0x38000006, 0x28000006};
inline constexpr tRoutingIDs kAIConvertClockTimebaseIDs{0x38000009};

inline constexpr tRoutingIDs kAOSampleClockIDs         {0x40000019, 0x28000019};
inline constexpr tRoutingIDs kAOSampleClockTimebaseIDs {0x38000019, 0x20000019};
inline constexpr tRoutingIDs kAOStartTriggerIDs        {0x0800001E, 0x3000001E};
inline constexpr tRoutingIDs kAOPauseTriggerIDs        {0x3000001B, 0x1800001B};
// clang-format on

// The settings of the newer boards' phase-locked loop.
enum tPLLRoutingID : u32 { kPLLReferenceSource, kPLLSetting0, kPLLSetting1 };

// Switches on the outputs of the 37-pin connector.
inline constexpr u32 kFixedOutputsID = 172;

}  // namespace nSylR100
