/*
 * Drives the DACs from register writes and from a FIFO of timed samples. An untimed channel shows
 * a written code at once. A timed one goes in two steps: `fetch` moves a set of samples from the
 * FIFO to the waiting codes, and `update` then makes these current, passes the volts to the analog
 * model and logs them for `takeUpdates`. Whatever changes the FIFO or its request mode must end in
 * `updateRefilling`, as the request depends on its memory.
 */
#include "simulation/tTarselOutputs.h"

#include <utility>

#include "simulation/registerKeys.h"
#include "simulation/tDMAChannelBlock.h"

namespace nSimulation {

tTarselOutputs::tTarselOutputs(const tModelRecord& model, tAnalogModel& analog)
    : dacCount_(model.outputs), analog_(analog) {
    // Place 15 is the last of the 16: a set of up to 15 samples has no such place, so the channel
    // keeps its code until a place is written.
    places_.fill(15);
}

u32 tTarselOutputs::getFIFOStatus() const {
    // Half is rounded down: with a depth of 8191 it is 4095, so bit 13 is up from 4096 samples on.
    return u32{fifo_.isEmpty()} << 12 | u32{fifo_.getCount() > fifo_.getDepth() / 2} << 13 |
           u32{fifo_.isFull()} << 14;
}

bool tTarselOutputs::write(u32 key, u32 value) {
    // Four bytes belong to each channel: offset 0x0CA gives 10 / 4 = 2, and its byte 2 is the
    // channel's place. Below 0x0C0 the subtraction wraps, but then `channel` is not used.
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
        dacs_[channel].settings = static_cast<u8>(value);
        show(channel);
        return true;
    }
    switch (key) {
        case r8(0x264):
        case r8(0x265):
        case r8(0x266):
        case r8(0x267):
            dacs_[offset - 0x264].isDivided = bit(value, 0);
            show(offset - 0x264);
            return true;
        case r8(0x0A3):
            areAllAtZero_ = bit(value, 0);
            for (u32 each = 0; each < dacCount_; ++each)
                show(each);
            return true;
        case r32(0x0A4): fifo_.put(static_cast<u16>(value)); break;
        case r16(0x1A8):
            if (bit(value, 0))
                fifo_.clear();
            break;
        case r8(0x009): channel_ = findDMAChannel(bits(value, 4, 4)); return true;
        case r16(0x184): isDMAOn_ = bit(value, 12); return true;
        case r16(0x14E):
            fifo_.setRepeating(bit(value, 13));
            request_ = static_cast<tRequest>(bits(value, 14, 2));
            break;
        default: return false;
    }
    // Only the cases that touch the FIFO or its request mode get here; the others have returned.
    updateRefilling();
    return true;
}

std::vector<tUpdate> tTarselOutputs::takeUpdates() {
    // The exchange leaves an empty list behind, so an update is handed out once.
    return std::exchange(updates_, {});
}

i32 tTarselOutputs::tDAC::getValue() const {
    // Bit 7 selects two's complement: 0xFFFF is -1 with it and 65535 without.
    return bit(settings, 7) ? static_cast<i16>(code) : static_cast<i32>(code);
}

f64 tTarselOutputs::tDAC::getVolts() const {
    const u32 reference = bits(settings, 3, 3), offset = bits(settings, 0, 3);
    const f64 span = reference == 0 ? 20.2 : reference == 1 ? 10.1 : 0;
    // With reference 0, code 16384 gives 16384 * 20.2 / 65536 = 5.05 V, or 1.01 V if divided. The
    // offset is added after the division, so it stays at 5 V. References above 1 leave only the
    // offset.
    return getValue() * span / 65536 / (isDivided ? 5 : 1) + (offset == 1 ? 5 : 0);
}

void tTarselOutputs::store(u32 channel, u32 code) {
    if (channel >= dacCount_)
        return;
    // A timed channel keeps the code waiting until the next `update`.
    dacs_[channel].waitingCode = code;
    if (!dacs_[channel].isTimed()) {
        dacs_[channel].code = code;
        show(channel);
    }
}

void tTarselOutputs::show(u32 channel) {
    // Zeroing hides the codes but does not change them, so they come back when it ends.
    if (channel < dacCount_)
        analog_.setOutput(channel, areAllAtZero_ ? 0 : dacs_[channel].getVolts());
}

bool tTarselOutputs::fetch(u32 samples) {
    // A set is taken whole or not at all, so the places stay in step with the samples.
    if (fifo_.getCount() < samples)
        return false;
    for (u32 place = 0; place < samples; ++place) {
        const u16 sample = fifo_.take();
        for (u32 channel = 0; channel < dacCount_; ++channel) {
            // Channels with the same place get the same sample; a sample whose place no channel
            // has is dropped.
            if (places_[channel] == place)
                dacs_[channel].waitingCode = sample;
        }
    }
    updateRefilling();
    return true;
}

void tTarselOutputs::update(u64 now) {
    for (u32 channel = 0; channel < dacCount_; ++channel) {
        tDAC& dac = dacs_[channel];
        if (!dac.isTimed())
            continue;
        dac.code = dac.waitingCode;
        show(channel);
        updates_.push_back({now, channel, dac.getValue()});
    }
}

u32 tTarselOutputs::getSamplesToRequest() const {
    u32 highest = 0;  // count at which the FIFO asks for more
    switch (request_) {
        case kWhileEmpty: break;
        case kBelowHalf:
        case kBelowHalfUntilFull: highest = fifo_.getDepth() / 2 - 1; break;
        case kWhileNotFull: highest = fifo_.getDepth() - 1; break;
    }
    // How many samples must still leave before the FIFO asks; 0 means that it asks now. At a depth
    // of 8191, `kBelowHalf` has 4095 - 1 = 4094 as its highest, so a count of 5000 gives 906.
    return fifo_.getCount() > highest ? fifo_.getCount() - highest : 0;
}

void tTarselOutputs::updateRefilling() {
    // Refilling starts when the count is low and then goes on until the FIFO is full, even above
    // half.
    isRefilling_ = isLow() || (isRefilling_ && !fifo_.isFull());
}

}  // namespace nSimulation
