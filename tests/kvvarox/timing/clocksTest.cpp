// Rates, timebases and reference clocks, and the wait for the sample clock.
#include <cmath>

#include "kvrtp/handles.h"
#include "kvvaror/supervisors/iWaitForNextSampleClockPrimitiveSupervisor.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"
#include "support/allocations.h"
#include "support/tRecordingTask.h"
#include "support/tWorker.h"
#include "tTimedTask.h"

namespace nTest {
namespace {

using tTimingBlock = nSylR100::tAITimingControllerSettings;

// Gives the distinct gaps between neighbouring times, so a set of one element means that the scans
// are evenly spaced. Fewer than two times give an empty set.
std::set<u64> listIntervals(const std::vector<u64>& times) {
    std::set<u64> intervals;
    for (std::size_t i = 1; i < times.size(); ++i)
        intervals.insert(times[i] - times[i - 1]);
    return intervals;
}

TEST_P(OnBothBoards, TheScansComeAtTheRateThatIsReadBack) {
    // Compares the measured gaps, not just the attributes, with the expected period.
    const auto expectInterval = [&](u64 nanoseconds) {
        acquire();
        const std::vector<u64> scans = takeScans();
        EXPECT_EQ(scans.size(), 100u);
        EXPECT_EQ(listIntervals(scans), std::set{nanoseconds});
    };
    // 20 MHz / 60,000 is 333.3, which is cut to 333. That makes 333 * 50 ns = 16,650 ns and a true
    // rate of 60,060.06, which is what reading the rate back must give.
    task->set(kSampleClockRate, 60'000);
    expectInterval(16'650);
    EXPECT_NEAR(task->get(kSampleClockRate), 60'060.06, 0.001);
    EXPECT_EQ(task->get(kSampleClockDivisor), 333u);

    // A divisor that is set wins over the rate of 60,000 set before: 20 MHz / 400 is 50,000.
    task->set(kSampleClockDivisor, 400);
    expectInterval(20'000);
    EXPECT_EQ(task->get(kSampleClockRate), 50'000);

    // The divisor counts periods of the chosen timebase, here 3 * 10 us.
    task->set(kSampleClockTimebaseSource, u"100kHzTimebase").set(kSampleClockDivisor, 3);
    expectInterval(30'000);

    // As the sample clock itself the 100 kHz signal is not divided, so the divisor is reset and
    // the rate has to equal that of the source. A rate of 1000 is therefore refused and not
    // rounded.
    task->reset(kSampleClockDivisor)
        .set(kSampleClockSource, u"100kHzTimebase")
        .set(kSampleClockRate, 100'000);
    expectInterval(10'000);
    EXPECT_EQ(task->set(kSampleClockRate, 1000).verify(),
              report(kStatusClockRateMismatch, item(kItemRate, 1000), item(kItemSource, "100kHzTimebase")));
}

TEST_P(OnBothBoards, AnOutsideClockGivesOneScanForEachActiveEdge) {
    // No rate is known for an outside clock, so it is reset here and reads as 0 below.
    task->reset(kSampleClockRate).set(kSampleClockSource, u"PFI2");
    for (const tEdge edge : {kRising, kFalling}) {
        ASSERT_EQ(task->set(kSampleClockActiveEdge, edge).run(&tTask::start), 0);
        // The line ends each period low, so the next start finds it at the same level. countScans
        // gives what came since the last call, and the comparison with a bool expects 1 on the
        // active edge and 0 on the other.
        for (u32 period = 0; period < 3; ++period) {
            setLine(tLines::kPFI, 2, true);
            EXPECT_EQ(countScans(), edge == kRising);
            setLine(tLines::kPFI, 2, false);
            EXPECT_EQ(countScans(), edge == kFalling);
        }
        EXPECT_EQ(task->get(kSampleClockRate), 0);
        // The task must stop before the next round can change the edge.
        task->run(&tTask::stop);
    }
}

TEST(Clocks, TheNewerBoardsChooseTheirTimebase) {
    const tPaperDevice device("R754");
    tTimedTask task;
    // The smallest divisor is 2, so 100 kHz allows at most 50,000. After the refusal the
    // attributes still read back as this limit.
    task.set(kSampleClockTimebaseSource, u"100kHzTimebase").set(kSampleClockRate, 80'000);
    EXPECT_EQ(task.verify(),
              report(kStatusRateTooHigh, attribute(kSampleClockRate, 80'000), item(kItemMaximum, 50'000)));
    EXPECT_EQ(task.get(kSampleClockDivisor), 2u);
    EXPECT_EQ(task.get(kSampleClockRate), 50'000);

    // OnboardClock lets the board choose. 20 MHz / 0.001 is 2e10 and does not fit in 32 bits, so
    // it takes 100 kHz and counts 1e5 / 0.001 = 100,000,000. At 80,000 it goes back to 20 MHz.
    EXPECT_EQ(task.set(kSampleClockTimebaseSource, u"OnboardClock").set(kSampleClockRate, 0.001).verify(),
              report(kWarningRateTooLow));
    EXPECT_EQ(task.findBlock<tTimingBlock>()->siLoadB, 100'000'000u);
    EXPECT_TRUE(task.getRoutes().contains("100kHzTimebase>ai/SampleClockTimebase"));
    EXPECT_EQ(task.get(kSampleClockTimebaseRate), 100e3);
    EXPECT_EQ(task.set(kSampleClockRate, 80'000).verify(), "0");
    EXPECT_TRUE(task.getRoutes().contains("20MHzTimebase>ai/SampleClockTimebase"));
    EXPECT_TRUE(task.get(kSampleClockTimebaseSource) == u"/Dev1/20MHzTimebase");

    // Neither of the board's own timebases runs at 1 MHz, so the rate contradicts OnboardClock as
    // well as 20MHzTimebase. With an outside source the same rate is simply believed.
    EXPECT_EQ(task.set(kSampleClockTimebaseRate, 1e6).verify(),
              report(kStatusTimebaseRateMismatch, conflict(kSampleClockTimebaseSource, "OnboardClock"),
                     conflict(kSampleClockTimebaseRate, 1'000'000)));
    EXPECT_EQ(task.set(kSampleClockTimebaseSource, u"20MHzTimebase").verify(),
              report(kStatusTimebaseRateMismatch, conflict(kSampleClockTimebaseSource, "20MHzTimebase"),
                     conflict(kSampleClockTimebaseRate, 1'000'000)));
    EXPECT_EQ(task.set(kSampleClockTimebaseSource, u"PFI1").set(kSampleClockTimebaseEdge, kFalling).verify(),
              "0");
    // The tilde marks a route whose signal is taken inverted, which is how the falling edge is
    // chosen.
    EXPECT_TRUE(task.getRoutes().contains("PFI1>ai/SampleClockTimebase~"));
    // 1 MHz / 80,000 is 12.5, cut to 12.
    EXPECT_EQ(task.get(kSampleClockDivisor), 12u);
    // Without a rate for PFI1 no divisor can be worked out, which the report shows as a dash.
    EXPECT_EQ(task.reset(kSampleClockTimebaseRate).verify(),
              report(kStatusTimebaseRateUnknown, conflict(kSampleClockTimebaseRate, 20'000'000),
                     conflict(kSampleClockRate, 80'000), conflict(kSampleClockDivisor, "-")));

    // With no source set the timebase stays at 20 MHz and there is no move to 100 kHz as with
    // OnboardClock. The divisor of 2e10 is clamped to the largest 32-bit value, with a warning.
    task.reset(kSampleClockTimebaseSource).reset(kSampleClockTimebaseEdge);
    EXPECT_EQ(task.set(kSampleClockRate, 0.001).verify(), report(kWarningDivisorClamped));
    EXPECT_EQ(task.get(kSampleClockDivisor), 0xFFFFFFFF);
}

TEST(Clocks, TheOlderBoardsDivideTheirMasterTimebase) {
    const tPaperDevice device("R750");
    tTimedTask task;
    EXPECT_EQ(task.set(kSampleClockRate, 0.5).set(kMasterTimebaseDestinations, tNames{u"XSYN7"}).verify(),
              "0");
    // At 0.5 Hz the 20 MHz master timebase would need a count of 40,000,000, so it is first
    // divided by 200: 100 kHz / 0.5 is 200,000.
    EXPECT_EQ(task.findBlock<tTimingBlock>()->siLoadB, 200'000u);
    // The whole set is compared, so a superfluous route fails the test as much as a missing one.
    EXPECT_EQ(
        task.getRoutes(),
        (tTexts{"20MHzTimebase>MasterTimebase", "20MHzTimebase>XSYN7",
                "MasterTimebaseDiv200>ai/SampleClockTimebase", "ai/SampleClockTimebase>ai/SampleClock",
                "ai/SampleClockTimebase>ai/ConvertClockTimebase", "ai/ConvertClockTimebase>ai/ConvertClock",
                "Low>ai/SampleStop~", "ai/SampleStart>ai/SamplePulse", "Software>ai/StartTrigger",
                "Software>ai/ReferenceTrigger", "High>ai/PauseTrigger~"}));
    // Without the division by 200 the count ends near 2^24, and 20e6 / 16,777,216 gives the 1.192
    // Hz below.
    EXPECT_EQ(task.set(kSampleClockTimebaseDivisor, 1).verify(), report(kWarningDivisorClamped));
    EXPECT_NEAR(task.get(kSampleClockRate), 1.192, 0.001);

    // The divisor of 200 belongs to the way through the master timebase. Naming the 20 MHz
    // timebase directly bypasses that way, so the two contradict each other.
    task.set(kSampleClockRate, 1000).set(kSampleClockTimebaseDivisor, 200);
    EXPECT_EQ(task.set(kSampleClockTimebaseSource, u"20MHzTimebase").verify(),
              report(kStatusTimebaseDivisorMismatch, conflict(kSampleClockTimebaseSource, "20MHzTimebase"),
                     conflict(kSampleClockTimebaseDivisor, 200)));
    task.reset(kSampleClockTimebaseSource).reset(kSampleClockTimebaseDivisor);
    // 1 MHz would need the master timebase divided by 20, while 1 and 200 are the divisors
    // accepted above.
    EXPECT_EQ(task.set(kSampleClockTimebaseRate, 1e6).verify(),
              report(kStatusMasterDivisorNotAllowed, conflict(kSampleClockTimebaseDivisor, 20),
                     conflict(kMasterTimebaseRate, 20'000'000)));
    // A master timebase from outside has no known rate until one is given. Then 1 MHz passes
    // undivided, and 1 MHz / 1000 makes the sample clock divisor 1000.
    EXPECT_EQ(
        task.set(kMasterTimebaseSource, u"XSYN7").verify(),
        report(kStatusTimebaseRateUnknown, conflict(kMasterTimebaseRate, 20'000'000),
               conflict(kSampleClockTimebaseRate, 1'000'000), conflict(kSampleClockTimebaseDivisor, "-")));
    EXPECT_EQ(task.set(kMasterTimebaseRate, 1e6).verify(), "0");
    EXPECT_EQ(task.get(kSampleClockDivisor), 1000u);
    // The board's own 20 MHz timebase cannot be used beside a master timebase of 1 MHz.
    EXPECT_EQ(task.set(kSampleClockTimebaseSource, u"20MHzTimebase").verify(),
              report(kStatusMasterRateMismatch, conflict(kSampleClockTimebaseSource, "20MHzTimebase"),
                     conflict(kMasterTimebaseRate, 1'000'000)));
    task.reset(kSampleClockTimebaseSource);
    // With its source reset the master timebase is again the board's own 20 MHz, which the rate of
    // 1 MHz left over from XSYN7 contradicts.
    EXPECT_EQ(task.reset(kMasterTimebaseSource).verify(),
              report(kStatusMasterRateMismatch, conflict(kMasterTimebaseSource, "/Dev1/20MHzTimebase"),
                     conflict(kMasterTimebaseRate, 1'000'000)));
}

TEST(Clocks, TheReferenceClocksRateGoesWithItsSource) {
    struct tCase {
        const char16_t* source;
        f64 rate;  // 0: not set
        std::string result;
        tTexts routes;
    };
    // The board's own clocks bring their rate with them, PXI_Clk10 accepts no other than its own,
    // and a PFI line needs one. With None the rate is ignored and gets no route.
    const tCase cases[] = {
        {u"OnboardClock", 0, "0", {"10MHzRefClock>RefClock", "10MHzRefClockRate>RefClockRate"}},
        {u"20MHzRefClock", 0, "0", {"20MHzRefClock>RefClock", "20MHzRefClockRate>RefClockRate"}},
        {u"PXI_Clk10",
         20e6,
         report(kStatusReferenceClockRateMismatch, conflict(kReferenceClockSource, "PXI_Clk10"),
                conflict(kReferenceClockRate, 20'000'000)),
         {}},
        {u"PFI0",
         0,
         report(kStatusReferenceClockRateRequired, conflict(kReferenceClockSource, "PFI0"),
                conflict(kReferenceClockRate, 0)),
         {}},
        {u"PFI0", 10e6, "0", {"PFI0>RefClock", "10MHzRefClockRate>RefClockRate"}},
        {u"None", 20e6, "0", {"None>RefClock"}},
    };
    const tPaperDevice device("R754");
    tTimedTask task;
    for (const tCase& each : cases) {
        // One task serves all cases, so a rate from the case before must be reset. This also shows
        // that a refusal does not affect the next verify.
        if (each.rate != 0)
            task.set(kReferenceClockRate, each.rate);
        else
            task.reset(kReferenceClockRate);
        EXPECT_EQ(task.set(kReferenceClockSource, each.source).verify(), each.result);
        tTexts routes = task.getRoutes();
        // The search text also matches the routes to RefClockRate, so both routes of a case are
        // kept.
        std::erase_if(routes, [](const std::string& route) { return route.find(">RefClock") == route.npos; });
        // The routes count only when the verify succeeded.
        EXPECT_TRUE(each.result != "0" || routes == each.routes) << &each - cases;
    }
}

TEST(Clocks, ATimeOutBecomesWholeMilliseconds) {
    // Parts of a millisecond are rounded up, so 0.0001 s does not become a time-out of zero. -1
    // and infinity share the largest 32-bit value. 4294967.295 s would come to exactly that value
    // and is refused to keep the two apart.
    const std::pair<f64, i64> cases[] = {{0, 0},
                                         {0.0001, 1},
                                         {10, 10'000},
                                         {-1, 0xFFFFFFFF},
                                         {INFINITY, 0xFFFFFFFF},
                                         {-0.5, kStatusInvalidTimeout},
                                         {NAN, kStatusInvalidTimeout},
                                         {4294967.295, kStatusInvalidTimeout}};
    for (const auto& [seconds, expected] : cases) {
        tStatus2 status;
        const u32 milliseconds = nSylX100::convertTimeout(seconds, status);
        // Both sides are 64 bits wide, so that 0xFFFFFFFF cannot be mistaken for a negative code.
        EXPECT_EQ(status.code < 0 ? i64{status.code} : milliseconds, expected) << seconds;
    }
}

TEST(Clocks, OnlyTheCodesOfBeingLateSetTheFlag) {
    // Stands in for the driver's side and returns whatever code the test has put into result.
    struct tWaiter : nSylR100::iWaitForNextSampleClockPrimitiveSupervisor {
        void waitForNextSampleClock(tStatus2& status) override { status.code = result; }
        i32 result = 0;
    } waiter;
    struct tHandingTask : tRecordingTask {
        // The expert asks the task for its supervisor with a control and gets a handle back, at
        // first the 0 that belongs to no object.
        void controlPrimitive(const nKvRt100::tControlOperation&, nKvRt100::iControlParameterBlock*,
                              nKvRt100::iControlParameterBlock* out, tStatus2&) override {
            out->writeU32(handle, nullptr);
        }
        u32 handle = 0;
    } task;
    tStatus2 status;
    nSylX100::tWaitForNextSampleClockExpert expert;
    expert.initialize(1, &task, status);
    u32 late = 0;
    expert.waitForNextSampleClock(1, late, status);
    // The exchange also clears the code, so that the next call starts with a clean status.
    EXPECT_EQ(std::exchange(status, {}).code, kStatusObjectMissing);

    task.handle = nKvRt100::registerHandle(&waiter, status);
    // Late and other codes alternate, and the same flag variable is used throughout, so the flag
    // has to be cleared as well as set. The code itself must pass through unchanged in each case.
    for (const auto& [code, isLate] :
         {std::pair{kWarningClockMissed, 1u}, {kStatusNotSupported, 0u}, {kStatusClockMissed, 1u}, {0, 0u}}) {
        waiter.result = code;
        expert.waitForNextSampleClock(1, late, status);
        EXPECT_EQ(std::exchange(status, {}).code, code);
        EXPECT_EQ(late, isLate) << code;
    }
    // The waiter lives on the stack, so its handle must go before the test returns.
    nKvRt100::unregisterHandle(task.handle);
}

// A scan every 10 ms.
class WaitingForTheClock : public OnR784 {
  protected:
    WaitingForTheClock() {
        // The first waits after the start are not checked for lateness, here ten of them.
        task->set(kSampleMode, kHardwareTimedSinglePoint)
            .set(kSampleClockRate, 100)
            .set(kUncheckedSampleClocks, 10);
        EXPECT_EQ(task->verify(), "0");
        EXPECT_EQ(task->run(&tTask::start), 0);
    }
    // The code and the late flag.
    std::pair<i32, u32> wait(f64 seconds) {
        tStatus2 own;
        // Neither 0 nor 1, so a flag that was not written shows up in the comparison.
        u32 late = 7;
        task->task.waitForNextSampleClock(seconds, late, own);
        return {own.code, late};
    }
    static constexpr std::pair<i32, u32> kInTime{0, 0}, kTimedOut{kStatusTimeout, 0};
};

TEST_F(WaitingForTheClock, ReturnsOnceForEachScanWithoutAControlOrAnAllocation) {
    tWitnessedTask witness;
    witness.task = &task->task;
    nSylX100::tWaitForNextSampleClockExpert expert;
    expert.initialize(task->findBlock<nSylR100::tAIWFNSCSettings>()->getRuntimePrimitiveID(status), &witness,
                      status);
    // Hides the wait of the fixture: this one goes straight to an expert whose controls the
    // witness counts.
    const auto wait = [&](f64 seconds) {
        u32 late = 7;
        expert.waitForNextSampleClock(seconds, late, status);
        return std::pair(status.code, late);
    };
    // The first wait fetches the supervisor and hands over the time-out. The counters are read
    // after it, so that this preparation is not counted.
    EXPECT_EQ(wait(1), kInTime);
    const u32 controls = witness.controlCount;
    const u64 begin = tPlatformClock::now(), allocations = countAllocations();
    for (u32 scan = 0; scan < 20; ++scan)
        ASSERT_EQ(wait(1), kInTime);
    EXPECT_EQ(countAllocations(), allocations);
    // 20 scans at 10 ms each make 200 ms; a wait that returned twice for one scan would end
    // sooner.
    EXPECT_NEAR(tPlatformClock::now() - begin, 200 * kMillisecond, kMillisecond);
    EXPECT_EQ(witness.controlCount, controls);

    // A new time-out costs one control, and repeating it costs none, hence the single addition
    // below.
    EXPECT_EQ(wait(2), kInTime);
    EXPECT_EQ(wait(2), kInTime);
    EXPECT_EQ(witness.controlCount, controls + 1);
}

TEST_F(WaitingForTheClock, IsLateOnlyAfterAMissedClock) {
    // These are eleven waits, one more than the unchecked ones, and the last is in time because no
    // clock passed between the calls.
    for (u32 unchecked = 0; unchecked <= 10; ++unchecked)
        EXPECT_EQ(wait(1), kInTime);
    // Longer than the 10 ms period, so a clock passes while nobody waits.
    tThreadUtility::sleep(15);
    EXPECT_EQ(wait(1), std::pair(kStatusClockMissed, 1u));
    // The next scan is more than 2 ms away, so this must time out. A time-out does not set the
    // late flag.
    EXPECT_EQ(wait(0.002), kTimedOut);
    EXPECT_EQ(wait(1), kInTime);  // with its own time-out, not that of the wait that failed
    // Asked twice, because an invalid time-out must not be remembered and then pass as unchanged.
    EXPECT_EQ(wait(-0.5), std::pair(kStatusInvalidTimeout, 0u));
    EXPECT_EQ(wait(-0.5), std::pair(kStatusInvalidTimeout, 0u));
    // The wait before ended at a scan, so the next one is about 10 ms away and the abort after 2
    // ms comes first.
    const tWorker aborter([&] {
        tThreadUtility::sleep(2);
        task->run(&tTask::abort);
    });
    EXPECT_EQ(wait(1), std::pair(kStatusCancelled, 0u));
}

TEST_F(WaitingForTheClock, TakesThreadsInTurnEachWithItsOwnTimeOut) {
    task->run(&tTask::stop);
    task->set(kSampleClockSource, u"PFI0");  // no clock comes
    ASSERT_EQ(task->run(&tTask::start), 0);
    nSylX100::tWaitForNextSampleClockExpert expert;
    expert.initialize(task->findBlock<nSylR100::tAIWFNSCSettings>()->getRuntimePrimitiveID(status),
                      &task->task, status);
    // The expert is shared by both threads, while each wait has its own status and flag. If one
    // thread's time-out replaced the other's, the 20 ms waits would end after 2 ms. There is no
    // upper limit, since a thread may first have to wait for its turn.
    const auto wait = [&](u32 milliseconds) {
        for (u32 turn = 0; turn < 10; ++turn) {
            tStatus2 own;
            u32 late = 0;
            const u64 begin = tPlatformClock::now();
            expert.waitForNextSampleClock(milliseconds / 1000.0, late, own);
            EXPECT_EQ(own.code, kStatusTimeout);
            EXPECT_GE(tPlatformClock::now() - begin, milliseconds * kMillisecond);
        }
    };
    const tWorker other([&] { wait(2); });
    wait(20);
}

TEST_F(WaitingForTheClock, KeepsItsTimeOutWithANewSupervisorOrANewBoard) {
    // The failing ASSERT in here leaves only the lambda, not the test.
    const auto expectShortTimeOut = [&] {
        task->set(kSampleClockRate, 100).set(kSampleClockSource, u"PFI0");  // no clock comes
        ASSERT_EQ(task->run(&tTask::start), 0);
        const u64 begin = tPlatformClock::now();
        EXPECT_EQ(wait(0.02), kTimedOut);
        EXPECT_NEAR(tPlatformClock::now() - begin, 20 * kMillisecond, 2 * kMillisecond);
        task->run(&tTask::stop);
    };
    // Makes 20 ms the time-out that was handed over last. The later waits ask for the same value,
    // so an expert that merely compared it with the last one would leave a new supervisor without
    // it.
    EXPECT_EQ(wait(0.02), kInTime);
    task->run(&tTask::stop);
    // Committing in another mode and then changing back makes the task set up a new supervisor.
    ASSERT_EQ(task->set(kSampleMode, kContinuous).run(&tTask::commit), 0);
    task->set(kSampleMode, kHardwareTimedSinglePoint);
    expectShortTimeOut();

    // The same again with the board taken out and put back.
    EXPECT_EQ(device.remove(), 0u);
    device.insert(status);
    expectShortTimeOut();
}

}  // namespace
}  // namespace nTest
