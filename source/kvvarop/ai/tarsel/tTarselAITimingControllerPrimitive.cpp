/*
 * Fits the general timing engine to one chip. The tables say which register field plays which
 * timing role, and the constructor hands the engine a chip object over the register map, the
 * interrupt sources for sample start, sample end and record end, and the caller's status. No
 * timing logic stands here: a wrong entry in a table shows up only as a wrong register access when
 * the engine uses that role.
 */
#include "kvvarop/ai/tarsel/tTarselAITimingControllerPrimitive.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;

// The four registers of kSelections come again here, joined by the convert mode and the counter
// mode. The length is part of the type in the header too, so a further register needs the count
// changed in both places; a list shorter than its count would be filled up with register ID zero
// without a complaint.
constexpr std::array<tRegisterID, 6> tTarselAITimingChip::kConfiguration{
    kAIConvertMode, kAIClockSelect, kAICounterMode, kAIPauseSelect, kAITriggerSelect, kAISampleSelect};
// Leaves out the two mode registers of kConfiguration and keeps the order of the rest.
constexpr std::array<tRegisterID, 4> tTarselAITimingChip::kSelections{kAIClockSelect, kAIPauseSelect,
                                                                      kAITriggerSelect, kAISampleSelect};

// clang-format off
constexpr tAITimingFields<tField> tTarselAITimingChip::kFields{
    .scanStart       = {kScanStartSource, kScanStartPolarity, kScanStartEdge, kScanStartSynchronous},
    .scanStop        = {kScanStopSource, kScanStopPolarity, kScanStopEdge, kScanStopSynchronous},
    .recordStart     = {kRecordStartSource, kRecordStartPolarity, kRecordStartEdge, kRecordStartSynchronous},
    .recordReference = {kRecordReferenceSource, kRecordReferencePolarity, kRecordReferenceEdge, kRecordReferenceSynchronous},
    .convertSource            = kConvertSource,
    .convertPolarity          = kConvertPolarity,
    .convertOption            = kConvertOption,
    .internalConvert          = kInternalConvert,
    .siSource                 = kSISource,
    .siPolarity               = kSIPolarity,
    .siOption                 = kSIOption,
    .siClockOverride          = kSIClockOverride,
    .pauseSource              = kPauseTriggerSource,
    .pausePolarity            = kPauseTriggerPolarity,
    .startImmediate           = kScanStartImmediate,
    .recordStartOption1       = kRecordStartOption1,
    .recordStartOption2       = kRecordStartOption2,
    .triggerOnce              = kTriggerOnce,
    .continuous               = kContinuous,
    .referenceTriggeredRecord = kReferenceTriggeredRecord,
    .scReloadMode             = kSCReloadMode,
    .scInitialLoad            = kSCInitialLoad,
    .holdConversions          = kHoldConversions,
    .holdSamples              = kHoldSamples,
};
// clang-format on

tTarselAITimingControllerPrimitive::tTarselAITimingControllerPrimitive(
    tTarsel& map, nSylRLP100::tTarselInterruptDispatcher& dispatcher, nKvDiag100::tStatus2& status)
    : tAITimingEngine(tTarselAITimingChip(map),
                      {.sampleStart = sourceOf(dispatcher, nSylRLP100::kSampleStartSource),
                       .sampleEnd = sourceOf(dispatcher, nSylRLP100::kSampleEndSource),
                       .recordEnd = sourceOf(dispatcher, nSylRLP100::kRecordEndSource)},
                      0, status) {}

}  // namespace nSylP100
