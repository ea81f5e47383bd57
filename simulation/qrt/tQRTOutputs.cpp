/*
 * Feeds the analog outputs with samples from a FIFO or, on kLegacyWithFPGA, from a ring. Register
 * writes set the span of a channel, fill the list of channels and choose which channels are timed.
 * The list and the timing masks lie behind an address register, so the address has to be written
 * before the value. fetch() then takes one sample for each list entry and leaves it as the waiting
 * code of that channel.
 */
#include "simulation/qrt/tQRTOutputs.h"

#include <span>

#include "simulation/registerKeys.h"

namespace nSimulation {

tQRTOutputs::tQRTOutputs(const tModelRecord& model, tAnalogModel& analog)
    : tOutputs(model, model.hasFPGA() ? 0 : model.outputFIFOSamples, analog),
      hasRing_(model.variant == tVariant::kLegacyWithFPGA),
      ring_(hasRing_ ? model.outputFIFOSamples : 0) {
    // With nothing but the channel in the value, each output starts unipolar with a span of 10.
    for (u32 channel = 0; channel < model.outputs; ++channel)
        configure(channel << 8);
}

bool tQRTOutputs::write(u32 key, u32 value) {
    if (model_.outputs == 0)
        return false;
    switch (key) {
        case r32(0x14):
            // The low half is the earlier sample.
            fifo_.put(static_cast<u16>(value));
            fifo_.put(static_cast<u16>(value >> 16));
            updateRefilling();
            return !hasRing_;
        case r16(0x16): configure(value); return true;
        case r16(0x18): address_ = value; return true;
        case r16(0x1E): return writeBehindPort(value);
        default: return hasRing_ && ring_.write(key, value);
    }
}

bool tQRTOutputs::writeBehindPort(u32 value) {
    switch (address_) {
        case 0x10: timed_ = value; break;
        case 0x11: immediate_ = value; break;
        case 0x13:
            if (value == 6)
                fifo_.clear();
            updateRefilling();
            return true;
        case 0x14: return true;
        case 0x15:
            // Once the list is full, further entries are dropped, yet the access still counts as
            // known.
            if (listSize_ < list_.size())
                list_[listSize_++] = static_cast<u8>(bits(value, 0, 3));
            return true;
        case 0x16: listSize_ = bit(value, 0) ? 0 : listSize_; return true;
        default: store(address_, value); return address_ <= 7;
    }
    // An immediate bit beats a timed one: with timed_ 3 and immediate_ 1, channel 1 alone is
    // timed.
    for (u32 channel = 0; channel < model_.outputs; ++channel)
        dacs_[channel].isTimed = bit(timed_ & ~immediate_, channel);
    return true;
}

// Nothing is connected to the input for an outside reference.
void tQRTOutputs::configure(u32 value) {
    if (const u32 channel = bits(value, 8, 4); channel < model_.outputs) {
        dacs_[channel].isBipolar = bit(value, 0);
        // Bit 2 takes the span away whatever bit 0 says. 0x101 makes channel 1 bipolar with a span
        // of 20.
        dacs_[channel].span = bit(value, 2) ? 0 : bit(value, 0) ? 20 : 10;
    }
    // Bit 3 concerns the whole block, so it counts even if the channel does not exist.
    setAllAtZero(bit(value, 3));
}

// The block goes by its own list, whatever the timing chip counts.
bool tQRTOutputs::fetch(u32) {
    // All or nothing: with two list entries and one sample, nothing is taken. An empty list
    // succeeds without taking a sample.
    if (getSampleCount() < listSize_)
        return false;
    for (const u32 channel : std::span(list_.data(), listSize_)) {
        const u16 sample = hasRing_ ? ring_.take() : fifo_.take();
        // A sample for an absent channel is taken all the same; otherwise the samples after it
        // would go to the wrong channels.
        if (channel < model_.outputs)
            dacs_[channel].waitingCode = sample;
    }
    updateRefilling();
    return true;
}

}  // namespace nSimulation
