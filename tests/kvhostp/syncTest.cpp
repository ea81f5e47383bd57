#include <gtest/gtest.h>

#include <deque>
#include <vector>

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "support/tWorker.h"
#include "support/times.h"

namespace {

tSyncPointer open(u32 kind) {
    return tSyncPointer(syncOpen({.kind = kind, .objectType = 0x4C}, nullptr));
}

u32 waitElsewhere(iSync& sync, u32 timeout) {
    u32 answer = 2;
    tWorker([&] { answer = sync.wait(timeout, nullptr); }).waitForEnd();
    return answer;
}

TEST(Sync, OpensWhatItKnows) {
    i32 code = 0;
    EXPECT_EQ(syncOpen({.version = 2}, &code), nullptr);
    EXPECT_EQ(code, kStatusInconsistent);
    code = 0;
    EXPECT_EQ(syncOpen({.kind = 5}, &code), nullptr);
    EXPECT_EQ(code, kStatusInconsistent);
    syncClose(nullptr, nullptr);
}

TEST(Sync, LocksAreRecursiveAndGivenBackOnlyByTheirHolder) {
    for (const u32 kind : {kSyncMutex, kSyncLock, kSyncInterruptSafeLock}) {
        const tSyncPointer lock = open(kind);
        ASSERT_EQ(lock->wait(0, nullptr), 1u);
        ASSERT_EQ(lock->wait(kWaitForever, nullptr), 1u);
        tWorker([&] { lock->signal(nullptr); }).waitForEnd();
        lock->reset(nullptr);
        EXPECT_EQ(waitElsewhere(*lock, 0), 0u);
        i32 failed = -1;
        lock->signal(&failed);
        EXPECT_EQ(waitElsewhere(*lock, 1), 0u);
        lock->signal(&failed);
        EXPECT_EQ(failed, -1);
        EXPECT_EQ(waitElsewhere(*lock, 0), 1u);
    }
}

TEST(Sync, GuardGivesBackOnlyWhatItTook) {
    const tSyncPointer lock = open(kSyncLock);
    i32 failed = -1;
    EXPECT_FALSE(tSyncGuard(nullptr, 0, nullptr).isHeld());
    {
        const tSyncGuard outer(lock.get(), 0, nullptr);
        EXPECT_FALSE(tSyncGuard(lock.get(), 0, &failed).isHeld());
        EXPECT_EQ(waitElsewhere(*lock, 0), 0u);
    }
    EXPECT_EQ(waitElsewhere(*lock, 0), 1u);
}

TEST(Sync, AnEventReleasesOneWaitForEachSignal) {
    nKvHostSim::tVirtualTime time(0);
    const tSyncPointer event = open(kSyncEvent);
    event->signal(nullptr);
    event->signal(nullptr);
    i32 code = 0;
    EXPECT_EQ(event->wait(0, &code), 1u);
    EXPECT_EQ(event->wait(0, &code), 0u);
    EXPECT_EQ(code, kStatusWaitTimedOut);
    event->signal(nullptr);
    event->reset(nullptr);
    EXPECT_EQ(event->wait(10, nullptr), 0u);

    std::vector<u32> answers(3);
    {
        std::deque<tWorker> waiters;
        for (u32& answer : answers)
            waiters.emplace_back([&] { answer = event->wait(100, nullptr); });
        time.advance(1);  // by now all of them wait
        event->signal(nullptr);
        event->signal(nullptr);
    }
    EXPECT_EQ(answers[0] + answers[1] + answers[2], 2u);
}

// The whole process stands still for 295 ms, and the waiter is the first to go on.
TEST(Sync, AWaiterThatWasHeldUpLeavesTheOthersTheirTime) {
    nKvHostSim::tVirtualTime time;
    const tSyncPointer event = open(kSyncEvent);
    const tWorker other([&] {
        time.advance(5 * kMillisecond);
        time.set(300 * kMillisecond);
        time.advance(kMillisecond);
        event->signal(nullptr);
    });
    EXPECT_EQ(event->wait(10, nullptr), 1u);
    EXPECT_EQ(event->wait(10, nullptr), 0u);
    EXPECT_EQ(tPlatformClock::now(), 311 * kMillisecond);
}

TEST(Sync, ALatchedEventReleasesEveryWaitUntilReset) {
    nKvHostSim::tVirtualTime time(0);
    const tSyncPointer event = open(kSyncLatchedEvent);
    u32 early = 0;
    {
        tWorker waiter([&] { early = event->wait(100, nullptr); });
        time.advance(1);
        event->signal(nullptr);
        EXPECT_EQ(waitElsewhere(*event, 0), 1u);
        EXPECT_EQ(event->wait(0, nullptr), 1u);
        event->reset(nullptr);
    }
    EXPECT_EQ(early, 1u);
    EXPECT_EQ(event->wait(0, nullptr), 0u);
}

// The order of arrival is the order of service, so a thread that takes the lock again at once starves nobody.
TEST(Sync, ALockServesItsWaitersInOrder) {
    nKvHostSim::tVirtualTime time(0);
    const tSyncPointer lock = open(kSyncLock);
    std::vector<u32> order;
    lock->wait(0, nullptr);
    std::deque<tWorker> waiters;
    for (u32 i = 0; i < 4; ++i) {
        waiters.emplace_back([&, i] {
            const tSyncGuard guard(lock.get(), kWaitForever, nullptr);
            order.push_back(i);
        });
        time.advance(1);
    }
    lock->signal(nullptr);
    lock->wait(kWaitForever, nullptr);
    order.push_back(4);
    lock->signal(nullptr);
    waiters.clear();
    EXPECT_EQ(order, (std::vector<u32>{0, 1, 2, 3, 4}));
}

TEST(Sync, ALockExcludesUnderLoad) {
    const tSyncPointer lock = open(kSyncLock);
    u32 count = 0, missed = 0;
    {
        std::deque<tWorker> workers;
        for (u32 i = 0; i < 4; ++i) {
            workers.emplace_back([&, i] {
                for (u32 turn = 0; turn < 500; ++turn) {
                    const tSyncGuard guard(lock.get(), i == 0 ? 0 : kWaitForever, nullptr);
                    if (guard.isHeld())
                        ++count;
                    else if (const tSyncGuard patient(lock.get(), 60'000, nullptr); patient.isHeld())
                        ++missed;
                }
            });
        }
    }
    EXPECT_EQ(count + missed, 2000u);
}

}  // namespace
