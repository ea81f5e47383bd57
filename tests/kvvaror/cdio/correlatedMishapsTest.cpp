/*
 * Drives correlated input and output tasks into trouble: full or empty buffers, forced board
 * faults, late interrupts, stops that race with the last clock, codes out of order, and calls from
 * other threads. Most tests commit a task, clock the simulated board by hand, provoke the trouble,
 * and compare the returned codes and events with the expected ones. Several then use the fixture's
 * echo check on the same tasks, to prove that nothing of the failed run is left. Times are
 * simulated or short sleeps, so the order of clocks, faults and stops within a test matters.
 */
#include "correlatedFixture.h"
#include "kvbufp/tNotice.h"
#include "kvchipp/runAtomically.h"
#include "kvvarop/cdio/interruptTaps.h"

namespace nSylR100 {
namespace {

// ---- Runs that go wrong. Each is told once, and the next run is clean

TEST_F(Correlated, NobodyReads) {
    for (const tWay way : kBufferedWays) {
        SCOPED_TRACE(way);
        tCorrelatedTask output(kDevice, {.isOutput = true, .total = 6000}),
            input(kDevice, {.way = way, .bufferSize = 3000});
        const tBytes pattern = makePattern(6000), echo = echoOf(pattern, 0);
        // The loss happens at different places. With DMA a full buffer leaves samples in the FIFO
        // until that overflows; with interrupts the handler still fetches them, and the buffer
        // refuses them.
        const i32 code = way == kByDMA ? kStatusFIFOOverflow : kStatusSamplesRefused;
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(input.commit(), 0);
        ASSERT_EQ(output.write(pattern).code, 0);
        ASSERT_EQ(output.start(), 0);
        ASSERT_EQ(input.start(), 0);
        tick(6000);
        // The 3000 samples that found room come first, and the code comes with them in the same
        // read.
        EXPECT_EQ(input.read(6000), (tReading{firstOf(echo, 3000), code}));
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(input.takeEvents(), failedWith(code));

        // Started again without a new commit. The output has ended but its last level stays on the
        // lines, and the wires repeat the low four lines in the high four: a last sample of 0x5
        // reads as 0x55, which is the factor 0x11.
        ASSERT_EQ(input.start(), 0);
        tick(1024);
        EXPECT_EQ(input.read(1024), (tReading{tBytes(1024, pattern.back() * 0x11), 0}));
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(input.takeEvents(), kDone);
    }
}

TEST_F(Correlated, NobodyWrites) {
    for (const tWay way : kBufferedWays) {
        SCOPED_TRACE(way);
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = 5000}),
            input(kDevice, {.total = 5000});
        const tBytes pattern = makePattern(3000);
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(input.commit(), 0);
        ASSERT_EQ(output.write(pattern).code, 0);
        board->takeDigitalOutput();
        ASSERT_EQ(output.start(), 0);
        tick(3100);
        const tBytes putOut = board->takeDigitalOutput();
        // DMA puts out each of the 3000 samples before the FIFO runs dry. With interrupts the run
        // can end earlier, when a refill finds too few samples, so what did come out must merely
        // be the beginning of the pattern.
        EXPECT_EQ(putOut, firstOf(pattern, way == kByDMA ? 3000 : putOut.size()));
        // Early in each way, since 5000 samples were wanted and 3000 were written.
        EXPECT_EQ(output.stop(), kWarningStoppedEarly);
        EXPECT_EQ(output.takeEvents(),
                  failedWith(way == kByDMA ? kStatusFIFOUnderflow : kStatusNoSamplesToGenerate));
        expectEcho(output, input, 1);
    }
}

