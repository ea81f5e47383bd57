#pragma once

#include <algorithm>
#include <optional>

#include "simulation/blocks/tSparseArray.h"

namespace nSimulation {

// The ring of output samples in the FPGA's memory. Its registers count entries of two samples.
class tOutputRing {
  public:
    explicit tOutputRing(u32 samples) : samples_(samples), largest_(samples), memory_(samples) { reload(); }

    std::optional<u32> read(u32 key) const;
    bool write(u32 key, u32 value);
    void setMemory(u32 bytes) { memory_ = std::min(bytes / 2, largest_); }
    void reload();  // an image has come

    u32 getCount() const {
        return !state_.isRunning ? 0 : isRepeating() ? memory_ : state_.count;
    }  // for fetches
    u16 take();
    u32 getSamplesToRequest() const;  // to be taken until it asks for more
    bool isLineUp() const { return state_.isInterruptOn && getSamplesToRequest() == 0; }
    bool isAwaited() const { return state_.isInterruptOn && !isRepeating() && getSamplesToRequest() != 0; }

    bool isDMAOn() const { return state_.isDMAOn; }
    template <class F>
    void fill(F&& take) {  // take(data, bytes) answers the bytes that it gave
        for (u32 room = getDMARoom(); room > 0; room = getDMARoom()) {
            const u32 got = take(&samples_[state_.write], 2 * room) / 2;
            noteWritten(got + got % 2);  // a short last transfer makes a whole entry too
            if (got < room)
                return;
        }
    }

  private:
    // All in samples.
    struct tState {
        u32 readEnd = 0, writeEnd = 0;  // where reading and writing begin again
        u32 read = 0, write = 0, count = 0;
        u32 level = 0;
        u64 storedTotal = 0, written = 0;
        std::optional<u64> total = std::nullopt;
        bool showsMemory = true, isRunning = false, isDMAOn = false, isInterruptOn = false;
    };

    void control(u32 value);
    void put(u16 sample);
    void noteWritten(u32 samples);
    void setPosition(u32& position, u32 entry);
    u32 getDMARoom() const;
    u32 getFree() const { return state_.writeEnd - std::min(state_.count, state_.writeEnd); }
    bool isRepeating() const { return state_.total == state_.readEnd && state_.written >= state_.readEnd; }

    tSparseArray<u16> samples_;
    const u32 largest_;
    u32 memory_;
    tState state_;
};

}  // namespace nSimulation
