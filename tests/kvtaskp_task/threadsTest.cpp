// Several threads at one task.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "kvhostp/tPlatformClock.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"
#include "support/tWorker.h"
#include "support/times.h"
#include "support/waveforms.h"

namespace nTest {
namespace {

struct Threads : testing::Test, tTaskRig {
    // Continuous by default; a test that needs a finite run sets the mode again afterwards.
    void setClock(f64 rate) {
        set(kSampleTimingType, kSampleClock);
        set(kSampleMode, kContinuous);
        set(kSampleClockRate, rate);
    }
};

// Each has some of its scans when the other comes.
TEST_F(Threads, TwoReadersGetEachScanOnce) {
    task->createChannel({}, u"Dev1/ai0", status);
    setClock(1000);
    device.restartInputs();
    task->start(status);
    std::vector<f64> volts(400);
    // The readers come at different times: the one with `first` 0 sleeps 50, the one with 200
    // sleeps 70. The second thus arrives while the first is still collecting its 200 scans. They
    // fill separate halves of `volts` and need no lock for it.
    const auto read = [&](u32 first) {
        tStatus2 own;
        tThreadUtility::sleep(50 + first / 10);
        EXPECT_EQ(task->read(&volts[first], 200, kPatience, own), 200u);
    };
    tWorker other([&] { read(200); });
    read(0);
    other.waitForEnd();
    task->stop(status);
    // Relies on the inputs giving a different value for each scan. A scan that both readers got
    // would show up as two equal neighbours once the values are sorted.
    std::ranges::sort(volts);
    EXPECT_EQ(std::ranges::adjacent_find(volts), volts.end());
}

// Each waits for room when the other comes.
TEST_F(Threads, WhatTwoWritersWriteComesOutOnce) {
    // The run has three parts of 15,000. The first fills the buffer before the start, and the two
    // threads write the other two, so both have to wait until samples have left.
    constexpr u32 kEach = 15'000;  // more than buffer and FIFO
    task->createChannel({}, u"Dev1/ao0", status);
    set(kAOMinimum, -10);
    set(kAOMaximum, 10);
    setClock(100'000);
    set(kSampleMode, kFinite);
    set(kSamplesPerChannel, 3 * kEach);
    set(kOutputBufferSize, kEach);
    set(kRegenerationMode, kDoNotRegenerate);
    std::vector<f64> volts(3 * kEach);
    // A ramp from -9.9996 V to -10 + 45,000 * 0.0004 = 8 V. The step has to be larger than one
    // code of the output, or neighbours would fall together and the count below could not come
    // out.
    std::ranges::generate(volts, [value = -10.0]() mutable { return value += 0.0004; });
    task->write(volts.data(), kEach, 0, status);
    // Drops what the board put out before the run, so that only the run's own updates are counted.
    board.takeUpdates();
    task->start(status);
    const auto write = [&](u32 part) {
        tStatus2 own;
        EXPECT_EQ(task->write(&volts[part * kEach], kEach, kPatience, own), kEach);
    };
    tWorker other([&] { write(1); });
    write(2);
    other.waitForEnd();
    EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
    task->stop(status);
    std::set<i32> codes;
    for (const nSimulation::tUpdate& update : board.takeUpdates())
        codes.insert(update.code);
    // The run puts out 45,000 samples. With as many different codes, none can have been lost or
    // repeated.
    EXPECT_EQ(codes.size(), volts.size());
}

// No clock comes, so the first keeps its turn for as long as it may wait.
TEST(ThreadsAtTheClock, NobodyWaitsLongerThanHisOwnTimeForAnother) {
    for (const i32 mechanism : {kProgrammedIO, kDMA}) {
        tTaskRig rig("R784");
        for (const auto* channel : {u"Dev1/ai0", u"Dev1/ai1"})
            rig.task->createChannel({}, channel, rig.status);
        rig.set(kSampleTimingType, kSampleClock);
        rig.set(kSampleMode, kHardwareTimedSinglePoint);
        // Nothing drives this terminal, so a call can end by its timeout only.
        rig.set(kSampleClockSource, u"PFI2");
        rig.set(kAITransferMechanism, mechanism);
        const auto read = [&](u32 milliseconds, tStatus2& own) {
            std::array<f64, 2> volts{};
            rig.task->read(volts.data(), 1, milliseconds, own);
        };
        const auto wait = [&](u32 milliseconds, tStatus2& own) {
            u32 late = 0;
            rig.task->waitForNextSampleClock(milliseconds / 1000.0, late, own);
        };
        // Both calls share one turn at the clock and are held to the same rule. The second takes
        // seconds, hence its division by 1000.
        const std::function<void(u32, tStatus2&)> calls[]{read, wait};
        for (const auto& call : calls) {
            rig.task->start(rig.status);
            tWorker first([&] {
                tStatus2 own;
                call(1000, own);
                EXPECT_EQ(own.code, kStatusTimeout);
            });
            // Lets the first caller take its turn before the others come.
            tThreadUtility::sleep(1);
            // The first may hold its turn for 1000 ms. A caller with 0 must be back at once and
            // one with 20 after 18 to 22 ms, not after the first has finished.
            for (const u32 milliseconds : {0, 20}) {
                const u64 begin = tPlatformClock::now();
                tStatus2 own;
                call(milliseconds, own);
                EXPECT_EQ(own.code, kStatusTimeout);
                EXPECT_NEAR(tPlatformClock::now() - begin, milliseconds * kMillisecond, 2 * kMillisecond);
            }
            // The first has to run into its timeout before the stop; otherwise it would be
            // cancelled and report another code.
            first.waitForEnd();
            rig.task->stop(rig.status);
        }
    }
}

// No clock comes, so only the stop ends their waits; then the channels go with all that the waits use, or
// stay.
TEST(ThreadsAtTheClock, AllLearnThatTheTaskIsStoppedBeforeItsChannelsGo) {
    for (const auto& [first, second] : {std::pair(u"Dev1/ai0", u"Dev1/ai1"), {u"Dev1/ao0", u"Dev1/ao1"}}) {
        tTaskRig rig("R784");
        // Repeated because the threads meet a little differently each time. The channels are
        // created anew in each round, as the second pass below removes them.
        for (u32 round = 0; round < 20; ++round) {
            rig.task->createChannel({}, first, rig.status);
            rig.task->createChannel({}, second, rig.status);
            rig.set(kSampleTimingType, kSampleClock);
            rig.set(kSampleMode, kHardwareTimedSinglePoint);
            rig.set(kSampleClockSource, u"PFI2");
            const auto wait = [&](f64 seconds) {
                tStatus2 own;
                u32 late = 0;
                rig.task->waitForNextSampleClock(seconds, late, own);
                return own.code;
            };
            // The pass that keeps the channels comes first, so the same task can be started again
            // for the pass that removes them.
            for (const bool removesChannels : {false, true}) {
                rig.task->start(rig.status);
                // A short wait shows that the clock is silent, so the long ones below cannot end
                // by a sample.
                EXPECT_EQ(wait(0.001), kStatusTimeout);
                const u64 begin = tPlatformClock::now();
                std::array<i32, 2> codes{};
                tWorker one([&] { codes[0] = wait(10); }), other([&] { codes[1] = wait(10); });
                tThreadUtility::sleep(1);
                rig.task->stop(rig.status);
                // The channels go directly after the stop, without waiting for the two threads.
                // The stop itself must therefore have made sure that neither still uses what
                // belongs to them.
                if (removesChannels) {
                    rig.task->removeChannel(first, rig.status);
                    rig.task->removeChannel(second, rig.status);
                }
                one.waitForEnd();
                other.waitForEnd();
                EXPECT_EQ(codes, (std::array<i32, 2>{kStatusCancelled, kStatusCancelled}));
                // Each wait may last 10 s. An end within one second shows that the stop woke both
                // threads.
                EXPECT_LT(tPlatformClock::now() - begin, kSecond);
            }
        }
    }
}

}  // namespace
}  // namespace nTest
