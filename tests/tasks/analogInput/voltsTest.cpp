// From attributes to volts, on every way that samples can take.
#include "support/tInputRig.h"
#include "support/tWorker.h"

namespace nTest {
namespace {

// Choosing a way only sets or resets attributes of the rig's current task. A test can thus apply
// the same way to a fresh task or to one that has already run in another way, and compare the two.
struct tWay {
    const char* name;
    std::function<void(tInputRig&)> choose;
};

// A count of 0 scans stands for a continuous run, any other for a finite one. The buffer size is
// reset because the way without a buffer leaves a 0 there, which would otherwise carry over into
// this one.
void chooseBuffered(tInputRig& rig, u64 scans, i32 mechanism) {
    rig.setClock(10'000, scans);
    rig.set(kAITransferMechanism, mechanism);
    rig.reset(kInputBufferSize);
}

// Each undoes whatever another has set.
const tWay kWays[]{
    {"on demand",
     [](tInputRig& rig) {
         // A task that comes here from a clocked way still holds a mechanism, perhaps a buffer
         // size, and a sample mode. All three go back to their defaults, so that nothing but the
         // timing type tells it from a new task.
         rig.set(kSampleTimingType, kOnDemand);
         rig.reset(kAITransferMechanism);
         rig.reset(kInputBufferSize);
         rig.reset(kSampleMode);
     }},
    {"finite by DMA", [](tInputRig& rig) { chooseBuffered(rig, 101, kDMA); }},
    {"finite by interrupts", [](tInputRig& rig) { chooseBuffered(rig, 101, kInterrupts); }},
    {"without a buffer",
     [](tInputRig& rig) {
         // Without a count of scans the clock runs continuously. The explicit 0 for the buffer
         // must stay set here, whereas the buffered ways take it back.
         rig.setClock(10'000);
         rig.reset(kAITransferMechanism);
         rig.set(kInputBufferSize, 0);
     }},
    {"continuous by DMA", [](tInputRig& rig) { chooseBuffered(rig, 0, kDMA); }},
    {"continuous by interrupts", [](tInputRig& rig) { chooseBuffered(rig, 0, kInterrupts); }},
};

struct NewerInput : testing::TestWithParam<const char*>, tInputRig {
    NewerInput() : tInputRig(GetParam(), 0) {}
};
INSTANTIATE_TEST_SUITE_P(, NewerInput, testing::Values("R754", "R784"));

// The four voltages differ in sign and size, so a swapped or shifted channel cannot pass by
// chance. A scan lies in the result channel by channel: with 3 channels, index 4 belongs to
// channel 1 and must be near -7.25.
TEST_P(NewerInput, EachChannelReadsItsOwnVoltageOnEveryWay) {
    constexpr f64 kVolts[]{5.0, -7.25, 0.125, 9.5};
    for (u32 channel = 0; channel < 4; ++channel)
        board.setInput(channel, kVolts[channel]);
    // Odd and even numbers of channels are both tried, since with 3 or 1 a scan ends in a sample
    // without a partner.
    for (const u32 channels : {4, 3, 1}) {
        for (const tWay& way : kWays) {
            SCOPED_TRACE(way.name + (", channels: " + std::to_string(channels)));
            renewTask(channels);
            way.choose(*this);
            // The two reads together take 101 scans, just the length of the finite ways. The
            // second read must therefore go on where the first ended and also bring the end of the
            // record.
            for (const u32 scans : {1, 100}) {
                const std::vector<f64> volts = read(scans);
                ASSERT_EQ(volts.size(), scans * channels) << describe();
                for (u32 index = 0; index < volts.size(); ++index)
                    ASSERT_NEAR(volts[index], kVolts[index % channels], kOneCode) << index;
            }
            task->stop(status);
            ASSERT_EQ(status.code, 0) << describe();
        }
    }
}

// One task is led through the ways while a new task is made for each step as a measure. Equal
// lists of blocks show that no earlier way has left a trace in the settings; the read that follows
// shows that they also work.
TEST_P(NewerInput, ATaskLedFromWayToWayFilesWhatANewOneDoesAndLosesNoScan) {
    addChannels(3);
    // The order visits each of the six ways and repeats no transition. Index 0 is on demand, 3 is
    // without a buffer, and the others have one. Each step is thus a change of way, apart from the
    // first, which starts from a task without any.
    for (const u32 step : {0, 1, 2, 3, 0, 5, 4, 3, 2, 4, 0}) {
        const tWay& way = kWays[step];
        SCOPED_TRACE(way.name);
        way.choose(*this);
        const auto led = listBlocks(*task);
        // The rig works on whatever task it holds, so the led one is set aside while renewTask and
        // choose build the new one. Moving it back destroys the new task before the led one reads.
        std::unique_ptr<tTask> kept = std::move(task);
        renewTask(3);
        way.choose(*this);
        EXPECT_EQ(led, listBlocks(*task));
        task = std::move(kept);

        // The expected scans are numbered from 0, so the inputs are restarted right before the
        // read. The steps before it have already used the board.
        device.restartInputs();
        if (step == 0)
            EXPECT_EQ(readRaw(1), getScans(0, 1));
        else
            EXPECT_EQ(readRaw(101), getScans(0, 101));
        task->stop(status);
        ASSERT_EQ(status.code, 0) << describe();
    }
}

// Both codes follow from one scale of 32444 codes for the upper end of a range: 5.0 of 10 V gives
// 0.5 * 32444 = 16222, and 1.5 of 2 V gives 0.75 * 32444 = 24333. Had the limits of ai1 reached
// ai0 as well, its 5 V would not fit into the range.
TEST_P(NewerInput, LimitsChooseTheRangeOfTheirChannelAlone) {
    addChannels(2);
    board.setInput(0, 5.0);
    board.setInput(1, 1.5);
    set(kAIMinimum, -1.5, u"ai1");
    set(kAIMaximum, 1.5, u"ai1");
    EXPECT_EQ(readRaw(1), (std::vector<i16>{16222, 24333}));
    const std::vector<f64> volts = read(1);
    // A code of this range is about 0.0003 V wide, so a tolerance of 5e-6 checks the conversion of
    // code 16222 itself and not merely that the result is close to the input.
    EXPECT_NEAR(volts.at(0), 5.00007, 5e-6);
    // The range of ai1 is a fifth of the other, and so is the width of its codes.
    EXPECT_NEAR(volts.at(1), 1.5, kOneCode / 5);
    EXPECT_EQ(get(kAIRangeHigh, u"ai0"), 10);
    EXPECT_EQ(get(kAIRangeHigh, u"ai1"), 2);
}

// The divisor is cut to a whole number, which makes the clock a little faster than asked: 20 MHz /
// 3000 = 6666.67 becomes 6666, and 20 MHz / 6666 = 3000.3 Hz. The 3000 scans then take just under
// a second.
TEST_P(NewerInput, TheRateIsTheNextThatTheTimebaseGives) {
    addChannels(1);
    setClock(3000, 3000);
    task->start(status);
    EXPECT_EQ(get(kSampleClockDivisor), 6666u);
    EXPECT_NEAR(get(kSampleClockRate), 3000.3, 1e-3);
    const u64 begin = tPlatformClock::now();
    EXPECT_EQ(task->waitUntilDone(kPatience, status), 1u);
    EXPECT_NEAR(f64(tPlatformClock::now() - begin) / kSecond, 1.0, 0.015);
}

// The connector carries -3 V and the internal source gives 5 V, so the result tells which of them
// was sampled.
TEST_P(NewerInput, AnInternalSourceTakesThePlaceOfTheConnector) {
    addChannels(1);
    board.setInput(0, -3.0);
    set(kAIInputSource, u"_calref_vs_aignd");
    EXPECT_NEAR(read(1).at(0), 5.0, kOneCode);
}

// At 10 kHz the buffer of 5000 scans is full after half a second, and the task is left alone for
// two. In the first run old samples are overwritten, and the read must fail without handing out
// any. In the second they are kept, and the read must hand out what came before the loss.
TEST_P(NewerInput, ATaskThatNobodyReadsTellsOfTheLoss) {
    for (const i32 mechanism : {kDMA, kInterrupts}) {
        SCOPED_TRACE(mechanism);
        // A new task for each mechanism also drops the overwrite mode that the second half of the
        // pass sets.
        renewTask(2);
        chooseBuffered(*this, 0, mechanism);
        set(kInputBufferSize, 5000);
        task->start(status);
        tThreadUtility::sleep(2000);
        EXPECT_TRUE(readRaw(10).empty());
        EXPECT_EQ(takeCode(), kStatusBufferOverwritten);
        task->stop(status);

        set(kOverwriteMode, kDoNotOverwrite);
        device.restartInputs();
        task->start(status);
        tThreadUtility::sleep(2000);
        // It asks for more than can have been kept and gets what there is, at least the full
        // buffer of 5000 scans of two channels. The samples must be those from the very start,
        // without a gap.
        const std::vector<i16> unread = readRaw(20'000);
        // With overwriting forbidden, the place where samples are lost depends on the mechanism:
        // DMA leaves them in the FIFO until that overflows, while on interrupts the loss is told
        // as refused samples.
        EXPECT_EQ(takeCode(), mechanism == kDMA ? kStatusFIFOOverflow : kStatusSamplesRefused);
        EXPECT_GE(unread.size(), 2 * 5000u);
        EXPECT_EQ(unread, getScans(0, unread.size() / 2));
        task->stop(status);
        // The run ended in an error, and a code left in the status by the stop must not reach the
        // next mechanism.
        takeCode();
    }
}

// Whenever half the FIFO is full, DMA brings it in bursts. Those before the loss are all sound.
TEST_P(NewerInput, ALossTakesNoSampleThatCameLongBefore) {
    // In 40 ms at 250 kHz about 10,000 samples arrive, and the fault is forced only then. The read
    // may miss the last part, which was still on its way through the FIFO, but has to return the
    // rest in order before it tells of the overrun.
    renewTask(1);
    chooseBuffered(*this, 0, kDMA);
    set(kSampleClockRate, 250'000);
    set(kAITransferCondition, kFIFOHalfFull);
    board.setImperfections({.burstBytes = 1000, .burstPause = kMicrosecond});
    device.restartInputs();
    task->start(status);
    tThreadUtility::sleep(40);
    board.force(nSimulation::tFault::kAIOverrun);
    const std::vector<i16> unread = readRaw(10'000);
    EXPECT_EQ(takeCode(), kStatusConverterOverrun);
    EXPECT_GE(unread.size(), 2 * 4094u);
    EXPECT_EQ(unread, getScans(0, unread.size()));
}

// The read is made to block by a start trigger that never comes, then it is ended by an abort or
// by a restart of the device. Both must reach the reader as a cancellation and leave the resources
// free for another task.
TEST_P(NewerInput, AbortAndRemovalEndABlockedReadAndNothingStaysHeld) {
    // The way on demand is left out, as it has no clocked run that could wait for a trigger.
    for (const tWay& way : std::span(kWays).subspan(1)) {
        for (const bool removes : {false, true}) {
            SCOPED_TRACE(way.name + std::string(removes ? ", removed" : ", aborted"));
            renewTask(2);
            way.choose(*this);
            set(kStartTriggerType, kDigitalEdge);
            set(kSampleClockDestinations, std::vector<tName>{u"PFI7"});
            task->start(status);
            // The reader has a status of its own, because the main thread uses the rig's status at
            // the same time.
            tStatus2 told;
            tWorker reader([&] {
                f64 volts[2];
                task->read(volts, 1, kWaitForever, told);
            });
            // Gives the reader time to get into its wait, which is the state under test.
            tThreadUtility::sleep(50);
            if (removes)
                restartDevice();
            else
                task->abort(status);
            reader.waitForEnd();
            EXPECT_EQ(told.code, kStatusCancelled);
            EXPECT_GE(takeCode(), 0);

            // Another task gets the same primitives, and the pin for another signal.
            tStatus2 dropped;
            task->unreserve(dropped);
            // The old task stays alive until the end of the pass. What the new one needs must
            // therefore have been given back by unreserve and not by the destructor.
            const std::unique_ptr<tTask> ended = std::move(task);
            renewTask(2);
            way.choose(*this);
            set(kStartTriggerDestinations, std::vector<tName>{u"PFI7"});
            device.restartInputs();
            // The new task has no start trigger type set, so it runs at once. It also routes
            // another signal to PFI7, which fails if the old route is still held.
            EXPECT_EQ(readRaw(101), getScans(0, 101));
            task->stop(status);
            ASSERT_EQ(status.code, 0) << describe();
        }
    }
}

// A sample without a partner leaves the FIFO only at the end of its record, of which an interrupt tells.
TEST(OnDemandInput, GetsItsSampleHoweverLateTheInterrupt) {
    for (const char* const model : {"R754", "R784", "R745", "R773"}) {
        tInputRig rig(model);
        rig.board.setInterruptLatency(100 * kMillisecond);
        for (const u32 timeout : {1, 1000}) {
            const u64 begin = tPlatformClock::now();
            EXPECT_EQ(rig.readRaw(1, timeout).size(), 1u) << model << rig.describe();
            EXPECT_LT(tPlatformClock::now() - begin, kMillisecond) << model;
        }
    }
}

// ---- Stored calibration

struct StoredCalibration : testing::Test, tInputRig {
    StoredCalibration() : tInputRig("R754", 0) {
        board.setInput(0, 5.0);
        board.setInput(1, 5.0);
    }
    // Writes four bytes upward from the address. The device restarts afterwards so that it starts
    // with the new contents, and the channels are added last, to a task on the restarted device.
    void store(u32 address, std::array<u8, 4> bytes) {
        for (const u8 byte : bytes)
            board.setEEPROM(address++, byte);
        restartDevice();
        addChannels(2);
    }
};

// Only the offset of channel 1 is stored, so the two results must lie 0.1 V apart, while channel 0
// still converts as without a stored value.
TEST_F(StoredCalibration, AnOffsetMovesTheVoltsOfItsChannel) {
    store(208, {0x3D, 0xCC, 0xCC, 0xCD});
    const std::vector<f64> volts = read(1);
    EXPECT_NEAR(volts.at(0), 5.00007, 5e-6);
    EXPECT_NEAR(volts.at(1), 5.10007, 5e-6);
}

// The read succeeds with a warning, and the volts are the same 5.00007 that a channel without a
// stored gain gives. The code is taken after the read, since that is where the warning appears.
TEST_F(StoredCalibration, AGainOutOfBoundsGivesWayToTheNominalOne) {
    store(212, {0x3A, 0x03, 0x12, 0x6F});  // 0.0005
    const std::vector<f64> volts = read(1);
    EXPECT_EQ(takeCode(), kWarningInputCalibrationInvalid);
    EXPECT_NEAR(volts.at(1), 5.00007, 5e-6);
}

// ---- Hardware-timed single point

struct SinglePoint : testing::TestWithParam<const char*>, tInputRig {
    // The clock comes before the mode, since setClock without a count of scans leaves the task in
    // continuous mode. A test that sets another clock has to set the single-point mode again.
    SinglePoint() : tInputRig(GetParam(), 2) {
        setClock(100);
        set(kSampleMode, kHardwareTimedSinglePoint);
    }
};
INSTANTIATE_TEST_SUITE_P(, SinglePoint, testing::Values("R784", "R773"));

// Each round reads one scan and then waits for the next clock, and the scan numbers must follow
// each other without a gap. Twenty periods at 100 Hz make 0.2 s, which shows that no wait returns
// early or skips a clock.
TEST_P(SinglePoint, ALoopGetsOneScanForEachClock) {
    for (const i32 mechanism : {kDMA, kProgrammedIO}) {
        for (const i32 clockWait : {kWaitBlocking, kWaitPoll}) {
            SCOPED_TRACE(std::to_string(mechanism) + " " + std::to_string(clockWait));
            set(kAITransferMechanism, mechanism);
            set(kNextSampleClockWaitMode, clockWait);
            device.restartInputs();
            task->start(status);
            // The wait mode of the read is not set here; it follows that of the wait for the
            // clock.
            EXPECT_EQ(get(kReadWaitMode), clockWait);
            const u64 begin = tPlatformClock::now();
            for (u32 scan = 0; scan < 20; ++scan) {
                ASSERT_EQ(readRaw(1), getScans(scan, 1)) << describe();
                // Starts at 1 so that the check for 0 also proves that the call has written its
                // result.
                u32 late = 1;
                task->waitForNextSampleClock(1.0, late, status);
                ASSERT_EQ(late, 0u) << describe();
            }
            EXPECT_NEAR(f64(tPlatformClock::now() - begin) / kSecond, 0.2, 0.005);
            task->stop(status);
        }
    }
}

// No read brings an older scan than the last that had begun before it, also when DMA is slow.
TEST(SinglePointLoop, IsBackInStepAfterItWasLate) {
    constexpr u32 kRounds = 20, kLateRound = 10;
    for (const char* model : {"R784", "R773"}) {
        for (const u64 accessTime : {100, 700, 1000, 3000, 20'000}) {
            tInputRig rig(model, 2, accessTime);
            for (const i32 mechanism : {kDMA, kProgrammedIO}) {
                for (const i32 clockWait : {kWaitBlocking, kWaitPoll}) {
                    SCOPED_TRACE(testing::Message()
                                 << model << " " << accessTime << " " << mechanism << " " << clockWait);
                    rig.setClock(1000);
                    rig.set(kSampleMode, kHardwareTimedSinglePoint);
                    rig.set(kAITransferMechanism, mechanism);
                    rig.set(kNextSampleClockWaitMode, clockWait);
                    rig.device.restartInputs();
                    for (u32 round = 0; round < kRounds; ++round) {
                        // Holds back DMA at the start of each round, so that the scan in memory
                        // may be older than the newest on the board when the read begins.
                        rig.board.stallDMA(100 * kMicrosecond);
                        const u64 begun = rig.device.getScanCount();
                        const std::vector<i16> scan = rig.readRaw(1);
                        ASSERT_EQ(scan.size(), 2u) << rig.describe();
                        // Scans are numbered from 0, so after 5 begun scans the last is number 4,
                        // and 4 + 1 >= 5 holds. A newer scan may arrive during the read and is
                        // welcome, hence no check for equality.
                        ASSERT_GE(static_cast<u64>(scan[0]) + 1, begun) << round;
                        // A sleep of one millisecond is a whole period at 1000 Hz, which puts the
                        // loop behind its clock once.
                        if (round == kLateRound)
                            tThreadUtility::sleep(1);
                        u32 late = 0;
                        rig.task->waitForNextSampleClock(1.0, late, rig.status);
                    }
                    rig.task->stop(rig.status);
                    ASSERT_EQ(rig.status.code, 0) << rig.describe();
                }
            }
        }
    }
}

// Two or more inputs that count the scans, read in step with their clock. Lateness is a warning.
struct tLoopRig : tInputRig {
    tLoopRig(const char* model, u64 period, i32 mechanism, i32 clockWait = kWaitPoll,
             u64 accessTime = kMicrosecond, u32 channels = 2)
        : tInputRig(model, channels, accessTime) {
        // The period is in nanoseconds. The division is done in floating point, because periods
        // such as 11,250 give no whole rate.
        setClock(f64{kSecond} / period);
        set(kSampleMode, kHardwareTimedSinglePoint);
        set(kAITransferMechanism, mechanism);
        set(kNextSampleClockWaitMode, clockWait);
        set(kLatenessIsWarning, 1);
        device.restartInputs();
    }
    // A hold-up captures this rig, so it is taken out of the board before the base class is
    // destroyed.
    ~tLoopRig() { board.setReadFault(nullptr); }

    void wait() {
        u32 late = 0;
        task->waitForNextSampleClock(1.0, late, status);
    }
    // No older scan than the last that had begun before the read.
    void readNewest() {
        board.getLine(nSimulation::tLines::kPFI, 0);  // brings the board to the present
        const u64 begun = device.getScanCount();
        const std::vector<i16> scan = readRaw(1);
        ASSERT_EQ(scan.size(), channelCount) << describe();
        ASSERT_GE(static_cast<u64>(scan[0]) + 1, begun);
    }
    // The thread loses the processor for so long, at this register read from now on.
    void holdUp(u32 read, u64 time) {
        board.setReadFault([this, left = read, time](const auto& access) mutable {
            if (left != 0 && --left == 0)
                this->time.set(tPlatformClock::now() + time);
            return access.value;
        });
    }
};

// These loops have less time to spare than a search for the newest scan takes.
TEST(SinglePointLoop, KeepsStepWithAFastClock) {
    // One sleep of a millisecond in round 150 throws the loop out of step. A warning of a missed
    // clock is allowed in rounds 150 to 155 only; in all others the code must be 0.
    constexpr u32 kRounds = 250, kSleepyRound = 150, kRoundsToRecover = 5;
    struct {
        const char* model;
        i32 mechanism, clockWait;
        u64 period;  // microseconds
        u64 work;    // in each round
        bool waitsFirst = false;
        u64 accessTime = kMicrosecond;
    } const cases[] = {
        {"R773", kDMA, kWaitPoll, 15, 0},
        {"R773", kDMA, kWaitPoll, 96, 82 * kMicrosecond},
        {"R773", kProgrammedIO, kWaitPoll, 100, 82 * kMicrosecond},
        {"R773", kProgrammedIO, kWaitBlocking, 102, 82 * kMicrosecond},
        {"R773", kProgrammedIO, kWaitBlocking, 102, 82 * kMicrosecond, true},
        {"R784", kProgrammedIO, kWaitPoll, 98, 82 * kMicrosecond},
        {"R784", kDMA, kWaitPoll, 48, 0, true, 4 * kMicrosecond},
    };
    for (const auto& [model, mechanism, clockWait, period, work, waitsFirst, accessTime] : cases) {
        SCOPED_TRACE(testing::Message()
                     << model << " " << mechanism << " " << clockWait << " " << period << " us");
        tLoopRig rig(model, period * kMicrosecond, mechanism, clockWait, accessTime);
        // Begins the loop with a wait instead of a read, so the task has to be started explicitly.
        if (waitsFirst) {
            rig.task->start(rig.status);
            rig.wait();
        }
        for (u32 round = 0; round < kRounds; ++round) {
            const u64 begun = rig.device.getScanCount();
            const std::vector<i16> scan = rig.readRaw(1);
            ASSERT_EQ(scan.size(), 2u) << rig.describe();
            EXPECT_GE(static_cast<u64>(scan[0]) + 1, begun) << round;
            rig.time.advance(work);
            if (round == kSleepyRound)
                tThreadUtility::sleep(1);
            rig.wait();
            const bool mayBeLate = round >= kSleepyRound && round <= kSleepyRound + kRoundsToRecover;
            const i32 code = rig.takeCode();
            ASSERT_TRUE(code == 0 || (mayBeLate && code == kWarningClockMissed)) << round << ": " << code;
        }
        rig.task->stop(rig.status);
    }
}

// It loses the processor once, in the middle of a round, for about a period.
TEST(SinglePointLoop, IsNotAScanBehindAfterAHoldUp) {
    constexpr u32 kRounds = 180, kHeldRound = 150, kMostReads = 14;
    struct {
        const char* model;
        u64 period, work, accessTime;
    } const cases[] = {
        {"R773", 50 * kMicrosecond, 39 * kMicrosecond, kMicrosecond},
        {"R784", 50 * kMicrosecond, 39 * kMicrosecond, kMicrosecond},
        {"R773", 8 * kMicrosecond, 0, 200},
        {"R784", 8 * kMicrosecond, 0, 200},
    };
    for (const auto& [model, period, work, accessTime] : cases) {
        // The runs combine 14 places with 5 lengths of the hold-up. Run 31 strikes at register
        // read 1 + 31 % 14 = 4 and lasts the period plus 31 / 14 = 2 us. As it is armed before the
        // wait, it may fall into the wait or into the read after it.
        for (u32 run = 0; run < 5 * kMostReads; ++run) {
            SCOPED_TRACE(testing::Message() << model << " " << period << " " << run);
            tLoopRig rig(model, period, kDMA, kWaitPoll, accessTime);
            rig.task->start(rig.status);
            for (u32 round = 0; round < kRounds; ++round) {
                if (round == kHeldRound)
                    rig.holdUp(1 + run % kMostReads, period + run / kMostReads * kMicrosecond);
                rig.wait();
                ASSERT_NO_FATAL_FAILURE(rig.readNewest()) << round;
                // The warnings of lateness are expected after the hold-up and are dropped, because
                // only the age of the scan counts here.
                rig.takeCode();
                rig.time.advance(work);
            }
            rig.task->stop(rig.status);
        }
    }
}

// It works for about a period between the wait and the read, so the next scan may be under way.
TEST(SinglePointLoop, GetsTheNewestScanAfterItsOwnWork) {
    for (const i32 mechanism : {kProgrammedIO, kDMA}) {
        // From 44 to 51 us of work against a period of 50, the read begins at different points
        // shortly before, at and after the next clock.
        for (u64 work = 44; work < 52; ++work) {
            tLoopRig rig("R773", 50 * kMicrosecond, mechanism);
            rig.task->start(rig.status);
            for (u32 round = 0; round < 130; ++round) {
                rig.wait();
                rig.time.advance(work * kMicrosecond);
                ASSERT_NO_FATAL_FAILURE(rig.readNewest()) << mechanism << " " << work << " " << round;
                rig.takeCode();
            }
            rig.task->stop(rig.status);
        }
    }
}

// The thread and DMA stand still at the same time.
TEST(SinglePointLoop, GetsTheNewestScanAfterAPauseOfDMA) {
    for (const char* const model : {"R773", "R784"}) {
        tLoopRig rig(model, 100 * kMicrosecond, kDMA);
        rig.task->start(rig.status);
        for (u32 round = 0; round < 100; ++round) {
            // Ten times in the run, DMA stands still for four periods and the thread for 2.3, each
            // time one register read later than before, from the first to the tenth.
            if (round % 10 == 5) {
                rig.board.stallDMA(400 * kMicrosecond);
                rig.holdUp(1 + round / 10, 230 * kMicrosecond);
            }
            rig.wait();
            ASSERT_NO_FATAL_FAILURE(rig.readNewest()) << model << " " << round;
        }
        rig.task->stop(rig.status);
    }
}

// Each scan that the reader takes is followed by the next at once.
TEST(SinglePointLoop, AReadEndsWhenTheClockIsAsFastAsItself) {
    tLoopRig rig("R773", 10 * kMicrosecond, kProgrammedIO, kWaitPoll, kMicrosecond, 8);
    rig.task->start(rig.status);
    for (u32 round = 0; round < 5; ++round) {
        const u64 begin = tPlatformClock::now();
        ASSERT_NO_FATAL_FAILURE(rig.readNewest());
        // The limit is 500 periods. A read that started over for each newer scan would find one
        // again and again and not return.
        EXPECT_LT(tPlatformClock::now() - begin, 5 * kMillisecond);
    }
    rig.task->stop(rig.status);
}

// A late wait passes over old scans, and new ones come as quickly. In the second case the waiter stays in
// step with the clock, so that mostly the interrupt's handler is there before it sees that the next scan has
// begun.
TEST(SinglePointLoop, AWaitEndsWhenTheClockIsFasterThanTheReader) {
    constexpr u32 kRuns = 100, kUnchecked = 10;
    const struct {
        i32 clockWait;
        u32 channels;
        u64 period, accessTime, longest;
    } cases[] = {{kWaitPoll, 8, 5 * kMicrosecond, kMicrosecond, 100 * kMicrosecond},
                 {kWaitBlocking, 6, 11'250, 2 * kMicrosecond, 2 * kMillisecond}};
    for (const auto& [clockWait, channels, period, accessTime, longest] : cases) {
        tLoopRig rig("R773", period, kProgrammedIO, clockWait, accessTime, channels);
        rig.set(kUncheckedSampleClocks, kUnchecked);
        for (u32 run = 0; run < kRuns; ++run) {
            rig.task->start(rig.status);
            // The waits up to the set number are unchecked, so the loop makes one more, and that
            // last one has to give the warning. Each wait begins 20 us after the one before it
            // ended, which is more than a period in both cases.
            for (u32 round = 0; round <= kUnchecked; ++round) {
                rig.time.advance(20 * kMicrosecond);
                const u64 begin = tPlatformClock::now();
                rig.wait();
                EXPECT_LT(tPlatformClock::now() - begin, longest) << clockWait << " " << run << " " << round;
            }
            EXPECT_EQ(rig.takeCode(), kWarningClockMissed);
            rig.task->stop(rig.status);
        }
    }
}

// The first waits acknowledge the last clock before they look for the next. So one is hidden if it comes just
// then, and the next may come at once when the thread is held up there.
TEST(SinglePointLoop, GetsTheNewestScanAfterAHiddenClock) {
    constexpr u32 kRounds = 30, kHiddenRound = 20;
    constexpr u64 kPeriod = 100 * kMicrosecond;
    for (const char* const model : {"R773", "R784"}) {
        for (const i32 mechanism : {kProgrammedIO, kDMA}) {
            for (u64 left = 0; left < 12; ++left) {
                tLoopRig rig(model, kPeriod, mechanism);
                u64 lastClock = 0;
                // Input 1 notes the time whenever it is sampled and gives 0 V. Input 0 still
                // counts the scans for readNewest.
                rig.board.setInput(1, [&](u64 time) { return lastClock = time, 0.0; });
                rig.task->start(rig.status);
                for (u32 round = 0; round < kRounds; ++round) {
                    if (round == kHiddenRound)
                        rig.holdUp(1, lastClock + 2 * kPeriod - left * kMicrosecond - tPlatformClock::now());
                    rig.wait();
                    ASSERT_NO_FATAL_FAILURE(rig.readNewest())
                        << model << " " << mechanism << " " << left << " " << round;
                }
                rig.task->stop(rig.status);
            }
        }
    }
}

TEST(SinglePointLoop, IsNotAScanBehindAfterAHiddenClock) {
    constexpr u32 kRounds = 60, kHiddenRound = 20, kRoundsToRecover = 10;
    constexpr u64 kPeriod = 4800;
    for (const char* const model : {"R773", "R784"}) {
        tLoopRig rig(model, kPeriod, kDMA, kWaitPoll, 20);
        u64 lastClock = 0;
        rig.board.setInput(1, [&](u64 time) { return lastClock = time, 0.0; });
        rig.task->start(rig.status);
        for (u32 round = 0; round < kRounds; ++round) {
            if (round == kHiddenRound)
                rig.holdUp(1, lastClock + kPeriod + 10 - tPlatformClock::now());
            rig.wait();
            // With a period of 4.8 us the loop needs some rounds to catch up. Until round 30 the
            // scans are read without a check; from then on each must be the newest.
            if (round < kHiddenRound + kRoundsToRecover)
                rig.readRaw(1);
            else
                ASSERT_NO_FATAL_FAILURE(rig.readNewest()) << model << " " << round;
        }
        rig.task->stop(rig.status);
    }
}

// It sleeps now and then, in the end until the board's memory has overflown. Its reads have no time to wait.
TEST(SinglePointLoop, HearsOfEachScanThatItSkips) {
    constexpr u32 kRounds = 200, kUnchecked = 10;
    for (const char* const model : {"R773", "R784"}) {
        for (const i32 mechanism : {kProgrammedIO, kDMA}) {
            for (const i32 clockWait : {kWaitPoll, kWaitBlocking}) {
                SCOPED_TRACE(testing::Message() << model << " " << mechanism << " " << clockWait);
                tLoopRig rig(model, 100 * kMicrosecond, mechanism, clockWait);
                rig.set(kAIChecksLateness, 1);
                rig.set(kUncheckedSampleClocks, kUnchecked);
                // This read also starts the task. Its scan number is the base for the comparison
                // in the first round.
                i16 last = rig.readRaw(1).at(0);
                for (u32 round = 1; round < kRounds; ++round) {
                    rig.wait();
                    // Drops what the wait had to say, so that the code taken after the read comes
                    // from the read alone.
                    rig.takeCode();
                    const std::vector<i16> scan = rig.readRaw(1, 0);
                    ASSERT_EQ(scan.size(), 2u) << round << rig.describe();
                    const bool isTold = rig.takeCode() == kWarningLate;
                    // The warning must come exactly when the number is not the successor of the
                    // last: no skipped scan without it, and no warning without a skipped scan. The
                    // first 20 rounds are exempt from this check.
                    EXPECT_TRUE(round <= 2 * kUnchecked || isTold == (scan[0] != last + 1)) << round;
                    last = scan[0];
                    if (round % 10 == 0)
                        rig.time.advance(300 * kMicrosecond + round * 500);
                }
                rig.time.advance(10'000 * kMillisecond);
                EXPECT_TRUE(rig.readRaw(1).empty());
                EXPECT_LT(rig.takeCode(), 0);
                rig.task->stop(rig.status);
            }
        }
    }
}

// The loop reads some scans before their interrupts.
TEST_P(SinglePoint, AWaitEndsWithAScanThatHasNotBeenReadHoweverLateItsInterrupt) {
    setClock(1000);
    set(kSampleMode, kHardwareTimedSinglePoint);
    set(kNextSampleClockWaitMode, kWaitBlocking);
    set(kUncheckedSampleClocks, 10);
    board.setInterruptLatency(80 * kMicrosecond);
    for (const i32 mechanism : {kProgrammedIO, kDMA}) {
        set(kAITransferMechanism, mechanism);
        device.restartInputs();
        task->start(status);
        for (u32 round = 0, late = 0; round < 40; ++round) {
            task->waitForNextSampleClock(1.0, late, status);
            // A wait that ends on its interrupt returns 80 us after the clock. With 960 us more,
            // the read begins at 1040 us and takes the next scan, whose interrupt comes only at
            // 1080. If the following wait took that interrupt for a new clock, the read after it,
            // which has no time, would find nothing.
            time.advance((round % 4 == 3 ? 960 : 300) * kMicrosecond);
            ASSERT_EQ(readRaw(1, 0).size(), 2u) << mechanism << " " << round << describe();
        }
        task->stop(status);
        EXPECT_EQ(takeCode(), 0);
    }
}

TEST_P(SinglePoint, ASecondReadWithoutTimeDoesNotWaitForTheNextClock) {
    for (const i32 mechanism : {kProgrammedIO, kDMA}) {
        set(kAITransferMechanism, mechanism);
        device.restartInputs();
        task->start(status);
        for (u32 round = 0, late = 0; round < 3; ++round) {
            task->waitForNextSampleClock(1.0, late, status);
            EXPECT_EQ(readRaw(1).size(), 2u);
        }
        const u64 begin = tPlatformClock::now();
        // The scan of this clock is already taken and the next is up to 10 ms away. The read must
        // give up at once with a timeout, well within the 100 us allowed.
        EXPECT_TRUE(readRaw(1, 0).empty());
        EXPECT_LT(tPlatformClock::now() - begin, 100 * kMicrosecond) << mechanism;
        EXPECT_EQ(takeCode(), kStatusTimeout);
        task->stop(status);
        takeCode();
    }
}

TEST(SinglePointLoop, AReaderWithoutTimeGetsItsTurnBesideAWait) {
    for (const i32 mechanism : {kProgrammedIO, kDMA}) {
        tLoopRig rig("R773", 100 * kMicrosecond, mechanism);
        rig.task->start(rig.status);
        std::atomic<bool> isOver = false;
        tWorker waiter([&] {
            // The factors here and in the reader's loop are primes, so the delays of both threads
            // scatter but are the same in each run. In round 100 the waiter pauses for 1 + 791.9 %
            // 250 = 42.9 us.
            for (u32 round = 0, late = 0; !isOver; ++round) {
                tStatus2 own;
                rig.task->waitForNextSampleClock(0.1, late, own);
                rig.time.advance(kMicrosecond + round * 7919 % (250 * kMicrosecond));
            }
        });
        for (u32 round = 0; round < 1000; ++round) {
            // The reader pauses for at least 150 us, one and a half periods, so a new scan is
            // there each time. An empty result would mean that the waiter had kept it from its
            // turn.
            rig.time.advance(150 * kMicrosecond + round * 104'729 % (100 * kMicrosecond));
            EXPECT_EQ(rig.readRaw(1, 0).size(), 2u) << mechanism << " " << round;
            rig.takeCode();
        }
        // The waiter has to end before the task is stopped, or its next wait would meet a stopped
        // run.
        isOver = true;
        waiter.waitForEnd();
        rig.task->stop(rig.status);
    }
}

// Nobody reads, so the ring fills, then the FIFO.
TEST_P(SinglePoint, AWaitForTheClockEndsWithTheErrorOfTheRun) {
    set(kAITransferMechanism, kDMA);
    setClock(50'000);
    set(kSampleMode, kHardwareTimedSinglePoint);
    for (const i32 clockWait : {kWaitBlocking, kWaitPoll}) {
        set(kNextSampleClockWaitMode, clockWait);
        task->start(status);
        ASSERT_EQ(status.code, 0) << describe();
        // The wait has no time limit, so once the clocks no longer count, only the error of the
        // run can end this loop. Warnings are positive and let it go on.
        for (u32 late = 0; status.code >= 0;)
            task->waitForNextSampleClock(-1, late, status);
        EXPECT_EQ(takeCode(), kStatusOverwritten);
        EXPECT_TRUE(readRaw(1).empty());
        // The code was taken before this read, so the error comes from the run again and is not
        // left over from the wait.
        EXPECT_EQ(takeCode(), kStatusOverwritten);
        task->stop(status);
        takeCode();
    }
}

// The abort resets the DMA channel, whose address then lies outside the scan that the reader waits for.
TEST_P(SinglePoint, AnAbortGivesAPollingReaderNoScanThatNeverCame) {
    set(kAITransferMechanism, kDMA);
    set(kNextSampleClockWaitMode, kWaitPoll);
    for (u32 run = 0; run < 20; ++run) {
        ASSERT_EQ(readRaw(1).size(), 2u) << describe();
        const tWorker other([&] {
            // The abort comes after about 1 ms, while the next scan is due only 10 ms after the
            // last. The reader is then polling for a scan that does not exist yet.
            tThreadUtility::sleep(1);
            nKvDiag100::tStatus2 own;
            task->abort(own);
        });
        EXPECT_TRUE(readRaw(1).empty());
        EXPECT_EQ(takeCode(), kStatusCancelled);
    }
}

// Its end comes while the last scan is still on its way. Nine scans may end with a sample that has no
// partner, and the longer record fills the ring.
TEST_P(SinglePoint, ADMARecordWithoutABufferIsReadWhole) {
    const u32 fifoBytes = device.getDescriptor().aiRecord->fifo->sizeInBytes;
    for (const u32 channels : {1, 3, 4}) {
        // Rounds up, so that the record has at least as many samples as the FIFO has bytes. For 10
        // bytes and 3 channels it would be (10 + 2) / 3 = 4 scans.
        const u32 ring = (fifoBytes + channels - 1) / channels;
        for (const u32 scans : {9u, ring}) {
            for (const bool waitsFirst : {false, true}) {
                SCOPED_TRACE(testing::Message() << channels << " " << scans << " " << waitsFirst);
                renewTask(channels);
                setClock(200'000, scans);
                set(kInputBufferSize, 0);
                set(kAITransferMechanism, kDMA);
                device.restartInputs();
                task->start(status);
                // The wait is made only if waitsFirst is set, because the || skips it otherwise.
                // With it, the whole record has to be kept until the read; without it, the read
                // runs along with the sampling.
                EXPECT_TRUE(!waitsFirst || task->waitUntilDone(kPatience, status) != 0);
                EXPECT_EQ(readRaw(scans), getScans(0, scans)) << describe();
                EXPECT_EQ(takeCode(), 0);
                // After the last scan there is nothing more to come, so a further read tells that
                // the run has ended and does not block.
                EXPECT_TRUE(readRaw(1).empty());
                EXPECT_EQ(takeCode(), kStatusRunHasEnded);
                task->stop(status);
                EXPECT_EQ(takeCode(), 0);
            }
        }
    }
}

TEST_P(SinglePoint, AStopTellsABlockedReaderThatTheRunHasEnded) {
    set(kAITransferMechanism, kDMA);
    set(kSampleClockSource, u"PFI1");
    // Single point comes first because the later modes set a buffer size of 0, which stays in the
    // task.
    for (const i32 mode : {kHardwareTimedSinglePoint, kContinuous, kFinite}) {
        set(kSampleMode, mode);
        if (mode != kHardwareTimedSinglePoint)
            set(kInputBufferSize, 0);
        for (const i32 wait : {kWaitPoll, kWaitBlocking}) {
            SCOPED_TRACE(testing::Message() << mode << " " << wait);
            set(kNextSampleClockWaitMode, wait);
            set(kReadWaitMode, wait);
            device.restartInputs();
            task->start(status);
            // The clock is external and gets a single pulse, so exactly one scan exists. The
            // reader asks for three, keeps waiting for the second, and must still hand out the
            // first when the stop ends its wait.
            pulse(1);
            const tWorker other([&] {
                tThreadUtility::sleep(5);
                nKvDiag100::tStatus2 own;
                task->stop(own);
                EXPECT_GE(own.code, 0);
            });
            EXPECT_EQ(readRaw(3), getScans(0, 1));
            EXPECT_EQ(takeCode(), kStatusRunHasEnded);
        }
    }
}

// The stop may come just when the reader gets his scan, and then it may not be the newest any more.
TEST_P(SinglePoint, AReadBringsItsScanOrTellsOfTheStop) {
    constexpr u32 kPeriod = 100;  // microseconds
    setClock(f64{kSecond} / kMicrosecond / kPeriod);
    set(kSampleMode, kHardwareTimedSinglePoint);
    for (const i32 mechanism : {kDMA, kProgrammedIO}) {
        set(kAITransferMechanism, mechanism);
        // The stop comes from 1 to 199 us after the start, in steps of 1 us. That covers nearly
        // two periods, so it falls before, into and after the arrival of a scan.
        for (u32 delay = 1; delay < 2 * kPeriod; ++delay) {
            SCOPED_TRACE(testing::Message() << mechanism << " " << delay);
            task->start(status);
            const tWorker other([&] {
                time.advance(delay * kMicrosecond);
                nKvDiag100::tStatus2 own;
                task->stop(own);
            });
            const bool isEmpty = readRaw(1).empty();
            // Only two outcomes are allowed: a scan with code 0, or no scan with the end of the
            // run as the reason.
            EXPECT_EQ(takeCode(), isEmpty ? i32{kStatusRunHasEnded} : 0);
        }
    }
}

// That task has told DMA to wait for many samples, and no end of a record has taken it back.
TEST_P(SinglePoint, GetsItsScansAfterABufferedTaskThatNeverRan) {
    set(kSampleMode, kContinuous);
    set(kAITransferCondition, kFIFOHalfFull);
    // The commit brings the settings to the device without a start. If the condition of a
    // half-full FIFO stayed in force, the two samples of a single scan would not be moved, and the
    // reads below would get nothing.
    task->commit(status);
    renewTask(2);
    setClock(100);
    set(kSampleMode, kHardwareTimedSinglePoint);
    device.restartInputs();
    task->start(status);
    for (u32 scan = 0; scan < 3; ++scan)
        ASSERT_EQ(readRaw(1), getScans(scan, 1)) << describe();
}

TEST_P(SinglePoint, LeavesNothingInTheTaskThatComesAfterIt) {
    set(kUncheckedSampleClocks, 3);
    set(kAIChecksLateness, 1);
    set(kAITransferMechanism, kProgrammedIO);
    // The checks of the blocks show that the single-point settings do reach them. Without that,
    // their absence later on would prove little.
    EXPECT_EQ(verify(), 0);
    EXPECT_EQ(findBlock<tAIWFNSCSettings>()->uncheckedWaits, 10u);
    EXPECT_EQ(findBlock<tAIImmediateTapSettings>()->counted, 1u);

    set(kSampleMode, kContinuous);
    const auto led = listBlocks(*task);
    renewTask(2);
    // The new task has only the clock, which alone makes it continuous, and the mechanism. The led
    // task still holds the attributes for unchecked clocks and lateness, and in continuous mode
    // these must not show in its blocks.
    setClock(100);
    set(kAITransferMechanism, kProgrammedIO);
    EXPECT_EQ(led, listBlocks(*task));
}

}  // namespace
}  // namespace nTest
