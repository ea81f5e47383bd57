/*
 * Follows the images that DMA brings to two FPGAs and decides which registers answer meanwhile. A
 * write to the pins or to the second FPGA's control announces an image; `takeImage` then fetches
 * its parts, stores them and opens the registers that waited for it. `coldStart` closes those
 * registers again according to the board's variant.
 */
#include "simulation/qrt/tFPGALoader.h"

#include <algorithm>
#include <array>
#include <utility>

#include "simulation/blocks/tDMAChannelBlock.h"

namespace nSimulation {

std::optional<u32> tFPGALoader::readLocal(u32 key) const {
    switch (key) {
        case r32(0xB0):
        case r32(0x460): return 0;
        case r32(0xC0): return localC0_;
        case r32(0xC4): return localC4_;
        case r32(0xF4): return localF4_;
        case r32(0x470): return local470_;
        default: return std::nullopt;
    }
}

bool tFPGALoader::writeLocal(u32 key, u32 value) {
    switch (key) {
        case r32(0xC0): localC0_ = value; return true;
        case r32(0xC4): localC4_ = value; return true;
        case r32(0xF4): localF4_ = value; return true;
        case r32(0x470):
            local470_ = value;
            // `&=` can end a load but not begin one: it ends when the register no longer holds the
            // value that shows the pins.
            isFirstLoading_ &= showsPins();
            return true;
        default: return false;
    }
}

std::optional<u32> tFPGALoader::readPins(u32 key) {
    if (key != r16(0))
        return std::nullopt;
    return u32{isFirstComplete_.read()} | u32{isFirstReady_.read()} << 1;
}

bool tFPGALoader::writePins(u32 key, u32 value) {
    if (key == r16(0)) {
        // A value of 1 begins a load and another value ends it. Both flags are dropped before
        // ready follows, so that a second load does not start with those of the first.
        isFirstLoading_ = value == 1;
        isImageNew_ = true;
        isFirstReady_.set(false);
        isFirstComplete_.set(false);
        isFirstReady_.follow(isFirstLoading_);
    }
    return key == r16(0) || key == r16(2);
}

std::optional<u32> tFPGALoader::read(u32 key) {
    return key == r8(0x05) ? std::optional<u32>(isSecondReady_.read()) : std::nullopt;
}

bool tFPGALoader::write(u32 key, u32 value) {
    if (key == r8(0x07))
        secondChannel_ = findOlderDMAChannel(bits(value, 0, 4));
    // Acts on a change of bit 6 alone: 0 to 0x40 takes ready down and back to 0 brings it up, and
    // both mark the next bytes as a new image. The exchange stores the value even if bit 6 stays.
    if (key == r8(0x11) && bit(std::exchange(secondControl_, value) ^ value, 6)) {
        isSecondReady_.follow(!bit(value, 6));
        isImageNew_ = true;
    }
    return key == r8(0x07) || key == r8(0x11);
}

void tFPGALoader::hold(u32 offset, bool on) {
    if (offset == 0x05) {
        isSecondReady_.hold(on);
    } else if (offset == 0) {
        isFirstReady_.hold(on);
        isFirstComplete_.hold(on);
    }
}

void tFPGALoader::coldStart() {
    hasFirst_ = model_.variant != tVariant::kWithFPGA;
    hasInputWindow_ = !model_.hasFPGA();
    hasOutputWindow_ = model_.variant != tVariant::kLegacyWithFPGA;
    imageCount_ = 0;
}

// A window's register needs its own image and the first FPGA's too: 0x244 answers when both
// `hasFirst_` and `hasOutputWindow_` are set.
bool tFPGALoader::answers(u32 offset) const {
    if (offset >= 0x200 && offset < 0x270)
        return hasFirst_ && (offset < 0x240 ? hasInputWindow_ : hasOutputWindow_);
    return hasFirst_;
}

u32 tFPGALoader::drawPart() {
    const bool isWhole = time_.chance.isExact(&tImperfections::imageBytes);
    const u32 drawn = time_.chance.draw(&tImperfections::imageBytes) / 4 * 4;
    // Whole words, at least one, within the buffer of `takeImage`: 7 gives 4, and 3 rounds to 0
    // and is raised to 4.
    return isWhole ? kMostBytes : std::clamp(drawn, 4u, kMostBytes);
}

// When it takes more after a part of its image.
u64 tFPGALoader::drawNextTake() {
    constexpr u64 kLongestPause = 50'000;
    const bool isWhole = time_.chance.isExact(&tImperfections::imageBytes);
    // 0 is not later than now, so the loop in `takeImage` goes on at once; otherwise the time lies
    // ahead and ends the loop after one part.
    return isWhole ? 0 : time_.now + 1 + time_.chance.drawTime(kLongestPause);
}

tFPGALoader::tWindow tFPGALoader::takeImage(const std::function<u32(u32, u8*, u32)>& take) {
    bool hasBegun = false, hasTaken = false;
    for (u32 channel = 0; channel < 4; ++channel) {
        // The first FPGA listens to all four channels, the second to its own. An empty
        // `secondChannel_` equals no number, so every channel is skipped.
        if (!isFirstLoading_ && channel != secondChannel_)
            continue;
        std::array<u8, kMostBytes> bytes;
        while (const u32 count = time_.now < nextTake_ ? 0 : take(channel, bytes.data(), drawPart())) {
            hasTaken = true;
            nextTake_ = drawNextTake();
            if (std::exchange(isImageNew_, false)) {
                // Room left from before a cold start is cleared and used again; the list grows
                // when that has run out.
                if (imageCount_ == images_.size())
                    images_.emplace_back();
                images_[imageCount_++].clear();
                hasBegun = true;
            }
            std::vector<u8>& image = images_[imageCount_ - 1];
            image.insert(image.end(), bytes.begin(), bytes.begin() + count);
        }
    }
    if (hasTaken && isFirstLoading_) {
        hasFirst_ = true;
        // Completion starts over with each call that took bytes, since more parts may come.
        isFirstComplete_.set(false);
        isFirstComplete_.follow(true);
    }
    // The window is reported once, by the call that took the image's first bytes; later parts give
    // `kNoWindow`.
    if (!hasBegun || isFirstLoading_)
        return kNoWindow;
    const u32 mode = bits(secondControl_, 0, 3);
    hasInputWindow_ |= mode == kInputWindow;
    hasOutputWindow_ |= mode == kOutputWindow;
    // Modes 1 and 2 are windows; 0 and 3 to 7 give `kNoWindow`.
    return mode <= kOutputWindow ? static_cast<tWindow>(mode) : kNoWindow;
}

}  // namespace nSimulation
