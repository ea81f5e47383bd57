/*
 * Turns register writes into converter settings and deals samples from the FIFO out to the
 * converters. A channel's place says which sample of a set it receives. Settings and dividers are
 * stored first, and configure() then derives the converter's state from both, so they can be
 * written in either order.
 */
#include "simulation/tarsel/tTarselOutputs.h"

#include "simulation/blocks/tDMAChannelBlock.h"
#include "simulation/registerKeys.h"

namespace nSimulation {

tTarselOutputs::tTarselOutputs(const tModelRecord& model, tAnalogModel& analog)
    : tOutputs(model, model.outputFIFOSamples, analog) {
    // No channel receives a sample at place 15 unless a set has 16 samples, so channels stay out
    // of smaller sets until they are given a place.
    places_.fill(15);
    for (u32 channel = 0; channel < model.outputs; ++channel)
        configure(channel);
}

bool tTarselOutputs::write(u32 key, u32 value) {
    // Each channel has four bytes: 0x0C7 gives 7 / 4 = 1. Below 0x0C0 the subtraction wraps, but
    // channel is used only after the range check.
    const u32 offset = key >> 8, channel = (offset - 0x0C0) / 4 % kPlaces;
    if (offset >= 0x0C0 && offset < 0x100) {
        if (key == r32(0x0C0 + 4 * channel)) {
            store(channel, value & 0xFFFF);
            return true;
        }
        if (key == r8(0x0C2 + 4 * channel)) {
            places_[channel] = static_cast<u8>(value & 15);
            return true;
        }
        if (key != r8(0x0C3 + 4 * channel) || channel >= dacs_.size())
            return false;
        settings_[channel] = static_cast<u8>(value);
        configure(channel);
        return true;
    }
    switch (key) {
        case r8(0x264):
        case r8(0x265):
        case r8(0x266):
        case r8(0x267):
            isDivided_[offset - 0x264] = bit(value, 0);
            configure(offset - 0x264);
            return true;
        case r8(0x0A3): setAllAtZero(bit(value, 0)); return true;
        case r32(0x0A4):
            fifo_.put(static_cast<u16>(value));
            updateRefilling();
            return true;
        case r8(0x009): setDMAChannel(findDMAChannel(bits(value, 4, 4))); return true;
        default: return writeFIFOControl(key, value);
    }
}

void tTarselOutputs::configure(u32 channel) {
    const u32 settings = settings_[channel], reference = bits(settings, 3, 3);
    tDAC& dac = dacs_[channel];
    dac.isTimed = bit(settings, 6);
    dac.isBipolar = bit(settings, 7);
    // Reference 1 with the divider gives 10.1 / 5 = 2.02. A reference other than 0 or 1 gives a
    // span of 0.
    dac.span = (reference == 0 ? 20.2 : reference == 1 ? 10.1 : 0) / (isDivided_[channel] ? 5 : 1);
    dac.offset = bits(settings, 0, 3) == 1 ? 5 : 0;
    show(channel);
}

bool tTarselOutputs::fetch(u32 samples) {
    // A set is taken whole or not at all; taking part of one would shift later samples to the
    // wrong places.
    if (fifo_.getCount() < samples)
        return false;
    for (u32 place = 0; place < samples; ++place) {
        const u16 sample = fifo_.take();
        // Channels may share a place and then get the same sample; a sample whose place no channel
        // has is dropped.
        for (u32 channel = 0; channel < model_.outputs; ++channel) {
            if (places_[channel] == place)
                dacs_[channel].waitingCode = sample;
        }
    }
    updateRefilling();
    return true;
}

}  // namespace nSimulation
