/*
 * Describes a chip to the timing engine at compile time: the engine takes the chip type as its
 * template argument and finds translators, habits and fields as static members under fixed names.
 * A renamed or missing member therefore fails when the template is compiled, not at run time.
 */
#pragma once

#include "kvvarop/ai/tAITimingEngine.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"
#include "kvvarorlp/registers/tTarselHelper.h"

namespace nSylP100 {

// The AI timing block of the newer boards' ASIC.
struct tTarselAITimingChip : nSylRLP100::tTarselHelper {
    using tTarselHelper::tTarselHelper;
    using tField = nSylRLP100::nTarsel::tField;
    using tRegisterID = nSylRLP100::nTarsel::tRegisterID;

    static constexpr const tAITimingTranslators& kTranslators = nTranslators::kTarselAITiming;
    static constexpr tAITimingHabits kHabits{.unit = "tTarselAITimingControllerPrimitive",
                                             .siSourceOfOverride = 28,  // the 20 MHz timebase
                                             .checksEveryChoice = true,
                                             .holdsEveryExternalConversion = false,
                                             .keepsScanStart = false,
                                             .alwaysSelectsRecordStart = false,
                                             .knowsEarlyStops = true};
    // A load value takes a whole register, 32 bits from bit 0, so it needs no shifting and shares
    // the register with no other field.
    static constexpr tField kSCLoadA{tRegisterID::kSCLoadA, 0, 32};
    static constexpr tField kSCLoadB{tRegisterID::kSCLoadB, 0, 32};
    // The tables from here on are only declared; their values stand in the source file, so code
    // that includes this header cannot use them in constant expressions.
    static const std::array<tRegisterID, 6> kConfiguration;
    static const std::array<tRegisterID, 4> kSelections;
    static const tAITimingFields<tField> kFields;
};

class tTarselAITimingControllerPrimitive final : public tAITimingEngine<tTarselAITimingChip> {
  public:
    tTarselAITimingControllerPrimitive(nSylRLP100::nTarsel::tTarsel& map,
                                       nSylRLP100::tTarselInterruptDispatcher& dispatcher,
                                       nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