TEST_F(Correlated, ABufferThatIsShortBeforeTheStartFailsIt) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kByInterruptAtHalf, .total = 3000}),
        input(kDevice, {.total = 3000});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(input.commit(), 0);
    // 10 samples of 3000 are too few for the filling that comes before the first clock.
    ASSERT_EQ(output.write(makePattern(10)).code, 0);
    // The codes are sent one by one instead of through start(), so that the test can see which
    // step reports the shortage.
    EXPECT_EQ(output.control(output.kTap, nKvRt100::kControlArm), 0);
    EXPECT_EQ(output.control(output.kFIFO, nKvRt100::kControlArm), 0);
    // Leaves time for the interrupt that the arm sets off. It meets the short buffer, and the
    // start of the tap then has to tell of it.
    tThreadUtility::sleep(1);
    EXPECT_EQ(output.control(output.kStream, nKvRt100::kControlStart), 0);
    EXPECT_EQ(output.control(output.kTap, nKvRt100::kControlStart), kStatusNoSamplesToGenerate);
    // The run never got going, so the stop has nothing to cut short and gives no warning.
    EXPECT_EQ(output.stop(), 0);
    // Takes the events of the failed start away, as the echo check expects none before its last
    // sample.
    output.takeEvents();
    expectEcho(output, input, 1);
}

TEST_F(Correlated, FaultsOfTheBoardAndEarlyStops) {
    // A case without a fault is a plain early stop. Its code is what a read returns after that
    // stop; for an output without a fault the code is not compared.
    struct tCase {
        bool isOutput;
        std::optional<tFault> fault;
        i32 code;
    };
    constexpr tCase kCases[] = {{false, tFault::kDIOverrun, kStatusDigitalInputOverrun},
                                {true, tFault::kDOOverrun, kStatusDigitalOutputOverrun},
                                {false, tFault::kDIOverflow, kStatusFIFOOverflow},
                                {true, tFault::kDOUnderflow, kStatusFIFOUnderflow},
                                {false, {}, kWarningStoppedEarly},
                                {true, {}, kWarningStoppedEarly}};
    for (const tWay way : kBufferedWays) {
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = 1100}),
            input(kDevice, {.way = way, .total = 1100});
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(input.commit(), 0);
        for (const auto& [isOutput, fault, code] : kCases) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", output " << isOutput << ", " << code);
            tCorrelatedTask& task = isOutput ? output : input;
            if (isOutput) {
                ASSERT_EQ(output.write(makePattern(1100)).code, 0);
            }
            ASSERT_EQ(task.start(), 0);
            // Half of the 1100 samples, so the run is unfinished in each case, with or without a
            // fault.
            tick(550);
            if (fault) {
                board->force(*fault);
                // The fault is told without waiting for a stop.
                EXPECT_EQ(task.takeEvents(), failedWith(code));
            }
            // The first stop warns even when a fault has already ended the run; the second finds
            // nothing left to stop.
            EXPECT_EQ(task.stop(), kWarningStoppedEarly);
            EXPECT_EQ(task.stop(), 0);
            // The events of a fault were taken above and must not come twice. A plain stop tells
            // of its end here.
            EXPECT_EQ(task.takeEvents(20), fault ? tEvents() : kDone);
            if (!isOutput) {
                // The reason outlives the stop, so a reader who comes late still learns it.
                EXPECT_EQ(input.read(1100).code, code);
            }
            expectEcho(output, input, 1);
        }
    }
}

// These words allow 512 samples in one interrupt.
TEST_F(Correlated, AnInterruptThatWouldNotEndEndsTheRun) {
    tCorrelatedTask input(kDevice, {.way = kByInterruptAtEach, .fifoSize = 256}),
        output(kDevice, {.isOutput = true, .way = kByInterruptAtEach, .fifoSize = 256});
    ASSERT_EQ(input.commit() | input.start(), 0);
    // The edges come in one burst, so the handler finds 1000 samples waiting. It serves 512, its
    // limit, and then ends the run; those 512 can still be read, and they are zero because the
    // lines are low.
    board->clock(nSimulation::tClock::kDI, 1000);
    EXPECT_EQ(input.read(1000), (tReading{tBytes(512), kStatusTooMuchAtOnce}));

    ASSERT_EQ(output.commit() | output.write(makePattern(3000)).code, 0);
    ASSERT_EQ(output.control(output.kTap, nKvRt100::kControlArm) |
                  output.control(output.kFIFO, nKvRt100::kControlArm),
              0);
    tThreadUtility::sleep(1);
    // An output can meet the limit before any clock: with 3000 samples written, filling the FIFO
    // takes more than 512 at once. The start of the tap reports it.
    EXPECT_EQ(output.control(output.kTap, nKvRt100::kControlStart), kStatusTooMuchAtOnce);
}

