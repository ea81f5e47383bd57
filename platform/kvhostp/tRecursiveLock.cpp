/*
 * A recursive lock whose holder_ word names the owning thread, with bit 0 set once somebody may be
 * waiting. A free lock changes hands by one exchange on that word; under contention take() queues
 * at free_, and giveBack() passes the lock straight to the longest waiter.
 */
#include "kvhostp/tRecursiveLock.h"

namespace {

constexpr std::uintptr_t kAwaited = 1;
constexpr std::uintptr_t kHandedOver = 2;  // to the waiter that has just been notified

std::uintptr_t getMe() {
    // Aligned to 8, so that the address leaves the low bits clear for kAwaited and kHandedOver.
    alignas(8) static thread_local char me;
    return reinterpret_cast<std::uintptr_t>(&me);
}

}  // namespace

bool tRecursiveLock::isMine() const {
    return (holder_.load(std::memory_order_relaxed) & ~kAwaited) == getMe();
}

bool tRecursiveLock::tryTake() {
    std::uintptr_t nobody = 0;
    if (!isMine() && !holder_.compare_exchange_strong(nobody, getMe()))
        return false;
    ++depth_;
    return true;
}

bool tRecursiveLock::take(u64 deadline) {
    if (tryTake())
        return true;
    std::unique_lock lock(lock_);
    for (std::uintptr_t holder = holder_;;) {
        if (holder == 0) {
            if (holder_.compare_exchange_weak(holder, getMe()))
                break;
        } else if ((holder & kAwaited) != 0 || holder_.compare_exchange_weak(holder, holder | kAwaited)) {
            if (!free_.wait(lock, deadline))
                return false;
            // The bit stays set because more threads may be queued; giveBack() then fails its
            // quick exchange and looks at the queue.
            holder_ = getMe() | kAwaited;
            break;
        }
    }
    depth_ = 1;
    return true;
}

bool tRecursiveLock::giveBack() {
    if (!isMine())
        return false;
    if (--depth_ > 0)
        return true;
    std::uintptr_t me = getMe();
    if (holder_.compare_exchange_strong(me, 0))
        return true;
    const std::lock_guard lock(lock_);
    // Not 0 while a waiter is on its way, or the tryTake() of a newcomer could get in before it.
    holder_ = free_.isEmpty() ? 0 : kHandedOver | kAwaited;
    free_.notifyOne();
    return true;
}
