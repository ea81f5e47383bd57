#include "kvvaror/routables/qrtRoutables.h"

#include "kvhostp/hostMemory.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRoute210::tSettingPair;

namespace {
constexpr u32 kPFI7IsOutput = nKvChip100::tCompositeID::make(nKvQrt200::kPFIDirection, 8);
}

void tRoutableQRTCDIO::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    map_.writeFieldLocked(id, value, &status);
}

void tRoutableQRTCDIO::setRoutingAttributes(const std::vector<tSettingPair>& pairs, tStatus2& status) {
    for (const tSettingPair& pair : pairs)
        setRoutingAttribute(pair.id, pair.value, status);
}

void tRoutableQRTWrapperForSyLegacy::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    if (id == kPFI7IsOutput && value == 1)
        switchDriver(true, status);
    tRoutableQRT::setRoutingAttribute(id, value, status);
    if (id == kPFI7IsOutput && value == 0)
        switchDriver(false, status);
}

// The chip gets the pairs in batches, between which the driver is switched.
void tRoutableQRTWrapperForSyLegacy::setRoutingAttributes(const std::vector<tSettingPair>& pairs,
                                                          tStatus2& status) {
    std::vector<tSettingPair> batch;
    if (!tryAllocate(&status.code, [&] { batch.reserve(pairs.size()); }))
        return;
    for (const tSettingPair& pair : pairs) {
        const bool isSwitch = pair.id == kPFI7IsOutput && pair.value <= 1;
        const bool on = pair.value == 1;
        if (!isSwitch || !on)
            batch.push_back(pair);
        if (!isSwitch)
            continue;
        tRoutableQRT::setRoutingAttributes(batch, status);
        batch.clear();
        switchDriver(on, status);
        if (on)
            batch.push_back(pair);
    }
    tRoutableQRT::setRoutingAttributes(batch, status);
}

void tRoutableQRTWrapperForSyLegacy::switchDriver(bool on, tStatus2& status) {
    const nKvChip100::tGroupGuard trigger(board_, nSylRLP100::nQRT::kAnalogTriggerGroup, &status);
    board_.writeField(nSylRLP100::nQRT::kLegPFI7Driver, on, &status);
}

}  // namespace nSylR100
