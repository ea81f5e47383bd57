/*
 * Plays two serial chips bit by bit, an EEPROM and a thermometer. The EEPROM gets its factory
 * contents at construction, gathers bits into instruction, address and data bytes, and prepares
 * answers as bytes complete; a write waits for `deselect`. The thermometer acts on its 8th and
 * 16th bit.
 */
#include "simulation/qrt/serialChips.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "simulation/registerKeys.h"

namespace nSimulation {

namespace {

void putX25040Image(const tModelRecord& model, tEEPROMCells& cells) {
    // Stops when no set bits are left, so 50 fills a single cell and the cells above it keep what
    // they held.
    const auto putLittleEndian = [&](u32 address, u32 value) {
        for (; value != 0; value >>= 8)
            cells[address++] = static_cast<u8>(value);
    };
    for (const u32 trims : {82, 308})
        std::fill_n(&cells[trims], 160, 0x80);
    for (const u32 temperature : {268, 278}) {
        putLittleEndian(temperature, 50);
        putLittleEndian(temperature + 4, kFactoryDate);
    }
    cells.putText(288 + 8, kFactorySecondPassword, -2);  // from the top of the item down
    cells.putText(298 + 8, kFactoryPassword, -2);
    cells[497] = static_cast<u8>(model.inputBits);
    cells[503] = 11;  // the layout's version
}

void putX25080Image(const tModelRecord& model, u32 productID, tEEPROMCells& cells) {
    constexpr u32 kHeader[] = {352, 20, 208, 142, 64, 142, 372, 10};  // strings, two areas, user text
    cells.put({0, 2, productID & 0xFFFF});
    cells[2] = 1;
    // Eight two-byte words from cell 16 on. They name places filled below, so both must change
    // together: text at 352, areas at 64 and 208, and 142 cells per area, which is 14 of values
    // and 128 of trims.
    for (u32 word = 0; word < std::size(kHeader); ++word)
        cells.put({16 + 2 * word, 2, kHeader[word]});
    for (const u32 area : {64, 208}) {
        cells.put({area, 6, kFactoryDate});
        cells.put({area + 6, 4, model.hasFPGA() ? 50u : 4915u});  // 25 degrees, as the board reads them
        cells.put({area + 10, 4, std::bit_cast<u32>(model.hasFPGA() ? 5.0f : 4.5f)});
        std::fill_n(&cells[area + 14], 128, 0x80);
    }
    cells.putText(352, kFactoryPassword);
    cells.putText(362, kFactorySecondPassword);
    // Runs on boards with an FPGA alone; of each 8 cells it fills the first four.
    for (u32 gain = 512; model.hasFPGA() && gain < tEEPROMCells::kSize; gain += 8)
        cells.put({gain, 4, std::bit_cast<u32>(1.0f)});
}

}  // namespace

tSerialEEPROM::tSerialEEPROM(const tModelRecord& model, u32 productID, tEEPROMCells& cells)
    : isSmall_(model.isLegacy()), cells_(cells) {
    if (isSmall_)
        putX25040Image(model, cells);
    else
        putX25080Image(model, productID, cells);
}

void tSerialEEPROM::shiftIn(bool bit) {
    byteIn_ = static_cast<u8>(byteIn_ << 1 | u32{bit});
    // The 8th bit completes byte 0, the 16th byte 1.
    if (++bitsIn_ % 8 == 0)
        takeByte(bitsIn_ / 8 - 1);
}

void tSerialEEPROM::takeByte(u32 number) {
    if (number == 0) {
        // The small chip carries the ninth address bit in bit 3 of the instruction: 0x0B, 0x10 is
        // a read (3) from cell 0x110.
        instruction_ = isSmall_ ? byteIn_ & ~8u : byteIn_;
        address_ = isSmall_ ? bits(byteIn_, 3, 1) : 0;
    } else if (number < getHeaderBytes()) {
        address_ = address_ << 8 | byteIn_;
    } else {
        // Data beyond 32 bytes overwrites the buffer from its start.
        page_[(number - getHeaderBytes()) % page_.size()] = byteIn_;
    }

    if (instruction_ == kReadStatus && number == 0) {
        // The answer is formed before the count drops, so two status reads after a write show
        // busy. After that the cells decide.
        byteOut_ = status_ | u8{isBusy()};
        busyReads_ -= busyReads_ > 0;
    } else if (instruction_ == kRead && number + 1 >= getHeaderBytes()) {
        // The first answer must be ready once the last address byte is in, hence the `+ 1`.
        // Further bytes bring the following cells, wrapping at the chip's end.
        byteOut_ = cells_.read(address_++ % (isSmall_ ? 512 : 1024));
    }
}

void tSerialEEPROM::shiftOut() {
    output_ = bit(byteOut_, 7);
    byteOut_ = static_cast<u8>(byteOut_ << 1);
}

void tSerialEEPROM::deselect() {
    const u32 bytes = bitsIn_ / 8;
    // While busy, the chip drops the whole instruction, a write enable included.
    if (bytes == 0 || isBusy())
        return;
    isWriteEnabled_ |= instruction_ == kWriteEnable;
    const bool isWrite = instruction_ == kWrite && bytes > getHeaderBytes();
    const bool isStatusWrite = instruction_ == kWriteStatus && bytes > 1;
    // The `||` keeps other instructions from using up the write enable; a write consumes it, so
    // the next one needs a new enable.
    if (!(isWrite || isStatusWrite) || !std::exchange(isWriteEnabled_, false))
        return;
    busyReads_ = 2;
    if (isStatusWrite) {
        status_ = byteIn_ & 0x8C;
        return;
    }
    const u32 pageSize = static_cast<u32>(page_.size());
    const bool isProtected = bits(status_, 2, 2) == 3;
    // Wraps within the page: four bytes at 62 go to cells 62, 63, 32 and 33. With both protection
    // bits set nothing is programmed, though the chip still turns busy.
    for (u32 i = 0; !isProtected && i < std::min(bytes - getHeaderBytes(), pageSize); ++i)
        cells_.program(address_ / pageSize * pageSize + (address_ + i) % pageSize, page_[i]);
}

void tSerialThermometer::shiftIn(bool bit) {
    enum tCommand : u32 {
        kWriteConfiguration = 0x0C,
        kReadTemperature = 0xAA,
        kReadConfiguration = 0xAC,
        kStart = 0xEE
    };
    // Further bits are ignored until `select` clears the count.
    if (bitsIn_ >= 16)
        return;
    shifted_ |= u32{bit} << bitsIn_++;
    const u32 command = shifted_ & 0xFF;
    if (bitsIn_ == 16 && command == kWriteConfiguration)
        configuration_ = shifted_ >> 8;
    if (bitsIn_ != 8)
        return;
    isConverting_ |= command == kStart;
    if (command == kReadConfiguration)
        answer_ = configuration_;
    // Nine bits of half degrees in two's complement: 25 gives 50, -1.5 gives 0x1FD. Before a start
    // command the answer stays at the 0 that `select` set.
    if (command == kReadTemperature && isConverting_)
        answer_ = static_cast<u32>(std::lround(2 * analog_.getTemperature())) & 0x1FF;
}

void tSerialThermometer::shiftOut() {
    output_ = bit(answer_, 0);
    answer_ >>= 1;
}

}  // namespace nSimulation
