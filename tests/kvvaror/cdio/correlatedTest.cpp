/*
 * Shows that correlated digital tasks do their normal work: input repeats output sample for sample
 * over wires, for each way of transfer, on a clock by hand and on the analog sample clock. Further
 * tests cover resident buffers, changed settings, tasks that share a port with others, and a FIFO
 * used directly. The last group goes through on-demand transfers, where reads and writes meet the
 * FIFO without a buffer and must count clocks that found no sample. Tests compare both what the
 * calls return and what the board put out.
 */
#include "correlatedFixture.h"
#include "kvvarop/cdio/baseFIFOs.h"
#include "kvvaror/settings/cdioSettings.h"

namespace nSylR100 {
namespace {

TEST_F(Correlated, InputRepeatsOutputOnExactlyAsManyEdges) {
    for (const tWay way : kAllWays) {
        // The totals lie around the FIFO's capacity of 2047: far below it, exactly at it, and
        // above it, where the buffer has to refill or drain it during the run.
        for (const u32 total : {2, 1000, 2047, 3071, 5000}) {
            // On demand the whole pattern is written before the first clock, so it has to fit in
            // the FIFO.
            if (way == kOnDemand && total > 2047)
                continue;
            SCOPED_TRACE(testing::Message() << "way " << way << ", total " << total);
            tCorrelatedTask output(kDevice,
                                   {.isOutput = true, .way = way, .total = total, .firstLevels = 0x9}),
                input(kDevice, {.way = way, .total = total});
            ASSERT_EQ(output.commit(), 0);
            EXPECT_EQ(getLevels(tLines::kPort), 0x99u);
            ASSERT_EQ(input.commit(), 0);
            expectEcho(output, input, 1);
            // A second run without a new commit. It begins with the levels the first one left,
            // which expectEcho reads for itself.
            expectEcho(output, input, 2);
            EXPECT_EQ(output.uncommit(), 0);
            EXPECT_EQ(input.uncommit(), 0);
        }
    }
}

// This clock goes on after the last sample.
TEST_F(Correlated, InputRepeatsOutputOnTheAnalogSampleClock) {
    for (const tWay way : kBufferedWays) {
        for (const u32 total : {2, 1000, 2047, 3071, 5000}) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", total " << total);
            tAITask analog(tAITask::kByDMA, 1, 0);
            tCorrelatedTask output(kDevice,
                                   {.isOutput = true, .way = way, .total = total, .clock = "ai/SampleClock"});
            tCorrelatedTask input(kDevice, {.way = way, .total = total, .clock = "ai/SampleClock"});
            const tBytes pattern = makePattern(total);
            ASSERT_EQ(analog.bringUp(), 0);
            ASSERT_EQ(analog.commit(), 0);
            ASSERT_EQ(output.commit(), 0);
            ASSERT_EQ(input.commit(), 0);
            ASSERT_EQ(output.write(pattern).code, 0);
            ASSERT_EQ(output.start(), 0);
            ASSERT_EQ(input.start(), 0);
            // The analog task makes the clock, so it starts last. Were it first, the other two
            // could miss edges, and each could miss a different number of them.
            ASSERT_EQ(analog.start(), 0);
            EXPECT_EQ(input.read(total), (tReading{echoOf(pattern, 0), 0}));
            EXPECT_EQ(input.takeEvents(), kDone);
            EXPECT_EQ(output.takeEvents(), kDone);
            // The clock has gone on, but the last sample must still stand on the lines.
            EXPECT_EQ(getLevels(tLines::kPort) & 0x0F, pattern.back());
            EXPECT_EQ(output.stop(), 0);
            EXPECT_EQ(input.stop(), 0);
        }
    }
}

TEST_F(Correlated, ResidentSamplesRepeatUntilTheStop) {
    for (const tWay way : kBufferedWays) {
        SCOPED_TRACE(way);
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .bufferSize = 10, .isResident = true});
        const tBytes pattern = makePattern(10);
        tBytes expected;
        // 2505 clocks are 250 passes through the ten samples and half of another, so the stop
        // falls in the middle of the buffer.
        for (u32 n = 0; n < 2505; ++n)
            expected.push_back(pattern[n % 10]);
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(output.write(pattern).code, 0);
        // The second run writes nothing and must begin at the first sample again, not at the sixth
        // where the first run stopped.
        for (u32 run = 0; run < 2; ++run) {
            board->takeDigitalOutput();
            ASSERT_EQ(output.start(), 0);
            tick(2505);
            EXPECT_EQ(output.takeEvents(25), tEvents());
            EXPECT_EQ(output.stop(), 0);
            // Clocks after the stop must not put anything out, or the record would be longer than
            // expected.
            tick(5);
            EXPECT_EQ(board->takeDigitalOutput(), expected);
            EXPECT_EQ(output.takeEvents(), kDone);
        }
    }
}