// Nothing is served while the edges come: the FIFO overflows, but behind the last sample that is wanted.
TEST_F(Correlated, AnOverflowBehindTheTotalIsNoLoss) {
    // The FIFO holds 2047 samples, so the 1500 wanted ones are in it before the overflow, and the
    // later 1500 edges can spoil none of them.
    tCorrelatedTask input(kDevice, {.way = kByInterruptAtHalf, .total = 1500});
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.start(), 0);
    board->clock(nSimulation::tClock::kDI, 3000);
    EXPECT_EQ(input.read(1500), (tReading{tBytes(1500), 0}));
    EXPECT_EQ(input.stop(), 0);
}

// The last clock comes between any two accesses of the stop.
TEST_F(Correlated, AStopOfAnOutputIsEarlyOnlyWhenASampleIsLeft) {
    for (const tWay way : kBufferedWays) {
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = 10});
        ASSERT_EQ(output.commit(), 0);
        // Each round shifts the last clock by another step, so that over 20 rounds it falls at
        // different points of the stop.
        for (u64 delay = 0; delay < 10'000; delay += 500) {
            ASSERT_EQ(output.write(makePattern(10)).code, 0);
            ASSERT_EQ(output.start(), 0);
            // The record is emptied before the clocks, because its size decides below which code
            // is right.
            board->takeDigitalOutput();
            tick(9);
            i32 code = 0;
            {
                const tWorker clock([&] {
                    tTimerTimeWasterSpin().sleep(delay);
                    tick(1);
                });
                code = output.stop();
            }
            // The board is the judge: 10 samples put out mean a complete run and 0, while 9 mean
            // that the stop came first and must warn.
            EXPECT_EQ(code, board->takeDigitalOutput().size() == 10 ? 0 : kWarningStoppedEarly)
                << way << ", " << delay;
        }
    }
}

// The thread that would tell of the last sample is busy with something else.
TEST_F(Correlated, AStopRightAfterTheLastSampleOfAnInputIsNotEarly) {
    // Once posted, its tell() holds up the thread that runs it for a while, so the news of the
    // last sample has to queue behind it.
    struct tBusy : nKvBufR100::tNotice {
        using tNotice::close, tNotice::open, tNotice::post;
        void tell() override { tThreadUtility::sleep(5); }
    } busy;
    tStatus2 status;
    busy.open(status);
    tCorrelatedTask input(kDevice, {.total = 10});
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.start(), 0);
    busy.post();
    board->clock(nSimulation::tClock::kDI, 10);
    // The stop has to find out for itself that the total was reached, as it cannot rely on having
    // been told.
    EXPECT_EQ(input.stop(), 0);
    // One sample more than the total is asked for, which shows both that the ten are complete and
    // that the run has ended.
    EXPECT_EQ(input.read(11), (tReading{tBytes(10), kStatusRunHasEnded}));
    busy.close();
}

