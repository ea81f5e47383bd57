/*
 * Runs clocked digital outputs and inputs on a simulated board and checks the bytes, codes and
 * events that come back. A test describes a task by a plan, commits it, starts it, gives clock
 * edges and compares what the input has read with what the output was given. Buffered outputs are
 * written before the start, outputs on demand after it. The fixture's expectEcho is one clean run
 * of an output and an input that are both committed; many tests of failures end with it, to show
 * that the same tasks work again without a new commit.
 */
#include "kvbufp/tNotice.h"
#include "kvhostp/iDeviceTree.h"
#include "kvvarop/cdio/baseFIFOs.h"
#include "kvvaror/settings/cdioSettings.h"
#include "tDigitalBoard.h"

namespace nSylR100 {
namespace {

using tWay = tCorrelatedTask::tWay;
using enum tCorrelatedTask::tWay;
using nSimulation::tFault;

// The ways that take a write before the start. On demand is left out, since there such a write is
// refused and the order of the calls has to be another one.
constexpr tWay kBufferedWays[] = {kByDMA, kByInterruptAtHalf, kByInterruptAtEach};
constexpr tWay kAllWays[] = {kByDMA, kByInterruptAtHalf, kByInterruptAtEach, kOnDemand};

// A failed run gives exactly these two events in this order: the code comes with the status, and
// the done event that follows carries 0. Comparing the whole list also catches a failure that is
// told twice.
tEvents failedWith(i32 code) {
    return {{nKvRt110::kActionStatus, code}, {nKvRt110::kActionDone, 0}};
}

// The count is cut to the size, so a count that is too large gives all the bytes and does not run
// past the end.
tBytes firstOf(const tBytes& bytes, std::size_t count) {
    return {bytes.begin(), bytes.begin() + std::min(count, bytes.size())};
}

// Lines 0 to 3 are wired to lines 4 to 7, and PFI1 is a clock in the test's hand.
class Correlated : public testing::Test, protected tDigitalBoard {
  protected:
    // The rig is a base class and so is up before this body runs; the search for the driver's node
    // depends on that. Googletest makes a new fixture for each test, so wiring and limit are set
    // anew each time.
    Correlated() {
        wireLowLinesToHigh(*board);
        iDevice* const node = iDeviceTree::getDeviceTree()->findNode(tDriverRig::kID, nullptr);
        iBus* const bus = node->getBus(nullptr);
        // The bus is fetched only to set this limit and is given back right after, so that each
        // getBus has its releaseBus.
        nKvHostSim::setInterruptRoundLimit(*bus, 100'000);
        node->releaseBus(bus, nullptr);
    }

    // These edges step the output and the input together, as both follow the same line. Tests that
    // call board->clock instead name one clock.
    void tick(u32 edges) { tickByHand(*board, edges); }

    // Both are committed. The output's last sample goes out with the last edge, and no edge follows it.
    void expectEcho(tCorrelatedTask& output, tCorrelatedTask& input, u32 seed) {
        // The total comes from the plan at the moment of the call, so a test may change the plan
        // between two commits and still use this helper.
        const u32 total = output.plan.total;
        const tBytes pattern = makePattern(total, seed);
        // The input first sees the levels from before the run, which the last run may have left,
        // so the expected echo has to start from them. The upper four lines only mirror the lower
        // ones: 0x99 gives 0x9 here.
        const u8 before = getLevels(tLines::kPort) & 0x0F;
        // Drops what earlier runs have put out, so that the comparison with the pattern below
        // covers this run alone.
        board->takeDigitalOutput();
        if (output.plan.way != kOnDemand) {
            // A failed ASSERT leaves only this helper; the test that called it goes on with its
            // next line.
            ASSERT_EQ(output.write(pattern), (tWriting{total, 0}));
        }
        ASSERT_EQ(input.start(), 0);
        ASSERT_EQ(output.start(), 0);
        if (output.plan.way == kOnDemand) {
            ASSERT_EQ(output.write(pattern), (tWriting{total, 0}));
        }
        // One sample is left after these edges. With a total of 2 this is a single edge, and an
        // output that told of its end when its buffer ran empty, and not when the last sample was
        // out, would be caught here.
        tick(total - 1);
        EXPECT_EQ(output.takeEvents(25), tEvents()) << "its last sample is not out";
        tick(1);
        EXPECT_EQ(input.read(total), (tReading{echoOf(pattern, before), 0}));
        EXPECT_EQ(input.takeEvents(), kDone);
        EXPECT_EQ(output.takeEvents(), kDone);
        EXPECT_EQ(board->takeDigitalOutput(), pattern);
        // Both tasks have reached their total but are not stopped yet. A further read gives no
        // bytes and a further write takes none, each with its own code.
        EXPECT_EQ(input.read(1), (tReading{{}, -200278}));
        EXPECT_EQ(output.write(pattern), (tWriting{0, -200288}));
        // After a complete run a stop returns 0, whereas a stop before the total gives 200010. It
        // must not add a second done event either.
        EXPECT_EQ(output.stop(), 0);
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(output.takeEvents(1), tEvents());
        EXPECT_EQ(input.takeEvents(1), tEvents());
    }
};

TEST_F(Correlated, InputRepeatsOutputOnExactlyAsManyEdges) {
    for (const tWay way : kAllWays) {
        // The FIFO takes 2047 samples, as the on-demand tests show. The totals lie far below that,
        // exactly at it and above it, where a buffered run has to refill or empty the FIFO while
        // the edges come.
        for (const u32 total : {2, 1000, 2047, 3071, 5000}) {
            // On demand the whole pattern is written before the first edge, so it has to fit into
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
            // A second run on the same commit with another pattern. It starts from the levels that
            // the first has left, and any sample kept from the first run would spoil the echo.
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
            // The analog task owns the clock that both digital tasks follow, so it is started
            // last. Edges that came before both were running would shift the echo or be missed by
            // one of them.
            ASSERT_EQ(analog.start(), 0);
            EXPECT_EQ(input.read(total), (tReading{echoOf(pattern, 0), 0}));
            EXPECT_EQ(input.takeEvents(), kDone);
            EXPECT_EQ(output.takeEvents(), kDone);
            // Edges beyond the total change nothing: the lines keep the last sample.
            EXPECT_EQ(getLevels(tLines::kPort) & 0x0F, pattern.back());
            EXPECT_EQ(output.stop(), 0);
            EXPECT_EQ(input.stop(), 0);
        }
    }
}

// A resident buffer is written once and put out over and over, without an end of its own. That is
// why the stop returns 0 and not the code of an early stop.
TEST_F(Correlated, ResidentSamplesRepeatUntilTheStop) {
    for (const tWay way : kBufferedWays) {
        SCOPED_TRACE(way);
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .bufferSize = 10, .isResident = true});
        const tBytes pattern = makePattern(10);
        tBytes expected;
        // 2505 samples are 250 full rounds of the 10 and then 5 more, so the last one is
        // pattern[4].
        for (u32 n = 0; n < 2505; ++n)
            expected.push_back(pattern[n % 10]);
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(output.write(pattern).code, 0);
        // The second run has no new write. It must begin at pattern[0] again, although the first
        // one stopped in the middle of the buffer.
        for (u32 run = 0; run < 2; ++run) {
            board->takeDigitalOutput();
            ASSERT_EQ(output.start(), 0);
            tick(2505);
            EXPECT_EQ(output.takeEvents(25), tEvents());
            EXPECT_EQ(output.stop(), 0);
            // Edges after the stop must put out nothing; the comparison that follows would show
            // them as extra bytes.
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
        // The plan changes only after the uncommit, and a second deploy carries it to the tasks.
        // If the old total were still in force, the run of 1500 samples in expectEcho would not
        // end where it should.
        task->plan.total = 1500;
        ASSERT_EQ(task->deploy(), 0);
        ASSERT_EQ(task->commit(), 0);
    }
    expectEcho(output, input, 0);
}

TEST(CorrelatedLines, LeaveTheOtherLinesAlone) {
    // The rig is used without the fixture, so no line is wired to another and the upper lines are
    // free for the neighbour.
    tDigitalBoard rig;
    tStaticTask neighbour(kDevice, kPortSupervisor, 0, 0xC0, nKvDigP100::kLineModeOutput);
    ASSERT_EQ(neighbour.commit(), 0);
    ASSERT_EQ(neighbour.write(0x40), 0);
    {
        tCorrelatedTask output(kDevice,
                               {.isOutput = true, .way = kOnDemand, .lines = 0x03, .firstLevels = 0x02});
        ASSERT_EQ(output.commit(), 0);
        // 0x40 from the neighbour and 0x02 from the first levels.
        EXPECT_EQ(rig.getLevels(tLines::kPort), 0x42u);
        ASSERT_EQ(output.start(), 0);
        EXPECT_EQ(output.control(output.kLines, 256, 0x01), 0);
        EXPECT_EQ(output.control(output.kLines, 257, 0x01), 0);
        EXPECT_EQ(output.write(tBytes{0x81, 0x83}).code, 0);
        rig.board->clock(nSimulation::tClock::kDO, 1);
        EXPECT_EQ(rig.getLevels(tLines::kPort), 0x41u) << "line 1 still follows the FIFO";
        rig.board->clock(nSimulation::tClock::kDO, 1);
    }
    // Clears the record of falling edges, so that the check at the end sees only what the change
    // from one task to the next has caused.
    rig.takeFallingEdges(tLines::kPort);
    tCorrelatedTask next(kDevice, {.isOutput = true, .way = kOnDemand, .lines = 0x0C, .firstLevels = 0x04});
    ASSERT_EQ(next.commit(), 0);
    EXPECT_EQ(neighbour.write(0xC0), 0);
    EXPECT_EQ(rig.getLevels(tLines::kPort), 0xC7u)
        << "the lines that the last task has left keep their levels";
    EXPECT_EQ(rig.takeFallingEdges(tLines::kPort), 0u);
}

// A task of change detection holds the port's latch, which has other levels than the pins.
TEST(CorrelatedLines, KeepTheirLevelsBesideLatchedOnes) {
    tDigitalBoard rig;
    ASSERT_EQ(tCorrelatedTask(kDevice, {.isOutput = true, .lines = 0x03, .firstLevels = 0x03}).commit(), 0);
    tCorrelatedTask next(kDevice, {.isOutput = true, .lines = 0x0C});
    // The task is brought up before the latch is taken and committed after it, so the commit has
    // to find the present levels while the latch holds others.
    ASSERT_EQ(next.deploy() | next.bringUp(), 0);
    tStaticTask latched(kDevice, kPortSupervisor, 0, 0xF0, nKvDigP100::kLineModeInput);
    tStatus2 status;
    latched.lines.setPrimitiveIdentifier({kDevice, "ImmedDigLatchingPrim", 0}, status);
    ASSERT_EQ(latched.commit(), 0);
    ASSERT_EQ(next.commit(), 0);
    EXPECT_EQ(rig.getLevels(tLines::kPort), 0x03u);
}

TEST(CorrelatedFIFO, TellsAnObserverWhenItsLastSampleIsOut) {
    // The first notification pauses the interrupt, and only the deferred one is counted. The
    // counter is atomic because the test reads it while the notification may come on another
    // thread. The observer is declared before the rig and the FIFO and so outlives both.
    struct : nSylP100::tCDIOInterrupt::iObserver {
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
    fifo->empty.enable(status);
    // Two samples are in the FIFO. The first strobe leaves one, so there is no call yet; the
    // second empties it, which gives one call.
    for (const u32 calls : {0, 1}) {
        fifo->strobe(status);
        tThreadUtility::sleep(1);
        EXPECT_EQ(observer.calls, calls);
    }
    // The observer lives on the stack, so it has to be taken off before the test returns. One
    // status goes through all the calls and is checked once, at the end.
    fifo->uncommit(status);
    fifo->empty.removeObserver(observer);
    EXPECT_EQ(status.code, 0);
}

// ---- On demand

TEST_F(Correlated, AFullFIFOCountsWhatItTookAndAReadNeedsAClock) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand}), input(kDevice, {.way = kOnDemand});
    const tBytes pattern = makePattern(2048);
    for (tCorrelatedTask* task : {&output, &input}) {
        ASSERT_EQ(task->commit(), 0);
        ASSERT_EQ(task->start(), 0);
    }
    // 2047 of the 2048 samples fit. The write says how many it took, so the caller knows where to
    // go on.
    EXPECT_EQ(output.write(pattern), (tWriting{2047, -200795}));
    // Without an edge there is nothing to read and the wait of 2 runs out. A read of no samples
    // succeeds at once.
    EXPECT_EQ(input.read(1, 2), (tReading{{}, -200474}));
    EXPECT_EQ(input.read(0), tReading());
    tick(3);
    // Three edges give three samples; the read hands them over together with the code of the
    // timeout.
    EXPECT_EQ(input.read(5, 2), (tReading{firstOf(echoOf(pattern, 0), 3), -200474}));
    // The FIFO was just emptied, and 2048 edges are one more than it holds. From then on the read
    // gives the code and no samples.
    tick(2048);
    EXPECT_EQ(input.read(5), (tReading{{}, -200010}));
    board->force(tFault::kDIOverrun);
    EXPECT_EQ(input.read(5), (tReading{{}, -200715}));
}

