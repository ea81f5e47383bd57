/*
 * Turns addresses in a reserved range into register accesses on simulated boards. A window takes a
 * slot when it is built and enters itself in a table. An access divides its offset by the slot
 * size to find the window, and the remainder is the register offset that goes to the board.
 * Lookups read the table through atomics without a lock; only the handing out of slots takes a
 * mutex.
 */
#include "kvhostp/simulatedBus/simulatedWindow.h"

#include <array>
#include <atomic>
#include <mutex>

#include "kvhostp/hostLog.h"
#include "kvhostp/simulatedBus/tSimulatedBoard.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvHostSim {

u8 windowRange[kSlots * kSlotSize];

namespace {

// From slots to windows. Slot 0 stays empty.
std::array<std::atomic<tSimulatedWindow*>, kSlots> windows;

u32 getOffset(std::uintptr_t address) {  // in the range
    return static_cast<u32>(address - reinterpret_cast<std::uintptr_t>(windowRange));
}

// Gives out the slot that has been free longest, so that a stale address seldom meets a new window.
class tSlots {
  public:
    static tSlots& get() {
        static tPermanent<tSlots> slots;
        return *slots;
    }

    u32 take() {  // 0: none is free
        const std::lock_guard lock(lock_);
        // Slots 1 to 255 go out once each before the ring of returned ones is used.
        if (neverUsed_ < kSlots)
            return neverUsed_++;
        return oldest_ != end_ ? free_[oldest_++ % kSlots] : 0;
    }

    void giveBack(u32 slot) {
        const std::lock_guard lock(lock_);
        // At most 255 slots are out, so the 256 places never overflow. Both counters run on
        // freely, and even their wrap at 32 bits fits, as 256 divides it.
        free_[end_++ % kSlots] = static_cast<u16>(slot);
    }

  private:
    std::mutex lock_;
    u32 neverUsed_ = 1;
    std::array<u16, kSlots> free_{};  // a ring, so that giving back a slot needs no memory
    u32 oldest_ = 0, end_ = 0;
};

}  // namespace

tSimulatedWindow::tSimulatedWindow(tSimulatedBoard& board, u32 space, i32* code)
    : board_(board), space_(space), size_(board.getSizeOf(space)) {
    if (hasFailed(code))
        return;
    slot_ = tSlots::get().take();
    if (slot_ == 0)
        setCode(code, kStatusNoMemory);
    else
        windows[slot_].store(this, std::memory_order_release);
}

tSimulatedWindow::~tSimulatedWindow() {
    if (slot_ == 0)
        return;
    // The entry is cleared before the slot goes back. The other way round, a new owner could enter
    // itself and then be wiped out.
    windows[slot_].store(nullptr, std::memory_order_release);
    tSlots::get().giveBack(slot_);
}

std::uintptr_t tSimulatedWindow::getAddress() const {
    return slot_ == 0 ? 0 : reinterpret_cast<std::uintptr_t>(windowRange) + slot_ * kSlotSize;
}

const tSimulatedWindow* tSimulatedWindow::find(std::uintptr_t address, u32 width) {
    tPlatformClock::takeStep();
    const tSimulatedWindow* window = windows[getOffset(address) / kSlotSize].load(std::memory_order_acquire);
    // The last byte has to fit too: with a size of 0x1000, 32 bits at 0xFFC pass (0xFFC + 4 =
    // 0x1000), but at 0xFFE they do not.
    if (window != nullptr && getOffset(address) % kSlotSize + width / 8 <= window->size_)
        return window;
    _hostLogEvent("kvhostp", "simulatedWindow", 2, "no register there", "address 0x%zx, %u bits", address,
                  width);
    return nullptr;
}

u32 tSimulatedWindow::access(std::uintptr_t address, u32 width, u32 value, bool isWrite) {
    const tSimulatedWindow* window = find(address, width);
    // All ones in the width asked for: 8 bits give 0xFF, 16 give 0xFFFF.
    if (window == nullptr)
        return ~u32{0} >> (32 - width);
    tRegisterAccess access{window->space_, getOffset(address) % kSlotSize, width, value, isWrite, 0};
    return window->board_.access(access);
}

u32 readWindow(std::uintptr_t address, u32 width) {
    return tSimulatedWindow::access(address, width, 0, false);
}

void writeWindow(std::uintptr_t address, u32 width, u32 value) {
    tSimulatedWindow::access(address, width, value, true);
}

}  // namespace nKvHostSim