TEST_F(Correlated, NewWordsCountWithoutANewLink) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kByInterruptAtHalf}),
        input(kDevice, {.way = kByInterruptAtHalf});
    for (tCorrelatedTask* task : {&output, &input}) {
        ASSERT_EQ(task->commit(), 0);
        ASSERT_EQ(task->uncommit(), 0);
        // Changed between uncommit and the next commit. Deploying again hands over the new total,
        // and the echo check would fail on any other number of edges.
        task->plan.total = 1500;
        ASSERT_EQ(task->deploy(), 0);
        ASSERT_EQ(task->commit(), 0);
    }
    expectEcho(output, input, 0);
}

TEST(CorrelatedLines, LeaveTheOtherLinesAlone) {
    tDigitalBoard rig;
    tStaticTask neighbour(kDevice, kPortSupervisor, 0, 0xC0, nKvDigP100::kLineModeOutput);
    ASSERT_EQ(neighbour.commit(), 0);
    ASSERT_EQ(neighbour.write(0x40), 0);
    {
        tCorrelatedTask output(kDevice,
                               {.isOutput = true, .way = kOnDemand, .lines = 0x03, .firstLevels = 0x02});
        ASSERT_EQ(output.commit(), 0);
        // 0x40 is the neighbour's and 0x02 the new task's first level.
        EXPECT_EQ(rig.getLevels(tLines::kPort), 0x42u);
        ASSERT_EQ(output.start(), 0);
        EXPECT_EQ(output.control(output.kLines, nKvDigR100::kControlDeselectLines, 0x01), 0);
        EXPECT_EQ(output.control(output.kLines, nKvDigR100::kControlSelectLines, 0x01), 0);
        EXPECT_EQ(output.write(tBytes{0x81, 0x83}).code, 0);
        rig.board->clock(nSimulation::tClock::kDO, 1);
        EXPECT_EQ(rig.getLevels(tLines::kPort), 0x41u) << "line 1 still follows the FIFO";
        rig.board->clock(nSimulation::tClock::kDO, 1);
    }
    // Forgets the falling edges so far, so that the check at the end covers just the next task's
    // commit and the neighbour's write.
    rig.takeFallingEdges(tLines::kPort);
    tCorrelatedTask next(kDevice, {.isOutput = true, .way = kOnDemand, .lines = 0x0C, .firstLevels = 0x04});
    ASSERT_EQ(next.commit(), 0);
    EXPECT_EQ(neighbour.write(0xC0), 0);
    // Made of 0xC0 from the neighbour, 0x04 from the new task and 0x03, the levels left behind by
    // the task that has gone.
    EXPECT_EQ(rig.getLevels(tLines::kPort), 0xC7u)
        << "the lines that the last task has left keep their levels";
    EXPECT_EQ(rig.takeFallingEdges(tLines::kPort), 0u);
}

// A simulated board samples every line, so only the stores tell.
TEST(CorrelatedLines, AreNamedToTheBoardWhileTheyAreSampled) {
    tDigitalBoard rig;
    rig.board->setLogging(true);
    // The task is a temporary and is gone after this statement; the log keeps its stores.
    ASSERT_EQ(tCorrelatedTask(kDevice, {.way = kOnDemand, .lines = 0x30}).commit(), 0);
    EXPECT_EQ(findLastWrite(0x230, rig.board->takeLog()), 0x30);
    tStaticTask next(kDevice, kPortSupervisor, 0, 0x10, nKvDigP100::kLineModeOutput);
    ASSERT_EQ(next.commit(), 0);
    EXPECT_EQ(findLastWrite(0x230, rig.board->takeLog()), 0x20);
}

// A task of change detection holds the port's latch, which has other levels than the pins.
TEST(CorrelatedLines, KeepTheirLevelsBesideLatchedOnes) {
    tDigitalBoard rig;
    ASSERT_EQ(tCorrelatedTask(kDevice, {.isOutput = true, .lines = 0x03, .firstLevels = 0x03}).commit(), 0);
    tCorrelatedTask next(kDevice, {.isOutput = true, .lines = 0x0C});
    ASSERT_EQ(next.deploy() | next.bringUp(), 0);
    tStaticTask latched(kDevice, kPortSupervisor, 0, 0xF0, nKvDigP100::kLineModeInput);
    tStatus2 status;
    // Makes the static task use the latch instead of reading the pins directly.
    latched.lines.setPrimitiveIdentifier({kDevice, "ImmedDigLatchingPrim", 0}, status);
    ASSERT_EQ(latched.commit(), 0);
    ASSERT_EQ(next.commit(), 0);
    EXPECT_EQ(rig.getLevels(tLines::kPort), 0x03u);
}

