/*
 * Builds the scan list from register writes and keeps the sources of its entries in step with the
 * modes. The channel has to be written to 0x410 first, since the range written to 0x414 appends
 * the entry. Later mode changes reach the entries already in the list.
 */
#include "simulation/tarsel/tTarselFrontEnd.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

std::optional<u32> tTarselFrontEnd::read(u32 key) {
    switch (key) {
        case r32(0x414): return u32{listBusy_.read()} << 15;
        case r32(0x480): return u32{modeBusy_.read()} << 12 | u32{isMode14_} << 14 | u32{isMode15_} << 15;
        default: return std::nullopt;
    }
}

bool tTarselFrontEnd::write(u32 key, u32 value) {
    constexpr f64 kRangeEnds[] = {10, 5, 2, 1};
    switch (key) {
        case r32(0x410): nextChannel_ = bits(value, 0, 3); return true;
        case r32(0x414):
            list_.append({.channel = nextChannel_, .rangeEnd = kRangeEnds[bits(value, 0, 2)]});
            listBusy_.beginBusy();
            break;
        case r32(0x418):
            list_.clear();
            listBusy_.beginBusy();
            break;
        case r32(0x480): setModes(value); break;
        default: return false;
    }
    list_.changeAll([this](tAnalogView& entry) {
        // Mode 14 matters only together with mode 15; alone it leaves the entry at the connector.
        entry.where = !isMode15_  ? tAnalogView::kConnector
                      : isMode14_ ? tAnalogView::kOutput
                                  : tAnalogView::kPoints;
        entry.inputCode = inputCode_;
    });
    return true;
}

void tTarselFrontEnd::setModes(u32 value) {
    inputCode_ = bits(value, 0, 4);
    const bool before14 = isMode14_, before15 = isMode15_;
    // Clearing comes before setting: 0x6000 leaves only mode 14 set, while 0x4000 adds it to what
    // was there.
    if (bit(value, 13))
        isMode14_ = isMode15_ = false;
    isMode14_ |= bit(value, 14);
    isMode15_ |= bit(value, 15);
    if (isMode14_ != before14 || isMode15_ != before15)
        modeBusy_.beginBusy();
}

}  // namespace nSimulation
