#include "kvrtp/runtime/tOperationLock.h"

#include <algorithm>

#include "kvhostp/tPlatformClock.h"

namespace nKvRt110 {

namespace {

// After so many nanoseconds `wake` is called again, because a thread that was only about to wait has missed
// the last call.
constexpr u64 kWakeAgain = 10'000'000;

// Counts the operations and stream uses, of all locks, in which the calling thread is. A thread that is in
// none waits until those in `enterFirst` have had their turn. A thread that is in one must not wait for them,
// because they may be waiting for that one to end.
thread_local u32 inside = 0;

}  // namespace

void tOperationLock::enter() {
    std::unique_lock lock(mutex_);
    const std::thread::id self = std::this_thread::get_id();
    while (owner_ != self && (owner_ != std::thread::id() || (first_ != 0 && inside == 0)))
        changed_.wait(lock, tPlatformClock::kNever);
    owner_ = self;
    ++depth_;
    ++inside;
}

void tOperationLock::enterFirst(tUses uses, const std::function<void()>& wake) {
    std::unique_lock lock(mutex_);
    const u32 withoutUses = uses == kWithoutUses ? 1 : 0;
    ++first_;
    firstWithoutUses_ += withoutUses;
    while (isOccupied(uses)) {
        lock.unlock();
        wake();
        lock.lock();
        if (isOccupied(uses))
            changed_.wait(lock, tPlatformClock::now() + kWakeAgain);
    }
    --first_;
    firstWithoutUses_ -= withoutUses;
    owner_ = std::this_thread::get_id();
    ++depth_;
    ++inside;
    isWithoutUses_ |= uses == kWithoutUses;
}

void tOperationLock::leave() {
    const std::lock_guard lock(mutex_);
    --inside;
    if (--depth_ != 0)
        return;
    owner_ = std::thread::id();
    isWithoutUses_ = false;
    changed_.notifyAll();
}

bool tOperationLock::isHeldHere() {
    const std::lock_guard lock(mutex_);
    return owner_ == std::this_thread::get_id();
}

void tOperationLock::beginUse() {
    std::unique_lock lock(mutex_);
    const std::thread::id self = std::this_thread::get_id();
    while (owner_ != self && (isWithoutUses_ || (firstWithoutUses_ != 0 && inside == 0)))
        changed_.wait(lock, tPlatformClock::kNever);
    users_.push_back(self);
    ++inside;
}

bool tOperationLock::endUse() {
    const std::lock_guard lock(mutex_);
    const auto own = std::find(users_.begin(), users_.end(), std::this_thread::get_id());
    if (own == users_.end())
        return false;
    users_.erase(own);
    --inside;
    changed_.notifyAll();
    return true;
}

// Whether another thread stands in the way of the calling one.
bool tOperationLock::isOccupied(tUses uses) const {
    const std::thread::id self = std::this_thread::get_id();
    return (owner_ != std::thread::id() && owner_ != self) ||
           (uses == kWithoutUses &&
            std::any_of(users_.begin(), users_.end(), [&](std::thread::id user) { return user != self; }));
}

}  // namespace nKvRt110
