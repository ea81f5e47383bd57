#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"

// Digital lines and physical channels of every model.
namespace nSylRLP100::nBoards {

// ---- Digital ports ----

inline constexpr std::string_view kCDIOSupervisor = "nSylR100::tCDIOImmedDigSupervisor";
inline constexpr std::string_view kFixedSupervisor = "nSylR100::tTarsel37PinDigSupervisor";

inline constexpr tDigitalPort kLegPorts[] = {{8, ""}};
inline constexpr tDigitalPort kLplPorts[] = {{8, kCDIOSupervisor, true}};
inline constexpr tDigitalPort kR784Ports[] = {{6, kFixedSupervisor}, {4, kFixedSupervisor}};
inline constexpr tDigitalPort kR754Ports[] = {{8, kCDIOSupervisor, true},
                                              {16, "nSylR100::tTarselPFIDigSupervisor"}};

inline constexpr tDIORecord kLegDIO{.ports = kLegPorts};  // R740, R741, R773
inline constexpr tDIORecord kLplDIO{.ports = kLplPorts};  // the other older boards
inline constexpr tDIORecord kR784DIO{.ports = kR784Ports};
inline constexpr tDIORecord kR754DIO{
    .capabilityCode = 1, .ports = kR754Ports, .hasChassisLink = true, .powerUpMode = 1};

inline constexpr tCDIOClassNames kCDIOClassNames{
    .inputDMATap = "nSylR100::tBaseCDIDMATapSupervisor",
    .inputFIFO = "nSylR100::tBaseCDIFIFOSupervisor",
    .inputInterruptTap = "nSylR100::tBaseCDIInterruptTapSupervisor",
    .inputImmediateTap = "nSylR100::tBaseCDIImmediateTapSupervisor",
    .outputDMATap = "nSylR100::tBaseCDODMATapSupervisor",
    .outputFIFO = "nSylR100::tBaseCDOFIFOSupervisor",
    .outputInterruptTap = "nSylR100::tBaseCDOInterruptTapSupervisor",
    .outputImmediateTap = "nSylR100::tBaseCDOImmediateTapSupervisor"};
inline constexpr tCDIORecord kQRTCDIO{
    .fifoSize = 0x7FC, .canRegenerateFromFIFO = false, .classNames = &kCDIOClassNames};
inline constexpr tCDIORecord kTarselCDIO{
    .fifoSize = 0x7FF, .canRegenerateFromFIFO = true, .classNames = &kCDIOClassNames};

// ---- Analog channels ----

// Indices of terminalConfigurationCode and usageTypeCode.
inline constexpr u32 kDifferential[] = {0};
inline constexpr u32 kPseudodifferential[] = {1};
inline constexpr u32 kOutputTerminal[] = {2};
inline constexpr u32 kInputUsages[] = {0, 2, 3, 5, 6, 7, 8, 10, 13};
inline constexpr u32 kOutputUsages[] = {15};

constexpr std::array<tPhysicalChannelEntry, 8> makeInputs(std::span<const u32> terminals, u32 couplings) {
    std::array<tPhysicalChannelEntry, 8> entries;
    constexpr std::u16string_view kNames[] = {u"ai0", u"ai1", u"ai2", u"ai3", u"ai4", u"ai5", u"ai6", u"ai7"};
    for (i32 i = 0; i < 8; ++i)
        entries[i] = {.name = kNames[i],
                      .terminalConfigurations = terminals,
                      .usageTypes = kInputUsages,
                      .expertName = "nSylX100::tAIDeviceExpert",
                      .keyA = i,
                      .keyB = 8 + i,
                      .couplings = couplings};
    return entries;
}
inline constexpr auto kLegInputs =
    makeInputs(kPseudodifferential, tPhysicalChannelEntry::kDCCoupling | tPhysicalChannelEntry::kACCoupling);
inline constexpr auto kInputs = makeInputs(kDifferential, tPhysicalChannelEntry::kDCCoupling);

constexpr std::array<tPhysicalChannelEntry, 4> makeOutputs() {
    std::array<tPhysicalChannelEntry, 4> entries;
    constexpr std::u16string_view kNames[] = {u"ao0", u"ao1", u"ao2", u"ao3"};
    for (i32 i = 0; i < 4; ++i)
        entries[i] = {.name = kNames[i],
                      .terminalConfigurations = kOutputTerminal,
                      .usageTypes = kOutputUsages,
                      .expertName = "nSylX100::tAODeviceExpert",
                      .keyA = i};
    return entries;
}
inline constexpr auto kOutputs = makeOutputs();

// Each input has two pins side by side; its second terminal is numbered 8 higher.
constexpr std::array<tPinRecord, 16> makePins(u32 channels) {
    std::array<tPinRecord, 16> pins{};
    for (u32 i = 0; i < channels; ++i) {
        pins[i] = {static_cast<i32>(i), u"", static_cast<i32>(2 * i + 1)};
        pins[channels + i] = {static_cast<i32>(8 + i), u"", static_cast<i32>(2 * i + 2)};
    }
    return pins;
}
inline constexpr auto kPins = makePins(8);
inline constexpr auto kR784Pins = makePins(4);

// ---- Digital channels: a port, then its lines ----

inline constexpr u32 kLineInput[] = {31};
inline constexpr u32 kLineOutput[] = {32};
inline constexpr u32 kLineBoth[] = {31, 32};

inline constexpr std::u16string_view kPort0Lines[] = {u"port0/line0", u"port0/line1", u"port0/line2",
                                                      u"port0/line3", u"port0/line4", u"port0/line5",
                                                      u"port0/line6", u"port0/line7"};
inline constexpr std::u16string_view kPort1Lines[] = {u"port1/line0", u"port1/line1", u"port1/line2",
                                                      u"port1/line3", u"port1/line4", u"port1/line5",
                                                      u"port1/line6", u"port1/line7"};
inline constexpr std::u16string_view kPort2Lines[] = {u"port2/line0", u"port2/line1", u"port2/line2",
                                                      u"port2/line3", u"port2/line4", u"port2/line5",
                                                      u"port2/line6", u"port2/line7"};
inline constexpr std::string_view kPFINames[] = {"PFI0",  "PFI1",  "PFI2",  "PFI3", "PFI4",  "PFI5",
                                                 "PFI6",  "PFI7",  "PFI8",  "PFI9", "PFI10", "PFI11",
                                                 "PFI12", "PFI13", "PFI14", "PFI15"};

struct tPortNames {
    std::u16string_view port;
    std::span<const std::u16string_view> lines;
    std::string_view expert;
    std::span<const u32> usages;
    i32 number;         // the board's own numbers: "port2" of the R754 is the second half
    i32 firstLine = 0;  // of its port 1
    std::span<const std::string_view> aliases = {};  // by line
};

// Appends to a list of exactly as many entries as the ports fill.
template <std::size_t N>
constexpr std::array<tPhysicalChannelEntry, N> makePorts(std::initializer_list<tPortNames> ports) {
    std::array<tPhysicalChannelEntry, N> entries;
    auto next = entries.begin();
    for (const tPortNames& port : ports) {
        *next++ = {.name = port.port,
                   .keyA = port.number,
                   .keyB = port.firstLine,
                   .isPort = true,
                   .lineNames = port.lines};
        for (u32 i = 0; i < port.lines.size(); ++i)
            *next++ = {.name = port.lines[i],
                       .usageTypes = port.usages,
                       .expertName = port.expert,
                       .isLine = true,
                       .keyA = port.number,
                       .keyB = port.firstLine + static_cast<i32>(i),
                       .alias = i < port.aliases.size() ? port.aliases[i] : std::string_view()};
    }
    return entries;
}
inline constexpr auto kLegLines =
    makePorts<9>({{u"port0", kPort0Lines, "nKvDigX100::tDigDeviceExpert", kLineBoth, 0}});
inline constexpr auto kLplLines =
    makePorts<9>({{u"port0", kPort0Lines, "nSylX100::tCDIODeviceExpert", kLineBoth, 0}});
inline constexpr auto kR754Lines = makePorts<27>({
    {u"port0", kPort0Lines, "nSylX100::tCDIODeviceExpert", kLineBoth, 0},
    {u"port1", kPort1Lines, "nSylX100::tCDIODeviceExpert", kLineBoth, 1, 0, kPFINames},
    {u"port2", kPort2Lines, "nSylX100::tCDIODeviceExpert", kLineBoth, 1, 8, std::span(kPFINames).subspan(8)},
});
inline constexpr auto kR784Lines = makePorts<12>({
    {u"port0", std::span(kPort0Lines).first(6), "nSylX100::tVaroDigDeviceExpert", kLineInput, 0, 0,
     kPFINames},
    {u"port1", std::span(kPort1Lines).first(4), "nSylX100::tNonTristatingDigDeviceExpert", kLineOutput, 1, 0,
     std::span(kPFINames).subspan(6)},
});

// ---- Counters: configured by no expert of this module, except for the frequency output ----

inline constexpr u32 kCounterUsages[] = {17, 18, 19, 20, 21, 22, 23, 24, 28, 29, 30};
inline constexpr u32 kFrequencyUsages[] = {28};
inline constexpr tPhysicalChannelEntry kCounters[] = {
    {.name = u"ctr0", .usageTypes = kCounterUsages, .keyA = 0},
    {.name = u"ctr1", .usageTypes = kCounterUsages, .keyA = 1},
    {.name = u"freqout",
     .usageTypes = kFrequencyUsages,
     .expertName = "nSylX100::tTarselFREQOUTDeviceExpert"},
};

// ---- Records ----

constexpr tPhysicalChannelDescriptor makeQRTChannels(std::span<const tPhysicalChannelEntry> inputs,
                                                     u32 outputCount,
                                                     std::span<const tPhysicalChannelEntry> lines) {
    return {.aiChannels = inputs,
            .aoChannels = std::span(kOutputs).first(outputCount),
            .digitalChannels = lines,
            .counterChannels = std::span(kCounters).first(2),
            .aiPins = kPins};
}
inline constexpr auto kR740Channels = makeQRTChannels(std::span(kLegInputs).first(4), 2, kLegLines);
inline constexpr auto kR741Channels = makeQRTChannels(std::span(kLegInputs).first(2), 2, kLegLines);
inline constexpr auto kLplChannels = makeQRTChannels(std::span(kLegInputs).first(4), 2, kLplLines);
inline constexpr auto kPell4Channels = makeQRTChannels(std::span(kInputs).first(4), 0, kLplLines);
inline constexpr auto kPell8Channels = makeQRTChannels(kInputs, 0, kLplLines);
inline constexpr auto kR773Channels = makeQRTChannels(kInputs, 0, kLegLines);
inline constexpr tPhysicalChannelDescriptor kR784Channels{.aiChannels = std::span(kInputs).first(4),
                                                          .aoChannels = kOutputs,
                                                          .digitalChannels = kR784Lines,
                                                          .counterChannels = kCounters,
                                                          .aiPins = std::span(kR784Pins).first(8),
                                                          .hasIsolatedGround = true};
inline constexpr tPhysicalChannelDescriptor kR754Channels{.aiChannels = std::span(kInputs).first(4),
                                                          .aoChannels = std::span(kOutputs).first(2),
                                                          .digitalChannels = kR754Lines,
                                                          .counterChannels = kCounters,
                                                          .aiPins = kPins};

}  // namespace nSylRLP100::nBoards
