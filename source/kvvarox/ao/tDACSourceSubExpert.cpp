#include "kvvarox/ao/tDACSourceSubExpert.h"

#include <algorithm>

#include "kvvarox/channels/tTerminalNamePair.h"
#include "kvvarox/rangeDescriptions.h"

namespace nSylX100 {

namespace {

using enum nSylP100::tDACSource;
using nSylP100::tDACSource;
using nSylRLP100::tAOCapabilityRecord;

struct tVoltageCode {
    f64 volts;
    tDACSource code;
};
constexpr tVoltageCode kReferenceCodes[]{
    {10, kDACSource10V}, {5, kDACSource5V}, {2, kDACSource2V}, {1, kDACSource1V}};
constexpr tVoltageCode kOffsetCodes[]{{5, kDACSource5V}, {0, kDACSourceGround}};

struct tTerminalCode {
    std::string_view name;
    tDACSource code;
};
constexpr tTerminalCode kTerminalCodes[]{{"EXTREF", kDACSourceExternal}, {"APFI0", kDACSourceAPFI0},
                                         {"APFI1", kDACSourceAPFI1},     {"ao0", kDACSourceAO0},
                                         {"ao1", kDACSourceAO1},         {"ao2", kDACSourceAO2},
                                         {"ao3", kDACSourceAO3},         {"AOGND", kDACSourceGround}};

// In the order of tRole.
struct tSourceRole {
    i32 selectionID, terminalID, valueID;
    tDACSource usualCode;
    std::span<const tVoltageCode> codes;
    std::span<const f64> tAOCapabilityRecord::* voltages;
    std::span<const std::string_view> tAOCapabilityRecord::* terminals;
};
constexpr tSourceRole kSourceRoles[]{
    {kAOReferenceSource, kAOExternalReferenceSource, kAOReferenceValue, kDACSource10V, kReferenceCodes,
     &tAOCapabilityRecord::internalReferences, &tAOCapabilityRecord::externalReferenceSources},
    {kAOOffsetSource, kAOExternalOffsetSource, kAOOffsetValue, kDACSourceGround, kOffsetCodes,
     &tAOCapabilityRecord::internalOffsets, &tAOCapabilityRecord::externalOffsetSources},
};

tDACSource lookupSourceTerminalCode(std::string_view name, tStatus2& status) {
    const auto* const row = std::ranges::find(kTerminalCodes, name, &tTerminalCode::name);
    if (row != std::end(kTerminalCodes))
        return row->code;
    raise(status, kStatusInconsistent);
    return kDACSourceGround;
}

bool isOutputOf(u32 channel, tDACSource code) {
    return code >= kDACSourceAO0 && static_cast<u32>(code - kDACSourceAO0) == channel;
}

}  // namespace

tDACSourceSubExpert::tDACSourceSubExpert(tRole role, const tAOBoard* device, u32 channel)
    : selection(kSourceRoles[role].selectionID),
      terminal(kSourceRoles[role].terminalID),
      value(kSourceRoles[role].valueID),
      role_(role),
      device_(device),
      channel_(channel),
      code_(kSourceRoles[role].usualCode) {}

std::span<const f64> tDACSourceSubExpert::getInternalVoltages() const {
    return device_->getOutput().*kSourceRoles[role_].voltages;
}

std::span<const std::string_view> tDACSourceSubExpert::getExternalSources() const {
    return device_->getOutput().*kSourceRoles[role_].terminals;
}

// ---- Terminals

// No DAC can take its own output.
void tDACSourceSubExpert::resolveTerminal(tStatus2& status) {
    terminal.forgetCoercion(status);
    value.forgetCoercion(status);
    code_ = kSourceRoles[role_].usualCode;
    if (!isExternal())
        return;
    if (!value.isUserSet(status))
        return raise(status, kStatusExternalValueNotSet, tReport().attribute(selection));

    tryAllocate(&status.code, [&] {
        tName fullName;
        const tName requested = findLocalName(fullName, status);
        std::vector<tName> allowed;
        for (const std::string_view source : getExternalSources()) {
            const tDACSource code = lookupSourceTerminalCode(source, status);
            if (isOutputOf(channel_, code))
                continue;
            const tName name = std::u16string(source.begin(), source.end());
            if (name == requested) {
                code_ = code;
                terminal.setCoercedValue(fullName, status);
                return;
            }
            allowed.push_back(buildSourceTerminalName(name, status));
        }
        raise(status, kStatusValueOutOfRange,
              tDiscreteRangeErrorDescription(terminal.getUserValue(), terminal.getID(), allowed));
    });
}

// What this board calls the user's terminal; empty for one of another device.
tName tDACSourceSubExpert::findLocalName(tName& fullName, tStatus2& status) const {
    const tName& requested = terminal.getUserValue();
    const tTerminalNamePair pair = splitTerminalName(requested, status);
    if (hasTerminal(pair, *device_->board, status)) {
        fullName = pair.device ? requested : buildSourceTerminalName(pair.terminal, status);
        return matchTerminalPattern(pair, device_->guid, *device_->terminals, status) ? pair.terminal
                                                                                      : tName();
    }
    tGUID owner;
    std::string localName;
    device_->terminals->parseTerminalName(requested, device_->guid, owner, localName, status);
    if (owner != device_->guid)
        return {};
    const tName name = std::u16string(localName.begin(), localName.end());
    device_->terminals->expandTerminalName(name, device_->guid, fullName, status);
    return name;
}

// An output is written as a physical channel, "Dev1/ao0"; any other source as a terminal, "/Dev1/APFI0".
tName tDACSourceSubExpert::buildSourceTerminalName(const tName& localName, tStatus2& status) const {
    const tTerminalNamePair pair{localName, std::nullopt};
    if (hasTerminal(pair, *device_->board, status))
        return buildTerminalName(pair, device_->guid, *device_->terminals, status);
    tName fullName;
    device_->terminals->expandTerminalName(localName, device_->guid, fullName, status);
    return fullName;
}

// ---- Voltages

f64 tDACSourceSubExpert::coerceValue(tStatus2& status) {
    const f64 requested = value.getUserValue();
    if (isExternal()) {
        const auto [high, low] = device_->getOutput().externalRange;
        if (requested < low || requested > high)
            raise(status, kStatusValueOutOfRange,
                  tContinuousRangeErrorDescription(requested, value.getID(), low, high));
        return requested;
    }
    for (const f64 volts : getInternalVoltages()) {
        if (approximatelyEqual(volts, requested)) {
            value.setCoercedValue(volts, status);
            return volts;
        }
    }
    raise(status, kStatusValueOutOfRange,
          tDiscreteRangeErrorDescription(requested, value.getID(), getInternalVoltages()));
    return requested;
}

void tDACSourceSubExpert::resolveVoltage(tStatus2& status) {
    if (status.code < 0 || isExternal())
        return;
    for (const tVoltageCode& row : kSourceRoles[role_].codes) {
        if (approximatelyEqual(row.volts, value.getCoercedValue())) {
            code_ = row.code;
            return;
        }
    }
    raise(status, kStatusInconsistent);
}

}  // namespace nSylX100