TEST(CorrelatedFIFO, TellsAnObserverWhenItsLastSampleIsOut) {
    struct : nSylP100::tCDIOInterrupt::iObserver {
        // Pausing keeps the interrupt quiet after its first report. The return of 1 is followed by
        // a call of deferredNotify, which does the counting.
        u32 notify(nSylP100::tCDIOInterrupt& interrupt, tStatus2&) override {
            interrupt.pause();
            return 1;
        }
        void deferredNotify(nSylP100::tCDIOInterrupt&, tStatus2&) override { ++calls; }
        std::atomic<u32> calls = 0;
    } observer;
    tDigitalBoard rig;
    const tHeld<nSylP100::tBaseCDOFIFO> fifo("CDOFIFO", 0);
    tStatus2 status;
    fifo->empty.addObserver(observer, status);
    fifo->commit(status);
    fifo->clear(status);
    fifo->write(makePattern(2).data(), 2, status);
    // Enabled after the write, so that the observer hears of these two samples and not of the
    // empty FIFO before them.
    fifo->empty.enable(status);
    // Each strobe takes one of the two samples: the first leaves one and must stay silent, the
    // second takes the last.
    for (const u32 calls : {0, 1}) {
        fifo->strobe(status);
        tThreadUtility::sleep(1);
        EXPECT_EQ(observer.calls, calls);
    }
    fifo->uncommit(status);
    fifo->empty.removeObserver(observer);
    EXPECT_EQ(status.code, 0);
}

// ---- On demand

TEST_F(Correlated, AFullFIFOCountsWhatItTookAndAReadNeedsAClock) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand}), input(kDevice, {.way = kOnDemand});
    // One sample more than the FIFO holds.
    const tBytes pattern = makePattern(2048);
    for (tCorrelatedTask* task : {&output, &input}) {
        ASSERT_EQ(task->commit(), 0);
        ASSERT_EQ(task->start(), 0);
    }
    EXPECT_EQ(output.write(pattern), (tWriting{2047, kStatusFIFOFull}));
    EXPECT_EQ(input.read(1, 2), (tReading{{}, kStatusTimeout}));
    // Asking for nothing succeeds at once, even where a read of one sample times out.
    EXPECT_EQ(input.read(0), tReading());
    tick(3);
    // A timeout still hands over what has come, here three of five.
    EXPECT_EQ(input.read(5, 2), (tReading{firstOf(echoOf(pattern, 0), 3), kStatusTimeout}));
    // The input FIFO was just emptied, so 2048 edges overfill it by one. The output still has 2044
    // samples then, and its own state plays no part.
    tick(2048);
    EXPECT_EQ(input.read(5), (tReading{{}, kStatusFIFOOverflow}));
    board->force(tFault::kDIOverrun);
    EXPECT_EQ(input.read(5), (tReading{{}, kStatusDigitalInputOverrun}));
}

TEST_F(Correlated, AWriteWarnsOfClocksThatFoundNoSampleSinceTheFirst) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(output.commit() | output.start(), 0);
    // Each number is the edges before a write of two samples. Three before the first write do not
    // count, two match the samples exactly, and three later on leave one clock without a sample,
    // which gives the warning. The next write starts from a clean count.
    for (const auto& [edges, code] : {std::pair{3u, 0}, {2u, 0}, {3u, kWarningWriteLate}, {1u, 0}}) {
        tick(edges);
        EXPECT_EQ(output.write(tBytes{1, 2}), (tWriting{2, code})) << edges;
    }
    board->force(tFault::kDOOverrun);
    EXPECT_EQ(output.write(tBytes{1, 2}), (tWriting{0, kStatusDigitalInputOverrun}));
}