// The reader makes room, and DMA goes on behind the gap, long before the interrupt comes.
TEST_F(Correlated, NothingFromBehindAGapIsReadHoweverLateTheInterrupt) {
    for (const bool isOverrun : {false, true}) {
        SCOPED_TRACE(isOverrun);
        tCorrelatedTask output(kDevice, {.isOutput = true, .total = 9000}),
            input(kDevice, {.bufferSize = 3000});
        const tBytes pattern = makePattern(9000), echo = echoOf(pattern, 0);
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(input.commit(), 0);
        ASSERT_EQ(output.write(pattern).code, 0);
        ASSERT_EQ(output.start(), 0);
        ASSERT_EQ(input.start(), 0);
        // So long that the interrupt cannot report the fault while the test reads. The input must
        // notice the gap without it.
        board->setInterruptLatency(10'000'000'000);
        // Without a reader, 3000 samples fit in the buffer and 2047 in the FIFO, so the first lost
        // sample is the one after 5047. With the overrun the gap comes where the fault is forced,
        // after 1000.
        const u32 beforeGap = isOverrun ? 1000 : 3000 + 2047;
        tick(beforeGap);
        if (isOverrun)
            board->force(tFault::kDIOverrun);
        else
            tick(100);
        // This read frees space, and DMA can then move samples that arrived behind the gap into
        // the buffer.
        tBytes got = input.read(isOverrun ? 500 : 3000).bytes;
        tick(500);
        // Asks for far more than can be valid, so the read has to stop by itself at the gap.
        const tReading rest = input.read(9000, 50);
        got.insert(got.end(), rest.bytes.begin(), rest.bytes.end());
        EXPECT_EQ(rest.code, isOverrun ? kStatusDigitalInputOverrun : kStatusFIFOOverflow);
        EXPECT_EQ(got, firstOf(echo, got.size()));
        // How many samples come is left open between two bounds: no fewer than the first read
        // asked for, and none from behind the gap.
        EXPECT_LE(got.size(), beforeGap);
        EXPECT_GE(got.size(), isOverrun ? 500u : 3000u);
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(input.takeEvents(), failedWith(rest.code));
        // Set back so that the tasks of this round end, and those of the next begin, with prompt
        // interrupts.
        board->setInterruptLatency(0);
    }
}

TEST_F(Correlated, ALateBusLosesNoInputThatTheFIFOHoldsAndTellsOfAllElse) {
    board->setInterruptLatency(1'000'000'000);
    // The FIFO's capacity and one more. During the stall nothing leaves the FIFO, so 2047 edges
    // just fit and 2048 lose a sample.
    for (const u32 edgesInStall : {2047, 2048}) {
        tCorrelatedTask input(kDevice, {.total = 3000});
        ASSERT_EQ(input.commit() | input.start(), 0);
        board->stallDMA(1'000'000);
        board->clock(nSimulation::tClock::kDI, edgesInStall);
        // Outlasts the stall, so DMA has emptied the FIFO before more edges come. 2047 + 1000
        // edges are then enough for the total of 3000.
        tThreadUtility::sleep(2);
        board->clock(nSimulation::tClock::kDI, 1000);
        const tReading got = input.read(3000);
        EXPECT_EQ(got.code, edgesInStall == 2047 ? 0 : kStatusFIFOOverflow);
        // Either the record is whole, or nothing beyond the 2047 samples before the loss is given.
        EXPECT_TRUE(got.code == 0 ? got.bytes.size() == 3000 : got.bytes.size() <= 2047) << got.bytes.size();
    }
}

// The last samples of a record can still be on their way to memory when a fault behind them halts the run.
TEST_F(Correlated, AFaultBehindARecordThatComesWholeMeansNoWarning) {
    u32 whole = 0;
    // The seed varies the timing, so a single round may end either way. What must hold is that the
    // codes fit: ten samples go with 0 from both read and stop, fewer go with the overflow and a
    // warning.
    for (u64 seed = 0; seed < 50; ++seed) {
        SCOPED_TRACE(seed);
        board->setImperfections({.seed = seed, .accessTime = 40000, .bytesInChip = 64});
        tCorrelatedTask input(kDevice, {.total = 10});
        ASSERT_EQ(input.commit() | input.start(), 0);
        board->clock(nSimulation::tClock::kDI, 10);
        board->force(tFault::kDIOverflow);
        const tReading got = input.read(10);
        EXPECT_EQ(got.code, got.bytes.size() == 10 ? 0 : kStatusFIFOOverflow);
        EXPECT_EQ(input.stop(), got.code == 0 ? 0 : kWarningStoppedEarly);
        whole += got.code == 0;
    }
    // At least one round must have had a whole record, or the case in question was never tested.
    EXPECT_NE(whole, 0u);
}

// The clock is faster than the interrupt: the last sample is out, and one more edge has come, before the
// handler looks at what its refill has done.
TEST_F(Correlated, AnInterruptThatFindsTheClockBehindTheLastSampleEndsTheRunInDoubt) {
    // Takes the place of the sample buffer. Its transfer writes to the FIFO and then clocks the
    // board before it returns, which puts the edges between the refill and the handler's next
    // look.
    struct tSource final : nSylP100::tBaseCDOInterruptTap::iSource {
        u32 transfer(u32 bytes, tStatus2& status) override {
            constexpr u8 kSamples[3]{1, 2, 3};
            const u32 written = fifo->write(kSamples, bytes, status);
            board->clock(nSimulation::tClock::kDO, edges);
            return written;
        }
        // Keeps the reason of the end; end begins as 1 so that a clean end, 0, can be told from no
        // end at all.
        void stopTransfer(const tStatus2& reason, tStatus2&) override { end = reason.code; }

        nSylP100::tBaseCDOFIFO* fifo;
        nSimulation::tBoard* board;
        u32 edges = 0;
        // Written by the interrupt's thread and read by the test.
        std::atomic<i32> end = 1;
    } source;
    const tHeld<nSylP100::tBaseCDOFIFO> fifo("CDOFIFO", 0);
    const tHeld<nSylP100::tBaseCDOInterruptTap> tap("CDOInterruptTap", 0);
    source.fifo = fifo.operator->();
    source.board = board.get();
    // Of three samples, two are filled in ahead and one is left for the handler.
    tap->words = {.samplesPerInterrupt = 10,
                  .sampleMode = nSylP100::tCDIOSampleMode::kFinite,
                  .samplesPerTransfer = 1,
                  .totalSamples = 3,
                  .initialFill = 2};
    tStatus2 status;
    tap->attachObservers(source, status);
    fifo->commit(status);
    tap->arm(status);
    tap->startFIFO(status);
    // Set after the first filling, which must pass without a clock. When the handler then brings
    // the third sample, four edges follow: three take the samples and the fourth finds the FIFO
    // empty.
    source.edges = 4;
    // The arm takes old errors away, so the handler must not run before its end.
    nKvChip100::runAtomically(fifo->getBus(), status, [&] { fifo->arm(status); });
    tThreadUtility::sleep(1);
    // The run counts as ended without an error. That a clock came too many is told later, by
    // finish, as a warning.
    EXPECT_EQ(source.end, 0);
    EXPECT_EQ(status.code, 0);
    tap->finish(status);
    EXPECT_EQ(status.code, kWarningWriteLate);
    fifo->uncommit(status);
    tap->detachObservers(status);
}

TEST_F(Correlated, AnOutputShorterThanARequestTellsOfAnUnderflowToo) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .total = 20});
    ASSERT_EQ(output.commit() | output.write(makePattern(10)).code, 0);
    ASSERT_EQ(output.start(), 0);
    // The eleventh clock finds no sample. The ten written afterwards complete the total of 20, but
    // the run must still count as failed.
    tick(11);
    output.write(makePattern(10));
    tick(10);
    EXPECT_EQ(output.takeEvents(), failedWith(kStatusFIFOUnderflow));
}

