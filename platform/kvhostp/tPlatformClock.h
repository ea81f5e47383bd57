#pragma once

#include "kvhostp/hostTypes.h"
#include "kvhostp/timebase.h"

// The one clock of the system: timebases, time wasters, sleeps, time-outs, simulated boards and the absolute
// time read it. It is the monotonic clock of the machine until somebody makes a tVirtualTime.
struct tPlatformClock {
    static constexpr u64 kNever = ~u64{0};
    static u64 now();                    // nanoseconds since the process started; takes no time
    static void takeStep();              // what one poll costs in virtual time
    static void takeTime(u64 duration);  // lasts so many nanoseconds on either clock, but never blocks
};

namespace nKvHostSim {

// While it lives, time starts at 0 and never passes by itself. It moves when every counted thread waits in
// this library or has polled since time last moved: by one step if one of them polls, but not past the next
// deadline; straight to the next deadline if all wait. A deadline wakes one thread, of equal ones the one
// that has waited longest; the next follows when time could move again.
//
// Counted are the maker, the threads of tThreadControllerFactory and of the buses from their creation, and
// every other thread from its first wait or poll to its end. When time stands still for 10 real seconds while
// threads wait for it, the failure log names those that count as running, or says that all wait for ever.
//
// Only one may exist at a time; make it before the devices of a test and destroy it after them.
class tVirtualTime {
  public:
    explicit tVirtualTime(u64 step = 1000);  // nanoseconds per poll; 0: only waits move time
    ~tVirtualTime();
    tVirtualTime(const tVirtualTime&) = delete;
    tVirtualTime& operator=(const tVirtualTime&) = delete;

    void advance(u64 nanoseconds);  // as a sleep of the calling thread
    void set(u64 now);              // also backwards
    void setEfficientResolution(u64 resolution, tTimerTimeUnit unit);
};

// While one lives, virtual time does not count the calling thread. Whoever blocks outside this library holds
// one meanwhile.
class tOutsideTime {
  public:
    tOutsideTime();
    ~tOutsideTime();
    tOutsideTime(const tOutsideTime&) = delete;
    tOutsideTime& operator=(const tOutsideTime&) = delete;
};

}  // namespace nKvHostSim
