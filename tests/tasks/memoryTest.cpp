// Every allocation of a task's life is refused once, on boards of both generations.
#include "support/allocations.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

// A fixture for a single board, named by the test's parameter and handed on to the rig. refuseEach
// moves the refused allocation through a step until the step gets by, and the state which that
// last attempt leaves is what the next step of a test builds on.
class ShortOfMemory : public testing::TestWithParam<const char*>, public tTaskRig {
  protected:
    ShortOfMemory() : tTaskRig(GetParam()) {}

    // Runs `step` until it has needed no more than was granted, and `takeBack` after each other attempt.
    template <class Step, class TakeBack>
    void refuseEach(const char* what, Step step, TakeBack takeBack) {
        // A step with three allocations is run four times: with 0, 1 and 2 granted it is refused,
        // with 3 it gets by and the loop ends.
        for (u64 granted = 0;; ++granted) {
            // The expected failure goes into a status of its own, because the rig's `status` must
            // still be 0 after `takeBack`.
            tStatus2 own;
            bool wasRefused = false;
            {
                // The block ends the refusal before the checks and `takeBack`, which may need
                // memory themselves. Whether it has happened must therefore be read inside.
                const tRefusedAllocation refusal(granted);
                step(own);
                wasRefused = refusal.hasHappened();
            }
            if (!wasRefused) {
                ASSERT_GE(own.code, 0) << what;
                return;
            }
            // While `isGivingBack` is set, a refused attempt may also end with 0 or a warning.
            // Otherwise nothing but kStatusNoMemory will do.
            EXPECT_TRUE(own.code == kStatusNoMemory || (isGivingBack && own.code >= 0))
                << what << " after " << granted << ": " << own.code;
            takeBack();
            ASSERT_EQ(status.code, 0) << what << " after " << granted;
        }
    }

    // Takes the task and the status as parameters since it is both a step under refusal, run on
    // the rig's task, and a plain part of makeConfiguredTask.
    void configure(tTask& which, tStatus2& own) {
        which.setAttribute(kSampleTimingType, kSampleClock, own);
        which.setAttribute(kSampleMode, kFinite, own);
        which.setAttribute(kSamplesPerChannel, kScans, own);
        which.setAttribute(kSampleClockDestinations, destinations, own);
        which.setAttribute(kStartTriggerType, kAnalogEdge, own);
        which.setAttribute(kStartTriggerAnalogSource, u"the first channel", own);
        // Lies between the 0.0 and the 2.5 volts that the test puts on the first channel, so that
        // the change from one to the other is the trigger.
        which.setAttribute(kStartTriggerLevel, 1.0, own);
    }

    std::unique_ptr<tTask> makeConfiguredTask() {
        auto made = makeTask();
        made->createChannel(first, ai0, status);
        made->createChannel(second, ai1, status);
        configure(*made, status);
        return made;
    }

    bool isGivingBack = false;  // a destructor tells nobody, and an abort ends a run also without its event
    static constexpr u32 kScans = 10;
    const tName first = u"the first channel", second = u"the second channel";
    const tName ai0 = u"Dev1/ai0", ai1 = u"Dev1/ai1";
    const std::vector<tName> destinations{u"/Dev1/PFI7"};
};

TEST_P(ShortOfMemory, ATaskSaysSoAndStaysUsable) {
    const auto nothing = [] {};
    // The task is also destroyed within the step, thus while the refusal still stands.
    refuseEach("construct", [&](tStatus2& own) { const tTask other(u"", own); }, nothing);
    // Nothing is taken back between the attempts, so a refused createChannel must leave nothing
    // behind that would hinder the next one with the same name.
    for (const auto& [name, physical] : {std::pair(&first, &ai0), std::pair(&second, &ai1)})
        refuseEach(
            "createChannel", [&](tStatus2& own) { task->createChannel(*name, *physical, own); }, [] {});
    refuseEach("setAttribute", [&](tStatus2& own) { configure(*task, own); }, nothing);
    refuseEach("verify", [&](tStatus2& own) { task->verify(own); }, [&] { set(kSampleMode, kFinite); });
    refuseEach(
        "getAttribute", [&](tStatus2& own) { task->getAttribute(kSampleClockSource, {}, own); }, nothing);
    refuseEach(
        "export",
        [&](tStatus2& own) {
            // Made anew for each attempt, so that none goes on with a half-filled writer.
            nKvBroker100::tBufferObjectWriter writer;
            task->exportConfiguration(writer, own);
        },
        nothing);
    board.setInput(0, 0.0);  // below the trigger's level
    // A refused start may have reserved part of the board, which the unreserve gives back before
    // the next attempt.
    refuseEach("start", [&](tStatus2& own) { task->start(own); }, [&] { task->unreserve(status); });

    tThreadUtility::sleep(1);
    board.setInput(0, 2.5);
    f64 volts[2 * kScans]{};
    EXPECT_EQ(task->read(volts, kScans, kPatience, status), kScans);
    // The values lie scan by scan: with 10 scans of 2 channels, index 18 is the first channel in
    // the last scan.
    EXPECT_NEAR(volts[2 * kScans - 2], 2.5, 0.01);
    EXPECT_GE(board.takePulses(nSimulation::tLines::kPFI, 7), kScans);
    // Compares with a task that was configured without a refusal: the repeated attempts may
    // neither lose a setting nor file one twice.
    EXPECT_EQ(task->getFiledSettings().size(), listBlocks(*makeConfiguredTask()).size());
}

