/*
 * Runs output tasks over and over on a simulated board and ends them at random moments of virtual
 * time. The first test lets a stop, the last update and a forced error race each other; the second
 * draws whole plans and runs them beside an input. Both then compare three views of the same run
 * that must agree: the updates the board saw, the task's own count and the code that stop
 * returned. The done events must show exactly one end for each run.
 */
#include <random>

#include "tOutputBoard.h"

namespace nSylR100 {
namespace {

// The stop, the last update and an error come within a few register accesses of each other.
TEST(OutputStress, WhateverEndsARunFirstEndsItAlone) {
    tOutputBoard board;
    // The fixed seed gives the same draws each time, so the run number in a failure message leads
    // back to the same delays.
    std::mt19937 random(1);
    for (const tAOTask::tWay way : kBufferedWays) {
        tAOTask task(kDevice, {.way = way, .updates = 4, .interval = 40});
        prepare(task, 4);
        std::array<u32, 3> ends{};  // whole, cut off, failed
        for (u32 run = 0; run < 1000; ++run) {
            ASSERT_EQ(task.start(), 0);
            i32 stopCode = 0;
            {
                std::optional<tWorker> fault;
                // Half of the runs get a forced error from a second thread. Its delay is drawn
                // here, in the capture, so the generator is used by one thread alone. The worker's
                // life ends with the block, before the results are looked at.
                if (run % 2 == 0)
                    fault.emplace([&, delay = random() % 8000] {
                        board.time.advance(delay);
                        board->force(nSimulation::tFault::kAOFurtherError);
                    });
                board.time.advance(random() % 8000);
                stopCode = task.stop();
            }
            const tCodes events = task.takeDoneEvents();
            const i64 updates = task.checkRamp(board->takeUpdates());
            ASSERT_EQ(updates, task.countUpdates());
            // An error counts as the end only if it is the sole event. If it came after the stop
            // or the last update, the run must report a plain 0.
            const bool hasFailed = run % 2 == 0 && events == tCodes{kStatusDACOverrun};
            ASSERT_TRUE(hasFailed || events == tCodes{0}) << run;
            // The warning is for a run that the stop itself cut short; a failed run and one with
            // all 4 updates return 0.
            ASSERT_EQ(stopCode, hasFailed || updates == 4 ? 0 : kWarningStoppedEarly) << run;
            // The comparison serves as index: 0 for a whole run, 1 for one cut off.
            ++ends[hasFailed ? 2 : updates < 4];
        }
        // Shows that the random delays really reach all three ends, for each way of transfer.
        for (const u32 count : ends)
            EXPECT_GT(count, 20u);
    }
}

// Random output tasks, each run a few times to a random end, beside an input that must not notice them.
TEST(OutputStress, RandomTasksEndAsTheyShould) {
    std::mt19937 random(2);
    const auto below = [&](u32 end) { return static_cast<u32>(random() % end); };
    tOutputBoard board(tModel::kR784);
    board->setRamp(true);
    for (u32 round = 0; round < 40; ++round) {
        tAOTask::tPlan plan{.way = kBufferedWays[below(2)],
                            .channels = {0, 1, 2, 3},
                            .updates = 2 + below(below(2) == 0 ? 20 : 5000),
                            .interval = 200 + below(200),
                            .condition = static_cast<nSylP100::tAORequestCondition>(below(3)),
                            .isRegenerating = below(2) == 0};
        std::ranges::shuffle(plan.channels, random);
        plan.channels.resize(1 + below(4));
        // A regenerating task repeats a buffer of 1 to all of its updates; any other needs a
        // sample for each update.
        plan.bufferSize = plan.isRegenerating ? 1 + below(plan.updates) : plan.updates;
        plan.isOnboardOnly = plan.isRegenerating && plan.bufferSize < 2000 && below(2) == 0;

        tAITask input(below(2) == 0 ? tAITask::kByDMA : tAITask::kByInterrupt, 1 + below(4), 200);
        SCOPED_TRACE(testing::Message() << "round " << round << ", way " << plan.way << ", condition "
                                        << plan.condition << ", input " << input.way);
        tAOTask task(kDevice, plan);
        prepare(task, plan.bufferSize);
        ASSERT_EQ(input.bringUp(), 0);
        ASSERT_EQ(input.commit(), 0);
        ASSERT_EQ(input.start(), 0);
        // A FIFO that asks only when it is empty cannot wait for the input's use of the bus.
        if (plan.way == kByInterrupt && plan.condition == kAORequestWhenEmpty)
            board.time.advance(100 * kMillisecond);
        for (u32 runs = 1 + below(3); runs > 0; --runs) {
            ASSERT_EQ(task.start(), 0);
            // Waits from 0 to just under twice the length of the run: with 10 updates, 0 to 19
            // intervals. So about half of the runs are over before the stop.
            board.time.advance(u64{below(2 * plan.updates)} * plan.interval * 50);
            const i32 stopCode = task.stop();
            const i64 updates = task.checkRamp(board->takeUpdates(), plan.bufferSize);
            EXPECT_EQ(updates, task.countUpdates());
            EXPECT_EQ(stopCode, updates == plan.updates ? 0 : kWarningStoppedEarly);
            EXPECT_EQ(task.takeDoneEvents(), tCodes{0});
        }
        // Read after the output's runs, so samples that the input lost to them would break its
        // ramp.
        EXPECT_EQ(input.readRamp(200), 200u);
    }
}

}  // namespace
}  // namespace nSylR100