TEST_F(Correlated, AnUnderflowIsNoCleanEndHoweverLateTheInterrupt) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .total = 1200});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(output.write(makePattern(1100)).code, 0);
    ASSERT_EQ(output.start(), 0);
    // Keeps the underflow from being reported before the missing samples have been written and
    // clocked.
    board->setInterruptLatency(100'000'000);
    // One edge more than the 1100 samples written. With the next 100 the total of 1200 does go
    // out, which must not hide the missed clock.
    tick(1101);
    ASSERT_EQ(output.write(makePattern(100)).code, 0);
    tThreadUtility::sleep(1);
    tick(100);
    EXPECT_EQ(output.takeEvents(), failedWith(kStatusFIFOUnderflow));
}

TEST_F(Correlated, AnOutputThatEndsBeforeTheInterruptOfItsFaultStillTellsOfIt) {
    struct tCase {
        // 0 gives the run no last sample; 5000 are then written, far more than the clocks take.
        u32 total;
        tFault fault;
        u32 edgesAfter;  // to the last sample, or one beyond it
        i32 code;
    };
    constexpr tCase kCases[] = {{0, tFault::kDOUnderflow, 0, kStatusFIFOUnderflow},
                                {0, tFault::kDOOverrun, 0, kStatusDigitalOutputOverrun},
                                {100, tFault::kDOOverrun, 50, kStatusDigitalOutputOverrun},
                                {100, tFault::kDOOverrun, 51, kStatusDigitalOutputOverrun}};
    for (const tWay way : kBufferedWays) {
        for (const auto& [total, fault, edgesAfter, code] : kCases) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", " << code << ", edges " << edgesAfter);
            tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = total});
            ASSERT_EQ(output.commit() | output.write(makePattern(total != 0 ? total : 5000)).code, 0);
            ASSERT_EQ(output.start(), 0);
            tick(50);
            // From here the fault is known to the board, but its interrupt is held back until
            // after the stop.
            board->setInterruptLatency(100'000'000);
            board->force(fault);
            tick(edgesAfter);
            tThreadUtility::sleep(20);
            // Its result is not compared; what matters is that the events carry the fault's code.
            output.stop();
            EXPECT_EQ(output.takeEvents(), failedWith(code));
            board->setInterruptLatency(0);
            // Waits out the interrupt that was held back, so that it cannot reach the next round's
            // task.
            tThreadUtility::sleep(100);
        }
    }
}

