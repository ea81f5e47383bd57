#include "kvvarorlp/boards/channelCodes.h"

#include <algorithm>
#include <iterator>

#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

constexpr i32 kBridges[] = {10182, 10187, 10270, 10228};
constexpr i32 kTerminalConfigurations[] = {10106, 12529, 10083, 10078};

struct tUsage {
    i32 channelType;
    i32 usage;
    constexpr bool operator==(const tUsage&) const = default;
};
// clang-format off
constexpr tUsage kUsages[] = {
    {10100, 10134}, {10100, 10351}, {10100, 10278}, {10100, 10300}, {10100, 10311}, {10100, 10301}, {10100, 10302},
    {10100, 10303}, {10100, 10322}, {10100, 10350}, {10100, 10323}, {10100, 10354}, {10100, 10356}, {10100, 14835},
    {10102, 10134}, {10102, 10322}, {10102, 14750},
    {10131, 10125}, {10131, 10179}, {10131, 10256}, {10131, 10359}, {10131, 10289}, {10131, 10267}, {10131, 10360},
    {10131, 10361},
    {10132, 10062}, {10132, 10063}, {10132, 10064}, {10132, 10119}, {10132, 10268}, {10132, 10269},
    {10151, 10420},
    {10153, 10421},
};
// clang-format on

constexpr i32 prefixOf(i32 channelType) {
    switch (channelType) {
        case 10100: return 1000;
        case 10102: return 1100;
        case 10151: return 1200;
        case 10153: return 1300;
        case 10131: return 1400;
        default: return 1500;
    }
}

template <class T, std::size_t N>
constexpr u32 indexIn(const T (&table)[N], const T& value) {
    return static_cast<u32>(std::ranges::find(table, value) - table);
}

// On an error status nothing is raised, and the caller's answer for "none" holds.
bool check(bool isKnown, tStatus2& status) {
    if (!isKnown)
        raise(status, kStatusUnknownIndex);
    return isKnown && status.code >= 0;
}

}  // namespace

u32 bridgeConfigurationIndex(i32 code, const tStatus2& status) {
    return status.code < 0 ? kNoBridgeIndex : indexIn(kBridges, code);
}

i32 terminalConfigurationCode(u32 index, tStatus2& status) {
    return check(index < std::size(kTerminalConfigurations), status) ? kTerminalConfigurations[index] : 0;
}

u32 findTerminalConfigurationIndex(i32 code, tStatus2& status) {
    const u32 index = indexIn(kTerminalConfigurations, code);
    return check(index < std::size(kTerminalConfigurations), status) ? index : kNoTerminalConfigurationIndex;
}

i32 usageTypeCode(u32 index, tStatus2& status) {
    return check(index < std::size(kUsages), status)
               ? prefixOf(kUsages[index].channelType) * 1'000'000 + kUsages[index].usage
               : 0;
}

u32 findUsageTypeIndex(i32 channelType, i32 usage, tStatus2& status) {
    const u32 index = indexIn(kUsages, {channelType, usage});
    return check(index < std::size(kUsages), status) ? index : kNoUsageTypeIndex;
}

}  // namespace nSylRLP100
