// From attributes and volts to the pins, on every way that samples can take.
#include "support/allocations.h"
#include "support/tWorker.h"
#include "tOutputRig.h"

namespace nTest {
namespace {

using tSpacings = std::vector<u64>;
// Both ways feed the output from a buffer. A test that loops over them expects the same updates
// from either, and any difference in status codes is spelled out in the test.
constexpr i32 kBufferedMechanisms[]{kDMA, kInterrupts};

// One test body runs once for each model in kModelsWithOutputs, because the model name from
// GetParam() builds the rig. Where boards differ, a test asks isOlder() or the descriptor instead
// of assuming a resolution or FIFO size.
struct Output : testing::TestWithParam<const char*>, tOutputRig {
    Output() : tOutputRig(GetParam()) {}

    // Answers the line: an older board has only one for it.
    u32 exportClock() {
        set(kSampleClockDestinations, std::vector<tName>{isOlder() ? u"PFI2" : u"PFI6"});
        return isOlder() ? 2 : 6;
    }
};
// The prefix is empty and the generator returns the model name, so that name alone tells the
// instances apart. It must therefore be unique and made of characters that are valid in a test
// name.
INSTANTIATE_TEST_SUITE_P(, Output, testing::ValuesIn(kModelsWithOutputs),
                         [](const auto& info) { return info.param; });

// ---- On demand

TEST_P(Output, EachOutputShowsItsOwnVoltageAndNoCodeWraps) {
    const nSylRLP100::tAOCapabilityRecord& record = *device.getDescriptor().aoRecord;
    // An older board's code is a plain fraction of full scale: 5 V of 10 V is 1024 of 2048 at 12
    // bits and 16384 of 32768 otherwise. A newer board has 3244.356 codes per volt, and 5 times
    // that rounds to 16222.
    const i32 five = !isOlder() ? 16222 : record.resolution == 12 ? 1024 : 16384;
    // On an older board +10 V would be 2048 or 32768, one past the largest signed code, and would
    // wrap to the most negative voltage. The expected code is therefore one less, 2047 or 32767. A
    // newer board reaches 32444, which still fits.
    const i32 ten = isOlder() ? 2 * five - 1 : 32444;
    const std::pair<f64, i32> values[]{{5, five}, {10, ten}, {-10, -2 * five}, {-5, -five}};
    // The channels are listed out of numerical order, so a value sent to the output at its list
    // position instead of its number shows up as a wrong code.
    renewTask(record.channelCount == 4 ? std::vector<u32>{1, 0, 3, 2} : std::vector<u32>{1, 0});
    for (const u32 isSoftwareUpdate : {0, 1}) {
        set(kAOSampleClockIsTimebase, isSoftwareUpdate);
        // Four turns rotate the table, so each output shows all four voltages and neighbours
        // differ at any time. In turn 0, ao1 gets 10 V and ao0 gets 5 V; in turn 1, ao1 gets -10 V
        // and ao0 gets 10 V.
        for (u32 turn = 0; turn < 4; ++turn) {
            std::vector<f64> volts;
            for (const u32 output : waveform.outputs)
                volts.push_back(values[(turn + output) % 4].first);
            ASSERT_EQ(write(volts), 1u) << describe();
            for (const u32 output : waveform.outputs)
                EXPECT_EQ(getCode(output), values[(turn + output) % 4].second) << "ao" << output;
        }
    }
}

TEST(OutputOnDemand, AnInputTaskReadsItBack) {
    tOutputRig rig;
    rig.write({-3.25, 5});
    // The rig's task lists ao1 before ao0, so the second value, 5 V, belongs to ao0. The pin shows
    // 5.00007 V because the code is a whole number: 16222 / 3244.356 = 5.00007.
    EXPECT_NEAR(rig.board.getOutput(0), 5.00007, 5e-6);
    const auto input = rig.makeTask();
    input->createChannel({}, u"Dev1/ai0", rig.status);
    input->setAttribute(kAIInputSource, u"_ao0_vs_aognd", rig.status);
    f64 volts = 0;
    EXPECT_EQ(input->read(&volts, 1, rig.kPatience, rig.status), 1u);
    EXPECT_NEAR(volts, 5.00007, 5e-6);
}

TEST(OutputOnDemand, TheCodesOfANewerBoardComeFromItsEEPROM) {
    tOutputRig rig;
    // The order matters: the old task goes first, the bytes are in place before the device
    // restarts and reads them, and the new task's verify then leaves its warning, if there is one,
    // in rig.status for the caller.
    const auto restartWith = [&](u32 address, std::array<u8, 4> bytes) {
        rig.task.reset();
        for (const u8 byte : bytes)
            rig.board.setEEPROM(address++, byte);
        rig.restartDevice();
        rig.renewTask({1, 0});
        rig.task->verify(rig.status);
    };
    restartWith(344, {0x42, 0xC8, 0, 0});
    rig.write({5, 5});
    // The four bytes belong to ao1 alone. Its offset coefficient becomes 100, so 5 V gives 16222 +
    // 100 there, while ao0 keeps 16222.
    EXPECT_EQ(rig.getCode(1), 16322);
    EXPECT_EQ(rig.getCode(0), 16222);
    const std::vector<f64> coefficients = rig.get(kAOOutputCoefficients, u"ao1");
    ASSERT_EQ(coefficients.size(), 2u);
    EXPECT_EQ(coefficients[0], 100);
    EXPECT_NEAR(coefficients[1], 3244.356, 1e-3);

    restartWith(348, {0x42, 0xC8, 0, 0});  // as the gain
    // The same bytes are no plausible gain. The verify inside restartWith warns, and the
    // coefficient stays at 3244.356 instead of taking the stored value.
    EXPECT_EQ(rig.takeCode(), kWarningOutputCalibrationInvalid);
    EXPECT_NEAR(rig.get(kAOOutputCoefficients, u"ao1").at(1), 3244.356, 1e-3);
}

TEST_P(Output, AWriteWithOneBadValueReachesNoPin) {
    set(kAOMinimum, -5);
    set(kAOMaximum, 5);
    // The bad value sits in the second update of two, so a write that checks as it goes would
    // already have put out the first. NaN compares false with both limits, so it is caught only by
    // asking whether a value lies inside them, not whether it lies outside.
    for (const f64 bad : {5.1, -5.1, std::nan("")}) {
        EXPECT_EQ(write({1, 2, 3, bad}), 0u);
        EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
        EXPECT_EQ(getCode(0), 0);
        EXPECT_EQ(getCode(1), 0);
    }
    setClock(10'000, 10, 10);
    EXPECT_EQ(write({1, 2, 3, 5.1}), 0u);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    std::vector<f64> volts = waveform.getVolts(0, 10);
    set(kAOMinimum, -10);
    write(volts);
    volts.back() = 5.1;
    // The buffer already holds a good waveform here. The refused write must not touch it, which
    // the start below proves by putting out its ten updates.
    EXPECT_EQ(write(volts), 0u);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    task->start(status);
    EXPECT_EQ(finish().size(), 10u);

    renewTask({0});
    reset(kAOMinimum);
    reset(kAOMaximum);
    // With both limits reset, 0 V is still accepted but 0.1 V is already out of range, so a task
    // whose limits are unset cannot drive a pin to that voltage.
    EXPECT_EQ(write({0}), 1u);
    EXPECT_EQ(write({0.1}), 0u);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
}

// ---- Waveforms

TEST_P(Output, AFiniteWaveformComesOutWholeAndEvenlySpaced) {
    for (const i32 mechanism : kBufferedMechanisms) {
        for (const u32 updates : {2, 1000, 10'000}) {
            SCOPED_TRACE(std::to_string(mechanism) + ", " + std::to_string(updates));
            setClock(3000, updates, updates);
            set(kAOTransferMechanism, mechanism);
            startWith(updates);
            // The 20 MHz timebase divided by 3000 is 6666.67, which rounds to 6667. The rate read
            // back is the one really produced, 20 MHz / 6667 = 2999.85 Hz.
            EXPECT_EQ(get(kSampleClockDivisor), 6667u);
            EXPECT_NEAR(get(kSampleClockRate), 2999.85, 1e-3);
            const std::vector<u64> times = finish();
            EXPECT_EQ(times.size(), updates);
            // Times are in nanoseconds and a timebase period is 50 of them. Equal spacings are
            // merged into one entry, so a list with a single entry means that no interval in the
            // run differs from the others.
            EXPECT_EQ(getSpacings(times), tSpacings{6667 * 50});
        }
    }
}

TEST_P(Output, ABufferRepeatsUntilTheStopAndBeginsAnewAtEachStart) {
    for (const i32 mechanism : kBufferedMechanisms) {
        for (const u32 isOnlyOnboard : {0, 1}) {
            SCOPED_TRACE(std::to_string(mechanism) + ", " + std::to_string(isOnlyOnboard));
            setClock(100'000, 10);
            set(kAOTransferMechanism, mechanism);
            set(kAOOnlyOnboardMemory, isOnlyOnboard);
            if (device.getDescriptor().aoRecord->outputWindow != nullptr)
                set(kOutputOnboardBufferSize, 4096);  // or the start has 64 MB to fill
            write(waveform.getVolts(0, 10));
            // Both runs use the one write above. At 10 us per update the first run ends after
            // about 10,303 updates, three into the ten of the buffer, so a second start that
            // resumed there instead of at the first sample would be noticed.
            for (const u32 milliseconds : {103, 7}) {
                task->start(status);
                time.advance(milliseconds * kMillisecond + 35 * kMicrosecond);
                const std::vector<u64> times = stop(10);
                EXPECT_GE(times.size(), milliseconds * 100);
                EXPECT_EQ(getSpacings(times), tSpacings{10 * kMicrosecond});
            }
        }
    }
}

TEST_P(Output, TheBoardsMemoryNeverRepeatsAPartOfTheWaveform) {
    set(kAOOnlyOnboardMemory, 1);
    for (const i32 mechanism : kBufferedMechanisms) {
        set(kAOTransferMechanism, mechanism);
        setClock(1000, 10, 30);
        write(waveform.getVolts(0, 4));
        task->start(status);
        // Four samples go two and a half times into a buffer of 10, so repeating the memory would
        // cut the waveform short. The start is refused before any update comes out.
        EXPECT_EQ(takeCode(), kStatusNoSamplesToGenerate);
        EXPECT_EQ(board.takeUpdates().size(), 0u);
        startWith(5);
        // Five samples fill the buffer exactly twice, so the 30 updates are six whole passes of
        // the waveform.
        EXPECT_EQ(finish(5).size(), 30u);
        setClock(1000, 10, 4);
        // Here four samples suffice in the same buffer of 10, because the run ends after four
        // updates and nothing has to repeat.
        startWith(4);
        EXPECT_EQ(finish().size(), 4u);
    }
}

TEST_P(Output, AnOddNumberOfSamplesRepeatsRightOrIsRefused) {
    renewTask({0});
    setClock(100'000, 11);
    if (device.getDescriptor().aoRecord->outputWindow != nullptr)
        set(kOutputOnboardBufferSize, 4096);
    for (const i32 mechanism : kBufferedMechanisms) {
        for (const u32 isOnlyOnboard : {0, 1}) {
            SCOPED_TRACE(std::to_string(mechanism) + ", " + std::to_string(isOnlyOnboard));
            set(kAOTransferMechanism, mechanism);
            set(kAOOnlyOnboardMemory, isOnlyOnboard);
            // An older board that repeats from its own memory cannot take 11 samples of a single
            // output. It says so at verify, so this combination is never started.
            if (isOlder() && isOnlyOnboard != 0) {
                task->verify(status);
                EXPECT_EQ(takeCode(), kStatusBufferSizeNotAMultiple);
                continue;
            }
            startWith(11);
            time.advance(50 * kMillisecond);
            // 50 ms at 100 kHz are 5000 updates, over 450 passes of the 11 samples, so a sample
            // added or dropped at the seam would shift the waveform many times over.
            EXPECT_GE(stop(11).size(), 5000u);
        }
    }
}

TEST_P(Output, AnOddNumberOfSamplesBeforeTheStartIsNotFilledUp) {
    renewTask({0});
    setClock(100'000, 20'000, 10'000);
    set(kRegenerationMode, kDoNotRegenerate);
    for (const i32 mechanism : kBufferedMechanisms) {
        set(kAOTransferMechanism, mechanism);
        // Either count is odd, and with one output the last sample before the start has no
        // partner. The rest follows directly, 1501 + 8499 or 5001 + 4999, so a filler sample in
        // between would displace all that come after it.
        const u32 first = device.getDescriptor().aoRecord->fifoSize < 5000 ? 1501 : 5001;
        startWith(first);
        write(waveform.getVolts(first, 10'000 - first));
        EXPECT_EQ(finish().size(), 10'000u) << mechanism;
    }
}

TEST_P(Output, WithoutRegenerationEachValueComesOnceAndTheRunEndsWithTheLast) {
    // Comparing with a std::string compares the text; two plain character pointers would be
    // compared by address. The R754 runs for 5 s at this rate, the others for 250 ms.
    const u32 total = GetParam() == std::string("R754") ? 1'000'000 : 50'000;
    renewTask({1});
    setClock(200'000, 20'000);
    set(kRegenerationMode, kDoNotRegenerate);
    startWith(20'000);
    // The buffer holds 20,000 updates and starts full, so each write has to wait until older
    // samples have gone out. This loop thus also checks that a writer keeps pace without
    // overwriting anything not yet put out.
    for (u32 written = 20'000; written < total; written += 10'000)
        ASSERT_EQ(write(waveform.getVolts(written, 10'000)), 10'000u) << describe();
    // The run has no set length, so running out of samples is what ends it. The wait does return
    // 1, but with the underflow as its code, and the stop reports the same code again.
    EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
    EXPECT_EQ(takeCode(), kStatusFIFOUnderflow);
    task->stop(status);
    EXPECT_EQ(takeCode(), kStatusFIFOUnderflow);
    // An older chip strobes the last code again until its interrupt has been served.
    std::vector<nSimulation::tUpdate> updates = board.takeUpdates();
    // The size test comes first and keeps at least total updates, so a missing update is not
    // hidden and updates[total - 1] exists. Only repeats of the last code are dropped; any other
    // extra update stays and fails the count.
    while (isOlder() && updates.size() > total && updates.back().code == updates[total - 1].code)
        updates.pop_back();
    const std::vector<u64> times = waveform.check(updates);
    EXPECT_EQ(times.size(), total);
    EXPECT_EQ(getSpacings(times), tSpacings{5 * kMicrosecond});
    EXPECT_EQ(getCode(1), tWaveform::getCode(total - 1, 1));
}

// A bus may be late with the first samples. When it is too late, the next start puts the same ones out.
TEST_P(Output, ARunWaitsForItsFirstSamplesAndARefusedStartLosesNone) {
    struct tCase {
        u32 written, updates, isOnlyOnboard = 0;
    };
    // The cases are a very short run, a long one, an endless one, and then three from the board's
    // memory: endless, repeated three times, and ending before the written samples do. Zero
    // updates stands for a run without a set length.
    for (const auto& [written, updates, isOnlyOnboard] :
         {tCase{2, 2}, {1000, 1000}, {10, 0}, {10, 0, 1}, {10, 30, 1}, {10, 4, 1}}) {
        SCOPED_TRACE(testing::Message() << written << ", " << updates << ", " << isOnlyOnboard);
        renewTask({1, 0});
        setClock(100'000, written, updates);
        set(kAOTransferMechanism, kDMA);
        set(kAOOnlyOnboardMemory, isOnlyOnboard);
        if (device.getDescriptor().aoRecord->outputWindow != nullptr)
            set(kOutputOnboardBufferSize, 4096);
        // The commit comes before the clock is read, so its cost does not count towards the
        // millisecond allowed to the refused start.
        const u64 begin = (task->commit(status), tPlatformClock::now());
        task->start(status);
        EXPECT_EQ(takeCode(), isOnlyOnboard ? kStatusNoSamplesToGenerate : kStatusFIFOUnderflow);
        EXPECT_LT(tPlatformClock::now() - begin, kMillisecond) << "there was nothing to wait for";
        write(waveform.getVolts(0, written));
        // The samples were written once, and all four starts live on them. The stall of 150 ms
        // comes before the one of 0, so the last start shows that a refused one has used none up.
        for (const u32 stall : {1, 50, 150, 0}) {
            board.stallDMA(stall * kMillisecond);
            task->start(status);
            // A start waits out a stall of 50 ms but gives up on 150 ms when samples come through
            // the buffer. From the board's memory it waits longer and succeeds, so that case goes
            // on to the checks below.
            if (stall > 100 && isOnlyOnboard == 0) {
                EXPECT_EQ(takeCode(), kStatusFIFOUnderflow);
                EXPECT_EQ(board.takeUpdates().size(), 0u);
                // The stall has to pass first, or the next start would still meet the rest of it.
                tThreadUtility::sleep(stall);
                continue;
            }
            ASSERT_EQ(status.code, 0) << stall << describe();
            tThreadUtility::sleep(1);
            // One millisecond at 100 kHz is about 100 updates; 90 leaves room for the time the
            // start itself takes. A finite run must deliver its exact count.
            EXPECT_GE((updates != 0 ? finish(written) : stop(written)).size(), updates != 0 ? updates : 90);
        }
    }
}

// Nobody looks at the board while DMA fills it.
TEST_P(Output, TheBoardsMemoryIsFilledInBurstsOfAnyLength) {
    set(kAOOnlyOnboardMemory, 1);
    setClock(10'000, 1000, 1000);
    // Each seed gives another pattern of bursts and outages, and a failing pattern can be repeated
    // from its seed.
    for (u64 seed = 0; seed < 20; ++seed) {
        board.setImperfections({.seed = seed, .burstBytes = 4096, .outage = 5 * kMillisecond});
        startWith(1000);
        EXPECT_EQ(finish().size(), 1000u);
    }
}

TEST_P(Output, AbortAndRemovalEndAStartThatWaitsForSamples) {
    for (const u32 isOnlyOnboard : {0, 1}) {
        for (const bool isRemoved : {false, true}) {
            setClock(1000, 10, 10);
            set(kAOOnlyOnboardMemory, isOnlyOnboard);
            write(waveform.getVolts(0, 10));
            // Updates left over from earlier are discarded, so that the count at the end of the
            // round covers its own run alone.
            board.takeUpdates();
            board.stallDMA(kSecond);
            tStatus2 told;
            // The start blocks on another thread and reports into its own status, because this
            // thread uses the shared one for the abort meanwhile.
            tWorker starter([&] { task->start(told); });
            tThreadUtility::sleep(10);
            const u64 begin = tPlatformClock::now();
            if (isRemoved)
                EXPECT_EQ(device.remove(), 0u);
            else
                task->abort(status);
            starter.waitForEnd();
            // The stall lasts a whole second, so an end within a millisecond means that the
            // waiting start was woken, not that its samples arrived.
            EXPECT_LT(tPlatformClock::now() - begin, kMillisecond);
            EXPECT_EQ(told.code, kStatusCancelled);
            board.stallDMA(0);
            if (isRemoved) {
                device.insert(status);
                write(waveform.getVolts(0, 10));
                board.takeUpdates();
            }
            // After an abort the samples written before are still there and the start needs no new
            // write. After a removal the waveform has been written again first.
            task->start(status);
            EXPECT_EQ(finish().size(), 10u);
        }
    }
}

// Whoever has heard of it already hears it again from the stop.
TEST_P(Output, TheStopTellsWhatARunHasDiedOf) {
    for (const i32 mechanism : kBufferedMechanisms) {
        for (const u32 total : {0, 1000}) {
            // The mechanism decides what a starved run is said to have died of: an underflow with
            // DMA, a lack of samples with interrupts. The length of the run makes no difference.
            const i32 code = mechanism == kDMA ? i32{kStatusFIFOUnderflow} : i32{kStatusNoSamplesToGenerate};
            for (const std::string_view first : {"", "wait", "write"}) {
                SCOPED_TRACE(std::to_string(mechanism) + ", " + std::to_string(total) + " " +
                             std::string(first));
                setClock(100'000, 100, total);
                set(kAOTransferMechanism, mechanism);
                set(kRegenerationMode, kDoNotRegenerate);
                startWith(100);
                // The 100 samples last 1 ms at 100 kHz, so after 2 s the run is long dead, whether
                // it was endless or meant to put out 1000.
                tThreadUtility::sleep(2000);
                if (first == "wait")
                    task->waitUntilDone(kPatience, status);
                if (first == "write")
                    write(waveform.getVolts(100, 100));
                // Nothing is reported until some call asks. With neither a wait nor a write in
                // between, the stop is the first to tell.
                EXPECT_EQ(takeCode(), first.empty() ? 0 : code);
                task->stop(status);
                EXPECT_EQ(takeCode(), code);
                // A run that died still leaves the task committed after the stop.
                EXPECT_EQ(task->getState(), tTask::kCommitted);
            }
        }
    }
}

// A FIFO need not hold whole updates, so it may still have a sample then.
TEST_P(Output, ABusThatFallsBehindIsToldFromAFaultOfTheDAC) {
    // 4096 samples last at most about 41 ms at 100 kHz, so the stall of 200 ms outlasts what the
    // board has in store. The finite run takes 500 ms, so the stall falls within it too.
    if (device.getDescriptor().aoRecord->outputWindow != nullptr)
        set(kOutputOnboardBufferSize, 4096);
    for (const u32 total : {0, 50'000}) {
        setClock(100'000, 1000, total);
        startWith(1000);
        board.stallDMA(200 * kMillisecond);
        EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
        EXPECT_EQ(takeCode(), kStatusFIFOUnderflow) << total;
        task->stop(status);
        EXPECT_EQ(takeCode(), kStatusFIFOUnderflow) << total;
        board.stallDMA(0);
    }
}

TEST_P(Output, AStopInItsCourseIsCleanOrWarnsOfTheRest) {
    for (const i32 mechanism : kBufferedMechanisms) {
        for (const u32 total : {0, 100'000}) {
            set(kAOTransferMechanism, mechanism);
            setClock(1000, 5000, total);
            set(kRegenerationMode, kDoNotRegenerate);
            for (u32 round = 0; round < 20; ++round) {
                startWith(5000);
                // The stop comes between 10 and 143 ms into 5 s of samples, in steps of 7 ms, so
                // it meets the transfer at many different points but never after the end. Only a
                // finite run has a rest to warn of.
                tThreadUtility::sleep(10 + 7 * round);
                task->stop(status);
                EXPECT_EQ(takeCode(), total != 0 ? i32{kWarningStoppedEarly} : 0);
            }
        }
    }
}

TEST(OutputByInterrupts, EveryRequestConditionKeepsTheFIFOFed) {
    // Three outputs make an update of an odd number of samples, so filling a FIFO to half or whole
    // need not end on a whole update.
    tOutputRig rig("R784", {3, 0, 2});
    for (const i32 condition : {kRequestOneSample, kRequestHalfFIFO, kRequestWholeFIFO}) {
        rig.setClock(10'000, 6000, 6000);
        rig.set(kAOTransferMechanism, kInterrupts);
        rig.set(kAOTransferCondition, condition);
        rig.startWith(6000);
        EXPECT_EQ(rig.finish().size(), 6000u) << condition;
    }
}

TEST(OutputByDMA, AWriteAllocatesNothing) {
    tOutputRig rig;
    rig.setClock(100'000, 2000);
    rig.set(kRegenerationMode, kDoNotRegenerate);
    rig.startWith(2000);
    // The voltages are prepared before the count is taken, and the task is called directly, so the
    // vector's own allocation is not charged to the write.
    const std::vector<f64> volts = rig.waveform.getVolts(0, 1000);
    const u64 before = countAllocations();
    rig.task->write(volts.data(), 1000, rig.kPatience, rig.status);
    EXPECT_EQ(countAllocations(), before);
}

// The ring is so small that its last samples go out sooner than the channel counts them.
TEST(OutputByDMA, ASoundRunEndsCleanHoweverFarTheChannelsCountIsBehind) {
    tOutputRig rig("R750");
    rig.set(kOutputOnboardBufferSize, 16);
    rig.board.setImperfections({.uncountedBytes = 32});
    // Each length exceeds the ring of 16, and the steps let the last sample land at different
    // places in it.
    for (u32 updates = 20; updates < 200; updates += 2) {
        rig.setClock(1'000'000, updates, updates);
        rig.startWith(updates);
        EXPECT_EQ(rig.finish().size(), updates);
    }
}

// ---- Triggers and clocks

TEST_P(Output, AStartTriggerHoldsItBackAndAPauseStretchesIt) {
    setClock(1000, 20, 20);
    set(kStartTriggerType, kDigitalEdge);
    set(kStartTriggerDigitalSource, u"PFI1");
    set(kPauseTriggerType, kDigitalLevel);
    set(kPauseTriggerDigitalSource, u"PFI3");
    startWith(20);
    time.advance(50 * kMillisecond);
    const u64 edge = tPlatformClock::now();
    board.setLine(tLines::kPFI, 1, true);
    // The pause begins half a period after an update and lasts 10 ms. The 19 intervals of 1 ms
    // between the first and last update thus stretch to 29 ms in all.
    time.advance(4'500 * kMicrosecond);
    board.setLine(tLines::kPFI, 3, true);
    time.advance(10 * kMillisecond);
    board.setLine(tLines::kPFI, 3, false);
    const std::vector<u64> times = finish();
    ASSERT_EQ(times.size(), 20u);
    EXPECT_NEAR(times[0], edge, kMicrosecond);
    EXPECT_NEAR(times[19] - times[0], 29 * kMillisecond, 10 * kMicrosecond);
}

TEST_P(Output, AnOutsideClockGivesOneUpdateForEachPulse) {
    setClock(1000, 100);
    set(kSampleClockSource, u"PFI2");
    set(kAOOnlyOnboardMemory, 1);
    startWith(100);
    // Ten pulses of the 100 that the memory could serve give ten updates, so none comes at the
    // start or from the board's own clock.
    pulse(2, 10);
    set(kSampleClockRate, 2000);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    EXPECT_EQ(stop().size(), 10u);
}

TEST_P(Output, TheExportedClockHasOnePulseForEachUpdate) {
    setClock(1000, 20, 20);
    const u32 pfi = exportClock();
    // Taking the pulses before the start clears the count, so the later reading holds those of
    // this run alone.
    board.takePulses(tLines::kPFI, pfi);
    startWith(20);
    EXPECT_EQ(finish().size(), 20u);
    EXPECT_EQ(board.takePulses(tLines::kPFI, pfi), 20u);
}

TEST_P(Output, ASinglePointLoopPutsEachValueOutAtTheNextClock) {
    set(kSampleTimingType, kSampleClock);
    set(kSampleClockRate, 1000);
    if (GetParam() != std::string("R754"))  // which has no such mode, but runs without a buffer all the same
        set(kSampleMode, kHardwareTimedSinglePoint);
    for (u32 run = 0; run < 2; ++run) {
        task->start(status);
        u32 late = 0;
        // The first clock is waited for without a write, so the loop begins just after a clock
        // edge and has a whole period for each value.
        task->waitForNextSampleClock(1, late, status);
        const u64 begin = tPlatformClock::now();
        for (u32 update = 10 * run; update < 10 * run + 10; ++update) {
            write(waveform.getVolts(update, 1));
            // The new value must not reach the pin before the next clock. Consecutive updates have
            // different codes, and the second run goes on with updates 10 to 19, so an old value
            // cannot pass for a new one.
            EXPECT_NE(getCode(1), tWaveform::getCode(update, 1));
            task->waitForNextSampleClock(1, late, status);
            ASSERT_EQ(status.code, 0) << describe();
            EXPECT_EQ(getCode(0), tWaveform::getCode(update, 0));
            EXPECT_EQ(getCode(1), tWaveform::getCode(update, 1));
        }
        // Ten waits at 1 kHz take 10 ms, which shows that each returns at the very next clock and
        // skips none.
        EXPECT_NEAR(tPlatformClock::now() - begin, 10 * kMillisecond, 100 * kMicrosecond);
        task->stop(status);
    }
}

// The first clock shows what the DACs hold, which may be from an earlier task.
TEST_P(Output, ASinglePointWrittenBeforeTheStartIsTheFirstToComeOut) {
    setClock(1000, 6, 6);
    // This run leaves known codes in the DACs, from a task that is then replaced. The later
    // comparison thus sees whether the start itself moves the pin.
    startWith(6);
    finish();
    renewTask({1, 0});
    set(kSampleTimingType, kSampleClock);
    set(kSampleClockRate, 1000);
    if (GetParam() != std::string("R754"))
        set(kSampleMode, kHardwareTimedSinglePoint);
    write(waveform.getVolts(10, 1));
    const i32 before = getCode(0);
    task->start(status);
    EXPECT_EQ(getCode(0), before);
    u32 late = 0;
    task->waitForNextSampleClock(1, late, status);
    EXPECT_EQ(getCode(0), tWaveform::getCode(10, 0));
    EXPECT_EQ(getCode(1), tWaveform::getCode(10, 1));
}

// ---- Changes while it runs

TEST_P(Output, TheRateChangesWithoutLosingAnUpdate) {
    setClock(1000, 100, 100);
    startWith(100);
    // The change comes 0.2 ms after an update, in mid-period. The running period must still end as
    // a full millisecond, which is why just two spacings are expected below and no odd one between
    // them.
    time.advance(10'200 * kMicrosecond);
    set(kSampleClockRate, 2000);
    set(kSampleClockRate, 2000);  // were it sent, it would be refused like the next
    EXPECT_EQ(status.code, 0) << describe();
    set(kSampleClockRate, 4000);
    EXPECT_EQ(takeCode(), kStatusRateChangePending);
    // The refused 4000 leaves no trace: the rate stays at the accepted 2000 and the divisor at 20
    // MHz / 2000 = 10,000.
    EXPECT_EQ(get(kSampleClockRate), 2000);
    EXPECT_EQ(get(kSampleClockDivisor), 10'000u);
    set(kSamplesPerChannel, 50);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    set(kAOMaximum, 5);
    EXPECT_EQ(takeCode(), kStatusNotWhileRunning);
    const std::vector<u64> times = finish();
    EXPECT_EQ(times.size(), 100u);
    EXPECT_EQ(getSpacings(times), (tSpacings{kMillisecond, 500 * kMicrosecond}));
}

TEST(OutputRate, AChangeStaysWithinWhatTheTimebaseGives) {
    tOutputRig rig;
    rig.setClock(1000, 10);
    rig.set(kSampleClockTimebaseSource, u"100kHzTimebase");
    rig.startWith(10);
    rig.set(kSampleClockRate, 60'000);
    EXPECT_EQ(rig.getReportItems(), attributes(1, {kItemRate, kItemLowLimit, kItemHighLimit}));
    EXPECT_EQ(rig.takeCode(), kStatusRateNotAchievable);
    rig.set(kSampleClockRate, std::nan(""));
    EXPECT_EQ(rig.takeCode(), kStatusValueOutOfRange);
    rig.time.advance(kMillisecond);         // the start delay counts as a period
    for (u32 turn = 0; turn < 2; ++turn) {  // the second has nothing to send
        rig.set(kSampleClockRate, 3000);
        // 100 kHz / 3000 is 33.3, which rounds to a divisor of 33 and gives 3030.3 Hz. Setting
        // 3000 again yields the same divisor.
        EXPECT_EQ(rig.get(kSampleClockRate), 100e3 / 33);
    }
    rig.stop(10);

    // A later compile with an outside clock has no divisor to change.
    rig.reset(kSampleClockTimebaseSource);
    rig.set(kSampleClockSource, u"PFI2");
    rig.startWith(10);
    rig.set(kSampleClockRate, 60'000);
    EXPECT_EQ(rig.takeCode(), kStatusNotWhileRunning);
    rig.stop(10);

    rig.reset(kSampleClockSource);
    rig.startWith(10);
    rig.time.advance(kMillisecond);
    rig.set(kSampleClockRate, 0.001);
    EXPECT_EQ(rig.takeCode(), kWarningRateRaised);
    // 0.001 Hz would need a divisor of 20,000,000,000, more than 32 bits hold. It is limited to
    // the largest, which raises the rate to about 0.0047 Hz, hence a warning and not an error.
    EXPECT_EQ(rig.get(kSampleClockDivisor), 0xFFFFFFFFu);
}

TEST(OutputGround, ItTakesAllOutputsToZeroAndBack) {
    for (const char* model : {"R754", "R784"}) {
        tOutputRig rig(model);
        rig.write({5, -5});
        rig.task->start(rig.status);
        rig.set(kAOGroundReference, 1);
        EXPECT_EQ(rig.getReportItems(), attributes(2));
        EXPECT_EQ(rig.takeCode(), kStatusGroundReferenceNotAllowed);
        rig.task->stop(rig.status);

        rig.set(kAOAllowGroundReference, 1);
        rig.set(kAOGroundReference, 1, u"ao0");  // counts from the start on
        rig.write({5, -5});
        rig.task->start(rig.status);
        EXPECT_EQ(rig.getCode(1), 0);
        // The first value repeats the state the start has already brought about, so a request
        // without a change is covered too. Each release brings back the codes written while the
        // outputs were grounded.
        for (const u32 isGrounded : {1, 0, 1, 0, 1}) {
            rig.set(kAOGroundReference, isGrounded, u"ao0");
            EXPECT_EQ(rig.getCode(1), isGrounded ? 0 : 16222);
            EXPECT_EQ(rig.getCode(0), isGrounded ? 0 : -16222);
        }
        rig.task->stop(rig.status);
        rig.write({5, -5});
        rig.task->start(rig.status);
        // The attribute outlives the stop, so the next start grounds the outputs again until it is
        // withdrawn.
        EXPECT_EQ(rig.getCode(1), 0);
        rig.set(kAOGroundReference, 0);
        EXPECT_EQ(rig.getCode(1), 16222);
    }
}

TEST(OutputGround, ItEndsWithItsTaskAndThatTasksOutputsStayAtZero) {
    // Three ways for a grounding task to end: being replaced, aborted or stopped. After the last
    // two the attribute is also withdrawn, which must not bring the old voltage back.
    const std::function<void(tOutputRig&)> ends[]{[](tOutputRig& rig) { rig.renewTask({0}); },
                                                  [](tOutputRig& rig) {
                                                      rig.task->abort(rig.status);
                                                      rig.set(kAOGroundReference, 0);
                                                  },
                                                  [](tOutputRig& rig) {
                                                      rig.task->stop(rig.status);
                                                      rig.set(kAOGroundReference, 0);
                                                  }};
    for (const auto& end : ends) {
        SCOPED_TRACE(&end - ends);
        tOutputRig rig("R784", {1});
        rig.write({-5});
        rig.renewTask({0});
        rig.set(kAOAllowGroundReference, 1);
        rig.write({10});
        rig.task->start(rig.status);
        rig.set(kAOGroundReference, 1);

        // A task that commits and uncommits on another output must not lift a ground it never
        // asked for.
        const auto bystander = rig.makeTask();
        bystander->createChannel({}, u"Dev1/ao2", rig.status);
        bystander->commit(rig.status);
        bystander->uncommit(rig.status);
        EXPECT_EQ(rig.getCode(1), 0);

        end(rig);
        rig.task->commit(rig.status);
        // The ended task's own output stays at 0 V and does not jump back to its 10 V. ao1, set to
        // -5 V by an earlier task and grounded only along with the rest, gets its voltage back.
        EXPECT_EQ(rig.getCode(0), 0);
        EXPECT_EQ(rig.getCode(1), -16222);
        rig.write({5});
        EXPECT_EQ(rig.getCode(0), 16222);
    }
}

// Whatever one task does, the outputs stay at 0 V while another's attribute says so.
TEST(OutputGround, ItStaysWhileAnotherTaskAsksForIt) {
    for (const char* model : {"R754", "R784"}) {
        SCOPED_TRACE(model);
        tOutputRig rig(model, {0});
        const auto ground = [&] {
            rig.set(kAOAllowGroundReference, 1);
            rig.set(kAOGroundReference, 1);
            rig.write({5});
            rig.task->start(rig.status);
        };
        ground();
        // Moving the task out keeps it alive and running with its request for ground, since
        // renewTask replaces what the rig holds.
        const auto first = std::move(rig.task);
        rig.renewTask({1});
        ground();
        rig.set(kAOGroundReference, 0);
        // The second task withdraws its request, and later one is destroyed while still asking.
        // Neither may release ao0 as long as the first task's attribute is set; clearing that one
        // does.
        EXPECT_EQ(rig.getCode(0), 0);
        rig.set(kAOGroundReference, 1);
        rig.renewTask({1});
        EXPECT_EQ(rig.getCode(0), 0);
        first->setAttribute(kAOGroundReference, 0, rig.status);
        EXPECT_EQ(rig.getCode(0), 16222);
    }
}

// ---- A task among others

TEST_P(Output, ATaskLedFromWayToWayFilesWhatANewOneDoesAndRuns) {
    enum tWay { kDemand, kByDefault, kByInterrupts, kFromMemory };
    const auto choose = [this](tWay way) {
        if (way == kByInterrupts)
            set(kAOTransferMechanism, kInterrupts);
        else
            reset(kAOTransferMechanism);
        set(kAOOnlyOnboardMemory, way == kFromMemory);
        set(kStartTriggerType, way == kFromMemory ? kDigitalEdge : kNoTrigger);
        set(kStartTriggerDigitalSource, u"PFI1");
        // The clock is set up for each way, and on demand then undoes the timing and the buffer.
        // Settings from the way before are thus overwritten or reset, and what is left over must
        // have no effect.
        setClock(10'000, 100, 100);
        if (way == kDemand) {
            reset(kSampleTimingType);
            reset(kOutputBufferSize);
        }
    };
    for (const tWay way : {kDemand, kByDefault, kByInterrupts, kByDefault, kDemand, kFromMemory,
                           kByInterrupts, kFromMemory, kByDefault, kFromMemory, kDemand}) {
        SCOPED_TRACE(way);
        choose(way);
        const auto led = listBlocks(*task);
        // The led task is set aside while a new one is taken the same way directly. Both must list
        // the same blocks; moving the led one back then discards the new one, so it is the led
        // task that runs.
        std::unique_ptr<tTask> kept = std::move(task);
        renewTask({1, 0});
        choose(way);
        EXPECT_EQ(led, listBlocks(*task));
        task = std::move(kept);

        EXPECT_EQ(get(kAOTransferMechanism), way == kDemand         ? kProgrammedIO
                                             : way == kByInterrupts ? kInterrupts
                                                                    : kDMA);
        EXPECT_EQ(get(kAOTransferCondition), way == kByInterrupts ? kRequestHalfFIFO : kRequestWholeFIFO);
        EXPECT_EQ(get(kWriteWaitMode), way == kDemand ? kWaitSleep : kWaitYield);
        if (way == kDemand) {
            write(waveform.getVolts(7, 1));
            EXPECT_EQ(getCode(1), tWaveform::getCode(7, 1));
            continue;
        }
        startWith(100);
        // The edge on PFI1 releases the run from memory, the one way with a start trigger. The
        // others have no trigger and are not held up by it.
        pulse(1);
        EXPECT_EQ(finish().size(), 100u);
    }
}

TEST_P(Output, ItRunsBesideAnInputAndKeepsItsOutputsToItself) {
    const auto input = makeTask();
    input->createChannel({}, u"Dev1/ai0", status);
    input->setAttribute(kSampleTimingType, kSampleClock, status);
    input->setAttribute(kSampleClockRate, 100'000, status);
    input->setAttribute(kAITransferMechanism, kDMA, status);
    input->start(status);
    setClock(100'000, 20'000, 20'000);
    startWith(20'000);

    const auto rival = makeTask();
    rival->createChannel({}, u"Dev1/ao0", status);
    rival->start(status);
    // ao0 is one of the outputs of the running task, so a second task on it is turned away, and
    // the run must still come out complete below.
    EXPECT_EQ(takeCode(), kStatusHeldByOther);

    std::vector<i16> codes(20'000);
    ASSERT_EQ(input->readRaw(codes.data(), 20'000, kPatience, status), 20'000u);
    for (u32 scan = 0; scan < codes.size(); ++scan)
        ASSERT_EQ(codes[scan], device.getExpectedSample(device.getDescriptor(), 0, scan));
    EXPECT_EQ(finish().size(), 20'000u);
    // The finished task gives up its outputs here, so that the rival can start on ao0.
    task->unreserve(status);
    rival->start(status);
}

TEST_P(Output, AbortAndRemovalEndABlockedWrite) {
    for (const i32 mechanism : kBufferedMechanisms) {
        for (const bool isRemoved : {false, true}) {
            renewTask({1, 0});
            setClock(1000, 10'000);
            set(kRegenerationMode, kDoNotRegenerate);
            set(kAOTransferMechanism, mechanism);
            exportClock();
            if (device.getDescriptor().aoRecord->outputWindow != nullptr)
                set(kOutputOnboardBufferSize, 4096);
            startWith(10'000);
            const std::vector<f64> volts = waveform.getVolts(10'000, 20'000);
            tStatus2 told;
            // The buffer has room for half of these 20,000 updates and is still nearly full, so
            // the write blocks with no time limit. If the abort or the removal did not wake it,
            // waitForEnd would wait for many seconds of output.
            tWorker writer([&] { task->write(volts.data(), 20'000, kWaitForever, told); });
            tThreadUtility::sleep(10);
            if (isRemoved)
                EXPECT_EQ(device.remove(), 0u);
            else
                task->abort(status);
            writer.waitForEnd();
            EXPECT_EQ(told.code, kStatusCancelled);
            if (isRemoved)
                device.insert(status);
        }
    }
}

}  // namespace
}  // namespace nTest
