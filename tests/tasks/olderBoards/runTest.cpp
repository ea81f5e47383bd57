/*
 * Drives data acquisition on simulated boards and checks the scan counts, sample values and status
 * codes that come back. A test usually fills a request, starts it through the rig, acts on the
 * simulated board with trigger lines, faults, stalls or clock pulses, then reads and stops. The
 * rig's next is the number of the scan expected next, and tests with a reference trigger set it by
 * hand before they read. The rig's lag is the number of scans that the board counts beyond those
 * it delivers. Some tests go below the acquisition and work on a task directly, which they must
 * bring up and commit before they start it.
 */
#include "kvhostp/timebase.h"
#include "kvqrtrp/tQRTCounter.h"
#include "kvvarop/tBaseAnalogTriggerPrimitive.h"
#include "kvvaror/configurationStore.h"
#include "support/tWorker.h"
#include "tOlderRig.h"

namespace nAcquisition {
namespace {

using nSimulation::tLines;
using nSylR100::tAITask;

constexpr const char* kVariants[] = {"PCI-R740", "PCI-R745", "PCI-R763", "PCI-R773"};

// Runs one board with one way of transfer, both taken from the test parameter.
struct tBufferedRun : testing::TestWithParam<std::tuple<const char*, tTransfer>> {
    static std::string getName(const testing::TestParamInfo<ParamType>& info) {
        // Skips the four characters of the bus prefix, because a test name must not contain a
        // hyphen. "PCI-R740" with DMA becomes "R740_DMA", so a board name has to begin with a
        // prefix of exactly that length.
        return std::get<0>(info.param) + 4 +
               std::string(std::get<1>(info.param) == tTransfer::kDMA ? "_DMA" : "_Interrupt");
    }
    void setLine(u32 pfi, bool level) { rig.board.setLine(tLines::kPFI, pfi, level); }
    // Shows that an earlier stop, loss or cancel has left nothing behind. It needs a request with
    // a fixed number of scans, since it reads exactly that many.
    void expectCleanRun() {
        EXPECT_EQ(rig.startAgain(), 0);
        EXPECT_EQ(rig.readScans(request.scans), request.scans);
        EXPECT_EQ(rig.stop(), 0);
    }

