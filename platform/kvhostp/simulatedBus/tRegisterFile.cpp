/*
 * Keeps one byte per register address in two maps, so accesses of different widths overlap as in
 * little-endian memory. Bus accesses and test hooks meet in these maps under the board's lock,
 * which the hooks take with change(). When that guard ends the bus looks at the line, so
 * setInterrupt only has to store the level.
 */
#include "kvhostp/simulatedBus/tRegisterFile.h"

#include "kvhostp/tPlatformClock.h"

namespace nKvHostSim {

namespace {

u64 getKey(u32 space, u32 offset, u32 byte) {
    // The sum stays within 32 bits and cannot carry into the space: space 2, offset 0x10, byte 1
    // gives 0x200000011.
    return u64{space} << 32 | (offset + byte);
}

}  // namespace

void tRegisterFile::setInput(u32 space, u32 offset, u32 width, u32 value) {
    const auto changing = change();
    for (u32 byte = 0; byte < width / 8; ++byte)
        inputs_[getKey(space, offset, byte)] = static_cast<u8>(value >> 8 * byte);
}

void tRegisterFile::clearInput(u32 space, u32 offset, u32 width) {
    const auto changing = change();
    for (u32 byte = 0; byte < width / 8; ++byte)
        inputs_.erase(getKey(space, offset, byte));
}

u32 tRegisterFile::getOutput(u32 space, u32 offset, u32 width) {
    const auto changing = change();
    u32 value = 0;
    for (u32 byte = 0; byte < width / 8; ++byte)
        value |= u32{written_[getKey(space, offset, byte)]} << 8 * byte;
    return value;
}

void tRegisterFile::setInterrupt(bool asserted) {
    const auto changing = change();
    isAsserted_ = asserted;
}

u64 tRegisterFile::advance(u64) {
    return tPlatformClock::kNever;
}

u32 tRegisterFile::read(u32 space, u32 offset, u32 width) {
    u32 value = 0;
    for (u32 byte = 0; byte < width / 8; ++byte) {
        const u64 key = getKey(space, offset, byte);
        const auto input = inputs_.find(key);
        // Chosen for each byte: with an 8-bit input at offset 0, a 16-bit read there takes only
        // its low byte from the input.
        value |= u32{input != inputs_.end() ? input->second : written_[key]} << 8 * byte;
    }
    return value;
}

void tRegisterFile::write(u32 space, u32 offset, u32 width, u32 value) {
    for (u32 byte = 0; byte < width / 8; ++byte)
        written_[getKey(space, offset, byte)] = static_cast<u8>(value >> 8 * byte);
}

bool tRegisterFile::isInterruptAsserted() const {
    return isAsserted_;
}

}  // namespace nKvHostSim
