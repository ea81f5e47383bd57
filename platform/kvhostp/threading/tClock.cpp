/*
 * Keeps the time of the process, real or virtual, and puts threads to sleep until a notification
 * or a deadline. A thread enrolls on its first wait or poll, or before it starts, and is then
 * counted as running, as having polled, or not at all while it waits or is outside. Each change
 * that takes a thread out of the running ones ends in move(), which advances virtual time once
 * none is left. tWaitPoint keeps its queue under the caller's mutex and leaves the sleeping to
 * tClock::wait(), which works under lock_; the caller's mutex is taken first.
 */
#include "kvhostp/threading/tClock.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <thread>
#include <utility>

#include "kvhostp/hostLog.h"
#include "kvhostp/kernel.h"
#include "kvhostp/tPermanent.h"

namespace {

std::atomic<bool> isVirtual = false;
std::atomic<u64> virtualNow = 0;

std::chrono::steady_clock::time_point getStart() {
    static const auto start = std::chrono::steady_clock::now();
    return start;
}

u64 getRealNow() {
    // Fetched before the clock is read: on the very first call the start would otherwise be the
    // later of the two, and the negative difference a huge unsigned number.
    const auto start = getStart();
    return std::chrono::nanoseconds(std::chrono::steady_clock::now() - start).count();
}

// When the program ends, the main thread's thread-local objects are destroyed before the static ones, and
// those may still wait. So this is a plain pointer: it outlives the object that takes the thread out of the
// clock.
thread_local nKvHostSim::tClockThread* self = nullptr;
thread_local bool hasEnded = false;

struct tThreadEnd {
    ~tThreadEnd() {
        // Set before leaving, so that a later wait of this thread, from another destructor, takes
        // the other branch in getSelf().
        hasEnded = true;
        nKvHostSim::tClock::get().leave();
    }
};

}  // namespace

u64 tPlatformClock::now() {
    return isVirtual.load(std::memory_order_acquire) ? virtualNow.load(std::memory_order_acquire)
                                                     : getRealNow();
}

bool nKvHostSim::tClock::isVirtualNow() {
    return isVirtual;
}

u64 nKvHostSim::tClock::getUnixTimeOfZero() {
    using std::chrono::nanoseconds, std::chrono::system_clock;
    static const u64 real = nanoseconds(system_clock::now().time_since_epoch()).count() - getRealNow();
    return isVirtual ? 1577836800'000000000 : real;  // 2020-01-01
}

void tPlatformClock::takeStep() {
    if (isVirtual.load(std::memory_order_relaxed))
        nKvHostSim::tClock::get().poll();
}

// Virtual time cannot move while another thread works, which may even wait for a mutex of this one.
void tPlatformClock::takeTime(u64 duration) {
    const u64 end = now() + duration;
    u64 before = kNever;
    for (u64 time = now(); time < end && time != before; time = now()) {
        if (!isVirtual.load(std::memory_order_relaxed))
            continue;
        before = time;
        // Asks for all that is left, but a nearer deadline may cut it short: with 1000 to go and a
        // deadline in 400, the next round asks for 600. If time has not moved at all, `before`
        // ends the loop.
        nKvHostSim::tClock::get().poll(end - time);
    }
}

