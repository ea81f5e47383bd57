/*
 * Drives and reads the digital lines of simulated boards, first one kind of task at a time, then
 * with analog input and output running beside them. Where the low four lines are wired to the high
 * four, what an output task puts out comes back to an input task, for correlated lines one clock
 * later; echoOf gives the expected reading from the pattern and the levels before the first clock.
 * Clock edges come from tickByHand, from an analog task or, in the last fixture, from a thread.
 * Committed tasks hold their lines, which the refusals tested here rely on.
 */
#include "kvqrtrp/tQRTFrequencyOutput.h"
#include "kvroute2p/routing.h"
#include "kvvarop/cdio/baseFIFOs.h"
#include "support/handMade/digitalTasks.h"
#include "support/probes.h"
#include "support/tWorker.h"
#include "tOlderRig.h"

namespace nAcquisition {
namespace nLinesTest {

using nKvDigP100::kLineModeInput, nKvDigP100::kLineModeOutput;
using nSimulation::tLines;
using nSylR100::tAITask, nSylR100::tAOTask;
using nTest::getLineLevels, nTest::takeAllPulses, nTest::tickByHand, nTest::wireLowLinesToHigh;
using nTest::tBytes, nTest::tCorrelatedTask, nTest::tStaticTask, nTest::makePattern, nTest::echoOf;
using tReading = nTest::tDigitalTask::tReading;
using tEvents = nTest::tDigitalTask::tEvents;
using enum tCorrelatedTask::tWay;

// What a run that ended well leaves behind: one event, with code 0. A failed run has a
// kActionStatus event with its code in front of the same one.
const tEvents kDone{{nKvRt110::kActionDone, 0}};

struct tLinesRig : tOlderRig {
    using tOlderRig::tOlderRig;

