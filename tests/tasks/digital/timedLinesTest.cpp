/*
 * Runs clocked outputs and inputs on lines that are wired to each other, and checks which samples
 * arrive, how a run ends and which errors it tells. Most tests count out the clock edges by hand,
 * so the expected samples are known exactly; a few let another task on the board make the clock.
 * expectEcho is the common check: it starts both tasks before the first edge, ticks, and compares
 * what was read with what was written, one edge late. Errors gather in the shared status, and a
 * test that expects one must take it before it goes on.
 */
#include "support/tWorker.h"
#include "tLineRig.h"

namespace nTest {
namespace {

// The mechanisms whose buffer size the tests may set. Programmed I/O is tried separately, with
// runs of its own.
constexpr i32 kBuffered[]{kDMA, kInterrupts};

tValues toValues(const tBytes& bytes) {
    return {bytes.begin(), bytes.end()};
}

// What the pins show when a buffer goes round: a pattern of 10 over 4205 samples gives 420 whole
// passes and the first 5 once more. The pattern must not be empty unless no samples are asked for.
tBytes repeat(const tBytes& pattern, u32 samples) {
    tBytes repeated(samples);
    for (u32 index = 0; index < samples; ++index)
        repeated[index] = pattern[index % pattern.size()];
    return repeated;
}

// Lines 0 to 3 are wired to lines 4 to 7.
struct TimedLines : testing::TestWithParam<std::string>, tLineRig {
    TimedLines() : tLineRig(GetParam()) { wireLowLinesToHigh(board); }

    // The tests here expect the R754 to repeat a pattern from its own memory without an end, and
    // the R745 to refuse that.
    bool isNewer() const { return GetParam() == "R754"; }
    // The status is looked at after the stop, because the stop can tell of an error that the wait
    // did not.
    void expectCleanEnd(tTask& running) {
        EXPECT_EQ(running.waitUntilDone(kPatience, status), 1u);
        running.stop(status);
        EXPECT_EQ(status.code, 0) << describe();
    }

    // An input takes at each edge what the output has put out at the one before.
    void expectEcho(tTask& output, tTask& input, u32 total, u32 edgesBeyond = 0) {
        const tBytes pattern = makePattern(total, total);
        // The commit comes first, since it settles the buffer size that is asked for. Without a
        // buffer there is nowhere to keep samples before the start, so such an output starts ahead
        // of its write.
        const bool hasBuffer =
            (output.commit(status), output.getAttribute(kOutputBufferSize, {}, status) != 0);
        tValues expected{static_cast<f64>(getLevels() & 0x0F)};
        expected.insert(expected.end(), pattern.begin(), pattern.end() - 1);
        if (!hasBuffer)
            output.start(status);
        write(output, toValues(pattern));
        // An unbuffered output is started here for the second time, and that must be no error.
        output.start(status);
        // Both tasks must run before the first tick, or the input would miss edges and its samples
        // would be shifted.
        input.start(status);
        ASSERT_EQ(status.code, 0) << describe();
        tick(total + edgesBeyond);
        EXPECT_EQ(read(input, total), expected);
        EXPECT_EQ(read(output), tValues{static_cast<f64>(pattern.back())}) << "read back";
        expectCleanEnd(output);
        expectCleanEnd(input);
    }

