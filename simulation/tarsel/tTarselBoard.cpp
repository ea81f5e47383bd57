/*
 * Routes the register accesses of a simulated board by address space, then by a key that joins
 * offset and width. In the board space the blocks are asked one after another until one knows the
 * key. The window and chip spaces lead to the EEPROM, except for chip offsets that fall into a DMA
 * channel block. The interrupt line is up as long as at least one block holds its own line up.
 */
#include "simulation/tarsel/tTarselBoard.h"

#include <cmath>

#include "simulation/blocks/idleRegisters.h"

namespace nSimulation {

namespace {

constexpr u32 kOpenerSpace = nKvHostSim::busSpace(3, 1);
constexpr u32 kDMAChannels = 8;
constexpr f64 kThresholdCodes = 1024;

}  // namespace

template class tTimedBoard<tTarselParts>;

tTarselBoard::tTarselBoard(const tModelRecord& model, u32 productID)
    : tTimedBoard(model, kDMAChannels), eeprom_(model, productID, eepromCells_) {}

bool tTarselBoard::isInterruptAsserted() const {
    return timing_.isLineUp() || inputFIFO_.isLineUp() || correlatedIO_.isLineUp() || port_.isLineUp() ||
           isBlockLineUp();
}

std::optional<u32> tTarselBoard::readRegister(u32 space, u32 offset, u32 width) {
    const u32 key = registerKey(offset, width);
    switch (space) {
        case kBoardSpace: return readBoard(key);
        case kWindowSpace: return eeprom_.readWindow(key);
        case kChipSpace:
            // A DMA channel block has the first claim on a chip offset; only offsets outside the
            // blocks reach the EEPROM's local registers. Writes follow the same order.
            if (tDMAChannelBlock* const block = findBlock(offset))
                return block->read(keyInBlock(offset, width));
            return eeprom_.readLocal(key);
        default: return std::nullopt;
    }
}

bool tTarselBoard::writeRegister(u32 space, u32 offset, u32 width, u32 value) {
    const u32 key = registerKey(offset, width);
    switch (space) {
        case kBoardSpace: return writeBoard(key, value);
        case kWindowSpace:
            // The key register is taken here and also in the board space by writeOwn(). Both set
            // the same key, which has to be right before writeWindow() programs a byte.
            if (key != r16(0x082))
                return eeprom_.writeWindow(key, value, now_);
            eeprom_.writeKey(value);
            return true;
        case kChipSpace:
            if (tDMAChannelBlock* const block = findBlock(offset))
                return block->write(keyInBlock(offset, width), value);
            return eeprom_.writeLocal(key, value);
        case kOpenerSpace:
            if (key != r32(0x30))
                return false;
            eeprom_.writeOpener(value);
            return true;
        default: return false;
    }
}

std::optional<u32> tTarselBoard::readBoard(u32 key) {
    switch (key) {
        // Has to come before the chain below, which would return the timing value without bit 12.
        case r16(0x104): return *timing_.read(key, now_) | 1 << 12;
        // An offset can mean something else for each direction: writing 0x009 selects the DMA
        // channel of the outputs.
        case r8(0x009): return chassisLink_.status;
        case r8(0x007): return chassisLink_.isBusy.read();
        case r16(0x1DC): return signals_.getPins(tLines::kPFI);
        case r16(0x084): return eeprom_.isBusy(now_);
        // Quarter degrees as a 10-bit two's complement number: 25 degrees read as 100, and -1
        // degree gives -4, which is 0x3FC.
        case r32(0x46C): return static_cast<u32>(std::lround(analog_.getTemperature() * 4)) & 0x3FF;
        default: break;
    }
    // Each block is asked only while there is no value yet. This matters because a read can have
    // an effect: correlatedIO_ takes a sample at 0x220.
    std::optional<u32> value = inputFIFO_.read(key);
    if (!value)
        value = timing_.read(key, now_);
    if (!value)
        value = frontEnd_.read(key);
    if (!value)
        value = correlatedIO_.read(key);
    if (!value)
        value = port_.read(key);
    if (!value)
        value = clocks_.read(key);
    if (!value && isIdleRegister(key >> 8, key & 0xFF, false))
        value = 0;
    return value;
}

bool tTarselBoard::writeBoard(u32 key, u32 value) {
    const bool isKnown = writeOwn(key, value) || inputFIFO_.write(key, value) ||
                         timing_.write(key, value, now_) || frontEnd_.write(key, value) ||
                         outputs_.write(key, value) || routing_.write(key, value) ||
                         correlatedIO_.write(key, value, now_) || port_.write(key, value) ||
                         clocks_.write(key, value, now_) || isIdleRegister(key >> 8, key & 0xFF, true);
    followStore();
    return isKnown;
}

bool tTarselBoard::writeOwn(u32 key, u32 value) {
    switch (key) {
        case r8(0x268): inputChannel_ = findDMAChannel(bits(value, 0, 4)); return true;
        case r8(0x00B):
            // One byte selects two channels: 0x21 looks up 1 for counter 0 and 2 for counter 1.
            counterChannels_[0] = findDMAChannel(bits(value, 0, 4));
            counterChannels_[1] = findDMAChannel(bits(value, 4, 4));
            return true;
        case r16(0x17A): trigger_.control(value); return true;
        case r8(0x08C): trigger_.setChannel(bits(value, 0, 2)); return true;
        // The divisor is floating point, so fractions survive: code 512 gives 0.5, where integers
        // would give 0.
        case r16(0x044): trigger_.setLower({value / kThresholdCodes}); return true;
        case r16(0x046): trigger_.setUpper({value / kThresholdCodes}); return true;
        case r8(0x013): chassisLink_.control(value); return true;
        case r32(0x040): analog_.setPWM(bits(value, 0, 16), bits(value, 16, 16)); return true;
        case r16(0x082): eeprom_.writeKey(value); return true;
        default: return false;
    }
}

// The offset is that of the register in which a read shows the bit, such as 0x414 for the busy bit
// of the scan list. Other offsets are ignored.
void tTarselBoard::hold(u32 offset, bool on) {
    auto changing = change();
    switch (offset) {
        case 0x414: frontEnd_.holdListBusy(on); break;
        case 0x480: frontEnd_.holdModeBusy(on); break;
        case 0x44C: inputFIFO_.holdEmptyRequest(on); break;
        case 0x1C8: clocks_.holdLock(on); break;
        case 0x13A: timing_.getAO().holdFetch(on); break;
        case 0x007: chassisLink_.isBusy.hold(on); break;
        default: break;
    }
}

}  // namespace nSimulation
