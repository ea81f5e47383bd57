/*
 * Directs each register access of an older board to the part that answers for it. Board registers
 * go through readBoard and writeBoard, which ask the parts in turn until one knows the key;
 * accesses to the timing chip are recognised first and go to readChip and writeChip. Those
 * translate the chip's 16-bit addresses into the newer boards' offsets, so that timing_, routing_
 * and clocks_ need only one register layout. onPresent carries the state of the FIFOs and the
 * FPGAs back to the chip's interrupt groups, and the forecasts beside it tell when these could
 * next change.
 */
#include "simulation/qrt/tQRTBoard.h"

#include <bit>

#include "simulation/blocks/idleRegisters.h"

namespace nSimulation {

namespace {

constexpr u32 kOlderDMAChannels = 3;
constexpr u32 kPFI0Input = 8;  // of the analog model
constexpr u32 kAIMode1 = 0x0C, kInterruptControl = 0x3B;

constexpr u32 toNewerOffset(u32 address) {
    return 0x100 + 2 * address;
}

// Registers of 32 bits have their high half at the even address.
constexpr bool isWideRead(u32 address) {
    return (address >= 0x08 && address <= 0x0B) || (address >= 0x12 && address <= 0x15);
}

constexpr bool isWideWrite(u32 address) {
    return (address >= 0x0E && address <= 0x15) || (address >= 0x1C && address <= 0x23) ||
           (address >= 0x28 && address <= 0x33);
}

// Chip addresses 2 to 7 can be reached without the address port.
constexpr std::optional<u32> findChipAddress(u32 key, u32 port) {
    // A key holds the offset above its low byte, and the comparison with r16 lets only 16-bit
    // accesses through. Offset 0x0A gives chip address 5, while 0x02 gives the address stored in
    // the port.
    const u32 offset = key >> 8;
    if (key != r16(offset) || offset < 0x02 || offset > 0x0E || offset % 2 != 0)
        return std::nullopt;
    return offset == 0x02 ? port : offset / 2;
}

constexpr u32 toNewerCounterMode(u32 mode) {
    // Moves bits 1 and 2 to 0 and 1, bit 0 to 2, bit 3 to 7 and bit 4 to 8; bit 5 stays and higher
    // bits are dropped. For example, 0x0B becomes 0x01 + 0x04 + 0x80 = 0x85.
    return bits(mode, 1, 2) | bits(mode, 0, 1) << 2 | bits(mode, 5, 1) << 5 | bits(mode, 3, 1) << 7 |
           bits(mode, 4, 1) << 8;
}

// The variants share one list of registers, and a reset stores to all of it.
constexpr bool isResetOfAnyVariant(u32 key, u32 value) {
    // Asked last in writeBoard, when no part has taken the store. It only makes the store count as
    // known and changes nothing.
    constexpr u32 kCleared[]{r8(0x05),  r16(0x1A), r16(0x20), r16(0x22),
                             r16(0x44), r16(0x46), r32(0x88), r32(0x90)};
    return key == r32(0x84) ? value == 8 : value == 0 && std::ranges::count(kCleared, key) != 0;
}

}  // namespace

// The header declares this instantiation extern, so the template's code is made here.
template class tTimedBoard<tQRTParts>;

tQRTBoard::tQRTBoard(const tModelRecord& model, u32 productID)
    : tTimedBoard(model, kOlderDMAChannels), serialLine_(model, productID, eepromCells_, analog_, trigger_) {
    // The same input that a store to 0x0F selects while bit 7 is clear.
    trigger_.setChannel(kPFI0Input);
}

// --- What stands beside the timing chip, as the chip sees it

void tQRTBoard::onPresent() {
    // A finished image resets the FIFO or ring behind its window. This has to precede the levels
    // below, which would otherwise still show the interrupt settings from before the image.
    if (loader_.isLoading()) {
        const auto window = loader_.takeImage(
            [this](u32 channel, u8* data, u32 bytes) { return takeFromChannel(channel, data, bytes); });
        if (window == tFPGALoader::kInputWindow)
            inputFIFO_.reload();
        if (window == tFPGALoader::kOutputWindow)
            outputs_.getRing().reload();
    }
    tInterruptGroup& groupA = timing_.getGroupA();
    // takeOverflow clears the flag, so one overflow sets the event once, while the request below
    // is a level that follows the FIFO.
    if (inputFIFO_.takeOverflow())
        groupA.set(kAIOverflowEvent);
    groupA.setLevel(kAIRequest, inputFIFO_.isRequesting());
    // An input with nothing behind it is high.
    const bool isInput0High = !model_.hasFPGA() || correlatedIO_.isLineUp();
    const bool isInput1High = !model_.hasFPGA() || inputFIFO_.isLineUp() || outputs_.getRing().isLineUp();
    // The control bit inverts the input: a high input requests while bit 2 is 0 and is quiet while
    // it is 1. Bit 3 does the same for group B.
    groupA.setLevel(kPassThrough, isInput0High != bit(chip_[kInterruptControl], 2));
    timing_.getGroupB().setLevel(kPassThrough, isInput1High != bit(chip_[kInterruptControl], 3));
}

u64 tQRTBoard::getSamplesToInterrupt() const {
    const tInterruptGroup& group = timing_.getGroupA();
    const u64 toOverflow = group.isAwaited(kAIOverflowEvent) ? inputFIFO_.getSamplesToOverflow() : 0;
    const u64 toData = model_.hasFPGA()              ? inputFIFO_.getSamplesToInterrupt()
                       : group.isAwaited(kAIRequest) ? inputFIFO_.getSamplesToRequest()
                                                     : 0;
    // 0 means that nothing is awaited, so it must not win the minimum: 0 and 12 give 12, and 30
    // and 12 give 12 too.
    return toOverflow == 0 || toData == 0 ? std::max(toOverflow, toData) : std::min(toOverflow, toData);
}

u64 tQRTBoard::getNextOwnInterrupt() const {
    const tOutputRing& ring = outputs_.getRing();
    const u64 next = loader_.getNextTake();
    // The ring raises its line once enough samples have been fetched from it, so the time of that
    // fetch is the time of the interrupt.
    return ring.isAwaited() ? std::min(next, timing_.getAO().getTimeOfFetch(ring.getSamplesToRequest()))
                            : next;
}

// --- Registers

std::optional<u32> tQRTBoard::readRegister(u32 space, u32 offset, u32 width) {
    const u32 key = registerKey(offset, width);
    if (space == kChipSpace) {
        // The DMA channels' blocks lie in the same space as the loader's local registers and take
        // precedence over them.
        tDMAChannelBlock* const block = findBlock(offset);
        return block != nullptr ? block->read(keyInBlock(offset, width)) : loader_.readLocal(key);
    }
    if (space == kWindowSpace && loader_.showsPins())
        return loader_.readPins(key);
    if (space != kBoardSpace && space != kWindowSpace)
        return std::nullopt;
    // Where the loader does not answer, the read gives ones in the full width, such as 0xFFFF for
    // 16 bits. Stores there are accepted without effect.
    return loader_.answers(offset) ? readBoard(key) : bits(~u32{0}, 0, width);
}

bool tQRTBoard::writeRegister(u32 space, u32 offset, u32 width, u32 value) {
    const u32 key = registerKey(offset, width);
    if (space == kChipSpace) {
        tDMAChannelBlock* const block = findBlock(offset);
        return block != nullptr ? block->write(keyInBlock(offset, width), value)
                                : loader_.writeLocal(key, value);
    }
    if (space == kWindowSpace && loader_.showsPins()) {
        const bool isKnown = loader_.writePins(key, value);
        if (loader_.isLoading())  // then the first FPGA has no registers, and so no requests for DMA
            correlatedIO_.write(r8(0x15), 0, now_);
        return isKnown;
    }
    if (space != kBoardSpace && space != kWindowSpace)
        return false;
    const bool isKnown = !loader_.answers(offset) || writeBoard(key, value);
    followStore();
    return isKnown;
}

std::optional<u32> tQRTBoard::readBoard(u32 key) {
    if (const auto address = findChipAddress(key, chipAddress_))
        return readChip(*address);
    switch (key) {
        case r8(0x01):
            return serialLine_.read() |
                   u32{model_.variant == tVariant::kLegacy && inputFIFO_.isSampleWaiting()} << 7;
        // The low bits hold the exponent of the memory size, rounded up: 1024 bytes give
        // bit_width(1023) = 10, so 0x8A is read.
        case r8(0x1B): return 0x80 | static_cast<u32>(std::bit_width(inputFIFO_.getMemoryBytes() - 1));
        case r16(0x40): return model_.variant == tVariant::kLegacyWithFPGA;
        default: break;
    }
    // The search has to stop at the first answer, since a read can have effects: the input FIFO
    // gives up samples when its data register is read.
    std::optional<u32> value = inputFIFO_.read(key);
    if (!value)
        value = outputs_.read(key);
    if (!value)
        value = correlatedIO_.read(key);
    if (!value)
        value = frontEnd_.read(key);
    return value ? value : loader_.read(key);
}

bool tQRTBoard::writeBoard(u32 key, u32 value) {
    if (const auto address = findChipAddress(key, chipAddress_))
        return writeChip(*address, value);
    // Each part returns false for a key that it does not know, and the first true ends the chain.
    // writeOwn also returns false for registers that this model lacks, so that a reset's store to
    // them can still be accepted at the end.
    return writeOwn(key, value) || inputFIFO_.write(key, value) || outputs_.write(key, value) ||
           correlatedIO_.write(key, value, now_) || frontEnd_.write(key, value) ||
           loader_.write(key, value) || isResetOfAnyVariant(key, value);
}

bool tQRTBoard::writeOwn(u32 key, u32 value) {
    switch (key) {
        case r16(0x00): chipAddress_ = value; return true;
        case r8(0x0D): serialLine_.write(value); return true;
        case r8(0x09):
            inputChannel_ = findOlderDMAChannel(bits(value, 0, 4));
            outputs_.setDMAChannel(findOlderDMAChannel(bits(value, 4, 4)));
            return true;
        case r8(0x0B):
            counterChannels_[0] = findOlderDMAChannel(bits(value, 0, 4));
            counterChannels_[1] = findOlderDMAChannel(bits(value, 4, 4));
            return true;
        case r8(0x19):
            timing_.getCounter(0).setStoring(bits(value, 1, 1));
            timing_.getCounter(1).setStoring(bits(value, 2, 1));
            return true;
        case r8(0x05):
            if (model_.isLegacy())
                analog_.setReferenceCode(value);
            return model_.isLegacy();
        case r16(0x20):
        case r16(0x22):
            (key == r16(0x20) ? pwmHigh_ : pwmLow_) = value;
            // The two halves arrive in separate stores, so the pair is handed on after each, with
            // the other half as last stored.
            analog_.setPWM(pwmHigh_, pwmLow_);
            return !model_.isLegacy();
        // Bits 3 to 5 count only while bit 7 is set: 0x98 selects channel 3, but 0x18 selects the
        // PFI0 input.
        case r8(0x0F): trigger_.setChannel(bit(value, 7) ? bits(value, 3, 3) : kPFI0Input); return true;
        case r16(0x44):
        case r16(0x46): {
            if (model_.variant != tVariant::kLegacyWithFPGA)
                return false;
            // The code becomes a fraction of 2 to the power of triggerBits; with 12 bits, 0x800
            // gives 2048 / 4096 = 0.5. The cast comes first, as a division of integers would drop
            // the fraction.
            const tAnalogTrigger::tThreshold threshold{static_cast<f64>(bits(value, 0, 12)) /
                                                       (1 << model_.triggerBits)};
            if (key == r16(0x46))
                trigger_.setUpper(threshold);
            else
                trigger_.setLower(threshold);
            return true;
        }
        // Known registers whose value has no effect here.
        case r8(0x1D):
        case r8(0x1F):
        case r16(0x14):
        case r16(0x40): return true;
        default: return false;
    }
}

std::optional<u32> tQRTBoard::readChip(u32 address) {
    switch (address) {
        // The FIFO stands outside timing_, so its flags are merged into the status word here.
        case 0x02: return *timing_.read(r16(0x104), now_) | inputFIFO_.getStatus();
        case 0x36: return port_.getPins();
        case 0x47: return chassisLink_.status | u32{chassisLink_.isBusy.read()} << 15;
        default: break;
    }
    if (isWideRead(address))
        return bits(*timing_.read(r32(toNewerOffset(address & ~1u)), now_), address % 2 == 0 ? 16 : 0, 16);
    const u32 offset = toNewerOffset(address);
    return isIdleRegister(offset, 16, false) ? 0 : timing_.read(r16(offset), now_);
}

bool tQRTBoard::writeChip(u32 address, u32 value) {
    // The address port takes whatever value is stored, so an address can lie beyond the array.
    if (address >= chip_.size())
        return false;
    // Kept before anything acts on it, because a wide register is put together from two stored
    // halves and the case for 0x3C looks back at kAIMode1.
    chip_[address] = static_cast<u16>(value);
    if (isWideWrite(address)) {
        // A store to either half sends both, so after the first of two stores the register briefly
        // holds one new and one old half.
        const u32 high = address & ~1u;
        return writeAsNewer(r32(toNewerOffset(high)),
                            (u32{chip_[high]} << 16 | chip_[high + 1]) & kOlderCounterMask);
    }
    switch (address) {
        // Cases that return are finished here; those that break also go on to the newer layout
        // below, with value as changed.
        case 0x16:
        case 0x18:
        case 0x41: return true;
        case 0x1A:
        case 0x1B: value = toNewerCounterMode(value); break;
        case 0x34: port_.setLevels(value); return true;
        case 0x35: port_.setOutputs(value); return true;
        case 0x37: chassisLink_.control(value); return true;
        case 0x3A:
            clocks_.takeTimebaseFromLine(bit(value, 0));
            routing_.offerTimebase(bit(value, 1));
            break;
        case 0x3C:
            // The stored mode word decides: a conversion is made at once only while bits 11 to 15
            // of kAIMode1 select the constant low source.
            if (convertOutput_.isBack(value, 3) && bits(chip_[kAIMode1], 11, 5) == kConstantLow)
                timing_.getAI().convertAtOnce(now_);
            return true;
        case 0x3D:
            signals_.setComparisonSource(bit(value, 3) ? kPFI0Source : kComparisonEvent);
            trigger_.control(value);
            return true;
        // Does not follow the usual mapping, which would give 0x198: bit 0 becomes bit 6 of the
        // register at 0x178.
        case 0x4C: return writeAsNewer(r16(0x178), bits(value, 0, 1) << 6);
        case 0x52:
            if (bit(value, 0))
                scanList_.clear();
            return true;
        case 0x53:
            if (bit(value, 0))
                inputFIFO_.emptyByChip();
            return true;
        // Two bits are passed, so the mode always fits one of the FIFO's four request modes. The
        // store then goes on to the timing model as well.
        case 0x57: inputFIFO_.setRequestMode(bits(value, 6, 2)); break;
        default: break;
    }
    return writeAsNewer(r16(toNewerOffset(address)), value);
}

bool tQRTBoard::writeAsNewer(u32 key, u32 value) {
    // Keys unknown to these parts are still accepted if they name an idle register; the key is
    // split again into offset and width for that question.
    return timing_.write(key, value, now_) || outputs_.writeFIFOControl(key, value) ||
           routing_.write(key, value) || clocks_.write(key, value, now_) ||
           isIdleRegister(key >> 8, key & 0xFF, true);
}

// --- Hooks

void tQRTBoard::hold(u32 offset, bool on) {
    // Named so that it lives to the end of the function and spans the whole switch.
    auto changing = change();
    switch (offset) {
        case 0x42: frontEnd_.holdModeBusy(on); break;
        case 0x88: inputFIFO_.holdEmptyRequest(on); break;
        // Chip registers are named by their newer offsets, here 0x13A. These start at 0x100, so
        // they cannot collide with the board's own offsets 0x42 and 0x88.
        case toNewerOffset(0x1D): timing_.getAO().holdFetch(on); break;
        case toNewerOffset(0x47): chassisLink_.isBusy.hold(on); break;
        default: loader_.hold(offset, on); break;
    }
}

u8 tQRTBoard::getTrim(u32 line, u32 output) {
    auto looking = look();
    return serialLine_.getTrim(line, output);
}

void tQRTBoard::coldStart() {
    auto changing = change();
    loader_.coldStart();
    scanList_.clear();
}

void tQRTBoard::setMemory(u32 bytes) {
    auto changing = change();
    if (!model_.hasFPGA())
        return;
    // The size has to be set before reload, which takes the ring's length from it. Both memories
    // get the same figure, and each cuts it to its own largest size.
    inputFIFO_.setMemory(bytes);
    inputFIFO_.reload();
    outputs_.getRing().setMemory(bytes);
    outputs_.getRing().reload();
}

std::vector<u8> tQRTBoard::getImage(u32 number) {
    auto looking = look();
    return loader_.getImage(number);
}

}  // namespace nSimulation
