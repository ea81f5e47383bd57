/*
 * Provokes lost samples, late interrupts, a busy bus and timeouts on a simulated board, and checks
 * that reads deliver an unbroken ramp and the right status code. tRun pairs a device with a task;
 * a test adjusts the task's settings first, then start sets the interrupt latency, brings the task
 * up, commits and starts it. After that the tests read until a code comes, or read fixed amounts,
 * and take the code. Scan periods are in ticks, of which 2000 make 0.1 ms.
 */
#include "support/handMade/tAITask.h"
#include "support/loadedModule.h"
#include "support/times.h"

// Whatever a read counts is right and in its place, however late the reader or the interrupt comes.
namespace nSylR100::nLossTest {
namespace {

using tModel = tSimulatedAI::tModel;

struct tRun {
    tRun(tModel model, tAITask::tWay way, u32 channels, u32 scans, u32 ticks)
        : device(model), task(way, channels, scans) {
        task.engine.siLoadA = task.engine.siLoadB = ticks;
        task.immediateTap.primed = 0;
    }
    void start(u64 latency = 0) {
        device.simulated.board->setInterruptLatency(latency);
        ASSERT_EQ(task.bringUp(), 0);
        ASSERT_EQ(task.commit(), 0);
        ASSERT_EQ(task.start(), 0);
    }
    // Until a read has a code; answers how many scans have come.
    u32 readToEnd(u32 block, u64 pause = 0) {
        u32 count = 0;
        // The code is looked at before a read, so samples that come along with a code are still
        // checked and counted. The limit on reads ends the loop if no code ever comes.
        for (u32 reads = 0; task.status.code == 0 && reads < 100'000; ++reads) {
            for (const u16 sample : task.read(block)) {
                // The ramp has 15 bits, so sample 32,768 is 0 again. A wrong sample reports a
                // failure and makes the answer 0.
                if (sample != (count++ & 0x7FFF)) {
                    ADD_FAILURE() << "sample " << count - 1 << " is " << sample;
                    return 0;
                }
            }
            if (pause != 0)
                device.simulated.time->advance(pause);
        }
        return count / task.channels;
    }
    u32 getScansOfFIFO() const { return device.simulated.ai.fifo->getSize() / 2 / task.channels; }

