#pragma once

#include <array>
#include <span>
#include <string_view>

#include "kvhostp/hostTypes.h"

// What tells the six topographies apart. Their connections stand in routeTables.h.
namespace nSylR100::nTopographies {

// The function blocks that routes are switched through.
enum class tBlock { kFixedOutputs, kCDIO, kChip, kAI, kAO, kPLL, kCounters };

// Sets of board families.
enum tFamilies : u32 {
    kOlder = 1,
    k37Pin = 2,
    kExpress = 4,
    kNewer = k37Pin | kExpress,
    kNot37Pin = kOlder | kExpress,
    kEvery = kOlder | kNewer
};

struct tNodeGroup {
    tBlock block;
    u32 nodeCount;
};

struct tTableSize {
    u32 expanded, compressed, words;
};

struct tFamily {
    tFamilies member;
    u32 vertexCount;
    std::span<const tNodeGroup> groups;         // in the order of their routables
    std::span<const char* const> terminalSets;  // by their bit in the mask
};

struct tRecord {
    std::string_view className;
    const tFamily& family;
    bool isPXI;
    tTableSize topography, components;
};

inline constexpr char kSetAI[] = "AI", kSetAO[] = "AO", kSetATC[] = "ATC", kSetCDIO[] = "CDIO",
                      kSetCounter0[] = "CTR0", kSetCounter1[] = "CTR1", kSetTriggerBus[] = "TRIGBUS";
// Boards on PXI have one more terminal set.
inline constexpr char kSetStarTrigger[] = "RTGSTARTRIG";
inline constexpr u32 kStarTriggerBit = 30;
inline constexpr char kNoSet[] = "RTGThisIsNotATerminalSet";

// clang-format off
inline constexpr const char* kOlderSets[] = {kSetAI, kSetAO, kSetATC, kSetCDIO, kSetCounter0, kSetCounter1, kSetTriggerBus};
inline constexpr const char* kNewerSets[] = {kSetAI, kSetAO, kSetCounter0, kSetCounter1, kSetTriggerBus};

inline constexpr tNodeGroup kOlderGroups[] = {
    {tBlock::kCDIO, 4}, {tBlock::kChip, 42}, {tBlock::kAI, 15}, {tBlock::kAO, 8}};
inline constexpr tNodeGroup k37PinGroups[] = {
    {tBlock::kFixedOutputs, 10},  // the Express boards lack this one
    {tBlock::kChip, 70}, {tBlock::kAI, 15}, {tBlock::kAO, 8}, {tBlock::kPLL, 2}, {tBlock::kCounters, 20}};

inline constexpr tFamily kOlderFamily  {kOlder,    92, kOlderGroups,                       kOlderSets};
inline constexpr tFamily k37PinFamily  {k37Pin,   190, k37PinGroups,                       kNewerSets};
inline constexpr tFamily kExpressFamily{kExpress, 180, std::span(k37PinGroups).subspan(1), kNewerSets};

enum tKind : u32 { kPCI, kPXI, kPCI37Pin, kPXI37Pin, kPCIe, kPXIe, kKindCount };

inline constexpr std::array<tRecord, kKindCount> kRecords{{
    // class                               family          PXI    topography         components
    {"nPCISylvar::tTopography",            kOlderFamily,   false, {19048, 4865, 10}, {13208, 3289, 117}},
    {"nPXISylvar::tTopography",            kOlderFamily,   true,  {19062, 4878, 12}, {13208, 3287, 117}},
    {"nTarselSylvarPCI37Pin::tTopography", k37PinFamily,   false, {48120, 9800, 10}, {42598, 9949, 697}},
    {"nTarselSylvarPXI37Pin::tTopography", k37PinFamily,   true,  {48181, 9843, 12}, {42598, 9953, 697}},
    {"nPCIeTarselSylvar::tTopography",     kExpressFamily, false, {47369, 9433, 10}, {42190, 9785, 696}},
    {"nPXIeTarselSylvar::tTopography",     kExpressFamily, true,  {47430, 9464, 12}, {42190, 9777, 696}},
}};
// clang-format on

// The tables as the build has packed them (tools/packTopographies), in the order of the records.
struct tPackedStream {
    std::span<const u8> bytes;
    std::span<const u32> words;
};
struct tPackedStreams {
    tPackedStream topography, components;
};
extern const std::array<tPackedStreams, kKindCount> kPackedStreams;

}  // namespace nSylR100::nTopographies