    // Needs a board with a dioRecord. Where port 0 names a supervisor of its own the task uses
    // that one, otherwise nKvDigR110::tImmedDigSup.
    tStaticTask makeStatic(u32 mask, nKvDigP100::tLineMode mode) const {
        const std::string_view own = descriptor.dioRecord->ports[0].supervisorName;
        return {device.getGUID(), own.empty() ? "nKvDigR110::tImmedDigSup" : own, 0, mask, mode};
    }
    // Works only for boards that have a cdioRecord. The plan is a copy, so the FIFO size set here
    // never reaches the caller's.
    tCorrelatedTask makeCorrelated(tCorrelatedTask::tPlan plan) const {
        plan.fifoSize = descriptor.cdioRecord->fifoSize;
        return {device.getGUID(), plan};
    }
};

// ---- What every model has

TEST(OlderLines, StaticLinesAreSharedOutOneByOne) {
    for (const char* const name : kModels) {
        SCOPED_TRACE(name);
        tLinesRig rig(name);
        tStaticTask output = rig.makeStatic(0x0F, kLineModeOutput),
                    input = rig.makeStatic(0xF0, kLineModeInput);
        wireLowLinesToHigh(rig.board);
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(input.commit(), 0);
        EXPECT_EQ(rig.makeStatic(0x08, kLineModeInput).commit(), kStatusHeldByOther);
        // 0x5 on the low lines shows as 0x55 on all eight, and the input, which has the high four
        // alone, reads 0x50.
        for (const u32 levels : {0x5, 0xA}) {
            EXPECT_EQ(output.write(levels), 0);
            EXPECT_EQ(getLineLevels(rig.board), levels * 0x11);
            EXPECT_EQ(input.read(), levels << 4);
        }
        // string_view compares the characters; two pointers would compare addresses. Only the
        // boards with clocked lines have these pools, the other three answer kStatusResourceGone.
        const bool hasClocks = std::string_view(name) != "PCI-R740" && std::string_view(name) != "PCI-R741" &&
                               std::string_view(name) != "PCI-R773";
        for (const char* const pool : {"CDIFIFO", "CDODMATap", "ImmedDigWriteRedirector"})
            EXPECT_EQ(rig.tryToReserve(pool), hasClocks ? 0 : kStatusResourceGone) << pool;
    }
}

TEST(OlderLines, TheChassisLinkSendsItsByteAndTellsTheStatus) {
    for (const char* const name : kModels) {
        tOlderRig rig(name);
        auto& timing = *rig.find<nKvDigP100::iCNDX_HWTimingController>("CNDXHWTimingController", 1);
        auto& software = *rig.find<nKvDigP100::iCNDX_SWTimingController>("CNDXSWTimingController", 1);
        timing.start(rig.status);
        // Starting before enabling is refused. takeCode also clears the code, or the calls after
        // it would run with a failed status and the later checks for 0 could not hold.
        EXPECT_EQ(rig.takeCode(), kStatusWrongState);
        software.setMode(1, rig.status);
        timing.enable(rig.status);
        EXPECT_EQ(timing.isBusy(rig.status), 0u);
        rig.board.setLogging(true);
        timing.writeControl(0x3C, rig.status);
        EXPECT_EQ(rig.takeChipStores(0x41), std::vector<u32>{0x3C});
        timing.setMode(1, rig.status);
        timing.start(rig.status);
        // The start is two stores that differ in bit 6 alone, 0xA1 and then 0xE1.
        EXPECT_EQ(rig.takeChipStores(0x37), (std::vector<u32>{0xA1, 0xE1}));
        EXPECT_EQ(timing.isBusy(rig.status), 1u);
        timing.isBusy(rig.status);
        EXPECT_EQ(timing.isBusy(rig.status), 0u);
        rig.board.setChassisStatus(0xA5);
        EXPECT_EQ(timing.readStatus(rig.status), 0xA5);
        EXPECT_EQ(rig.takeCode(), 0);
        software.setMode(0, rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusWrongState);
        timing.disable(rig.status);
        software.setMode(0, rig.status);
        EXPECT_EQ(rig.takeCode(), 0);
    }
}

TEST(OlderLines, TheFrequencyOutputRunsUntilItsPoolHasItBack) {
    using nKvRoute210::tPoolOfRoutingPools;
    for (const char* const name : kModels) {
        tOlderRig rig(name);
        const u32 routes = tPoolOfRoutingPools::reserveRoutes(rig.device.getGUID(),
                                                              {{"FrequencyOutput", "PFI8"}}, {}, rig.status);
        tPoolOfRoutingPools::commitRoutes(routes, rig.status);
        const auto countPulsesOfAMillisecond = [&] {
            rig.board.takePulses(tLines::kPFI, 8);
            tThreadUtility::sleep(1);
            return static_cast<f64>(rig.board.takePulses(tLines::kPFI, 8));
        };
        auto& output = *rig.find<nKvQrtR100::tQRTFrequencyOutput>("QRTFREQOUT");
        output.setDivisor(16, rig.status);
        output.commit(rig.status);
        output.start(rig.status);
        // 625 pulses in a millisecond times the divisor of 16 are 10,000, a clock of 10 MHz. One
        // more or less may fall on the edges of the window.
        EXPECT_NEAR(countPulsesOfAMillisecond(), 625, 1) << name;
        // Nobody stops the output: passing through its pool once more is what silences it.
        EXPECT_EQ(rig.tryToReserve("QRTFREQOUT"), 0);
        EXPECT_EQ(countPulsesOfAMillisecond(), 0);
        tPoolOfRoutingPools::releaseRoutes(routes, rig.status);
        output.setDivisor(17, rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusInconsistent);
    }
}

// ---- Correlated lines

struct tCorrelatedLines : testing::TestWithParam<const char*> {
    // `clock` gives so many edges, or starts a task that does.
    void expectEcho(const char* terminal, const std::function<void(u32)>& clock) {
        for (const auto way : {kByDMA, kByInterruptAtHalf, kOnDemand}) {
            const u32 total = way == kOnDemand ? 1000 : 3070;
            SCOPED_TRACE(testing::Message() << terminal << ", way " << way);
            tCorrelatedTask output = rig.makeCorrelated(
                {.isOutput = true, .way = way, .total = total, .clock = terminal, .firstLevels = 0x9});
            tCorrelatedTask input = rig.makeCorrelated({.way = way, .total = total, .clock = terminal});
            const tBytes pattern = makePattern(total);
            // Order matters here: takeDigitalOutput drops whatever the commits have recorded, and
            // both tasks run before the first edge. The lines stand at 0x9 until then, so the
            // input sees 0x9 at edge 1, the first sample of the pattern at edge 2, and so on.
            ASSERT_EQ(output.commit(), 0);
            ASSERT_EQ(input.commit(), 0);
            rig.board.takeDigitalOutput();
            ASSERT_EQ(way != kOnDemand ? output.write(pattern).code : 0, 0);
            ASSERT_EQ(input.start(), 0);
            ASSERT_EQ(output.start(), 0);
            // On demand the samples are written into the running task; the other ways have their
            // buffer filled before the start, so the data are there at the first edge.
            ASSERT_EQ(way == kOnDemand ? output.write(pattern).code : 0, 0);
            clock(total);
            EXPECT_EQ(input.read(total), (tReading{echoOf(pattern, 0x9), 0}));
            EXPECT_EQ(input.takeEvents(), kDone);
            EXPECT_EQ(output.takeEvents(), kDone);
            EXPECT_EQ(rig.board.takeDigitalOutput(), pattern);
            for (tCorrelatedTask* const task : {&output, &input}) {
                EXPECT_EQ(task->stop(), 0);
                EXPECT_EQ(task->uncommit(), 0);
            }
        }
    }

