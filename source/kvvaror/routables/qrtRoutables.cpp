#include "kvvaror/routables/qrtRoutables.h"

#include "kvchipp/runAtomically.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRoute210::tSettingPair;

namespace {
constexpr u32 kPFI7IsOutput = nKvChip100::tCompositeID::make(nKvQrt200::kPFIDirection, 8);
}

// The FIFOs change the same register, also in the primary stage. Hence the group's lock and the atomic
// sequence.
void tRoutableQRTCDIO::setRoutingAttribute(u32 id, u32 value, tStatus2& status) {
    const nKvChip100::tGroupGuard control(map_, nSylRLP100::nQRT::kCDIOControlGroup, &status);
    nKvChip100::runAtomically(map_.getBus(), status, [&] { map_.writeFieldById(id, value, &status); });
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

// The chip gets the pairs in batches, between which PFI7's driver outside the chip is switched.
void tRoutableQRTWrapperForSyLegacy::setRoutingAttributes(const std::vector<tSettingPair>& pairs,
                                                          tStatus2& status) {
    auto unwritten = pairs.begin();
    for (auto pair = pairs.begin(); pair != pairs.end(); ++pair) {
        if (pair->id != kPFI7IsOutput || pair->value > 1)
            continue;
        const bool on = pair->value == 1;
        const auto batchEnd = on ? pair : pair + 1;
        writePairs({unwritten, batchEnd}, status);
        unwritten = batchEnd;
        switchDriver(on, status);
    }
    writePairs({unwritten, pairs.end()}, status);
}

void tRoutableQRTWrapperForSyLegacy::switchDriver(bool on, tStatus2& status) {
    const nKvChip100::tGroupGuard trigger(board_, nSylRLP100::nQRT::kAnalogTriggerGroup, &status);
    board_.writeField(nSylRLP100::nQRT::kLegPFI7Driver, on, &status);
}

}  // namespace nSylR100
