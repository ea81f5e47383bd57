/*
 * Decodes the timing registers and builds the status words of the two interrupt groups. Status,
 * acknowledge, enable and master switches are handled here; other writes go to the analog input
 * timing, whose answer tells whether the key is known. That timing reports its events to group A.
 */
#include "simulation/tTimingCore.h"

#include "simulation/registerKeys.h"

namespace nSimulation {
namespace {

// Bits 16 and above are no part of the status words: they are read elsewhere.
constexpr u32 kCounterTC = 1 << 3, kCountStored = 1 << 16;
// Neither bit is an event of a group: `read` adds them to the status words.
constexpr u32 kAlwaysSet = 1 << 12, kSummary = 1 << 15;

// clang-format off
constexpr tInterruptSource kGroupA[] = {
    // event             enable   acknowledge
    {kAIRecordEnd,       1 << 0,  0x100 },
    {kAIScanStartEvent,  1 << 3,  0x800 },
    {kAIScanEnd,         1 << 4,  0x1000},
    {kAIOverrunEvent,    1 << 5,  0x2000},
    {kCounterTC,         1 << 6,  0x4000},
    {kCountStored,       0,       0x8000},
};
// The counter events have the same acknowledge bits as in group A, but the enable bit is 9 instead
// of 6. A mask of 0 means that no bit of the enable register leads to `kCountStored`.
constexpr tInterruptSource kGroupB[] = {
    {kCounterTC,         1 << 9,  0x4000},
    {kCountStored,       0,       0x8000},
};
// clang-format on

}  // namespace

// `ai_` is handed `groupA_`, so the group must stay declared before it.
tTimingCore::tTimingCore(const tModelRecord& model, tSignals& signals, iConverter& converter)
    : groupA_(kGroupA),
      groupB_(kGroupB),
      signals_(signals),
      ai_(model.conversionTicks, groupA_, signals, converter) {}

std::optional<u32> tTimingCore::read(u32 key) {
    switch (key) {
        case r16(0x104):
            // The mask cuts off the stored count in bit 16. With only `kCounterTC` set the word is
            // 0x1008, or 0x9008 once an event of the group is asserted.
            return (groupA_.get() & 0xFFFF) | kAlwaysSet | (groupA_.isAnyAsserted() ? kSummary : 0);
        case r16(0x106): return (groupB_.get() & 0xFFFF) | (groupB_.isAnyAsserted() ? kSummary : 0);
        case r16(0x136): return u32{ai_.isConverting()} << 15;
        default: return std::nullopt;
    }
}

bool tTimingCore::write(u32 key, u32 value, u64 now) {
    switch (key) {
        // The status offsets take acknowledge bits when written, which differ from the bits that
        // are read.
        case r16(0x104): groupA_.acknowledge(value); return true;
        case r16(0x106): groupB_.acknowledge(value); return true;
        case r16(0x192): groupA_.enable(value); return true;
        case r16(0x196): groupB_.enable(value); return true;
        case r16(0x176):
            // One write sets both switches: 0x0800 turns group A on and group B off.
            groupA_.setMaster(bit(value, 11));
            groupB_.setMaster(bit(value, 15));
            return true;
        case r16(0x190):
            if (bit(value, 0))
                ai_.reset();
            return true;
        case r16(0x108):
            // A value of 5 does both, and the start comes before the scan.
            if (bit(value, 0))
                ai_.startByHand(now);
            if (bit(value, 2)) {
                ai_.scanByHand(now);
                signals_.pulse(kSoftwareStrobe);
            }
            return true;
        default: return ai_.write(key, value, now);
    }
}

}  // namespace nSimulation