TEST_F(Correlated, AWriteThatFailsLeavesTheWarningToTheStop) {
    for (const auto& [edges, code] : {std::pair{2u, 0}, {3u, i32{kWarningWriteLate}}}) {
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand});
        ASSERT_EQ(output.commit() | output.start(), 0);
        ASSERT_EQ(output.write(tBytes{1, 2}).code, 0);
        tick(edges);
        // The write has an error of its own to return, so the missed clock cannot be told here and
        // is kept for the stop.
        EXPECT_EQ(output.write(makePattern(2048)), (tWriting{2047, kStatusFIFOFull}));
        EXPECT_EQ(output.stop(), code);
    }
    tCorrelatedTask unwritten(kDevice, {.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(unwritten.commit() | unwritten.start(), 0);
    // Clocks before any sample was accepted are not late ones, so the stop below returns 0.
    tick(3);
    board->force(tFault::kDOOverrun);
    EXPECT_EQ(unwritten.write(tBytes{1}), (tWriting{0, kStatusDigitalInputOverrun}));
    EXPECT_EQ(unwritten.stop(), 0);
}

TEST_F(Correlated, KeepsTheNewestSamples) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand}),
        input(kDevice, {.way = kOnDemand, .isSinglePoint = true});
    const tBytes pattern = makePattern(20), echo = echoOf(pattern, 0);
    for (tCorrelatedTask* task : {&output, &input}) {
        ASSERT_EQ(task->commit(), 0);
        ASSERT_EQ(task->start(), 0);
    }
    ASSERT_EQ(output.write(pattern).code, 0);
    tick(10);
    EXPECT_EQ(input.read(0), tReading());
    // Of ten waiting samples the newest three are given, echo[7] to echo[9], and the warning tells
    // that older ones were passed over.
    EXPECT_EQ(input.read(3), (tReading{{echo[7], echo[8], echo[9]}, kWarningLate}));
    tick(1);
    // The one new sample was read in time, so the warning does not come again.
    EXPECT_EQ(input.read(1), (tReading{{echo[10]}, 0}));
}

TEST_F(Correlated, TimeStampsFollowTheSamplesThatWereRead) {
    struct : nKvStream100::iTimingListener {
        void setFirstSampleTime(const tHostTimeAbsolute& time, tStatus2&) override { firsts.push_back(time); }
        void setSamplePeriod(const tHostTimeAbsolute& time, tStatus2&) override { period = time; }
        std::vector<tHostTimeAbsolute> firsts;
        tHostTimeAbsolute period;
    } times;
    tCorrelatedTask input(kDevice, {.way = kOnDemand});
    tCDIImmediateTapSettings tap;
    tap.primitiveId = {kDevice, "CDIImmediateTap", 0};
    tap.sampleMode = tCDIOSampleMode::kContinuous;
    tap.samplePeriod = tHostTimeAbsolute::fromCount(1, kTimeMilliseconds, nullptr);
    ASSERT_EQ(input.commit(), 0);
    // Files the tap's settings again after the commit, now with a sample period. This has to
    // happen before the start for the time stamps to follow it.
    ASSERT_EQ(input.file(input.kTap, tap, "nSylR100::tBaseCDIImmediateTapSupervisor"), 0);
    ASSERT_EQ(input.start(), 0);
    // The middle read finds nothing. The largest count, five, is also the size of the array.
    for (const u32 edges : {3, 0, 5}) {
        tick(edges);
        tStatus2 status;
        u8 samples[5];
        auto* const stream = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
                                 input.runtime->getPrimitiveSupervisor(input.kTap, status))
                                 ->getInputStream(status);
        EXPECT_EQ(stream->read(5, 0, samples, nullptr, &times, status), edges);
    }
    // The empty read reports no time, so three reads give two.
    ASSERT_EQ(times.firsts.size(), 2u);
    EXPECT_EQ(times.period.words, tap.samplePeriod.words);
    // The second time follows from the three samples read before it, not from the moment of the
    // read.
    EXPECT_EQ(times.firsts[1].words, times.firsts[0].getLater(tap.samplePeriod, 3).words);
}

TEST_F(Correlated, APacedWriteWaitsForEachClock) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand, .isSinglePoint = true});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(output.start(), 0);
    board->takeDigitalOutput();
    EXPECT_EQ(output.write(tBytes{1}), (tWriting{1, 0}));
    EXPECT_EQ(output.write(tBytes{2}), (tWriting{1, 0}));
    // No clock has come by hand yet: the second write itself sent the first sample out to make its
    // own the next one.
    EXPECT_EQ(board->takeDigitalOutput(), tBytes{1}) << "pushed out by the next";
    // The first edge takes the 2 and the other finds nothing, so the next write is late.
    tick(2);
    EXPECT_EQ(output.write(tBytes{3}), (tWriting{1, kWarningWriteLate}));
    tick(1);
    {
        const tWorker clock([&] {
            tThreadUtility::sleep(1);
            tick(1);
            tick(1);
        });
        // The 4 goes in at once, and each of the worker's two clocks makes way for one more. The 7
        // would need a third clock, so the write times out after three samples, with the 6 still
        // waiting in the FIFO.
        EXPECT_EQ(output.write(tBytes{4, 5, 6, 7}, 5), (tWriting{3, kStatusTimeout}));
    }
    EXPECT_EQ(board->takeDigitalOutput(), (tBytes{2, 3, 4, 5}));
}

}  // namespace
}  // namespace nSylR100
