/*
 * Keeps the samples of analog output in a ring that registers or DMA fill and `take` empties.
 * Registers count entries of two samples, the state counts single samples, hence the factors of 2.
 * Positions, ends and `count` depend on one another, so a moved position has its count worked out
 * anew.
 */
#include "simulation/qrt/tOutputRing.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

void tOutputRing::reload() {
    state_ = {.readEnd = memory_, .writeEnd = memory_};
}

std::optional<u32> tOutputRing::read(u32 key) const {
    switch (key) {
        case r32(0x244): return state_.showsMemory ? memory_ / 2 : u32{getSamplesToRequest() == 0} << 3;
        case r32(0x250): return state_.read / 2;
        case r32(0x258): return state_.write / 2;
        default: return std::nullopt;
    }
}

bool tOutputRing::write(u32 key, u32 value) {
    // 0 stands for the whole memory, and larger ends are cut to it.
    const auto toEnd = [this](u64 entries) {
        return entries == 0 ? memory_ : static_cast<u32>(std::min<u64>(2 * entries, memory_));
    };
    switch (key) {
        case r32(0x248): control(value); return true;
        case r32(0x24C):
            put(static_cast<u16>(value));
            put(static_cast<u16>(value >> 16));
            return true;
        case r32(0x250): setPosition(state_.read, value); return true;
        case r32(0x258): setPosition(state_.write, value); return true;
        case r32(0x254): state_.readEnd = toEnd(value); return true;
        case r32(0x25C):
            // This register names the last entry, not a number of entries. The sum is 64 bits wide
            // so that 0xFFFFFFFF does not wrap to 0.
            state_.writeEnd = toEnd(u64{value} + 1);
            state_.write %= state_.writeEnd;
            return true;
        case r32(0x260): state_.level = 2 * bits(value, 0, 24); return true;
        // The two halves of a 64-bit total, doubled into samples: the low one fills bits 1 to 32,
        // the high one starts at bit 33.
        case r32(0x264): state_.storedTotal = state_.storedTotal >> 33 << 33 | u64{value} << 1; return true;
        case r32(0x268):
            state_.storedTotal = state_.storedTotal % (u64{1} << 33) | u64{value} << 33;
            return true;
        default: return false;
    }
}

void tOutputRing::control(u32 value) {
    state_.showsMemory = false;
    state_.isRunning = bit(value, 0);
    state_.isDMAOn = bit(value, 3);
    state_.isInterruptOn = bit(value, 6);
    if (!state_.isRunning)
        state_.total.reset();
    // Comes after the stop above, so a total loaded by the same write survives it.
    if (bit(value, 7)) {
        state_.total = state_.storedTotal;
        state_.written = 0;
    }
    // At 0 already, the call is skipped: it would count a full ring as empty, because both
    // positions are then equal.
    if (bit(value, 8) && state_.read != 0)
        setPosition(state_.read, 0);
}

void tOutputRing::setPosition(u32& position, u32 entry) {
    position = static_cast<u32>(2 * u64{entry} % state_.writeEnd);
    // With an end of 8, write at 2 and read at 6, (2 + 8 - 6) % 8 leaves 4 samples.
    state_.count = (state_.write + state_.writeEnd - state_.read % state_.writeEnd) % state_.writeEnd;
}

void tOutputRing::put(u16 sample) {
    if (getFree() == 0)
        return;
    samples_[state_.write] = sample;
    noteWritten(1);
}

// Sets no limit itself, so callers must stay within `getFree()`.
void tOutputRing::noteWritten(u32 samples) {
    state_.write = (state_.write + samples) % state_.writeEnd;
    state_.count += samples;
    state_.written += samples;
}

// Does not test for an empty ring; unless it repeats, `count` must be above 0 or it wraps. Reading
// turns at `readEnd`, which may differ from `writeEnd`.
u16 tOutputRing::take() {
    const u16 sample = samples_[state_.read];
    state_.read = state_.read + 1 >= state_.readEnd ? 0 : state_.read + 1;
    if (!isRepeating())
        --state_.count;
    return sample;
}

u32 tOutputRing::getSamplesToRequest() const {
    const u32 level = state_.level == 0 ? state_.writeEnd : state_.level;
    // With a level of 100 and 30 free it asks for 70; the `min` gives 0 once more is free.
    return level - std::min(level, getFree());
}

u32 tOutputRing::getDMARoom() const {
    const u64 left = state_.total ? *state_.total - std::min(*state_.total, state_.written) : memory_;
    // Whole entries up to the ring's end, so that a transfer need not wrap: 50 left, 31 free and
    // 10 to the end give 10.
    return static_cast<u32>(std::min<u64>({left, getFree() / 2 * 2, state_.writeEnd - state_.write}));
}

}  // namespace nSimulation