TEST_F(Correlated, AWriteWarnsOfClocksThatFoundNoSampleSinceTheFirst) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(output.commit() | output.start(), 0);
    // Each round writes 2 samples after its edges. The 3 edges before the first write do not
    // count. The next 2 use up what was written. Of the 3 after that one finds nothing, which
    // gives the warning, though the write still takes both samples. The last round shows that the
    // warning is not repeated.
    for (const auto& [edges, code] : {std::pair{3u, 0}, {2u, 0}, {3u, 209801}, {1u, 0}}) {
        tick(edges);
        EXPECT_EQ(output.write(tBytes{1, 2}), (tWriting{2, code})) << edges;
    }
    board->force(tFault::kDOOverrun);
    EXPECT_EQ(output.write(tBytes{1, 2}), (tWriting{0, -200715}));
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
    // A read of no samples must not use up the warning that the next read is to give.
    EXPECT_EQ(input.read(0), tReading());
    // Ten samples have come in and three are asked for: the last three are given, and the code
    // tells that echo[0] to echo[6] were skipped. The next read has lost nothing and gives 0.
    EXPECT_EQ(input.read(3), (tReading{{echo[7], echo[8], echo[9]}, 209800}));
    tick(1);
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
    tap.sampleMode = 0;
    // A time stamp is worked out from the samples read so far and this period, not from the
    // moments of the edges, which the test gives without any pace.
    tap.samplePeriod = tHostTimeAbsolute::fromCount(1, kTimeMilliseconds, nullptr);
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.file(input.kTap, tap, "nSylR100::tBaseCDIImmediateTapSupervisor"), 0);
    ASSERT_EQ(input.start(), 0);
    // The round without edges reads nothing and must not report a time, so three reads give two
    // first times. The second one lies three periods after the first, for the three samples read
    // before.
    for (const u32 edges : {3, 0, 5}) {
        tick(edges);
        tStatus2 status;
        u8 samples[5];
        auto* const stream = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
                                 input.runtime->getPrimitiveSupervisor(input.kTap, status))
                                 ->getInputStream(status);
        // A read with no time to wait returns what is there, even if that is fewer than the 5
        // asked for. The status is new in each round, so the code of a short read does not reach
        // the next one.
        EXPECT_EQ(stream->read(5, 0, samples, nullptr, &times, status), edges);
    }
    ASSERT_EQ(times.firsts.size(), 2u);
    EXPECT_EQ(times.period.words, tap.samplePeriod.words);
    EXPECT_EQ(times.firsts[1].words, times.firsts[0].getLater(tap.samplePeriod, 3).words);
}

