/*
 * Checks what happens to tasks when the device they use is withdrawn. A board files two primitives
 * in the shared resource pool and takes them out when it is destroyed; a task made by addBoth uses
 * them as supervisors 1 and 2. The removal has to end the task, wake a call that waits in it and
 * get everything released before it returns, because the primitives are deleted right after it.
 * The last test lets this happen at random moments against three threads.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "tTestSupervisor.h"

using namespace nTest;
using nKvRt100::tGeneralIdentifier;
using nKvRt100::tGUIDIdentifier;
using nKvRt100::tResourcePool;

namespace {

const nKvBroker100::tGUID kRemovedDevice({9, 9, 9, 9});

// A board with two primitives that go when it is withdrawn, as a driver that rebuilds its board does it.
class tBoard {
  public:
    tBoard() {
        root_.addResource(tGeneralIdentifier(kRemovedDevice, "A", 0), &poolA_, status_);
        root_.addResource(tGeneralIdentifier(kRemovedDevice, "B", 0), &poolB_, status_);
    }
    // The body runs before the members go. The removal must have freed both pools by its return,
    // since pools and primitives are destroyed next.
    ~tBoard() {
        root_.removeResource(tGUIDIdentifier(kRemovedDevice), status_);
        EXPECT_EQ(poolA_.strategy.holder, 0u);
        EXPECT_EQ(poolB_.strategy.holder, 0u);
    }

  private:
    tStatus2 status_;
    // Needs status_, which therefore stands before it.
    tResourcePool& root_ = *tResourcePool::instance(status_);
    std::unique_ptr<tTestPrimitive> a_ = std::make_unique<tTestPrimitive>();
    std::unique_ptr<tTestPrimitive> b_ = std::make_unique<tTestPrimitive>();
    tTestPool poolA_{a_.get()}, poolB_{b_.get()};
};

void addBoth(tTask& task) {
    for (u32 id : {1, 2}) {
        tTestSettings settings = tTask::makeSettings(id, id == 1 ? "A" : "B");
        settings.primitive = tGeneralIdentifier(kRemovedDevice, settings.name, 0);
        task.add(settings);
    }
    // A failed ASSERT leaves only this function, not the test that called it. No board is needed
    // yet: the settings merely name the primitives.
    ASSERT_EQ(task.apply(), 0);
}

}  // namespace

TEST(removalTest, endsTheTaskOfARemovedDevice) {
    const tTestClasses classes;
    tTask task;
    addBoth(task);
    auto board = std::make_unique<tBoard>();
    ASSERT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.control(1, nKvRt100::kControlStart), 0);
    takeLog();

    tStatus2 waited;
    std::thread waiter([&] { task.runtime->control({2, kControlWait}, nullptr, nullptr, waited); });
    // Makes sure that the call is really waiting in supervisor 2 before the board goes.
    task.get(2).isWaiting->wait(kWaitForever, nullptr);
    board.reset();
    waiter.join();
    EXPECT_EQ(waited.code, kStatusCancelled);
    // Each step is done for B and then for A, the reverse of their order in the task, and for both
    // before the next step begins.
    EXPECT_EQ(takeLog(),
              "commitCancel B, commitCancel A, unlinkResource B, unlinkResource A, releaseResource B, "
              "releaseResource A, unlink B, unlink A");
    EXPECT_EQ(task.getState(), 1);
    EXPECT_EQ(task.control(1, kControlUse), kStatusCancelled);
    // Without a board the task cannot be brought up, and the failed attempt does not wipe out that
    // it was cancelled.
    EXPECT_EQ(task.bringUp(), kStatusResourceGone);
    EXPECT_EQ(task.control(1, kControlUse), kStatusCancelled);

    // The same task works again as soon as the names are filed anew.
    board = std::make_unique<tBoard>();
    EXPECT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.control(1, kControlUse), 0);
}

// The task holds the primitives but is not linked to them yet. The next step has to report the
// cancel instead of linking to primitives that no longer exist.
TEST(removalTest, betweenReserveAndLinkIsACancel) {
    const tTestClasses classes;
    tTask task;
    addBoth(task);
    auto board = std::make_unique<tBoard>();
    task.runtime->reserve(task.status);
    board.reset();
    task.runtime->link(task.status);
    EXPECT_EQ(task.takeCode(), kStatusCancelled);
}

// One thread runs the task, one waits in it, one makes and ends short tasks of its own, and the board comes
// and goes meanwhile. Nobody may hang or meet a primitive after its end.
TEST(removalTest, neverMeetsAPrimitiveAfterItsEnd) {
    const tTestClasses classes;
    tTask task;
    addBoth(task);
    std::atomic<bool> isOver = false;
    std::atomic<u32> runs = 0, waits = 0;

    std::thread runner([&] {
        while (!isOver) {
            if (task.bringUp() != 0)
                continue;
            ++runs;
            // The codes are not checked, because the board may go between any two of these calls.
            // Unreserving afterwards has to succeed in either case.
            for (u32 code : {nKvRt100::kControlCommit, kControlUse, nKvRt100::kControlUncommit})
                task.control(1, code);
            task.runtime->unreserve(task.status);
            EXPECT_EQ(task.takeCode(), 0);
        }
    });
    std::thread waiter([&] {
        while (!isOver) {
            tStatus2 status;
            // Waits only in a task that has been brought up. It can still be released before the
            // next call arrives, hence the second code that is accepted below.
            if (task.runtime->getState(status) != 4)
                continue;
            task.runtime->control({2, kControlWait}, nullptr, nullptr, status);
            if (status.code == kStatusCancelled)
                ++waits;
            else
                EXPECT_EQ(status.code, kStatusObjectMissing);  // released meanwhile
        }
    });
    std::thread visitor([&] {
        while (!isOver) {
            tTask visit;
            addBoth(visit);
            visit.bringUp();
            visit.control(1, kControlUse);
        }
    });
    // Runs at least 300 rounds, and longer until 20 runs and 5 cancelled waits have been seen, so
    // that a slow machine does not pass without testing anything. The board stays for 0 to 300
    // microseconds in steps of 50.
    for (u32 round = 0; round < 300 || runs < 20 || waits < 5; ++round) {
        const tBoard board;
        std::this_thread::sleep_for(std::chrono::microseconds(round % 7 * 50));
    }
    isOver = true;
    // The runner ends first, so that no further run is brought up after the cancel, which wakes a
    // waiter still waiting in the task.
    runner.join();
    tStatus2 status;
    task.runtime->requestCancel(status);
    waiter.join();
    visitor.join();
}
