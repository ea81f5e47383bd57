#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

#include "kvhostp/simulatedBus/tImperfections.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvHostSim {

// A thread as the clock sees it.
struct tClockThread {
    std::string name;
    u32 systemID = 0;
    std::condition_variable wake;
    bool isWaiting = false;
    u32 outside = 0;   // tOutsideTime objects that it holds
    u64 polledAt = 0;  // the value of `moves_` when it last polled

    u64 deadline = tPlatformClock::kNever;
    tClockThread* earlier = nullptr;  // its neighbours among the waits with a deadline
    tClockThread* later = nullptr;

    u64 nextHoldUp = 0;  // at the earliest

    bool isQueued = false;  // at a wait point, and its neighbours there
    tClockThread* previous = nullptr;
    tClockThread* next = nullptr;
};

// What stands behind tPlatformClock and tWaitPoint: who waits until when and, in virtual time, who still has
// to wait or poll before time may move. One lock guards it all; it is taken last, after the caller's, and
// never to read the real clock.
class tClock {
  public:
    static tClock& get();
    static bool isVirtualNow();
    static u64 getUnixTimeOfZero();  // nanoseconds from 1970 to the clock's zero

    tClockThread& getSelf();
    tClockThread* enroll(std::string name);  // counts a thread before it runs
    void withdraw(tClockThread* thread);     // it did not come to run
    void adopt(tClockThread& thread);        // the calling thread is that one, until it leaves
    void leave();                            // happens at the end of a thread, if not before

    // Blocks the calling thread until it is woken or the deadline comes; `outer` is free meanwhile.
    void wait(u64 deadline, std::unique_lock<std::mutex>* outer);
    void wake(tClockThread& thread);
    void setDeadline(tWaitPoint& point, u64 deadline);  // of the longest waiter there, which is not woken

    void poll() { poll(step_); }
    void poll(u64 duration);
    void beginVirtual(u64 step);
    void endVirtual();
    void setNow(u64 now);
    void changeOutside(i32 difference);

    void setHoldUps(const tImperfections& limits);
    void holdUp();  // now and then, and never at interrupt level

  private:
    void beginWait(tClockThread& thread, u64 deadline);
    void endWait(tClockThread& thread);
    void insertDeadline(tClockThread& thread);
    void removeDeadline(tClockThread& thread);
    void count(tClockThread& thread);
    void discount(tClockThread& thread);
    void move();
    void shiftDeadlines(u64 from, u64 to);
    void reportStandstill(std::unique_lock<std::mutex>& lock);

    std::mutex lock_;
    std::vector<tClockThread*> threads_;
    tClockThread* firstDeadline_ = nullptr;
    u32 running_ = 0;             // counted threads that neither wait nor have polled since time last moved
    u32 polled_ = 0;              // those that run and have polled
    std::atomic<u64> moves_ = 1;  // how often time has moved or a deadline has woken somebody
    u64 progress_ = 0;            // the same without the steps of length 0
    u64 reported_ = ~u64{0};      // the progress at which a standstill was last reported
    std::atomic<u64> step_ = 0;
    u64 shortestPoll_ = tPlatformClock::kNever;  // since time last moved
    std::atomic<bool> holdsUp_ = false;
    tChance chance_;
};

// Now plus a duration, kNever when that is out of reach.
u64 getDeadline(u64 duration, u64 nanosecondsPerUnit);

}  // namespace nKvHostSim