TEST_P(ShortOfMemory, ATaskGivesBackTheBoardAndItsPins) {
    const auto other = makeTask();
    other->createChannel(first, ai0, status);
    // Proves that the old task has let go and then starts a new one. The order matters: the task
    // goes first, the pulses counted so far are thrown away, and `other` must then read without a
    // pulse on PFI7. It gives the board back before the new task starts.
    const auto startAnew = [&] {
        task.reset();
        board.takePulses(nSimulation::tLines::kPFI, 7);
        f64 volts = 0;
        EXPECT_EQ(other->read(&volts, 1, kPatience, status), 1u);
        EXPECT_EQ(board.takePulses(nSimulation::tLines::kPFI, 7), 0u);
        other->unreserve(status);
        task = makeConfiguredTask();
        task->start(status);
    };
    const std::function<void(tStatus2&)> ends[]{[&](tStatus2& own) { task->unreserve(own); },
                                                [&](tStatus2& own) { task->abort(own); },
                                                [&](tStatus2&) { task.reset(); }};
    isGivingBack = true;
    for (const auto& end : ends) {
        // refuseEach calls startAnew after refused attempts, not before the first, which needs a
        // running task too.
        startAnew();
        refuseEach("end", end, startAnew);
    }
}

INSTANTIATE_TEST_SUITE_P(Boards, ShortOfMemory, testing::Values("R754", "R740", "R752"));

using OutputShortOfMemory = ShortOfMemory;

TEST_P(OutputShortOfMemory, ATaskSaysSoAndStaysUsable) {
    const tName ao0 = u"Dev1/ao0", ao1 = u"Dev1/ao1";
    for (const auto& [name, physical] : {std::pair(&first, &ao0), std::pair(&second, &ao1)})
        refuseEach(
            "createChannel", [&](tStatus2& own) { task->createChannel(*name, *physical, own); }, [] {});
    set(kAOMaximum, 10);
    set(kSampleTimingType, kSampleClock);
    set(kSampleMode, kFinite);
    set(kSamplesPerChannel, kScans);
    set(kOutputBufferSize, kScans);
    for (const i32 mechanism : {kDMA, kInterrupts}) {
        set(kAOTransferMechanism, mechanism);
        // The level differs between the two passes, so that the second can't succeed with what the
        // first has left on the output.
        const std::vector<f64> volts(2 * kScans, mechanism == kDMA ? 2.5 : 5);
        refuseEach("verify", [&](tStatus2& own) { task->verify(own); }, [&] { set(kSampleMode, kFinite); });
        refuseEach(
            "write and start",
            [&](tStatus2& own) {
                task->write(volts.data(), kScans, 0, own);
                task->start(own);
            },
            [&] {
                // What the unreserve reports is dropped here, as refuseEach wants `status` to be 0
                // afterwards.
                tStatus2 cutOff;
                task->unreserve(cutOff);
            });
        EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
        task->stop(status);
        EXPECT_NEAR(board.getOutput(1), volts[1], 0.001);
    }
}

TEST_P(OutputShortOfMemory, ATaskChangesItsRateAndGivesBackTheBoard) {
    const auto other = makeTask();
    other->createChannel(first, u"Dev1/ao0", status);
    other->setAttribute(kAOMaximum, 10, status);
    const std::vector<f64> volts(kScans, 2.5);
    const std::function<void(tStatus2&)> steps[]{
        [&](tStatus2& own) { task->setAttribute(kSampleClockRate, 2000, own); },
        [&](tStatus2& own) { task->stop(own); }, [&](tStatus2& own) { task->unreserve(own); },
        [&](tStatus2& own) { task->abort(own); }, [&](tStatus2&) { task.reset(); }};
    for (const i32 mechanism : {kDMA, kInterrupts}) {
        const auto startAnew = [&] {
            task = makeTask();
            // Differs from the task's 2.5 volts, so that reading 5 on the output shows that
            // `other` has really got the board.
            const f64 level = 5;
            EXPECT_EQ(other->write(&level, 1, kPatience, status), 1u);
            time.advance(2 * kMillisecond);
            EXPECT_NEAR(board.getOutput(0), level, 0.001);
            other->unreserve(status);

            task->createChannel(first, u"Dev1/ao0", status);
            set(kAOMaximum, 10);
            set(kSampleTimingType, kSampleClock);
            set(kOutputBufferSize, kScans);
            set(kAOOnlyOnboardMemory, 1);
            set(kAOTransferMechanism, mechanism);
            task->write(volts.data(), kScans, 0, status);
            task->start(status);
            time.advance(2 * kMillisecond);
        };
        for (const auto& step : steps) {
            // True for all but the first step: a change of the rate must report the lack of
            // memory, while the four ways of ending may succeed in spite of it.
            isGivingBack = &step != steps;
            startAnew();
            refuseEach("step", step, startAnew);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Boards, OutputShortOfMemory, testing::Values("R754", "R750"));

}  // namespace
}  // namespace nTest
