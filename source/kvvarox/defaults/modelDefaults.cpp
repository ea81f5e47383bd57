#include "kvvarox/defaults/modelDefaults.h"

#include <algorithm>

#include "kvvarorlp/boards/productIDs.h"
#include "kvvarox/defaults/defaultLists.h"

namespace nSylX100 {

namespace nDefaults {
namespace {

using tRow = tAttributeDefault;

// A setter that has one list only.
template <const auto& rows>
constexpr tDefaultRows kJust[]{rows};

// ---- Timing ----

constexpr tDefaultRows kOlderAITiming[]{kMasterTimebase, kClocks,           kAIMaximumRate,
                                        kStartTrigger,   kReferenceTrigger, kPauseTrigger,
                                        kAIOptions,      kSamples,          kAITimingEnd};
constexpr tDefaultRows kNewerAITiming[]{kReferenceClock, kClocks,           kAIMaximumRate,
                                        kStartTrigger,   kReferenceTrigger, kPauseTrigger,
                                        kAIOptions,      kSamples,          kAITimingEnd};
constexpr tDefaultRows kOlderAOTiming[]{kMasterTimebase, kClocks,  kStartTrigger,
                                        kPauseTrigger,   kSamples, kAOTimingEnd};
constexpr tDefaultRows kNewerAOTiming[]{kReferenceClock, kClocks,  kStartTrigger,
                                        kPauseTrigger,   kSamples, kAOTimingEnd};

template <i32 value>
constexpr tRow k10592[]{{kAITimingAttribute10592, value}};
constexpr tRow kDCTriggers[]{
    {kStartTriggerCoupling, kCouplingDC, oneOf<kCouplingDC>},
    {kStartTriggerWindowCoupling, kCouplingDC, oneOf<kCouplingDC>},
    {kReferenceTriggerCoupling, kCouplingDC, oneOf<kCouplingDC>},
    {kReferenceTriggerWindowCoupling, kCouplingDC, oneOf<kCouplingDC>},
    {kPauseTriggerCoupling, kCouplingDC, oneOf<kCouplingDC>},
    {kPauseTriggerWindowCoupling, kCouplingDC, oneOf<kCouplingDC>},
};
constexpr tRow kDigitalTriggers[]{
    {kStartTriggerType, kNoTrigger, oneOf<kDigitalEdge, kNoTrigger>},
    {kReferenceTriggerType, kNoTrigger, oneOf<kDigitalEdge, kNoTrigger>},
    {kPauseTriggerType, kNoTrigger, oneOf<kDigitalLevel, kNoTrigger>},
};
constexpr tRow kNewerClocks[]{
    {kSampleClockTimebaseSource, nTerminal::k20MHzTimebase.data()},
    {kSampleClockDivisor, 20000, between(2u, 4294967295u)},
};
constexpr tRow kNewerAITriggers[]{
    {kPreTriggerSamples, 2, between(2u, 4294967295u)},
    {kPauseTriggerType, kNoTrigger, oneOf<kNoTrigger>},
    {kAITimingAttribute10592, 0},
};
constexpr tRow kAOTerminals[]{
    {kStartTriggerDigitalSource, nTerminal::kPFI[6].data()},
    {kSampleClockSource, nTerminal::kAOSampleClockTimebase.data()},
};
constexpr tRow kNoSinglePoint[]{{kSampleMode, kContinuous, oneOf<kFinite, kContinuous>}};

constexpr tDefaultsSetter kDCTriggerTiming{kOlderAITiming, {k10592<0>, kDCTriggers}};

// ---- Analog input ----

// The defaults that follow from the size of the board's memory, for the device and its channels.
template <u32 samples>
constexpr tRow kAIMemory[]{
    {kInputOnboardBufferSize, samples, between(0u, samples)},
    {kAITransferThreshold, 256, between(6u, samples)},
};
template <tInputDataTransferCondition condition>
constexpr tRow kWithCondition[]{
    {kAITransferCondition, kFIFONotEmpty,
     oneOf<kFIFONotEmpty, kFIFOFull, kFIFOHalfFull, kInputCondition10238, condition>},
};

constexpr f64 kR745Cutoffs[]{50e3, 500e3}, kR750Cutoffs[]{100e3};
constexpr tRow kR745Inputs[]{
    {kAIFilterEnable, 0},
    {kAIFilterCutoff, 50e3, listed(kR745Cutoffs, kRoundUp)},
};
constexpr tRow kR750Inputs[]{
    {kAIFilterEnable, 0},
    {kAIFilterCutoff, 100e3, listed(kR750Cutoffs, kRoundUp)},
    {kAIResolution, 16.0, oneOf<16.0>},
};

constexpr f64 kR752RangeLows[]{-10, -5, -2.5, -1.25}, kR752RangeHighs[]{1.25, 2.5, 5, 10};
constexpr const char16_t* kR752Sources[]{
    u"_external_channel",      u"_aignd_vs_aignd",       u"_calref_vs_aignd",
    u"_calSrcMid_vs_aignd",    u"_calSrcHi_vs_aignd",    u"_calref_vs_calSrcHi",
    u"_calSrcMid_vs_calSrcHi", u"_calSrcHi_vs_calSrcHi", u"_aignd_vs_calSrcHi"};
constexpr tRow kR752Inputs[]{
    {kAIRangeLow, -10.0, listed(kR752RangeLows, kRoundDown)},
    {kAIRangeHigh, 10.0, listed(kR752RangeHighs, kRoundUp)},
    {kAIDeviceLimitLow, -10.0, oneOf<-10.0>},
    {kAIDeviceLimitHigh, 10.0, oneOf<10.0>},
    {kAIResolution, 16.0, oneOf<16.0>},
    {kAIInputSource, u"_external_channel", listed(kR752Sources)},
};
constexpr tRow k14Bits[]{
    {kAIResolution, 14.0, oneOf<14.0>},
    {kAIDataJustification, kLeftJustified, oneOf<kLeftJustified>},
};

constexpr f64 kR773RangeLows[]{-5}, kR773RangeHighs[]{5};
constexpr const char16_t* kR773Sources[]{
    u"_external_channel",   u"_aignd_vs_aignd",       u"_calref_vs_aignd",  u"_calSrcHi_vs_aignd",
    u"_calref_vs_calSrcHi", u"_calSrcHi_vs_calSrcHi", u"_aignd_vs_calSrcHi"};
constexpr tRow kR773Inputs[]{
    {kAIMinimum, -5.0, kAnyNumber},
    {kAIMaximum, 5.0, kAnyNumber},
    {kAIRangeLow, -5.0, listed(kR773RangeLows, kRoundDown)},
    {kAIRangeHigh, 5.0, listed(kR773RangeHighs, kRoundUp)},
    {kAIDeviceLimitLow, -5.0, oneOf<-5.0>},
    {kAIDeviceLimitHigh, 5.0, oneOf<5.0>},
    {kAIResolution, 16.0, oneOf<16.0>},
    {kAIInputSource, u"_external_channel", listed(kR773Sources)},
};

constexpr f64 kR784RangeLows[]{-10, -5, -2, -1}, kR784RangeHighs[]{1, 2, 5, 10};
constexpr const char16_t* kR784Sources[]{
    u"_external_channel",  u"_aignd_vs_aignd",     u"_calref_vs_aignd",      u"_calSrcHi_vs_aignd",
    u"_aignd_vs_calSrcHi", u"_calref_vs_calSrcHi", u"_calSrcHi_vs_calSrcHi", u"_aoX_vs_aognd"};
constexpr tRow kR784Inputs[]{
    {kAIRangeLow, -10.0, listed(kR784RangeLows, kRoundDown)},
    {kAIRangeHigh, 10.0, listed(kR784RangeHighs, kRoundUp)},
    {kAIDeviceLimitLow, -10.0, oneOf<-10.0>},
    {kAIDeviceLimitHigh, 10.0, oneOf<10.0>},
    {kAIResolution, 16.0, oneOf<16.0>},
    {kAIInputSource, u"_external_channel", listed(kR784Sources)},
};

constexpr const char16_t* kR754Sources[]{
    u"_external_channel",   u"_aignd_vs_aignd",     u"_calref_vs_aignd",
    u"_calSrcHi_vs_aignd",  u"_calSrcMid_vs_aignd", u"_aignd_vs_calSrcHi",
    u"_calref_vs_calSrcHi", u"_ao0_vs_aognd",       u"_ao1_vs_aognd"};
constexpr tRow kR754Inputs[]{{kAIInputSource, u"_external_channel", listed(kR754Sources)}};

constexpr tExpertDefaultsGroup makeAI(tDefaultRows memory, tDefaultsSetter timing,
                                      tDefaultRows condition = {}, tDefaultRows inputs = {},
                                      tDefaultRows moreInputs = {}) {
    return {
        {kJust<kAIDevice>, {memory}}, timing, {kJust<kAIChannel>, {memory, condition, inputs, moreInputs}}};
}

constexpr u32 k16Mega = 16777216, k32Mega = 33554432;
constexpr tDefaultRows kHolds = kWithCondition<kAfterAcquisition>,
                       kThreshold = kWithCondition<kCustomThreshold>;

constexpr auto kR740AI = makeAI({}, {kOlderAITiming});
constexpr auto kR745AI = makeAI(kAIMemory<k32Mega>, {kOlderAITiming, {k10592<2>}}, kHolds, kR745Inputs);
constexpr auto kR750AI = makeAI(kAIMemory<k32Mega>, {kOlderAITiming, {k10592<0>}}, kHolds, kR750Inputs);
constexpr auto kR752AI = makeAI(kAIMemory<k16Mega>, kDCTriggerTiming, kHolds, kR752Inputs);
constexpr auto kR753AI = makeAI(kAIMemory<k32Mega>, kDCTriggerTiming, kHolds, kR752Inputs);
constexpr auto kR762AI = makeAI(kAIMemory<k16Mega>, kDCTriggerTiming, kHolds, kR752Inputs, k14Bits);
constexpr auto kR763AI = makeAI(kAIMemory<k32Mega>, kDCTriggerTiming, kHolds, kR752Inputs, k14Bits);
constexpr auto kR773AI = makeAI(kAIMemory<2040>, {kOlderAITiming, {k10592<0>, kDCTriggers, kDigitalTriggers}},
                                kThreshold, kR773Inputs);
constexpr auto kR784AI =
    makeAI(kAIMemory<8190>, {kNewerAITiming, {kNewerClocks, kDCTriggers, kDigitalTriggers, kNewerAITriggers}},
           kThreshold, kR784Inputs);
constexpr auto kR754AI =
    makeAI(kAIMemory<16382>, {kNewerAITiming, {kNewerClocks, kDCTriggers, kNewerAITriggers}}, kThreshold,
           kR784Inputs, kR754Inputs);

constexpr tRow kWithACCoupling[]{
    {kAITerminalConfiguration, kPseudodifferentialTerminal, oneOf<kPseudodifferentialTerminal>},
    {kAICoupling, kCouplingDC, kCouplings},
};

struct tAccessoryAIChannelDefaultsEntry {
    u32 couplings;
    tDefaultsSetter setter;
};
constexpr tAccessoryAIChannelDefaultsEntry kAccessoryAIChannelDefaults[]{
    {nSylRLP100::tPhysicalChannelEntry::kDCCoupling, {kJust<kAccessoryAIChannel>}},
    {nSylRLP100::tPhysicalChannelEntry::kDCCoupling | nSylRLP100::tPhysicalChannelEntry::kACCoupling,
     {kJust<kAccessoryAIChannel>, {kWithACCoupling}}},
};

// ---- Analog output ----

template <u32 samples>
constexpr tRow kAOMemory[]{{kOutputOnboardBufferSize, samples, between(0u, samples)}};
constexpr tRow k12BitOutputs[]{{kAOResolution, 12.0, oneOf<12.0>}};
constexpr tRow kNewerOutputs[]{{kAOAllowGroundReference, 0}};

constexpr tExpertDefaultsGroup makeAO(tDefaultRows memory, tDefaultsSetter timing,
                                      tDefaultRows outputs = {}) {
    return {{kJust<kAODevice>, {memory}}, timing, {kJust<kAOChannel>, {outputs}}};
}

constexpr auto kR740AO = makeAO({}, {kOlderAOTiming, {kAOTerminals}});
constexpr auto kR745AO = makeAO(kAOMemory<k32Mega>, {kOlderAOTiming, {kAOTerminals}}, k12BitOutputs);
constexpr auto kR750AO = makeAO(kAOMemory<k32Mega>, {kOlderAOTiming, {kAOTerminals}});
constexpr auto kR784AO =
    makeAO(kAOMemory<8191>, {kNewerAOTiming, {kAOTerminals, kNewerClocks, kDCTriggers, kDigitalTriggers}},
           kNewerOutputs);
constexpr auto kR754AO =
    makeAO(kAOMemory<8191>, {kNewerAOTiming, {kAOTerminals, kNewerClocks, kDCTriggers, kNoSinglePoint}},
           kNewerOutputs);

// ---- Digital lines and frequency output ----

constexpr tRow kR754DigitalMemory[]{
    {kInputOnboardBufferSize, 2047, oneOf<2047u>},
    {kOutputOnboardBufferSize, 2047, oneOf<2047u>},
};
constexpr tExpertDefaultsGroup kOlderCDIO{{kJust<kCDIODevice>}, {kJust<kCDIOTiming>}, {kJust<kCDIOChannel>}};
constexpr tExpertDefaultsGroup kR754CDIO{
    {kJust<kCDIODevice>, {kR754DigitalMemory}}, kOlderCDIO.timing, kOlderCDIO.channel};

// In the order of tCounterOutputTerminal.
constexpr tRow kCounterOutputTerminals[]{{kCOOutputTerminal, nTerminal::kPFI[14].data()},
                                         {kCOOutputTerminal, nTerminal::kPFI[8].data()},
                                         {kCOOutputTerminal, nTerminal::kPFI[5].data()}};
constexpr tDefaultRows kCounterOutputTimingLists[]{kCounterOutputTiming, kCounterOutputReferenceClock};

// ---- The models ----

constexpr tExpertDefaultsGroup kAbsent{};

using namespace nSylRLP100::nProductID;
// clang-format off
constexpr tModelDefaultsEntry kModels[]{
    {kPCI_R740,  kR740AI, kR740AO, kAbsent},
    {kPCI_R741,  kR740AI, kR740AO, kAbsent},
    {kPCI_R745,  kR745AI, kR745AO, kOlderCDIO},
    {kPCI_R750,  kR750AI, kR750AO, kOlderCDIO},
    {kPCI_R752,  kR752AI, kAbsent, kOlderCDIO},
    {kPCI_R753,  kR753AI, kAbsent, kOlderCDIO},
    {kPCI_R762,  kR762AI, kAbsent, kOlderCDIO},
    {kPCI_R763,  kR763AI, kAbsent, kOlderCDIO},
    {kPCI_R773,  kR773AI, kAbsent, kAbsent},
    {kPCI_R784,  kR784AI, kR784AO, kAbsent},
    {kPXI_R745,  kR745AI, kR745AO, kOlderCDIO},
    {kPXI_R750,  kR750AI, kR750AO, kOlderCDIO},
    {kPXI_R752,  kR752AI, kAbsent, kOlderCDIO},
    {kPXI_R753,  kR753AI, kAbsent, kOlderCDIO},
    {kPXI_R762,  kR762AI, kAbsent, kOlderCDIO},
    {kPXI_R763,  kR763AI, kAbsent, kOlderCDIO},
    {kPXI_R773,  kR773AI, kAbsent, kAbsent},
    {kPXIe_R754, kR754AI, kR754AO, kR754CDIO},
};
// clang-format on

}  // namespace
}  // namespace nDefaults

using nSylRLP100::tBoardDescriptor;

const tModelDefaultsEntry* findDefaultsRow(const tBoardDescriptor& board) {
    const auto* row = std::ranges::find(nDefaults::kModels, board.productID, &tModelDefaultsEntry::productID);
    return row != std::end(nDefaults::kModels) ? row : nullptr;
}

const tExpertDefaultsGroup* findAIDefaultsGroup(const tBoardDescriptor& board) {
    const tModelDefaultsEntry* row = findDefaultsRow(board);
    return row != nullptr ? &row->ai : nullptr;
}

const tExpertDefaultsGroup* findAODefaultsGroup(const tBoardDescriptor& board) {
    const tModelDefaultsEntry* row = findDefaultsRow(board);
    return row != nullptr ? &row->ao : nullptr;
}

const tExpertDefaultsGroup* findCDIODefaultsGroup(const tBoardDescriptor& board) {
    const tModelDefaultsEntry* row = findDefaultsRow(board);
    return row != nullptr ? &row->cdio : nullptr;
}

const tDefaultsSetter* findAccessoryAIChannelDefaults(const nSylRLP100::tPhysicalChannelEntry& channel) {
    for (const auto& row : nDefaults::kAccessoryAIChannelDefaults)
        if (row.couplings == channel.couplings)
            return &row.setter;
    return nullptr;
}

void applyAOChannelDefaults(const tBoardDescriptor& board, nKvExpert200::iChannelExpert& channel,
                            tStatus2& status) {
    tChannelExpertAttributeProvider provider(channel);
    if (const tExpertDefaultsGroup* group = findAODefaultsGroup(board))
        group->channel(provider, status);
}

void applyAODeviceDefaults(const tBoardDescriptor& board, iAttributeProvider& device, tStatus2& status) {
    if (const tExpertDefaultsGroup* group = findAODefaultsGroup(board))
        group->device(device, status);
}

void applyAOTimingDefaults(const tBoardDescriptor& board, iAttributeProvider& timing, tStatus2& status) {
    if (const tExpertDefaultsGroup* group = findAODefaultsGroup(board))
        group->timing(timing, status);
}

void setCounterOutputChannelDefaults(tCounterOutputTerminal terminal, iAttributeProvider& provider,
                                     tStatus2& status) {
    const tDefaultRows difference(&nDefaults::kCounterOutputTerminals[static_cast<u32>(terminal)], 1);
    tDefaultsSetter{nDefaults::kJust<nDefaults::kCounterOutputChannel>, {difference}}(provider, status);
}

void setCounterOutputTimingDefaults(bool hasReferenceClock, iAttributeProvider& provider, tStatus2& status) {
    tDefaultsSetter{{nDefaults::kCounterOutputTimingLists, hasReferenceClock ? 2u : 1u}}(provider, status);
}

}  // namespace nSylX100