TEST_F(Correlated, APacedWriteWaitsForEachClock) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kOnDemand, .isSinglePoint = true});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(output.start(), 0);
    board->takeDigitalOutput();
    EXPECT_EQ(output.write(tBytes{1}), (tWriting{1, 0}));
    // The second write comes without an edge in between and pushes sample 1 out itself.
    EXPECT_EQ(output.write(tBytes{2}), (tWriting{1, 0}));
    EXPECT_EQ(board->takeDigitalOutput(), tBytes{1}) << "pushed out by the next";
    // The first edge puts out sample 2, and the second finds nothing, which the next write tells
    // as a warning.
    tick(2);
    EXPECT_EQ(output.write(tBytes{3}), (tWriting{1, 209801}));
    tick(1);
    {
        const tWorker clock([&] {
            tThreadUtility::sleep(1);
            tick(1);
            tick(1);
        });
        // Sample 4 goes in at once, 5 and 6 each wait for one of the worker's two edges, and 7
        // finds no third one before the timeout. So three are taken, and 6 is not out yet when the
        // output is compared.
        EXPECT_EQ(output.write(tBytes{4, 5, 6, 7}, 5), (tWriting{3, -200474}));
    }
    EXPECT_EQ(board->takeDigitalOutput(), (tBytes{2, 3, 4, 5}));
}

