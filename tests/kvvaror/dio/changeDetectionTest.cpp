/*
 * Checks that an edge on a chosen line gives a sample of all lines at that moment and wakes a
 * timed loop. The test's task links a detector to a reader of both line groups and to the loop, so
 * one edge can be seen through read and through awaitFire. Only the newest unread sample is kept;
 * one that it replaces sets a mark, which is cleared by asking for it. A task has to be committed
 * and started before edges count, and a new start forgets the old ones.
 */
#include "kvrtp/scheduler.h"
#include "kvvaror/dio/tChangeDetectionSup.h"
#include "kvvaror/settings/tarselSettings.h"
#include "support/tDigitalBoard.h"
#include "support/tWorker.h"

namespace nSylR100 {
namespace {

// Port line 2 rising and PFI3 falling. A sample has the port in its first byte and the PFI lines in the next
// two.
class tDetectionTask : public tDigitalTask {
  public:
    tDetectionTask() : tDigitalTask(kDevice) {
        detector.primitiveId = {kDevice, "ChangeDetectionPrim", 0};
        detector.digitalInputSupervisorID = kReader;
        detector.schedulerActionID = kTimedLoop;
        detector.risingLines = 1 << 2;
        // The PFI lines follow the port's eight in the mask, so PFI3 is bit 11.
        detector.fallingLines = 1 << (8 + 3);
        detector.sampleWidth = 3;
    }

    i32 commit() {
        tStatus2 status;
        auto port = describeLines(0, 0xFF, nKvDigP100::kLineModeInput, "ImmedDigLatchingPrim"),
             pfi = describeLines(1, 0xFFFF, nKvDigP100::kLineModeInput, "ImmedDigLatchingPrim");
        nKvDigR100::tImmedDigStreamSettings reader;
        // The widths of 1 and 2 bytes add up to the detector's sampleWidth of 3, and their order
        // is that of the bytes in a sample.
        reader.setPorts({{0xFF, kLines, 1}, {0xFFFF, kSecondLines, 2}}, status);
        nKvSync100::tSchedulerActionSettings timedLoop;
        file(kLines, port, kPortSupervisor);
        file(kSecondLines, pfi, kPFISupervisor);
        file(kReader, reader, nKvDigR100::kImmedDigReaderSupName);
        file(kTimedLoop, timedLoop, "nKvSync100::tSchedulerActionSupervisor");
        file(kDetector, detector, "nSylR100::tChangeDetectionSup");
        const i32 code = bringUp();
        return code != 0 ? code : control(kDetector, nKvRt100::kControlCommit);
    }
    i32 start() { return control(kDetector, nKvRt100::kControlStart); }
    i32 stop() { return control(kDetector, nKvRt100::kControlStop); }
    tReading read(u32 samples, u32 timeout = 5, const u8* mask = nullptr) {
        return readFrom(kDetector, samples, 3, timeout, mask);
    }
    // The number of changes before the one that fired; -1: none has.
    i64 awaitFire() {
        tStatus2 status;
        u64 count = 0;
        auto* const loop = nKvBroker100::castTo<nKvSync100::tSchedulerActionSupervisor>(
            runtime->getPrimitiveSupervisor(kTimedLoop, status));
        // The count is 0 for the first change, so a loop that has not fired needs a value of its
        // own.
        return loop->waitForFire(5, count, status) != 0 ? static_cast<i64>(count) : -1;
    }

    tChangeDetectionSettings detector;
};

class ChangeDetection : public testing::Test, protected tDigitalBoard {
  protected:
    void set(tLines lines, u32 line, bool level) {
        board->setLine(lines, line, level);
        // Leaves time for the change to be served before the next one. Tests that want edges
        // without a pause call setLine themselves.
        tThreadUtility::sleep(1);
    }
    void pulseLine2() {
        set(tLines::kPort, 2, true);
        set(tLines::kPort, 2, false);
    }

