/*
 * Sets the timebase and divisor of the frequency output and switches the output on and off. The
 * setters only store values; commit brings them to the ASIC, and the enable bit is handled apart
 * from them.
 */
#include "kvvarop/tarsel/tTarselFREQOUTPrimitive.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

void tTarselFREQOUTPrimitive::setTimebaseSelect(u32 select, tStatus2& status) {
    // Any select value other than kFastFrequencyTimebase counts as slow.
    if (status.code >= 0)
        isSlow_ = select != kFastFrequencyTimebase;
}

void tTarselFREQOUTPrimitive::setDivisor(u16 divisor, tStatus2& status) {
    if (status.code >= 0)
        divisor_ = divisor;
}

void tTarselFREQOUTPrimitive::commit(tStatus2& status) {
    const tGroupGuard guard(map_, kClockGroup, &status);
    setFields(status);
    // One flush follows both fields, so divisor and timebase go out as a pair.
    map_.flush(kFrequencyOutput, &status);
}

void tTarselFREQOUTPrimitive::stop(tStatus2& status) {
    // Only the enable bit is cleared; the stored divisor and timebase stay for a later commit.
    runMerged(status, [this](tStatus2& own) { switchOutput(false, own); });
}

void tTarselFREQOUTPrimitive::reset(tStatus2& status) {
    // The stored settings go back to the fast timebase and divisor 1 whatever the status says.
    isSlow_ = false;
    divisor_ = 1;
    runMerged(status, [this](tStatus2& own) {
        const tGroupGuard guard(map_, kClockGroup, &own);
        setFields(own);
        map_.writeField(kFrequencyOutputEnable, 0, &own);
    });
}

void tTarselFREQOUTPrimitive::setFields(tStatus2& status) {
    map_.setField(kFrequencyDivisor, divisor_, &status);
    map_.setField(kFrequencyTimebase, isSlow_, &status);
}

void tTarselFREQOUTPrimitive::switchOutput(bool on, tStatus2& status) {
    const tGroupGuard guard(map_, kClockGroup, &status);
    map_.writeField(kFrequencyOutputEnable, on, &status);
}

}  // namespace nSylP100