// ---- Runs that go wrong. Each is told once, and the next run is clean

TEST_F(Correlated, NobodyReads) {
    for (const tWay way : kBufferedWays) {
        SCOPED_TRACE(way);
        tCorrelatedTask output(kDevice, {.isOutput = true, .total = 6000}),
            input(kDevice, {.way = way, .bufferSize = 3000});
        const tBytes pattern = makePattern(6000), echo = echoOf(pattern, 0);
        // The same neglect gives different codes: with DMA the FIFO behind the full buffer
        // overflows, with interrupts the code is that of the buffer.
        const i32 code = way == kByDMA ? -200010 : -200222;
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(input.commit(), 0);
        ASSERT_EQ(output.write(pattern).code, 0);
        ASSERT_EQ(output.start(), 0);
        ASSERT_EQ(input.start(), 0);
        tick(6000);
        // The 3000 samples from before the loss can still be read, and the code comes with them.
        EXPECT_EQ(input.read(6000), (tReading{firstOf(echo, 3000), code}));
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(input.takeEvents(), failedWith(code));

        ASSERT_EQ(input.start(), 0);
        tick(1024);
        // The output has ended and its lines keep the last sample, so the new run sees one
        // constant level. Times 0x11 puts it in both halves: 0x5 would give 0x55. None of the
        // unread samples of the failed run may turn up here.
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
        // With DMA all 3000 samples go out before the FIFO runs empty. With interrupts the run may
        // end earlier, at a point that is not fixed, so only the beginning is compared, as far as
        // it goes.
        EXPECT_EQ(putOut, firstOf(pattern, way == kByDMA ? 3000 : putOut.size()));
        EXPECT_EQ(output.stop(), 200010);
        EXPECT_EQ(output.takeEvents(), failedWith(way == kByDMA ? -200016 : -200290));
        expectEcho(output, input, 1);
    }
}

