#include <gtest/gtest.h>

#include <atomic>
#include <memory>
#include <vector>

#include "busCallbacks.h"
#include "kvhostp/iSync.h"
#include "kvhostp/kernel.h"
#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/volatileAccess.h"
#include "support/tTestDevice.h"
#include "support/tWorker.h"

namespace {

using nKvHostSim::runDeferredRound, nKvHostSim::runInterruptRound, nKvHostSim::tRegisterFile;

TEST(Interrupt, AtomicOperationsNeverMeetAPrimary) {
    tRegisterFile board;  // its line is up all the time
    board.setInterrupt(true);
    const tTestDevice device(&board);
    iBus& bus = *device.getBus();
    nKvHostSim::setInterruptRoundLimit(bus, 0xFFFFFFFF);

    const tSyncPointer isServed(syncOpen({.kind = kSyncEvent}, nullptr));
    u32 value = 0, rounds = 0;  // no atomics: the interrupt lock is what guards them
    tOperation count([&] {
        ++value;
        return 0;
    });
    tOperation nested([&] {
        bus.runAtomically(count, nullptr);
        return 0;
    });
    tResolver primary([&] {
        bus.runAtomically(nested, nullptr);
        isServed->signal(nullptr);
        ++rounds;
        return 2;
    });
    const u32 handle = bus.attachInterrupt(1, primary, nullptr, nullptr);
    EXPECT_EQ(isServed->wait(10'000, nullptr), 1u);
    constexpr u32 kOperations = 1000;
    const auto operate = [&] {
        for (u32 i = 0; i < kOperations; ++i)
            bus.runAtomically(i % 2 == 0 ? count : nested, nullptr);
    };
    {
        tWorker worker(operate);
        operate();
    }
    bus.detachInterrupt(handle, nullptr);
    EXPECT_EQ(value, 2 * kOperations + rounds);
}

TEST(Interrupt, AtomicOperationsRunOnceAtInterruptLevelAndNotOnAnError) {
    const tTestDevice device;
    const tSyncPointer lock(syncOpen({.kind = kSyncLock}, nullptr));
    tWorker([&] { lock->wait(0, nullptr); }).waitForEnd();  // nobody will give it back
    i32 inside = 0;
    u32 runs = 0;
    tOperation operation([&] {
        EXPECT_TRUE(isInterruptLevel());
        EXPECT_EQ(lock->wait(kWaitForever, &inside), 0u);
        tThreadUtility::sleep(kWaitForever);
        ++runs;
        return kWarningStoppedEarly;
    });
    i32 code = 0;
    device.getBus()->runAtomically(operation, &code);
    EXPECT_FALSE(isInterruptLevel());
    EXPECT_EQ(code, kWarningStoppedEarly);
    EXPECT_EQ(inside, kStatusWrongMoment);
    code = -1;
    device.getBus()->runAtomically(operation, &code);
    EXPECT_EQ(runs, 1u);
}

TEST(Interrupt, RequestsForASecondaryDoNotAddUp) {
    const tTestDevice device;
    iBus& bus = *device.getBus();
    std::vector<u32> runs;
    tResolver primary([] { return 1; });
    tResolver idle([] { return 0; });
    tResolver secondary([&] {
        EXPECT_FALSE(isInterruptLevel());
        runs.push_back(1);
        if (runs.size() == 1) {
            EXPECT_EQ(runInterruptRound(bus), 1u);
        }
        return 0;
    });
    const u32 first = bus.attachInterrupt(1, idle, &secondary, nullptr);
    const u32 second = bus.attachInterrupt(1, primary, &secondary, nullptr);
    const u32 third = bus.attachInterrupt(1, primary, nullptr, nullptr);
    runInterruptRound(bus);
    runInterruptRound(bus);
    EXPECT_EQ(runDeferredRound(bus), 2u);  // one for both requests, one for that during the run
    EXPECT_EQ(runDeferredRound(bus), 0u);

    runInterruptRound(bus);
    for (const u32 handle : {first, second, third, 0u})
        bus.detachInterrupt(handle, nullptr);
    EXPECT_EQ(runDeferredRound(bus), 0u);
    i32 code = 0;
    EXPECT_EQ(bus.attachInterrupt(2, primary, nullptr, &code), 0u);
    EXPECT_EQ(code, kStatusInconsistent);
}

TEST(Interrupt, DetachedResolversCanGoWhileTheLineStaysUp) {
    tRegisterFile board;
    board.setInterrupt(true);
    const tTestDevice device(&board);
    iBus& bus = *device.getBus();
    nKvHostSim::setInterruptRoundLimit(bus, 0xFFFFFFFF);
    const tSyncPointer ran(syncOpen({.kind = kSyncEvent}, nullptr));
    for (u32 i = 0; i < 50; ++i) {
        auto primary = std::make_unique<tResolver>([] { return 1; });
        auto secondary = std::make_unique<tResolver>([&] {
            ran->signal(nullptr);
            return 0;
        });
        const u32 handle = bus.attachInterrupt(1, *primary, secondary.get(), nullptr);
        if (i % 2 == 0) {
            EXPECT_EQ(ran->wait(10'000, nullptr), 1u);
        }
        bus.detachInterrupt(handle, nullptr);
    }

    tResolver primary([] { return 1; });
    std::atomic<u32> handle = 0;
    tResolver secondary([&] {
        while (handle == 0)
            tThreadUtility::yield();
        bus.detachInterrupt(handle, nullptr);
        ran->signal(nullptr);
        return 0;
    });
    ran->reset(nullptr);
    handle = bus.attachInterrupt(1, primary, &secondary, nullptr);
    EXPECT_EQ(ran->wait(10'000, nullptr), 1u);
    bus.detachInterrupt(handle, nullptr);  // waits for the end of the secondary
}

TEST(Interrupt, TheLineIsServedUntilItGoesDown) {
    nKvHostSim::tVirtualTime time;
    tRegisterFile board;
    const tTestDevice device(&board);
    const tSyncPointer down(syncOpen({.kind = kSyncEvent}, nullptr));
    u32 left = 0;
    tResolver primary([&] {
        if (--left == 0) {
            board.setInterrupt(false);
            down->signal(nullptr);
        }
        return 2;
    });
    const u32 handle = device.getBus()->attachInterrupt(1, primary, nullptr, nullptr);
    for (const u32 rounds : {1, 3, 1000}) {
        left = rounds;
        board.setInterrupt(true);
        EXPECT_EQ(down->wait(10, nullptr), 1u);
    }
    device.getBus()->detachInterrupt(handle, nullptr);
}

// Neither the threads of the bus nor one that has ended make a difference to when a sequence of accesses
// ends.
TEST(Interrupt, EachAccessTakesOneStepOfVirtualTime) {
    for (u32 run = 0; run < 20; ++run) {
        nKvHostSim::tVirtualTime time(10);
        tRegisterFile board;
        const tTestDevice device(&board);
        const std::uintptr_t base = device.getAddress();
        for (u32 i = 0; i < 50; ++i)
            volatileWrite32(base + 4 * i, i);
        EXPECT_EQ(tPlatformClock::now(), 500u);
        tWorker worker([] {});
        worker.waitForEnd();
        for (u32 i = 0; i < 50; ++i)
            volatileRead32(base + 4 * i);
        EXPECT_EQ(tPlatformClock::now(), 1000u);
    }
}

TEST(InterruptDeathTest, AMissingAcknowledgeEndsTheProcess) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_DEATH(
        {
            tRegisterFile board;
            const tTestDevice device(&board);
            tResolver primary([] { return 2; });
            device.getBus()->attachInterrupt(1, primary, nullptr, nullptr);
            board.setInterrupt(true);
            tThreadUtility::sleep(60'000);
        },
        "still up after 1000 rounds");
}

}  // namespace
