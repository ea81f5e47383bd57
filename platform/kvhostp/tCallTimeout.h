#pragma once

#include <algorithm>
#include <utility>

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"

// The time-out of a call that waits for other threads. A thread that was held up gets the time that it has
// lost, once and up to the time-out, so that the others can do what is due: that of the board, or of the
// interrupts, was held up too.
class tCallTimeout {
  public:
    explicit tCallTimeout(u32 milliseconds)
        : deadline(milliseconds == kWaitForever ? tPlatformClock::kNever
                                                : tPlatformClock::now() + milliseconds * kMillisecond),
          refund_(milliseconds * kMillisecond) {}

    bool isReached(u64 now = tPlatformClock::now()) {
        if (now > deadline)
            deadline = now + std::min(now - deadline, std::exchange(refund_, 0));
        return now >= deadline;
    }

    u64 deadline;

  private:
    static constexpr u64 kMillisecond = 1'000'000;

    u64 refund_;
};