TEST_F(Correlated, CodesOutOfOrderAreRefused) {
    tCorrelatedTask input(kDevice, {.way = kByDMA}), demand(kDevice, {.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(input.deploy(), 0);
    // Deployed but not yet reserved, the tap has nothing to commit.
    EXPECT_EQ(input.control(input.kTap, nKvRt100::kControlCommit), kStatusObjectMissing);
    tStatus2 status;
    input.runtime->reserve(status);
    board->setLogging(true);
    EXPECT_EQ(input.control(input.kTap, nKvRt100::kControlArm), kStatusObjectMissing) << "no channel yet";
    // An empty log proves that the refused arm did not touch the board.
    EXPECT_EQ(board->takeLog().size(), 0u);
    board->setLogging(false);
    ASSERT_EQ(input.commit(), 0);
    // A start needs an arm before it.
    EXPECT_EQ(input.control(input.kTap, nKvRt100::kControlStart), kStatusWrongState);
    // The FIFO knows the arm but has no start of its own.
    EXPECT_EQ(input.control(input.kFIFO, nKvRt100::kControlStart), kStatusNotSupported);
    EXPECT_EQ(input.deploy(), kStatusWrongState);
    ASSERT_EQ(demand.commit(), 0);
    // On demand there is nothing to arm, and samples are accepted after the start, not before.
    EXPECT_EQ(demand.control(demand.kTap, nKvRt100::kControlArm), kStatusNotSupported);
    EXPECT_EQ(demand.write(tBytes{1}), (tWriting{0, kStatusGenerationHasEnded})) << "the start would drop it";
}

// ---- From another thread

TEST_F(Correlated, ACancelOrARemovalWakesEveryBlockedCall) {
    for (const bool isRemoved : {false, true}) {
        for (const tWay way : kAllWays) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", removed " << isRemoved);
            // isSinglePoint makes a write on demand wait for clocks. Without it the samples would
            // go straight into the FIFO until it is full, and the writer would not block.
            tCorrelatedTask output(kDevice,
                                   {.isOutput = true, .way = way, .bufferSize = 3000, .isSinglePoint = true}),
                input(kDevice, {.way = way});
            const tBytes pattern = makePattern(9000);
            ASSERT_EQ(output.commit(), 0);
            ASSERT_EQ(input.commit(), 0);
            if (way != kOnDemand) {
                // Fills the buffer of 3000 completely, so that the writer below has to wait for
                // room.
                ASSERT_EQ(output.write(firstOf(pattern, 3000)).code, 0);
            }
            ASSERT_EQ(output.start(), 0);
            ASSERT_EQ(input.start(), 0);
            {
                const tWorker reader(
                    [&] { EXPECT_EQ(input.read(1, kWaitForever), (tReading{{}, kStatusCancelled})); });
                const tWorker writer(
                    [&] { EXPECT_EQ(output.write(pattern, kWaitForever).code, kStatusCancelled); });
                // Gives both threads time to block before they are woken.
                tThreadUtility::sleep(1);
                EXPECT_EQ(isRemoved ? driver.stop() : std::min(input.cancel(), output.cancel()), 0);
            }
            if (isRemoved) {
                // The next round needs the device back.
                ASSERT_EQ(driver.start(), 0);
            }
        }
    }
}