TEST_F(Correlated, ABufferThatIsShortBeforeTheStartFailsIt) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .way = kByInterruptAtHalf, .total = 3000}),
        input(kDevice, {.total = 3000});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(output.write(makePattern(10)).code, 0);
    // The controls are sent one by one instead of through start, which leaves time between them.
    // The 10 samples are too few for the 3000, and the last control has to return the failure
    // itself.
    EXPECT_EQ(output.control(output.kTap, 4100), 0);
    EXPECT_EQ(output.control(output.kFIFO, 4100), 0);
    tThreadUtility::sleep(1);
    EXPECT_EQ(output.control(output.kStream, 2), 0);
    EXPECT_EQ(output.control(output.kTap, 2), -200290);
    EXPECT_EQ(output.stop(), 0);
    // Takes whatever events the failed start has left, since expectEcho accepts nothing but its
    // own.
    output.takeEvents();
    expectEcho(output, input, 1);
}

TEST_F(Correlated, FaultsOfTheBoardAndEarlyStops) {
    struct tCase {
        bool isOutput;
        // Empty for a plain early stop. Then the code is what a read gives after the stop, and the
        // events are those of a clean end.
        std::optional<tFault> fault;
        i32 code;
    };
    constexpr tCase kCases[] = {{false, tFault::kDIOverrun, -200715},
                                {true, tFault::kDOOverrun, -200716},
                                {false, tFault::kDIOverflow, -200010},
                                {true, tFault::kDOUnderflow, -200016},
                                {false, {}, 200010},
                                {true, {}, 200010}};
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
            // Half of the 1100, so that each stop below comes before the total.
            tick(550);
            if (fault) {
                board->force(*fault);
                EXPECT_EQ(task.takeEvents(), failedWith(code));
            }
            EXPECT_EQ(task.stop(), 200010);
            // Only the first stop tells that the run was cut short. After a fault its events have
            // been taken already and the stop must add none; without one the stop brings the done
            // event.
            EXPECT_EQ(task.stop(), 0);
            EXPECT_EQ(task.takeEvents(20), fault ? tEvents() : kDone);
            if (!isOutput) {
                EXPECT_EQ(input.read(1100).code, code);
            }
            // After each case the same two tasks have to complete a clean run without a new
            // commit.
            expectEcho(output, input, 1);
        }
    }
}

// These words allow 512 samples in one interrupt.
TEST_F(Correlated, AnInterruptThatWouldNotEndEndsTheRun) {
    tCorrelatedTask input(kDevice, {.way = kByInterruptAtEach, .fifoSize = 256}),
        output(kDevice, {.isOutput = true, .way = kByInterruptAtEach, .fifoSize = 256});
    ASSERT_EQ(input.commit() | input.start(), 0);
    board->clock(nSimulation::tClock::kDI, 1000);
    // The run ends after 512 of the 1000 samples. They are all zero because the output is not
    // committed yet and nothing drives the lines.
    EXPECT_EQ(input.read(1000), (tReading{tBytes(512), -200322}));

    ASSERT_EQ(output.commit() | output.write(makePattern(3000)).code, 0);
    ASSERT_EQ(output.control(output.kTap, 4100) | output.control(output.kFIFO, 4100), 0);
    tThreadUtility::sleep(1);
    // Filling the FIFO for an output meets the same limit, and here the code comes from the
    // control and not from a later event.
    EXPECT_EQ(output.control(output.kTap, 2), -200322);
}

