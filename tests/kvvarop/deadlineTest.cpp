/*
 * Checks time limits and the polling loop against a virtual clock, so that an hour costs nothing
 * and the moment of each end can be stated exactly. A tTimeLimit is armed, started and then asked
 * or waited on; a tDeadline gets a timeout and begins either on request or at its first look.
 * Errors go into a code that the caller passes along, which the tests clear between steps or
 * expect to be still 0 at the end.
 */
#include <gtest/gtest.h>

#include "kvhostp/tPlatformClock.h"
#include "kvvarop/pollUntil.h"
#include "support/times.h"

namespace nSylP100 {

using nKvHostSim::tVirtualTime;

TEST(Deadline, TellsTheThreeTimeoutsApart) {
    tVirtualTime time(0);
    struct {
        u32 timeout, unit;
        bool isExpiredAtOnce, isExpiredAfterAnHour;
        u32 waitTimeout;
    } const cases[] = {
        {0, kMilliseconds, true, true, 0},
        {tDeadline::kNever, kMilliseconds, false, false, 0xFFFFFFFF},
        {250, kMilliseconds, false, true, 250},
        {0xFFFFFFFE, kSeconds, false, false, 0xFFFFFFFF},  // more milliseconds than a wait can take
    };
    for (const auto& each : cases) {
        i32 code = 0;
        // The clock runs on from case to case, so each case needs a new deadline that counts from
        // its own start.
        tDeadline deadline;
        deadline.setTimeout(each.timeout, each.unit, &code);
        deadline.startIfFinite(&code);
        EXPECT_EQ(each.isExpiredAtOnce, deadline.isExpired(&code)) << each.timeout;
        // No time has passed since the start, so 250 is still the whole wait. 0xFFFFFFFE seconds
        // are about 4.3e12 milliseconds, too many for 32 bits, and give the same value as kNever.
        EXPECT_EQ(each.waitTimeout, deadline.waitTimeout(&code)) << each.timeout;
        time.advance(3'600'000 * kMillisecond);
        EXPECT_EQ(each.isExpiredAfterAnHour, deadline.isExpired(&code)) << each.timeout;
        EXPECT_EQ(0, code);
    }
}

TEST(Deadline, IsNeverEarlyOnACoarseClock) {
    tVirtualTime time(0);
    time.setEfficientResolution(10, kMilliseconds);
    struct {
        u64 duration;
        u32 unit;
        u64 expectedMilliseconds;
    } const cases[] = {
        {25, kMilliseconds, 40},      // 25 + one step = 35, seen at the next tick
        {20, kMilliseconds, 30},      // whole steps
        {20'999, kMicroseconds, 40},  // rounded down to 20: two steps of margin
        {25'000, kMicroseconds, 40},
    };
    for (const auto& each : cases) {
        time.set(0);
        i32 code = 0;
        tTimeLimit limit;
        limit.arm(each.duration, each.unit, &code);
        limit.start(&code);
        u64 elapsed = 0;
        // The limit is asked before each millisecond passes, so elapsed is the first moment at
        // which the end can be seen. 20'999 microseconds give 20 + 2 * 10 = 40; 25'000 convert
        // without a remainder, so one step is enough: 25 + 10 = 35, seen at 40.
        for (; !limit.isLimitReached(&code); ++elapsed)
            time.advance(kMillisecond);
        EXPECT_EQ(each.expectedMilliseconds, elapsed) << each.duration;
    }
}

TEST(Deadline, GivesAThreadThatWasHeldUpItsTimeAndALastLook) {
    struct {
        u32 timeout;
        u64 heldUp, looks;  // one each millisecond
    } const cases[] = {{0, 0, 1}, {10, 0, 14}, {10, 14, 6}, {10, 3'600'000, 13}};
    for (const auto& each : cases) {
        tVirtualTime time(0);
        i32 code = 0;
        tDeadline deadline;
        deadline.setTimeout(each.timeout, kMilliseconds, &code);
        // The second run must give the same count, which shows that reset() leaves nothing behind
        // from the first.
        for (u32 run = 0; run < 2; ++run) {
            deadline.reset();
            deadline.startIfFinite(&code);
            // The hold-up comes after the start and before the first look, so 14 ms already exceed
            // the limit of 10.
            time.advance(each.heldUp * kMillisecond);
            u64 looks = 1;
            // looks equals the number of calls, including the one that returns true: without a
            // hold-up the 14th call, at 13 ms, ends the loop.
            for (; !deadline.endsLooking(&code); ++looks)
                time.advance(kMillisecond);
            EXPECT_EQ(each.looks, looks) << each.heldUp;
        }
        EXPECT_EQ(0, code);
    }
}

TEST(Deadline, LeavesTimeForAScanAfterAHoldUpAsLongAsItself) {
    tVirtualTime time(0);
    i32 code = 0;
    tDeadline deadline;
    deadline.setTimeout(1, kMilliseconds, &code);
    EXPECT_FALSE(deadline.endsLooking(&code)) << "the time begins here";
    time.advance(kMillisecond + kMicrosecond);
    for (u32 look = 0; look < 50; ++look) {
        EXPECT_FALSE(deadline.endsLooking(&code)) << look;
        time.advance(2 * kMicrosecond);
    }
    time.advance(kMicrosecond);
    EXPECT_FALSE(deadline.endsLooking(&code)) << "the last look";
    // No time passes between these two calls: the last look is used up by asking for it, not by
    // the clock.
    EXPECT_TRUE(deadline.endsLooking(&code));
}

TEST(Deadline, ReportsMisuseAndAClockThatGoesBack) {
    tVirtualTime time(0);
    time.advance(100 * kMillisecond);
    tTimeLimit limit;
    i32 code = 0;
    EXPECT_FALSE(limit.waitUntilExpired(&code));
    EXPECT_EQ(kStatusNotInitialized, code);
    EXPECT_EQ(kStatusWrongMoment, limit.stop(nullptr));

    code = 0;
    // A limit that was never armed can still be started and then serves as a stopwatch.
    limit.start(&code);
    time.advance(5 * kMillisecond);
    limit.start(&code);
    EXPECT_EQ(kStatusWrongMoment, code);
    EXPECT_EQ(5u, limit.elapsed(kMilliseconds, nullptr)) << "the first start counts";

    // Now the clock reads 0 while the start was at 100 ms. The result must be 0 with an error, not
    // an unsigned difference that wrapped around.
    time.set(0);
    code = 0;
    EXPECT_EQ(0u, limit.elapsed(kMilliseconds, &code));
    EXPECT_EQ(kStatusClockWentBack, code);
    code = 0;
    limit.elapsed(7, &code);
    EXPECT_LT(code, 0) << "no such unit";
}

TEST(Deadline, SleepsUntilTheLimit) {
    tVirtualTime time(0);
    tTimeLimit limit;
    i32 code = 0;
    limit.arm(300, kMicroseconds, &code);
    limit.start(&code);
    EXPECT_TRUE(limit.waitUntilExpired(&code));
    EXPECT_EQ(301 * kMicrosecond, tPlatformClock::now());
    // A limit that has already expired returns at once and leaves the clock where it is.
    EXPECT_TRUE(limit.waitUntilExpired(&code));
    EXPECT_EQ(301 * kMicrosecond, tPlatformClock::now());
}

TEST(PollUntil, EndsWithTheConditionTheTimeOrAnError) {
    tVirtualTime time(1000);
    nKvDiag100::tStatus2 status;
    int looks = 0;
    EXPECT_TRUE(pollUntil([&] { return ++looks == 3; }, 10, kMilliseconds, status));
    EXPECT_EQ(3, looks);

    const u64 start = tPlatformClock::now();
    // The test moves no time here, so the clock has to go on while pollUntil runs, or the call
    // would not return.
    EXPECT_FALSE(pollUntil([] { return false; }, 10, kMilliseconds, status));
    EXPECT_GE(tPlatformClock::now() - start, 10 * kMillisecond);
    EXPECT_EQ(0, status.code) << "the caller names the time-out";

    // Held up for longer than the limit, and then the hardware is ready.
    looks = 0;
    EXPECT_TRUE(pollUntil(
        [&] {
            // The first look itself takes 20 ms, twice the limit. Only a further look after the
            // time is up can find the condition true.
            if (++looks == 1)
                time.advance(kMillisecond * 20);
            return looks > 1;
        },
        10, kMilliseconds, status));

    // An error that is already in the status wins over a condition that is true at once.
    status.code = -1;
    EXPECT_FALSE(pollUntil([] { return true; }, 10, kMilliseconds, status));
}

}  // namespace nSylP100
