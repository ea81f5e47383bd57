#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/boards/inputPoints.h"
#include "kvvarorlp/boards/terminalNames.h"

// Analog input of every model.
namespace nSylRLP100::nBoards {

inline constexpr u32 kNoLimit = 0xFFFFFFFF;

// ---- Ranges ----

inline constexpr const tScaledRange* kLegRanges[] = {&k50V, &k20V, &k10V, &k5V, &k2V, &k1V, &k500mV, &k200mV};
inline constexpr const tScaledRange* kPellRanges[] = {&k10V, &k5V, &k2500mV, &k1250mV};
inline constexpr const tScaledRange* kNPRanges[] = {&k5V};
inline constexpr const tScaledRange* kTarselRanges[] = {&k10V, &k5V, &k2V, &k1V};

inline constexpr tRangeCode kLegCodes[] = {{&k50V, 10}, {&k20V, 11}, {&k10V, 1},   {&k5V, 2},
                                           {&k2V, 3},   {&k1V, 4},   {&k500mV, 5}, {&k200mV, 6}};
inline constexpr tRangeCode kPellCodes[] = {{&k10V, 8}, {&k5V, 4}, {&k2500mV, 2}, {&k1250mV, 1}};
inline constexpr tRangeCode kTarselCodes[] = {{&k10V, 0}, {&k5V, 1}, {&k2V, 2}, {&k1V, 3}};

inline constexpr tAIRangeTable kLegRangeTable{kLegRanges, kLegCodes, {}};
inline constexpr tAIRangeTable kPellRangeTable{kPellRanges, kPellCodes, {}};
inline constexpr tAIRangeTable kNPRangeTable{kNPRanges, kLegCodes, {}};
inline constexpr tAIRangeTable kTarselRangeTable{kTarselRanges, kTarselCodes, {}};

// ---- Input sources ----

inline constexpr tInputSource kExternal{nTerminal::kExternalChannel};
inline constexpr tInputSource kGround{nTerminal::kGroundChannel, kPointGround, kPointGround};
inline constexpr tInputSource kReference{u"_calref_vs_aignd", kPointReference, kPointGround};
inline constexpr tInputSource kMiddle{u"_calSrcMid_vs_aignd", kPointMiddlePWM, kPointGround};
inline constexpr tInputSource kHigh{u"_calSrcHi_vs_aignd", kPointHighPWM, kPointGround};
inline constexpr tInputSource kReferenceToHigh{u"_calref_vs_calSrcHi", kPointReference, kPointHighPWM};
inline constexpr tInputSource kMiddleToHigh{u"_calSrcMid_vs_calSrcHi", kPointMiddlePWM, kPointHighPWM};
inline constexpr tInputSource kHighToHigh{u"_calSrcHi_vs_calSrcHi", kPointHighPWM, kPointHighPWM};
inline constexpr tInputSource kGroundToHigh{u"_aignd_vs_calSrcHi", kPointGround, kPointHighPWM};

inline constexpr tInputSource kLegSources[] = {
    kExternal,
    {u"_aognd_vs_aognd", kPointOutputGround, kPointOutputGround},
    {u"_aognd_vs_aignd", kPointOutputGround, kPointGround},
    {u"_ao0_vs_aognd", kPointOutput0, kPointOutputGround},
    {u"_ao1_vs_aognd", kPointOutput1, kPointOutputGround},
    {u"_calref_vs_calref", kPointReference, kPointReference},
    kReference,
    {u"_ao0_vs_calref", kPointOutput0, kPointReference},
    {u"_ao1_vs_calref", kPointOutput1, kPointReference},
};
inline constexpr tInputSource kPellSources[] = {kExternal,     kGround,     kReference,
                                                kMiddle,       kHigh,       kReferenceToHigh,
                                                kMiddleToHigh, kHighToHigh, kGroundToHigh};
inline constexpr tInputSource kR773Sources[] = {kExternal,        kGround,     kReference,   kHigh,
                                                kReferenceToHigh, kHighToHigh, kGroundToHigh};
inline constexpr tInputSource kR784Sources[] = {
    kExternal,     kGround,          kReference,  kHigh,
    kGroundToHigh, kReferenceToHigh, kHighToHigh, {u"_aoX_vs_aognd", kPointOwnOutput, kPointOutputGround}};
inline constexpr tInputSource kR754Sources[] = {kExternal,
                                                kGround,
                                                kReference,
                                                kHigh,
                                                kMiddle,
                                                kGroundToHigh,
                                                kReferenceToHigh,
                                                {u"_ao0_vs_aognd", kPointOutput0, kPointOutputGround},
                                                {u"_ao1_vs_aognd", kPointOutput1, kPointOutputGround}};

// ---- Front ends ----

inline constexpr tAISettleTimes kLegSettleTimes{.rangeChange = 20,
                                                .toInternalSource = 20,
                                                .toConnector = 100,
                                                .configurationChange = 20,
                                                .highRangeChange = 2000,
                                                .couplingChange = 2000};
inline constexpr tAISettleTimes kLplSettleTimes{.rangeChange = 20,
                                                .toInternalSource = 20,
                                                .toConnector = 100,
                                                .configurationChange = 20,
                                                .highRangeChange = 2000,
                                                .couplingChange = 2000,
                                                .filterDelay = 100};
inline constexpr tAISettleTimes kSettleTimes{
    .rangeChange = 20, .toInternalSource = 100, .toConnector = 100, .configurationChange = 20};

inline constexpr f64 kR745Cutoffs[] = {50'000, 500'000};
inline constexpr f64 kR750Cutoffs[] = {100'000};

inline constexpr tAIFrontEndCaps kLegFrontEnd{.sources = kLegSources,
                                              .sourceSwitching = tSourceSwitching::kEachInput,
                                              .settleTimes = &kLegSettleTimes,
                                              .limits = {42, -42},
                                              .ranges = &kLegRangeTable};
inline constexpr tAIFrontEndCaps kR745FrontEnd{.sources = kLegSources,
                                               .settleTimes = &kLplSettleTimes,
                                               .filterCutoffs = kR745Cutoffs,
                                               .limits = {42, -42},
                                               .ranges = &kLegRangeTable};
inline constexpr tAIFrontEndCaps kR750FrontEnd{.sources = kLegSources,
                                               .settleTimes = &kLplSettleTimes,
                                               .filterCutoffs = kR750Cutoffs,
                                               .limits = {42, -42},
                                               .ranges = &kLegRangeTable};
inline constexpr tAIFrontEndCaps kPellFrontEnd{
    .sources = kPellSources, .settleTimes = &kSettleTimes, .limits = {10, -10}, .ranges = &kPellRangeTable};
inline constexpr tAIFrontEndCaps kR773FrontEnd{
    .sources = kR773Sources, .settleTimes = &kSettleTimes, .limits = {5, -5}, .ranges = &kNPRangeTable};
inline constexpr tAIFrontEndCaps kR784FrontEnd{.sources = kR784Sources,
                                               .sourceSwitching = tSourceSwitching::kOneForAll,
                                               .settleTimes = &kSettleTimes,
                                               .limits = {10, -10},
                                               .ranges = &kTarselRangeTable};
inline constexpr tAIFrontEndCaps kR754FrontEnd{.sources = kR754Sources,
                                               .sourceSwitching = tSourceSwitching::kOneForAll,
                                               .settleTimes = &kSettleTimes,
                                               .limits = {10, -10},
                                               .ranges = &kTarselRangeTable};

// ---- Converters ----

// clang-format off
//                                                  bits  lag  divisor            output  pulse  board set-up
inline constexpr tAIConverterParameters kR740Parameters{12, 3,  4, 20'000,             1, 2};
inline constexpr tAIConverterParameters kR745Parameters{12, 2,  2,  1'000,             1, 2,  2, 2};
inline constexpr tAIConverterParameters kR750Parameters{16, 0, 25, kNoLimit,           0, 1,  2, 25};
inline constexpr tAIConverterParameters kR752Parameters{16, 0, 40, kNoLimit,           0, 1,  1, 40};
inline constexpr tAIConverterParameters kR762Parameters{14, 0,  8, kNoLimit,           0, 1,  1, 8};
inline constexpr tAIConverterParameters kR773Parameters{16, 0, 80, kNoLimit,           0, 1};
inline constexpr tAIConverterParameters kR784Parameters{16, 0, 80, kNoLimit,           0, 1};
inline constexpr tAIConverterParameters kR754Parameters{16, 0,  5, kNoLimit,           0, 1};

inline constexpr tAIConverterRecord kR740Converter{&kR740Parameters, &kLegFrontEnd,   4,  4};
inline constexpr tAIConverterRecord kR745Converter{&kR745Parameters, &kR745FrontEnd,  2,  2};
inline constexpr tAIConverterRecord kR750Converter{&kR750Parameters, &kR750FrontEnd, 25, 25};
inline constexpr tAIConverterRecord kR752Converter{&kR752Parameters, &kPellFrontEnd, 40, 40};
inline constexpr tAIConverterRecord kR762Converter{&kR762Parameters, &kPellFrontEnd,  8,  8};
inline constexpr tAIConverterRecord kR773Converter{&kR773Parameters, &kR773FrontEnd, 80, 80};
inline constexpr tAIConverterRecord kR784Converter{&kR784Parameters, &kR784FrontEnd, 80, 80};
inline constexpr tAIConverterRecord kR754Converter{&kR754Parameters, &kR754FrontEnd,  5,  5};
// clang-format on

// ---- Timing ----

inline constexpr tAIChipOptions kChipOptions{.localMuxClockOutputSelect = 3,
                                             .scanInProgressOutputSelect = 3,
                                             .scTerminalCountOutputSelect = 0,
                                             .aiFreqPolarity = 0,
                                             .convertPulseTimebase = 0,
                                             .options = {}};

inline constexpr tAITimingRecord kQRTTiming{.startDelay = {2, 1 << 24},
                                            .sampleClockDivisor = {2, 1 << 24},
                                            .scanCount = {2, 1 << 24},
                                            .postTriggerCount = {2, 1 << 24},
                                            .chipOptions = &kChipOptions};
inline constexpr tAITimingRecord kTarselTiming{.startDelay = {2, kNoLimit},
                                               .sampleClockDivisor = {2, kNoLimit},
                                               .scanCount = {2, kNoLimit},
                                               .postTriggerCount = {2, kNoLimit}};

// ---- FIFOs ----

inline constexpr std::string_view kMemoryDetectImage = "kvpelm/kvpelm03.cfg";
inline constexpr tFPGAImage kInputImage{"kvpelm/kvpelm04.cfg"};
inline constexpr tFPGAWindow kInputWindow{.programMode = 1,
                                          .offset = 0x200,
                                          .blockSizeInBytes = 32,
                                          .unitSizeInBytes = 4,
                                          .image = &kInputImage,
                                          .memoryDetectImageName = kMemoryDetectImage,
                                          .halfLevelInBytes = 4096};

inline constexpr tAIFIFORecord kLegFIFO{.sizeInBytes = 0x4000};
inline constexpr tAIFIFORecord k64MiBFIFO{.sizeInBytes = 0x4000000, .inputWindow = &kInputWindow};
inline constexpr tAIFIFORecord k32MiBFIFO{.sizeInBytes = 0x2000000, .inputWindow = &kInputWindow};
inline constexpr tAIFIFORecord kR762FIFO{
    .sizeInBytes = 0x2000000, .isLeftJustified = true, .inputWindow = &kInputWindow};
inline constexpr tAIFIFORecord kR763FIFO{
    .sizeInBytes = 0x4000000, .isLeftJustified = true, .inputWindow = &kInputWindow};
inline constexpr tAIFIFORecord kR773FIFO{.sizeInBytes = 0xFF0};
inline constexpr tAIFIFORecord kR784FIFO{.sizeInBytes = 0x3FFC};
inline constexpr tAIFIFORecord kR754FIFO{.sizeInBytes = 0x7FFC};

// ---- Analog triggers ----

inline constexpr std::u16string_view kTriggerInput[] = {nTerminal::kPFI[0]};

constexpr tAnalogTriggerRecord makeQRTTrigger(tAnalogTriggerRecord::tKind kind, u32 resolution,
                                              bool hasInput) {
    tAnalogTriggerRecord record{.kind = kind,
                                .resolution = resolution,
                                .hasExternalInput = hasInput,
                                .supervisorName = "nSylR100::tBaseAnalogTriggerSupervisor",
                                .chipExpertName = "nSylX100::tQRTAnalogTriggerSubExpert"};
    if (hasInput) {
        record.externalRange = {10, -10};
        record.sources = kTriggerInput;
    }
    return record;
}
inline constexpr tAnalogTriggerRecord kLegTrigger = makeQRTTrigger(tAnalogTriggerRecord::kDAC, 8, true);
inline constexpr tAnalogTriggerRecord kR745Trigger = makeQRTTrigger(tAnalogTriggerRecord::kCode, 8, true);
inline constexpr tAnalogTriggerRecord kR750Trigger = makeQRTTrigger(tAnalogTriggerRecord::kCode, 12, true);
inline constexpr tAnalogTriggerRecord kPellTrigger =
    makeQRTTrigger(tAnalogTriggerRecord::kCoarseFineDACs, 8, false);
inline constexpr tAnalogTriggerRecord kR754Trigger{
    .kind = tAnalogTriggerRecord::kCode,
    .resolution = 10,
    .hasInvertedCodes = true,
    .startsInverted = true,
    .supervisorName = "nSylR100::tBaseAnalogTriggerSupervisor",
    .chipExpertName = "nSylX100::tTarselAnalogTriggerSubExpert",
    .settlingTime = 1000};

// ---- Records ----

constexpr tAIPrimitiveClassNames makeAIClassNames(std::string_view immediateTap,
                                                  std::string_view sampleOutputExpert) {
    return {.converter = "nSylR100::tBaseAIADCSupervisor",
            .fifo = "nSylR100::tBaseAIDeviceFIFOSupervisor",
            .dmaTap = "nSylR100::tBaseAIDMATapSupervisor",
            .immediateTap = immediateTap,
            .immediateDMATap = "nSylR100::tAIImmediateDMATapSupervisor",
            .interruptTap = "nSylR100::tBaseAIInterruptTapSupervisor",
            .frontEnd = "nSylR100::tBaseAIScanningFrontEndSupervisor",
            .subsystem = "nSylR100::tBaseAISubsystemSupervisor",
            .timingController = "nSylR100::tBaseAITimingControllerSupervisor",
            .waitForSampleClock = "nSylR100::tBaseAIWFNSCSupervisor",
            .timingExpert = "nSylX100::tAISampleLevelTimingExpert",
            .sampleOutputExpert = sampleOutputExpert};
}
inline constexpr tAIPrimitiveClassNames kQRTAIClassNames =
    makeAIClassNames("nSylR100::tAIImmediateTapSupervisor", "nSylX100::tQRTSampleOutputRouteExpert");
inline constexpr tAIPrimitiveClassNames kTarselAIClassNames = makeAIClassNames(
    "nSylR100::tTarselSylvarAIImmediateTapSupervisor", "nSylX100::tTarselSampleOutputRouteExpert");

constexpr tAIRecord makeQRTInput(u32 channelCount, const tAIConverterRecord& converter,
                                 const tAIFIFORecord& fifo, const tAnalogTriggerRecord& analogTrigger) {
    return {.channelCount = channelCount,
            .converter = &converter,
            .timing = &kQRTTiming,
            .fifo = &fifo,
            .analogTrigger = &analogTrigger,
            .classNames = &kQRTAIClassNames};
}
// clang-format off
inline constexpr tAIRecord kR740Input = makeQRTInput(4, kR740Converter, kLegFIFO,   kLegTrigger);
inline constexpr tAIRecord kR741Input = makeQRTInput(2, kR740Converter, kLegFIFO,   kLegTrigger);
inline constexpr tAIRecord kR745Input = makeQRTInput(4, kR745Converter, k64MiBFIFO, kR745Trigger);
inline constexpr tAIRecord kR750Input = makeQRTInput(4, kR750Converter, k64MiBFIFO, kR750Trigger);
inline constexpr tAIRecord kR752Input = makeQRTInput(4, kR752Converter, k32MiBFIFO, kPellTrigger);
inline constexpr tAIRecord kR753Input = makeQRTInput(8, kR752Converter, k64MiBFIFO, kPellTrigger);
inline constexpr tAIRecord kR762Input = makeQRTInput(4, kR762Converter, kR762FIFO,  kPellTrigger);
inline constexpr tAIRecord kR763Input = makeQRTInput(8, kR762Converter, kR763FIFO,  kPellTrigger);
// clang-format on

inline constexpr tAIRecord kR773Input{.channelCount = 8,
                                      .converter = &kR773Converter,
                                      .timing = &kQRTTiming,
                                      .fifo = &kR773FIFO,
                                      .allowsUnbufferedDMA = true,
                                      .allowsSinglePointDMA = true,
                                      .alternativeSampleSizeInBytes = 2,
                                      .hasProgrammableThreshold = true,
                                      .classNames = &kQRTAIClassNames,
                                      .isSinglePointCapable = true};
inline constexpr tAIRecord kR784Input{.channelCount = 4,
                                      .converter = &kR784Converter,
                                      .timing = &kTarselTiming,
                                      .fifo = &kR784FIFO,
                                      .hasPauseTrigger = false,
                                      .allowsUnbufferedDMA = true,
                                      .allowsSinglePointDMA = true,
                                      .alternativeSampleSizeInBytes = 2,
                                      .hasProgrammableThreshold = true,
                                      .classNames = &kTarselAIClassNames,
                                      .isSinglePointCapable = true};
inline constexpr tAIRecord kR754Input{.channelCount = 4,
                                      .converter = &kR754Converter,
                                      .timing = &kTarselTiming,
                                      .fifo = &kR754FIFO,
                                      .analogTrigger = &kR754Trigger,
                                      .hasPauseTrigger = false,
                                      .hasProgrammableThreshold = true,
                                      .classNames = &kTarselAIClassNames};

}  // namespace nSylRLP100::nBoards