    // Blocks name each other by ids, which differ from task to task. These are large enough to be found in
    // the bytes, where the class of the block that they mean takes their place.
    std::unique_ptr<tTask> makeComparableTask() {
        std::unique_ptr<tTask> made = makeTask();
        // Uses up ids until they are large enough. An error ends the loop too, so a failed
        // allocation cannot keep it going.
        while (made->allocatePrimitiveID(status) < 0x1A5A5 && status.code == 0) {
        }
        return made;
    }
    // Makes the blocks of two tasks comparable although their ids differ: each id found in a
    // block's bytes gives way to the type name of the block it belongs to. The multiset leaves the
    // filing order out of the comparison but still counts equal blocks.
    std::multiset<std::string> listLinkedBlocks(tTask& filing) {
        std::multiset<std::string> blocks;
        for (std::string bytes : listBlocks(filing)) {
            for (const nKvRt100::iPrimitiveSettings* other : filing.getFiledSettings()) {
                nKvBroker100::tBufferObjectWriter id;
                id.writeU32(other->getRuntimePrimitiveID(status), nullptr);
                const std::string idBytes(id.getBytes().begin(), id.getBytes().end());
                if (const std::size_t place = bytes.find(idBytes); place != bytes.npos)
                    bytes.replace(place, idBytes.size(), typeid(*other).name());
            }
            blocks.insert(bytes);
        }
        return blocks;
    }
};
INSTANTIATE_TEST_SUITE_P(Generations, TimedLines, testing::Values("R754", "R745"), nameOfModel);

// The same fixture under a second name, so that it can run on another list of models: one board of
// each model that has a cdioRecord.
struct CorrelatedPort : TimedLines {};
INSTANTIATE_TEST_SUITE_P(Models, CorrelatedPort, testing::ValuesIn(listModels([](const auto& board) {
                             return board.cdioRecord != nullptr;
                         })),
                         nameOfModel);

TEST_P(CorrelatedPort, TheInputRepeatsTheOutputOneClockLater) {
    // Programmed I/O gets a short run, because expectEcho hands over the whole pattern before the
    // first edge and no buffer is there to take it.
    for (const auto& [mechanism, total] :
         {std::pair{kDMA, 10'000}, {kInterrupts, 10'000}, {kProgrammedIO, 50}}) {
        SCOPED_TRACE(mechanism);
        // Both tasks are temporaries that live until the call returns, so they outlast the whole
        // run.
        expectEcho(*makeTimed(kDigitalOutput, mechanism, total), *makeTimed(kDigitalInput, mechanism, total),
                   total);
    }
}

// Hands over one sample more than the total in a single call. The write must stop at the total and
// return that count instead of waiting for room that never comes.
TEST(UnbufferedLines, ALongWriteEndsWithTheTotalAsAShortOneDoes) {
    constexpr u32 kTotal = 32'768;  // fills a piece
    tLineRig rig("R754");
    // The rig's own task makes the clock here, at 1 MHz, so the 32,768 samples take about 33 ms.
    rig.task->createChannel({}, u"Dev1/freqout", rig.status);
    rig.set(kCOFrequency, 1e6);
    rig.set(kCOOutputTerminal, u"PFI7");
    rig.task->start(rig.status);
    const auto output = rig.makeTimed(kDigitalOutput, kProgrammedIO, kTotal, u"FrequencyOutput");
    output->start(rig.status);
    tThreadUtility::sleep(1);  // until the thread that the commit has made waits, the clock stands still
    EXPECT_EQ(output->write(tValues(kTotal + 1).data(), kTotal + 1, rig.kPatience, rig.status), kTotal);
    EXPECT_EQ(rig.takeCode(), kWarningWriteLate);  // the clock is faster than the bus
}

// At 10 kHz a sample is due every 0.1 ms, so a read that finds none in time can only have been
// held up itself. Such a read must look for samples once more before it reports a timeout.
TEST(UnbufferedLines, AThreadThatIsHeldUpSeesNoTimeout) {
    tLineRig rig("R754");
    rig.board.setImperfections({.holdUp = 30 * kMillisecond});
    rig.task->createChannel({}, u"Dev1/freqout", rig.status);
    rig.set(kCOFrequency, 1e4);
    rig.set(kCOOutputTerminal, u"PFI7");
    rig.task->start(rig.status);
    const auto input = rig.makeTimed(kDigitalInput, kProgrammedIO, 0, u"FrequencyOutput");
    // Stops at the first error, so that the check below sees that one.
    for (u32 samples = 0; samples < 3000 && rig.status.code == 0; ++samples)
        rig.read(*input, 1, 1, 2);
    EXPECT_EQ(rig.takeCode(), 0);
}

TEST_P(CorrelatedPort, AnInputTakesOneSampleForEachAnalogScan) {
    constexpr u32 kScans = 100;
    const auto input = makeTimed(kDigitalInput, kDMA, 0, u"ai/SampleClock");
    // Started before the analog task, whose scans are its clock, so that it counts them from the
    // first one on.
    input->start(status);
    task->createChannel({}, u"Dev1/ai0", status);
    set(kSampleTimingType, kSampleClock);
    set(kSampleMode, kFinite);
    set(kSamplesPerChannel, kScans);
    set(kSampleClockRate, 50'000.0);
    // Nothing starts the analog task explicitly; the read does.
    EXPECT_EQ(read(*task, kScans).size(), kScans);
    expectCleanEnd(*task);
    // A converter that lags behind its clock runs so many scans more.
    const u32 lag = device.getDescriptor().aiRecord->converter->parameters->scanCountOffset;
    // Asks for more than can come, so that surplus samples would show. The read runs into its
    // timeout and returns what is there: with a lag of 2 that would be 102 samples.
    EXPECT_EQ(read(*input, 2 * kScans, 1, 10).size(), kScans + lag);
    EXPECT_EQ(takeCode(), kStatusTimeout);
}

// The seven edges beyond the total must neither add a sample nor spoil the end. The second call
// runs the same two tasks again without setting them up anew. With a total of 1 the input sees
// just the level from before the run.
TEST_P(TimedLines, AFiniteRunEndsUnderAClockThatGoesOnAndRunsAgain) {
    for (const i32 mechanism : kBuffered) {
        for (const u32 total : {1, 1023, 2049}) {
            SCOPED_TRACE(testing::Message() << total << " by " << mechanism);
            const auto output = makeTimed(kDigitalOutput, mechanism, total),
                       input = makeTimed(kDigitalInput, mechanism, total);
            expectEcho(*output, *input, total, 7);
            expectEcho(*output, *input, total, 7);
        }
    }
}

TEST_P(TimedLines, TheBuffersFollowTheLengthFromRunToRun) {
    for (const i32 mechanism : kBuffered) {
        const auto output = makeTimed(kDigitalOutput, mechanism, 1),
                   input = makeTimed(kDigitalInput, mechanism, 1);
        // Grows and then shrinks, so that a buffer kept from the run before would be too small
        // once and too large once.
        for (const u32 total : {50, 5000, 7}) {
            SCOPED_TRACE(testing::Message() << total << " by " << mechanism);
            for (tTask* each : {output.get(), input.get()})
                each->setAttribute(kSamplesPerChannel, total, status);
            // makeTimed has set the output's buffer to 1 by hand, so it must be set for each
            // length. The input's buffer was never set and has to follow by itself.
            output->setAttribute(kOutputBufferSize, total, status);
            expectEcho(*output, *input, total);
        }
    }
}

// The buffer does not shrink to the 20 samples asked for but stays at 34. The FIFO is to be
// emptied as soon as it holds anything, so a short run need not wait for it to fill. Of the 25
// edges the last five bring nothing.
TEST_P(TimedLines, AShortInputGetsTheSmallestBuffer) {
    for (const i32 mechanism : kBuffered) {
        task = makeTimed(kDigitalInput, mechanism, 20);
        set(kSampleClockRate, 0.0);
        task->start(status);
        EXPECT_EQ(get(kInputBufferSize), 34u);
        EXPECT_EQ(get(kDITransferCondition), kFIFONotEmpty);
        tick(25);
        EXPECT_EQ(read(*task, 20).size(), 20u);
        expectCleanEnd(*task);
    }
}

TEST_P(TimedLines, ASmallBufferRepeatsUntilTheStop) {
    const tBytes pattern = makePattern(10);
    for (const i32 mechanism : kBuffered) {
        for (const u32 onboardOnly : {0, 1}) {
            SCOPED_TRACE(testing::Message() << mechanism << ", on board " << onboardOnly);
            task = makeTimed(kDigitalOutput, mechanism, 0);
            set(kOutputBufferSize, 10u);
            set(kDOOnlyOnboardMemory, onboardOnly);
            write(*task, toValues(pattern));
            // The refusal comes with the write. It is taken here, so that the next round starts
            // without an error.
            if (onboardOnly != 0 && !isNewer()) {
                EXPECT_EQ(takeCode(), kStatusOnboardOnlyNeedsRegeneration);
                continue;
            }
            // Drops what the board has recorded so far, so that the comparison sees this run
            // alone.
            board.takeDigitalOutput();
            task->start(status);
            tick(4205);
            task->stop(status);
            // Edges after the stop must put nothing more out, or the output would be longer than
            // 4205 samples.
            tick(5);
            EXPECT_EQ(board.takeDigitalOutput(), repeat(pattern, 4205));
            ASSERT_EQ(status.code, 0) << describe();
        }
    }
}

// The total decides the length, not the buffer. A buffer of 10 is shown nine and a half times to
// make 95 samples, and of a buffer of 200 the first 95 are shown.
TEST_P(TimedLines, AFiniteOutputOnTheBoardHasItsLengthWhateverTheBuffer) {
    for (const i32 mechanism : kBuffered) {
        for (const u32 bufferSize : {10, 200}) {
            SCOPED_TRACE(testing::Message() << mechanism << ", buffer " << bufferSize);
            const tBytes pattern = makePattern(bufferSize);
            task = makeTimed(kDigitalOutput, mechanism, 95);
            set(kOutputBufferSize, bufferSize);
            set(kDOOnlyOnboardMemory, 1u);
            write(*task, toValues(pattern));
            board.takeDigitalOutput();
            task->start(status);
            tick(95);
            expectCleanEnd(*task);
            EXPECT_EQ(board.takeDigitalOutput(), repeat(pattern, 95));
        }
    }
}

// Neither task has a length, and one run makes both fail. The output has 3000 samples for 3100
// edges and may not repeat them; the input has room for 500 and is not read meanwhile.
TEST_P(TimedLines, WhoeverFallsBehindIsTold) {
    const tBytes pattern = makePattern(3000);
    const auto output = makeTimed(kDigitalOutput, kDMA, 0), input = makeTimed(kDigitalInput, kDMA, 0);
    output->setAttribute(kOutputBufferSize, 3000u, status);
    output->setAttribute(kRegenerationMode, kDoNotRegenerate, status);
    input->setAttribute(kInputBufferSize, 500u, status);
    write(*output, toValues(pattern));
    board.takeDigitalOutput();
    output->start(status);
    input->start(status);
    tick(3100);
    // What fits into the input's buffer of 500: the low level from before the first edge and the
    // first 499 samples of the pattern.
    tValues unread{0};
    unread.insert(unread.end(), pattern.begin(), pattern.begin() + 499);
    EXPECT_EQ(read(*input, 3000), unread);
    EXPECT_EQ(takeCode(), kStatusFIFOOverflow);
    EXPECT_EQ(output->waitUntilDone(kPatience, status), 1u);
    EXPECT_EQ(takeCode(), kStatusFIFOUnderflow);
    EXPECT_EQ(board.takeDigitalOutput(), pattern);
    // The wait has told the error already and it has been taken, but the stop must tell it again.
    output->stop(status);
    EXPECT_EQ(takeCode(), kStatusFIFOUnderflow);
}

// Nobody has waited or written since.
TEST_P(TimedLines, TheStopOfAnOutputTellsWhatItHasDiedOf) {
    for (const i32 mechanism : kBuffered) {
        for (const u32 total : {0, 9000}) {
            SCOPED_TRACE(testing::Message() << total << " by " << mechanism);
            task = makeTimed(kDigitalOutput, mechanism, total);
            set(kOutputBufferSize, 3000u);
            set(kRegenerationMode, kDoNotRegenerate);
            write(*task, toValues(makePattern(3000)));
            task->start(status);
            tick(50);
            task->stop(status);
            EXPECT_EQ(takeCode(), total != 0 ? i32{kWarningStoppedEarly} : 0);
            // Nothing is repeated here, so each run needs samples of its own.
            write(*task, toValues(makePattern(3000)));
            task->start(status);
            tick(3100);
            task->stop(status);
            EXPECT_LT(takeCode(), 0);
        }
    }
}

// A clock that finds the FIFO empty has missed a sample, or it is the one behind the last. Edges that come at
// once overtake all news of them.
TEST_P(TimedLines, AFiniteOutputEndsWithAnErrorOnlyForAGapAndCleanOnlyWithoutOne) {
    const u32 depth = device.getDescriptor().cdioRecord->fifoSize;
    // The stalled edges come while no samples can follow, the edges at once after that, and the
    // later edges when the driver has had time to look. The last two are the codes after the wait
    // and after the stop.
    struct tCase {
        u32 total, stalledEdges, edges, laterEdges;
        i32 end, afterStop;
    };
    // With a total of 2100, one edge too many is no matter if it comes later, but in one burst of
    // 2101 it draws a warning at the stop. A stall of depth edges just empties the FIFO; one more
    // finds a gap. If the remaining edges then bring all 5000 samples out at once, the gap costs a
    // warning, otherwise the run ends with an underflow. In the last case the later edges could
    // finish the run, but the error found before them stands.
    const tCase cases[]{{2100, 0, 2000, 101, 0, 0},
                        {2100, 0, 2100, 1, 0, 0},
                        {2100, 0, 2101, 0, 0, kWarningWriteLate},
                        {5000, depth, 5000 - depth, 0, 0, 0},
                        {5000, depth + 1, 5000 - depth, 0, 0, kWarningWriteLate},
                        {5000, depth + 1, 100, 0, kStatusFIFOUnderflow, kStatusFIFOUnderflow},
                        {3000, depth + 1, 100, 3000, kStatusFIFOUnderflow, kStatusFIFOUnderflow}};
    // Interrupts come very late here, so the verdict cannot rest on their being in time.
    board.setInterruptLatency(100'000'000);
    for (const auto& [total, stalledEdges, edges, laterEdges, end, afterStop] : cases) {
        SCOPED_TRACE(testing::Message() << stalledEdges << " edges in a stall, then " << edges);
        task = makeTimed(kDigitalOutput, kDMA, total);
        write(*task, toValues(makePattern(total)));
        task->start(status);
        if (stalledEdges != 0) {
            // While the stall lasts the output has only what its FIFO holds. The sleep lets the
            // stall pass, so that the remaining samples can flow before the next edges.
            board.stallDMA(1'000'000);
            board.clock(nSimulation::tClock::kDO, stalledEdges);
            tThreadUtility::sleep(2);
        }
        board.clock(nSimulation::tClock::kDO, edges);
        // Gives the driver time to see the state between the two bursts; without it they would
        // count as one.
        tThreadUtility::sleep(1);
        board.clock(nSimulation::tClock::kDO, laterEdges);
        EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
        // The code is read but not taken, so an error from the wait is still there after the stop.
        EXPECT_EQ(status.code, end) << describe();
        task->stop(status);
        EXPECT_EQ(takeCode(), afterStop);
    }
}

// The last samples come just in time, and are out before the channel has counted them.
TEST_P(TimedLines, AnOutputWithoutAGapIsNoErrorHoweverFarTheChannelsCountIsBehind) {
    const u32 depth = device.getDescriptor().cdioRecord->fifoSize;
    task = makeTimed(kDigitalOutput, kDMA, depth + 10);
    write(*task, toValues(makePattern(depth + 10)));
    board.setImperfections({.uncountedBytes = 32});
    // The outcome depends on timing, so one good run would prove little. The samples are written
    // once and serve all ten runs.
    for (u32 run = 0; run < 10; ++run) {
        task->start(status);
        board.stallDMA(kMillisecond);
        board.clock(nSimulation::tClock::kDO, depth);
        tThreadUtility::sleep(1);
        // Ten edges for the samples that waited out the stall, and one behind the last. That extra
        // edge may draw a warning at the stop, so the check below refuses only errors.
        board.clock(nSimulation::tClock::kDO, 11);
        EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
        EXPECT_EQ(status.code, 0) << describe();
        task->stop(status);
        EXPECT_GE(takeCode(), 0);
    }
}

// The clock runs already, and the bus is late with the first samples.
TEST_P(TimedLines, AnOutputWaitsForItsFirstSamplesAndARefusedStartLosesNone) {
    // An analog task without a length gives the clock, a sample every 10 microseconds, before the
    // output is even made.
    const auto clock = makeTask();
    clock->createChannel({}, u"Dev1/ai0", status);
    clock->setAttribute(kSampleTimingType, kSampleClock, status);
    clock->setAttribute(kSampleClockRate, 100'000, status);
    clock->start(status);
    struct tCase {
        u32 written, total, isOnlyOnboard = 0;
    };
    // Finite runs of three lengths, then a pattern of 10 that repeats until the stop. The last
    // case repeats it from the board's memory on the R754 and is the same as the one before on the
    // R745.
    for (const auto& [written, total, isOnlyOnboard] :
         {tCase{1, 1}, {20, 20}, {5000, 5000}, {10, 0}, {10, 0, isNewer()}}) {
        SCOPED_TRACE(testing::Message() << written << ", " << total << ", " << isOnlyOnboard);
        const tBytes pattern = makePattern(written);
        task = makeTimed(kDigitalOutput, kDMA, total, u"ai/SampleClock");
        set(kOutputBufferSize, written);
        set(kDOOnlyOnboardMemory, isOnlyOnboard);
        write(*task, toValues(pattern));
        // A start must wait through 1 and 50 ms, but give up at 150 ms with nothing put out. The
        // run without a stall comes last, to show that after the refusal the pattern still begins
        // with its first sample.
        for (const u32 stall : {1, 50, 150, 0}) {
            task->commit(status);  // puts the lines' first levels out
            board.takeDigitalOutput();
            board.stallDMA(stall * kMillisecond);
            task->start(status);
            if (stall > 100) {
                EXPECT_EQ(takeCode(), kStatusFIFOUnderflow);
                EXPECT_EQ(board.takeDigitalOutput().size(), 0u);
                // Waits out the stall, so that it does not reach into the next run.
                tThreadUtility::sleep(stall);
                continue;
            }
            // At 100 kHz about 100 samples go out in this time. A repeating output must therefore
            // show at least 90, which leaves some room for a slow beginning.
            tThreadUtility::sleep(1);
            if (total != 0)
                expectCleanEnd(*task);
            task->stop(status);
            EXPECT_EQ(status.code, 0) << stall << describe();
            const tBytes shown = board.takeDigitalOutput();
            // A run without a total has no known length, so as many repeats are expected as were
            // shown.
            EXPECT_EQ(shown, repeat(pattern, total != 0 ? total : static_cast<u32>(shown.size())));
            EXPECT_GE(shown.size(), total != 0 ? total : 90);
        }
        // The stall is long enough to keep the start waiting for its first samples. The abort from
        // this thread must end it within a millisecond instead of at the end of the stall.
        board.stallDMA(kSecond);
        // The worker has its own status, because this thread goes on using the shared one.
        tStatus2 told;
        tWorker starter([&] { task->start(told); });
        tThreadUtility::sleep(10);
        const u64 begin = tPlatformClock::now();
        task->abort(status);
        starter.waitForEnd();
        EXPECT_LT(tPlatformClock::now() - begin, kMillisecond);
        EXPECT_EQ(told.code, kStatusCancelled);
    }
}

// Of 350 samples the buffer of 100 keeps the newest. The first read returns nothing and tells of
// the loss; the second must deliver again without a restart.
TEST_P(TimedLines, AnInputThatOverwritesSaysSoAndGoesOn) {
    for (const i32 mechanism : kBuffered) {
        task = makeTimed(kDigitalInput, mechanism, 0);
        set(kOverwriteMode, kOverwrite);
        set(kInputBufferSize, 100u);
        task->start(status);
        tick(350);
        EXPECT_EQ(read(*task, 50), tValues());
        EXPECT_EQ(takeCode(), kStatusBufferOverwritten);
        EXPECT_EQ(read(*task, 50).size(), 50u);
    }
}

// The refill begins before the start; a task that it has ended must not start clean and stay silent.
TEST_P(TimedLines, AnOutputThatIsShortOfSamplesBeforeItsStartSaysSo) {
    // Ten samples for a total of 3000, and no repeating. Either the start or the wait may be the
    // one to tell, so the code is taken after both.
    task = makeTimed(kDigitalOutput, kInterrupts, 3000);
    set(kRegenerationMode, kDoNotRegenerate);
    write(*task, toValues(makePattern(10)));
    task->start(status);
    task->waitUntilDone(kPatience, status);
    EXPECT_EQ(takeCode(), kStatusNoSamplesToGenerate);
}

// Leads one task through a row of mechanisms and compares it at each step with a fresh one that
// has had only the present settings. Anything left over from an earlier step shows as a different
// block. A run then proves that the changed task also works.
TEST_P(TimedLines, AChangedTaskFilesWhatANewOneWould) {
    constexpr u32 kTotal = 60;
    for (const i32 type : {kDigitalOutput, kDigitalInput}) {
        const bool isOutput = type == kDigitalOutput;
        const auto mechanismID = isOutput ? kDOTransferMechanism : kDITransferMechanism;
        const auto addChannel = [&](tTask& to, bool isSecond) {
            addLines(to, isSecond ? u"second" : u"lines",
                     isOutput ? (isSecond ? u"port0/line7" : u"port0/line0:3")
                              : (isSecond ? u"port0/line0" : u"port0/line4:7"),
                     type);
        };
        const auto choose = [&](tTask& of, i32 mechanism) {  // 0: on demand
            of.setAttribute(kSampleTimingType, mechanism != 0 ? kSampleClock : kOnDemand, status);
            of.setAttribute(kSampleClockSource, u"PFI1", status);
            of.setAttribute(kSampleMode, kFinite, status);
            of.setAttribute(kSamplesPerChannel, kTotal, status);
            // The reset removes what an earlier mechanism has set, which the fresh task never had.
            if (mechanism == 0 || mechanism == kDMA)
                of.resetAttribute(mechanismID, {}, status);
            else
                of.setAttribute(mechanismID, mechanism, status);
        };
        task = makeComparableTask();
        addChannel(*task, false);
        // Programmed I/O is reached once from DMA and once from interrupts, and the row ends where
        // it began, on demand.
        for (const i32 mechanism :
             std::initializer_list<i32>{0, kDMA, kProgrammedIO, kInterrupts, kProgrammedIO, kDMA, 0}) {
            SCOPED_TRACE(testing::Message() << type << " by " << mechanism);
            const auto fresh = makeComparableTask();
            addChannel(*fresh, false);
            // The second channel comes and goes, so both its arrival and its removal are compared.
            // The task is left with the one channel that the run below needs.
            for (const bool hasSecond : {true, false}) {
                for (tTask* each : {task.get(), fresh.get()}) {
                    if (hasSecond)
                        addChannel(*each, true);
                    else
                        each->removeChannel(u"second", status);
                    choose(*each, mechanism);
                }
                EXPECT_EQ(listLinkedBlocks(*task), listLinkedBlocks(*fresh));
                ASSERT_EQ(status.code, 0) << describe();
            }
            // On demand there is no clock, so a single value is passed across the wires: 6 sets
            // the second and third of the four lines.
            if (mechanism == 0) {
                const auto other = isOutput ? makeLines(u"port0/line4:7", kDigitalInput)
                                            : makeLines(u"port0/line0:3", kDigitalOutput);
                write(isOutput ? *task : *other, {6});
                EXPECT_EQ(read(isOutput ? *other : *task), tValues{6});
                task->stop(status);
            } else if (isOutput) {
                expectEcho(*task, *makeTimed(kDigitalInput, kDMA, kTotal), kTotal);
            } else {
                expectEcho(*makeTimed(kDigitalOutput, kDMA, kTotal), *task, kTotal);
            }
        }
    }
}

TEST_P(TimedLines, ATaskTurnsRoundWithItsChannels) {
    task = makeTimed(kDigitalInput, kDMA, 60);
    task->commit(status);
    // The outputs are added before the inputs go, so the task is never without a channel. It keeps
    // its clock and its total of 60 through the change.
    addLines(*task, u"outputs", u"port0/line0:3", kDigitalOutput);
    task->removeChannel(u"lines", status);
    expectEcho(*task, *makeTimed(kDigitalInput, kDMA, 60), 60);
}

// No edge is ever given, so the call in the worker can only end by the abort or the removal.
TEST_P(TimedLines, AbortAndRemovalEndABlockedCallAndNothingStaysHeld) {
    for (const i32 type : {kDigitalInput, kDigitalOutput}) {
        for (const i32 mechanism : {kDMA, kInterrupts, kProgrammedIO}) {
            for (const bool removes : {false, true}) {
                if (type == kDigitalOutput && mechanism == kProgrammedIO)
                    continue;  // a full FIFO refuses at once
                SCOPED_TRACE(testing::Message() << type << " by " << mechanism << ", removal " << removes);
                tValues values(20'000);
                task = makeTimed(type, mechanism, 0);
                if (type == kDigitalOutput) {
                    set(kOutputBufferSize, 5000u);
                    set(kRegenerationMode, kDoNotRegenerate);
                    // Fills the buffer, so that the write in the worker finds no room and has to
                    // wait.
                    write(*task, tValues(5000));
                }
                task->start(status);
                ASSERT_EQ(status.code, 0) << describe();
                tStatus2 told;
                tWorker user([&] {
                    if (type == kDigitalOutput)
                        task->write(values.data(), 20'000, kWaitForever, told);
                    else
                        task->read(values.data(), 1, kWaitForever, told);
                });
                // Gives the worker time to enter its call, so that a waiting call is ended and not
                // one about to begin.
                tThreadUtility::sleep(5);
                if (removes)
                    restartDevice();
                else
                    task->abort(status);
                user.waitForEnd();
                EXPECT_EQ(told.code, kStatusCancelled);
                // Letting go may fail here, after a removal above all, and that is not what is
                // tested. A status of its own keeps such an error out of the shared one.
                tStatus2 dropped;
                task->unreserve(dropped);
                // New tasks on the same lines and clock can run only if the ended one has given
                // everything back.
                expectEcho(*makeTimed(kDigitalOutput, kDMA, 5), *makeTimed(kDigitalInput, kDMA, 5), 5);
            }
        }
    }
}

}  // namespace
}  // namespace nTest
