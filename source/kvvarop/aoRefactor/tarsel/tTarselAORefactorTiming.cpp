/*
 * Supplies what the shared tAOTimingEngine template needs to know about this ASIC: which field
 * plays which part, the registers' starting values, and the register lists for board options,
 * configuration and selections. There is no timing logic here; the constructor only hands the map,
 * the options, the FIFO and two interrupt sources to the engine. kFields uses designated
 * initializers, which C++ accepts only in the order in which the members are declared.
 */
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorTiming.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;

// clang-format off
constexpr tAOTimingFields<tField, tRegisterID> tTarselAOTimingChip::kFields{
    .gate                     = {kAOGateSource, kAOGatePolarity},
    .startTrigger             = {kAOStartSource, kAOStartPolarity},
    .updateInterval           = {kUISource, kUIPolarity},
    .update                   = {kAOUpdateClock, kAOUpdatePolarity},
    .gateEnable               = kAOGateEnable,
    .softwareGate             = kAOSoftwareGate,
    .updateSourceActive       = kAOUpdateSourceActive,
    .startEdge                = kAOStartEdge,
    .startSynchronous         = kAOStartSynchronous,
    .startOption              = kAOStartOption,
    .startDelayOption         = kAOStartDelayOption,
    .triggerOnce              = kAOTriggerOnce,
    .stopMode                 = kAOStopMode,
    .stopOption1              = kAOStopOption1,
    .stopOption2              = kAOStopOption2,
    .stopOption3              = kAOStopOption3,
    .takesSamplesFromFIFO     = kTakesSamplesFromFIFO,
    .notAnUpdate              = kAONotAnUpdate,
    .isWritingDACs            = kDACWriteActive,
    .ui                       = {kLoadUI, kArmUI},
    .uc                       = {kLoadUC, kArmUC},
    .bc                       = {kLoadBC, kArmBC},
    .uiLoadA                  = kUILoadA,
    .uiLoadB                  = kUILoadB,
    .ucLoad                   = kUCLoadA,
    .bcLoad                   = kBCLoadA,
    .ucCount                  = kUCCount,
    .bcCount                  = kBCCount,
    .uiReloadMode             = kUIReloadMode,
    .uiInitialLoad            = kUIInitialLoad,
    .switchUILoad             = kSwitchUILoad,
    .uiRunsFromLoadB          = kUIRunsFromLoadB,
    .ucOption                 = kUCOption,
    .latchUC                  = kLatchUC,
    .bcOption                 = kBCOption,
    .bcSource                 = kBCSource,
    .latchBC                  = kLatchBC,
    .softwareStart            = kAOSoftwareStart,
    .softwareUpdate           = kAOSoftwareUpdate,
    .disarm                   = kDisarmAO,
    .interruptEnables         = kEnableAOTimingInterrupts,
    .requestEnable            = kEnableAODataRequest,
    .updatePending            = kAOUpdate,
    .acknowledgeUpdate        = kAcknowledgeAOUpdate,
    .terminalCount            = kBCTerminalCount,
    .acknowledgeTerminalCount = kAcknowledgeBCTerminalCount,
    .jointStrobe              = kJointStrobe,
};

// Eight of the nine registers start at zero; kAOTriggerOptions starts with the bits of
// kAOTriggersEnable set. The size is also part of the declaration in the header. If a row is
// removed but the size is kept, the array ends in a value-initialized pair instead of failing to
// compile.
constexpr std::array<std::pair<tRegisterID, u32>, 9> tTarselAOTimingChip::kInitialValues{{
    {kAOSignalOptions, 0}, {kAOCommand, 0}, {kAOStartCommand, 0}, {kAOSourceSelect, 0}, {kAOCounterMode, 0},
    {kAOOutputControl, 0}, {kAOTriggerOptions, kAOTriggersEnable.mask()}, {kAOFIFOControl, 0}, {kAOStartSelect, 0},
}};
// clang-format on

constexpr std::array<tRegisterID, 5> tTarselAOTimingChip::kBoardOptions{
    kGroupBEnable, kAOFIFOControl, kAOCommand, kAOSignalOptions, kAOOutputControl};

// The places of the sixteen outputs come last.
constexpr std::array<tRegisterID, 24> tTarselAOTimingChip::kConfiguration = [] {
    // The number of registers named in the braces below. It must grow with that list, and the
    // array size with it: with nine names and a first place of 8, the loop would overwrite the
    // ninth.
    constexpr u32 kFirstPlace = 8;
    std::array<tRegisterID, 24> all{kBCLoadA,          kAOStartCommand,  kAOSourceSelect,  kAOCounterMode,
                                    kAOTriggerOptions, kAOOutputControl, kAOSignalOptions, kAOStartSelect};
    // Index 8 becomes kAOChannelOrder + 0 and index 23 becomes kAOChannelOrder + 15, which makes
    // the sixteen places.
    for (u32 i = kFirstPlace; i < all.size(); ++i)
        all[i] = kAOChannelOrder + (i - kFirstPlace);
    return all;
}();

// These three are also in kConfiguration, and kAOOutputControl is in kInitialValues and
// kBoardOptions as well, so a change to how that register is handled touches all four lists.
constexpr std::array<tRegisterID, 3> tTarselAOTimingChip::kSelections{kAOOutputControl, kAOSourceSelect,
                                                                      kAOStartSelect};

// Copies the board's own settings from its record into their fields. Nothing is range-checked
// here, so the record must hold values that fit. The two modeOptions count from 0 but the fields
// from 1: entry 0 goes to option 1 and entry 1 to option 2.
void tTarselAOTimingChip::setBoardOptions(nKvDiag100::tStatus2& status) {
    map.setField(kDACWriteBoardOption, options.dacWriteOption, &status);
    map.setField(kAOBoardUpdateMode, options.updateOption, &status);
    map.setField(kAOBoardUpdateOption1, options.modeOptions[0], &status);
    map.setField(kAOBoardUpdateOption2, options.modeOptions[1], &status);
}

// The braces around map and options build the tTarselAOTimingChip in the order of its members. It
// keeps both as references, so the map and the board's options must outlive the timing.
tTarselAORefactorTiming::tTarselAORefactorTiming(tTarsel& map, const nSylRLP100::tTarselAOOptions& options,
                                                 nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                                                 tBaseAO_FIFO& fifo, nKvDiag100::tStatus2& status)
    : tAOTimingEngine({map, options}, fifo,
                      {.bufferCount = sourceOf(dispatcher, nSylRLP100::kBufferCountSource),
                       .update = sourceOf(dispatcher, nSylRLP100::kAOUpdateSource)},
                      status) {}

}  // namespace nSylP100
