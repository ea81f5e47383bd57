/*
 * Checks what the supervisors do to the primitives of a simulated board: which value lands where
 * when settings are applied, which control codes are refused, and how a thread that waits for the
 * sample clock is woken. The AISupervisors fixture brings a DMA task up in its constructor, so a
 * test can change settings, call apply or control and look at the primitives through ai.
 * SampleClockSupervisor adds a clock wait to that task and brings it up anew; waits then go
 * through the task's control or through a handle opened by it.
 */
#include "kvhostp/iSync.h"
#include "kvrtp/handles.h"
#include "kvvaror/ai/tBaseAIDMATapSupervisor.h"
#include "kvvaror/ai/tBaseAIImmediateTapSupervisor.h"
#include "kvvaror/ai/tBaseAIInterruptTapSupervisor.h"
#include "kvvaror/supervisors/iWaitForNextSampleClockPrimitiveSupervisor.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"
#include "support/handMade/tAITask.h"
#include "support/tWorker.h"

namespace nSylR100 {
namespace {

using nKvRt100::tFixedSizeControlParameterBlock;
using nSylP100::tAIPolarity, nSylP100::tAISource;
using tEngine = nSylP100::tBaseAITimingControllerPrimitive;

// A task that holds its primitives, to look at what its supervisors do with them.
class AISupervisors : public testing::Test {
  protected:
    // EXPECT, because the fatal ASSERT macros return from their function and do not compile in a
    // constructor.
    AISupervisors() { EXPECT_EQ(task.bringUp(), 0); }