    const tReading kNothing{{}, kStatusTimeout};
    tDetectionTask task;
};

TEST_F(ChangeDetection, GivesOneSampleOfThatMomentForEachEdgeAskedFor) {
    ASSERT_EQ(task.commit(), 0);
    EXPECT_EQ(tStaticTask(kDevice, kPortSupervisor, 0, 0x1, nKvDigP100::kLineModeInput).commit(),
              kStatusHeldByOther)
        << "the latched lines are the port's";
    // An edge before the start must not show up in the run.
    pulseLine2();
    ASSERT_EQ(task.start(), 0);
    set(tLines::kPort, 7, true);
    set(tLines::kPFI, 3, true);
    set(tLines::kPFI, 9, true);
    EXPECT_EQ(task.read(1, 0), kNothing);
    EXPECT_EQ(task.awaitFire(), -1);

    set(tLines::kPort, 2, true);
    set(tLines::kPort, 7, false);
    EXPECT_EQ(task.read(2), (tReading{{0x84, 0x08, 0x02}, kStatusTimeout}));
    EXPECT_EQ(task.awaitFire(), 0);
    set(tLines::kPort, 2, false);
    EXPECT_EQ(task.read(1), kNothing);

    set(tLines::kPort, 0, true);
    set(tLines::kPFI, 3, false);
    const u8 mask[] = {0xFF, 0xFF, 0x00};
    // PFI9 is still high and would give 0x02 in the last byte; the mask clears it.
    EXPECT_EQ(task.read(1, 0, mask), (tReading{{0x01, 0x00, 0x00}, 0}));
    EXPECT_EQ(task.awaitFire(), 1);
    EXPECT_EQ(task.ask(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange), 0);

    pulseLine2();
    EXPECT_EQ(task.stop(), 0);
    EXPECT_EQ(task.stop(), 0);
    EXPECT_EQ(task.takeEvents(), kDone);
    pulseLine2();
    ASSERT_EQ(task.start(), 0);
    // Neither the unread sample from before the stop nor the edge that came while stopped may be
    // left.
    EXPECT_EQ(task.read(1), kNothing) << "of the last run";
}

TEST_F(ChangeDetection, AThreadThatIsHeldUpSeesNoTimeout) {
    ASSERT_EQ(task.commit() | task.start(), 0);
    board->setImperfections({.holdUp = 30'000'000});
    std::atomic<bool> isOver = false;
    const tWorker changes([&] {
        while (!isOver)
            pulseLine2();
    });
    i32 code = 0;
    for (u32 reads = 0; reads < 1000 && code == 0; ++reads)
        code = task.read(1, 5).code;
    // Set before the check, since the worker loops until it sees this.
    isOver = true;
    EXPECT_EQ(code, 0);
}

TEST_F(ChangeDetection, TellsOnceOfAMissedChange) {
    ASSERT_EQ(task.commit(), 0);
    ASSERT_EQ(task.start(), 0);
    pulseLine2();
    set(tLines::kPort, 0, true);
    pulseLine2();
    EXPECT_EQ(task.read(2), (tReading{{0x05, 0, 0}, kStatusTimeout}));
    EXPECT_EQ(task.control(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange),
              kStatusObjectMissing);
    // The refused control above has left the mark in place; the first ask returns and clears it.
    EXPECT_EQ(task.ask(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange), 1);
    EXPECT_EQ(task.ask(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange), 0);
    pulseLine2();
    EXPECT_EQ(task.read(2, 0), (tReading{{0x05, 0, 0}, kStatusTimeout}));  // no time for a second one
}

TEST_F(ChangeDetection, TellsOfAChangeThatTheBoardHasLost) {
    ASSERT_EQ(task.commit() | task.start(), 0);
    board->setInterruptLatency(10'000'000);
    pulseLine2();
    pulseLine2();
    EXPECT_EQ(task.read(2, 50), (tReading{{0, 0, 0}, kStatusTimeout}));
    EXPECT_EQ(task.ask(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange), 1);
    pulseLine2();
    EXPECT_EQ(task.read(1, 50).code, 0);
    EXPECT_EQ(task.ask(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange), 0);
}

// Each edge comes when the reader has just taken the sample of the last one.
TEST_F(ChangeDetection, EdgesFromAnotherThreadNeverLeaveTheReaderAsleep) {
    constexpr u32 kEdges = 1000;
    ASSERT_EQ(task.commit(), 0);
    ASSERT_EQ(task.start(), 0);
    const tSyncPointer taken(syncOpen({.kind = kSyncEvent}, nullptr));
    const tWorker edges([&] {
        for (u32 edge = 0; edge < kEdges; ++edge) {
            board->setLine(tLines::kPort, 2, false);
            board->setLine(tLines::kPort, 2, true);
            // The next edge waits until the reader has taken the sample, so no change may count as
            // missed in the end.
            ASSERT_EQ(taken->wait(1000, nullptr), 1u);
        }
    });
    for (u32 edge = 0; edge < kEdges; ++edge) {
        ASSERT_EQ(task.read(1, 100), (tReading{{0x04, 0, 0}, 0})) << edge;
        taken->signal(nullptr);
    }
    EXPECT_EQ(task.ask(task.kDetector, tChangeDetectionSup::kControlTakeMissedChange), 0);
}

TEST_F(ChangeDetection, ABlockedReadEndsWithWhatItHas) {
    for (const i32 code : {kStatusRunHasEnded, kStatusCancelled}) {
        ASSERT_EQ(task.commit(), 0);
        ASSERT_EQ(task.start(), 0);
        // Two samples are asked for and one edge comes. The read hands over that one with the code
        // that tells how the run ended.
        const tWorker reader([&] { EXPECT_EQ(task.read(2, kWaitForever), (tReading{{0x04, 0, 0}, code})); });
        pulseLine2();
        EXPECT_EQ(code == kStatusCancelled ? task.cancel() : task.stop(), 0);
        EXPECT_EQ(task.takeEvents(), kDone);
    }
}

TEST_F(ChangeDetection, ARemovalEndsABlockedRead) {
    ASSERT_EQ(task.commit() | task.start(), 0);
    {
        const tWorker reader(
            [&] { EXPECT_EQ(task.read(1, kWaitForever), (tReading{{}, kStatusCancelled})); });
        tThreadUtility::sleep(1);
        EXPECT_EQ(driver.stop(), 0);
    }
    // An edge while the driver is stopped must do no harm, and a new task can be committed once it
    // is back.
    pulseLine2();
    ASSERT_EQ(driver.start(), 0);
    EXPECT_EQ(tDetectionTask().commit(), 0);
}

TEST_F(ChangeDetection, WithoutAStreamOnlyTheTimedLoopHearsOfIt) {
    task.detector.sampleWidth = 0;
    // A sample of no bytes is refused as long as the mode asks for samples; with the mode for the
    // timed loop alone it is accepted.
    EXPECT_EQ(task.commit(), kStatusInconsistent);
    task.detector.changeDetectionMode = tChangeDetectionMode::kTimedLoop;
    ASSERT_EQ(task.commit(), 0);
    ASSERT_EQ(task.start(), 0);
    pulseLine2();
    EXPECT_EQ(task.awaitFire(), 0);
    EXPECT_EQ(task.read(1), (tReading{{}, kStatusNoLinePrimitive}));
    EXPECT_EQ(task.control(task.kDetector, nKvRt100::kControlUncommit), 0) << "while it runs";
    pulseLine2();
    EXPECT_EQ(task.awaitFire(), -1);
    EXPECT_EQ(task.takeEvents(5), tEvents());
}

TEST_F(ChangeDetection, StopsALinkedDMATap) {
    tCorrelatedTask input(kDevice, {});
    // This detector has no reader and no loop, only the tap of the correlated input, whose run it
    // ends when it is stopped.
    task.detector.digitalInputSupervisorID = task.detector.schedulerActionID = kNoPrimitiveID;
    task.detector.dmaTapSupervisorID = input.kTap;
    ASSERT_EQ(input.file(input.kDetector, task.detector, "nSylR100::tChangeDetectionSup"), 0);
    ASSERT_EQ(input.commit(), 0);
    ASSERT_EQ(input.control(input.kDetector, nKvRt100::kControlCommit), 0);
    ASSERT_EQ(input.start(), 0);
    ASSERT_EQ(input.control(input.kDetector, nKvRt100::kControlStart), 0);
    board->clock(nSimulation::tClock::kDI, 3);
    EXPECT_EQ(input.control(input.kDetector, nKvRt100::kControlStop), 0);
    // The three samples from before the stop can still be read. The input's own stop then finds
    // the run over and returns 0, and the done event comes once.
    EXPECT_EQ(input.read(5), (tReading{tBytes(3), kStatusRunHasEnded}));
    EXPECT_EQ(input.stop(), 0);
    EXPECT_EQ(input.takeEvents(), kDone);
}

}  // namespace
}  // namespace nSylR100
