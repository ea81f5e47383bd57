#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "busCallbacks.h"
#include "kvhostp/iSync.h"
#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/timebase.h"
#include "kvhostp/volatileAccess.h"
#include "support/tTestDevice.h"
#include "support/times.h"

namespace {

using nKvHostSim::tImperfections;

struct tBusRig {
    nKvHostSim::tVirtualTime time{0};  // an exact access takes none
    nKvHostSim::tRegisterFile board;
    const tTestDevice device{&board};
    const std::uintptr_t address = device.getAddress();
};

// Without a limit there is no delay. With one, the longest of many is near it, and none beyond.
void expectDelays(u64 tImperfections::* limit, u64 most, const std::function<void(tBusRig&)>& act) {
    for (const u64 allowed : {u64{0}, most}) {
        tBusRig rig;
        tImperfections limits;
        limits.*limit = allowed;
        rig.board.setImperfections(limits);
        u64 longest = 0;
        for (u32 i = 0; i < 200; ++i) {
            const u64 start = tPlatformClock::now();
            act(rig);
            longest = std::max(longest, tPlatformClock::now() - start);
        }
        EXPECT_GE(longest, allowed / 2);
        EXPECT_LE(longest, allowed);
    }
}

TEST(ImperfectBus, AnAccessTakesItsTime) {
    expectDelays(&tImperfections::accessTime, 20 * kMicrosecond,
                 [](tBusRig& rig) { volatileRead32(rig.address); });
    expectDelays(&tImperfections::accessTime, 20 * kMicrosecond,
                 [](tBusRig& rig) { volatileWrite32(rig.address, 0); });
}

// Notes when each store acts. A read answers how many have.
class tNotingBoard : public nKvHostSim::tSimulatedBoard {
  public:
    std::vector<std::pair<u32, u64>> stores;  // value and time

  private:
    u64 advance(u64 now) override {
        now_ = now;
        return tPlatformClock::kNever;
    }
    u32 read(u32, u32, u32) override { return static_cast<u32>(stores.size()); }
    void write(u32, u32, u32, u32 value) override { stores.emplace_back(value, now_); }
    bool isInterruptAsserted() const override { return false; }

    u64 now_ = 0;
};

TEST(ImperfectBus, AStoreIsLateButInOrderAndBeforeTheNextRead) {
    constexpr u32 kStores = 400;
    for (const u64 limit : {u64{0}, 5 * kMicrosecond}) {
        nKvHostSim::tVirtualTime time(0);
        tNotingBoard board;
        board.setImperfections({.storeDelay = limit});
        const tTestDevice device(&board);
        std::vector<u64> times;
        for (u32 i = 0; i < kStores; ++i) {
            volatileWrite32(device.getAddress(), i);
            times.push_back(tPlatformClock::now());
            if (i % 10 == 0) {
                EXPECT_EQ(volatileRead32(device.getAddress()), i + 1);
            }
            time.advance(kMicrosecond);
        }
        device.getBus()->synchronize(nullptr);
        ASSERT_EQ(board.stores.size(), kStores);
        u64 longest = 0;
        for (u32 i = 0; i < kStores; ++i) {
            EXPECT_EQ(board.stores[i].first, i);
            longest = std::max(longest, board.stores[i].second - times[i]);
        }
        EXPECT_GE(longest, limit / 2);
        EXPECT_LE(longest, limit);
    }
}

TEST(ImperfectBus, AnInterruptIsServedLate) {
    expectDelays(&tImperfections::interruptDelay, 10 * kMillisecond, [&](tBusRig& rig) {
        const tSyncPointer isServed(syncOpen({.kind = kSyncEvent}, nullptr));
        tResolver primary([&] {
            rig.board.setInterrupt(false);
            isServed->signal(nullptr);
            return 2;
        });
        const u32 handle = rig.device.getBus()->attachInterrupt(1, primary, nullptr, nullptr);
        rig.board.setInterrupt(true);
        isServed->wait(1000, nullptr);
        rig.device.getBus()->detachInterrupt(handle, nullptr);
    });
}

TEST(ImperfectBus, AThreadIsHeldUpWhenItAsksForTheTime) {
    for (const u64 most : {u64{0}, 30 * kMillisecond}) {
        tBusRig rig;
        rig.board.setImperfections({.holdUp = most});
        u64 longest = 0, all = 0;
        for (u32 i = 0; i < 10'000; ++i) {
            const u64 start = tPlatformClock::now();
            tTimerTimebaseEfficient().getCounter();
            const u64 duration = tPlatformClock::now() - start;
            longest = std::max(longest, duration);
            all += duration;
            rig.time.advance(kMillisecond);
        }
        EXPECT_GE(longest, most / 2);
        EXPECT_LE(longest, most);
        EXPECT_LE(all, tPlatformClock::now() / 5);
    }
}

TEST(ImperfectBus, AnotherDeviceOnTheLineHasTheResolversCalled) {
    for (const u64 interval : {u64{0}, 500 * kMicrosecond}) {
        tBusRig rig;
        rig.board.setImperfections({.foreignInterval = interval});
        std::vector<u64> calls{0};
        tResolver primary([&] {
            calls.push_back(tPlatformClock::now());
            return 0;
        });
        const u32 handle = rig.device.getBus()->attachInterrupt(1, primary, nullptr, nullptr);
        rig.time.advance(100 * kMillisecond);
        rig.device.getBus()->detachInterrupt(handle, nullptr);
        EXPECT_EQ(calls.size() > 200, interval != 0);
        for (std::size_t i = 1; i < calls.size(); ++i) {
            EXPECT_GE(calls[i] - calls[i - 1], 20 * kMicrosecond);
            EXPECT_LE(calls[i] - calls[i - 1], interval);
        }
    }
}

}  // namespace
