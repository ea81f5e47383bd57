#include "kvhostp/threading/tRecursiveLock.h"

namespace {

constexpr u64 kAwaited = 1;
constexpr u64 kHandedOver = 2;  // to the waiter that has just been notified

// The number of a thread is never given again, so that a new thread does not hold what a dead one has left
// locked.
std::atomic<u64> lastThread = 0;
thread_local u64 thisThread = 0;

u64 getMe() {
    if (thisThread == 0)
        thisThread = lastThread += 4;
    return thisThread;
}

}  // namespace

bool tRecursiveLock::isMine() const {
    return (holder_.load(std::memory_order_relaxed) & ~kAwaited) == getMe();
}

bool tRecursiveLock::tryTake() {
    u64 nobody = 0;
    if (!isMine() && !holder_.compare_exchange_strong(nobody, getMe()))
        return false;
    ++depth_;
    return true;
}

bool tRecursiveLock::take(u64 deadline) {
    if (tryTake())
        return true;
    std::unique_lock lock(lock_);
    for (u64 holder = holder_;;) {
        if (holder == 0) {
            if (holder_.compare_exchange_weak(holder, getMe()))
                break;
        } else if ((holder & kAwaited) != 0 || holder_.compare_exchange_weak(holder, holder | kAwaited)) {
            if (!free_.wait(lock, deadline))
                return false;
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
    u64 me = getMe();
    if (holder_.compare_exchange_strong(me, 0))
        return true;
    const std::lock_guard lock(lock_);
    holder_ = free_.isEmpty() ? 0 : kHandedOver | kAwaited;
    free_.notifyOne();
    return true;
}
