/*
 * Sets outputs value by value from software and reads the voltages back from a simulated board.
 * The first tests cover reference and offset selection, the sharing of channels between tasks and
 * the refusal of settings, where a failed step must give back what it has taken. The SinglePoint
 * tests start a hardware clock instead and wait for it in turn with their writes, once by
 * interrupt and once by polling.
 */
#include "kvrtp/handles.h"
#include "kvvaror/aoRefactor/tAO_DACSupervisor.h"
#include "kvvaror/supervisors/iWaitForNextSampleClockPrimitiveSupervisor.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"
#include "tOutputBoard.h"

namespace nSylR100 {
namespace {

using nSylP100::tDACSource;
using enum nSylP100::tDACSource;

// At the 10 V reference this is 16222 * 20.2 / 65536 = 5.00007 V. The 5 V and 2 V references scale
// it to a half and a fifth.
constexpr i16 kFiveVolts = 16222;

TEST(OnDemand, AVoltageFollowsItsReferenceAndStaysUntilTheDriverGoes) {
    tOutputBoard board;
    EXPECT_EQ(board->getOutput(0), 0);
    for (const auto& [reference, volts] :
         {std::pair{kDACSource10V, 5.00007}, {kDACSource5V, 2.50004}, {kDACSource2V, 1.00001}}) {
        tAOTask task(kDevice, {});
        task.dacs.channels[0].record.referenceSource = reference;
        prepare(task);
        // Both values go to channel 0 one after the other, and the second one stays.
        EXPECT_EQ(task.write({1, kFiveVolts}), 0);
        EXPECT_NEAR(board->getOutput(0), volts, 1e-5);
        EXPECT_EQ(task.control(task.kDACs, iAO_DACSupervisor::kControlGroundOutputs), 0);
        EXPECT_EQ(board->getOutput(0), 0);
        EXPECT_EQ(task.control(task.kDACs, iAO_DACSupervisor::kControlReleaseOutputs), 0);
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
        EXPECT_EQ(task.uncommit(), 0);
    }
    // Grounding has not lost the value: once released, the output is back at the last voltage, and
    // neither stop nor uncommit changes it. Only the end of the driver sets it to 0.
    EXPECT_NEAR(board->getOutput(0), 1.00001, 1e-5);
    EXPECT_EQ(board->getOutput(1), 0);
    EXPECT_EQ(board.rig.stop(), 0);
    EXPECT_EQ(board->getOutput(0), 0);
}

TEST(OnDemand, ASoftwareUpdateChangesAllChannelsAtOneInstant) {
    tOutputBoard board(tModel::kR784);
    tAOTask task(kDevice, {.way = kAllAtOnce, .channels = {3, 0, 2}});
    prepare(task, 2);
    const auto updates = board->takeUpdates();
    ASSERT_EQ(task.checkRamp(updates, 2, false), 2);
    // Three channels make entries 0 to 2 the first update and 3 to 5 the second. Equal times
    // within an update show that the channels did not change one by one.
    EXPECT_EQ(updates[0].time, updates[2].time);
    EXPECT_LT(updates[2].time, updates[3].time);
}

TEST(OnDemand, TasksShareOutTheChannels) {
    tOutputBoard board;
    tAOTask second(kDevice, {.channels = {1}}), both(kDevice, {.channels = {0, 1}}), first(kDevice, {});
    prepare(second);
    // Channel 1 is taken, so the request for both fails as a whole. It must also let go of channel
    // 0, or the next task could not have it.
    EXPECT_EQ(both.bringUp(), kStatusHeldByOther);
    prepare(first);
    EXPECT_EQ(first.write({kFiveVolts}), 0);
    EXPECT_EQ(second.write({-kFiveVolts}), 0);
    EXPECT_NEAR(board->getOutput(0), 5.00007, 1e-5);
    EXPECT_NEAR(board->getOutput(1), -5.00007, 1e-5);
    EXPECT_LT(board.rig.reserve("AODAC", 2), 0);
}

TEST(OnDemand, ARefusedChannelUncommitsThoseBeforeItAndChangesNoVoltage) {
    struct tCase {
        tDACSource reference, offset;
        i32 code;
    };
    tOutputBoard board(tModel::kR784);
    for (const tCase each : {tCase{kDACSourceAO2, kDACSourceGround, kStatusReferenceOutOfRange},
                             {kDACSourceExternal, kDACSourceGround, kStatusReferenceOutOfRange},
                             {kDACSource2V, kDACSource10V, kStatusOffset10VRefused},
                             {kDACSource2V, kDACSource1V, kStatusOffset2VOr1VRefused},
                             {kDACSource2V, kDACSourceAO2, kStatusOffsetSourceRefused}}) {
        tAOTask task(kDevice, {.way = kAllAtOnce, .channels = {0, 2}});
        // Only the second channel of the list is wrong, so the first has been committed by the
        // time the refusal comes and has to be undone.
        task.dacs.channels[1].record.referenceSource = each.reference;
        task.dacs.channels[1].record.offsetSource = each.offset;
        EXPECT_EQ(task.bringUp(), 0);
        EXPECT_EQ(task.commit(), each.code);
        // After the refusal both channels take a value as soon as it is written, without waiting
        // for a common update. A channel left in its committed state would not follow.
        EXPECT_EQ(task.write({kFiveVolts, kFiveVolts}), 0);
        EXPECT_EQ(board->takeUpdates().size(), 0u);  // neither is timed
        EXPECT_NEAR(board->getOutput(2), 5.00007, 1e-5);
    }
}

TEST(OnDemand, OtherOutputsAsReferenceAndOffsetAreCountedWithoutTheOwn) {
    tOutputBoard board(tModel::kR784);
    tAOTask task(kDevice, {.channels = {2}});
    task.dacs.channels[0].record.referenceSource = kDACSourceAO3;
    task.dacs.channels[0].record.offsetSource = kDACSourceAO1;
    EXPECT_EQ(task.bringUp(), 0);
    board->setLogging(true);
    EXPECT_EQ(task.commit(), 0);
    const auto log = board->takeLog();
    ASSERT_FALSE(log.empty());
    EXPECT_EQ(log.back().offset, 0xCBu);
    // To channel 2 the others are 0, 1 and 3, so AO3 is third and AO1 second. Their selectors 6
    // and 5 are therefore neighbours, although the outputs are two apart.
    EXPECT_EQ(log.back().value, 0x80u | 6 << 3 | 5);
}

TEST(OnDemand, WhatMakesNoSenseIsRefused) {
    tOutputBoard board;
    for (const char* const factory : {"nSylR100::tNoFactory", "nSylR100::tAO_DMAWriterFactory"}) {
        tAOTask task(kDevice, {});
        task.immediateWriter.factoryClassName = factory;
        const i32 code = task.bringUp();
        // The twelfth character tells the cases apart: a name without a factory may give any
        // error, while a factory of the wrong kind has its own status.
        EXPECT_TRUE(factory[11] == 'N' ? code < 0 : code == kStatusWrongClass) << code;
        EXPECT_EQ(board.rig.reserve("AODAC"), 0);
    }
    tAOTask task(kDevice, {});
    task.immediateWriter.stride = 1;
    tStatus2 status;
    // The steps are taken singly from here, to show what each state refuses. Before reserve there
    // is no supervisor to control, before link the writer cannot reach its partners, and after
    // link the bad stride is noticed.
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(task.control(task.kDACs, nKvRt100::kControlCommit), kStatusObjectMissing);
    task.runtime->reserve(status);
    EXPECT_EQ(task.write({1}), kStatusObjectMissing);
    task.runtime->link(status);
    EXPECT_EQ(task.write({1}), kStatusInconsistent);
    EXPECT_EQ(task.control(task.kDACs, nKvRt100::kControlStart), kStatusNotSupported);
    EXPECT_EQ(task.control(task.kWriter, nKvRt100::kControlCommit), kStatusNotSupported);

    nKvRt100::iPrimitiveSupervisor& dacs = *task.runtime->getPrimitiveSupervisor(task.kDACs, status);
    task.dacs.channels[0].identifier.setNumber(1, status);
    dacs.deploy(task.dacs, status);
    // The exchange clears the status, so the next deployment is judged on its own.
    EXPECT_EQ(std::exchange(status, {}).code, kStatusInconsistent);
    dacs.deploy(task.timing, status);
    EXPECT_EQ(status.code, kStatusWrongClass);
}

// ---- One value for each clock

class SinglePoint : public testing::TestWithParam<tClockWaitMode> {
  protected:
    SinglePoint() { task.clockWait.wfnscRecord.pollingMode = GetParam(); }
    i32 wait() { return task.control(task.kClockWait, tSampleClockWaitSupervisor::kControlWait); }

