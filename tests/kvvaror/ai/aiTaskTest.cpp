/*
 * Runs whole analog input tasks by DMA, by interrupt, by reading the FIFO and by single points,
 * and checks samples, times, events and status codes. A task goes through bringUp, commit, start,
 * read, stop and uncommit, and unreserve gives the board back; after a cancel, commitCancel can
 * take the place of stop and uncommit. Most checks follow a ramp from task.next on, so a lost or
 * doubled sample shows. The last group has other threads cancel, read or stop the driver in the
 * middle of this, and the task has to get going again.
 */
#include "kvhostp/iSync.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"
#include "support/tDriverRig.h"
#include "support/tWorker.h"

namespace nSylR100 {
namespace {

// What a run without a fault leaves in the event list: one end, with code 0.
const tAITask::tEvents kDone{{nKvRt110::kActionDone, 0}};

// ---- Through a buffer

class BufferedTask : public testing::TestWithParam<tAITask::tWay> {
  protected:
    // One run with every sample in its place, told of once.
    void run() {
        ASSERT_EQ(task.commit(), 0);
        task.next = 0;
        ASSERT_EQ(task.start(), 0);
        EXPECT_EQ(task.readRamp(task.scans), task.scans);
        EXPECT_EQ(task.takeCode(), 0);
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.takeEvents(), kDone);
        EXPECT_EQ(task.uncommit(), 0);
    }

    // Behind a pointer so that a test can destroy the device, or put in a new one, while the task
    // lives on.
    std::unique_ptr<tAIDevice> device = std::make_unique<tAIDevice>();
    tAITask task{GetParam()};
};

TEST_P(BufferedTask, RunsFromItsSettingsAndAgainFromOthers) {
    ASSERT_EQ(task.bringUp(), 0);
    run();
    run();
    // New sizes need apply but no new bringUp. The first two give odd numbers of samples, 1001 and
    // 999, the last a record of 40,000.
    for (const auto& [channels, scans] : {std::pair(1, 1001), std::pair(3, 333), std::pair(4, 10'000)}) {
        task.describe(channels, scans);
        ASSERT_EQ(task.apply(), 0);
        run();
    }
    EXPECT_EQ(task.unreserve(), 0);
    ASSERT_EQ(task.bringUp(), 0);
    run();
}

TEST_P(BufferedTask, KeepsASecondTaskOutUntilItHasReleasedTheBoard) {
    tAITask second(GetParam(), 2, 100);
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(second.bringUp(), kStatusHeldByOther);
    run();
    // The run has been uncommitted by now, and yet the board is still held: unreserve is what
    // frees it.
    EXPECT_EQ(second.bringUp(), kStatusHeldByOther);
    EXPECT_EQ(task.unreserve(), 0);
    ASSERT_EQ(second.bringUp(), 0);
    EXPECT_EQ(task.bringUp(), kStatusHeldByOther);
    EXPECT_EQ(second.commit(), 0);
    EXPECT_EQ(second.start(), 0);
    EXPECT_EQ(second.readRamp(100), 100u);
}

TEST_P(BufferedTask, ACancelWakesABlockedReadAndTheTaskGoesOn) {
    ASSERT_EQ(task.bringUp(), 0);
    for (int round = 0; round < 3; ++round) {
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.start(), 0);
        {
            const tWorker canceller([this] {
                tThreadUtility::sleep(50);
                tStatus2 status;
                task.runtime->requestCancel(status);
                EXPECT_EQ(status.code, 0);
            });
            // One scan more than the record has, without a time limit, so the read cannot be
            // satisfied and the cancel has to end it.
            task.read(task.scans + 1, kWaitForever);
            EXPECT_EQ(task.takeCode(), kStatusCancelled);
        }
        task.runtime->commitCancel(task.status);
        // The record was cut, hence the warning. It is not a failure: the event still carries code
        // 0.
        EXPECT_EQ(task.takeCode(), kWarningStoppedEarly);
        EXPECT_EQ(task.takeEvents(), kDone);
    }
    run();
}

TEST_P(BufferedTask, EndsWithItsDevice) {
    task.describe(4, 0);
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.commit(), 0);
    EXPECT_EQ(task.start(), 0);
    {
        const tWorker driver([this] {
            tThreadUtility::sleep(50);
            device->remove();
        });
        // Reads before the removal succeed, so the loop goes on until one is caught by it. With no
        // time limit, the test would hang here if the removal woke nobody.
        while (task.status.code == 0)
            task.read(100, kWaitForever);
        EXPECT_EQ(task.takeCode(), kStatusCancelled);
    }
    device.reset();
    EXPECT_EQ(task.control(tAITask::kSubsystem, nKvRt100::kControlStop), kStatusCancelled);
    EXPECT_EQ(task.bringUp(), kStatusResourceGone);

    device = std::make_unique<tAIDevice>();
    task.describe(4, 1000);
    ASSERT_EQ(task.apply(), 0);
    ASSERT_EQ(task.bringUp(), 0);
    // Drops the events of the broken run, as run compares the whole list.
    task.takeEvents();
    run();
}

TEST_P(BufferedTask, TellsOfALossOnceBeforeTheEnd) {
    task.describe(4, 0);
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.commit(), 0);
    EXPECT_EQ(task.start(), 0);
    EXPECT_EQ(task.readRamp(100), 100u);
    device->simulated.board->force(nSimulation::tFault::kAIOverflow);
    // Samples from before the overflow are still delivered, so the code may come some reads later.
    while (task.status.code == 0)
        task.readRamp(100);
    EXPECT_EQ(task.takeCode(), kStatusFIFOOverflow);
    task.stop();
    EXPECT_EQ(task.takeEvents(), (tAITask::tEvents{{nKvRt110::kActionStatus, kStatusFIFOOverflow},
                                                   {nKvRt110::kActionDone, kStatusFIFOOverflow}}));
}