    // Has to stand before the request, which is built from it: members are initialised in the
    // order of their declaration.
    tOlderRig rig{std::get<0>(GetParam())};
    tRequest request = rig.makeRequest(std::get<1>(GetParam()));
};
const auto kTransfers = testing::Values(tTransfer::kDMA, tTransfer::kInterrupt);

struct EveryModel : tBufferedRun {};
INSTANTIATE_TEST_SUITE_P(, EveryModel, testing::Combine(testing::ValuesIn(kModels), kTransfers),
                         tBufferedRun::getName);

TEST_P(EveryModel, AnOddRecordComesWholeAgainAndAgain) {
    // One or three channels with 1001 scans make 1001 or 3003 samples, an odd number in both
    // cases.
    request.channels = request.channels < 3 ? 1 : 3;
    request.scans = 1001;
    ASSERT_EQ(rig.start(request), 0);
    // Asks for one scan more than the record has, so the end shows both as a short count and as a
    // code.
    EXPECT_EQ(rig.readScans(1002), 1001u);
    EXPECT_EQ(rig.takeCode(), kStatusRunHasEnded);
    EXPECT_EQ(rig.device.getScanCount(), 1001 + rig.lag);
    EXPECT_EQ(rig.stop(), 0);
    expectCleanRun();
}

TEST_P(EveryModel, GoesOnUntilItIsStoppedAndLeavesNothingOnTheBoard) {
    request.channels = request.channels < 3 ? 1 : 3;
    // Zero scans means that the run has no end of its own.
    request.scans = 0;
    ASSERT_EQ(rig.start(request), 0);
    for (const u64 microseconds : {50, 100, 370}) {  // the last scans fill no word, or no block
        for (const u32 block : {1000, 1000})
            EXPECT_EQ(rig.readScans(block), block);
        // The differing waits let the stop fall at different places in a block. The factor turns
        // microseconds into nanoseconds.
        tTimerTimeWasterSpin().sleep(microseconds * 1000);
        EXPECT_EQ(rig.stop(), 0);
        // Fetches what was still under way at the stop. 5000 is more than can be left, so the read
        // ends with the end of the run and not with its count.
        rig.readScans(5000);
        EXPECT_EQ(rig.takeCode(), kStatusRunHasEnded);
        EXPECT_EQ(rig.next, rig.device.getScanCount() - rig.lag);
        // The last pass starts a run that nobody stops, so the rig is also torn down in the middle
        // of an acquisition.
        ASSERT_EQ(rig.startAgain(), 0);
    }
}

TEST_P(EveryModel, KeepsToItsTriggers) {
    request.startTrigger = {.pfi = 1};
    request.referenceTrigger = {.pfi = 2};
    request.preTriggerScans = 100;
    // Inverted here means that scans pause while the line is high, as the steps below show: the
    // count stands still after the line rises and goes on after it falls.
    request.pauseTrigger = {.pfi = 3, .isInverted = true};
    ASSERT_EQ(rig.start(request), 0);
    // The start trigger has not come yet, so the board must not have taken a scan.
    tThreadUtility::sleep(10);
    EXPECT_EQ(rig.device.getScanCount(), 0u);
    setLine(1, true);
    tThreadUtility::sleep(20);
    setLine(3, true);
    const u64 beforePause = rig.device.getScanCount();
    tThreadUtility::sleep(20);
    EXPECT_EQ(rig.device.getScanCount(), beforePause);
    setLine(3, false);
    tThreadUtility::sleep(5);
    setLine(2, true);
    // The record begins 100 scans before the reference trigger, so the expected scan is derived
    // from the count at the trigger. This has to happen before the read.
    rig.next = rig.device.getScanCount() - 100;
    // The board ran for 20 and then 5 units of sleep, the pause left out. At 20 scans per unit
    // that makes 500 scans, less the 100 before the trigger.
    EXPECT_NEAR(rig.next, 400, 2);
    EXPECT_EQ(rig.readScans(1000), 1000u);
    EXPECT_EQ(rig.stop(), 0);
}

TEST_P(EveryModel, TakesAScanForEachEdgeOfAnOutsideClock) {
    request.sampleClock = {.pfi = 2};
    request.scans = 21;
    ASSERT_EQ(rig.start(request), 0);
    // Each scan takes a rising and a falling edge, and the board needs lag more pulses before the
    // last of the 21 scans is delivered.
    for (u32 edge = 0; edge < 2 * (21 + rig.lag); ++edge) {
        // Checked before the line changes. Even edges rise and count a scan, odd ones fall and
        // count nothing: the expected count is 0 at edge 0, 1 at edges 1 and 2, and 2 at edge 3.
        EXPECT_EQ(rig.device.getScanCount(), (edge + 1) / 2);
        setLine(2, edge % 2 == 0);
        tThreadUtility::sleep(1);
    }
    EXPECT_EQ(rig.readScans(21), 21u);
    EXPECT_EQ(rig.stop(), 0);
}

struct EveryVariant : tBufferedRun {};
INSTANTIATE_TEST_SUITE_P(, EveryVariant, testing::Combine(testing::ValuesIn(kVariants), kTransfers),
                         tBufferedRun::getName);

TEST_P(EveryVariant, TellsALossAndRunsCleanAgain) {
    request.scans = 5000;
    ASSERT_EQ(rig.start(request), 0);
    for (const auto& [fault, code] : {std::pair(nSimulation::tFault::kAIOverflow, kStatusFIFOOverflow),
                                      {nSimulation::tFault::kAIOverrun, kStatusConverterOverrun}}) {
        EXPECT_EQ(rig.readScans(100), 100u);
        rig.board.force(fault);
        // With the 100 scans already read this would complete the record of 5000, so a full count
        // would mean that the loss went unnoticed.
        EXPECT_LT(rig.readScans(4900), 4900u);
        EXPECT_EQ(rig.takeCode(), code);
        // A warning, which is positive, is accepted after a loss, but an error is not.
        EXPECT_GE(rig.stop(), 0);
        EXPECT_EQ(rig.startAgain(), 0);
    }
    // Reads the run that the last pass of the loop started.
    EXPECT_EQ(rig.readScans(5000), 5000u);
    EXPECT_EQ(rig.stop(), 0);
}

TEST_P(EveryVariant, ARecordThatIsCutOffWarnsAndGivesWhatCame) {
    request.channels = 3;
    ASSERT_EQ(rig.start(request), 0);
    tThreadUtility::sleep(7);
    // Calls the acquisition itself and not the rig's stop, so that the status can be examined
    // before its code is taken.
    rig.acquisition->stop(rig.status);
    EXPECT_STREQ(rig.status.getFile(), "tAITimingControllerPrimitive");
    EXPECT_EQ(rig.takeCode(), kWarningStoppedEarly);
    // Scans that came before the stop can still be read after it, and the read repeats the
    // warning.
    EXPECT_EQ(rig.readScans(1000), rig.device.getScanCount() - rig.lag);
    EXPECT_EQ(rig.takeCode(), kWarningStoppedEarly);
    expectCleanRun();
}

TEST_P(EveryVariant, ACancelWakesTheReader) {
    ASSERT_EQ(rig.start(request), 0);
    {
        // The block ends the worker's life before the acquisition is used again. The worker has a
        // status of its own, because the reader is using the rig's at the same time.
        const tWorker other([&] {
            tStatus2 status;
            tThreadUtility::sleep(10);
            rig.acquisition->cancel(status);
        });
        EXPECT_LT(rig.readScans(1000), 1000u);
        EXPECT_EQ(rig.takeCode(), kStatusCancelled);
    }
    // The same request is committed again before the next start, as after the refused starts at
    // the end.
    rig.acquisition->commit(rig.status);
    expectCleanRun();
}

// ---- The FIFO in the FPGA

TEST(FPGAMemory, HoldsWhatALateReaderHasNoRoomFor) {
    tOlderRig rig("PCI-R753");
    tRequest request = rig.makeRequest();
    request.channels = 1;
    request.scans = 1007;  // the last 15 samples fill no block
    // Only 48 is a multiple of the 16 samples in a block, so the buffer's end mostly falls inside
    // one.
    for (const u32 room : {40, 48, 50, 333}) {
        request.bufferScans = room;
        ASSERT_EQ(rig.start(request), 0);
        // About 600 scans arrive during each sleep but at most 16 are read, so the rest has to
        // wait on the board. 62 reads of 16 leave 15 for the last, and the minimum keeps the
        // unsigned count from passing below zero.
        for (u32 left = request.scans; left > 0; left -= std::min(left, 16u)) {
            tThreadUtility::sleep(30);
            ASSERT_EQ(rig.readScans(std::min(left, 16u)), std::min(left, 16u)) << room << ", " << left;
        }
        EXPECT_EQ(rig.stop(), 0);
    }
}

TEST(FPGAMemory, OverflowsAtTheSizeThatWasMeasuredAndNothingFromBehindTheGapCounts) {
    tOlderRig rig("PCI-R753");
    rig.restart([&] { rig.board.setMemory(65536); });
    rig.board.setInterruptLatency(50 * kMillisecond);
    tRequest request = rig.makeRequest();
    request.channels = 3;
    request.scans = 0;
    request.bufferScans = 1000;
    ASSERT_EQ(rig.start(request), 0);
    // Some 10000 scans come in this time. At 6 bytes each they still fit into the memory and the
    // buffer together, so the next read must succeed.
    tThreadUtility::sleep(500);
    EXPECT_EQ(rig.readScans(1000), 1000u);
    // Brings the total to about 13400 scans, more than the 12922 that can be kept.
    tThreadUtility::sleep(170);
    while (rig.readScans(500) == 500) {
    }
    EXPECT_EQ(rig.takeCode(), kStatusFIFOOverflow);
    // The 1000 scans read first, the 1000 in the buffer and the 10922 that fit into 65536 bytes at
    // three samples of two bytes. A higher number would mean that scans from after the gap were
    // handed over.
    EXPECT_LE(rig.next, 2000u + 65536 / 6);
    rig.stop();
}

// The record ends while the bus is busy, or after that; the FIFO holds all of it, or not.
TEST(LateBus, LosesNothingThatTheFIFOHoldsAndTellsOfAllElse) {
    for (const char* const name : {"PCI-R740", "PXI-R745", "PCI-R753", "PCI-R773"}) {
        tOlderRig rig(name);
        rig.restart([&] { rig.board.setMemory(16384); });
        for (const u32 scans : {201, 5001})
            for (const u64 stall : {200 * kMillisecond, 1000 * kMillisecond})
                for (const u64 latency : {u64{0}, 1500 * kMillisecond}) {
                    SCOPED_TRACE(testing::Message()
                                 << name << ", " << scans << ", " << stall << ", " << latency);
                    tRequest request = rig.makeRequest();
                    request.scans = scans;
                    request.rate = 20'000;
                    rig.board.setInterruptLatency(latency);
                    ASSERT_EQ(rig.start(request), 0);
                    rig.board.stallDMA(stall);
                    // 16384 bytes hold 8192 samples, enough for 201 scans. In the shorter stall
                    // 4000 scans arrive at this rate, which is too much from three channels
                    // upwards.
                    EXPECT_EQ(rig.readScans(scans) == scans, scans == 201);
                    EXPECT_EQ(rig.takeCode(), scans == 201 ? 0 : kStatusFIFOOverflow);
                    rig.stop();
                    // The eight passes of a board share one rig, so the stall must not reach into
                    // the next start.
                    rig.board.stallDMA(0);
                }
    }
}

TEST(HeldRecord, IsExactlyTheScansAroundItsTrigger) {
    constexpr u32 kWholeMemory = 64 << 20;
    // The rows let the record cross the end of the ring. With four channels a ring of 16384 bytes
    // holds 2048 scans; a trigger after 5744 scans gives a record from 5644 to 6644, across the
    // third end at 6144. The row with 2044 scans takes 16352 bytes.
    const struct {
        u32 memory, channels, scans;
        u64 ringScans;  // so many come before the trigger
    } cases[] = {
        {16384, 4, 1000, 300},
        {16384, 4, 1000, 3 * 2048 - 400},
        {16384, 3, 1001, 2700},
        {16384, 1, 1001, 8099},
        {16384, 1, 1000, 8099},
        {16384, 1, 1001, 8107},  // an odd record that ends with a block
        {16384, 4, 2044, 3000},  // all that fits
        {kWholeMemory, 4, 1000, kWholeMemory / 8 - 400},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.ringScans);
        tOlderRig rig("PCI-R745");
        rig.restart([&] { rig.board.setMemory(row.memory); });
        tRequest request = rig.makeRequest();
        request.channels = row.channels;
        request.scans = row.scans;
        // With an outside clock no timer adds scans, so the calls to clock below decide exactly
        // how many come before and after the trigger.
        request.sampleClock = {.pfi = 1};
        request.referenceTrigger = {.pfi = 2};
        request.preTriggerScans = 100;
        request.staysOnBoard = true;
        ASSERT_EQ(rig.start(request), 0);
        // The long way round the ring needs no counting inputs.
        const u64 blind = row.ringScans - std::min<u64>(row.ringScans, 10'000);
        // Leaves at most 10000 scans before the trigger to the counting inputs, which have to be
        // back by then because the record's first 100 scans are compared. 300 scans give a blind
        // part of 0; 8388208 give 8378208.
        if (blind != 0)
            rig.board.setRamp(true);
        rig.board.clock(nSimulation::tClock::kAI, static_cast<u32>(blind));
        rig.board.setRamp(false);
        rig.board.clock(nSimulation::tClock::kAI, static_cast<u32>(row.ringScans - blind));
        rig.board.setLine(tLines::kPFI, 2, true);
        rig.next = rig.device.getScanCount() - 100;
        // 100 scans of the record are already there, so this is 100 more than it lacks. The read
        // below must still end at the record's own length.
        rig.board.clock(nSimulation::tClock::kAI, row.scans);
        EXPECT_EQ(rig.readScans(row.scans + 1), row.scans);
        EXPECT_EQ(rig.takeCode(), kStatusRunHasEnded);
        EXPECT_EQ(rig.stop(), 0);
    }
}

TEST(HeldRecord, GivesNothingWhenItIsCutOffOrDoesNotFit) {
    tOlderRig rig("PCI-R745");
    rig.restart([&] { rig.board.setMemory(16384); });
    tRequest request = rig.makeRequest();
    request.referenceTrigger = {.pfi = 2};
    request.preTriggerScans = 100;
    request.staysOnBoard = true;
    ASSERT_EQ(rig.start(request), 0);
    tThreadUtility::sleep(10);
    // The trigger never came. Unlike a record that is transferred while it runs, one held on the
    // board then gives no scans at all.
    EXPECT_EQ(rig.stop(), kWarningStoppedEarly);
    EXPECT_EQ(rig.readScans(1000), 0u);
    EXPECT_EQ(rig.takeCode(), kWarningStoppedEarly);

    // The task is told that there is more memory, or it would refuse the record itself.
    nSylR100::openStore(u"", 0, rig.status)
        .openObject(rig.device.getGUID(), rig.status)
        .setU32Property(nKelm100::kAIMemoryBytes, 65536, rig.status);
    request.scans = 2048;
    ASSERT_EQ(rig.start(request), 0);
    tThreadUtility::sleep(10);
    rig.board.setLine(tLines::kPFI, 2, true);
    // A record that has overrun the ring is withheld whole and not handed over in part.
    EXPECT_EQ(rig.readScans(2048), 0u);
    EXPECT_EQ(rig.takeCode(), kStatusRecordExceedsOnboardMemory);
    rig.stop();
}

// ---- Without a buffer

TEST(OnDemand, ReadsTheVoltageOfItsOwnMoment) {
    const struct {
        const char* board;
        nSylRLP100::tScaledRange range;
        f64 volts;
        // Half of the range in each row: 1024 of 2048 for the boards with 12 bits, 16384 of 32768
        // for those with 16.
        i16 code;
    } cases[] = {
        {"PCI-R740", nSylRLP100::k10V, 5, 1024},  {"PCI-R740", nSylRLP100::k50V, 25, 1024},
        {"PCI-R741", nSylRLP100::k10V, 5, 1024},  {"PCI-R745", nSylRLP100::k10V, 5, 1024},
        {"PCI-R750", nSylRLP100::k10V, 5, 16384}, {"PCI-R752", nSylRLP100::k10V, 5, 16384},
        {"PCI-R753", nSylRLP100::k10V, 5, 16384}, {"PCI-R762", nSylRLP100::k10V, 5, 16384},
        {"PCI-R763", nSylRLP100::k10V, 5, 16384}, {"PCI-R773", nSylRLP100::k5V, 2.5, 16384},
    };
    for (const auto& row : cases) {
        tOlderRig rig(row.board);
        tRequest request = rig.makeRequest(tTransfer::kOnDemand);
        request.range = row.range;
        // The list is filled before the body changes the request, so the second pass still gets
        // the board's original number of channels.
        for (const u32 channels : {1u, request.channels}) {
            request.channels = channels;
            ASSERT_EQ(rig.start(request), 0) << row.board;
            // The inputs change right before most reads, so a conversion left from the step before
            // would show the wrong sign.
            for (const i32 sign : {1, -1, 0, 1, 1, -1}) {
                for (u32 channel = 0; channel < channels; ++channel)
                    rig.board.setInput(channel, sign * row.volts);
                std::vector<i16> scan(channels);
                EXPECT_EQ(rig.acquisition->read(scan.data(), 1, 1000, rig.status), 1u);
                EXPECT_EQ(scan, std::vector<i16>(channels, static_cast<i16>(sign * row.code))) << row.board;
            }
            EXPECT_EQ(rig.stop(), 0);
        }
    }
}

// No interrupt acknowledges what an unbuffered task loses.
TEST(Unbuffered, ALossIsForgottenWithItsRun) {
    for (const char* name : {"PCI-R740", "PCI-R745", "PCI-R763", "PCI-R773", "PCI-R784"}) {
        tOlderRig rig(name);
        const auto task = rig.makeTask(tAITask::kByReading, 2, 0);
        task->immediateTap.primed = 0;
        ASSERT_EQ(task->bringUp(), 0);
        ASSERT_EQ(task->commit(), 0);
        // Bring-up and commit happen once for the three runs, so it is the stop or the next start
        // that has to clear a loss. The overflow comes twice to show that it is reported again
        // after another fault.
        for (const auto& [fault, code] : {std::pair(nSimulation::tFault::kAIOverflow, kStatusFIFOOverflow),
                                          {nSimulation::tFault::kAIOverrun, kStatusConverterOverrun},
                                          {nSimulation::tFault::kAIOverflow, kStatusFIFOOverflow}}) {
            ASSERT_EQ(task->start(), 0);
            task->read(100);
            // Would fail here if the loss of the run before were still remembered.
            EXPECT_EQ(task->takeCode(), 0) << name << ", before " << code;
            rig.board.force(fault);
            task->read(100);
            EXPECT_EQ(task->takeCode(), code) << name;
            EXPECT_EQ(task->stop(), 0);
        }
    }
}

// Records of one channel and seven scans, each of which the board begins by itself.
struct RepeatedRecords : testing::TestWithParam<const char*> {
    static constexpr u32 kScans = 7;