// Nothing is served while the edges come: the FIFO overflows, but behind the last sample that is wanted.
TEST_F(Correlated, AnOverflowBehindTheTotalIsNoLoss) {
    tCorrelatedTask input(kDevice, {.way = kByInterruptAtHalf, .total = 1500});
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.start(), 0);
    // The FIFO holds the first 2047 of the 3000 samples and with them all 1500 that are wanted.
    board->clock(nSimulation::tClock::kDI, 3000);
    EXPECT_EQ(input.read(1500), (tReading{tBytes(1500), 0}));
    EXPECT_EQ(input.stop(), 0);
}

// The thread that would tell of the last sample is busy with something else.
TEST_F(Correlated, AStopRightAfterTheLastSampleOfAnInputIsNotEarly) {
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
    // All 10 samples are in, although the done event is still held up behind the busy notice. The
    // stop has to go by the samples and not by the event, or it would give 200010.
    EXPECT_EQ(input.stop(), 0);
    EXPECT_EQ(input.read(11), (tReading{tBytes(10), -200278}));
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
        board->setInterruptLatency(10'000'000'000);
        // Without the overrun the gap comes when both stores are full: 3000 samples in the buffer
        // and 2047 in the FIFO. The next 100 edges are lost.
        const u32 beforeGap = isOverrun ? 1000 : 3000 + 2047;
        tick(beforeGap);
        isOverrun ? board->force(tFault::kDIOverrun) : tick(100);
        tBytes got = input.read(isOverrun ? 500 : 3000).bytes;
        // These samples come from behind the gap, and after the read above there is room for them.
        // Without a check for the gap they would follow the good ones as if nothing were missing.
        tick(500);
        const tReading rest = input.read(9000, 50);
        got.insert(got.end(), rest.bytes.begin(), rest.bytes.end());
        EXPECT_EQ(rest.code, isOverrun ? -200715 : -200010);
        // How many samples come through depends on timing. What is fixed is that they are the
        // unbroken beginning of the echo, that none lies behind the gap, and that there are at
        // least as many as the first read got.
        EXPECT_EQ(got, firstOf(echo, got.size()));
        EXPECT_LE(got.size(), beforeGap);
        EXPECT_GE(got.size(), isOverrun ? 500u : 3000u);
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(input.takeEvents(), failedWith(rest.code));
        board->setInterruptLatency(0);
    }
}

TEST_F(Correlated, ALateBusLosesNoInputThatTheFIFOHoldsAndTellsOfAllElse) {
    board->setInterruptLatency(1'000'000'000);
    for (const u32 edgesInStall : {2047, 2048}) {
        tCorrelatedTask input(kDevice, {.total = 3000});
        ASSERT_EQ(input.commit() | input.start(), 0);
        board->stallDMA(1'000'000);
        // While DMA stands still the FIFO has to hold everything: 2047 edges just fit, one more
        // loses a sample. The 1000 edges after the stall bring the sum above the total of 3000.
        board->clock(nSimulation::tClock::kDI, edgesInStall);
        tThreadUtility::sleep(2);
        board->clock(nSimulation::tClock::kDI, 1000);
        const tReading got = input.read(3000);
        EXPECT_EQ(got.code, edgesInStall == 2047 ? 0 : -200010);
        EXPECT_TRUE(got.code == 0 ? got.bytes.size() == 3000 : got.bytes.size() <= 2047) << got.bytes.size();
    }
}

// Behind the stall the rest goes in and out before anybody hears of it.
TEST_F(Correlated, AnUnderflowIsNoCleanEndHoweverLateTheInterruptAndTheEndOfDMA) {
    board->setInterruptLatency(100'000'000);
    for (const u32 missed : {0, 1}) {
        tCorrelatedTask output(kDevice, {.isOutput = true, .total = 5000});
        ASSERT_EQ(output.commit() | output.write(makePattern(5000)).code, 0);
        ASSERT_EQ(output.start(), 0);
        board->stallDMA(1'000'000);
        board->clock(nSimulation::tClock::kDO, 2047 + missed);
        tThreadUtility::sleep(2);
        // In both rounds all 5000 samples go out in the end. The only difference is the one edge
        // that found the FIFO empty, so counting samples cannot tell the two rounds apart.
        board->clock(nSimulation::tClock::kDO, 5000 - 2047);
        EXPECT_EQ(output.takeEvents(), missed != 0 ? failedWith(-200016) : kDone);
    }
}

TEST_F(Correlated, AnOutputShorterThanARequestTellsOfAnUnderflowToo) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .total = 20});
    ASSERT_EQ(output.commit() | output.write(makePattern(10)).code, 0);
    ASSERT_EQ(output.start(), 0);
    // Ten samples are there, so the eleventh edge finds none. The rest is written afterwards, and
    // the output must still end as failed.
    tick(11);
    output.write(makePattern(10));
    tick(10);
    EXPECT_EQ(output.takeEvents(), failedWith(-200016));
}