TEST_P(BufferedTask, RunsOnTheTargetToo) {
    // The fixture's device has a simulated time of its own, so it goes before this test sets up
    // another time and board.
    device.reset();
    const nKvHostSim::tVirtualTime time;
    constexpr u32 kProduct = nSylRLP100::nProductID::kPXIe_R754;
    const auto board = nSimulation::tBoard::create(nSimulation::tModel::kR754, kProduct);
    board->setRamp(true);
    tDriverRig rig(describe(board.get(), kProduct));
    ASSERT_EQ(rig.start("target"), 0);
    tAITask remote(GetParam(), 4, 1000, "target");
    ASSERT_EQ(remote.bringUp(), 0);
    EXPECT_EQ(remote.commit(), 0);
    EXPECT_EQ(remote.start(), 0);
    EXPECT_EQ(remote.readRamp(1000), 1000u);
    EXPECT_EQ(remote.stop(), 0);
    EXPECT_EQ(remote.takeEvents(), kDone);
}

INSTANTIATE_TEST_SUITE_P(Ways, BufferedTask, testing::Values(tAITask::kByDMA, tAITask::kByInterrupt),
                         [](const auto& way) { return way.param == tAITask::kByDMA ? "DMA" : "Interrupt"; });

// ---- Straight from the board

struct tTimes : nKvStream100::iTimingListener {
    void setFirstSampleTime(const tHostTimeAbsolute& time, tStatus2&) override {
        first = time.toCount(kTimeMicroseconds, nullptr);
    }
    void setSamplePeriod(const tHostTimeAbsolute& time, tStatus2&) override {
        period = time.toCount(kTimeMicroseconds, nullptr);
    }
    // The -1 shows that no period was told, which differs from the 0 of a read on demand.
    i64 first = 0, period = -1;
};

TEST(UnbufferedTask, OnDemandEachReadTakesThePresentScan) {
    tAIDevice device;
    nSimulation::tBoard& board = *device.simulated.board;
    board.setRamp(false);
    tAITask task(tAITask::kByReading, 4, 2);
    task.engine.retriggerable = 1;
    task.immediateTap.skipping = task.immediateTap.skipAfterFirst = task.immediateTap.skipAfterLater = 1;
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.commit(), 0);
    // Armed, not started: a scan is taken when a read asks for it.
    EXPECT_EQ(task.control(tAITask::kSubsystem, nKvRt100::kControlArm), 0);
    for (const i32 volts : {5, -5, 5}) {
        for (u32 channel = 0; channel < 4; ++channel)
            board.setInput(channel, channel == 1 ? 0 : volts);
        tTimes times;
        const i64 now = tHostSysInfo::getTime().toCount(kTimeMicroseconds, nullptr);
        // 5 V give 16222 and -5 V give -16222, which is 49314 as u16. As the sign changes from
        // round to round, a scan left over from the round before would be noticed; channel 1 at 0
        // shows a mix-up of channels.
        const u16 code = static_cast<u16>(volts / 5 * 16222);  // at +-10 V
        EXPECT_EQ(task.read(1, 1000, &times), (std::vector<u16>{code, 0, code, code}));
        EXPECT_NEAR(times.first, now, 1);
        EXPECT_EQ(times.period, 0);
        EXPECT_EQ(task.takeCode(), 0);
    }
    EXPECT_EQ(task.stop(), 0);
    EXPECT_EQ(task.uncommit(), 0);
}