TEST_F(Correlated, TheRestOfAWriteOnDemandStaysOutOfTheNextRun) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(output.start(), 0);
    const tBytes pattern = makePattern(2);
    ASSERT_EQ(output.write(pattern), (tWriting{2, 0}));
    tStatus2 status;
    auto& stream = dynamic_cast<nKvStream100::iOutputStream&>(
        *output.runtime->getPrimitiveSupervisor(output.kTap, status));
    // Goes on with the write of this run, so its samples are taken; after a stop and a new start
    // the same call must bring 0.
    EXPECT_EQ(stream.continueWrite(2, 10, pattern.data(), status), 2u);
    output.stop();
    ASSERT_EQ(output.start(), 0);
    EXPECT_EQ(stream.continueWrite(2, 10, pattern.data(), status), 0u);
    EXPECT_EQ(status.code, kStatusGenerationHasEnded);
}

TEST_F(Correlated, AStopEndsAReadThatWaitsOnDemand) {
    tCorrelatedTask input(kDevice, {.way = kOnDemand, .total = 10});
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.start(), 0);
    tick(2);
    // Two of ten samples have come, so the read waits for the rest without a time limit. The stop
    // must wake it, and it returns the two with the code of an ended run.
    const tWorker reader(
        [&] { EXPECT_EQ(input.read(10, kWaitForever), (tReading{{0, 0}, kStatusRunHasEnded})); });
    tThreadUtility::sleep(1);
    EXPECT_EQ(input.stop(), kWarningStoppedEarly);
    EXPECT_EQ(input.takeEvents(), kDone);
}

// The FIFO runs empty, or a fault comes, at the moment of the stop: worker, secondary stage and task all go
// for the end.
TEST_F(Correlated, AStopMeetsThePollAndTheSecondaryStage) {
    const tBytes pattern = makePattern(2);
    for (const tWay way : {kByDMA, kByInterruptAtHalf, kOnDemand}) {
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = 2, .bufferSize = 2});
        ASSERT_EQ(output.commit(), 0);
        // Ends at the first failure, as a thousand rounds would repeat the same message.
        for (u32 round = 0; round < 1000 && !HasFailure(); ++round) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", round " << round);
            // Each third round forces a fault, except on demand.
            const bool isFaulty = round % 3 == 0 && way != kOnDemand;
            // With two samples written, one edge leaves a sample, two are exact and three go one
            // beyond. For example round 4 gives 1 + 4 / 3 % 3 = 2, and round 7 gives 3. A faulty
            // round has one edge, so its stop is early.
            const u32 edges = isFaulty ? 1 : 1 + round / 3 % 3;
            if (way != kOnDemand) {
                ASSERT_EQ(output.write(pattern).code, 0);
            }
            ASSERT_EQ(output.start(), 0);
            if (way == kOnDemand) {
                ASSERT_EQ(output.write(pattern).code, 0);
            }
            // Even rounds move the time by 9'990'000 to 10'008'000, so the poll's look falls
            // shortly before, at or after the stop. Odd rounds leave it alone.
            if (round % 2 == 0)
                time.advance(9'990'000 + round % 20 * 1000);  // to the poll's second look
            board->clock(nSimulation::tClock::kDO, edges);
            if (isFaulty)
                board->force(tFault::kDOOverrun);
            EXPECT_EQ(output.stop(), edges < 2 ? kWarningStoppedEarly : 0);
            // Whoever gets to the end first, it is told once and with the right code.
            EXPECT_EQ(output.takeEvents(5), isFaulty ? failedWith(kStatusDigitalOutputOverrun) : kDone);
        }
    }
}

}  // namespace
}  // namespace nSylR100