    // The board is declared before the task and so outlives it.
    tOutputBoard board;
    tAOTask task{kDevice, {.way = kSinglePoint, .channels = {1, 0}, .interval = 20'000}};
};
INSTANTIATE_TEST_SUITE_P(ByEventAndPolling, SinglePoint,
                         testing::Values(tClockWaitMode::kByInterrupt, tClockWaitMode::kPoll));

TEST_P(SinglePoint, ALoopPutsOutOneValueForEachClock) {
    task.timing.timingRecord.startDelay = 20'000;
    task.clockWait.wfnscRecord.exemptWaits = 10;
    // One sample is written ahead for the first clock, and each round writes the one for the next
    // clock. Of the 31 samples the last is still waiting when the run stops, which leaves 30.
    prepare(task, 1);
    EXPECT_EQ(task.start(), 0);
    for (u32 round = 0; round < 30; ++round) {
        ASSERT_EQ(wait(), 0);
        ASSERT_EQ(task.writeRamp(1), 0);
    }
    EXPECT_EQ(task.stop(), 0);
    EXPECT_EQ(task.checkRamp(board->takeUpdates()), 30);
}

TEST_P(SinglePoint, TheFirstWaitThatMayNotBeLateIsNumber101) {
    task.timing.timingRecord.updateInterval = 1000;  // 50 us
    for (const i32 late : {kStatusClockMissed, kWarningClockMissed}) {
        task.clockWait.wfnscRecord.lateIsWarning = late > 0;
        prepare(task);
        EXPECT_EQ(task.start(), 0);
        for (u32 number = 1; number <= 110; ++number) {
            // Two clocks pass during each of these delays, so waits 100 and 101 are both late, but
            // the first 100 are excused. Wait 102 must succeed again: lateness is reported once
            // and does not stick.
            if (number == 100 || number == 101)
                board.time.advance(100 * kMicrosecond);
            ASSERT_EQ(wait(), number == 101 ? late : 0) << number;
        }
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.uncommit(), 0);
    }
}

// Each round but the first begins before the interrupt of a clock that has come already.
TEST_P(SinglePoint, KeepsStepHoweverLateTheInterruptsAre) {
    board->setInterruptLatency(500 * kMicrosecond);
    task.clockWait.wfnscRecord.exemptWaits = 3;
    prepare(task);
    EXPECT_EQ(task.start(), 0);
    EXPECT_EQ(wait(), 0);
    const u64 begin = tPlatformClock::now();
    for (u32 round = 0; round < 10; ++round) {
        // A round works for 900 us of each 1 ms clock. If a late interrupt were taken for a new
        // clock, or a clock were skipped, ten rounds would drift away from 10 ms.
        board.time.advance(900 * kMicrosecond);
        EXPECT_EQ(wait(), 0) << round;
    }
    EXPECT_NEAR(tPlatformClock::now() - begin, 10 * kMillisecond, 50 * kMicrosecond);
    EXPECT_EQ(task.stop(), 0);
}

TEST_P(SinglePoint, AWaitDoesNotRememberTheRunBefore) {
    const auto waitFor = [this](u32 timeout) {
        return task.ask(task.kClockWait, tSampleClockWaitSupervisor::kControlWaitWithTimeout, timeout);
    };
    prepare(task);
    for (u32 run = 0; run < 2; ++run) {
        EXPECT_EQ(task.start(), 0);
        // No clock has come yet, so a wait without patience must time out. In the second run it
        // would succeed if a clock of the first were still remembered.
        EXPECT_EQ(waitFor(0), kStatusTimeout);
        const u64 begin = tPlatformClock::now();
        EXPECT_EQ(waitFor(100), 0);
        EXPECT_LT(tPlatformClock::now() - begin, 3 * kMillisecond / 2) << run;
        EXPECT_EQ(task.stop(), 0);
    }
}

TEST_P(SinglePoint, WithoutAClockAWaitEndsByTimeOrCancelAndItsHandleOutlivesNothing) {
    prepare(task);
    EXPECT_EQ(task.ask(task.kClockWait, tSampleClockWaitSupervisor::kControlWaitWithTimeout, 2),
              kStatusTimeout);
    const u32 handle = static_cast<u32>(
        task.ask(task.kClockWait, tSampleClockWaitSupervisor::kControlOpenWait, kWaitForever));
    const auto waitByHandle = [handle] {
        tStatus2 status;
        // The handle is resolved anew for each wait, and the use is held until the wait is over.
        const nKvRt100::tHandleUse use(handle);
        nKvBroker100::castTo<iWaitForNextSampleClockPrimitiveSupervisor>(use.getObject())
            ->waitForNextSampleClock(status);
        return status.code;
    };
    tStatus2 status;
    {
        const tWorker application([&] { EXPECT_EQ(waitByHandle(), kStatusCancelled); });
        board.time.advance(kMillisecond);
        task.runtime->requestCancel(status);
    }
    task.runtime->commitCancel(status);
    task.runtime->unreserve(status);
    EXPECT_EQ(status.code, 0);
    // The handle still finds its object after unreserve, but the object refuses to wait. Only when
    // the runtime is gone does the handle lead to nothing.
    EXPECT_EQ(waitByHandle(), kStatusObjectMissing);
    task.runtime.reset();
    EXPECT_EQ(nKvRt100::tHandleUse(handle).getObject(), nullptr);
}

}  // namespace
}  // namespace nSylR100
