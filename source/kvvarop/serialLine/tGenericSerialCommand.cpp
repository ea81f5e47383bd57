/*
 * Moves bits over the serial line by setting fields of the board's registers, one edge at a time.
 * Writers put a bit on the data line and raise the clock through offerBit; readers pulse the clock
 * and sample an input field. Paced edges pass through makeEdge, unpaced ones through the bare
 * store. No method here takes the lock, so the caller holds the line around a whole transaction.
 */
#include "kvvarop/serialLine/tGenericSerialCommand.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;

namespace {

constexpr u32 kSelectDelay = 500, kWordReadDelay = 400;  // nanoseconds
constexpr u32 kDeviceLineCount = 5;

}  // namespace

tGenericSerialCommand::tGenericSerialCommand(tQRT_Sylvar& map, tStatus2& status) : map_(map) {
    map_.writeRegister(kSerialLine, 0, &status);
    map_.synchronize(&status);
}

// ---- Edges

// Writes to the board even when the bit does not change, because the stores pace the line.
void tGenericSerialCommand::store(tField field, u32 value, tStatus2& status) {
    map_.writeField(field, value, &status, nKvChip100::kForced);
}

// The pause begins when the store has reached the board.
void tGenericSerialCommand::makeEdge(tField field, u32 value, u32 delay, tStatus2& status) {
    store(field, value, status);
    map_.synchronize(&status);
    if (status.code >= 0 && delay != 0)
        delayFor(delay);
}

// Leaves the clock high.
void tGenericSerialCommand::offerBit(bool bit, u32 delay, tStatus2& status) {
    // The data stands for one delay before the rising clock, at which the device takes it.
    makeEdge(kSerialDataOut, bit, delay, status);
    setClockHigh(delay, status);
}

bool tGenericSerialCommand::sample(tField field, tStatus2& status) {
    return map_.readField(field, &status) == 1;
}

void tGenericSerialCommand::setClockHigh(u32 delay, tStatus2& status) {
    makeEdge(kSerialClock, 1, delay, status);
}

void tGenericSerialCommand::setClockLow(u32 delay, tStatus2& status) {
    makeEdge(kSerialClock, 0, delay, status);
}

// ---- Selecting

void tGenericSerialCommand::selectEEPROM(tStatus2& status) {
    makeEdge(kEEPROMSelect, 1, kSelectDelay, status);
}

void tGenericSerialCommand::deselectEEPROM(tStatus2& status) {
    // Pauses before the edge too, which keeps the last clock edge and the release apart.
    if (status.code >= 0)
        delayFor(kSelectDelay);
    makeEdge(kEEPROMSelect, 0, kSelectDelay, status);
}

void tGenericSerialCommand::selectDevice(u32 deviceLine, tStatus2& status) {
    if (deviceLine >= kDeviceLineCount)
        return raise(status, kStatusNoSuchItem);
    makeEdge(kDeviceSelect, 1u << deviceLine, 0, status);
}

void tGenericSerialCommand::deselectDevices(tStatus2& status) {
    makeEdge(kDeviceSelect, 0, 0, status);
}

// ---- Writing

void tGenericSerialCommand::writeBitsMSBFirst(u32 bitCount, u16 word, u32 delay, tStatus2& status) {
    setClockLow(delay, status);
    // Tests before it counts down: a bitCount of 3 sends bits 2, 1 and 0, and a bitCount of 0
    // sends nothing.
    for (u32 bit = bitCount; bit-- > 0;) {
        offerBit(word >> bit & 1, delay, status);
        // This falling edge has no pause of its own; the data phase of the next bit keeps the
        // clock low for one delay.
        store(kSerialClock, 0, status);
    }
    map_.synchronize(&status);
}

void tGenericSerialCommand::writeBitsLSBFirst(u32 bitCount, u16 word, u32 delay, tStatus2& status) {
    store(kSerialClock, 0, status);
    for (u32 bit = 0; bit < bitCount; ++bit) {
        offerBit(word >> bit & 1, delay, status);
        store(kSerialClock, 0, status);
    }
    map_.synchronize(&status);
}

void tGenericSerialCommand::writeBytes(const u8* bytes, u32 bitCount, u32 delay, tStatus2& status) {
    setClockLow(delay, status);
    for (u32 position = 0; position < bitCount; ++position) {
        offerBit(bitAt(bytes, position), delay, status);
        setClockLow(delay, status);
    }
}

void tGenericSerialCommand::writeBytesReversed(const u8* bytes, u32 bitCount, u32 delay, tStatus2& status) {
    setClockLow(delay, status);
    for (u32 position = bitCount; position-- > 0;) {
        offerBit(bitAt(bytes, position), delay, status);
        setClockLow(delay, status);
    }
}

// ---- Reading

u16 tGenericSerialCommand::readBits(u32 bitCount, tStatus2& status) {
    u16 word = 0;
    for (u32 bit = 0; bit < bitCount; ++bit) {
        setClockLow(kWordReadDelay, status);
        setClockHigh(kWordReadDelay, status);
        // Sampled while the clock is high. Reading 1, 0, 1 builds 5; beyond 16 bits the first ones
        // are shifted out.
        word = static_cast<u16>(word << 1 | sample(kSerialDataIn, status));
    }
    return word;
}

bool tGenericSerialCommand::readBitAfterClock(u32 delay, tStatus2& status) {
    setClockLow(delay, status);
    setClockHigh(delay, status);
    const bool bit = sample(kSerialDataIn, status);
    setClockLow(delay, status);
    return bit;
}

bool tGenericSerialCommand::readBitBeforeClock(u32 delay, tStatus2& status) {
    // The device already shows its bit, so the sample comes first and the pulse then brings up the
    // next. The clock must be low on entry, or the pulse has no rising edge.
    const bool bit = sample(kSensorDataIn, status);
    setClockHigh(delay, status);
    setClockLow(delay, status);
    return bit;
}

}  // namespace nSylP100