    tLinesRig rig{GetParam()};
};
// The name drops the first four characters, such as "PXI-", since a test name may not contain a
// hyphen.
INSTANTIATE_TEST_SUITE_P(Older, tCorrelatedLines,
                         testing::Values("PXI-R745", "PCI-R750", "PCI-R752", "PXI-R753", "PCI-R762",
                                         "PXI-R763"),
                         [](const auto& info) { return std::string(info.param + 4); });

TEST_P(tCorrelatedLines, InputRepeatsOutputOneClockLater) {
    wireLowLinesToHigh(rig.board);
    expectEcho("PFI1", [&](u32 edges) { tickByHand(rig.board, edges); });
    expectEcho("ai/SampleClock", [&](u32 edges) {
        const auto analog = rig.makeTask(tAITask::kByDMA, 2, edges);
        EXPECT_EQ(analog->bringUp(), 0);
        EXPECT_EQ(analog->commit(), 0);
        EXPECT_EQ(analog->start(), 0);
        EXPECT_EQ(analog->read(edges).size(), 2 * edges);
    });
    if (rig.descriptor.aoRecord == nullptr)
        return;
    expectEcho("ao/SampleClock", [&](u32 edges) {
        const auto analog = rig.makeOutput({.way = tAOTask::kByDMA, .updates = edges, .interval = 1000});
        EXPECT_EQ(analog->bringUp(), 0);
        EXPECT_EQ(analog->commit(), 0);
        EXPECT_EQ(analog->writeRamp(edges), 0);
        EXPECT_EQ(analog->start(), 0);
        EXPECT_EQ(analog->takeDoneEvents(), std::vector{0});
    });
}

TEST_P(tCorrelatedLines, RunsThatNobodyServesEndWithTheirCodes) {
    wireLowLinesToHigh(rig.board);
    // Neither has a total, so both runs could go on for ever. The output gets 4000 samples for
    // 4010 edges and underflows; nobody empties the input's 1000 places in time, so it overflows
    // and keeps the first 1000.
    tCorrelatedTask output = rig.makeCorrelated({.isOutput = true}),
                    input = rig.makeCorrelated({.bufferSize = 1000});
    const auto failedWith = [](i32 code) { return tEvents{{nKvRt110::kActionStatus, code}, kDone[0]}; };
    const tBytes pattern = makePattern(4000);
    ASSERT_EQ(output.commit(), 0);
    ASSERT_EQ(input.commit(), 0);
    for (u32 run = 0; run < 2; ++run) {
        // The echo begins with whatever stands on the low lines now: in the second run that is the
        // last sample of the first.
        tBytes echo = echoOf(pattern, getLineLevels(rig.board) & 0x0F);
        echo.resize(1000);
        rig.board.takeDigitalOutput();
        ASSERT_EQ(output.write(pattern).code, 0);
        ASSERT_EQ(output.start(), 0);
        ASSERT_EQ(input.start(), 0);
        tickByHand(rig.board, 4010);
        EXPECT_EQ(input.read(4000), (tReading{echo, kStatusFIFOOverflow}));
        EXPECT_EQ(rig.board.takeDigitalOutput(), pattern);
        EXPECT_EQ(output.takeEvents(), failedWith(kStatusFIFOUnderflow));
        // The stops return 0: the failures have been told by the read and the events. Nothing is
        // uncommitted, so the second run shows that a failed one can be started again.
        EXPECT_EQ(input.stop(), 0);
        EXPECT_EQ(output.stop(), 0);
        EXPECT_EQ(input.takeEvents(), failedWith(kStatusFIFOOverflow));
    }
}

// All lines are high, whoever has them: any falling edge is a pulse that nobody asked for.
TEST_P(tCorrelatedLines, LinesChangeHandsWithoutAPulseAndTheOthersKeepTheirLevels) {
    // The task lives in this lambda only. The lines are free again when it returns, yet have to
    // keep their high level.
    const auto holdStatically = [&](u32 mask) {
        tStaticTask task = rig.makeStatic(mask, kLineModeOutput);
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.write(0xFF), 0);
    };
    holdStatically(0xFF);
    for (const u32 lines : {0x03, 0x0C}) {
        // firstLevels equals the lines taken, so that the change of hands itself leaves them high,
        // and the written sample is the same again.
        tCorrelatedTask output =
            rig.makeCorrelated({.isOutput = true, .way = kOnDemand, .lines = lines, .firstLevels = lines});
        ASSERT_EQ(output.commit(), 0);
        ASSERT_EQ(output.start(), 0);
        EXPECT_EQ(output.write(tBytes{static_cast<u8>(lines)}).code, 0);
        tickByHand(rig.board, 1);
        EXPECT_EQ(getLineLevels(rig.board), 0xFFu);
    }
    holdStatically(0x0F);
    EXPECT_EQ(getLineLevels(rig.board), 0xFFu);
    EXPECT_EQ(takeAllPulses(rig.board), 0u);

