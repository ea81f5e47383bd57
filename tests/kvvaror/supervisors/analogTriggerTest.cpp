/*
 * Runs the analog trigger block, partly together with an analog input task, on a simulated board
 * and checks when it fires, what it drives and how it is given up. The signal tests build a
 * tSignalRig, commit and arm a tTriggerTask, start any input task after that, and only then let
 * the voltage on input 1 move. Threshold codes run against the voltage: here 384 acts at 2.5 V and
 * 448 at 1.25 V, so the larger code is the lower level.
 */
#include <cmath>
#include <numbers>

#include "tSignalRig.h"

namespace nSylR100 {
namespace {

struct tTriggerTask : tBlockTask<tAnalogTriggerSettings> {
    tTriggerTask(i32 mode, u16 upper, u16 lower, u32 channel = 1)
        : tBlockTask("AnalogTrigger", "nSylR100::tBaseAnalogTriggerSupervisor") {
        settings.triggerMode = static_cast<nSylP100::tComparatorMode>(mode);
        settings.upperThreshold = upper;
        settings.lowerThreshold = lower;
        settings.channel = channel;
    }
};

// Takes the code as a signed 16-bit value over a span of 20.2 V, so 0x8000 gives -10.1 V and 8111
// about 2.5 V.
f64 toVolts(u16 code) {
    return static_cast<i16>(code) * 20.2 / 65536;
}

// 5 V and 100 Hz, from this phase on.
auto makeSine(f64 phase) {
    // The phase counts cycles and the time nanoseconds: 1e-7 cycles per nanosecond make 100 Hz,
    // and phase 0.25 starts at the 5 V peak. The start is captured when the lambda is made, not at
    // its first call.
    return [start = tPlatformClock::now(), phase](u64 time) {
        return 5 * std::sin(2 * std::numbers::pi * (phase + static_cast<f64>(time - start) * 1e-7));
    };
}

TEST(AnalogTrigger, StartsTheRecordWhereTheSignalCrosses) {
    // The sine passes 2.5 V at about 2700 V/s, so a window of 0.01 V allows less than 4
    // microseconds between crossing and sample. The second case falls from the peak to 2.5 V; the
    // third enters the band between both levels from below, at 1.25 V.
    const struct {
        i32 mode;
        u16 upper, lower;
        f64 phase, lowest, highest;
    } kCases[] = {{0, 0, 384, 0, 2.5, 2.51}, {1, 384, 0, 0.25, 2.49, 2.5}, {2, 448, 384, 0, 1.25, 1.26}};
    for (const auto& each : kCases) {
        tSignalRig rig;
        // The sine is evaluated once, which gives a constant 0 V or 5 V. Nothing crosses a
        // threshold, so the first read has to time out.
        rig.board->setInput(1, makeSine(each.phase)(tPlatformClock::now()));
        tTriggerTask trigger(each.mode, each.upper, each.lower);
        tAITask input(tAITask::kByDMA, 2, 10);
        input.engine.siLoadA = 2;
        input.engine.recordStart = {nSylP100::kAIFromAnalogTrigger, nSylP100::kAINotInverted};
        ASSERT_EQ(
            trigger.run({kControlCommit, kControlArm}) | input.bringUp() | input.commit() | input.start(), 0);
        EXPECT_TRUE(input.read(1, 20).empty());
        EXPECT_EQ(input.takeCode(), kStatusTimeout);
        rig.board->setInput(1, makeSine(each.phase));
        const std::vector<u16> samples = input.read(10);
        ASSERT_EQ(samples.size(), 20u);
        EXPECT_GE(toVolts(samples[1]), each.lowest);
        EXPECT_LE(toVolts(samples[1]), each.highest);
    }
}

TEST(AnalogTrigger, AsReferenceTriggerItLiesBetweenTheScansBeforeAndAfter) {
    tSignalRig rig;
    tTriggerTask trigger(0, 0, 384);
    tAITask input(tAITask::kByDMA, 2, 10);
    input.engine.preTriggerScans = 4;
    input.engine.scanCount = 6;
    input.engine.recordReference = {nSylP100::kAIFromAnalogTrigger, nSylP100::kAINotInverted};
    input.stream.setMainBufferSizeInSampleAggregates(1000, input.status);
    input.stream.setIsOverwritingInMainBufferAllowed(1, input.status);
    input.stream.setPreReferenceTriggerSampleAggregates(4, input.status);
    input.coordinator.setIsContinuous(1, input.status);
    ASSERT_EQ(trigger.run({kControlCommit, kControlArm}) | input.bringUp() | input.commit() | input.start(),
              0);
    // From phase -0.2 the sine takes about 0.283 cycles, or 2.8 ms, to reach 2.5 V, which leaves
    // time for the four scans wanted before the trigger.
    rig.board->setInput(1, makeSine(-0.2));
    const std::vector<u16> samples = input.read(10);
    ASSERT_EQ(samples.size(), 20u);
    // Two channels are interleaved, so index 7 belongs to scan 3, the last before the trigger, and
    // index 9 to scan 4, the first after it.
    EXPECT_LT(toVolts(samples[2 * 3 + 1]), 2.5);
    EXPECT_GT(toVolts(samples[2 * 4 + 1]), 2.5);
}

TEST(AnalogTrigger, WithHysteresisItFiresAgainOnlyAfterTheOtherThreshold) {
    tSignalRig rig;
    rig.route({{"AnalogComparisonEvent", "PFI4"}});
    tTriggerTask trigger(4, 448, 384);
    ASSERT_EQ(trigger.run({kControlCommit, kControlArm}), 0);
    EXPECT_EQ(rig.getStored(0x17A), 0x2E);
    // 2 V lies between the two levels, so the line keeps its last state there: high after 3 V, low
    // after 1.2 V.
    for (const auto& [volts, isHigh] :
         {std::pair{2.0, false}, {3, true}, {2, true}, {3, true}, {1.2, false}, {2, false}, {3, true}}) {
        rig.board->setInput(1, volts);
        EXPECT_EQ(rig.board->getLine(tLines::kPFI, 4), isHigh) << volts;
    }
}

TEST(AnalogTrigger, EveryEndLeavesItOffAndFree) {
    enum tEnd { kUncommit, kCancel, kRelease, kBadMode, kBadChannel };
    for (const tEnd end : {kUncommit, kCancel, kRelease, kBadMode, kBadChannel}) {
        SCOPED_TRACE(end);
        tSignalRig rig;
        tTriggerTask trigger(3, 448, 384), next(0, 1, 2);
        const u64 before = tPlatformClock::now();
        ASSERT_EQ(trigger.run({kControlCommit, kControlArm}), 0);
        EXPECT_GE(tPlatformClock::now() - before, kMillisecond);
        EXPECT_EQ(next.reserve(), kStatusHeldByOther);
        EXPECT_EQ(trigger.control({kControlStart}), kStatusNotSupported);
        // Cleared so that the code of the refused start can't pass for the result of the calls
        // below.
        trigger.status.clear();
        if (end == kUncommit) {
            EXPECT_EQ(trigger.control({kControlUncommit}), 0);
        } else if (end == kCancel) {
            trigger.runtime->requestCancel(trigger.status);
            trigger.runtime->commitCancel(trigger.status);
        } else if (end == kRelease) {
            EXPECT_EQ(trigger.apply(), 0);
            trigger.release();
        } else {
            // A commit with bad settings has to fail and also switch off the trigger that the
            // earlier run armed.
            if (end == kBadMode)
                trigger.settings.triggerMode = nSylP100::tComparatorMode{5};
            else
                trigger.settings.channel = 4;
            EXPECT_EQ(trigger.run({kControlCommit}),
                      end == kBadMode ? kStatusInconsistent : kStatusFieldValueTooWide);
        }
        EXPECT_EQ(rig.getStored(0x17A) & 0x28, 0);
        EXPECT_EQ(rig.getStored(0x044) | rig.getStored(0x046), 0);
        trigger.release();
        EXPECT_EQ(next.run({kControlCommit}), 0);
    }
    EXPECT_EQ(tSignalRig(tModel::kR784).driver.reserve("AnalogTrigger"), kStatusResourceGone);
}

}  // namespace
}  // namespace nSylR100
