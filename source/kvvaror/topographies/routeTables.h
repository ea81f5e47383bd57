#pragma once

#include "kvqrt2p/registers.h"
#include "kvroute2p/topography.h"
#include "kvvaror/topographies/routingIDs.h"
#include "kvvaror/topographies/topographyRecords.h"
#include "kvvarorlp/boards/terminalNames.h"
#include "kvvarorlp/registers/tCDIO.h"
#include "kvvarorlp/registers/tTarselRegisters.h"

// What can be routed where on the boards, and by which settings. The build packs the six topographies from
// these rows; each holds for the families that it names. Trigger lines go by their names on PCI.
namespace nSylR100::nTopographies {

using namespace nSylRLP100::nTerminal;
using nKvRoute210::kCannotInvert;

// A setting of a block's routable.
struct tNode {
    tBlock block = tBlock::kChip;
    u32 attribute = nKvRoute210::kNoAttribute;
    u32 idleValue = 0;
    bool exists = false;
};

constexpr tNode node(tBlock block, u32 attribute, u32 idleValue = 0) {
    return {block, attribute, idleValue, true};
}
constexpr tNode pll(u32 attribute) {
    return node(tBlock::kPLL, attribute);
}

// A numbered field of a register: of the newer boards' ASIC, of the older boards' chip, or of their clocked
// lines.
using tNewer = nSylRLP100::nTarsel::tRegisterID;
using tOlder = nKvQrt200::tRegisterID;
using tLines = nSylRLP100::nQRT::tCDIORegisterID;
template <class Register>
constexpr tNode field(Register id, u32 number, u32 idleValue = 0) {
    constexpr tBlock kBlock = std::is_same_v<Register, tLines> ? tBlock::kCDIO : tBlock::kChip;
    return node(kBlock, nKvChip100::tCompositeID::make(static_cast<u32>(id), number), idleValue);
}

struct tSignalRow {
    tText name;
    u32 code;
    tFamilies families = kEvery;
};

// A source that one destination has. The last column is its polarity setting when it is to be inverted.
inline constexpr u32 kInverts = 1, kSameWhenInverted = 0;
struct tSourceRow {
    tText name;
    u32 code;
    tFamilies families = kEvery;
    u32 inverted = kCannotInvert;
};

// The settings by which a destination selects its source.
struct tSelectorNodes {
    tNode select, polarity;
};
constexpr tSelectorNodes selectorOf(tBlock block, const tRoutingIDs& ids, u32 idleValue) {
    const bool hasPolarity = ids.polarity != nKvRoute210::kNoAttribute;
    return {node(block, ids.source, idleValue), hasPolarity ? node(block, ids.polarity) : tNode()};
}
constexpr tSelectorNodes ai(const tRoutingIDs& ids) {
    return selectorOf(tBlock::kAI, ids, 0);
}
constexpr tSelectorNodes ao(const tRoutingIDs& ids, u32 idleValue = 0) {
    return selectorOf(tBlock::kAO, ids, idleValue);
}

// A destination that selects one of its sources.
inline constexpr bool kWithInputs = true, kOwnOnly = false;
struct tSelectorRow {
    tText name;
    tFamilies families;
    tSelectorNodes nodes;
    bool takesInputSignals;
    std::array<tSourceRow, 4> sources;
};

// A line that puts out one of the output signals while it is enabled.
struct tOutputRow {
    tText name;
    tFamilies families;
    tNode select, enable;
};

// One connection.
struct tLinkRow {
    tText source, destination;
    tFamilies families;
    tNode select = {};
    u32 value = 0;
    tNode enable = {};
};

struct tTerminalSetRow {
    tText beginning;  // of the terminals' names
    tFamilies families;
    const char* set;
};

// clang-format off
// What every selector "with inputs" takes, plain or inverted.
inline constexpr tSignalRow kInputSignals[] = {
    {kPFI[0],   1, kNewer},   {kPFI0Input, 1, kOlder},
    {kPFI[1],   2},           {kPFI[2],   3},           {kPFI[3],   4},           {kPFI[4], 5}, {kPFI[5], 6},
    {kPFI[6],   7, kNot37Pin},{kPFI[7],   8, kNot37Pin},{kPFI[8],   9, kNot37Pin},{kPFI[9], 10, kNot37Pin},
    {kPFI[10], 21, kExpress}, {kPFI[11], 22, kExpress}, {kPFI[12], 23, kExpress},
    {kPFI[13], 24, kExpress}, {kPFI[14], 25, kExpress}, {kPFI[15], 26, kExpress},
    {kXSYN[0], 11},           {kXSYN[1], 12},           {kXSYN[2], 13},           {kXSYN[3], 14},
    {kXSYN[4], 15},           {kXSYN[5], 16},           {kXSYN[6], 17},           {kXSYN[7], 27, kNewer},
    {kAnalogComparisonEvent, 30, kNewer},               {kAnalogComparisonEvent, 1, kOlder},
};

inline constexpr std::array<tSourceRow, 4> kNewerDigitalClocks{{
    {kAISampleClock, 32, kEvery, kInverts}, {kAOSampleClock, 33, kEvery, kInverts}, {kFrequencyOutput, 34, kEvery, kInverts}}};
inline constexpr std::array<tSourceRow, 4> kOlderDigitalClocks{{
    {kAISampleClock, 1, kEvery, kInverts},  {kAOSampleClock, 2, kEvery, kInverts},  {kPFI[1], 3, kEvery, kInverts}}};
inline constexpr std::array<tSourceRow, 4> kSamplePulses{{{kAISampleStart, 0}, {kAIScanInProgress, 1}}};

inline constexpr tSelectorRow kSelectors[] = {
    // destination            families select              polarity
    {kAIConvertClock,         kEvery, ai(kAIConvertClockIDs),                                           kWithInputs, {{{kAIConvertClockTimebase, 0}, {k100kHzTimebase, 19, kNewer}}}},
    {kAISampleClock,          kEvery, ai(kAISampleClockIDs),                                            kWithInputs, {{{kAISampleClockTimebase, 0}, {k100kHzTimebase, 19, kNewer}}}},
    {kAISampleStop,           kEvery, ai(kAISampleStopIDs),                                             kOwnOnly,    {{{kLow, 31, kEvery, kInverts}}}},
    {kAIStartTrigger,         kEvery, ai(kAIStartTriggerIDs),                                           kWithInputs, {{{kSoftware, 0}}}},
    {kAIReferenceTrigger,     kEvery, ai(kAIReferenceTriggerIDs),                                       kWithInputs, {{{kSoftware, 0}}}},
    {kAIPauseTrigger,         kEvery, ai(kAIPauseTriggerIDs),                                           kWithInputs, {{{kHigh, 0, kEvery, kSameWhenInverted}}}},
    {kAISampleClockTimebase,  kNewer, ai(kAISampleClockTimebaseIDs),                                    kWithInputs, {{{k20MHzTimebase, 0}, {k100kHzTimebase, 19}}}},
    {kAISampleClockTimebase,  kOlder, ai(kAISampleClockTimebaseIDs),                                    kWithInputs, {{{kMasterTimebase, 0}, {kMasterTimebaseDiv200, 19}}}},
    {kAIConvertClockTimebase, kEvery, ai(kAIConvertClockTimebaseIDs),                                   kOwnOnly,    {{{kAISampleClockTimebase, 0}}}},
    {kAISamplePulse,          kNewer, {field(tNewer::kAIOutputControl, 6), {}},                         kOwnOnly,    kSamplePulses},
    {kAISamplePulse,          kOlder, {field(tOlder::kSamplePulse, 1), {}},                             kOwnOnly,    kSamplePulses},

    {kAOSampleClock,          kEvery, ao(kAOSampleClockIDs),                                            kWithInputs, {{{kAOSampleClockTimebase, 0}}}},
    {kAOSampleClockTimebase,  kNewer, ao(kAOSampleClockTimebaseIDs, 28),                                kWithInputs, {{{k20MHzTimebase, 28}, {k100kHzTimebase, 19}}}},
    {kAOSampleClockTimebase,  kOlder, ao(kAOSampleClockTimebaseIDs),                                    kWithInputs, {{{kMasterTimebase, 0}, {kMasterTimebaseDiv200, 19}}}},
    {kAOStartTrigger,         kEvery, ao(kAOStartTriggerIDs),                                           kWithInputs, {{{kSoftware, 0}}}},
    {kAOPauseTrigger,         kEvery, ao(kAOPauseTriggerIDs),                                           kWithInputs, {{{kHigh, 0, kEvery, kSameWhenInverted}}}},

    {kDISampleClock,          kNewer, {field(tNewer::kCDIMode, 1), field(tNewer::kCDIMode, 6)},         kWithInputs, kNewerDigitalClocks},
    {kDOSampleClock,          kNewer, {field(tNewer::kCDOMode, 1), field(tNewer::kCDOMode, 6)},         kWithInputs, kNewerDigitalClocks},
    {kDISampleClock,          kOlder, {field(tLines::kCDIOControl, 3), field(tLines::kCDIOControl, 4)}, kOwnOnly,    kOlderDigitalClocks},
    {kDOSampleClock,          kOlder, {field(tLines::kCDIOControl, 5), field(tLines::kCDIOControl, 6)}, kOwnOnly,    kOlderDigitalClocks},

    {kRefClock,               kNewer, {pll(kPLLReferenceSource), {}},                                   kOwnOnly,    {{{k10MHzRefClock, 0}, {k20MHzRefClock, 0}, {kPXIClk10, 10}, {kRefClockLine, 8}}}},
    {kRefClock,               kNewer, {pll(kPLLReferenceSource), {}},                                   kOwnOnly,    {{{kXSYN[0], 1}, {kXSYN[1], 2}, {kXSYN[2], 3}, {kXSYN[3], 4}}}},
    {kRefClock,               kNewer, {pll(kPLLReferenceSource), {}},                                   kOwnOnly,    {{{kXSYN[4], 5}, {kXSYN[5], 6}, {kXSYN[6], 7}, {kXSYN[7], 8}}}},
    {kRefClockRate,           kNewer, {pll(kPLLSetting0), {}},                                          kOwnOnly,    {{{k10MHzRefClockRate, 8}, {k20MHzRefClockRate, 4}}}},
    {kMasterTimebase,         kOlder, {field(tOlder::kTriggerBus, 1), {}},                              kOwnOnly,    {{{k20MHzTimebase, 0}, {kXSYN[7], 1}}}},
};

// The newer boards repeat one PFI input, selected by its number, as a signal that every output can carry.
inline constexpr tNode kSharedSignalSelect = field(tNewer::kXSYNSharedSelect, 4);
inline constexpr u32 kSharedSignalCode = 15;

// The signals that output lines can carry. None can be inverted. PFIn of an older board puts out the signal
// with code n, and no other.
inline constexpr tSignalRow kOutputSignals[] = {
    {kAIStartTrigger, 0},         {kAOStartTrigger, 1},         {kAOSampleClock, 2},          {kAIReferenceTrigger, 3},
    {kAIConvertClock, 4},         {kAISampleClock, 7},          {kFrequencyOutput, 8},        {kAnalogComparisonEvent, 9},
    {k10MHzRefClock, 10, kNewer}, {kDISampleClock, 12, kNewer}, {kDOSampleClock, 13, kNewer}, {kSharedSignal, kSharedSignalCode, kNewer},
};
// clang-format on

constexpr tNode olderPFIEnable(u32 n) {
    return field(tOlder::kPFIDirection, n + 1);
}

// An idle PFI line of the newer boards carries its static level.
constexpr tNode pfiSelect(u32 n) {
    constexpr u32 kStaticLevel = 16;
    return field(tNewer::kPFIOutputSelect + n / 3, 1 + n % 3, kStaticLevel);
}
constexpr tOutputRow expressPFI(u32 n) {
    return {kPFI[n], kExpress, pfiSelect(n), field(tNewer::kPFIDirection, n + 1)};
}
// The four outputs of the 37-pin connector have one switch, which stays on.
constexpr tOutputRow fixedPFI(u32 n) {
    return {kPFI[n], k37Pin, pfiSelect(n), node(tBlock::kFixedOutputs, kFixedOutputsID, 1)};
}
constexpr tOutputRow newerTrigger(u32 n) {
    return {kXSYN[n], kNewer, field(n < 4 ? tNewer::kXSYNOutputA : tNewer::kXSYNOutputB, 1 + n % 4),
            field(tNewer::kXSYNDirection, 9 + n)};
}
constexpr tOutputRow olderTrigger(u32 n) {
    return {kXSYN[n], kOlder, field(n < 4 ? tOlder::kTriggerSignals0 : tOlder::kTriggerSignals4, 1 + n % 4),
            field(tOlder::kTriggerBus, 9 + n)};
}

// Writes nothing: it tells whether PFI0 of an older board is a digital input (0) or the analog trigger's (1).
inline constexpr tNode kPFI0Use = node(tBlock::kChip, nKvRoute210::kNoAttribute);

// clang-format off
inline constexpr tOutputRow kOutputs[] = {
    expressPFI(0),   expressPFI(1),   expressPFI(2),   expressPFI(3),   expressPFI(4),   expressPFI(5),   expressPFI(6),   expressPFI(7),
    expressPFI(8),   expressPFI(9),   expressPFI(10),  expressPFI(11),  expressPFI(12),  expressPFI(13),  expressPFI(14),  expressPFI(15),
    fixedPFI(6),     fixedPFI(7),     fixedPFI(8),     fixedPFI(9),
    newerTrigger(0), newerTrigger(1), newerTrigger(2), newerTrigger(3), newerTrigger(4), newerTrigger(5), newerTrigger(6), newerTrigger(7),
    olderTrigger(0), olderTrigger(1), olderTrigger(2), olderTrigger(3), olderTrigger(4), olderTrigger(5), olderTrigger(6),
};

inline constexpr tLinkRow kLinks[] = {
    {kNone,              kRefClock,              kNewer},
    // A PFI line reaches the reference clock over trigger line 7.
    {kSharedSignal,      kRefClockLine,          kNewer, newerTrigger(7).select, kSharedSignalCode, newerTrigger(7).enable},

    {k20MHzTimebase,     kXSYN[7],               kOlder, field(tOlder::kTriggerBus, 2),       1},
    {kPFI[7],            kChassisTrigger1,       kOlder},
    {kPFI[0],            kPFI0Input,             kOlder, kPFI0Use,          0},
    {kPFI0InputLockOut,  kAnalogComparisonEvent, kOlder, kPFI0Use,          1},
    {kPFI0OutputLockOut, kAISafeStartTrigger,    kOlder, olderPFIEnable(0), 0},
};

inline constexpr tText kInternalTerminals[] = {kPFI0Input, kSharedSignal, kRefClockLine};

// The terminals that a board has only with a certain set. All others are always there.
inline constexpr tTerminalSetRow kTerminalSets[] = {
    {u"ai/",                 kEvery, kSetAI},
    {u"ao/",                 kEvery, kSetAO},
    {u"XSYN",                kEvery, kSetTriggerBus},
    {kRefClockLine,          kNewer, kSetTriggerBus},
    {u"di/",                 kOlder, kSetCDIO},
    {u"do/",                 kOlder, kSetCDIO},
    {kAnalogComparisonEvent, kOlder, kSetATC},
};
// clang-format on

}  // namespace nSylR100::nTopographies
