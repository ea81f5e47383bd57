/*
 * Drives a comparator with two thresholds through the ASIC's registers and two reference voltages.
 * A commit selects source and mode, sets the thresholds and waits for them to settle; arm then
 * switches the comparator on. Construction and uncommit share reset, which switches it off and
 * brings both thresholds to zero.
 */
#include "kvvarop/tarsel/tTarselAnalogTriggerPrimitive.h"

#include "kvvarop/enumTranslators.h"
#include "kvvarop/tSettleTime.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

tTarselAnalogTriggerPrimitive::tTarselAnalogTriggerPrimitive(iReferenceVoltage& upper,
                                                             iReferenceVoltage& lower,
                                                             const tAnalogTriggerRecord& record, tTarsel& map,
                                                             tStatus2& status)
    : upper_(upper), lower_(lower), settlingTime_(record.settlingTime), map_(map) {
    reset(status);
}

void tTarselAnalogTriggerPrimitive::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    {
        const tGroupGuard guard(map_, kAnalogTriggerGroup, &status);
        const u32 source = getSourceCode(status);
        // Whatever is left after the shift lies outside the field. If the field were 3 bits wide,
        // 7 >> 3 would give 0 and pass, while 8 >> 3 gives 1 and is refused.
        if (source >> kAnalogTriggerSource.width != 0)
            raise(status, kStatusFieldValueTooWide);
        map_.writeField(kAnalogTriggerSource, source, &status);
        map_.writeField(kAnalogTriggerMode, nTranslators::kTriggerMode(mode_, status), &status);
        map_.synchronize(&status);
    }
    setThresholds(level0_, level1_, status);
    // The wait comes after the new levels and before any arm, since a comparator that is on while
    // the references still move could trigger on them.
    tSettleTime::waitFor(settlingTime_, status);
    // Set before the error check, because the undo runs uncommit, which clears it again. In the
    // other order a failed commit would count as committed.
    isCommitted_ = true;
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tTarselAnalogTriggerPrimitive::arm(tStatus2& status) {
    const tGroupGuard guard(map_, kAnalogTriggerGroup, &status);
    map_.writeField(kAnalogTriggerEnable, 1, &status);
    // This relies on the order of the enumeration: the modes from kCompareAboveWithHysteresis on
    // use the window, those before it do not.
    map_.writeField(kAnalogTriggerWindowEnable, mode_ >= kCompareAboveWithHysteresis, &status);
    map_.synchronize(&status);
}

void tTarselAnalogTriggerPrimitive::uncommit(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) { reset(own); });
    isCommitted_ = false;
}

u32 tTarselAnalogTriggerPrimitive::getSourceCode(tStatus2& status) const {
    return nTranslators::kTarselTriggerSource(source_, status);
}

void tTarselAnalogTriggerPrimitive::resetSource(tStatus2& status) {
    constexpr u32 kNoSource = 3;
    map_.writeField(kAnalogTriggerSource, kNoSource, &status);
}

void tTarselAnalogTriggerPrimitive::reset(tStatus2& status) {
    {
        const tGroupGuard guard(map_, kAnalogTriggerGroup, &status);
        map_.setField(kAnalogTriggerWindowEnable, 0, &status);
        map_.writeField(kAnalogTriggerEnable, 0, &status);
        map_.synchronize(&status);
        // The source is let go only after the comparator has been switched off, so the change
        // cannot cause a trigger.
        resetSource(status);
    }
    setThresholds(0, 0, status);
}

void tTarselAnalogTriggerPrimitive::setThresholds(u32 upper, u32 lower, tStatus2& status) {
    upper_.setValue(upper, status);
    lower_.setValue(lower, status);
    map_.synchronize(&status);
}

}  // namespace nSylP100