TEST_F(Correlated, AnUnderflowIsNoCleanEndHoweverLateTheInterrupt) {
    tCorrelatedTask output(kDevice, {.isOutput = true, .total = 1200});
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(output.write(makePattern(1100)).code, 0);
    ASSERT_EQ(output.start(), 0);
    board->setInterruptLatency(100'000'000);
    tick(1101);
    // The interrupt is still on its way, so the write has to be taken. With it all 1200 samples go
    // out, which would look like a clean end but for the edge that was missed.
    ASSERT_EQ(output.write(makePattern(100)).code, 0);
    tThreadUtility::sleep(1);
    tick(100);
    EXPECT_EQ(output.takeEvents(), failedWith(-200016));
}

TEST_F(Correlated, AnOutputThatEndsBeforeTheInterruptOfItsFaultStillTellsOfIt) {
    struct tCase {
        // With 0 the output has no end of its own, and the stop ends it.
        u32 total;
        tFault fault;
        u32 edgesAfter;  // to the last sample, or one beyond it
        i32 code;
    };
    constexpr tCase kCases[] = {{0, tFault::kDOUnderflow, 0, -200016},
                                {0, tFault::kDOOverrun, 0, -200716},
                                {100, tFault::kDOOverrun, 50, -200716},
                                {100, tFault::kDOOverrun, 51, -200716}};
    for (const tWay way : kBufferedWays) {
        for (const auto& [total, fault, edgesAfter, code] : kCases) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", " << code << ", edges " << edgesAfter);
            tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = total});
            ASSERT_EQ(output.commit() | output.write(makePattern(total != 0 ? total : 5000)).code, 0);
            ASSERT_EQ(output.start(), 0);
            tick(50);
            board->setInterruptLatency(100'000'000);
            board->force(fault);
            tick(edgesAfter);
            tThreadUtility::sleep(20);
            // The code is left open, because some cases have reached their total by now and others
            // have not; only the events are checked.
            output.stop();
            EXPECT_EQ(output.takeEvents(), failedWith(code));
            board->setInterruptLatency(0);
            // Gives an interrupt that is still under way with the long latency time to arrive
            // before the next case starts.
            tThreadUtility::sleep(100);
        }
    }
}

