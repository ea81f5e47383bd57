/*
 * Translates register accesses into actions on the shared correlated digital I/O: moving samples,
 * switching events and setting up both directions. A command word can carry several actions, which
 * command() works through in a fixed order. Writes of samples, commands and direction settings end
 * by watching the sources and updating the levels; those of DMA channels and event masks return
 * before that.
 */
#include "simulation/tarsel/tTarselCorrelatedIO.h"

#include "simulation/blocks/tDMAChannelBlock.h"
#include "simulation/registerKeys.h"

namespace nSimulation {
namespace {

// Events in one row share their bits and are switched together. A word with neither bit leaves
// them as they are.
struct tEnable {
    u32 events, on, off;  // of the command register
};

// clang-format off
constexpr tEnable kEnables[] = {
    {kDIRequest,                             0x1000,  0x2000 },
    {kDIOverflowEvent | kDIOverrunEvent,     0x100,   0x200  },
    {kDORequest,                             0x400,   0x800  },
    {kDOUnderflowEvent | kDOOverrunEvent,    0x40,    0x80   },
    {kDOEmpty,                               0x10000, 0x20000},
};
// clang-format on

}  // namespace

std::optional<u32> tTarselCorrelatedIO::read(u32 key) {
    switch (key) {
        case r32(0x220): return takeSample();
        case r32(0x224): return events_.get() & ~u32{kAOFurtherErrors};
        case r8(0x088): return u32{events_.isAnyAsserted()};
        // Events 24 to 27 appear as bits 0 to 3. A write to this offset uses the same layout, so
        // writing back the value read clears the events it showed.
        case r8(0x0A1): return bits(events_.get(), 24, 4);
        default: return std::nullopt;
    }
}

bool tTarselCorrelatedIO::write(u32 key, u32 value, u64 now) {
    switch (key) {
        case r32(0x220): outputFIFO_.put(static_cast<u8>(value)); break;
        case r32(0x224): command(value, now); break;
        case r32(0x228): configure(input_, value, now); break;
        case r32(0x22C):
            configure(output_, value, now);
            outputFIFO_.setRepeating(bit(value, 8));
            break;
        case r8(0x007):
            inputChannel_ = findDMAChannel(bits(value, 0, 4));
            outputChannel_ = findDMAChannel(bits(value, 4, 4));
            return true;
        case r8(0x088): events_.setMaster(bit(value, 0)); return true;
        case r8(0x0A0):
            // Each write sets all four enables, unlike the on and off bits of the command: 0x5
            // enables events 24 and 26 and disables 25 and 27.
            for (u32 error = 0; error < 4; ++error)
                events_.enableEvent(u32{1} << (24 + error), bit(value, error));
            return true;
        case r8(0x0A1): events_.clear(bits(value, 0, 4) << 24); return true;
        default: return false;
    }
    watchSources();
    updateLevels();
    return true;
}

void tTarselCorrelatedIO::command(u32 value, u64 now) {
    for (const tEnable& enable : kEnables) {
        if ((value & enable.on) != 0)
            events_.enableEvent(enable.events, true);
        // Tested after the on bit, so off wins when both are set: 0x3000 leaves kDIRequest
        // disabled.
        if ((value & enable.off) != 0)
            events_.enableEvent(enable.events, false);
    }
    if (bit(value, 15))
        events_.clear(kDIOverflowEvent | kDIOverrunEvent);
    if (bit(value, 14))
        events_.clear(kDOUnderflowEvent | kDOOverrunEvent);
    if (bit(value, 4))
        clearOutput();
    if (bit(value, 5))
        clearInput();
    // Bit 1 decides when either bit is set: 2 and 3 run the output, 1 stops it, 0 changes nothing.
    // The clears come earlier, so one word can clear and then start.
    if ((value & 3) != 0)
        output_.run(bit(value, 1), now);
    if ((value & 12) != 0)
        input_.run(bit(value, 3), now);
    if (bit(value, 19))
        putOut();
}

void tTarselCorrelatedIO::configure(tDirection& direction, u32 value, u64 now) {
    direction.select({.source = bits(value, 0, 6), .isInverted = bit(value, 10)}, now);
    direction.isRequestBitSet = bit(value, 11);
}

}  // namespace nSimulation
