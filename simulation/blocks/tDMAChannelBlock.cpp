/*
 * Models one DMA channel that stores 16-bit samples along a chain of links. Registers set the
 * first link and the last address, and command() starts the channel by loading that link. Each
 * put() then stores one sample, moves the address on and loads the next link when the bytes of the
 * current one are used up. Memory is reached only through memory_, and a null answer from it stops
 * the channel.
 */
#include "simulation/blocks/tDMAChannelBlock.h"

#include <bit>
#include <iterator>

#include "kvhostp/volatileAccess.h"
#include "simulation/registerKeys.h"

namespace nSimulation {
namespace {

// The first four channels have one-bit codes, the rest fill the gaps: code 4 is channel 2, code 3
// is channel 4.
constexpr u8 kSelectCodes[] = {1, 2, 4, 8, 3, 5, 6, 7, 9, 10, 11, 12, 13, 14, 15};  // by channel

constexpr u32 kActingOnce = 0xC30F0000;  // control bits that read 0

}  // namespace

std::optional<u32> findDMAChannel(u32 selectCode) {
    for (u32 channel = 0; channel < std::size(kSelectCodes); ++channel) {
        if (kSelectCodes[channel] == selectCode)
            return channel;
    }
    return std::nullopt;
}

std::optional<u32> findOlderDMAChannel(u32 selectCode) {
    return std::has_single_bit(selectCode) ? findDMAChannel(selectCode) : std::nullopt;
}

std::optional<u32> tDMAChannelBlock::read(u32 key) {
    switch (key) {
        case r32(0x04): return control_ & ~kActingOnce;
        case r32(0x0C): return kept_[0];
        case r32(0x14): return kept_[1];
        case r32(0x18): return kept_[2];
        case r32(0x1C): return kept_[3];
        case r32(0x20): return firstLink_;
        case r32(0x10): return address_;
        case r32(0x3C): return u32{isLinkDone_} << 19 | u32{hasOverrun_} << 27;
        case r32(0x40):
        case r32(0x08):
        case r32(0x28):
        case r32(0x2C): return 0;
        default: return std::nullopt;
    }
}

bool tDMAChannelBlock::write(u32 key, u32 value) {
    switch (key) {
        case r32(0x00): command(value); return true;
        case r32(0x04):
            control_ = value;
            // Switching on takes bits 19 and 31 together, while bit 18 or bit 30 alone switches
            // off. Off comes second and so wins, and a store with none of these bits leaves the
            // state alone.
            isInterruptOn_ |= bit(value, 19) && bit(value, 31);
            isInterruptOn_ &= !bit(value, 18) && !bit(value, 30);
            return true;
        case r32(0x0C): kept_[0] = value; return true;
        case r32(0x14): kept_[1] = value; return true;
        case r32(0x18): kept_[2] = value; return true;
        case r32(0x1C): kept_[3] = value; return true;
        case r32(0x20): firstLink_ = value; return true;
        case r32(0x30):
            lastAddress_ = value;
            isAtEnd_ = false;
            return true;
        default: return false;
    }
}

void tDMAChannelBlock::command(u32 value) {
    // Only this exact value resets: all registers and flags start afresh, and just the memory
    // access is kept.
    if (value == 0x80000000)
        *this = tDMAChannelBlock(memory_);
    if (bit(value, 5))
        isLinkDone_ = false;
    // Stop comes before start, so a value with both bits leaves the channel running from its first
    // link.
    if (bit(value, 2))
        isRunning_ = false;
    if (bit(value, 0)) {
        isRunning_ = true;
        isAtEnd_ = hasOverrun_ = false;
        beginLink(firstLink_);
    }
}

// A link is three words: byte count, address of the data, address of the next link.
void tDMAChannelBlock::beginLink(u32 link) {
    const u8* memory = memory_(link, 12);
    if (memory == nullptr) {
        isRunning_ = false;
        return;
    }
    const auto words = reinterpret_cast<std::uintptr_t>(memory);
    bytesLeft_ = volatileRead32(words);
    address_ = volatileRead32(words + 4);
    nextLink_ = volatileRead32(words + 8);
}

bool tDMAChannelBlock::put(u16 sample) {
    if (isAtEnd_) {
        hasOverrun_ = true;
        return false;
    }
    u8* memory = memory_(address_, 2);
    if (memory == nullptr) {
        isRunning_ = false;
        return false;
    }
    volatileWrite16(reinterpret_cast<std::uintptr_t>(memory), sample);
    // Compared before the address moves on: the sample at lastAddress_ is still stored, and the
    // next one is refused until a new last address or a start.
    isAtEnd_ = bit(kept_[0], 31) && address_ == lastAddress_;
    address_ += 2;
    // The count stops at 0 and does not wrap when an odd byte is left over.
    bytesLeft_ -= bytesLeft_ < 2 ? bytesLeft_ : 2;
    if (bytesLeft_ == 0) {
        isLinkDone_ = true;
        beginLink(nextLink_);
    }
    return true;
}

}  // namespace nSimulation