namespace nKvHostSim {

u64 getDeadline(u64 duration, u64 nanosecondsPerUnit) {
    u64 deadline = 0;
    // A duration of ~0 comes out as kNever with any unit but 0: it overflows, or, with unit 1 at
    // time 0, is kNever itself.
    if (__builtin_mul_overflow(duration, nanosecondsPerUnit, &deadline) ||
        __builtin_add_overflow(deadline, tPlatformClock::now(), &deadline))
        return tPlatformClock::kNever;
    return deadline;
}

// Never destroyed: threads and static objects use the clock until the process is gone.
tClock& tClock::get() {
    static tPermanent<tClock> clock;
    return *clock;
}

tClockThread& tClock::getSelf() {
    if (self == nullptr) {
        tClockThread* thread = enroll("thread");
        if (hasEnded) {
            self = thread;
            // The object that calls leave() is already gone, so nothing would take this thread out
            // of the count again. Were it counted, virtual time could stand still for good.
            changeOutside(1);
        } else {
            adopt(*thread);
        }
    }
    return *self;
}

tClockThread* tClock::enroll(std::string name) {
    auto thread = std::make_unique<tClockThread>();
    thread->name = std::move(name);
    const std::lock_guard lock(lock_);
    // The unique_ptr still owns the record here, in case push_back throws. Once listed, it lives
    // until withdraw() deletes it.
    threads_.push_back(thread.get());
    count(*thread);
    return thread.release();
}

void tClock::adopt(tClockThread& thread) {
    // Made when a thread first comes here; its destructor runs at the end of that thread and calls
    // leave().
    thread_local tThreadEnd end;
    self = &thread;
    const std::lock_guard lock(lock_);
    thread.systemID = gettid();
}

void tClock::leave() {
    if (self != nullptr)
        withdraw(std::exchange(self, nullptr));
}

void tClock::withdraw(tClockThread* thread) {
    {
        const std::lock_guard lock(lock_);
        std::erase(threads_, thread);
        // The thread must not be waiting, as a waiting one is already discounted. It may have been
        // the last that ran, so time may have to move now.
        if (thread->outside == 0) {
            discount(*thread);
            move();
        }
    }
    delete thread;
}

void tClock::count(tClockThread& thread) {
    // moves_ starts at 1, so 0 matches no move and the thread belongs to running_.
    thread.polledAt = 0;
    ++running_;
}

void tClock::discount(tClockThread& thread) {
    // polledAt tells which of the two counters holds the thread. Only for a thread that is counted
    // at present.
    --(thread.polledAt == moves_ ? polled_ : running_);
}

void tClock::wait(u64 deadline, std::unique_lock<std::mutex>* outer) {
    tClockThread& thread = getSelf();
    {
        std::unique_lock lock(lock_);
        // lock_ is taken and the wait entered before the caller's mutex is released. A notifier
        // that gets that mutex next finds isWaiting set and cannot slip in before the sleep.
        // move() may even end this wait at once, and then the loop is not entered.
        beginWait(thread, deadline);
        if (outer != nullptr)
            outer->unlock();
        while (thread.isWaiting) {
            // Tested anew in each round, since a switch between the clocks wakes the sleepers that
            // have a deadline.
            if (isVirtual) {
                const u64 seen = progress_;
                if (thread.wake.wait_for(lock, std::chrono::seconds(10)) == std::cv_status::timeout &&
                    thread.isWaiting && seen == progress_ && reported_ != progress_)
                    reportStandstill(lock);
            } else if (thread.deadline == tPlatformClock::kNever) {
                thread.wake.wait(lock);
            } else if (thread.deadline <= getRealNow()) {
                endWait(thread);
            } else {
                // Capped, so that adding the start cannot overflow the signed count of the steady
                // clock. A wait cut short by this goes round again.
                const u64 reach = std::min<u64>(thread.deadline, std::chrono::nanoseconds::max().count() / 2);
                thread.wake.wait_until(lock, getStart() + std::chrono::nanoseconds(reach));
            }
        }
    }
    // Only after lock_ is free: the other order could deadlock with a notifier, which holds this
    // mutex and wants lock_.
    if (outer != nullptr)
        outer->lock();
}

void tClock::wake(tClockThread& thread) {
    const std::lock_guard lock(lock_);
    if (thread.isWaiting)
        endWait(thread);
}

void tClock::setDeadline(tWaitPoint& point, u64 deadline) {
    tClockThread* thread = point.first_;
    if (thread == nullptr)
        return;
    const std::lock_guard lock(lock_);
    if (!thread->isWaiting || thread->deadline == deadline)
        return;
    const bool isEarlier = deadline < thread->deadline;
    // Must come before the new deadline is stored: removeDeadline() takes kNever as the sign that
    // the thread is not in the list.
    removeDeadline(*thread);
    thread->deadline = deadline;
    insertDeadline(*thread);
    move();
    // It sleeps until its old deadline on the real clock and has to look again. After a
    // postponement it finds out by itself when it wakes.
    if (isEarlier && !isVirtual)
        thread->wake.notify_one();
}

void tClock::beginWait(tClockThread& thread, u64 deadline) {
    thread.isWaiting = true;
    thread.deadline = deadline;
    insertDeadline(thread);
    if (thread.outside == 0)
        discount(thread);
    move();
}

void tClock::endWait(tClockThread& thread) {
    removeDeadline(thread);
    thread.isWaiting = false;
    // Counted by the waker and not by the thread once it runs, or virtual time could move on
    // before the woken thread has done its work.
    if (thread.outside == 0)
        count(thread);
    thread.wake.notify_one();
}

void tClock::insertDeadline(tClockThread& thread) {
    if (thread.deadline == tPlatformClock::kNever)
        return;
    tClockThread* earlier = nullptr;
    tClockThread* later = firstDeadline_;
    // Goes behind equal deadlines, so that the longest waiter comes first: a new 200 in 100, 200,
    // 300 lands just before the 300.
    while (later != nullptr && later->deadline <= thread.deadline) {
        earlier = later;
        later = later->later;
    }
    thread.earlier = earlier;
    thread.later = later;
    (earlier != nullptr ? earlier->later : firstDeadline_) = &thread;
    if (later != nullptr)
        later->earlier = &thread;
}

void tClock::removeDeadline(tClockThread& thread) {
    if (thread.deadline == tPlatformClock::kNever)
        return;
    (thread.earlier != nullptr ? thread.earlier->later : firstDeadline_) = thread.later;
    if (thread.later != nullptr)
        thread.later->earlier = thread.earlier;
    thread.earlier = thread.later = nullptr;
}

void tClock::poll(u64 duration) {
    tClockThread& thread = getSelf();
    if (thread.polledAt == moves_.load(std::memory_order_relaxed)) {
        std::this_thread::yield();  // others still have to work before time can move
        return;
    }
    const std::lock_guard lock(lock_);
    if (!isVirtual || thread.outside > 0 || thread.polledAt == moves_)
        return;
    // Has to precede the change of polledAt, by which discount() knows that the thread is still in
    // running_.
    discount(thread);
    thread.polledAt = moves_;
    ++polled_;
    shortestPoll_ = std::min(shortestPoll_, duration);
    move();
}

// The rule of virtual time: it moves when no counted thread runs. The loop goes on only while it wakes
// threads that are not counted.
void tClock::move() {
    while (isVirtual && running_ == 0) {
        const u64 now = virtualNow.load(std::memory_order_relaxed);
        // The shortest poll decides. At 1000, polls of 1000 and 300 reach 1300: a deadline at 1200
        // stops time there and wakes its thread, while one at 5000 has to wait. If nobody has
        // polled, time jumps straight to 5000.
        const u64 step = std::exchange(shortestPoll_, tPlatformClock::kNever);
        const u64 reach =
            polled_ == 0 ? tPlatformClock::kNever : now + std::min(step, tPlatformClock::kNever - now);
        tClockThread* due = firstDeadline_;
        if (due == nullptr && polled_ == 0)
            return;
        if (due != nullptr && due->deadline > reach)
            due = nullptr;
        // A deadline may lie in the past, for instance after setNow(); the maximum keeps time from
        // running backwards.
        const u64 later = due != nullptr ? std::max(now, due->deadline) : reach;
        virtualNow.store(later, std::memory_order_release);
        if (later != now || due != nullptr)
            ++progress_;
        // Makes every polledAt out of date, so those that have polled count as running again. This
        // and the next line must precede endWait(), which adds the woken thread to running_.
        moves_.store(moves_.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
        running_ = std::exchange(polled_, 0);
        if (due != nullptr)
            endWait(*due);
    }
}

void tClock::beginVirtual(u64 step) {
    // Enrolls the maker, so that time cannot move while it works. Done before locking, because
    // getSelf() may take lock_ itself.
    getSelf();
    const std::lock_guard lock(lock_);
    step_ = step;
    // A wait that had 2 seconds left on the real clock now ends at virtual 2 seconds. isVirtual
    // comes last, as now() reads it without the lock and must then find the time at 0.
    shiftDeadlines(getRealNow(), 0);
    virtualNow = 0;
    isVirtual = true;
}

void tClock::endVirtual() {
    const std::lock_guard lock(lock_);
    isVirtual = false;
    // Goes with the next line: the new move number puts the threads that had polled back among the
    // running ones.
    ++moves_;
    running_ += std::exchange(polled_, 0);
    shiftDeadlines(virtualNow, getRealNow());
}

// Moves the deadlines from one clock to the other, so that every wait lasts as long as it would have.
void tClock::shiftDeadlines(u64 from, u64 to) {
    for (tClockThread* thread = firstDeadline_; thread != nullptr; thread = thread->later) {
        // What is overdue falls due at once. The order of the list survives, since all deadlines
        // shift by the same amount or end up equal.
        thread->deadline = to + (thread->deadline > from ? thread->deadline - from : 0);
        thread->wake.notify_one();
    }
}

void tClock::setNow(u64 now) {
    const std::lock_guard lock(lock_);
    // Wakes nobody by itself. If it jumps from 100 to 500 over a deadline at 200, that thread
    // wakes at 500 with the next move.
    virtualNow = now;
}

void tClock::changeOutside(i32 difference) {
    tClockThread& thread = getSelf();
    const std::lock_guard lock(lock_);
    // Only the first object of a thread takes it out of the count and only the last brings it
    // back; going from 1 to 2 changes nothing.
    const bool counted = thread.outside == 0;
    thread.outside += difference;
    if (counted) {
        discount(thread);
        move();
    } else if (thread.outside == 0) {
        count(thread);
    }
}

void tClock::setHoldUps(const tImperfections& limits) {
    const std::lock_guard lock(lock_);
    chance_.setLimits(limits);
    for (tClockThread* thread : threads_)
        thread->nextHoldUp = 0;
    holdsUp_ = limits.holdUp != 0;
}

// The more time a thread has lost, the more is left to it before it loses some again.
void tClock::holdUp() {
    constexpr u32 kLooksForEach = 20, kTimesLeft = 5;
    if (!holdsUp_.load(std::memory_order_relaxed) || isInterruptLevel())
        return;
    tClockThread& thread = getSelf();
    u64 duration = 0;
    {
        const std::lock_guard lock(lock_);
        const u64 now = tPlatformClock::now();
        if (now < thread.nextHoldUp || !chance_.isOneIn(kLooksForEach))
            return;
        duration = chance_.draw(&tImperfections::holdUp);
        // One part for the hold-up itself and five to work in: 2 ms lost at 10 ms means no other
        // before 22 ms.
        thread.nextHoldUp = now + (1 + kTimesLeft) * duration;
    }
    // Outside the block above, because wait() takes lock_ itself.
    if (duration != 0)
        wait(getDeadline(duration, 1), nullptr);
}

void tClock::reportStandstill(std::unique_lock<std::mutex>& lock) {
    std::string running;
    bool canGoOn = false;
    for (const tClockThread* thread : threads_) {
        canGoOn = canGoOn || !thread->isWaiting;
        if (!thread->isWaiting && thread->outside == 0)
            running += " " + thread->name + " (" + std::to_string(thread->systemID) + ")";
    }
    if (canGoOn && firstDeadline_ == nullptr)
        return;  // nobody waits for time
    // Noted before unlocking, so that other sleepers whose 10 seconds run out meanwhile do not
    // report the same standstill.
    reported_ = progress_;
    lock.unlock();
    _hostLogEvent("kvhostp", "tClock", 2, "virtual time stands still", "%s%s",
                  canGoOn ? "these threads neither wait nor poll:" : "all threads wait, and none has a limit",
                  running.c_str());
    lock.lock();
}

}  // namespace nKvHostSim

// Queues the calling thread at the end and sleeps. isQueued decides the answer, not the clock: if
// a notification arrives after the deadline but before this thread has the mutex back, the wait
// still answers true, and the notification is not lost.
bool tWaitPoint::wait(std::unique_lock<std::mutex>& lock, u64 deadline) {
    nKvHostSim::tClock& clock = nKvHostSim::tClock::get();
    nKvHostSim::tClockThread& thread = clock.getSelf();
    thread.isQueued = true;
    thread.previous = last_;
    thread.next = nullptr;
    (last_ != nullptr ? last_->next : first_) = &thread;
    last_ = &thread;

    clock.wait(deadline, &lock);

    // Still in the queue: nobody has notified this thread, so the deadline has come.
    if (!thread.isQueued)
        return true;
    (thread.previous != nullptr ? thread.previous->next : first_) = thread.next;
    (thread.next != nullptr ? thread.next->previous : last_) = thread.previous;
    thread.isQueued = false;
    return false;
}

void tWaitPoint::notifyOne() {
    nKvHostSim::tClockThread* thread = first_;
    if (thread == nullptr)
        return;
    first_ = thread->next;
    (first_ != nullptr ? first_->previous : last_) = nullptr;
    // The thread reads this only once it has the mutex that the notifier holds. wake() does
    // nothing if the deadline has already ended the wait.
    thread->isQueued = false;
    nKvHostSim::tClock::get().wake(*thread);
}

void tWaitPoint::notifyAll() {
    while (first_ != nullptr)
        notifyOne();
}

namespace nKvHostSim {

tVirtualTime::tVirtualTime(u64 step) {
    tClock::get().beginVirtual(step);
}

tVirtualTime::~tVirtualTime() {
    setEfficientResolution(1, kMicroseconds);
    tClock::get().endVirtual();
}

void tVirtualTime::advance(u64 nanoseconds) {
    // No wait point, so the deadline ends it. Other deadlines on the way come first: with one at
    // 400, an advance from 0 to 1000 stays at 400 until the woken thread waits or polls.
    tClock::get().wait(getDeadline(nanoseconds, 1), nullptr);
}

void tVirtualTime::set(u64 now) {
    tClock::get().setNow(now);
}

tOutsideTime::tOutsideTime() {
    tClock::get().changeOutside(1);
}

tOutsideTime::~tOutsideTime() {
    tClock::get().changeOutside(-1);
}

}  // namespace nKvHostSim
