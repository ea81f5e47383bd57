#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <span>
#include <vector>

#include "kvhostp/volatileAccess.h"

namespace nSylP100 {

// The register through which an AI FIFO gives its words, two samples in each, and the samples that have come
// out of it before anybody wanted them. It is read for every word, so without shadow and status.
class tAIDataRegister {
  public:
    static constexpr u32 kMostHeld = 16;
    enum tOrder { kUpperHalfFirst, kLowerHalfFirst };

    // `capacity`: the samples in a small FIFO, whose rest is held at the end of a run.
    tAIDataRegister(std::uintptr_t address, tOrder order, u32 capacity = 0)
        : address_(address), usualOrder_(order), rest_(capacity + kMostHeld + 1) {}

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
        takeWords(block_.data(), words);
        held_ = {block_.data(), samples};
    }
    // Keeps all that `read` gives, and answers how many samples these are; 0 if there is no end to them.
    template <class Read>
    u32 holdRest(Read read) {
        held_ = {rest_.data(), read(rest_.data(), static_cast<u32>(rest_.size()))};
        return held_.size() < rest_.size() ? countHeld() : 0;
    }
    u32 countHeld() const { return static_cast<u32>(held_.size()); }

    void swapHalves() { order_ = order_ == kUpperHalfFirst ? kLowerHalfFirst : kUpperHalfFirst; }
    void clear() {
        held_ = {};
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
        std::copy_n(held_.begin(), taken, destination);
        held_ = held_.subspan(taken);
        return taken;
    }

    const std::uintptr_t address_;
    const tOrder usualOrder_;
    tOrder order_ = usualOrder_;
    std::array<u16, kMostHeld> block_{};
    std::vector<u16> rest_;
    std::span<const u16> held_;
};

}  // namespace nSylP100
