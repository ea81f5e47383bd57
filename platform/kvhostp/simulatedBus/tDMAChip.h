#pragma once

#include <algorithm>
#include <array>

#include "kvhostp/iDMAChannel.h"

namespace nKvHostSim {

// The bytes of an input that have left the board's FIFO and are not yet in memory.
class tDMAChip {
  public:
    u32 getCount() const { return count_; }
    void forget() { count_ = 0; }

    // Answers how many bytes it has taken. The last `kept` of all that could move stay; nothing for which
    // memory has no room is taken.
    u32 put(iDMAEndpoint& memory, const u8* data, u32 bytes, u32 kept) {
        if (count_ == 0 && kept == 0)
            return memory.put(data, bytes);
        const u32 room = memory.getRoomFor(count_ + bytes);
        const u32 taken = room - std::min(room, count_);
        const u32 leaving = room - std::min({kept / 4 * 4, room, u32{kSize}});
        const u32 fresh = leaving - std::min(leaving, count_);
        if (!move(memory, leaving - fresh))
            return 0;
        const u32 moved = fresh != 0 ? memory.put(data, fresh) : 0;
        if (moved < fresh)
            return moved;
        std::copy(data + moved, data + taken, bytes_.begin() + count_);
        count_ += taken - moved;
        return taken;
    }
    // Its first bytes go to memory; false when there is no room for them.
    bool move(iDMAEndpoint& memory, u32 bytes) {
        const u32 moved = bytes != 0 ? memory.put(bytes_.data(), bytes) : 0;
        count_ -= moved;
        std::copy_n(bytes_.begin() + moved, count_, bytes_.begin());
        return moved == bytes;
    }

  private:
    static constexpr u32 kSize = 64;

    std::array<u8, kSize> bytes_;
    u32 count_ = 0;
};

}  // namespace nKvHostSim
