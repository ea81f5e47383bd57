#pragma once

#include <mutex>

#include "kvhostp/hostTypes.h"

namespace nKvHostSim {
class tClock;
struct tClockThread;
}  // namespace nKvHostSim

// A condition variable on the platform clock. Everything that blocks in this system blocks here. Callers test
// their condition in a loop, unless they rely on this: a notification ends exactly one wait, the longest.
class tWaitPoint {
  public:
    constexpr tWaitPoint() = default;
    tWaitPoint(const tWaitPoint&) = delete;
    tWaitPoint& operator=(const tWaitPoint&) = delete;

    // Deadline in nanoseconds of tPlatformClock, or its kNever. False when the deadline came first.
    bool wait(std::unique_lock<std::mutex>& lock, u64 deadline);

    // Called with the same mutex held.
    void notifyOne();
    void notifyAll();
    bool isEmpty() const { return first_ == nullptr; }

  private:
    friend class nKvHostSim::tClock;

    nKvHostSim::tClockThread* first_ = nullptr;  // who waits, longest first
    nKvHostSim::tClockThread* last_ = nullptr;
};
