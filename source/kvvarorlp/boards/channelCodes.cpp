/*
 * Translates between attribute codes and small indexes, where an index is simply the position of a
 * row in a constant table. Going from code to index is a linear search, and going back is a bounds
 * check followed by a table read. Most of these functions pass through check, which raises the
 * error for an unknown value and makes them return their "none" answer. Reordering or inserting
 * rows changes the indexes that callers see.
 */
#include "kvvarorlp/boards/channelCodes.h"

#include <algorithm>
#include <iterator>

#include "kvtaskp/attributeNames.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {
namespace {

namespace nNames = nKvAttributes;

// A code's position here is the index returned by bridgeConfigurationIndex, so new codes belong at
// the end.
constexpr i32 kBridges[] = {nNames::kBridgeConfiguration10182, nNames::kBridgeConfiguration10187,
                            nNames::kQuarterBridge, nNames::kBridgeConfiguration10228};
constexpr i32 kTerminalConfigurations[] = {nNames::kDifferentialTerminal, nNames::kPseudodifferentialTerminal,
                                           nNames::kGroundReferencedTerminal,
                                           nNames::kTerminalConfiguration10078};

// A usage is identified together with its channel type. The defaulted comparison lets indexIn
// search for the pair as one value.
struct tUsage {
    i32 channelType;
    i32 usage;
    constexpr bool operator==(const tUsage&) const = default;
};
// Rows are grouped by channel type: indexes 0 to 13 are analog inputs, 14 to 16 analog outputs, 17
// to 24 counter inputs, 25 to 30 counter outputs, 31 digital input and 32 digital output.
constexpr tUsage kUsages[] = {
    {nNames::kAnalogInput, nNames::kMeasureCurrent},
    {nNames::kAnalogInput, nNames::kAIUsage10351},
    {nNames::kAnalogInput, nNames::kMeasureResistance},
    {nNames::kAnalogInput, nNames::kAIUsage10300},
    {nNames::kAnalogInput, nNames::kMeasureColdJunction},
    {nNames::kAnalogInput, nNames::kAIUsage10301},
    {nNames::kAnalogInput, nNames::kAIUsage10302},
    {nNames::kAnalogInput, nNames::kAIUsage10303},
    {nNames::kAnalogInput, nNames::kMeasureVoltage},
    {nNames::kAnalogInput, nNames::kAIUsage10350},
    {nNames::kAnalogInput, nNames::kMeasureBridge},
    {nNames::kAnalogInput, nNames::kAIUsage10354},
    {nNames::kAnalogInput, nNames::kAIUsage10356},
    {nNames::kAnalogInput, nNames::kAIUsage14835},
    {nNames::kAnalogOutput, nNames::kGenerateCurrent},
    {nNames::kAnalogOutput, nNames::kGenerateVoltage},
    {nNames::kAnalogOutput, nNames::kAOUsage14750},
    {nNames::kCounterInput, nNames::kCIUsage10125},
    {nNames::kCounterInput, nNames::kCIUsage10179},
    {nNames::kCounterInput, nNames::kCIUsage10256},
    {nNames::kCounterInput, nNames::kCIUsage10359},
    {nNames::kCounterInput, nNames::kCIUsage10289},
    {nNames::kCounterInput, nNames::kCIUsage10267},
    {nNames::kCounterInput, nNames::kCIUsage10360},
    {nNames::kCounterInput, nNames::kCIUsage10361},
    {nNames::kCounterOutput, nNames::kCOUsage10062},
    {nNames::kCounterOutput, nNames::kCOUsage10063},
    {nNames::kCounterOutput, nNames::kCOUsage10064},
    {nNames::kCounterOutput, nNames::kGenerateFrequency},
    {nNames::kCounterOutput, nNames::kCOUsage10268},
    {nNames::kCounterOutput, nNames::kCOUsage10269},
    {nNames::kDigitalInput, nNames::kDigitalInputUsage},
    {nNames::kDigitalOutput, nNames::kDigitalOutputUsage},
};

constexpr i32 prefixOf(i32 channelType) {
    switch (channelType) {
        case nNames::kAnalogInput: return 1000;
        case nNames::kAnalogOutput: return 1100;
        case nNames::kDigitalInput: return 1200;
        case nNames::kDigitalOutput: return 1300;
        case nNames::kCounterInput: return 1400;
        // Counter outputs are the one type in kUsages that ends up here. A row with a new channel
        // type needs its own case, or it would share their prefix.
        default: return 1500;
    }
}

template <class T, std::size_t N>
constexpr u32 indexIn(const T (&table)[N], const T& value) {
    // A value that is not in the table gives N, one past the last index, which callers detect by
    // comparing with the table's size.
    return static_cast<u32>(std::ranges::find(table, value) - table);
}

// On an error status nothing is raised, and the caller's answer for "none" holds.
bool check(bool isKnown, tStatus2& status) {
    if (!isKnown)
        raise(status, kStatusUnknownIndex);
    // A known value still fails when the status already held an error.
    return isKnown && status.code >= 0;
}

}  // namespace

// The status is const, so an unknown code raises nothing and gives the table's size, 4;
// kNoBridgeIndex is returned for an earlier error.
u32 bridgeConfigurationIndex(i32 code, const tStatus2& status) {
    return status.code < 0 ? kNoBridgeIndex : indexIn(kBridges, code);
}

i32 terminalConfigurationCode(u32 index, tStatus2& status) {
    // The check must come first, because it keeps an index that is too large from reading past the
    // table.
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
    // Both parts must match: a listed usage paired with the wrong channel type counts as unknown.
    const u32 index = indexIn(kUsages, {channelType, usage});
    return check(index < std::size(kUsages), status) ? index : kNoUsageTypeIndex;
}

}  // namespace nSylRLP100