    // The device comes first: ai refers into it, and the task is destroyed before it.
    tAIDevice device;
    nSylP100::tBaseAISubsystem& ai = device.simulated.ai;
    tAITask task{tAITask::kByDMA};
};

// Source codes outside the chip, so that the engine keeps polarity and options as they are.
TEST_F(AISupervisors, EachTimingSettingReachesItsOwnPlace) {
    tAITimingControllerSettings& from = task.engine;
    // The fields get different numbers, so that a swap of two fields shows. kTriggeredScans
    // arrives as the 2 at the head of the expected list.
    from.timingMode = tAITimingMode::kTriggeredScans;
    from.earlyStopExpected = 3;
    from.retriggerable = 4;
    from.convertOption = 5;
    from.convertSource = {tAISource{6}, tAIPolarity{7}};
    from.siClockOverride = 8;
    from.si2LoadB = 9;
    from.si2LoadA = 10;
    from.sampleEndPeriod = 11;
    from.internalConvert = 12;
    from.scanStart = {tAISource{13}, tAIPolarity{14}, 15, 16};
    from.scanStop = {tAISource{17}, tAIPolarity{18}, 19, 20};
    from.siTimebase = {tAISource{21}, tAIPolarity{22}};
    from.pauseTrigger = {tAISource{23}, tAIPolarity{24}};
    from.siLoadA = 25;
    from.siLoadB = 26;
    from.siOption = 27;
    from.divisor = 28;
    from.auxiliaryCount = 29;
    from.recordStart = {tAISource{30}, tAIPolarity{31}, 32, 33};
    from.acquisitionKind = tAIAcquisitionKind{34};
    from.recordReference = {tAISource{35}, tAIPolarity{36}, 37, 38};
    from.preTriggerScans = 39;
    from.scanCount = 40;
    from.recordStartOption1 = 41;
    from.recordStartOption2 = 42;
    from.timedLoopAttachKind = tTimedLoopKind{43};
    from.sampleStartPeriod = 44;
    ASSERT_EQ(task.apply(), 0);

    // A reference to the engine's live settings, so the checks after the second apply see the new
    // values.
    const tEngine::tSettings& got = ai.engine->getSettings();
    const auto list = [](const tEngine::tSourceGroup& group) {
        return std::array{group.source, group.polarity, group.edge, group.synchronous};
    };
    using tGroup = std::array<u32, 4>;
    EXPECT_EQ(
        (std::vector{static_cast<u32>(got.timingMode),
                     got.earlyStopExpected,
                     got.retriggerable,
                     got.convertOption,
                     got.siClockOverride,
                     got.si2LoadB,
                     got.si2LoadA,
                     got.sampleEndPeriod,
                     got.internalConvert,
                     got.siLoadA,
                     got.siLoadB,
                     got.siOption,
                     got.divisor,
                     got.auxiliaryCount,
                     static_cast<u32>(got.acquisitionKind),
                     got.preTriggerScans,
                     got.scanCount,
                     got.recordStartOption1,
                     got.recordStartOption2,
                     static_cast<u32>(got.timedLoopAttachKind),
                     got.sampleStartPeriod}),
        (std::vector<u32>{2, 3, 4, 5, 8, 9, 10, 11, 12, 25, 26, 27, 28, 29, 34, 39, 40, 41, 42, 43, 44}));
    EXPECT_EQ(list(got.convert), (tGroup{6, 7, 0, 0}));
    EXPECT_EQ(list(got.scanStart), (tGroup{13, 14, 15, 16}));
    EXPECT_EQ(list(got.scanStop), (tGroup{17, 18, 19, 20}));
    EXPECT_EQ(list(got.siTimebase), (tGroup{21, 22, 0, 0}));
    EXPECT_EQ(list(got.pauseTrigger), (tGroup{23, 24, 0, 0}));
    EXPECT_EQ(list(got.recordStart), (tGroup{30, 31, 32, 33}));
    EXPECT_EQ(list(got.recordReference), (tGroup{35, 36, 37, 38}));

    // With sourcesEnabled at zero, apply passes over the record start, which keeps 30 to 33, but
    // still takes the new scan count, 50 in place of 40.
    from.sourcesEnabled = 0;  // routing has set them
    from.recordStart = {tAISource{1}, tAIPolarity{1}, 1, 1};
    from.scanCount = 50;
    ASSERT_EQ(task.apply(), 0);
    EXPECT_EQ(list(got.recordStart), (tGroup{30, 31, 32, 33}));
    EXPECT_EQ(got.scanCount, 50u);
}

TEST(AITapSupervisors, GiveBackNothingWhileTheyHoldNoTap) {
    const auto check = [](nKvRt100::iPrimitiveSupervisor&& supervisor) {
        // linkResource has to fail without a tap. releaseResource and unlink share a status of
        // their own, which must stay at 0, so that giving back after a failed link is no further
        // error.
        nKvDiag100::tStatus2 linking, unlinking, releasing;
        supervisor.linkResource(linking);
        supervisor.unlinkResource(unlinking);
        supervisor.releaseResource(releasing);
        supervisor.unlink(releasing);
        EXPECT_EQ(linking.code, kStatusObjectMissing);
        EXPECT_EQ(releasing.code, 0);
    };
    check(tBaseAIDMATapSupervisor());
    check(tBaseAIInterruptTapSupervisor());
    check(tAIImmediateTapSupervisor());
    check(tAIImmediateDMATapSupervisor());
}

TEST_F(AISupervisors, RefuseControlCodesAfterHavingRunThem) {
    task.unreserve();
    EXPECT_EQ(task.control(tAITask::kConverter, nKvRt100::kControlCommit), kStatusObjectMissing)
        << "no primitive";
    task.subsystem.acceptsStart = 0;
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.control(tAITask::kConverter, nKvRt100::kControlCommit), kStatusNotSupported);
    EXPECT_EQ(task.control(tAITask::kConverter, nKvRt100::kControlArm), kStatusNotSupported);
    // The converter is running although the answer was kStatusNotSupported: the refusal comes
    // after the work, so a caller cannot take that code as a sign that nothing has happened.
    EXPECT_TRUE(ai.converter->isRunning());
    EXPECT_EQ(task.control(tAITask::kConverter, nKvRt100::kControlDisarm), kStatusNotSupported);
    EXPECT_EQ(task.control(tAITask::kConverter, nKvRt100::kControlUncommit), kStatusNotSupported);
    EXPECT_EQ(task.control(tAITask::kConverter, tBaseAIADCSupervisor::kControlSetFlag), 0);
    EXPECT_EQ(task.control(tAITask::kFIFO, tBaseAIADCSupervisor::kControlSetFlag), kStatusNotSupported);
    EXPECT_EQ(task.commit(), 0);
    EXPECT_EQ(task.start(), kStatusNotSupported);
}

TEST_F(AISupervisors, TheFIFOKeepsSafeSettings) {
    task.fifo.transferBlockSize = 0;
    task.fifo.sampleWidth = 0;
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(ai.fifo->settings.transferBlock, 1u);
    EXPECT_EQ(ai.fifo->getSampleSize(), 2u);
    // At two bytes a sample this many samples are 2^32 bytes, which is 0 in 32 bits, so a limit on
    // the byte count would let it pass. The block is cut to the whole FIFO, whose size in bytes is
    // halved to give samples.
    task.fifo.transferBlockSize = 0x80000000;
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(ai.fifo->settings.transferBlock, ai.fifo->getSize() / 2);
    for (const u32 width : {1, 4}) {
        task.fifo.sampleWidth = width;
        EXPECT_EQ(task.apply(), kStatusInconsistent) << width;
        // A refused width leaves the former one in force.
        EXPECT_EQ(ai.fifo->getSampleSize(), 2u);
    }
}

TEST_F(AISupervisors, OneChannelChangesWhileTheTaskIsHeld) {
    const auto send = [&](u32 code, std::initializer_list<u32> words) {
        tFixedSizeControlParameterBlock block(static_cast<u32>(words.size() * 4), task.status);
        for (const u32 word : words)
            block.writeU32(word, nullptr);
        return task.control(tAITask::kFrontEnd, code, &block);
    };
    const auto getChannel = [&]() -> const nSylP100::tAIChannelEntry& {
        return ai.frontEnd->getChannels()[2];
    };
    // A copy, because getChannel answers a reference into the front end, which would change along
    // with the channel.
    const nSylP100::tAIChannelEntry before = getChannel();

    EXPECT_EQ(task.control(tAITask::kFrontEnd, tAIScanningFrontEndSettings::kSetRange), kStatusObjectMissing);
    // Blocks that end too early: a range needs five words and inputs need three. The channel must
    // not be changed by halves, so input 5 of the second block may not have got through.
    EXPECT_EQ(send(tAIScanningFrontEndSettings::kSetRange, {2}), kStatusInconsistent);
    EXPECT_EQ(send(tAIScanningFrontEndSettings::kSetInputs, {2, 5}), kStatusInconsistent);
    EXPECT_EQ(send(tAIScanningFrontEndSettings::kSetInputs, {4, 5, 6}), kStatusInconsistent)
        << "there are four channels";
    EXPECT_EQ(getChannel(), before);

    // A range goes as channel, low limit, its unit, high limit, its unit, with the unit in the
    // upper half of its word. Here that is -1 V to 1 V for channel 2.
    const u32 minusOne = 0xFFFFFFFF, volts = nSylRLP100::kVolts << 16;
    EXPECT_EQ(send(tAIScanningFrontEndSettings::kSetRange, {2, minusOne, volts, 1, volts}), 0);
    EXPECT_EQ(send(tAIScanningFrontEndSettings::kSetInputs, {2, 5, 6}), 0);
    tStatus2 status;
    EXPECT_TRUE(nSylRLP100::equalRange(getChannel().range, nSylRLP100::k1V, status));
    EXPECT_EQ(getChannel().positiveInput, 5);
    EXPECT_EQ(getChannel().negativeInput, 6);
}

// ---- Waiting for the sample clock

class SampleClockSupervisor : public AISupervisors {
  protected:
    SampleClockSupervisor() {
        // The base class has brought the task up without a clock wait, so it is described anew and
        // brought up a second time. Zero scans make it run until it is stopped.
        task.describe(4, 0);
        task.clockWait.uncheckedWaits = 1'000'000;
        task.hasClockWait = true;
        EXPECT_EQ(task.bringUp(), 0);
        timeout.writeU32(1000, nullptr);
    }
    void start() {
        EXPECT_EQ(task.control(tAITask::kClockWait, nKvRt100::kControlCommit), 0);
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.start(), 0);
        EXPECT_EQ(task.control(tAITask::kClockWait, nKvRt100::kControlArm), 0);
    }
    i32 wait(u32 handle) {
        // Held until the method returns, so during the whole wait. When the handle no longer leads
        // to a waiter, the answer is kStatusObjectMissing.
        const nKvRt100::tHandleUse use(handle);
        auto* const waiter =
            nKvBroker100::castTo<iWaitForNextSampleClockPrimitiveSupervisor>(use.getObject());
        if (waiter == nullptr)
            return kStatusObjectMissing;
        tStatus2 status;
        waiter->waitForNextSampleClock(status);
        return status.code;
    }

