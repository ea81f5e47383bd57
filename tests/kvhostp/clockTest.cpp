/*
 * Tests the clock that the host code waits on, mainly while a tVirtualTime is in scope: time then
 * jumps to the next deadline once the threads it knows are waiting, so waits end at exact instants
 * and cost hardly any real time. The number given to its constructor is how many nanoseconds one
 * poll moves the clock. tWorker threads take part in it, while joining a plain thread needs
 * tOutsideTime. The last tests cover the real clock and the conversion table.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <deque>
#include <thread>
#include <vector>

#include "kvhostp/hostInfo.h"
#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/timebase.h"
#include "support/tWorker.h"
#include "support/times.h"

namespace {

using nKvHostSim::tOutsideTime, nKvHostSim::tVirtualTime;

tSyncPointer openEvent() {
    return tSyncPointer(syncOpen({.kind = kSyncEvent}, nullptr));
}

TEST(VirtualTime, TimeOutTakesExactlyItsLengthAndNoRealTime) {
    const auto start = std::chrono::steady_clock::now();
    tVirtualTime time(0);
    i32 code = 0;
    EXPECT_EQ(openEvent()->wait(5000, &code), 0u);
    EXPECT_EQ(code, kStatusWaitTimedOut);
    EXPECT_EQ(tPlatformClock::now(), 5000 * kMillisecond);
    // The spinner counts nanoseconds, the sleeper microseconds and advance nanoseconds: 3 + 2000 +
    // 4 = 2007.
    tTimerTimeWasterSpin().sleep(3);
    tTimerTimeWasterSleep().sleep(2);
    time.advance(4);
    EXPECT_EQ(tPlatformClock::now(), 5000 * kMillisecond + 2007);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

TEST(VirtualTime, SignalOfAWorkerIsSeenAtItsTime) {
    tVirtualTime time(0);
    const tSyncPointer event = openEvent();
    tWorker worker([&] {
        tThreadUtility::sleep(10);
        tThreadUtility::sleep(10);
        event->signal(nullptr);
    });
    EXPECT_EQ(event->wait(5000, nullptr), 1u);
    EXPECT_EQ(tPlatformClock::now(), 20 * kMillisecond);
}

TEST(VirtualTime, PollsMoveItByOneStep) {
    tVirtualTime time(100);
    const tTimerTimebasePrecise timebase;
    EXPECT_EQ(timebase.getCounter(), 100u);
    EXPECT_EQ(timebase.getCounter(), 200u);
    const auto pollForAMillisecond = [&] {
        // Each thread sets its own end, and both push the same clock, 100 at a time. With a step
        // of 0 nothing here would move it.
        const u64 end = tPlatformClock::now() + kMillisecond;
        while (timebase.getCounter() < end) {
        }
    };
    tWorker worker(pollForAMillisecond);
    pollForAMillisecond();
}

// Threads that one deadline frees run one after the other, the longest wait first: none of them needs a lock.
TEST(VirtualTime, EqualDeadlinesFreeOneThreadAtATime) {
    tVirtualTime time(0);
    std::vector<u32> order;
    std::deque<tWorker> workers;
    for (u32 i = 0; i < 8; ++i) {
        workers.emplace_back([&, i] {
            tThreadUtility::sleep(1 + i);
            // Thread i sleeps until 1 + i ms and then until 20 ms. Thread 0 begins its second wait
            // first, at 1 ms, and thread 7 last, at 8 ms, which fixes the order.
            tThreadUtility::sleep(19 - i);
            order.push_back(i);
        });
    }
    workers.clear();
    EXPECT_EQ(order, (std::vector<u32>{0, 1, 2, 3, 4, 5, 6, 7}));
    EXPECT_EQ(tPlatformClock::now(), 20 * kMillisecond);
}

// A ring of workers hands an event round, with a sleep at each, while others sleep and poll beside it.
TEST(VirtualTime, StaysExactUnderLoad) {
    constexpr u32 kWorkers = 6, kRounds = 40;
    for (const u64 step : {0, 1000}) {
        tVirtualTime time(step);
        std::vector<tSyncPointer> events;
        for (u32 i = 0; i < kWorkers; ++i)
            events.push_back(openEvent());
        std::atomic<bool> isOver = false;
        u64 end = 0;
        {
            std::deque<tWorker> workers;
            for (u32 i = 0; i < kWorkers; ++i) {
                workers.emplace_back([&, i] {
                    for (u32 round = 0; round < kRounds; ++round) {
                        ASSERT_EQ(events[i]->wait(kWaitForever, nullptr), 1u);
                        tThreadUtility::sleep(1);
                        events[(i + 1) % kWorkers]->signal(nullptr);
                    }
                    if (i == kWorkers - 1) {
                        // Written before isOver is set, and read after the workers' block has
                        // closed.
                        end = tPlatformClock::now();
                        isOver = true;
                    }
                });
            }
            workers.emplace_back([&] {
                while (!isOver)
                    tTimerTimeWasterSleep().sleep(300);
            });
            workers.emplace_back([&] {
                // Polls only where a poll moves the clock; with a step of 0 this worker ends at
                // once.
                while (!isOver && step > 0)
                    tThreadUtility::yield();
            });
            events[0]->signal(nullptr);
        }
        // Every sleep begins at the end of the one before, or at most some polls later.
        EXPECT_GE(end, kWorkers * kRounds * kMillisecond);
        // These are 240 sleeps of 1 ms. With a step of 0 both bounds are 240 ms, with 1000 the
        // upper one is 244.8 ms.
        EXPECT_LE(end, kWorkers * kRounds * (kMillisecond + 20 * step));
    }
}

TEST(VirtualTime, GoesOnWithoutAThreadOutside) {
    tVirtualTime time(0);
    u64 end = 0;
    std::thread foreign([&] {
        tThreadUtility::sleep(30);
        end = tPlatformClock::now();
    });
    {
        // The join is not a wait the clock can see. Stepping outside lets time run on to 30 ms
        // while this thread blocks.
        const tOutsideTime outside;
        foreign.join();
    }
    EXPECT_EQ(end, 30 * kMillisecond);
}

TEST(VirtualTime, TakesOverWaitsThatBeganOnTheRealClock) {
    const tSyncPointer event = openEvent();
    // 2 is neither signalled (1) nor timed out (0), so an answer of 1 has to come from the wait.
    std::atomic<u32> answer = 2;
    tWorker patient([&] { answer = event->wait(kWaitForever, nullptr); });
    tWorker slow([] { tThreadUtility::sleep(3'600'000); });
    const auto start = std::chrono::steady_clock::now();
    {
        tVirtualTime time(0);
        slow.waitForEnd();
        // An hour of sleep less 10 seconds, which allows for real time that passed before the
        // clock was taken over.
        EXPECT_GT(tPlatformClock::now(), 3'590'000 * kMillisecond);
    }
    // Signalled after virtual time has ended: the wait has to survive both changes of clock.
    event->signal(nullptr);
    patient.waitForEnd();
    EXPECT_EQ(answer, 1u);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST(VirtualTime, BothTimebasesFollowAClockSetBack) {
    tVirtualTime time(0);
    time.set(5 * kMillisecond);
    EXPECT_EQ(tTimerTimebasePrecise().getCounter(), 5'000'000u);
    EXPECT_EQ(tTimerTimebaseEfficient().getCounter(), 5'000u);
    time.set(2 * kMillisecond);
    EXPECT_EQ(tTimerTimebasePrecise().getCounter(), 2'000'000u);
    EXPECT_EQ(tTimerTimebaseEfficient().getCounter(), 2'000u);

    time.setEfficientResolution(4, kPicoseconds);
    // 2 ms are 2,000,000,000 ps, which at 4 ps a count makes 500,000,000; at 2 ms a count it makes
    // 1.
    EXPECT_EQ(tTimerTimebaseEfficient().getCounter(), 500'000'000u);
    time.setEfficientResolution(2, kMilliseconds);
    EXPECT_EQ(tTimerTimebaseEfficient().getCounter(), 1u);
    EXPECT_EQ(tTimerTimebaseEfficient().getResolution(), 2u);
    EXPECT_EQ(tTimerTimebaseEfficient().getResolutionUnit(), kMilliseconds);
}

TEST(VirtualTime, AbsoluteTimeStartsWith2020) {
    const i64 real = tHostSysInfo::getTime().toCount(kTimeSeconds, nullptr);
    const i64 in2020 = (i64{1'577'836'800} + 2'082'844'800) * 1000;
    EXPECT_GT(real * 1000, in2020);
    tVirtualTime time(0);
    // Virtual 0 stands for in2020, so advancing by 1500 ms adds just that.
    time.advance(1500 * kMillisecond);
    EXPECT_EQ(tHostSysInfo::getTime().toCount(kTimeMilliseconds, nullptr), in2020 + 1500);
}

TEST(RealTime, WaitsNeverEndEarly) {
    const tTimerTimebasePrecise timebase;
    const u64 start = timebase.getCounter();
    tTimerTimeWasterSpin().sleep(20'000);
    // Lower bounds alone, as a real wait may run late. They add up in nanoseconds: 20,000, then
    // 1,000,000, then 2,000,000.
    EXPECT_GE(timebase.getCounter(), start + 20'000);
    tTimerTimeWasterSleep().sleep(1'000);
    EXPECT_GE(timebase.getCounter(), start + 1'020'000);
    EXPECT_EQ(openEvent()->wait(2, nullptr), 0u);
    EXPECT_GE(timebase.getCounter(), start + 3'020'000);
}

TEST(Timebase, ConversionTableHoldsPlainRatios) {
    const u64 toNext[] = {1000, 1000, 1000, 1000, 60, 60};
    for (u32 from = kPicoseconds; from <= kHours; ++from) {
        u64 ratio = 1;
        for (u32 to = from; to <= kHours; ++to) {
            // Both directions hold the same figure, so a caller has to know whether to multiply or
            // divide: milliseconds and minutes give 1000 * 60 = 60,000 either way.
            EXPECT_EQ(tTimerUtility::conversionTable[from][to], ratio) << from << " " << to;
            EXPECT_EQ(tTimerUtility::conversionTable[to][from], ratio) << from << " " << to;
            // kHours has no next unit, and toNext ends before it.
            ratio *= to < kHours ? toNext[to] : 1;
        }
    }
}

}  // namespace
