/*
 * Runs buffered outputs on a simulated board and compares what the board has put out with what the
 * driver's calls return and its done events tell. A test changes the task's settings first, lets
 * prepare() deploy them and write the first samples, then starts, moves the board's clock and
 * collects events and updates. Time passes through the board's own clock except in the real-time
 * test. Many tests run one task several times, since a run that ends badly must leave nothing
 * behind for the next.
 */
#include "kvbufp/streamSupervisors.h"
#include "kvroute2p/routing.h"
#include "kvtaskp/streams.h"
#include "kvvaror/aoRefactor/timingSupervisors.h"
#include "tOutputBoard.h"

namespace nSylR100 {
namespace {

using nSimulation::tFault;
using nSimulation::tLines;

// By DMA the buffer takes 100 updates and 30 are written, which leaves 70. The on-demand writer
// has a stream but no buffer, so it answers 0 together with a status that tells this from a full
// buffer.
TEST(Generation, OnlyABufferTellsItsSpace) {
    tOutputBoard board;
    for (const auto& [way, id, space, code] : {std::tuple(kByDMA, tAOTask::kStream, 70u, 0),
                                               {kOnDemand, tAOTask::kWriter, 0u, kStatusNoBufferSpace}}) {
        tAOTask task(kDevice, {.way = way, .updates = way == kByDMA ? 100u : 0u});
        prepare(task, way == kByDMA ? 30 : 0);
        tStatus2 status;
        auto& supervisor = dynamic_cast<nKvStream100::iOutputStreamPrimitiveSupervisor&>(
            *task.runtime->getPrimitiveSupervisor(id, status));
        EXPECT_EQ(supervisor.getOutputStream(status)->getAvailableSpace(status), space);
        EXPECT_EQ(status.code, code);
    }
}

// The channel lists are out of order, and the longer one skips channel 1, so a driver that sorted
// the channels or counted them from 0 would put codes on the wrong outputs. The update counts
// range from a run far longer than the FIFO down to one of two updates.
TEST(Generation, AFiniteRunPutsEveryCodeInItsPlace) {
    for (const tModel model : {tModel::kR754, tModel::kR784}) {
        tOutputBoard board(model);
        const std::vector<u32> channels =
            model == tModel::kR754 ? std::vector<u32>{1, 0} : std::vector<u32>{3, 0, 2};
        for (const auto& [way, condition] : {std::pair{kByDMA, kAORequestUnlessFull},
                                             {kByInterrupt, kAORequestWhenEmpty},
                                             {kByInterrupt, kAORequestBelowHalf},
                                             {kByInterrupt, kAORequestUnlessFull}})
            for (const u32 updates : {20'000u, 2u, 13u}) {
                SCOPED_TRACE(testing::Message()
                             << channels.size() << " x " << updates << ", way " << way << ", " << condition);
                tAOTask task(kDevice,
                             {.way = way, .channels = channels, .updates = updates, .condition = condition});
                // The run is split into three buffers of unequal length: 3 updates in the first
                // and 5 in each of the other two, 3 + 2 * 5 = 13. The sum must match the update
                // count that the task was made with.
                if (updates == 13) {
                    task.timing.timingRecord.firstBufferUpdates = 3;
                    task.timing.timingRecord.laterBufferUpdates = 5;
                    task.timing.timingRecord.buffers = 3;
                }
                prepare(task, updates);
                expectWholeRun(*board.board, task);
            }
    }
}

TEST(Generation, TenSamplesComeAgainAndAgain) {
    tOutputBoard board;
    for (const tAOTask::tWay way : kBufferedWays)
        for (const bool isOnboardOnly : {false, true}) {
            tAOTask task(
                kDevice,
                {.way = way, .bufferSize = 10, .isRegenerating = true, .isOnboardOnly = isOnboardOnly});
            prepare(task, 10);
            // Nothing is written between the runs, so the second one has to begin again with the
            // ten samples that prepare() has put into the buffer.
            for (u32 run = 0; run < 2; ++run) {
                EXPECT_EQ(task.start(), 0);
                // Logging is on just for the onboard case, where the samples repeat without help
                // and the driver must not touch the board during the run. The other case needs
                // refills, so its accesses are not logged and the check below has nothing to find.
                board->setLogging(isOnboardOnly);
                // At the default 10 us between updates, 150 ms hold 15,000 of them, and the extra
                // 33 us carry the count safely past that number.
                board.time.advance(150 * kMillisecond + 33 * kMicrosecond);
                EXPECT_EQ(board->takeLog().size(), 0u);
                board->setLogging(false);
                EXPECT_EQ(task.stop(), 0);
                EXPECT_GT(task.countUpdates(), 15'000u);
                EXPECT_EQ(task.checkRamp(board->takeUpdates(), 10), task.countUpdates());
                EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
            }
            tStatus2 status;
            auto* const stream = nKvBroker100::castTo<nKvBufR100::tBufferOutputStreamUserModeSupervisor>(
                task.runtime->getPrimitiveSupervisor(task.kStream, status));
            // The stream's count belongs to the last run alone; a count carried over from the
            // first run would be about twice as large.
            EXPECT_EQ(stream->getSampleAggregatesProduced(status), task.countUpdates());
        }
}

// The 100,000 samples are five times what the buffer holds, so the writer has to wait for room
// again and again. Once it stops, the run ends with an error, as a run without a set length has no
// regular end: DMA meets an empty FIFO, the interrupt way finds no samples for its refill.
TEST(Generation, AWriterKeepsARunGoingAndHearsWhenItHasStoppedFeedingIt) {
    tOutputBoard board;
    for (const auto& [way, end] :
         {std::pair{kByDMA, kStatusFIFOUnderflow}, {kByInterrupt, kStatusNoSamplesToGenerate}}) {
        tAOTask task(kDevice, {.way = way, .bufferSize = 20'000});
        prepare(task, 20'000);
        EXPECT_EQ(task.start(), 0);
        tWorker([&] {
            while (task.written < 100'000)
                ASSERT_EQ(task.writeRamp(1000, 1000), 0);
        }).waitForEnd();
        EXPECT_EQ(task.takeDoneEvents(), tCodes{end});
        // A write after the end returns the status that ended the run, so a writer that never
        // looks at the events learns of it too.
        EXPECT_EQ(task.writeRamp(1), end);
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.checkRamp(board->takeUpdates()), 100'000);
        // The output keeps the last sample after the stop. A code is worth 20.2 V / 65536.
        EXPECT_NEAR(board->getOutput(0), tAOTask::getCode(99'999, 0) * 20.2 / 65536, 1e-9);
    }
}

// Three bad ends follow one another on the same task: a stop before the end, a fault of the DAC
// and a start that fails. Each gives exactly one done event, and a whole run after each shows that
// no error bit, count or event has survived.
TEST(Generation, EveryEndIsReportedOnceAndTheNextRunIsClean) {
    tOutputBoard board(tModel::kR754, 10 * kMicrosecond);  // a stuck bit is polled for a second
    for (const tAOTask::tWay way : kBufferedWays) {
        tAOTask task(kDevice, {.way = way, .channels = {1, 0}, .updates = 1000, .interval = 20'000});
        prepare(task, 1000);

        EXPECT_EQ(task.start(), 0);
        // An interval of 20,000 is 1 ms and the first update comes at 0, so by 399.5 ms the
        // updates at 0 to 399 ms are out: 400. The half millisecond keeps the count clear of an
        // update's own instant.
        board.time.advance(399'500 * kMicrosecond);
        EXPECT_EQ(task.countUpdates(), 400u);
        EXPECT_EQ(task.stop(), kWarningStoppedEarly);
        // The warning is given once. A second stop finds nothing running, returns 0 and must add
        // no event and change no count.
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.countUpdates(), 400u);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
        EXPECT_EQ(task.checkRamp(board->takeUpdates()), 400);
        expectWholeRun(*board.board, task);

        EXPECT_EQ(task.start(), 0);
        // Updates at 0, 1, 2, 3 and 4 ms make the five that are expected below.
        board.time.advance(4'500 * kMicrosecond);
        board->force(tFault::kAOFurtherError);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{kStatusDACOverrun});
        // The error has ended the run already and went out with the event, so the stop has nothing
        // of its own to report.
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.checkRamp(board->takeUpdates()), 5);
        expectWholeRun(*board.board, task);

        board->hold(0x13A, true);
        EXPECT_EQ(task.start(), kStatusTimeout);
        board->hold(0x13A, false);
        // A start that has timed out still counts as a run: it needs its stop, which gives the
        // warning for an early end and one done event with 0.
        EXPECT_EQ(task.stop(), kWarningStoppedEarly);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
        expectWholeRun(*board.board, task);
    }
}

// Both rounds use the same task with five samples in a buffer of ten. The first is ended by a
// forced fault, the second by the fetch of a sixth sample that nobody has written.
TEST(Generation, AnErrorNamesItsWriterAndTheLineThatHasFoundIt) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByDMA, .bufferSize = 10, .interval = 20'000});
    prepare(task, 5);
    tStatus2 ends[2];
    for (tStatus2& end : ends) {
        EXPECT_EQ(task.start(), 0);
        if (&end == ends)
            board->force(tFault::kAOFurtherError);
        nKvRt110::tSoftwareEvent event;
        // Events of other kinds may come first and are passed over; a wait that returns 0 ends the
        // test instead of looping for ever.
        while (event.kind != nKvRt110::kActionDone)
            ASSERT_NE(task.runtime->getSoftwareActionStream().waitForEvent(event, 1000, end), 0u);
        // Until here the variable has held the status of the waiting itself. The status inside the
        // event is the one that carries the file and line of the error.
        end = event.status;
        EXPECT_STREQ(end.getFile(), "tAO_DMAWriter");
        EXPECT_EQ(task.stop(), 0);
    }
    EXPECT_EQ(ends[0].code, kStatusDACOverrun);
    EXPECT_EQ(ends[1].code, kStatusFIFOUnderflow);
    EXPECT_NE(ends[0].getLine(), ends[1].getLine());
}

// Without samples the start itself fails. With a first filling the start succeeds, and the trouble
// shows when the interrupt wants to refill, so there it comes as a done event.
TEST(Generation, ARunWithoutSamplesOrRefillIsNoSuccess) {
    tOutputBoard board;
    for (const tAOTask::tWay way : kBufferedWays) {
        tAOTask task(kDevice, {.way = way, .updates = 10});
        prepare(task);
        EXPECT_EQ(task.start(), kStatusFIFOUnderflow);
    }
    struct tCase {
        u32 refillBytes, limit;
        i32 end;
    };
    // The first case allows plenty but asks for 0 bytes at each refill; the second asks for 2000
    // where 100 are the limit. Each has its own status, so a wrong setting is not mistaken for a
    // slow machine.
    for (const tCase each :
         {tCase{0, 100'000, kStatusNoSamplesToGenerate}, {2000, 100, kStatusTooMuchAtOnce}}) {
        tAOTask task(kDevice, {.way = kByInterrupt, .updates = 20'000});
        task.interruptWriter.refillBytes = each.refillBytes;
        task.interruptWriter.maxBytesPerInterrupt = each.limit;
        prepare(task, 20'000);
        EXPECT_EQ(task.start(), 0);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{each.end});
    }
}

// The interrupt comes after the last update. The sixth sample is fetched at 4 ms; the rest of the run comes
// in time, one or two fetches late, or never.
TEST(Generation, AnUnderflowIsNotTakenForThatOfTheLastUpdate) {
    struct tCase {
        u64 microseconds;
        u32 rest;
        i32 end;
    };
    tOutputBoard board;
    // The tenth update falls at 9 ms, so an interrupt 20 ms late sees only how things stand after
    // the run. By then a good run has underflowed too, in the fetch behind its last update, and
    // the driver has to tell the two apart.
    board->setInterruptLatency(20 * kMillisecond);
    for (const tCase each : {tCase{3500, 5, 0},
                             {4500, 5, kStatusFIFOUnderflow},
                             {5500, 5, kStatusFIFOUnderflow},
                             {3500, 0, kStatusFIFOUnderflow}}) {
        SCOPED_TRACE(each.microseconds);
        tAOTask task(kDevice, {.way = kByDMA, .channels = {1, 0}, .updates = 10, .interval = 20'000});
        prepare(task, 5);
        EXPECT_EQ(task.start(), 0);
        board.time.advance(each.microseconds * kMicrosecond);
        // Even a write that comes too late returns 0, because the interrupt that would report the
        // underflow is still on its way.
        EXPECT_EQ(task.writeRamp(each.rest), 0);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{each.end});
        // Both sides are booleans: the ramp is whole exactly when the run reports success.
        EXPECT_EQ(task.checkRamp(board->takeUpdates()) == 10, each.end == 0);
        if (each.end != 0)
            continue;
        tStatus2 status;
        task.getTiming().softwareUpdate(status);  // the spare update that waits in the DACs changes nothing
        for (const u32 output : {0, 1})
            EXPECT_NEAR(board->getOutput(output), tAOTask::getCode(9, output) * 20.2 / 65536, 1e-9);
    }
}

// The buffer holds the whole run. The bus is busy for about as long as the FIFO lasts.
TEST(Generation, AFetchThatALateBusHasMissedIsNoSuccess) {
    tOutputBoard board;
    // The run lasts 83 ms, so the interrupt at 200 ms comes after its end, and the driver must
    // find the missed fetch from what the board still shows.
    board->setInterruptLatency(200 * kMillisecond);
    for (const u32 periods : {8190, 8191, 8192}) {
        tAOTask task(kDevice, {.way = kByDMA, .updates = 8300});
        prepare(task, 8300);
        EXPECT_EQ(task.start(), 0);
        // The 5 us put the end of the stall halfway between two updates, so no case hangs on which
        // of two simultaneous things goes first. A stall of 81.905 ms is survived and one of
        // 81.915 ms is not.
        board->stallDMA(periods * 10 * kMicrosecond + 5 * kMicrosecond);
        const bool isWhole = periods < 8191;
        EXPECT_EQ(task.takeDoneEvents(), tCodes{isWhole ? 0 : kStatusFIFOUnderflow}) << periods;
        EXPECT_EQ(task.checkRamp(board->takeUpdates()) == 8300, isWhole) << periods;
    }
}

TEST(Generation, AStopFindsAnErrorWhoseInterruptHasNotCome) {
    tOutputBoard board;
    board->setInterruptLatency(20 * kMillisecond);
    // With 0 updates the task runs until it is stopped, with 100 it has an end of its own. Only
    // the latter can be stopped early, which is why the warning expected below depends on this
    // value.
    for (const u32 updates : {0, 100}) {
        tAOTask task(kDevice, {.way = kByDMA, .updates = updates, .bufferSize = 10, .interval = 20'000});
        prepare(task, 5);
        // The sixth sample is wanted at 4 ms. A stop at 4.5 ms comes after that underflow but
        // before its interrupt, so it must look for the error itself; at 3.5 ms there is none to
        // find.
        for (const auto& [microseconds, end] : {std::pair{4500u, kStatusFIFOUnderflow}, {3500u, 0}}) {
            EXPECT_EQ(task.start(), 0);
            board.time.advance(microseconds * kMicrosecond);
            // An error that the stop discovers is told by the done event while the stop returns 0,
            // just as if the interrupt had reported it.
            EXPECT_EQ(task.stop(), updates != 0 && end == 0 ? kWarningStoppedEarly : 0);
            EXPECT_EQ(task.takeDoneEvents(), tCodes{end}) << updates;
        }
        EXPECT_EQ(task.start(), 0);
        board->force(tFault::kAOFurtherError);
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{kStatusDACOverrun}) << updates;
    }
}

// The last sample misses its fetch while the refill is under way, and goes with the one behind the last
// update.
TEST(Generation, ALastRefillThatComesLateIsNoSuccess) {
    tOutputBoard board;
    u32 wholeRuns = 0;
    for (const u32 interval : {7, 10, 15, 30}) {
        tAOTask task(
            kDevice,
            {.way = kByInterrupt, .updates = 3, .interval = interval, .condition = kAORequestWhenEmpty});
        prepare(task, 3);
        // One unit of the interval is 50 ns, so the latency grows unit by unit to just short of
        // three update periods. For an interval of 7 these are 21 values, from 0 to 1000.
        for (u64 latency = 0; latency < 3 * 50 * interval; latency += 50) {
            board->setInterruptLatency(latency);
            ASSERT_EQ(task.start(), 0);
            const tCodes ends = task.takeDoneEvents();
            ASSERT_EQ(task.stop(), 0);
            // The test does not predict which latencies are harmless. It demands that the reported
            // end agrees with the samples that have really come out, whatever the latency.
            const bool isWhole = task.checkRamp(board->takeUpdates()) == 3;
            ASSERT_EQ(ends, tCodes{isWhole ? 0 : kStatusFIFOUnderflow}) << interval << ", " << latency;
            wholeRuns += isWhole;
        }
    }
    // Without a single whole run the loop above would also pass for a driver that reports an
    // underflow each time.
    EXPECT_GT(wholeRuns, 0u);
}

TEST(Generation, ALastRefillTellsAFaultOfTheDACFromAnUnderflow) {
    tOutputBoard board;
    tAOTask task(kDevice,
                 {.way = kByInterrupt, .updates = 4, .interval = 2000, .condition = kAORequestWhenEmpty});
    prepare(task, 4);
    board->setInterruptLatency(50'000);
    // The updates lie 100 us apart and each interrupt comes 50 us late. Ten delays from 0 to 225
    // us place the fault before, between and after the refills, all ahead of the fourth update at
    // 300 us; none may turn it into an underflow.
    for (u64 delay = 0; delay < 250'000; delay += 25'000) {
        ASSERT_EQ(task.start(), 0);
        board.time.advance(delay);
        board->force(nSimulation::tFault::kAOFurtherError);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{kStatusDACOverrun}) << delay;
        task.stop();
    }
}

TEST(Generation, OnboardMemoryThatIsNeverFilledFailsTheStart) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByDMA, .bufferSize = 10, .isOnboardOnly = true});
    prepare(task, 10);
    EXPECT_EQ(task.start(), 0);
    EXPECT_EQ(task.stop(), 0);
    // Nine samples after the stop leave the buffer of ten one short. The start waits for the
    // onboard memory to fill and has to give up, even though the run before has filled it once.
    EXPECT_EQ(task.writeRamp(9), 0);
    EXPECT_EQ(task.start(), kStatusHardwareTimeout);
}

TEST(Generation, TheFIFOTakesWholeSamplesAndChannelsThatItCanSelect) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByInterrupt, .updates = 10});
    prepare(task);
    tStatus2 status;
    nSylP100::iAO_FIFO& fifo = task.getTiming().getFIFO();
    const u16 samples[2]{};
    // The FIFO must be empty here, or the check behind the refused write would prove nothing.
    fifo.clear(status);
    // Samples go in by pairs: a count of 1 writes nothing and a count of 3 writes 2, so an array
    // of two is enough for both calls. The caller has to look at the returned count.
    EXPECT_EQ(fifo.write(samples, 1, status), 0u);
    EXPECT_TRUE(fifo.isEmpty(status));
    EXPECT_EQ(fifo.write(samples, 3, status), 2u);
    EXPECT_FALSE(fifo.isEmpty(status));
    board->force(tFault::kAOFurtherError);
    EXPECT_TRUE(fifo.hasError(status));
    fifo.acknowledgeErrors(status);
    EXPECT_FALSE(fifo.hasError(status));
    fifo.setDMAChannel(16, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
}

TEST(Generation, ARefusedCommitLeavesTheEngineUsable) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByDMA, .updates = 10});
    const tAORefactorTimingSettings good = task.timing;
    // Brings the same task up with one wrong setting and puts the good ones back afterwards, so
    // that each case differs from them in a single member and a refusal cannot stem from the case
    // before.
    const auto expectRefusal = [&](i32 code) {
        EXPECT_EQ(task.bringUp(), 0);
        EXPECT_EQ(task.commit(), code);
        task.timing = good;
    };
    task.timing.timingRecord.channels = {16};
    expectRefusal(kStatusInconsistent);
    task.timing.timingRecord.stopMode = nSylP100::tAOStopMode{2};
    expectRefusal(kStatusInconsistent);
    task.timing.refuseCommit = 1;
    expectRefusal(kStatusCommitRefused);
    prepare(task, 10);
    // The two supervisors differ on the same control code: the timing refuses it, the writer lets
    // it pass.
    EXPECT_EQ(task.control(task.kTiming, 5), kStatusNotSupported);
    EXPECT_EQ(task.control(task.kWriter, 5), 0);
    EXPECT_EQ(task.control(task.kTiming, iAOTimingSupervisor::kControlCountUpdates), kStatusObjectMissing);
    expectWholeRun(*board.board, task);
}

TEST(Generation, TheRateChangesBetweenTwoUpdates) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByDMA, .updates = 10, .interval = 20'000});
    prepare(task, 10);
    // Before the start there is no run to change: the answer 0 means that nothing was done, and
    // the first updates still come 1 ms apart. During the run the answer 1 means that the change
    // is accepted.
    EXPECT_EQ(task.ask(task.kTiming, iAOTimingSupervisor::kControlChangeInterval, 10'000), 0);
    EXPECT_EQ(task.start(), 0);
    // At 3.5 ms the period that ends at 4 ms is under way and keeps its length. The new one
    // applies from there on, so the gaps up to the fourth are 1000 us and the later ones 500 us.
    // Until then the change is pending and another is refused.
    board.time.advance(3'500 * kMicrosecond);
    EXPECT_EQ(task.ask(task.kTiming, iAOTimingSupervisor::kControlChangeInterval, 0), kStatusInconsistent);
    EXPECT_EQ(task.ask(task.kTiming, iAOTimingSupervisor::kControlChangeInterval, 10'000), 1);
    EXPECT_EQ(task.ask(task.kTiming, iAOTimingSupervisor::kControlChangeInterval, 5'000),
              kStatusRateChangePending);
    EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
    const auto updates = board->takeUpdates();
    ASSERT_EQ(task.checkRamp(updates, 10, false), 10);
    for (u32 i = 1; i < 10; ++i)
        EXPECT_EQ(updates[i].time - updates[i - 1].time, (i <= 4 ? 1000 : 500) * kMicrosecond) << i;
}

TEST(Generation, TheSoftwareGatePausesItAndDoesNotOutlastTheRun) {
    tOutputBoard board;
    tAOTask task(kDevice, {.way = kByDMA, .updates = 10, .interval = 20'000});
    prepare(task, 10);
    tStatus2 status;
    EXPECT_EQ(task.start(), 0);
    // The run goes for 2.5 ms, rests for 2.5 ms, goes for 2.5 ms and is then paused again. Each
    // open stretch gives three updates, six in all, and the 10 ms that follow add none.
    for (const bool isPaused : {true, false, true}) {
        board.time.advance(2'500 * kMicrosecond);
        task.getTiming().setSoftwareGate(isPaused, status);
    }
    board.time.advance(10 * kMillisecond);
    EXPECT_EQ(task.stop(), kWarningStoppedEarly);
    EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
    EXPECT_EQ(task.checkRamp(board->takeUpdates(), 10, false), 6);
    // The task was stopped with its gate closed. This run would never end if the start did not
    // open it again.
    expectWholeRun(*board.board, task);
}

// On the machine's own clock, however busy it is: DMA, or a FIFO that holds the whole run.
TEST(Generation, ItRunsInRealTime) {
    // The board is made directly and not through tOutputBoard, so no test clock has to be moved
    // and the waits below last real time.
    const auto board = nSimulation::tBoard::create(tModel::kR754, nSylRLP100::nProductID::kPXIe_R754);
    tDriverRig rig(describe(board.get()));
    ASSERT_EQ(rig.start(), 0);
    for (const auto& [way, updates] : {std::pair{kByDMA, 10'001u}, {kByInterrupt, 4001u}}) {
        tAOTask task(kDevice, {.way = way, .channels = {1, 0}, .updates = updates, .interval = 40});
        prepare(task, updates);
        for (u32 run = 0; run < 5; ++run) {
            EXPECT_EQ(task.start(), 0);
            // A run takes about 20 ms at most; the long limit is there for a machine that is busy
            // with other things.
            EXPECT_EQ(task.takeDoneEvents(60'000), tCodes{0});
            EXPECT_EQ(task.stop(), 0);
            EXPECT_EQ(task.checkRamp(board->takeUpdates()), updates);
        }
    }
}

// A run of ten updates at 1 kHz with a PFI line routed to one of the engine's terminals.
std::vector<nSimulation::tUpdate> runWithRoute(const char* line, const char* terminal,
                                               const std::function<void(tOutputBoard&)>& meanwhile) {
    using nKvRoute210::tPoolOfRoutingPools;
    tOutputBoard board;
    tStatus2 status;
    // The route has to exist before the start, since the engine would otherwise miss the line's
    // first edge. It is released only when the run has ended.
    const u32 routes = tPoolOfRoutingPools::reserveRoutes(kDevice, {{line, terminal}}, {}, status);
    tPoolOfRoutingPools::commitRoutes(routes, status);
    // A low line on the pause terminal holds the run, so PFI3 must be high before the task starts.
    // The other two routes do not use it.
    board->setLine(tLines::kPFI, 3, true);
    tAOTask task(kDevice, {.way = kByDMA, .updates = 10, .interval = 20'000});
    prepare(task, 10);
    EXPECT_EQ(task.start(), 0);
    meanwhile(board);
    EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
    tPoolOfRoutingPools::releaseRoutes(routes, status);
    EXPECT_EQ(status.code, 0);
    auto updates = board->takeUpdates();
    EXPECT_EQ(task.checkRamp(updates, 10, false), 10);
    // The result has ten entries even when a check above has failed, so callers may read
    // updates[9] without a look at the size.
    updates.resize(10);
    return updates;
}

TEST(Generation, LinesStartClockAndPauseIt) {
    u64 edge = 0;
    auto updates = runWithRoute("PFI1", "ao/StartTrigger", [&](tOutputBoard& board) {
        board.time.advance(50 * kMillisecond);
        // The line rises 50 ms after the start call, so a first update that did not wait for the
        // edge would be far off.
        edge = tPlatformClock::now();
        board->setLine(tLines::kPFI, 1, true);
    });
    EXPECT_NEAR(updates[0].time, edge, kMicrosecond);

    updates = runWithRoute("PFI2", "ao/SampleClock", [](tOutputBoard& board) {
        // The line rises in every even half, once in 10 ms, which makes ten clocks. From the first
        // to the tenth are nine periods, 90 ms; the task's own 1 ms interval plays no part.
        for (u32 half = 0; half < 20; ++half) {
            board.time.advance(5 * kMillisecond);
            board->setLine(tLines::kPFI, 2, half % 2 == 0);
        }
    });
    EXPECT_NEAR(updates[9].time - updates[0].time, 90 * kMillisecond, 10 * kMicrosecond);

    updates = runWithRoute("PFI3", "ao/PauseTrigger", [](tOutputBoard& board) {
        // The pause begins between two updates and lasts 10 ms, so the nine periods of 1 ms
        // stretch to 19 ms.
        board.time.advance(4'500 * kMicrosecond);
        board->setLine(tLines::kPFI, 3, false);
        board.time.advance(10 * kMillisecond);
        board->setLine(tLines::kPFI, 3, true);
    });
    EXPECT_NEAR(updates[9].time - updates[0].time, 19 * kMillisecond, kMicrosecond);
}

TEST(Generation, ACancelOrTheRemovalOfTheDeviceWakesTheWriterAndStopsTheBoard) {
    for (const tAOTask::tWay way : kBufferedWays)
        for (const bool isRemoved : {false, true}) {
            tOutputBoard board;
            tAOTask task(kDevice, {.way = way, .bufferSize = 20'000});
            prepare(task, 20'000);
            EXPECT_EQ(task.start(), 0);
            tStatus2 status;
            {
                // The write is five times as large as the buffer and has no time limit, so only
                // the cancel or the removal can end it. The braces destroy the worker before
                // commitCancel is called.
                const tWorker application(
                    [&] { EXPECT_EQ(task.writeRamp(100'000, kWaitForever), kStatusCancelled); });
                board.time.advance(10 * kMillisecond);
                if (isRemoved)
                    EXPECT_EQ(board.rig.stop(), 0);
                else
                    task.runtime->requestCancel(status);
            }
            task.runtime->commitCancel(status);
            EXPECT_EQ(status.code, 0);
            // The board has run for 10 ms at 10 us an update, hence at least 1000. Another 10 ms
            // without an update then show that the board itself has stopped, not just the writer.
            EXPECT_GE(task.checkRamp(board->takeUpdates()), 1000);
            board.time.advance(10 * kMillisecond);
            EXPECT_EQ(board->takeUpdates().size(), 0u);
        }
}

TEST(Generation, ADeviceMarkedAsSimulatedGoesThroughTheMotions) {
    // The rig gets no simulated board, so there are no updates to look at: what counts is that
    // each call succeeds and each run gives its one done event, also for the ways without a
    // buffer.
    tDriverRig rig;
    ASSERT_EQ(rig.start(), 0);
    for (const tAOTask::tWay way : {kOnDemand, kAllAtOnce, kSinglePoint, kByDMA, kByInterrupt}) {
        tAOTask task(kDevice, {.way = way, .bufferSize = 10, .isRegenerating = true});
        task.timing.noRuntimeControl = 1;
        prepare(task, 10);
        EXPECT_EQ(task.start(), 0);
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.takeDoneEvents(), tCodes{0}) << way;
        EXPECT_EQ(task.uncommit(), 0);
    }
}

TEST(Generation, AnInputRunsBesideItAndNeitherLosesASample) {
    tOutputBoard board;
    board->setRamp(true);
    for (const tAOTask::tWay way : kBufferedWays)
        for (const tAITask::tWay inputWay : {tAITask::kByDMA, tAITask::kByInterrupt}) {
            tAITask input(inputWay, 4, 3000);
            tAOTask task(kDevice, {.way = way, .channels = {0, 1}, .updates = 20'000});
            prepare(task, 20'000);
            EXPECT_EQ(input.bringUp(), 0);
            EXPECT_EQ(input.commit(), 0);
            // The input starts first and is read only after the whole output run, so its samples
            // have to be collected by interrupts or DMA that compete with those of the output.
            EXPECT_EQ(input.start(), 0);
            expectWholeRun(*board.board, task);
            EXPECT_EQ(input.readRamp(3000), 3000u);
            EXPECT_EQ(input.stop(), 0);
        }
}

}  // namespace
}  // namespace nSylR100