    tStaticTask last = rig.makeStatic(0x0C, kLineModeOutput);
    EXPECT_EQ(last.commit(), 0);
    EXPECT_EQ(last.write(0), 0);
    // 0xFF without 0x0C is 0xF3: the write reaches the two lines of its mask and not the six that
    // no task holds now.
    EXPECT_EQ(getLineLevels(rig.board), 0xF3u);
}

// Around the half of the FIFO and the whole of it. An input needs no clock behind its last sample; there the
// clock of the output goes on.
TEST(OlderLines, RunsOfEveryLengthEndWithTheirLastSampleAlsoAfterOneThatWasCutOff) {
    tLinesRig rig("PCI-R752");
    wireLowLinesToHigh(rig.board);
    for (const auto way : {kByDMA, kByInterruptAtHalf, kByInterruptAtEach})
        for (const u32 total : {2, 1021, 1022, 1023, 2044, 2045}) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", " << total);
            tCorrelatedTask output = rig.makeCorrelated({.isOutput = true, .way = way, .total = total}),
                            input = rig.makeCorrelated({.way = way, .total = total});
            ASSERT_EQ(output.commit(), 0);
            ASSERT_EQ(input.commit(), 0);
            // The run cut off comes first. Its samples are still waiting when the next begins, and
            // the two runs ask makePattern for different patterns, so a leftover would show in the
            // reading.
            for (const bool isCutOff : {true, false}) {
                const tBytes pattern = makePattern(total, isCutOff);
                const tBytes echo = echoOf(pattern, getLineLevels(rig.board) & 0x0F);
                ASSERT_EQ(output.write(pattern).code, 0);
                ASSERT_EQ(output.start(), 0);
                ASSERT_EQ(input.start(), 0);
                tickByHand(rig.board, isCutOff ? 1 : total);
                if (!isCutOff) {
                    // Read before the three extra edges: the input has to be complete without
                    // them, while the output may need them to end.
                    EXPECT_EQ(input.read(total), (tReading{echo, 0}));
                    tickByHand(rig.board, 3);
                }
                for (tCorrelatedTask* const task : {&output, &input}) {
                    EXPECT_EQ(task->stop(), isCutOff ? kWarningStoppedEarly : 0);
                    EXPECT_EQ(task->takeEvents(), kDone);
                }
            }
        }
}

TEST(OlderLines, ACancelOrARemovalWakesReaderAndWriter) {
    tLinesRig rig("PCI-R752");
    for (const bool isRemoved : {false, true})
        for (const auto way : {kByDMA, kByInterruptAtHalf}) {
            tCorrelatedTask output = rig.makeCorrelated({.isOutput = true, .way = way, .bufferSize = 3000}),
                            input = rig.makeCorrelated({.way = way});
            ASSERT_EQ(output.commit(), 0);
            ASSERT_EQ(input.commit(), 0);
            // Without edges nothing leaves the board: 9000 more samples cannot fit behind these
            // 3000, and the input has nothing to read, so both threads below block.
            ASSERT_EQ(output.write(makePattern(3000)).code, 0);
            ASSERT_EQ(output.start(), 0);
            ASSERT_EQ(input.start(), 0);
            {
                const tWorker reader(
                    [&] { EXPECT_EQ(input.read(1, kWaitForever), (tReading{{}, kStatusCancelled})); });
                const tWorker writer(
                    [&] { EXPECT_EQ(output.write(makePattern(9000), kWaitForever).code, kStatusCancelled); });
                tThreadUtility::sleep(10);
                if (isRemoved)
                    EXPECT_EQ(rig.device.remove(), 0u);
                else
                    EXPECT_EQ(std::min(input.cancel(), output.cancel()), 0);
            }
            rig.board.takeDigitalOutput();
            tickByHand(rig.board, 5);
            EXPECT_EQ(rig.board.takeDigitalOutput(), tBytes{});
            // The next round needs the device. It comes back while the tasks of the removed one
            // still exist; they go at the end of the round.
            if (isRemoved)
                rig.device.insert(rig.status);
        }
}

