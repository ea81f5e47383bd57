/*
 * Drives a worker thread through reset, trigger, stop request, stop and join, and checks how often
 * its action runs, what a wait returns and when. The action of tStepWorker counts its runs, sleeps
 * in steps and looks for a stop request before each sleep, so it returns 1 when it gets through
 * and 0 when cut short. Three tests run on virtual time, so their expected moments are exact; the
 * last one lets the calls race in real time.
 */
#include <gtest/gtest.h>

#include "kvhostp/tPlatformClock.h"
#include "kvvarop/tSingleActionOnceSignallableThread.h"
#include "support/times.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

// Works in steps of 10 ms, as the taps' workers do.
class tStepWorker final : public tSingleActionOnceSignallableThread {
  public:
    explicit tStepWorker(tStatus2& status, u32 steps)
        : tSingleActionOnceSignallableThread(status), steps_(steps) {
        start(status);
    }
    ~tStepWorker() override {
        // The test may have joined the worker already, so these codes go to a status that nobody
        // reads. The join has to happen here, while runs and steps_ still exist, because the
        // action uses them.
        tStatus2 dropped;
        stop(dropped);
        join(dropped);
    }

    std::atomic<u32> runs = 0;

  private:
    u32 action(tStatus2&) override {
        ++runs;
        for (u32 step = 0; step < steps_; ++step) {
            if (isStopRequested())
                return 0;
            tThreadUtility::sleep(10);
        }
        return 1;
    }

    const u32 steps_;
};

TEST(WorkerThread, RunsOnceForEachReset) {
    nKvHostSim::tVirtualTime time(0);
    tStatus2 status;
    tStepWorker worker(status, 1);
    for (u32 run = 1; run <= 3; ++run) {
        worker.reset(status);
        worker.trigger(status);
        worker.trigger(status);  // while it works
        EXPECT_EQ(1u, worker.waitForDone(5000, status));
        worker.trigger(status);  // after it has worked
        tThreadUtility::sleep(100);
        EXPECT_EQ(run, worker.runs);
    }
    worker.reset(status);
    tThreadUtility::sleep(100);
    EXPECT_EQ(3u, worker.runs) << "a reset is no trigger";
    EXPECT_EQ(0, status.code);
}

TEST(WorkerThread, EndsEarlyOnRequest) {
    nKvHostSim::tVirtualTime time(0);
    tStatus2 status;
    tStepWorker worker(status, 1000);
    worker.trigger(status);
    tThreadUtility::sleep(25);
    worker.requestStop(status);
    EXPECT_EQ(0u, worker.waitForDone(5000, status));
    // The sleeps end at 10, 20 and 30 ms. The request comes at 25, so the action sees it at 30.
    EXPECT_EQ(30 * kMillisecond, tPlatformClock::now());

    worker.reset(status);
    worker.trigger(status);
    EXPECT_EQ(0u, worker.waitForDone(45, status));
    EXPECT_EQ(kStatusWorkerTimedOut, status.code);
    // The wait gives up at 30 + 45 = 75 ms while the action goes on; its next look for a stop is
    // at 80.
    EXPECT_EQ(75 * kMillisecond, tPlatformClock::now());

    status.clear();
    worker.stop(status);
    EXPECT_EQ(0u, worker.waitForDone(5000, status));
    EXPECT_EQ(80 * kMillisecond, tPlatformClock::now()) << "the action is over then";
}

TEST(WorkerThread, StartsAgainAfterItsEnd) {
    nKvHostSim::tVirtualTime time(0);
    tStatus2 status;
    tStepWorker worker(status, 1);
    for (u32 run = 1; run <= 3; ++run) {
        worker.reset(status);
        worker.stop(status);
        EXPECT_TRUE(worker.isEnding());
        EXPECT_EQ(0u, worker.waitForDone(5000, status)) << "nobody waits for an ended worker";
        worker.reset(status);  // does not take the end back
        worker.start(status);
        worker.trigger(status);
        EXPECT_EQ(1u, worker.waitForDone(5000, status));
        EXPECT_EQ(run, worker.runs);
    }
    EXPECT_EQ(0, status.code);
    worker.stop(status);
    worker.join(status);
    worker.join(status);
    EXPECT_EQ(kStatusObjectMissing, status.code);
}

// On the real clock, for the thread sanitizer: triggers, stop requests and the action meet in every order.
TEST(WorkerThread, TakesRequestsAtAnyMoment) {
    tStatus2 status;
    tStepWorker worker(status, 0);
    constexpr u32 kRuns = 5000;
    for (u32 run = 0; run < kRuns; ++run) {
        worker.reset(status);
        if (run % 3 != 0)
            worker.trigger(status);
        if (run % 2 == 0)
            tThreadUtility::yield();
        worker.requestStop(status);
        worker.waitForDone(5000, status);
    }
    // Rounds without a trigger count as well: the stop request alone sets off the run that the
    // reset has allowed.
    EXPECT_EQ(kRuns, worker.runs);
    EXPECT_EQ(0, status.code);
}

}  // namespace nSylP100
