/*
 * Sends a value to one output of a serial DAC. The chip type selects a table row with the form of
 * the address, the bit widths and the clock delay; shiftWord puts address and value on the line,
 * and a strobe of the device line follows. The rows are found by index, so they must stay in the
 * order of tCaldacType.
 */
#include "kvvarop/calibration/qrt/tCaldac.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

namespace {

// How a chip is told which of its outputs is meant. The value follows, most significant bit first.
enum class tAddressing {
    kNumber,
    kNumberLSBFirst,  // and three outputs have a partner that takes the same value
    kOneOfTwo,
};

struct tCaldacChip {
    tAddressing addressing;
    u32 addressBits, valueBits;
    u32 delay;  // nanoseconds
};

// clang-format off
constexpr tCaldacChip kCaldacChips[] = {
    {tAddressing::kOneOfTwo,       4, 12,  35},  // AD8522
    {tAddressing::kNumber,         3,  8,  60},  // AD8800
    {tAddressing::kNumber,         4,  8,  15},  // AD8804
    {tAddressing::kNumber,         0, 12, 120},  // DAC8043
    {tAddressing::kNumberLSBFirst, 4,  8, 200},  // MB88341
};
constexpr struct { u32 address, partner; } kPartners[] = {{3, 14}, {7, 13}, {11, 0}};
constexpr u32 kFirstOfTwo = 0xA, kSecondOfTwo = 0xC;
// clang-format on

void shiftWord(tBaseSerialCommand& line, const tCaldacChip& chip, u32 address, u32 value, tStatus2& status) {
    if (chip.addressing == tAddressing::kOneOfTwo)
        address = address == 0 ? kFirstOfTwo : kSecondOfTwo;
    // For an AD8804, address 5 and value 0x80 give 0x580, sent as 12 bits. The mask keeps a value
    // that is too large out of the address bits: 0x1FF is sent as 0xFF.
    const auto word = static_cast<u16>(address << chip.valueBits | (value & ((1u << chip.valueBits) - 1)));
    if (chip.addressing != tAddressing::kNumberLSBFirst)
        return line.writeBitsMSBFirst(chip.addressBits + chip.valueBits, word, chip.delay, status);
    // The two halves need separate calls because their bit orders differ: address 3 goes out as 1,
    // 1, 0, 0.
    line.writeBitsLSBFirst(chip.addressBits, static_cast<u16>(address), chip.delay, status);
    line.writeBitsMSBFirst(chip.valueBits, word, chip.delay, status);
}

}  // namespace

u32 tCaldac::getItemSize() const {
    // Rounded up to whole bytes: 12 bits take 2, 8 bits take 1. An unknown type counts as 1.
    return output_.chipType < std::size(kCaldacChips) ? (kCaldacChips[output_.chipType].valueBits + 7) / 8
                                                      : 1;
}

void tCaldac::write(u32 value, tStatus2& status) const {
    if (output_.chipType >= std::size(kCaldacChips))
        return raise(status, kStatusNoSuchItem);
    const tCaldacChip& chip = kCaldacChips[output_.chipType];
    const auto load = [&](u32 address) {
        shiftWord(line_, chip, address, value, status);
        line_.strobeDevice(output_.deviceLine, status);
    };
    // Held over both loads, so that no other holder of the guard can use the line between a word
    // and its strobe.
    const tSerialLineGuard guard(line_, status);
    line_.deselectEEPROM(status);
    load(output_.address);
    // Writing output 3 of an MB88341 also loads output 14, but writing 14 does not load 3.
    for (const auto& [address, partner] : kPartners)
        if (chip.addressing == tAddressing::kNumberLSBFirst && address == output_.address)
            load(partner);
}

}  // namespace nSylP100
