/*
 * Fits the chip's analog input timing to the general timing engine. The tables tell the engine
 * which registers and fields play which part, and the methods load the counters, arm them, start
 * and stop. Many values are only staged in the register map at first, so the methods flush them
 * before the strobe or arm bit that depends on them.
 */
#include "kvvarop/ai/qrt/tAITimingControllerPrimitive.h"

namespace nSylP100 {

using namespace nKvQrt200;

constexpr std::array<tRegisterID, 6> tQRTAITimingChip::kConfiguration{
    kAIPersonality, kAIMode1, kAIMode2, kAIMode3, kAIScanSelect, kAIRecordSelect};
// A subset of kConfiguration, without kAIPersonality and kAIMode2. arm() flushes kAIMode2 itself.
constexpr std::array<tRegisterID, 4> tQRTAITimingChip::kSelections{kAIMode1, kAIMode3, kAIScanSelect,
                                                                   kAIRecordSelect};

// clang-format off
constexpr tAITimingFields<tField> tQRTAITimingChip::kFields{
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
    .pauseSource              = kPauseSource,
    .pausePolarity            = kPausePolarity,
    .startImmediate           = kScanStartImmediate,
    .recordStartOption1       = kRecordStartOption1,
    .recordStartOption2       = kRecordStartOption2,
    .triggerOnce              = kTriggerOnce,
    .continuous               = kAIContinuous,
    .referenceTriggeredRecord = kReferenceTriggeredRecord,
    .scReloadMode             = kSCReloadMode,
    .scInitialLoad            = kSCInitialLoad,
    .holdConversions          = kHoldConversions,
    .holdSamples              = kHoldSamples,
};
// clang-format on

namespace {
// SI and SI2 both begin with load A; only the reload mode is left to the caller.
constexpr u32 kStartFromLoadA = 0;
}

void tQRTAITimingChip::loadSI(u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status) {
    aiLoadSI(loadA, loadB, kStartFromLoadA, reloadMode, status);
}

// Both loads are cut to 16 bits without an error: 65541 would become 5. The caller must keep them
// at 65535 or below.
void tQRTAITimingChip::loadSI2(u32 loadA, u32 loadB, u32 reloadMode, tStatus2& status) {
    aiLoadSI2(static_cast<u16>(loadA), static_cast<u16>(loadB), kStartFromLoadA, reloadMode, status);
}

// Takes no values, unlike the other loads: they must already be staged in the two load registers.
// Both are flushed before the strobe, or the counter would load what the chip held before.
void tQRTAITimingChip::loadSC(tStatus2& status) {
    getMap().flush(kAISCLoadA, &status);
    getMap().flush(kAISCLoadB, &status);
    getMap().writeField(kLoadSC, 1, &status);
}

// The staged record selection and mode go out first, so that no counter is armed with old
// settings. The whole sequence is atomic on the bus, which keeps other atomic sequences from
// coming between.
void tQRTAITimingChip::arm(bool countsConversions, tStatus2& status) {
    tMemMappedQRT& map = getMap();
    nKvChip100::runAtomically(map.getBus(), status, [&] {
        configure(status, [&] {
            map.flush(kAIRecordSelect, &status);
            map.flush(kAIMode2, &status);
        });
        // Three bits are staged and the last call writes them, so the counters are armed together.
        // Without countsConversions, SI2 and DIV get 0 and only SC and SI are armed.
        map.setField(kArmSC, 1, &status);
        map.setField(kArmSI, 1, &status);
        map.setField(kArmSI2, countsConversions, &status);
        map.writeField(kArmDIV, countsConversions, &status);
    });
    map.synchronize(&status);
}

// The caller chooses the strobe field, so one method serves different starts.
void tQRTAITimingChip::start(tField strobe, tStatus2& status) {
    getMap().writeField(strobe, 1, &status);
    getMap().synchronize(&status);
}

void tQRTAITimingChip::hammerStop(tStatus2& status) {
    configure(status, [&] { getMap().writeField(kStopAI, 1, &status); });
    getMap().synchronize(&status);
}

// A sample of the engine is a whole scan of the chip, bounded by scan start and scan stop, and the
// SC terminal count ends the record. Registers and interrupt sources come from the same dispatcher
// and so belong to one chip.
tAITimingControllerPrimitive::tAITimingControllerPrimitive(tInterruptDispatcher& dispatcher,
                                                           u32 scanCountOffset, tStatus2& status)
    : tAITimingEngine(tQRTAITimingChip(dispatcher.getMap()),
                      {.sampleStart = sourceOf(dispatcher, kAIScanStart),
                       .sampleEnd = sourceOf(dispatcher, kAIScanStop),
                       .recordEnd = sourceOf(dispatcher, kAISCTC)},
                      scanCountOffset, status) {}

}  // namespace nSylP100