    // A failed assertion leaves only this method, and the test that called it goes on.
    void commit(nSylP100::tAISource source, nSylP100::tAIPolarity polarity) {
        task->engine.scanCount = kScans;
        task->engine.retriggerable = 1;
        task->engine.recordStart = {source, polarity, polarity == nSylP100::kAINotInverted ? -1 : 0, -1};
        task->immediateTap.primed = 0;
        ASSERT_EQ(task->bringUp(), 0);
        ASSERT_EQ(task->commit(), 0);
    }
    // The simulated inputs and the expected scan number must both return to zero before the task
    // starts, or the comparison in read would be shifted.
    void start() {
        rig.device.restartInputs();
        rig.next = 0;
        ASSERT_EQ(task->start(), 0);
    }
    // With one channel each sample is a scan, so the expected number moves on by what really came,
    // even when the read falls short.
    i32 read(u32 scans) {
        for (const u16 sample : task->read(scans, 20))
            EXPECT_EQ(i16(sample), tSimulatedDevice::getExpectedSample(rig.descriptor, 0, rig.next++));
        return task->takeCode();
    }

    // Declared before the task that it makes, so the task is destroyed first.
    tOlderRig rig{GetParam()};
    const std::unique_ptr<tAITask> task = rig.makeTask(tAITask::kByReading, 1, kScans);
};
INSTANTIATE_TEST_SUITE_P(, RepeatedRecords,
                         testing::Values("PCI-R740", "PCI-R745", "PCI-R763", "PCI-R773", "PCI-R784"));

TEST_P(RepeatedRecords, EachIsWholeBeforeTheNextBegins) {
    commit(nSylP100::kAIFromPFI1, nSylP100::kAINotInverted);
    start();
    for (u32 record = 0; record < 4; ++record) {
        // One pulse begins one record; the fall readies the line for the next.
        for (const bool level : {true, false})
            rig.board.setLine(tLines::kPFI, 1, level);
        // Delivery stays lag scans behind throughout. The first record therefore gives 7 less the
        // lag, and each later pulse brings the scans held back before it along with most of its
        // own.
        EXPECT_EQ(read(record == 0 ? kScans - rig.lag : kScans), 0) << record;
    }
}

// The reader comes later and later, until the next record has begun. An older board cannot tell what it has
// handed over when that happens in the very moment.
TEST_P(RepeatedRecords, LoseNoSampleUnnoticedToTheFirstScanOfTheNext) {
    commit(nSylP100::kAIConstantLow, nSylP100::kAIInverted);  // at once
    u32 losses = 0;
    // Moves the read in steps of one microsecond across the moment when the next record begins. A
    // first failure ends the loop instead of being repeated up to 80 times.
    for (u64 microseconds = 340; microseconds < 420 && !HasFailure(); ++microseconds) {
        start();
        tTimerTimeWasterSpin().sleep(microseconds * 1000);
        EXPECT_EQ(read(kScans - rig.lag), 0) << microseconds;
        // Reaches into the record that follows. Either the samples are right or the overrun is
        // reported; wrong samples without a code fail inside read.
        const i32 code = read(kScans - 1);
        EXPECT_TRUE(code == 0 || code == kStatusConverterOverrun) << code;
        losses += code != 0;
        task->stop();
    }
    // Each loss stands for one microsecond of delay, so this limits the width of the doubtful
    // moment. Boards without a qrtRecord may not have any.
    EXPECT_LE(losses, rig.descriptor.qrtRecord != nullptr ? 15u : 0u);  // the accesses of one fetch
}

// The R773 by the channel's position, the R740 by markers.
TEST(SinglePoint, GivesTheNextOrTheNewestScanAndTellsWhenItWasOverwritten) {
    for (const char* name : {"PCI-R773", "PCI-R740"}) {
        SCOPED_TRACE(name);
        tOlderRig rig(name);
        const auto task = rig.makeTask(tAITask::kSinglePoint, 4, 0);
        // Reads one scan and compares its four samples with those of the given scan number. An
        // empty result prints the task's status code.
        const auto expectScan = [&](u64 scan) {
            const std::vector<u16> samples = task->read(1);
            ASSERT_EQ(samples.size(), 4u) << task->status.code;
            for (u32 channel = 0; channel < 4; ++channel)
                ASSERT_EQ(i16(samples[channel]),
                          tSimulatedDevice::getExpectedSample(rig.descriptor, channel, scan));
        };
        // Makes one scan for each unit of the sleeps below.
        task->engine.siLoadA = task->engine.siLoadB = 20'000;
        task->immediateTap.primed = 0;
        task->immediateTap.waiterMode = nSylP100::tWaiterMode::kBlocking;
        for (const bool isNewest : {false, true}) {
            task->immediateTap.draining = isNewest;
            ASSERT_EQ(task->bringUp(), 0);
            ASSERT_EQ(task->commit(), 0);
            for (u32 run = 0; run < 2; ++run) {  // the second finds nothing of the first
                rig.device.restartInputs();
                ASSERT_EQ(task->start(), 0);
                for (u64 scan = 0; scan < 20; ++scan)
                    expectScan(scan);
                tThreadUtility::sleep(5);
                // Scan 19 was read last and five more have come since: the newest is 24, the next
                // in order is 20.
                expectScan(isNewest ? 24 : 20);
                // The first run is stopped with scans unread, which the second must not see. In
                // the second the reader falls 5000 scans behind, and both modes must report that
                // as overwritten.
                tThreadUtility::sleep(run == 0 ? 10 : 5000);
                if (run == 1) {
                    EXPECT_TRUE(task->read(1).empty());
                    EXPECT_EQ(task->takeCode(), kStatusOverwritten);
                }
                EXPECT_EQ(task->stop(), 0);
            }
            // Undone here because the next mode is brought up and committed anew on the same task.
            EXPECT_EQ(task->uncommit(), 0);
        }
    }
}

// ---- The analog trigger

TEST(AnalogTrigger, StartsTheRecordWithTheFirstSampleAboveItsLevel) {
    constexpr u32 kPFI0Input = 8;
    const struct {
        const char* board;
        u16 level;
        bool isFromChannel;
    } cases[] = {{"PCI-R740", 160, true},    {"PCI-R740", 160, false},  {"PCI-R745", 160, true},
                 {"PCI-R745", 160, false},   {"PCI-R750", 2560, true},  {"PCI-R750", 2560, false},
                 {"PCI-R753", 0xA080, true}, {"PCI-R762", 0xA080, true}};
    for (const auto& row : cases) {
        SCOPED_TRACE(testing::Message() << row.board << (row.isFromChannel ? " ai1" : " PFI0"));
        tOlderRig rig(row.board);
        auto& trigger = *rig.find<nSylP100::tBaseAnalogTriggerPrimitive>("AnalogTrigger");
        trigger.setSource(row.isFromChannel ? nSylP100::kCompareChannel : nSylP100::kComparePFI0, rig.status);
        trigger.setChannel(1, rig.status);
        trigger.setMode(nSylP100::kCompareAbove, rig.status);
        trigger.setLevel0(row.level, rig.status);
        trigger.commit(rig.status);

        const auto task = rig.makeTask(tAITask::kByDMA, 2, 100);
        task->engine.siLoadA = 2;
        task->engine.recordStart = {nSylP100::kAIFromPFI0, nSylP100::kAINotInverted};
        task->subsystem.acceptsStart = 0;
        // Holds the inputs at zero, below the level, until the task is armed; otherwise the
        // trigger could fire too early.
        for (const u32 input : {0u, 1u, kPFI0Input})
            rig.board.setInput(input, 0);
        ASSERT_EQ(task->bringUp(), 0);
        ASSERT_EQ(task->commit(), 0);
        // Starts the parts singly and arms the subsystem last, leaving the beginning of the record
        // to the trigger.
        for (const u32 id : {tAITask::kStream, tAITask::kCoordinator, tAITask::kChannel})
            EXPECT_EQ(task->control(id, nKvRt100::kControlStart), 0);
        EXPECT_EQ(task->control(tAITask::kSubsystem, nKvRt100::kControlArm), 0);
        // Volts equal the milliseconds since this line, so the ramp begins at zero only after
        // arming and passes 2.5 V after 2.5 ms.
        const auto ramp = [begin = tPlatformClock::now()](u64 time) {
            return f64(time - begin) / kMillisecond;
        };
        rig.board.setInput(0, ramp);  // 50 mV from scan to scan
        // Channel 0 gets the same ramp as the input that is compared, so its first sample tells
        // the voltage at which the record began.
        rig.board.setInput(row.isFromChannel ? 1 : kPFI0Input, ramp);

        const std::vector<u16> samples = task->read(100);
        ASSERT_EQ(samples.size(), 200u);
        // Turns the code back into volts: 512 of 2048 or 8192 of 32768 are both 2.5 V.
        const f64 first = 10.0 * samples[0] / (row.level == 160 ? 2048 : 32768);
        EXPECT_GE(first, 2.5);
        EXPECT_LT(first, 2.51);
        EXPECT_EQ(task->stop(), 0);
        trigger.uncommit(rig.status);
    }
}

// ---- Refusals

TEST(Refusal, AFIFOThatDoesNotEmptyFailsTheStart) {
    tOlderRig rig("PCI-R773");
    rig.board.hold(0x88, true);
    EXPECT_EQ(rig.start(rig.makeRequest()), kStatusHardwareTimeout);
    // Must be let go before the commit and the new start, which otherwise would meet the same
    // condition.
    rig.board.hold(0x88, false);
    rig.acquisition->commit(rig.status);
    EXPECT_EQ(rig.startAgain(), 0);
    EXPECT_EQ(rig.readScans(1000), 1000u);
}

TEST(Refusal, Counter0TakesTheDMARequestOfTheInput) {
    tOlderRig rig("PCI-R750");
    auto& counter0 = *rig.find<nKvQrtR100::tQRTCounter>("QRTCounter0");
    auto& counter1 = *rig.find<nKvQrtR100::tQRTCounter>("QRTCounter1");
    rig.board.setLogging(true);
    counter1.enableDMA(2, rig.status);
    counter0.enableDMA(1, rig.status);
    // Takes the last store, made after both counters were enabled, so enabling counter 0 must keep
    // what counter 1 had set.
    EXPECT_EQ(rig.takeStores(0x0B).back().value, 0x42u);
    rig.board.setLogging(false);
    EXPECT_EQ(rig.start(rig.makeRequest()), kStatusCounter0UsesDMA);

    counter0.disableDMA(&rig.status);
    rig.acquisition->commit(rig.status);
    EXPECT_EQ(rig.startAgain(), 0);
    EXPECT_EQ(rig.readScans(1000), 1000u);
    // Taken while the input is already running, the request no longer refuses anything, and the
    // stop reports it as a warning.
    counter0.enableDMA(1, rig.status);
    EXPECT_EQ(rig.stop(), kWarningCounter0UsesDMA);
}

}  // namespace
}  // namespace nAcquisition