// Each way reads the scans of a clock as they come.
class ClockedReading : public testing::TestWithParam<tAITask::tWay> {};

TEST_P(ClockedReading, EachReadGivesTheNextScansAndTheirTimes) {
    tAIDevice device(tSimulatedAI::tModel::kR784);
    tAITask task(GetParam(), 4, 0);
    task.immediateTap.primed = 0;
    task.immediateTap.timeValue = tHostTimeAbsolute::fromCount(100, kTimeMicroseconds, nullptr);
    ASSERT_EQ(task.bringUp(), 0);
    for (int run = 0; run < 2; ++run) {
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.start(), 0);
        task.next = 0;
        const i64 start = tHostSysInfo::getTime().toCount(kTimeMicroseconds, nullptr);
        tTimes first, later;
        EXPECT_EQ(task.readRamp(1000), 1000u);
        EXPECT_EQ(task.readRamp(5, 1000, &first), 5u);
        // A thousand scans of 100 microseconds have been read before, so this read begins 100,000
        // microseconds after the start. The next one begins five scans later, thus 500.
        EXPECT_NEAR(first.first - start, 100'000, 100);
        EXPECT_EQ(task.readRamp(1, 1000, &later), 1u);
        EXPECT_EQ(later.first - first.first, 500);
        EXPECT_EQ(later.period, 100);
        EXPECT_EQ(task.readRamp(1000), 1000u);
        {
            const tWorker canceller([&] {
                tThreadUtility::sleep(50);
                tStatus2 status;
                task.runtime->requestCancel(status);
            });
            while (task.status.code == 0)
                task.read(10, kWaitForever);
        }
        EXPECT_EQ(task.takeCode(), kStatusCancelled);
        task.runtime->commitCancel(task.status);
        EXPECT_EQ(task.takeCode(), 0);
    }
}

TEST_P(ClockedReading, ATimedLoopHearsOfEachScan) {
    tAIDevice device(tSimulatedAI::tModel::kR784);
    tAITask task(GetParam(), 4, 0);
    task.hasTimedLoop = true;
    task.immediateTap.primed = 0;
    // Single points announce a scan through the immediate tap, the other way through the engine at
    // the sample's start.
    if (GetParam() == tAITask::kSinglePoint) {
        task.immediateTap.schedulerActionID = tAITask::kTimedLoop;
    } else {
        task.engine.schedulerActionID = tAITask::kTimedLoop;
        task.engine.timedLoopAttachKind = tTimedLoopKind::kAtSampleStart;
    }
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.commit(), 0);
    EXPECT_EQ(task.start(), 0);
    auto& loop = *nKvBroker100::castTo<nKvSync100::tSchedulerActionSupervisor>(
        task.runtime->getPrimitiveSupervisor(tAITask::kTimedLoop, task.status));
    u64 count = 0;
    ASSERT_EQ(loop.waitForFire(100, count, task.status), 1u);
    // The first fire gives the count to begin with. From there 99 more must come one by one, so a
    // skipped or doubled one fails.
    for (u64 next = count + 1; next < count + 100; ++next) {
        u64 got = 0;
        EXPECT_EQ(loop.waitForFire(100, got, task.status), 1u);
        EXPECT_EQ(got, next);
        EXPECT_EQ(task.read(1).size(), 4u);
    }
}

INSTANTIATE_TEST_SUITE_P(Ways, ClockedReading, testing::Values(tAITask::kByReading, tAITask::kSinglePoint),
                         [](const auto& way) { return way.param == tAITask::kByReading ? "FIFO" : "Ring"; });

// ---- Cancels

// A cancel comes from another thread whatever the task is doing, again and again.
class CancelledTask : public testing::TestWithParam<tAITask::tWay> {};

