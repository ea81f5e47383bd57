#pragma once

#include <atomic>
#include <mutex>

#include "kvhostp/tPlatformClock.h"
#include "kvhostp/tWaitPoint.h"

// The lock behind sync objects, critical sections and the interrupt lock. Free or held by the caller, it
// costs one atomic operation; otherwise it goes from holder to waiter in the order of arrival, so nobody
// starves.
class tRecursiveLock {
  public:
    bool tryTake();
    bool take(u64 deadline);  // false when the deadline came first
    bool giveBack();          // false: the calling thread does not hold it
    bool isMine() const;

  private:
    std::atomic<u64> holder_ = 0;  // bit 0: somebody may be waiting
    u32 depth_ = 0;
    std::mutex lock_;
    tWaitPoint free_;
};

// Holds a lock for a scope, and waits for it without limit.
class tRecursiveLockGuard {
  public:
    explicit tRecursiveLockGuard(tRecursiveLock& lock) : lock_(lock) { lock_.take(tPlatformClock::kNever); }
    ~tRecursiveLockGuard() { lock_.giveBack(); }
    tRecursiveLockGuard(const tRecursiveLockGuard&) = delete;
    tRecursiveLockGuard& operator=(const tRecursiveLockGuard&) = delete;

  private:
    tRecursiveLock& lock_;
};

// Holds a lock for a scope if it is the caller's before the deadline. `getDeadline` is asked only if the lock
// is not free, so that a free one costs no look at the clock.
class tTimedLockGuard {
  public:
    template <class GetDeadline>
    tTimedLockGuard(tRecursiveLock& lock, GetDeadline getDeadline)
        : lock_(lock), isHeld_(lock.tryTake() || lock.take(getDeadline())) {}
    ~tTimedLockGuard() {
        if (isHeld_)
            lock_.giveBack();
    }
    tTimedLockGuard(const tTimedLockGuard&) = delete;
    tTimedLockGuard& operator=(const tTimedLockGuard&) = delete;

    bool isHeld() const { return isHeld_; }

  private:
    tRecursiveLock& lock_;
    const bool isHeld_;
};
