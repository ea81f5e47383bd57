#pragma once

#include <algorithm>

#include "kvhostp/simulatedBus/tImperfections.h"
#include "kvhostp/tPlatformClock.h"

namespace nSimulation {

// A board's own clock beside the platform's. A real one is some ppm fast.
class tOwnClock {
  public:
    explicit tOwnClock(const nKvHostSim::tChance& chance) : chance_(chance) {}

    u64 read(u64 platformTime) {
        const u64 seen = std::max(seen_, platformTime);
        drift_ += (seen - seen_) * chance_.getLimit(&nKvHostSim::tImperfections::clockError);
        seen_ = seen;
        return platformTime + getGain() - std::min(platformTime, lost_);
    }
    void set(u64 time) { lost_ = tPlatformClock::now() + getGain() - time; }  // from now on
    u64 toPlatformTime(u64 time) const {
        return time != tPlatformClock::kNever ? time + lost_ - getGain() : time;
    }

  private:
    u64 getGain() const { return drift_ / 1'000'000; }

    const nKvHostSim::tChance& chance_;
    u64 seen_ = 0;   // the platform's time when it was last read
    u64 drift_ = 0;  // in millionths of a nanosecond
    u64 lost_ = 0;
};

}  // namespace nSimulation