TEST_P(CancelledTask, IsTakenApartOnceAndRunsAgain) {
    tAIDevice device(tSimulatedAI::tModel::kR784);
    tAITask task(GetParam(), 4, GetParam() == tAITask::kSinglePoint ? 0 : 100);
    task.immediateTap.primed = 0;
    task.immediateTap.waiterMode = tWaiterMode::kBlocking;
    task.clockWait.waitMode = tClockWaitMode::kByInterrupt;
    task.hasClockWait = true;
    ASSERT_EQ(task.bringUp(), 0);
    std::atomic<bool> isOver = false;
    {
        const tWorker canceller([&] {
            // Steps of 7 modulo 23 go through all pauses from 0 to 22 ms before they repeat: 0, 7,
            // 14, 21, 5 and so on. The cancel thus keeps hitting different calls.
            for (u32 pause = 0; !isOver; pause = (pause + 7) % 23) {
                tThreadUtility::sleep(pause);
                tStatus2 status;
                task.runtime->requestCancel(status);
            }
        });
        for (int run = 0; run < 200; ++run) {
            // A cancel may hit any of these calls, so their codes are not compared. What must hold
            // is that commitCancel leaves no error; a warning, which is above 0, is allowed.
            task.control(tAITask::kClockWait, nKvRt100::kControlCommit);
            task.commit();
            task.start();
            task.control(tAITask::kClockWait, nKvRt100::kControlArm);
            task.control(tAITask::kClockWait, tSampleClockWaitSupervisor::kControlWait);
            task.read(100, 100);
            task.takeCode();
            // Every third run is also stopped and uncommitted, so commitCancel meets tasks that
            // have been taken apart already as well as tasks that have not.
            if (run % 3 == 0) {
                task.stop();
                task.control(tAITask::kClockWait, nKvRt100::kControlUncommit);
                task.uncommit();
            }
            task.runtime->commitCancel(task.status);
            EXPECT_GE(task.takeCode(), 0);
        }
        isOver = true;
    }
    // The last request may have come after the loop's last commitCancel and would make the commit
    // below fail.
    task.runtime->commitCancel(task.status);
    task.takeCode();
    EXPECT_EQ(task.commit(), 0);
    EXPECT_EQ(task.start(), 0);
    task.next = 0;
    EXPECT_EQ(task.readRamp(100), 100u);
}

// One thread reads all the time while another starts and stops the task.
TEST_P(CancelledTask, IsTakenApartUnderAReader) {
    tAIDevice device(tSimulatedAI::tModel::kR784);
    tAITask task(GetParam(), 4, 0);
    task.immediateTap.primed = 0;
    task.immediateTap.waiterMode = tWaiterMode::kBlocking;
    ASSERT_EQ(task.bringUp(), 0);
    std::atomic<bool> isOver = false;
    // Declared last, so destroyed first: the task is still there while the reader ends. Its loop
    // ends only once isOver is set, which the test does as its last step.
    const tWorker reader([&] {
        std::vector<u16> samples(4 * 100);
        while (!isOver) {
            tStatus2 status;
            task.readInto(samples, 100, 50, status);
            // A read may fail at once while the task is down; the pause keeps the reader from
            // spinning.
            if (status.code < 0)
                tThreadUtility::sleep(1);
        }
    });
    for (int run = 0; run < 200; ++run) {
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.start(), 0);
        tThreadUtility::sleep(run % 20);
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.uncommit(), 0);
        // In 20 of the 200 runs the primitives go back as well, so the reader also meets a task
        // that has none.
        if (run % 10 == 0) {
            EXPECT_EQ(task.unreserve(), 0);
            EXPECT_EQ(task.bringUp(), 0);
        }
    }
    isOver = true;
}

// The driver starts and stops while the task tries to run. Nobody meets a primitive after its end.
TEST_P(CancelledTask, EndsWheneverItsDriverGoes) {
    const nKvHostSim::tVirtualTime time;
    constexpr u32 kProduct = nSylRLP100::nProductID::kPCI_R784;
    const auto board = nSimulation::tBoard::create(nSimulation::tModel::kR784, kProduct);
    tDriverRig rig(describe(board.get(), kProduct));
    tAITask task(GetParam(), 4, 0);
    task.immediateTap.primed = 0;
    task.immediateTap.waiterMode = tWaiterMode::kBlocking;
    std::atomic<bool> isOver = false;
    std::atomic<u32> scans = 0;
    {
        const tWorker owner([&] {
            while (!isOver) {
                if (task.bringUp() != 0) {
                    tThreadUtility::sleep(1);
                    continue;
                }
                task.commit();
                task.start();
                // These reads wait without limit, so stopping the driver has to wake them.
                for (u32 reads = 0; reads < 10 && task.takeCode() == 0; ++reads)
                    scans += static_cast<u32>(task.read(10, kWaitForever).size()) / 4;
                task.takeCode();
                task.unreserve();
            }
        });
        for (u32 round = 0; round < 100; ++round) {
            EXPECT_EQ(rig.start(), 0);
            tThreadUtility::sleep(round % 30);
            EXPECT_EQ(rig.stop(), 0);
        }
        isOver = true;
    }
    // Shows that the task did run in between; bringing it up in vain through all hundred rounds
    // would pass the other checks.
    EXPECT_GT(scans, 1000u);
}

INSTANTIATE_TEST_SUITE_P(Ways, CancelledTask,
                         testing::Values(tAITask::kByDMA, tAITask::kByInterrupt, tAITask::kByReading,
                                         tAITask::kSinglePoint));

}  // namespace
}  // namespace nSylR100
