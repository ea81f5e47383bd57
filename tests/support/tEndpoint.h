/*
 * Stands in for the far side of a DMA channel with two separate byte buffers. What the channel
 * puts is collected until the test takes it as samples, and what the test adds is handed out by
 * get in the same order.
 */
#pragma once

#include <algorithm>
#include <vector>

#include "kvhostp/iDMAChannel.h"

namespace nSimulation {

// Memory of the test behind a DMA channel.
class tEndpoint : public iDMAEndpoint {
  public:
    u32 put(const u8* data, u32 bytes) override {
        // Cut to the room that is left before anything is stored, so `room` cannot fall below
        // zero. With room for 100 bytes, a put of 150 stores and returns 100.
        bytes = getRoomFor(bytes);
        in_.insert(in_.end(), data, data + bytes);
        largestPut = std::max(largestPut, bytes);
        room -= bytes;
        return bytes;
    }
    u32 getRoomFor(u32 bytes) override { return std::min(bytes, room); }
    u32 get(u8* data, u32 bytes) override {
        // Given bytes stay in the buffer and are only counted, so a get beyond the end returns
        // fewer bytes, or 0.
        bytes = std::min(bytes, static_cast<u32>(out_.size() - given_));
        std::copy_n(out_.begin() + static_cast<std::ptrdiff_t>(given_), bytes, data);
        given_ += bytes;
        return bytes;
    }
    bool isComplete() const override { return false; }

    template <class T>
    void add(T sample) {
        const u8* bytes = reinterpret_cast<const u8*>(&sample);
        out_.insert(out_.end(), bytes, bytes + sizeof sample);
    }
    template <class T>
    std::vector<T> take() {
        // Counts whole samples: 5 bytes taken as i16 give two, and the fifth byte is dropped with
        // the rest. `room` does not grow again by taking.
        std::vector<T> samples(in_.size() / sizeof(T));
        std::copy_n(in_.begin(), samples.size() * sizeof(T), reinterpret_cast<u8*>(samples.data()));
        in_.clear();
        return samples;
    }

    u32 room = ~u32{0};  // for what comes in
    u32 largestPut = 0;  // bytes

  private:
    std::vector<u8> in_, out_;
    std::size_t given_ = 0;
};

}  // namespace nSimulation
