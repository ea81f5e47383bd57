/*
 * Turns register writes into entries of a scan list. One write is kept as the next entry, and the
 * write of a range code then appends it, so the entry has to come first. On kLegacy an internal
 * entry brings its own input code; on the other variants a separate register sets the code for the
 * whole list and switches a mode whose busy bit can be read back.
 */
#include "simulation/qrt/tQRTFrontEnd.h"

#include <bit>

#include "simulation/registerKeys.h"

namespace nSimulation {

std::optional<u32> tQRTFrontEnd::read(u32 key) {
    if (key == r16(0x42))
        return u32{modeBusy_.read()} << 13 | u32{isModeOn_} << 15;
    return std::nullopt;
}

bool tQRTFrontEnd::write(u32 key, u32 value) {
    switch (key) {
        case r16(0x12): nextEntry_ = value; return true;
        case r16(0x10): append(bits(value, 0, 4)); return true;
        case r16(0x24): list_.setLeftJustified(bits(value, 1, 2) != 0); return true;
        case r16(0x1A): nextInternalChannel_ = bits(value, 0, 4); return hasSourceInEntry();
        case r16(0x42):
            if (!hasSourceInEntry())
                setSource(value);
            return !hasSourceInEntry();
        default: return false;
    }
}

void tQRTFrontEnd::append(u32 rangeCode) {
    const bool isInternal = !bit(nextEntry_, 12);
    tAnalogView entry{.channel = bits(nextEntry_, 0, 3),
                      .rangeEnd = getRangeEnd(rangeCode, isInternal),
                      .where = isInternal ? tAnalogView::kPoints : tAnalogView::kConnector,
                      .inputCode = inputCode_};
    // Here the low three bits are the input code and the channel is the one written before: entry
    // 5 with internal channel 2 gives input code 5 on channel 2.
    if (isInternal && hasSourceInEntry())
        entry.inputCode = std::exchange(entry.channel, nextInternalChannel_);
    list_.append(entry);
}

void tQRTFrontEnd::setSource(u32 value) {
    inputCode_ = bits(value, 0, 4);
    // Entries already in the list take the new source too; later ones get it in append().
    list_.changeAll([this](tAnalogView& entry) { entry.inputCode = inputCode_; });
    // Bit 14 switches the mode off and wins over bit 15; with neither set the mode stays. A write
    // that changes nothing starts no busy time.
    const bool isOn = (isModeOn_ || bit(value, 15)) && !bit(value, 14);
    if (std::exchange(isModeOn_, isOn) != isOn)
        modeBusy_.beginBusy();
}

f64 tQRTFrontEnd::getRangeEnd(u32 code, bool isInternal) const {
    // Codes 1, 2, 4 and 8 give 1.25, 2.5, 5 and 10 V; any other code falls back to 10 V.
    if (model_.variant == tVariant::kWithFPGA)
        return std::has_single_bit(code) ? 1.25 * code : 10;
    constexpr f64 kRangeEnds[] = {10, 10, 5, 2, 1, 0.5, 0.2, 10};
    // Bit 3 makes a range ten times as wide: code 11 is 2 * 10 = 20 V. An internal entry on
    // kLegacy ignores the bit and gets 2 V.
    const bool isDivided = bit(code, 3) && !(isInternal && hasSourceInEntry());
    return kRangeEnds[bits(code, 0, 3)] * (isDivided ? 10 : 1);
}

}  // namespace nSimulation
