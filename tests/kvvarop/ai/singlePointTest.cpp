/*
 * Reads single scans from a simulated board through its singlePointTap and checks which scan
 * arrives, when, and with what status. The fixture reserves the tap, a test arms the simulated
 * input, and read() fetches one scan and turns its samples into a scan number. Tests let time
 * pass, stop the engine or hold the thread up to see how a read copes. The outcome of a read goes
 * to result, while the setup uses simulated.status, which the destructor expects to be zero.
 * Before other settings are tried, the run is disarmed and uncommitted.
 */
#include "kvdiagp/description.h"
#include "kvhostp/iThread.h"
#include "support/tSimulatedAI.h"
#include "support/times.h"

namespace nSylP100 {
namespace {

// A PCI-R784 that takes a scan of four channels each millisecond. Sample n of a run has the value n.
class SinglePoint : public testing::Test, public nKvSync100::iSchedulerAction {
  protected:
    SinglePoint() {
        simulated.setTiming(20'000, 0);
        tap.reserve(simulated.status);
    }
    // Tests may have disarmed and uncommitted already, so these steps have to pass a second time
    // without an error.
    ~SinglePoint() override {
        simulated.ai.disarmAll(simulated.status);
        simulated.ai.uncommitAll(simulated.status);
        tap.release(simulated.status);
        EXPECT_EQ(0, simulated.status.code);
    }

    // The number of the scan that was read, or -1.
    i32 read(u32 timeout = 10, i32 earlierWarning = 0) {
        std::array<u16, 4> samples{};
        result.clear();
        // Goes in before the read, so that a test can see whether the read keeps or replaces a
        // warning that is there already.
        result.code = earlierWarning;
        if (tap.readScans(samples.data(), 1, timeout, kMilliseconds, result) == 0)
            return -1;
        // The four values must follow each other, so a scan pieced together from two would fail
        // here.
        for (u32 channel = 0; channel < samples.size(); ++channel)
            EXPECT_EQ(samples[0] + channel, samples[channel]);
        // Scan n begins with the value 4n, so a first sample of 12 means scan 3. As the samples
        // are u16, this holds for scans below 16384.
        return samples[0] / 4;
    }

    void arm(tStatus2&) override { isArmed = true; }
    void disarm(tStatus2&) override { isArmed = false; }
    // Counts begin at zero, so this is the number of scans heard of: 10 after the count 9.
    void fire(u64 count, u32) override { fired = count + 1; }

    tSimulatedAI simulated{nSimulation::tModel::kR784};
    // Refers into simulated, which must therefore be declared before it.
    tBaseAIImmediateDMATap& tap = *simulated.ai.singlePointTap;
    tStatus2 result;
    bool isArmed = false;
    std::atomic<u64> fired = 0;
};

TEST_F(SinglePoint, EachReadGivesTheNextScan) {
    for (const tWaiterMode mode : {tWaiterMode::kPoll, tWaiterMode::kBlocking, tWaiterMode::kYield}) {
        // A reader that keeps up finds that the newest scan is also the next one, so both settings
        // must give the same numbers.
        for (const bool newestOnly : {true, false}) {
            tap.settings.waiterMode = mode;
            tap.settings.newestOnly = newestOnly;
            simulated.arm();
            EXPECT_TRUE(tap.isFirstRead());
            const u64 start = tPlatformClock::now();
            for (i32 scan = 0; scan < 300; ++scan) {
                ASSERT_EQ(scan, read());
                ASSERT_EQ(0, result.code);
            }
            EXPECT_FALSE(tap.isFirstRead());
            EXPECT_NEAR(300, (tPlatformClock::now() - start) / kMillisecond, 1);
            simulated.disarm();
            // Without a time limit this read would hang if it did not notice that the run is over.
            EXPECT_EQ(-1, read(tDeadline::kNever));
            EXPECT_EQ(kStatusRunHasEnded, result.code);
            simulated.ai.uncommitAll(simulated.status);
            EXPECT_EQ(-1, read(tDeadline::kNever));
            EXPECT_EQ(kStatusRunHasEnded, result.code);
        }
    }
}

TEST_F(SinglePoint, AReaderThatMissesScansIsLate) {
    // The last two rows begin with another warning: an error replaces it, but a warning of
    // lateness does not.
    struct {
        bool newestOnly, isWarning;
        i32 earlier, expected;
    } const cases[] = {{true, false, 0, kStatusLate},
                       {true, true, 0, kWarningLate},
                       {false, true, 0, kWarningLate},
                       {true, false, kWarningStoppedEarly, kStatusLate},
                       {true, true, kWarningStoppedEarly, kWarningStoppedEarly}};
    for (const auto& each : cases) {
        // Four scans come during a sleep of 4 ms. Reading the newest jumps ahead by four,
        // otherwise the next scan in order is read.
        const i32 step = each.newestOnly ? 4 : 1;
        tap.settings.newestOnly = each.newestOnly;
        tap.settings.latenessIsWarning = each.isWarning;
        simulated.arm();
        EXPECT_EQ(0, read());
        tThreadUtility::sleep(4);  // the first 101 reads are never late
        i32 scan = step;
        // Together with scan 0 these are the 101 reads. They give scans 4 to 103 when only the
        // newest counts, else 1 to 100.
        for (i32 reads = 1; reads < 101; ++reads) {
            ASSERT_EQ(scan++, read());
            ASSERT_EQ(0, result.code);
        }
        if (each.newestOnly) {
            // Scan 104 is read beyond the 101 but on time, so it raises nothing.
            EXPECT_EQ(scan++, read());
            EXPECT_EQ(0, result.code);
        }
        tThreadUtility::sleep(4);
        // With the newest only, scan is 105 here, so 105 - 1 + 4 = 108 is read now and 109 next.
        // Otherwise scan is 101, so 101 is read now and 102 next.
        EXPECT_EQ(scan - 1 + step, read(10, each.earlier));
        EXPECT_EQ(each.expected, result.code);
        EXPECT_EQ(scan + step, read()) << "the run goes on";
        simulated.disarm();
        simulated.ai.uncommitAll(simulated.status);
    }
}

TEST(ScanRing, BeginsWhereItEnds) {
    tScanRing ring;
    i32 code = 0;
    // Three scans of two u16 samples take 12 bytes, so start + 12 is the first address past the
    // ring.
    ring.allocate(3, 2, &code);
    const u32 start = ring.getAddress(0);
    for (const u32 address : {0u, start - 2, start, start + 12, start + 100})
        EXPECT_EQ(start, ring.placeInRing(address));
    // A scan takes 4 bytes, so byte 10 lies in scan 2, the last one.
    EXPECT_EQ(2u, ring.findScan(start + 10));
    EXPECT_EQ(0, code);
}

TEST_F(SinglePoint, ARingThatNobodyReadsEndsTheRun) {
    simulated.arm();
    for (const u32 seconds : {5, 10}) {  // in the end the FIFO behind the ring overflows too
        tThreadUtility::sleep(seconds * 1000);
        EXPECT_EQ(-1, read());
        EXPECT_EQ(kStatusOverwritten, result.code);
        // The error stays with the run: a second read must not go on with whatever scans are in
        // the ring by now.
        EXPECT_EQ(-1, read());
        EXPECT_EQ(kStatusOverwritten, result.code) << "until the next run";
        // A disarm and a new arm are enough to drop the error and count from scan 0 again; no
        // uncommit is needed.
        simulated.ai.disarmAll(simulated.status);
        simulated.rearm();
        EXPECT_EQ(0, read());
        EXPECT_EQ(0, result.code);
    }
}

TEST_F(SinglePoint, AScanThatDoesNotComeEndsTheRun) {
    for (const tWaiterMode mode : {tWaiterMode::kPoll, tWaiterMode::kBlocking}) {
        tap.settings.waiterMode = mode;
        simulated.arm();
        EXPECT_EQ(0, read());
        // No scan follows scan 0 now, so the next read uses up its whole 50 ms.
        simulated.ai.engine->hammerStop(simulated.status);
        const u64 start = tPlatformClock::now();
        EXPECT_EQ(-1, read(50));
        EXPECT_NEAR(50, (tPlatformClock::now() - start) / kMillisecond, 1);
        EXPECT_EQ(kStatusTimeout, result.code);
        // Asserted rather than expected, since the next line dereferences it.
        ASSERT_NE(nullptr, result.getDescription());
        EXPECT_EQ(simulated.bus.getDeviceGUID(), *result.getDescription()->getDeviceGUID());
        EXPECT_EQ(-1, read(50));
        EXPECT_EQ(kStatusTimeout, result.code);
        simulated.ai.disarmAll(simulated.status);
        simulated.ai.uncommitAll(simulated.status);
    }
}

TEST_F(SinglePoint, AThreadThatIsHeldUpEndsNoRun) {
    // A thread can be held up for 30 ms while a read waits only 2 ms. A scan that has come in the
    // meantime must still be found, not reported as a timeout.
    simulated.board->setImperfections({.holdUp = 30 * kMillisecond});
    tap.settings.newestOnly = false;
    for (const tWaiterMode mode : {tWaiterMode::kPoll, tWaiterMode::kBlocking, tWaiterMode::kYield}) {
        tap.settings.waiterMode = mode;
        // Covers all the reads below, so that the lateness of a held-up thread does not set the
        // code.
        tap.settings.exemptReads = 1000;
        simulated.arm();
        for (i32 scan = 0; scan < 1000; ++scan) {
            ASSERT_EQ(scan, read(2)) << result.code;
            ASSERT_EQ(0, result.code);
        }
        simulated.disarm();
        simulated.ai.uncommitAll(simulated.status);
    }
}

TEST_F(SinglePoint, ACancelWakesTheReader) {
    class tCanceller final : public iThread {
      public:
        explicit tCanceller(tBaseAIImmediateDMATap& tap) : tap_(tap) {}
        u32 run() override {
            tThreadUtility::sleep(20);
            tStatus2 status;
            // The status passed on holds no error, so the pending read returns without a scan and
            // with code 0.
            tap_.finishPendingRead(tStatus2(), status);
            return 0;
        }

      private:
        tBaseAIImmediateDMATap& tap_;
    } canceller(tap);
    for (const tWaiterMode mode : {tWaiterMode::kPoll, tWaiterMode::kBlocking}) {
        tap.settings.waiterMode = mode;
        simulated.arm();
        // With the engine stopped and no time limit, only the canceller can end the read.
        simulated.ai.engine->hammerStop(simulated.status);
        const auto controller = tThreadControllerFactory::create(canceller, nullptr);
        EXPECT_EQ(-1, read(tDeadline::kNever));
        EXPECT_EQ(0, result.code);
        // The thread still uses the tap, so it has to end before the tap is disarmed.
        controller->waitForEnd(nullptr);
        simulated.ai.disarmAll(simulated.status);
        simulated.ai.uncommitAll(simulated.status);
    }
}

TEST_F(SinglePoint, ATimedLoopHearsOfEveryScan) {
    tap.setSchedulerAction(this);
    simulated.arm();
    EXPECT_TRUE(isArmed);
    for (i32 scan = 0; scan < 10; ++scan)
        EXPECT_EQ(scan, read());
    // Half a millisecond leaves time for the call for scan 9 but ends before scan 10.
    simulated.time->advance(kMillisecond / 2);
    EXPECT_EQ(10u, fired);
    simulated.disarm();
    EXPECT_FALSE(isArmed);
    simulated.ai.uncommitAll(simulated.status);
    tap.setSchedulerAction(nullptr);
}

TEST_F(SinglePoint, ProgramsItsChannelAtCommit) {
    using tOffsets = std::vector<u32>;
    u32 control = 0;
    // Runs one step of the subsystem and returns the low bytes of the offsets it stored to in bus
    // space (1, 2), in order. Taking the log empties it, so each list holds the stores of its own
    // step.
    const auto getStores = [&](void (tBaseAISubsystem::*step)(tStatus2&)) {
        (simulated.ai.*step)(simulated.status);
        tOffsets offsets;
        for (const nKvHostSim::tRegisterAccess& access : simulated.board->takeLog()) {
            if (!access.isWrite || access.space != nKvHostSim::busSpace(1, 2))
                continue;
            offsets.push_back(access.offset & 0xFF);
            // One step may store to 0x04 more than once; the last value is the one that stays.
            control = offsets.back() == 0x04 ? access.value : control;
        }
        return offsets;
    };
    tap.settings.waiterMode = tWaiterMode::kBlocking;
    simulated.board->setLogging(true);
    EXPECT_EQ(getStores(&tBaseAISubsystem::commitAll), (tOffsets{0x0C, 0x14, 0x04, 0x1C, 0x18}));
    EXPECT_EQ(getStores(&tBaseAISubsystem::armAll), (tOffsets{0x30, 0x20, 0x04, 0x00}));
    EXPECT_EQ(getStores(&tBaseAISubsystem::disarmAll), (tOffsets{0x00, 0x04, 0x04}));
    EXPECT_EQ(getStores(&tBaseAISubsystem::uncommitAll), (tOffsets{0x04, 0x00}));
    // The uncommit was the last to store to 0x04, and of the upper half of its value only bit 2 is
    // set.
    EXPECT_EQ(control >> 16, 1u << 2);
}

TEST_F(SinglePoint, RefusesAScanWithoutSamples) {
    simulated.ai.engine->setReferenceTrigger(5, 0, 0, 0, simulated.status);
    // Keeps the expected error away from simulated.status, which the destructor checks.
    tStatus2 status;
    simulated.ai.commitAll(status);
    EXPECT_EQ(kStatusInconsistent, status.code);
    EXPECT_EQ(tBaseAITap::kReserved, tap.getState());
}

}  // namespace
}  // namespace nSylP100
