/*
 * Runs analog output tasks on simulated boards and checks the updates that came out: their order,
 * their times, and the codes a run ends with. rig.makeOutput builds a task from a plan, prepare
 * readies it with so many updates already written, and expectWholeRun or takeDoneEvents sees the
 * run through. The board records its updates; takeUpdates empties that record and checkRamp
 * compares it with the ramp that was written, so a record not taken would be counted for the next
 * run. Intervals are in ticks, 20,000 to the millisecond.
 */
#include "kvqrtrp/tQRTCounter.h"
#include "kvroute2p/routing.h"
#include "kvvarop/eeprom/qrt/contentMaps.h"
#include "kvvaror/aoRefactor/tAO_DACSupervisor.h"
#include "kvvaror/aoRefactor/timingSupervisors.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"
#include "support/tWorker.h"
#include "tOlderRig.h"

namespace nAcquisition {
namespace nOutputTest {

using nSimulation::tLines;
using nSylR100::tAOTask;
using tCodes = std::vector<i32>;
using enum tAOTask::tWay;

constexpr const char* kWithOutputs[] = {"PCI-R740", "PCI-R741", "PXI-R745", "PCI-R750"};
constexpr const char* kOneOfEachFIFO[] = {"PCI-R740", "PCI-R750"};

// Called after a failure or a change of state, to show that the next task finds the board in
// order.
void expectCleanRun(tOlderRig& rig, tAOTask::tWay way) {
    const auto task = rig.makeOutput({.way = way, .channels = {0, 1}, .updates = 10});
    prepare(*task, 10);
    expectWholeRun(rig.board, *task);
}

// ---- On demand

TEST(OutputOnDemand, AVoltageStaysUntilTheDriverStartsAnew) {
    for (const std::string_view name : kWithOutputs) {
        SCOPED_TRACE(name);
        tOlderRig rig(name);
        // 5 of the 20 volts that all codes span: 1024 of 4096 on the PXI-R745, 16384 of 65536 on
        // the others.
        const i16 fiveVolts = name == "PXI-R745" ? 1024 : 16384;
        auto task = rig.makeOutput({.channels = {0, 1}});
        prepare(*task);
        EXPECT_EQ(task->write({fiveVolts, static_cast<i16>(-fiveVolts)}), 0);
        EXPECT_EQ(task->control(task->kDACs, nSylR100::iAO_DACSupervisor::kControlGroundOutputs), 0);
        EXPECT_EQ(rig.board.getOutput(0), 0);
        EXPECT_EQ(task->control(task->kDACs, nSylR100::iAO_DACSupervisor::kControlReleaseOutputs), 0);
        EXPECT_EQ(task->uncommit(), 0);

        // The commit has to refuse this pair. Neither the refusal nor the end of the task may
        // change the 5 and -5 volts that were written before; only the restart below brings both
        // to 0.
        task->dacs.channels[1].record.referenceSource = nSylP100::kDACSource5V;
        task->dacs.channels[1].record.polarity = nSylP100::kDACUnipolar;
        EXPECT_EQ(task->apply(), 0);
        EXPECT_EQ(task->commit(), kStatusInconsistent);
        task.reset();
        EXPECT_EQ(rig.control(1), 0);
        EXPECT_NEAR(rig.board.getOutput(0), 5, 1e-9);
        EXPECT_NEAR(rig.board.getOutput(1), -5, 1e-9);
        expectCleanRun(rig, kByDMA);

        rig.restart([] {});
        EXPECT_EQ(rig.board.getOutput(0), 0);
        EXPECT_EQ(rig.board.getOutput(1), 0);
    }
}

TEST(OutputOnDemand, StoredTrimsAct) {
    for (const std::string_view name : kWithOutputs) {
        tOlderRig rig(name);
        const nSylP100::tCalibrationItem gain{nSylP100::kGainTrim, nSylP100::kOutputSection, 1,
                                              nSylRLP100::k10V, 0};
        const u32 address = nSylP100::createQRTContentMap(rig.descriptor, rig.status)
                                ->getCalibrationItem(gain, rig.status)
                                .address;
        rig.restart([&] { rig.board.setEEPROM(address, 192); });
        const i16 fiveVolts = name == "PXI-R745" ? 1024 : 16384;
        const auto task = rig.makeOutput({.way = kAllAtOnce, .channels = {0, 1}});
        prepare(*task);
        // Both channels get the same code, so the 0.025 volts between them are the gain trim of
        // channel 1 alone, half a percent of 5.
        EXPECT_EQ(task->write({fiveVolts, fiveVolts}), 0);
        EXPECT_NEAR(rig.board.getOutput(0), 5, 1e-9) << name;
        EXPECT_NEAR(rig.board.getOutput(1), 5.025, 1e-9) << name;
    }
}

TEST(OutputOnDemand, OtherModelsHaveNoOutputs) {
    // Counts on kModels beginning with the boards of kWithOutputs, whose number is skipped here.
    for (const char* const name : std::span(kModels).subspan(std::size(kWithOutputs))) {
        tOlderRig rig(name);
        EXPECT_EQ(rig.tryToReserve("AODAC"), kStatusResourceGone) << name;
        EXPECT_EQ(rig.tryToReserve("AOTiming"), kStatusResourceGone) << name;
    }
}

TEST(OutputOnDemand, AWriteNeverMeetsThePortsOfATaskThatArms) {
    for (const char* const name : {"PCI-R740", "PXI-R745"}) {
        tOlderRig rig(name);
        const auto timed = rig.makeOutput({.way = kByDMA, .updates = 4}),
                   other = rig.makeOutput({.channels = {1}});
        prepare(*timed, 4);
        prepare(*other);
        std::atomic<bool> isOver = false;
        const tWorker writer([&] {
            // The codes go from 1 to 1000 and around again, so they stay positive and never leave
            // the range of an i16.
            for (i16 code = 1; !isOver; code = code % 1000 + 1) {
                ASSERT_EQ(other->write({code}), 0);
                ASSERT_NEAR(rig.board.getOutput(1), code * 20.0 / (1 << other->plan.resolution), 1e-9);
            }
        });
        for (u32 run = 0; run < 10; ++run) {
            expectWholeRun(rig.board, *timed);
            EXPECT_EQ(timed->uncommit(), 0);
            EXPECT_EQ(timed->commit(), 0);
            // written goes back to 0 so that the ramp begins anew for the run that follows the
            // fresh commit.
            timed->written = 0;
            EXPECT_EQ(timed->writeRamp(4), 0);
        }
        isOver = true;
    }
}

// ---- One value for each clock

TEST(OutputSinglePoint, AWaitTellsOfAMissedUpdateAndOfNoOther) {
    for (const char* const name : kOneOfEachFIFO)
        for (const auto pollingMode :
             {nSylP100::tClockWaitMode::kByInterrupt, nSylP100::tClockWaitMode::kPoll})
            for (const i32 late : {kStatusClockMissed, kWarningClockMissed}) {
                SCOPED_TRACE(testing::Message()
                             << name << ", polling " << static_cast<i32>(pollingMode) << ", " << late);
                tOlderRig rig(name);
                const auto task =
                    rig.makeOutput({.way = kSinglePoint, .channels = {1, 0}, .interval = 20'000});
                task->timing.timingRecord.startDelay = 20'000;
                // A positive code is a warning, a negative one an error, so late alone decides
                // both the setting and the code expected.
                task->clockWait.wfnscRecord = {
                    .exemptWaits = 10, .lateIsWarning = late > 0, .pollingMode = pollingMode};
                prepare(*task, 1);
                EXPECT_EQ(task->start(), 0);
                const auto wait = [&] {
                    return task->control(task->kClockWait,
                                         nSylR100::tSampleClockWaitSupervisor::kControlWait);
                };
                for (u32 round = 0; round < 30; ++round) {
                    ASSERT_EQ(wait(), 0);
                    ASSERT_EQ(task->writeRamp(1), 0);
                }
                EXPECT_EQ(task->checkRamp(rig.board.takeUpdates()), 30);
                // One or three clocks missed are told once. The waits after that are in step
                // again: ten of them take ten periods, to within 50 microseconds.
                for (const u32 missed : {1, 3}) {
                    tThreadUtility::sleep(missed);
                    EXPECT_EQ(wait(), late);
                    const u64 begin = tPlatformClock::now();
                    for (u32 round = 0; round < 10; ++round)
                        ASSERT_EQ(wait(), 0);
                    EXPECT_NEAR(tPlatformClock::now() - begin, 10 * kMillisecond, 50 * kMicrosecond);
                }
                EXPECT_EQ(task->stop(), 0);
            }
}

// ---- From a buffer

struct tBufferedOutput : testing::TestWithParam<std::tuple<const char*, tAOTask::tWay>> {
    // The four characters skipped are "PCI-" or "PXI-"; a test name may not contain the hyphen.
    static std::string getName(const testing::TestParamInfo<ParamType>& info) {
        return std::get<0>(info.param) + 4 +
               std::string(std::get<1>(info.param) == kByDMA ? "_DMA" : "_Interrupt");
    }
    std::unique_ptr<tAOTask> make(tAOTask::tPlan plan) {
        plan.way = way;
        return rig.makeOutput(plan);
    }

    tOlderRig rig{std::get<0>(GetParam())};
    const tAOTask::tWay way = std::get<1>(GetParam());
};
INSTANTIATE_TEST_SUITE_P(Older, tBufferedOutput,
                         testing::Combine(testing::ValuesIn(kWithOutputs),
                                          testing::Values(kByDMA, kByInterrupt)),
                         tBufferedOutput::getName);

// Less than the FIFO takes, just as much, and more.
TEST_P(tBufferedOutput, AFiniteRunPutsEveryCodeInItsPlace) {
    // The FIFO takes 2048 samples: 1024 updates of two channels or 2048 of one fill it exactly.
    // The list 1, 0 has the channels in reverse order.
    for (const std::vector<u32>& channels : {std::vector<u32>{0, 1}, {1, 0}, {1}})
        for (const u32 updates : {2, 1000, 1024, 2048, 5000}) {
            SCOPED_TRACE(testing::Message() << channels.size() << " x " << updates);
            const auto task = make({.channels = channels, .updates = updates, .interval = 2000});
            prepare(*task, updates);
            expectWholeRun(rig.board, *task);
            EXPECT_EQ(task->uncommit(), 0);
        }
}

// The last sample of these has a word to itself.
TEST_P(tBufferedOutput, AnOddRunEndsWithItsLastSampleUnderEveryRequestCondition) {
    // With one channel each update is one sample and two go into a word, so an odd number leaves
    // the last word half used; 2047 and 2049 lie on both sides of the 2048 that the FIFO takes.
    for (const auto condition :
         {nSylP100::kAORequestWhenEmpty, nSylP100::kAORequestBelowHalf, nSylP100::kAORequestUnlessFull})
        for (const u32 updates : {3, 2047, 2049, 3999}) {
            SCOPED_TRACE(testing::Message() << updates << ", condition " << condition);
            const auto task =
                make({.channels = {1}, .updates = updates, .interval = 2000, .condition = condition});
            prepare(*task, updates);
            expectWholeRun(rig.board, *task);
        }
}

// At this rate updates come between any two accesses of the stop.
TEST_P(tBufferedOutput, AStopCountsEveryUpdateThatCameOut) {
    const auto task = make({.channels = {0, 1}, .updates = 60, .interval = 20});
    prepare(*task, 60);
    // An interval of 20 ticks is 1 microsecond, so the 60 updates take 60. Stops from 0 to 69
    // microseconds after the start fall before, between and behind them, and the warning has to
    // vanish just when all 60 are out.
    for (u64 delay = 0; delay < 70 * kMicrosecond; delay += kMicrosecond) {
        ASSERT_EQ(task->start(), 0);
        rig.time.advance(delay);
        const i32 code = task->stop();
        const i64 updates = task->checkRamp(rig.board.takeUpdates());
        ASSERT_EQ(task->countUpdates(), updates) << delay;
        ASSERT_EQ(code, updates == 60 ? 0 : kWarningStoppedEarly) << delay;
        ASSERT_EQ(task->takeDoneEvents(), tCodes{0}) << delay;
    }
}

TEST_P(tBufferedOutput, LaterBuffersHaveTheirOwnLengthOrThatOfTheFirst) {
    // 3 and 5 updates make 8; a later length of 0 stands for that of the first, so 3 and 3 make 6.
    for (const auto& [later, updates] : {std::pair{5u, 8u}, {0u, 6u}}) {
        const auto task = make({.channels = {0, 1}, .updates = updates});
        task->timing.timingRecord.firstBufferUpdates = 3;
        task->timing.timingRecord.laterBufferUpdates = later;
        task->timing.timingRecord.buffers = 2;
        prepare(*task, updates);
        expectWholeRun(rig.board, *task);
    }
}

// The code that a stop has left waiting in ao1 is not for the updates of the next task.
TEST_P(tBufferedOutput, AnOutputKeepsItsVoltageWhileTheOtherRuns) {
    auto task = make({.channels = {1}, .updates = 100, .interval = 20'000});
    prepare(*task, 100);
    EXPECT_EQ(task->start(), 0);
    tThreadUtility::sleep(10);
    EXPECT_EQ(task->stop(), kWarningStoppedEarly);
    EXPECT_EQ(task->checkRamp(rig.board.takeUpdates()), task->countUpdates());
    const f64 volts = rig.board.getOutput(1);
    task.reset();
    task = make({.updates = 10});
    prepare(*task, 10);
    expectWholeRun(rig.board, *task);
    // Exactly equal, not nearly: the other output's run may not touch ao1 at all.
    EXPECT_EQ(rig.board.getOutput(1), volts);
}

TEST_P(tBufferedOutput, LinesStartClockAndPauseIt) {
    using nKvRoute210::tPoolOfRoutingPools;
    // The route has to stand before the task starts and is released after its last update. The
    // result is the time of the first update and the span from it to the tenth; resize keeps the
    // two indexes valid should fewer have come.
    const auto run = [&](const char* line, const char* terminal, const std::function<void()>& meanwhile) {
        const u32 routes =
            tPoolOfRoutingPools::reserveRoutes(rig.device.getGUID(), {{line, terminal}}, {}, rig.status);
        tPoolOfRoutingPools::commitRoutes(routes, rig.status);
        const auto task = make({.updates = 10, .interval = 20'000});
        prepare(*task, 10);
        EXPECT_EQ(task->start(), 0);
        meanwhile();
        EXPECT_EQ(task->takeDoneEvents(), tCodes{0});
        tPoolOfRoutingPools::releaseRoutes(routes, rig.status);
        auto updates = rig.board.takeUpdates();
        EXPECT_EQ(task->checkRamp(updates, 10, false), 10);
        updates.resize(10);
        return std::pair{updates[0].time, updates[9].time - updates[0].time};
    };
    const auto after = [&](u32 milliseconds, u32 pfi, bool level) {
        tThreadUtility::sleep(milliseconds);
        rig.board.setLine(tLines::kPFI, pfi, level);
    };
    const u64 begin = tPlatformClock::now();
    // The line rises 500 ms after begin at the earliest, so an update before that has not waited
    // for the trigger.
    EXPECT_GT(run("PFI1", "ao/StartTrigger", [&] { after(500, 1, true); }).first, begin + 500 * kMillisecond);
    const auto clock = [&] {
        // Twenty half periods of 5 ms starting with a rise give ten rising edges 10 ms apart, and
        // nine gaps between ten updates are 90 ms.
        for (u32 half = 0; half < 20; ++half)
            after(5, 2, half % 2 == 0);
    };
    EXPECT_NEAR(run("PFI2", "ao/SampleClock", clock).second, 90 * kMillisecond, 100 * kMicrosecond);
    // High lets the clock run, so the line has to be high before the start. It is low for 10 ms in
    // mid-run, and nine gaps of 1 ms become 19 ms.
    rig.board.setLine(tLines::kPFI, 3, true);
    const auto pause = [&] {
        after(4, 3, false);
        after(10, 3, true);
    };
    EXPECT_NEAR(run("PFI3", "ao/PauseTrigger", pause).second, 19 * kMillisecond, 10 * kMicrosecond);
}

TEST_P(tBufferedOutput, TheRateChangesBetweenTwoUpdates) {
    const auto task = make({.updates = 10, .interval = 20'000});
    prepare(*task, 10);
    EXPECT_EQ(task->start(), 0);
    tThreadUtility::sleep(3);
    // 1 means accepted. The change is still waiting for its update when the next one is asked for,
    // which is refused and must leave no trace: the gaps go from 1000 to 500 microseconds and not
    // to 250.
    EXPECT_EQ(task->ask(task->kTiming, nSylR100::iAOTimingSupervisor::kControlChangeInterval, 10'000), 1);
    EXPECT_EQ(task->ask(task->kTiming, nSylR100::iAOTimingSupervisor::kControlChangeInterval, 5'000),
              kStatusRateChangePending);
    EXPECT_EQ(task->takeDoneEvents(), tCodes{0});
    const auto updates = rig.board.takeUpdates();
    ASSERT_EQ(task->checkRamp(updates, 10, false), 10);
    for (u32 i = 1; i < 10; ++i)
        EXPECT_EQ(updates[i].time - updates[i - 1].time, (i <= 4 ? 1000 : 500) * kMicrosecond) << i;
}

// Eleven samples end in the middle of a word, and 2,048 fill the board's memory.
TEST_P(tBufferedOutput, SamplesComeAgainAndAgain) {
    for (const auto& [size, isOnboardOnly] :
         {std::pair{10u, false}, {11u, false}, {10u, true}, {2048u, true}}) {
        SCOPED_TRACE(testing::Message() << size << ", on board " << isOnboardOnly);
        const auto task = make({.bufferSize = size, .isRegenerating = true, .isOnboardOnly = isOnboardOnly});
        prepare(*task, size);
        for (u32 run = 0; run < 2; ++run) {
            EXPECT_EQ(task->start(), 0);
            // Logged only on board: once such a run has started, the samples repeat without one
            // access by the driver. Without logging the empty log says nothing.
            rig.board.setLogging(isOnboardOnly);
            tThreadUtility::sleep(60);
            EXPECT_EQ(rig.board.takeLog().size(), 0u);
            rig.board.setLogging(false);
            EXPECT_EQ(task->stop(), 0);
            // checkRamp gets the size because the ramp begins again after so many samples. A run
            // without an end is not stopped early, hence the 0 above.
            EXPECT_GT(task->checkRamp(rig.board.takeUpdates(), size), 6000);
            EXPECT_EQ(task->takeDoneEvents(), tCodes{0});
        }
    }
}

TEST_P(tBufferedOutput, ARunEndsWhenNobodyWrites) {
    auto task = make({.bufferSize = 4000});
    prepare(*task, 4000);
    EXPECT_EQ(task->start(), 0);
    // written counts the 4000 from prepare too, so six more writes of 1000 bring it to 10,000.
    while (task->written < 10'000)
        ASSERT_EQ(task->writeRamp(1000, 1000), 0);
    EXPECT_EQ(task->takeDoneEvents(),
              tCodes{way == kByDMA ? kStatusFIFOUnderflow : kStatusNoSamplesToGenerate});
    EXPECT_EQ(task->stop(), 0);
    const auto updates = rig.board.takeUpdates();
    ASSERT_GE(updates.size(), 10'000u);
    EXPECT_EQ(task->checkRamp({updates.begin(), updates.begin() + 10'000}), 10'000);
    // After the last sample the output may go on being updated, but with the same code.
    EXPECT_EQ(updates.back().code, updates[9'999].code);
    EXPECT_NEAR(rig.board.getOutput(0), updates[9'999].code * 20.0 / (1 << task->plan.resolution), 1e-9);
    task.reset();

    task = make({.updates = 10});
    prepare(*task);
    EXPECT_EQ(task->start(), kStatusFIFOUnderflow) << "without a sample";
    task.reset();
    expectCleanRun(rig, way);
}

TEST_P(tBufferedOutput, ACancelOrTheRemovalOfTheDeviceWakesTheWriterAndStopsTheBoard) {
    for (const bool isRemoved : {false, true}) {
        auto task = make({.bufferSize = 4000});
        prepare(*task, 4000);
        EXPECT_EQ(task->start(), 0);
        {
            // The buffer of 4000 cannot take 100,000 samples at once, so the writer is still
            // waiting when the cancel or the removal comes after 10 ms.
            const tWorker application(
                [&] { EXPECT_EQ(task->writeRamp(100'000, kWaitForever), kStatusCancelled); });
            tThreadUtility::sleep(10);
            if (isRemoved)
                EXPECT_EQ(rig.device.remove(), 0u);
            else
                task->runtime->requestCancel(rig.status);
        }
        // requestCancel may come while the writer waits; commitCancel completes the cancel once
        // that thread is through.
        task->runtime->commitCancel(rig.status);
        EXPECT_GE(task->checkRamp(rig.board.takeUpdates()), 1000);
        tThreadUtility::sleep(10);
        EXPECT_EQ(rig.board.takeUpdates().size(), 0u);
        // The task goes before the device comes back, and the run after it shows the board usable
        // again.
        task.reset();
        if (isRemoved)
            rig.device.insert(rig.status);
        expectCleanRun(rig, way);
    }
}

TEST(OutputRefusal, Counter1TakesTheDMARequestOfTheOutput) {
    tOlderRig rig("PCI-R750");
    auto& counter = *rig.find<nKvQrtR100::tQRTCounter>("QRTCounter1");
    const auto task = rig.makeOutput({.way = kByDMA, .updates = 10});
    EXPECT_EQ(task->bringUp(), 0);
    counter.enableDMA(2, rig.status);
    rig.board.setLogging(true);
    // Both engines refuse by themselves, and the empty log shows that they do so before they touch
    // the board.
    EXPECT_EQ(task->control(task->kDACs, nKvRt100::kControlCommit), kStatusCounter1UsesDMA);
    EXPECT_EQ(task->control(task->kTiming, nKvRt100::kControlCommit), kStatusCounter1UsesDMA);
    EXPECT_EQ(rig.board.takeLog().size(), 0u);
    rig.board.setLogging(false);

    counter.disableDMA(&rig.status);
    prepare(*task, 10);
    expectWholeRun(rig.board, *task);
    counter.enableDMA(2, rig.status);
    EXPECT_EQ(task->uncommit(), kWarningCounter1UsesDMA);
}

TEST(OutputRefusal, DACWritesThatNeverEndAreNoHang) {
    for (const char* const name : kOneOfEachFIFO) {
        tOlderRig rig(name);
        auto task = rig.makeOutput({.way = kByDMA, .updates = 10});
        prepare(*task, 10);
        // While 0x13A is held the start cannot see its writes finish, and has to give up with a
        // timeout. It is let go before the task is destroyed.
        rig.board.hold(0x13A, true);
        EXPECT_EQ(task->start(), kStatusTimeout);
        rig.board.hold(0x13A, false);
        task.reset();
        expectCleanRun(rig, kByDMA);
    }
}

// The interrupt comes so late that it finds underflow and terminal count together; the missing samples have
// come meanwhile, or never.
TEST(OutputRefusal, AnUnderflowIsNotTakenForThatOfTheLastUpdate) {
    for (const char* const name : kOneOfEachFIFO) {
        tOlderRig rig(name);
        rig.board.setInterruptLatency(20 * kMillisecond);
        // At 1 ms an update, the five samples are used up after 6 ms, and the run is over before
        // an interrupt 20 ms late arrives. Five samples written then make the count complete but
        // come too late, so both rounds have to end with the underflow.
        for (const u32 lateUpdates : {0, 5}) {
            const auto task =
                rig.makeOutput({.way = kByDMA, .channels = {0, 1}, .updates = 10, .interval = 20'000});
            prepare(*task, 5);
            EXPECT_EQ(task->start(), 0);
            tThreadUtility::sleep(6);
            EXPECT_EQ(task->writeRamp(lateUpdates), 0);
            EXPECT_EQ(task->takeDoneEvents(), tCodes{kStatusFIFOUnderflow}) << name << ", " << lateUpdates;
        }
    }
}

// ---- Of one FIFO alone

TEST(OutputWords, TwoSamplesGoWithEachStoreAndALastSingleOneFillsItsWord) {
    for (const auto& [name, data] : {std::pair{"PCI-R740", 0x14u}, {"PCI-R750", 0x24Cu}}) {
        tOlderRig rig(name);
        const auto task = rig.makeOutput({.way = kByInterrupt, .updates = 2049 + 1024});
        prepare(*task, task->plan.updates);
        expectWholeRun(rig.board, *task);

        nSylP100::iAO_FIFO& fifo = task->getTiming().getFIFO();
        const u16 samples[] = {1, 2, 3};
        rig.board.setLogging(true);
        // Three samples are six bytes, and the return value counts these, not the eight stored.
        // The first of each pair is the low half, and the single 3 fills both halves of its word.
        EXPECT_EQ(fifo.write(samples, sizeof samples, rig.status), sizeof samples);
        const auto stores = rig.takeStores(data);
        ASSERT_EQ(stores.size(), 2u);
        EXPECT_EQ(stores[0].value, 0x0002'0001u);
        EXPECT_EQ(stores[1].value, 0x0003'0003u);
    }
}

// A simulated ring runs without this bit, so only the stores tell.
TEST(OutputRing, IsToldOfItsCommit) {
    constexpr u32 kControl = 0x248, kIsCommitted = 1 << 1;
    for (const char* const name : {"PXI-R745", "PCI-R750"}) {
        tOlderRig rig(name);
        rig.board.setLogging(true);
        const auto task = rig.makeOutput({.way = kByInterrupt, .updates = 10});
        prepare(*task, 10);
        // The last store counts, since only that one is in force after prepare.
        EXPECT_NE(rig.takeStores(kControl).back().value & kIsCommitted, 0u) << name;
    }
}

TEST(OutputWords, PaddedScansPutEachSampleOutOnce) {
    tOlderRig rig("PCI-R740");
    const auto task = rig.makeOutput({.way = kByInterrupt, .channels = {1}, .updates = 3001}, 1024);
    // One channel makes scans of one sample, an odd number, so each is padded; the padding must
    // not come out as an update.
    task->timing.timingRecord.padsOddScans = 1;
    prepare(*task, 3001);
    expectWholeRun(rig.board, *task);
}

// The interrupt comes after the last update. The eleventh sample is fetched at 9 ms, and comes in time or one
// fetch late: into the FIFO, a ring that holds the whole run, and one that does not.
TEST(OutputWords, OneMissedFetchIsToldFromTheEndOfTheRun) {
    for (const auto& [name, window] : {std::pair{"PCI-R740", 2048u}, {"PCI-R750", 1024u}, {"PCI-R750", 8u}}) {
        tOlderRig rig(name);
        // 50 ms is longer than the longest run here, 20 updates of 1 ms, so the whole run lies
        // behind when the interrupt is served.
        rig.board.setInterruptLatency(50 * kMillisecond);
        for (const std::vector<u32>& channels : {std::vector<u32>{1}, {1, 0}})
            for (const u32 updates : {11, 12, 20})
                for (const bool isLate : {false, true}) {
                    SCOPED_TRACE(testing::Message() << name << ", " << window << ": " << channels.size()
                                                    << " x " << updates << (isLate ? ", late" : ""));
                    const auto task = rig.makeOutput(
                        {.way = kByDMA, .channels = channels, .updates = updates, .interval = 20'000},
                        window);
                    prepare(*task, 10);
                    EXPECT_EQ(task->start(), 0);
                    rig.time.advance((isLate ? 9'500 : 8'500) * kMicrosecond);
                    EXPECT_EQ(task->writeRamp(updates - 10), 0);
                    EXPECT_EQ(task->takeDoneEvents(), tCodes{isLate ? kStatusFIFOUnderflow : 0});
                    // checkRamp gives -1 where the updates do not follow the ramp, as after a late
                    // sample, and the done event has to agree.
                    EXPECT_EQ(task->checkRamp(rig.board.takeUpdates()), isLate ? -1 : i64{updates});
                }
    }
}

// The buffer holds the whole run. The bus is busy for about as long as the FIFO lasts.
TEST(OutputWords, AFetchThatALateBusHasMissedIsNoSuccess) {
    for (const char* const name : kOneOfEachFIFO) {
        tOlderRig rig(name);
        rig.board.setInterruptLatency(200 * kMillisecond);
        for (const std::vector<u32>& channels : {std::vector<u32>{1}, {1, 0}}) {
            const u32 held = 2048 / static_cast<u32>(channels.size());
            u32 wholeRuns = 0;
            // With one channel the bus stands still for 2046 to 2051 periods of 10 microseconds,
            // with two for 1022 to 1027. Where exactly it becomes too long is left open; the code
            // must be 0 just when every update was right.
            for (u32 periods = held - 2; periods < held + 4; ++periods) {
                const auto task = rig.makeOutput({.way = kByDMA, .channels = channels, .updates = 2101});
                prepare(*task, 2101);
                EXPECT_EQ(task->start(), 0);
                rig.board.stallDMA(periods * 10 * kMicrosecond);
                const tCodes ends = task->takeDoneEvents();
                const bool isWhole = task->checkRamp(rig.board.takeUpdates()) == 2101;
                EXPECT_EQ(ends, tCodes{isWhole ? 0 : kStatusFIFOUnderflow}) << name << ", " << periods;
                wholeRuns += isWhole;
            }
            // Both outcomes must have occurred, or the stalls have missed the border: of six runs,
            // one to four are whole.
            EXPECT_TRUE(wholeRuns > 0 && wholeRuns < 5) << name << ": " << wholeRuns;
        }
    }
}

TEST(OutputRing, ASmallWindowCarriesAMillionUpdates) {
    tOlderRig rig("PCI-R750");
    const auto task = rig.makeOutput({.way = kByDMA,
                                      .channels = {0, 1},
                                      .updates = 1'000'000,
                                      .bufferSize = 30'000,
                                      .interval = 20,
                                      .isRegenerating = true},
                                     1024);
    // Each update is two samples of two bytes, one word of four. The million goes through the
    // 30,000 written 33 times and ends a third of the way through the next pass.
    prepare(*task, 30'000);
    EXPECT_EQ(task->start(), 0);
    EXPECT_EQ(task->takeDoneEvents(), tCodes{0});
    const iDMAChannel& channel = *nKvBroker100::castTo<nKvBufD100::iDMAChannelSupervisor>(
                                      task->runtime->getPrimitiveSupervisor(task->kChannel, rig.status))
                                      ->getDMAChannel(rig.status);
    EXPECT_EQ(channel.getTransferCount(nullptr), 1'000'001u) << "of four bytes each, and the spare";
    EXPECT_EQ(task->checkRamp(rig.board.takeUpdates(), 30'000), 1'000'000);
}

TEST(OutputRing, AWindowThatMakesNoSenseIsRefusedAndNoneOutlivesItsTask) {
    struct tCase {
        u32 window, half;
        u64 total;
        u32 regenerates = 0;
    };
    tOlderRig rig("PCI-R750");
    // In turn: a window of 3, one just above 64 << 20, a half larger than its window, no bytes at
    // all, and 68 bytes that are to repeat from a window of 64.
    for (const tCase each :
         {tCase{3, 0, 20}, {(64 << 20) + 4, 64, 20}, {64, 68, 20}, {64, 32, 0}, {64, 32, 68, 1}}) {
        const auto task = rig.makeOutput({.way = kByDMA, .updates = 10});
        nSylP100::tAOTimingRecord& record = task->timing.timingRecord;
        record.memoryWindow = each.window;
        record.halfWindow = each.half;
        record.totalBytes = each.total;
        record.regeneratesFromFIFO = each.regenerates;
        EXPECT_EQ(task->bringUp(), 0);
        EXPECT_EQ(task->commit(), kStatusInconsistent) << each.window;
    }
    expectCleanRun(rig, kByDMA);

    const auto task = rig.makeOutput({.way = kByInterrupt, .updates = 50'000}, 1 << 25);
    // The task is made with a window of 1 << 25 but says that it has none of its own; the run must
    // be whole all the same.
    task->timing.timingRecord.hasOwnMemoryWindow = 0;
    prepare(*task, 50'000);
    expectWholeRun(rig.board, *task);
}

}  // namespace nOutputTest
}  // namespace nAcquisition