    tAIDevice device;
    tAITask task;
};

TEST(LostSamples, AReaderAtHalfSpeedGetsAllThatItsBufferHeld) {
    for (const u64 latency : {u64{0}, 3 * kMillisecond, 10'000 * kMillisecond}) {
        tRun run(tModel::kR754, tAITask::kByDMA, 4, 0, 5);
        run.task.stream.setMainBufferSizeInSampleAggregates(1000, run.task.status);
        run.start(latency);
        // Twenty scans of 5 ticks take 5 microseconds and the reader pauses for 10, so it falls
        // behind by as much as it reads.
        EXPECT_GE(run.readToEnd(20, 10'000), 3000u) << latency;
        EXPECT_EQ(run.task.takeCode(), kStatusFIFOOverflow) << latency;
    }
}

TEST(LostSamples, AReaderWhoStaysAwayGetsWhatCameBeforeTheOverflow) {
    for (const tAITask::tWay way : {tAITask::kByDMA, tAITask::kByInterrupt, tAITask::kByReading}) {
        SCOPED_TRACE(way);
        tRun run(tModel::kR754, way, 4, 0, 2000);
        run.start(700 * kMillisecond);
        // By DMA 15,000 scans come meanwhile, enough to fill the buffer and the FIFO behind it.
        // The other ways get 7000, more than the FIFO holds, and have nothing else to keep them
        // in.
        tThreadUtility::sleep(way == tAITask::kByDMA ? 1500 : 700);
        const u32 scans = run.readToEnd(5000);
        EXPECT_EQ(run.task.takeCode(), kStatusFIFOOverflow);
        if (way == tAITask::kByDMA)
            EXPECT_GE(scans, 10'000u) << "its buffer";
        else
            EXPECT_NEAR(scans, run.getScansOfFIFO(), 1);
    }
}

// The FIFO lasts 409 ms, and a record 300 or 600. It ends while the bus is busy, or after that.
TEST(LostSamples, ALateBusLosesNothingThatTheFIFOHoldsAndTellsOfAllElse) {
    struct tCase {
        u32 scans, stall;
        bool isWhole;
    };
    // A record of 3000 scans fits into the FIFO, so even a stall of 1000 ms does no harm. One of
    // 6000 outlasts it: a stall of 400 ms is just bridged, one of 420 is not.
    for (const auto [scans, stall, isWhole] :
         {tCase{3000, 1000, true}, {6000, 400, true}, {6000, 420, false}, {6000, 1000, false}}) {
        for (const u64 latency : {u64{0}, 2000 * kMillisecond}) {
            SCOPED_TRACE(testing::Message() << scans << ", " << stall << ", " << latency);
            tRun run(tModel::kR754, tAITask::kByDMA, 4, scans, 2000);
            run.start(latency);
            run.device.simulated.board->stallDMA(stall * kMillisecond);
            EXPECT_EQ(run.readToEnd(100) == scans, isWhole);
            EXPECT_EQ(run.task.takeCode(), isWhole ? kStatusRunHasEnded : kStatusFIFOOverflow);
        }
    }
}

// The converter needs 80 ticks, so every second scan is missing.
TEST(LostSamples, NothingComesFromBehindAnOverrun) {
    for (const tAITask::tWay way :
         {tAITask::kByDMA, tAITask::kByInterrupt, tAITask::kByReading, tAITask::kSinglePoint}) {
        for (const u64 latency : {u64{0}, 20 * kMillisecond}) {
            tRun run(tModel::kR784, way, 4, 0, 79);
            run.start(latency);
            // With 79 ticks a scan the second scan is lost already, so no more than the first may
            // be delivered.
            EXPECT_LE(run.readToEnd(1), 1u) << way << " " << latency;
            EXPECT_EQ(run.task.takeCode(), kStatusConverterOverrun) << way << " " << latency;
        }
    }
}

TEST(LostSamples, AStopBeforeTheInterruptKeepsWhatCameBeforeAndTellsTheLoss) {
    tRun run(tModel::kR754, tAITask::kByDMA, 4, 0, 2000);
    // The interrupt would come after 10 s, long after the stop, so the loss must be found without
    // it. Up to the overrun, 500 ms have brought 5000 scans.
    run.start(10'000 * kMillisecond);
    tThreadUtility::sleep(500);
    run.device.simulated.board->force(nSimulation::tFault::kAIOverrun);
    tThreadUtility::sleep(100);
    run.task.stop();
    const u32 scans = run.readToEnd(100);
    EXPECT_LE(scans, 5000u);
    EXPECT_GE(scans, 4985u) << "but for the last millisecond";
    EXPECT_EQ(run.task.takeCode(), kStatusConverterOverrun);
}

TEST(LostSamples, AnOverrunSparesWhatTheLastReadLeftInTheFIFO) {
    tRun run(tModel::kR754, tAITask::kByReading, 4, 0, 2000);
    run.start();
    tThreadUtility::sleep(100);
    EXPECT_EQ(run.task.readRamp(10), 10u);
    run.device.simulated.board->force(nSimulation::tFault::kAIOverrun);
    tThreadUtility::sleep(100);
    EXPECT_EQ(run.task.readRamp(500), 500u);
    // The first 100 ms brought 1000 scans; 10 and 500 have been read, which leaves 490.
    EXPECT_EQ(run.task.readRamp(1000), 490u);
    EXPECT_EQ(run.task.takeCode(), kStatusConverterOverrun);
}

TEST(UnbufferedTask, DeliversAScanWholeThatATimeOutHasCut) {
    tRun run(tModel::kR784, tAITask::kByReading, 3, 0, 2'000'000);
    run.task.engine.siLoadA = 2;
    run.start();
    EXPECT_EQ(run.task.readRamp(1, 20), 0u);
    EXPECT_EQ(run.task.takeCode(), kStatusTimeout);
    // Scans are 100 ms apart and the first read gave up after 20. This one must start at the
    // ramp's beginning, so anything the first had taken from the FIFO may not be lost.
    EXPECT_EQ(run.task.readRamp(2), 2u);
    EXPECT_EQ(run.task.takeCode(), 0);
}

TEST(UnbufferedTask, DeliversTheLastSampleOfItsRecord) {
    for (const u32 channels : {1, 3}) {
        for (u32 ticks = 2000; ticks < 2060; ticks += 7) {
            tRun run(tModel::kR784, tAITask::kByReading, channels, 10, ticks);
            run.start();
            EXPECT_EQ(run.task.readRamp(10, 20), 10u) << channels << " " << ticks;
            EXPECT_EQ(run.task.takeCode(), 0);
        }
    }
}

TEST(InterruptTask, TakesTheFewSamplesBehindHalfAFIFOToo) {
    tRun run(tModel::kR754, tAITask::kByInterrupt, 4, 10'000, 200);
    run.task.fifo.requestCondition = tAIFIFOCondition::kHalfFull;
    run.task.fifo.thresholdSelect = tAIFIFOThreshold::kNone;
    // Half the FIFO, counted in samples. That is about 8200, so 40,000 samples make four halves
    // and a rest that does not reach the half-full condition.
    run.task.fifo.transferBlockSize = run.getScansOfFIFO() * 4 / 2;
    run.start();
    EXPECT_EQ(run.task.readRamp(10'000), 10'000u);
    EXPECT_EQ(run.task.takeCode(), 0);
}

// Each record ends with a sample that has no partner.
TEST(RetriggerableTask, HasWholeRecordsAlsoAfterAStopInMidRecord) {
    tRun run(tModel::kR754, tAITask::kByReading, 3, 101, 2000);
    run.task.engine.retriggerable = 1;
    run.task.engine.recordStart = {nSylP100::kAIFromPFI1, nSylP100::kAINotInverted};
    const auto readTriggered = [&run](u32 scans) {
        // The rising edge starts a record; the line falls again so that the next call has an edge
        // too.
        for (const bool level : {true, false})
            run.device.simulated.board->setLine(nSimulation::tLines::kPFI, 1, level);
        return run.task.readRamp(scans, 50);
    };
    run.start();
    EXPECT_EQ(readTriggered(101), 101u);
    EXPECT_EQ(readTriggered(101), 101u);
    EXPECT_EQ(readTriggered(30), 30u);
    run.task.stop();
    // The restarted ramp begins at 0, and the 71 scans left of the cut record may not show up
    // before it.
    run.task.next = 0;
    ASSERT_EQ(run.task.start(), 0);
    EXPECT_EQ(readTriggered(101), 101u);
}

TEST(SinglePointTask, IsNotArmedBeforeItIsCommitted) {
    tRun run(tModel::kR784, tAITask::kSinglePoint, 4, 0, 2000);
    ASSERT_EQ(run.task.bringUp(), 0);
    for (const u32 id : {tAITask::kTap, tAITask::kSubsystem})
        EXPECT_EQ(run.task.control(id, nKvRt100::kControlArm), kStatusInconsistent) << id;
    run.start();
    EXPECT_EQ(run.task.readRamp(1), 1u);
}

TEST(RewiredTask, IsGivenBackAfterNewLinksHaveFailed) {
    const tAIDevice device(tModel::kR784);
    tAITask task(tAITask::kSinglePoint);
    ASSERT_EQ(task.bringUp(), 0);
    task.immediateTap.schedulerActionID = 77;
    EXPECT_EQ(task.apply(), kStatusWrongClass);
    EXPECT_EQ(task.unreserve(), 0);

    // A second task can be brought up only if the first has given the board back.
    tAITask next(tAITask::kByDMA);
    ASSERT_EQ(next.bringUp(), 0);
    const auto list = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(next.status);
    list->removePrimitive(tAITask::kChannel, {}, next.status);
    next.runtime->applyChangeList(*list, next.status);
    EXPECT_EQ(next.takeCode(), kStatusWrongClass);
    EXPECT_EQ(next.unreserve(), 0);
}

}  // namespace
}  // namespace nSylR100::nLossTest
