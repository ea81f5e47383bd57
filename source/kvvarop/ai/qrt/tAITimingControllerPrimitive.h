/*
 * Fits the shared AI timing engine to one chip. The chip struct gives the field tables, the
 * translators and the habits as constants, and adds the operations that load, arm, strobe and
 * stop. The engine takes the struct as its template parameter and calls these by name from its
 * commit, arm, start and disarm, so the class at the end adds only a constructor.
 */
#pragma once

#include "kvqrt2p/tQRTHelper.h"
#include "kvvarop/ai/tAITimingEngine.h"

namespace nSylP100 {

// The AI timing block of the older boards' timing-controller chip.
struct tQRTAITimingChip : nKvQrt200::tQRTHelper {
    using tQRTHelper::tQRTHelper;
    using tField = nKvQrt200::tField;
    using tRegisterID = nKvQrt200::tRegisterID;

    static constexpr const tAITimingTranslators& kTranslators = nTranslators::kQRTAITiming;
    // With `checksEveryChoice` false, a commit puts the scan start, the clock override and the SI
    // option into their fields as given, without a translator to refuse them.
    static constexpr tAITimingHabits kHabits{.unit = "tAITimingControllerPrimitive",
                                             .siSourceOfOverride = nKvQrt200::kOwnSource,
                                             .checksEveryChoice = false,
                                             .holdsEveryExternalConversion = true,
                                             .keepsScanStart = true,
                                             .alwaysSelectsRecordStart = true,
                                             .knowsEarlyStops = false};
    static constexpr tField kSCLoadA = nKvQrt200::kSCLoadValueA;
    static constexpr tField kSCLoadB = nKvQrt200::kSCLoadValueB;
    static const std::array<tRegisterID, 6> kConfiguration;
    static const std::array<tRegisterID, 4> kSelections;
    static const tAITimingFields<tField> kFields;

    // Inside a configuration.
    void loadSI(u32 loadA, u32 loadB, u32 reloadMode, nKvDiag100::tStatus2& status);
    void loadSI2(u32 loadA, u32 loadB, u32 reloadMode, nKvDiag100::tStatus2& status);
    void loadDIV(u16 value, nKvDiag100::tStatus2& status) { aiLoadDIV(value, status); }
    // Takes no counts, unlike the other loads: the engine has put them into `kSCLoadA` and
    // `kSCLoadB` while it turned the settings into fields.
    void loadSC(nKvDiag100::tStatus2& status);

    void arm(bool countsConversions, nKvDiag100::tStatus2& status);
    void strobeConvert(nKvDiag100::tStatus2& status) { aiStrobeConvertSync(status); }
    void startScan(nKvDiag100::tStatus2& status) { start(nKvQrt200::kStartScan, status); }
    void startRecord(nKvDiag100::tStatus2& status) { start(nKvQrt200::kStartRecord, status); }
    void hammerStop(nKvDiag100::tStatus2& status);  // ISR-safe

  private:
    void start(tField strobe, nKvDiag100::tStatus2& status);
};

class tAITimingControllerPrimitive final : public tAITimingEngine<tQRTAITimingChip> {
  public:
    tAITimingControllerPrimitive(nKvQrt200::tInterruptDispatcher& dispatcher, u32 scanCountOffset,
                                 nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