// The input's overflow comes while the secondary stage serves the output, which then switches off the last
// source of the block.
TEST(OlderLines, OneFIFOThatStopsDoesNotTakeAwayTheSecondaryStageOfTheOther) {
    using nSylP100::tCDIOInterrupt;
    struct tObserver final : tCDIOInterrupt::iObserver {
        // The first stage only silences its source; the work is left to deferredNotify, which
        // calls later. That has to be set before anything is armed, since calling an empty
        // std::function throws.
        u32 notify(tCDIOInterrupt& interrupt, tStatus2&) override {
            interrupt.pause();
            return 1;
        }
        void deferredNotify(tCDIOInterrupt&, tStatus2&) override { later(); }
        std::function<void()> later;
    } ofInput, ofOutput;
    tOlderRig rig("PCI-R752");
    auto& input = *rig.find<nSylP100::tBaseCDIFIFO>("CDIFIFO");
    auto& output = *rig.find<nSylP100::tBaseCDOFIFO>("CDOFIFO");
    std::atomic<u32> calls = 0;
    ofInput.later = [&] { ++calls; };
    ofOutput.later = [&] {
        // The overflow is forced from within the output's own second stage, and the sleep lets the
        // input's interrupt come in before the output pauses its request.
        rig.board.force(nSimulation::tFault::kDIOverflow);
        tThreadUtility::sleep(1);
        output.request.pause();
    };
    input.bufferError.addObserver(ofInput, rig.status);
    output.request.addObserver(ofOutput, rig.status);
    input.commit(rig.status);
    output.commit(rig.status);
    input.arm(rig.status);
    rig.board.setLogging(true);
    output.arm(rig.status);
    tThreadUtility::sleep(10);
    EXPECT_EQ(calls, 1u);
    EXPECT_EQ(rig.takeChipStores(0x49), std::vector<u32>{0}) << "the pass-through goes off, once";
    input.uncommit(rig.status);
    output.uncommit(rig.status);
    input.bufferError.removeObserver(ofInput);
    output.request.removeObserver(ofOutput);
}

// ---- Everything at once

// Four tasks, each run again and again by a thread of its own. PFI1 clocks the lines, and those of the input
// count its edges. The parameter is the one task that has interrupts while the others have DMA; 4: all have.
struct tFourTasks : testing::TestWithParam<u32> {
    static constexpr u32 kRuns = 5;

    // With parameter 1 the analog output has interrupts and tasks 0, 2 and 3 have DMA; with 4 none
    // has.
    bool hasDMA(u32 task) const { return GetParam() != 4 && GetParam() != task; }

    void acquire() {
        for (u32 run = 0; run < kRuns; ++run) {
            ai->next = 0;
            EXPECT_EQ(ai->start(), 0);
            const std::vector<u16> samples = ai->read(ai->scans);
            ASSERT_EQ(samples.size(), 2 * ai->scans);
            // Neighbours differ by 1 modulo 2048: from 2047 to 0 the difference is -2047, and its
            // low 11 bits are 1.
            for (u32 i = 1; i < samples.size(); ++i)
                ASSERT_EQ((samples[i] - samples[i - 1]) & 0x7FF, 1) << i;
            EXPECT_EQ(ai->stop(), 0);
        }
    }
    void generate() {
        for (u32 run = 0; run < kRuns; ++run) {
            EXPECT_EQ(ao->start(), 0);
            EXPECT_EQ(ao->takeDoneEvents(), std::vector{0});
            EXPECT_EQ(ao->stop(), 0);
            EXPECT_EQ(ao->checkRamp(rig.board.takeUpdates()), ao->plan.updates);
        }
    }
    void readLines() {
        for (u32 run = 0; run < kRuns; ++run) {
            EXPECT_EQ(input.start(), 0);
            const tReading reading = input.read(input.plan.total);
            ASSERT_EQ(reading.bytes.size(), input.plan.total) << reading.code;
            // The high lines carry the clock thread's count. Where a run begins in it is open, but
            // each sample is one more than the last, modulo 16: 0 after 15 is -15, whose low four
            // bits are 1.
            for (u32 i = 1; i < reading.bytes.size(); ++i)
                ASSERT_EQ(((reading.bytes[i] >> 4) - (reading.bytes[i - 1] >> 4)) & 0xF, 1) << i;
            EXPECT_EQ(input.stop(), 0);
        }
    }
    void writeLines() {
        for (u32 run = 0; run < kRuns; ++run) {
            const tBytes pattern = makePattern(output.plan.total, run);
            rig.board.takeDigitalOutput();
            EXPECT_EQ(output.write(pattern).code, 0);
            EXPECT_EQ(output.start(), 0);
            EXPECT_EQ(output.takeEvents(), kDone);
            EXPECT_EQ(output.stop(), 0);
            EXPECT_EQ(rig.board.takeDigitalOutput(), pattern);
        }
    }