TEST_F(Correlated, CodesOutOfOrderAreRefused) {
    tCorrelatedTask input(kDevice, {.way = kByDMA}), demand(kDevice, {.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(input.deploy(), 0);
    EXPECT_EQ(input.control(input.kTap, 1), -50004);
    tStatus2 status;
    input.runtime->reserve(status);
    // The log is on only around this control, so an empty log proves that the refused call has not
    // touched the board.
    board->setLogging(true);
    EXPECT_EQ(input.control(input.kTap, 4100), -50004) << "no channel yet";
    EXPECT_EQ(board->takeLog().size(), 0u);
    board->setLogging(false);
    ASSERT_EQ(input.commit(), 0);
    EXPECT_EQ(input.control(input.kTap, 2), -223748);
    EXPECT_EQ(input.control(input.kFIFO, 2), -50256);
    EXPECT_EQ(input.deploy(), -223748);
    ASSERT_EQ(demand.commit(), 0);
    EXPECT_EQ(demand.control(demand.kTap, 4100), -50256);
    EXPECT_EQ(demand.write(tBytes{1}), (tWriting{0, -200288})) << "the start would drop it";
}

// ---- From another thread

TEST_F(Correlated, ACancelOrARemovalWakesEveryBlockedCall) {
    for (const bool isRemoved : {false, true}) {
        for (const tWay way : kAllWays) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", removed " << isRemoved);
            tCorrelatedTask output(kDevice,
                                   {.isOutput = true, .way = way, .bufferSize = 3000, .isSinglePoint = true}),
                input(kDevice, {.way = way});
            const tBytes pattern = makePattern(9000);
            ASSERT_EQ(output.commit(), 0);
            ASSERT_EQ(input.commit(), 0);
            if (way != kOnDemand) {
                // Fills the buffer, so that the long write below has to wait. On demand it waits
                // for an edge instead, as the output is paced by isSinglePoint. No edge is ever
                // given here, so the read has nothing to end it either.
                ASSERT_EQ(output.write(firstOf(pattern, 3000)).code, 0);
            }
            ASSERT_EQ(output.start(), 0);
            ASSERT_EQ(input.start(), 0);
            {
                const tWorker reader([&] { EXPECT_EQ(input.read(1, kWaitForever), (tReading{{}, -88709})); });
                const tWorker writer([&] { EXPECT_EQ(output.write(pattern, kWaitForever).code, -88709); });
                tThreadUtility::sleep(1);
                // The smaller of the two codes is taken, so a negative one from either task shows.
                EXPECT_EQ(isRemoved ? driver.stop() : std::min(input.cancel(), output.cancel()), 0);
            }
            if (isRemoved) {
                // The driver has to run again before the tasks of this round are destroyed and the
                // next ones are made.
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
    EXPECT_EQ(stream.continueWrite(2, 10, pattern.data(), status), 2u);
    output.stop();
    ASSERT_EQ(output.start(), 0);
    // The call continues a write of the run before. The new run has had no write yet, so nothing
    // is taken, and the samples do not slip into it.
    EXPECT_EQ(stream.continueWrite(2, 10, pattern.data(), status), 0u);
    EXPECT_EQ(status.code, -200288);
}

TEST_F(Correlated, AStopEndsAReadThatWaitsOnDemand) {
    tCorrelatedTask input(kDevice, {.way = kOnDemand, .total = 10});
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.start(), 0);
    tick(2);
    const tWorker reader([&] { EXPECT_EQ(input.read(10, kWaitForever), (tReading{{0, 0}, -200278})); });
    tThreadUtility::sleep(1);
    // Two of the 10 samples have come. The stop tells that it is early, and the blocked read
    // returns with those two and not with a timeout.
    EXPECT_EQ(input.stop(), 200010);
    EXPECT_EQ(input.takeEvents(), kDone);
}

// The FIFO runs empty, or a fault comes, at the moment of the stop: worker, deferred stage and task all go
// for the end.
TEST_F(Correlated, AStopMeetsThePollAndTheDeferredStage) {
    const tBytes pattern = makePattern(2);
    for (const tWay way : {kByDMA, kByInterruptAtHalf, kOnDemand}) {
        tCorrelatedTask output(kDevice, {.isOutput = true, .way = way, .total = 2, .bufferSize = 2});
        ASSERT_EQ(output.commit(), 0);
        // Ends at the first failure, so that one fault does not fill the report a thousand times.
        for (u32 round = 0; round < 1000 && !HasFailure(); ++round) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", round " << round);
            const bool isFaulty = round % 3 == 0 && way != kOnDemand;
            // Rounds 0 to 2 have one edge, 3 to 5 two and 6 to 8 three, then it starts over; a
            // faulty round always has one. With a total of 2 this gives an early stop, an exact
            // end and one edge too many.
            const u32 edges = isFaulty ? 1 : 1 + round / 3 % 3;
            if (way != kOnDemand) {
                ASSERT_EQ(output.write(pattern).code, 0);
            }
            ASSERT_EQ(output.start(), 0);
            if (way == kOnDemand) {
                ASSERT_EQ(output.write(pattern).code, 0);
            }
            if (round % 2 == 0)
                time.advance(9'990'000 + round % 20 * 1000);  // to the poll's second look
            board->clock(nSimulation::tClock::kDO, edges);
            if (isFaulty)
                board->force(tFault::kDOOverrun);
            EXPECT_EQ(output.stop(), edges < 2 ? 200010 : 0);
            // Whoever gets to the end first, the events must come exactly once.
            EXPECT_EQ(output.takeEvents(5), isFaulty ? failedWith(-200716) : kDone);
        }
    }
}

}  // namespace
}  // namespace nSylR100
