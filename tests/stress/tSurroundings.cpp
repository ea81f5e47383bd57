/*
 * Fires timed events one at a time on a thread of its own, whichever is due first, until the
 * object goes.
 */
#include "stress/tSurroundings.h"

#include <algorithm>

#include "kvhostp/tPlatformClock.h"

namespace nStress {

void sleepFor(f64 nanoseconds) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    tWaitPoint().wait(lock, tPlatformClock::now() + static_cast<u64>(nanoseconds));
}

// An event runs with the mutex held, so this waits for it to return. `job_`, declared last, is
// destroyed before the mutex and the wait point that its thread uses.
tSurroundings::~tSurroundings() {
    const std::lock_guard lock(mutex_);
    isOver_ = true;
    over_.notifyAll();
}

void tSurroundings::add(f64 delay, tEvent event) {
    entries_.push_back({tPlatformClock::now() + static_cast<u64>(delay), std::move(event)});
}

void tSurroundings::begin() {
    if (!entries_.empty())
        job_.emplace([this] { run(); });
}

void tSurroundings::run() {
    std::unique_lock lock(mutex_);
    while (!isOver_) {
        tEntry& entry = *std::ranges::min_element(entries_, {}, &tEntry::due);
        if (over_.wait(lock, entry.due))
            continue;
        const f64 interval = entry.event();
        entry.due = tPlatformClock::now() + static_cast<u64>(interval);
    }
}

}  // namespace nStress