    // Built after the base class, whose task.status they take.
    tFixedSizeControlParameterBlock timeout{4, task.status}, handle{4, task.status};
};

TEST_F(SampleClockSupervisor, WaitsByControlAndByHandle) {
    EXPECT_EQ(task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWait),
              kStatusNotCommitted);
    EXPECT_EQ(task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWaitWithTimeout),
              kStatusObjectMissing);
    start();
    EXPECT_EQ(task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlOpenWait, &timeout),
              kStatusObjectMissing);
    ASSERT_EQ(
        task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlOpenWait, &timeout, &handle),
        0);
    const u32 number = handle.readU32(nullptr);
    const u64 begin = tPlatformClock::now();
    // Three waits a round, each for the next clock: fifteen clocks of 100 microseconds make the
    // 1500 below.
    for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWait), 0);
        EXPECT_EQ(
            task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWaitWithTimeout, &timeout),
            0);
        EXPECT_EQ(wait(number), 0);
    }
    EXPECT_NEAR((tPlatformClock::now() - begin) / 1000, 1500, 100);  // microseconds of fifteen clocks

    // From here on no clock comes, so the waits below can end only by a disarm, a cancel or their
    // timeout.
    ai.engine->hammerStop(task.status);
    {
        const tWorker owner([&] {
            tThreadUtility::sleep(50);
            tStatus2 status;
            // Goes to the runtime with a status of its own, as the other thread is inside
            // task.control meanwhile.
            task.runtime->control({tAITask::kClockWait, nKvRt100::kControlDisarm}, nullptr, nullptr, status);
            EXPECT_EQ(status.code, 0);
        });
        EXPECT_EQ(task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWait),
                  kStatusCancelled);
    }
    EXPECT_EQ(task.control(tAITask::kClockWait, nKvRt100::kControlArm), 0);
    EXPECT_EQ(task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWait), kStatusTimeout)
        << "it waits anew";
    {
        const tWorker canceller([&] {
            tThreadUtility::sleep(50);
            tStatus2 status;
            task.runtime->requestCancel(status);
        });
        EXPECT_EQ(wait(number), kStatusCancelled);
    }
    // The cancel stays in force until commitCancel; after that the wait counts as not committed,
    // and without the runtime the handle leads nowhere.
    EXPECT_EQ(wait(number), kStatusCancelled);
    task.runtime->commitCancel(task.status);
    EXPECT_EQ(wait(number), kStatusNotCommitted);
    task.runtime.reset();
    EXPECT_EQ(wait(number), kStatusObjectMissing);
}

}  // namespace
}  // namespace nSylR100
