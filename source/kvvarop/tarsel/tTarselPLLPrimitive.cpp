/*
 * Turns the PLL on or off according to settings.referenceSource, where 0 means no reference.
 * Either way the fields change under a guard of the clock group, and the map is synchronized after
 * the guard's scope has closed. Only locking then waits for the hardware to answer.
 */
#include "kvvarop/tarsel/tTarselPLLPrimitive.h"

#include "kvhostp/timebase.h"
#include "kvvarop/enumTranslators.h"
#include "kvvarop/pollUntil.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

namespace {
constexpr u64 kLockTime = 2000;  // microseconds
}  // namespace

void tTarselPLLPrimitive::commit(tStatus2& status) {
    if (settings.referenceSource != 0)
        lock(status);
    else
        unlock(status);
}

void tTarselPLLPrimitive::lock(tStatus2& status) {
    {
        constexpr u32 kLockMode = 3;
        const nSylRLP100::tGroupGuard guard(map_, kClockGroup, &status);
        map_.setField(kPLLMode, kLockMode, &status);
        map_.setField(kPLLSetting0, settings.pllSetting0, &status);
        map_.setField(kPLLSetting1, settings.pllSetting1, &status);
        map_.setField(kPLLReference, nTranslators::kPLLReference(settings.referenceSource, status), &status);
        // Mode, settings and reference come before the enable and run fields, so that the PLL
        // starts with its new configuration.
        map_.setField(kPLLEnable1, 1, &status);
        map_.writeField(kPLLEnable2, 1, &status);
        map_.writeField(kPLLRun, 1, &status);
    }
    map_.synchronize(&status);
    // The field is read anew at each poll; if it is still 0 after 2000 microseconds,
    // kStatusPLLNotLocked is raised.
    const auto isLocked = [&] { return map_.readField(kPLLLocked, &status) != 0; };
    if (!pollUntil(isLocked, kLockTime, kMicroseconds, status))
        raise(status, kStatusPLLNotLocked, {"tTarselPLLPrimitive", tReportID{119}});
}

void tTarselPLLPrimitive::unlock(tStatus2& status) {
    {
        const nSylRLP100::tGroupGuard guard(map_, kClockGroup, &status);
        map_.setField(kPLLEnable1, 0, &status);
        map_.writeField(kPLLEnable2, 0, &status);
        map_.writeField(kPLLRun, 0, &status);
    }
    map_.synchronize(&status);
}

}  // namespace nSylP100
