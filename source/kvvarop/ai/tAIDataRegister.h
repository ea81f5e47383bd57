#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "kvhostp/volatileAccess.h"

namespace nSylP100 {

// The register through which an AI FIFO gives its words, two samples in each, and the samples that have come
// out of it before anybody wanted them. It is read for every word, so without shadow and status.
class tAIDataRegister {
  public:
    static constexpr u32 kMostHeld = 16;
    enum tOrder { kUpperHalfFirst, kLowerHalfFirst };

    tAIDataRegister(std::uintptr_t address, tOrder order) : address_(address), usualOrder_(order) {}

    // At most `count` samples, the held ones first. `countWords` answers how many words are surely waiting.
    template <class CountWords>
    u32 read(u16* destination, u32 count, CountWords countWords) {
        u32 done = takeHeld(destination, count);
        while (done < count) {
            const u32 words = countWords();
            if (words == 0)
                break;
            const u32 pairs = std::min(words, (count - done) / 2);
            takeWords(destination + done, pairs);
            done += 2 * pairs;
            if (words > pairs && done < count) {
                hold(1, 2);
                done += takeHeld(destination + done, 1);
            }
        }
        return done;
    }

    // Takes the sample of a word that has only one.
    u16 takeSample() const {
        u16 pair[2];
        takeWords(pair, 1);
        return pair[0];
    }

    // Takes so many words, and keeps their first `samples` for the next read.
    void hold(u32 words, u32 samples) {
        takeWords(held_.data(), words);
        nextHeld_ = 0;
        heldEnd_ = samples;
    }
    u32 countHeld() const { return heldEnd_ - nextHeld_; }

    void swapHalves() { order_ = order_ == kUpperHalfFirst ? kLowerHalfFirst : kUpperHalfFirst; }
    void clear() {
        nextHeld_ = heldEnd_ = 0;
        order_ = usualOrder_;
    }

  private:
    void takeWords(u16* destination, u32 words) const {
        static_assert(std::endian::native == std::endian::little);
        constexpr int kHalf = 16;
        const std::uintptr_t address = address_;
        const int turn = order_ == kUpperHalfFirst ? kHalf : 0;
        for (; words > 0; --words, destination += 2) {
            const u32 pair = std::rotl(volatileRead32(address), turn);
            std::memcpy(destination, &pair, sizeof(pair));
        }
    }
    u32 takeHeld(u16* destination, u32 count) {
        const u32 taken = std::min(count, countHeld());
        std::copy_n(held_.begin() + nextHeld_, taken, destination);
        nextHeld_ += taken;
        return taken;
    }

    const std::uintptr_t address_;
    const tOrder usualOrder_;
    tOrder order_ = usualOrder_;
    std::array<u16, kMostHeld> held_{};
    u32 nextHeld_ = 0, heldEnd_ = 0;
};

}  // namespace nSylP100
