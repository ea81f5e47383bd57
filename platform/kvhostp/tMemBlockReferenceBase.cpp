/*
 * Gives out zeroed blocks of memory and, on request, enters them in one process-wide map from
 * 32-bit physical addresses to host pointers. allocate() takes memory from the heap and registers
 * it, getPhysicalAddress() tells the number under which a board finds it, and getPhysicalMemory()
 * turns such a number back into a pointer. The map only refers to the memory: the block owns it
 * and withdraws its entry before freeing it.
 */
#include "kvhostp/tMemBlockReferenceBase.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <new>
#include <utility>

#include "kvhostp/hostMemory.h"
#include "kvhostp/simulatedBus/tSimulatedBoard.h"
#include "kvhostp/tPermanent.h"

namespace {

// The memory that boards can reach, by 32-bit physical address. Behind every block lies a gap, so that a
// board that runs past the end meets nothing.
class tPhysicalArena {
  public:
    static tPhysicalArena& get() {
        static tPermanent<tPhysicalArena> arena;
        return *arena;
    }

    // First fit: walks the blocks in order of address and takes the first hole that holds the size
    // and a page behind it.
    u32 add(u8* memory, u32 size) {  // 0: no room
        const std::lock_guard lock(lock_);
        u64 address = kStart;
        for (const auto& [start, block] : blocks_) {
            if (address + size + kPage <= start)
                break;
            // Rounds the end up to a page and adds one more as the gap. A block of 100 bytes at
            // 0x10000000 ends at 0x10000064, so the next may start at 0x10002000.
            address = (u64{start} + block.size + 2 * kPage - 1) & ~(kPage - 1);
        }
        if (address + size > kEnd)
            return 0;
        blocks_.emplace(static_cast<u32>(address), tBlock{memory, size});
        return static_cast<u32>(address);
    }

    void remove(u32 address) {
        const std::lock_guard lock(lock_);
        blocks_.erase(address);
    }

    u8* find(u32 address, u32 bytes) {
        const std::lock_guard lock(lock_);
        auto above = blocks_.upper_bound(address);
        if (above == blocks_.begin())
            return nullptr;
        const auto& [start, block] = *--above;
        // Reckoned in 64 bits, so that a large length cannot wrap round and pass. The whole span
        // must lie within the block.
        return u64{address} - start + bytes <= block.size ? block.memory + (address - start) : nullptr;
    }

  private:
    struct tBlock {
        u8* memory;
        u32 size;
    };
    static constexpr u64 kStart = 0x10000000, kEnd = 0xE0000000, kPage = 4096;

    std::mutex lock_;
    std::map<u32, tBlock> blocks_;
};

}  // namespace

tMemBlockReferenceBase::~tMemBlockReferenceBase() {
    free(nullptr);
}

void tMemBlockReferenceBase::allocate(u32 size, u32 flags, u32 alignment, i32* code) {
    if (hasFailed(code))
        return;
    free(nullptr);
    if (size == 0)
        return;
    const std::size_t step = std::max<std::size_t>(alignment, alignof(std::max_align_t));
    if (!std::has_single_bit(step)) {
        setCode(code, kStatusInconsistent);
        return;
    }
    // aligned_alloc wants a multiple of the alignment: 100 bytes with a step of 16 become 112.
    // size_ still says 100.
    const std::size_t whole = (size + step - 1) & ~(step - 1);
    memory_ = static_cast<u8*>(std::aligned_alloc(step, whole));
    if (memory_ == nullptr) {
        setCode(code, kStatusNoMemory);
        return;
    }
    std::memset(memory_, 0, whole);
    size_ = size;
    if ((flags & kReachable) != 0) {
        tryAllocate(code, [&] { physicalAddress_ = tPhysicalArena::get().add(memory_, size); });
        if (physicalAddress_ == 0) {
            free(nullptr);
            setCode(code, kStatusNoMemory);
        }
    }
}

void tMemBlockReferenceBase::free(i32*) {
    if (physicalAddress_ != 0)
        tPhysicalArena::get().remove(std::exchange(physicalAddress_, 0));
    std::free(std::exchange(memory_, nullptr));
    size_ = 0;
}

u32 tMemBlockReferenceBase::getPhysicalAddress(u32 offset) const {
    // The end itself, offset == size_, still has an address.
    return physicalAddress_ != 0 && offset <= size_ ? physicalAddress_ + offset : 0;
}

void tMemBlockReferenceBase::copy(const void* source, u32 size, i32* code) {
    if (hasFailed(code) || size == 0)
        return;
    if (size > size_)
        setCode(code, kStatusInconsistent);
    else
        std::memcpy(memory_, source, size);
}

u8* nKvHostSim::tSimulatedBoard::getPhysicalMemory(u32 address, u32 bytes) {
    return tPhysicalArena::get().find(address, bytes);
}
