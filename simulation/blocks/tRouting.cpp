/*
 * Turns stores to the PFI and trigger registers into calls on the signals. Directions and signal
 * selections are kept here, and after a change of one of them all lines are routed anew, which is
 * cheap because carry() ignores a line that stays as it was. Static levels, filters and the shared
 * PFI are passed straight on.
 */
#include "simulation/blocks/tRouting.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

bool tRouting::write(u32 key, u32 value) {
    switch (key) {
        case r16(0x172): pfiOutputs_ = value; break;
        case r16(0x174): triggerOutputs_ = value >> 8; break;
        case r16(0x19E): triggerSignals_[0] = value; break;
        case r16(0x1A0): triggerSignals_[1] = value; break;
        case r16(0x1A2): signals_.setSharedPFI(bits(value, 12, 4)); return true;
        case r16(0x1DE): signals_.setStaticLevels(tLines::kPFI, value); return true;
        case r16(0x1D0):
        case r16(0x1D2):
        case r16(0x1D4):
        case r16(0x1D6):
        case r16(0x1D8):
        case r16(0x1DA): pfiSignals_[((key >> 8) - 0x1D0) / 2] = value; break;
        case r32(0x0B0): setFilters(tLines::kPFI, 16, value); return true;
        case r32(0x0B4): setFilters(tLines::kTrigger, 8, value); return true;
        case r32(0x470): areFixedOutputsOn_ = bit(value, 0); break;
        default: return false;
    }
    routePFI();
    routeTriggers();
    return true;
}

void tRouting::offerTimebase(bool on) {
    signals_.carry(tSignals::getLine(tLines::kTrigger, 7), on ? kMasterTimebase : kNoSignal);
}

void tRouting::setFilters(tLines lines, u32 count, u32 value) {
    for (u32 line = 0; line < count; ++line)
        signals_.setFilter(tSignals::getLine(lines, line), bits(value, 2 * line, 2));
}

bool tRouting::isPFIOutput(u32 line) const {
    if (model_.variant == tVariant::kIsolatedTarsel)
        return areFixedOutputsOn_ && line >= 6 && line <= 9;
    return bit(pfiOutputs_, line) && (!model_.isOlder() || line <= 9);
}

void tRouting::routePFI() {
    for (u32 line = 0; line < 16; ++line) {
        const u32 signal = model_.isOlder() ? line : bits(pfiSignals_[line / 3], 5 * (line % 3), 5);
        signals_.carry(tSignals::getLine(tLines::kPFI, line), isPFIOutput(line) ? signal : u32{kNoSignal});
    }
}

void tRouting::routeTriggers() {
    for (u32 line = 0; line < (model_.isOlder() ? 7u : 8u); ++line) {
        const u32 signal = bits(triggerSignals_[line / 4], 4 * (line % 4), 4);
        signals_.carry(tSignals::getLine(tLines::kTrigger, line),
                       bit(triggerOutputs_, line) ? signal : u32{kNoSignal});
    }
}

}  // namespace nSimulation
