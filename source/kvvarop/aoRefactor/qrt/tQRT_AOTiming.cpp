/*
 * Describes the output timing block of the timing-controller chip to the shared engine, mostly as
 * data. kFields gives the engine's names for a control their register fields on this chip, and the
 * register lists group the registers it works with. The few steps that need code are the board
 * options and the two checks of the counter's DMA line. The constructor ties this description to a
 * FIFO and to two interrupt sources. The initializers of kFields have to keep the order in which
 * tAOTimingFields declares its members.
 */
#include "kvvarop/aoRefactor/qrt/tQRT_AOTiming.h"

#include "kvvarorlp/deviceStatus.h"

namespace nSylP100 {

using namespace nKvQrt200;

// clang-format off
constexpr tAOTimingFields<tField, tRegisterID> tQRT_AOTimingChip::kFields{
    .gate                     = {kAOGateSource, kAOGatePolarity},
    .startTrigger             = {kAOStartSource, kAOStartPolarity},
    .updateInterval           = {kUISource, kUIPolarity},
    .update                   = {kUpdateSource, kUpdatePolarity},
    .gateEnable               = kAOGateEnable,
    .softwareGate             = kAOSoftwareGate,
    .updateSourceActive       = kUpdatesFromOutside,
    .startEdge                = kAOStartEdge,
    .startSynchronous         = kAOStartSynchronous,
    .startOption              = kAOStartOption,
    .startDelayOption         = kAOStartDelayOption,
    .triggerOnce              = kAOTriggerOnce,
    .stopMode                 = kAOContinuous,
    .stopOption1              = kAOStopOptions[0],
    .stopOption2              = kAOStopOptions[1],
    .stopOption3              = kAOStopOptions[2],
    .takesSamplesFromFIFO     = kTakesSamplesFromFIFO,
    .notAnUpdate              = kNotAnUpdate,
    .isWritingDACs            = kIsWritingDACs,
    .ui                       = {kLoadUI, kArmUI},
    .uc                       = {kLoadUC, kArmUC},
    .bc                       = {kLoadBC, kArmBC},
    .uiLoadA                  = kAOUILoadA,
    .uiLoadB                  = kAOUILoadB,
    .ucLoad                   = kAOUCLoad,
    .bcLoad                   = kAOBCLoad,
    .ucCount                  = kAOUCCount,
    .bcCount                  = kAOBCCount,
    .uiReloadMode             = kUIReloadMode,
    .uiInitialLoad            = kUIInitialLoad,
    .switchUILoad             = kSwitchUILoad,
    .uiRunsFromLoadB          = kUIRunsFromLoadB,
    .ucOption                 = kUCInitialLoad,
    .latchUC                  = kCaptureUC,
    .bcOption                 = kBCInitialLoad,
    .bcSource                 = kBCSource,
    .latchBC                  = kCaptureBC,
    .softwareStart            = kStartAO,
    .softwareUpdate           = kUpdateNow,
    .disarm                   = kDisarmAO,
    .interruptEnables         = kEnableAOTimingInterrupts,
    .requestEnable            = kEnableAOFIFOInterrupt,
    .updatePending            = kHasUpdated,
    .acknowledgeUpdate        = kAcknowledgeUpdate,
    .terminalCount            = kHasBCTerminated,
    .acknowledgeTerminalCount = kAcknowledgeBCTermination,
    .jointStrobe              = kJointStrobe,
};

// The header repeats the length of this and the following lists, so a register added here needs
// the new count there as well. The load registers and kInterruptBEnable have no initial value in
// this list.
constexpr std::array<std::pair<tRegisterID, u32>, 9> tQRT_AOTimingChip::kInitialValues{{
    {kAOPersonality, 0}, {kAOCommand1, 0}, {kAOCommand2, 0}, {kAOMode1, 0}, {kAOMode2, 0},
    {kAOMode3, 0}, {kAOControl, 0}, {kAOOutputControl, 0}, {kAOStartSelect, 0},
}};
// clang-format on

constexpr std::array<tRegisterID, 5> tQRT_AOTimingChip::kBoardOptions{kInterruptBEnable, kAOOutputControl,
                                                                      kAOCommand1, kAOPersonality, kAOMode3};
// Of these eight, only kAOBCLoad is missing from kInitialValues; the other seven start from 0.
constexpr std::array<tRegisterID, 8> tQRT_AOTimingChip::kConfiguration{
    kAOBCLoad, kAOCommand2, kAOMode1, kAOMode2, kAOControl, kAOMode3, kAOPersonality, kAOStartSelect};
// A subset of kConfiguration. A route that is moved to a field in another register may need that
// register here too.
constexpr std::array<tRegisterID, 3> tQRT_AOTimingChip::kSelections{kAOMode3, kAOMode1, kAOStartSelect};

// Copies the board's options into their fields row by row. The loop does not stop at an error but
// hands the same status to each call. kIsAO0Timed and kAreOtherAOsTimed have a second writer:
// tHSAO_DAC::setUpdateMode sets them from the channel's update mode on boards with at most two
// channels whose block does not hold that mode.
void tQRT_AOTimingChip::setBoardOptions(tStatus2& status) {
    // clang-format off
    const std::pair<tField, u32> rows[] = {
        {kAOSampleOptions[0], options.sampleOptions[0]},
        {kAOSampleOptions[1], options.sampleOptions[1]},
        {kIsAO0Timed,         options.timedUpdate0},
        {kAreOtherAOsTimed,   options.timedUpdate1},
        {kUpdateOption,       options.updateOption},
        {kAOOption13,         options.personality13},
        {kAOOption6,          options.personality6},
        {kAOOption5,          options.personality5},
        {kAOFIFOOption8,      options.fifoOption8},
        {kAOFIFOOption9,      options.fifoOption9},
        {kAOOption12,         options.personality12},
        {kAOFIFOOption11,     options.fifoOption11},
        {kAOOption14,         options.personality14},
    };
    // clang-format on
    for (const auto& [field, value] : rows)
        getMap().setField(field, value, &status);
}

// Raises an error status when the counter has its output request line, and leaves the status alone
// otherwise. tHSAO_DAC::commit makes the same test, so DAC and timing refuse under the same
// condition.
void tQRT_AOTimingChip::checkFree(tStatus2& status) {
    if (counterDMA.hasOutputRequestLine())
        nSylRLP100::raiseWithDevice(status, kStatusCounter1UsesDMA, maps.deviceGUID, {"tQRT_AOTiming"});
}

// The same test as checkFree under the warning code. The line can be taken after checkFree has
// passed, so one check does not replace the other.
void tQRT_AOTimingChip::warnIfTaken(tStatus2& status) {
    if (counterDMA.hasOutputRequestLine())
        nSylRLP100::raiseWithDevice(status, kWarningCounter1UsesDMA, maps.deviceGUID, {"tQRT_AOTiming"});
}

// The first braces fill the chip's three references by position, in the order maps, options,
// counterDMA. The dispatcher in maps is dereferenced here, so it has to exist before the timing is
// built. The buffer count and the updates get separate sources, which lets each have its own
// handler.
tQRT_AOTiming::tQRT_AOTiming(const tSylvarRegisterMaps& maps, const nSylRLP100::tQRTAOOptions& options,
                             const tCTRDMATap& counterDMA, tBaseAO_FIFO& fifo, tStatus2& status)
    : tAOTimingEngine({maps, options, counterDMA}, fifo,
                      {.bufferCount = sourceOf(*maps.chipDispatcher, kAOBCTC),
                       .update = sourceOf(*maps.chipDispatcher, kAOUpdate)},
                      status) {}

}  // namespace nSylP100
