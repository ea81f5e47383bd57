/*
 * Translates the older register layout of the correlated digital I/O into calls on the shared base
 * class. Stores set clocks, DMA channels and event enables or put samples into the output FIFO;
 * reads give a status word or take an input sample. On models without digital FIFOs both answer
 * that the key is unknown, so the board goes on asking its other parts.
 */
#include "simulation/qrt/tQRTCorrelatedIO.h"

#include "simulation/blocks/tDMAChannelBlock.h"
#include "simulation/registerKeys.h"

namespace nSimulation {

tQRTCorrelatedIO::tQRTCorrelatedIO(const tModelRecord& model, tSignals& signals, tPort& port)
    : tCorrelatedIO(model, signals, port), isFitted_(model.digitalFIFOSamples != 0) {
    events_.setMaster(true);
}

std::optional<u32> tQRTCorrelatedIO::read(u32 key) {
    // The place in this list is the bit number in the status word: kDIEmpty stands third and so
    // appears as bit 2, value 4.
    constexpr u32 kStatusBits[] = {kDIOverflowEvent, kDOUnderflowEvent, kDIEmpty, kDOFull,
                                   kDIRequest,       kDORequest,        kDIFull,  kDOEmpty};
    if (isFitted_ && key == r16(0x1C))
        return takeSample();
    if (!isFitted_ || key != r16(0x1A))
        return std::nullopt;
    u32 status = 0;
    for (u32 position = 0; position < std::size(kStatusBits); ++position)
        status |= u32{(events_.get() & kStatusBits[position]) != 0} << position;
    return status;
}

bool tQRTCorrelatedIO::write(u32 key, u32 value, u64 now) {
    if (!isFitted_)
        return false;
    switch (key) {
        case r16(0x1A): control(value, now); break;
        case r8(0x1C): outputFIFO_.put(static_cast<u8>(value)); break;
        case r8(0x13):
            // These cases return at once, while control and output data go on to updateLevels
            // because they can change how full the FIFOs are.
            events_.enableEvent(kDORequest, bit(value, 4));
            events_.enableEvent(kDIRequest, bit(value, 5));
            events_.enableEvent(kDOUnderflowEvent, bit(value, 6));
            events_.enableEvent(kDIOverflowEvent, bit(value, 7));
            return true;
        case r8(0x15):
            outputChannel_ = findOlderDMAChannel(bits(value, 0, 4));
            inputChannel_ = findOlderDMAChannel(bits(value, 4, 4));
            return true;
        case r16(0x26): port_.setCorrelatedLines(~value & 0xFF); return true;
        default: return false;
    }
    updateLevels();
    return true;
}

void tQRTCorrelatedIO::control(u32 value, u64 now) {
    // Clearing precedes the configuration, so a direction started by the same store begins with an
    // empty FIFO.
    if (bit(value, 0))
        clearInput();
    if (bit(value, 1))
        clearOutput();
    configure(input_, bits(value, 2, 3), bit(value, 8), bit(value, 10), now);
    configure(output_, bits(value, 5, 3), bit(value, 9), bit(value, 11), now);
    watchSources();
    // The two clear bits are masked off, so strobe_ does not see them as part of the word.
    if (strobe_.isBack(value & ~3u, 1 << 7))
        putOut();
}

void tQRTCorrelatedIO::configure(tDirection& direction, u32 clockBits, bool isRunning, bool isRequestBitSet,
                                 u64 now) {
    constexpr u32 kClocks[] = {kConstantLow, kAIScanStartSource, kAOUpdateSource, kPFI1Source};
    // The low two bits choose the source and the third inverts it: 5 selects kAIScanStartSource,
    // inverted. The clock is chosen before run can start the direction.
    direction.select({.source = kClocks[bits(clockBits, 0, 2)], .isInverted = bit(clockBits, 2)}, now);
    direction.isRequestBitSet = isRequestBitSet;
    direction.run(isRunning, now);
}

}  // namespace nSimulation