    tLinesRig rig{"PXI-R745"};
    std::unique_ptr<tAITask> ai = rig.makeTask(hasDMA(0) ? tAITask::kByDMA : tAITask::kByInterrupt, 2, 2500);
    std::unique_ptr<tAOTask> ao = rig.makeOutput({.way = hasDMA(1) ? tAOTask::kByDMA : tAOTask::kByInterrupt,
                                                  .channels = {0, 1},
                                                  .updates = 2200,
                                                  .interval = 1000});
    tCorrelatedTask input =
        rig.makeCorrelated({.way = hasDMA(2) ? kByDMA : kByInterruptAtHalf, .total = 2300});
    tCorrelatedTask output =
        rig.makeCorrelated({.isOutput = true, .way = hasDMA(3) ? kByDMA : kByInterruptAtHalf, .total = 2700});
};
INSTANTIATE_TEST_SUITE_P(Older, tFourTasks, testing::Range(0u, 5u));

TEST_P(tFourTasks, NoneDisturbsAnother) {
    rig.board.setRamp(true);
    ASSERT_EQ(ai->bringUp(), 0);
    ASSERT_EQ(ai->commit(), 0);
    ASSERT_EQ(ao->bringUp(), 0);
    ASSERT_EQ(ao->commit(), 0);
    ASSERT_EQ(ao->writeRamp(ao->plan.updates), 0);
    ASSERT_EQ(input.commit(), 0);
    const bool areAllChannelsTaken = GetParam() == 3;
    ASSERT_EQ(areAllChannelsTaken ? 0 : output.commit(), 0);

    std::atomic<bool> isOver = false;
    const tWorker clock([&] {
        for (u32 edge = 0; !isOver; ++edge) {
            for (u32 line = 0; line < 4; ++line)
                rig.board.setLine(tLines::kPort, 4 + line, (edge >> line & 1) != 0);
            rig.board.setLine(tLines::kPFI, 1, true);
            rig.board.setLine(tLines::kPFI, 1, false);
            if (edge % 20 == 0)
                tThreadUtility::sleep(1);
        }
    });
    {
        const tWorker first([&] { acquire(); }), second([&] { generate(); }), third([&] { readLines(); });
        if (areAllChannelsTaken) {
            tThreadUtility::sleep(10);
            // Three tasks hold DMA channels, so a fourth is refused while they run; output, which
            // works by interrupts for this parameter, still gets in.
            EXPECT_EQ(rig.makeCorrelated({.isOutput = true}).commit(), kStatusHeldByOther);
            EXPECT_EQ(output.commit(), 0);
        }
        writeLines();
    }
    // The clock thread ends only through this flag, so nothing between its start and this line may
    // return from the test: the checks there are EXPECTs, and the ASSERTs inside the four
    // functions leave those alone.
    isOver = true;
}

TEST(OlderLines, AGapInAnOutputOnDemandIsTold) {
    tLinesRig rig("PCI-R750");
    tCorrelatedTask output = rig.makeCorrelated({.isOutput = true, .way = kOnDemand});
    ASSERT_EQ(output.commit() | output.start(), 0);
    // Edges before the first write are no gap. The two samples written then cover the next two
    // edges; of the last three, the third finds none.
    for (const auto& [edges, code] : {std::pair{3u, 0}, {2u, 0}, {3u, kWarningWriteLate}}) {
        tickByHand(rig.board, edges);
        EXPECT_EQ(output.write(tBytes{1, 2}).code, code) << edges;
    }
}

}  // namespace nLinesTest
}  // namespace nAcquisition
