/*
 * Drives a runtime through its life and compares the calls that its supervisors receive, in order,
 * with an expected text. Changes are collected by add and update and take effect in apply; bringUp
 * then reserves and links. The supervisors write to a log that the whole program shares, and
 * takeLog empties it, so an expectation covers just what happened since the previous takeLog. That
 * is why many tests call it once without looking at the result. getState gives 1 before reserve, 2
 * after it and 4 after link.
 */
#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "tTestSupervisor.h"

using namespace nTest;

class runtimeTest : public testing::Test {
  protected:
    // A and B under 1 and 2.
    void addBoth(const std::string& failingB = "") {
        task.add(tTask::makeSettings(1, "A"));
        task.add(tTask::makeSettings(2, "B", failingB));
        // This already runs initialize on both, so failingB may name only an operation that comes
        // later.
        EXPECT_EQ(task.apply(), 0);
    }

    // Stands before task so that the classes are registered before the runtime needs them and
    // until it is gone, as members are destroyed in reverse order.
    tTestClasses classes;
    tTask task;
};

TEST_F(runtimeTest, bringsUpStepByStepAndTakesDownInReverse) {
    addBoth();
    EXPECT_EQ(task.getState(), 1);
    task.runtime->reserve(task.status);
    EXPECT_EQ(task.getState(), 2);
    task.runtime->link(task.status);
    EXPECT_EQ(task.getState(), 4);
    // The runtime's reserve makes the supervisors link and then reserve their resources, and its
    // link makes them link those resources. Each step covers A and B before the next one starts.
    EXPECT_EQ(takeLog(),
              "initialize A, initialize B, link A, link B, reserveResource A, reserveResource B, "
              "linkResource A, linkResource B");

    // A tear-down runs to its end, whatever the client's status holds and whatever fails on the way.
    EXPECT_EQ(task.control(1, nKvRt100::kControlStart), 0);
    takeLog();
    // The supervisors expect a code of 0 in run, so the runtime has to call them with a status
    // other than this one.
    task.status.code = -1;
    task.runtime->unlink(task.status);
    EXPECT_EQ(takeLog(), "commitCancel A, unlinkResource B, unlinkResource A");
    EXPECT_EQ(task.getState(), 2);
    task.runtime->unreserve(task.status);
    EXPECT_EQ(takeLog(), "releaseResource B, releaseResource A, unlink B, unlink A");
    EXPECT_EQ(task.takeCode(), -1);
    EXPECT_EQ(task.getState(), 1);
}

TEST_F(runtimeTest, undoesABringUpThatFails) {
    addBoth("reserveResource");
    takeLog();
    // bringUp calls link even after a failed reserve, yet no linkResource shows up in the log: the
    // failed status stops the second step.
    EXPECT_EQ(task.bringUp(), kStatusInconsistent);
    // B has reserved nothing and so releases nothing, but its link had succeeded and is undone
    // along with A's.
    EXPECT_EQ(takeLog(),
              "link A, link B, reserveResource A, reserveResource B, releaseResource A, unlink B, unlink A");
    EXPECT_EQ(task.getState(), 1);

    task.update(tTask::makeSettings(2, "B", "linkResource"), 0);
    EXPECT_EQ(task.apply(), 0);
    takeLog();
    EXPECT_EQ(task.bringUp(), kStatusInconsistent);
    EXPECT_EQ(takeLog(),
              "link A, link B, reserveResource A, reserveResource B, linkResource A, linkResource B, "
              "unlinkResource A");
    // Only the failed step is undone. The reservations made before it stay, hence 2 and not 1.
    EXPECT_EQ(task.getState(), 2);
}

TEST_F(runtimeTest, addsToARunningRuntimeWithoutTouchingIt) {
    task.add(tTask::makeSettings(1, "A"));
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.control(1, nKvRt100::kControlCommit), 0);
    takeLog();
    task.add(tTask::makeSettings(2, "B"));
    EXPECT_EQ(task.apply(), 0);
    // One supervisor that is not brought up yet sets the whole runtime back to 1, although A stays
    // linked.
    EXPECT_EQ(task.getState(), 1);
    task.runtime->link(task.status);
    EXPECT_EQ(task.takeCode(), kStatusInconsistent);
    EXPECT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.getState(), 4);
    EXPECT_EQ(takeLog(), "initialize B, link B, reserveResource B, linkResource B");
}

TEST_F(runtimeTest, rewiresOnlyWhenLinksChange) {
    task.add(tTask::makeSettings(1, "A"));
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(task.bringUp(), 0);
    takeLog();
    task.update(tTask::makeSettings(1, "A"), 0);
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(takeLog(), "deploy A");
    task.update(tTask::makeSettings(1, "A"), 1);
    EXPECT_EQ(task.apply(), 0);
    // The resources are unlinked around the new wiring but not released, so the reservation is
    // kept and the state returns to 4.
    EXPECT_EQ(takeLog(), "unlinkResource A, deploy A, unlink A, link A, linkResource A");
    EXPECT_EQ(task.getState(), 4);
}

TEST_F(runtimeTest, leavesNoLinkToARemovedSupervisor) {
    addBoth();
    EXPECT_EQ(task.bringUp(), 0);
    EXPECT_EQ(task.control(1, nKvRt100::kControlArm), 0);
    takeLog();
    task.runtime->removePrimitive(2, task.status);
    // A takes down its links and builds them again, so that none can lead to B. There is no
    // releaseResource A: its reservation lasts through the removal.
    EXPECT_EQ(takeLog(),
              "commitCancel A, unlinkResource B, unlinkResource A, releaseResource B, unlink B, unlink A, "
              "delete B, link A, linkResource A");
    EXPECT_EQ(task.getState(), 4);

    // The same id with another class replaces the supervisor; the client brings the new one up.
    task.add(tTask::makeSettings(1, "C"), "nTest::tOtherSupervisor");
    EXPECT_EQ(task.apply(), 0);
    EXPECT_EQ(takeLog(), "unlinkResource A, releaseResource A, initialize C, unlink A, delete A");
    EXPECT_EQ(task.getState(), 1);
}

TEST_F(runtimeTest, takesBackWhatAFailedChangeListAdded) {
    const struct {
        tTestSettings settings;
        const char* className;
        i32 code;
    } cases[] = {
        {tTask::makeSettings(2, "B", "initialize"), "nTest::tTestSupervisor", kStatusInconsistent},
        {tTask::makeSettings(2, "B"), "nTest::tUnknown", kStatusObjectMissing},
        {tTask::makeSettings(2, "B"), "nTest::tTestSettings", kStatusWrongClass},
    };
    for (const auto& failing : cases) {
        task.add(tTask::makeSettings(1, "A"));
        task.add(failing.settings, failing.className);
        EXPECT_EQ(task.apply(), failing.code);
        // A came first in the list and was fine by itself, but has to go with the rest. Ids 1 and
        // 2 are then free for the next round.
        EXPECT_EQ(task.runtime->getPrimitiveSupervisor(1, task.status), nullptr);
    }
    addBoth();
    EXPECT_EQ(task.bringUp(), 0);
}

TEST_F(runtimeTest, knowsItsPrimitivesById) {
    EXPECT_EQ(task.getState(), 1);
    EXPECT_EQ(task.control(7, nKvRt100::kControlStart), kStatusObjectMissing);
    EXPECT_EQ(task.control(nKvRt100::kNoPrimitiveID, nKvRt100::kControlStart), kStatusObjectMissing);
    EXPECT_EQ(task.runtime->getPrimitiveSupervisor(7, task.status), nullptr);
    EXPECT_EQ(task.runtime->beginStreamUse(7, task.status), nullptr);
    task.runtime->removePrimitive(7, task.status);
    // The two lookups and the removal leave the status alone for an unknown id, whereas control
    // reports an error.
    EXPECT_EQ(task.takeCode(), 0);
    task.update(tTask::makeSettings(7, "A"), 0);
    EXPECT_EQ(task.apply(), kStatusObjectMissing);
    task.add(tTestSettings());
    EXPECT_EQ(task.takeCode(), kStatusInconsistent);

    EXPECT_EQ(task.runtime->newPrimitiveID(task.status), 1u);
    task.add(tTask::makeSettings(2, "A"));
    EXPECT_EQ(task.apply(), 0);
    // With 2 in use the next id is 3, even though 1 is free.
    EXPECT_EQ(task.runtime->newPrimitiveID(task.status), 3u);
}

TEST_F(runtimeTest, handsBlocksOverFromTheirStart) {
    addBoth();
    nKvRt100::tFixedSizeControlParameterBlock in(4, task.status), out(4, task.status);
    in.writeU32(42, nullptr);
    out.writeU32(1, nullptr);
    // Each block has room for one u32, so this read leaves in at its end. The echo sees 42 only
    // because control hands both blocks over from their start.
    EXPECT_EQ(in.readU32(nullptr), 42u);
    task.runtime->control({1, kControlEcho}, &in, &out, task.status);
    EXPECT_EQ(task.takeCode(), 0);
    EXPECT_EQ(out.readU32(nullptr), 42u);
}

// Every way to wait, ended in every way, while another thread does it.
TEST_F(runtimeTest, wakesWhoWaitsWithoutLimit) {
    const std::function<void(nKvRt110::iRuntime&, tTestSupervisor&, tStatus2&)> waits[] = {
        [](nKvRt110::iRuntime& runtime, tTestSupervisor&, tStatus2& status) {
            runtime.control({1, kControlWait}, nullptr, nullptr, status);
        },
        [](nKvRt110::iRuntime&, tTestSupervisor& supervisor, tStatus2& status) {
            supervisor.waitDirectly(status);
        },
        [](nKvRt110::iRuntime& runtime, tTestSupervisor&, tStatus2& status) {
            auto* const used = runtime.beginStreamUse(1, status);
            nKvBroker100::castTo<tTestSupervisor>(used)->waitWithoutLimit(status);
            runtime.endStreamUse(1, status);
        },
    };
    const std::function<void(tTask&, tStatus2&)> ends[] = {
        [](tTask& t, tStatus2& status) { t.runtime->requestCancel(status); },
        [](tTask& t, tStatus2& status) { t.runtime->commitCancel(status); },
        [](tTask& t, tStatus2& status) { t.runtime->unlink(status); },
        [](tTask& t, tStatus2& status) { t.runtime->unreserve(status); },
        [](tTask& t, tStatus2& status) { t.runtime->removePrimitive(1, status); },
        [](tTask& t, tStatus2& status) {
            nKvRt110::tRuntimeFactory::destroyRuntime(std::move(t.runtime), status);
        },
        // Last: a stop leaves stream uses alone.
        [](tTask& t, tStatus2& status) { t.runtime->control({1, 3}, nullptr, nullptr, status); },
    };
    for (const auto& wait : waits) {
        for (const auto& end : ends) {
            // Three waits and seven ends make 21 pairs. In this one the waiter would not wake, and
            // join would hang.
            if (&wait == std::end(waits) - 1 && &end == std::end(ends) - 1)
                continue;
            tTask waiting;
            waiting.add(tTask::makeSettings(1, "A"));
            waiting.add(tTask::makeSettings(2, "B"));
            ASSERT_EQ(waiting.apply(), 0);
            ASSERT_EQ(waiting.bringUp(), 0);
            tTestSupervisor& supervisor = waiting.get(1);
            tStatus2 waited, ended;
            // Binds the runtime object itself, because destroyRuntime moves waiting.runtime away
            // while the thread still uses the runtime.
            std::thread waiter([&, &runtime = *waiting.runtime] { wait(runtime, supervisor, waited); });
            // The end may come only after the waiter has passed its checks, or it could be refused
            // before it ever waited.
            supervisor.isWaiting->wait(kWaitForever, nullptr);
            end(waiting, ended);
            waiter.join();
            EXPECT_EQ(waited.code, kStatusCancelled);
            EXPECT_EQ(ended.code, 0);
        }
    }
}

TEST_F(runtimeTest, refusesNewWaitsFromRequestToCommit) {
    addBoth();
    EXPECT_EQ(task.bringUp(), 0);
    task.runtime->requestCancel(task.status);
    task.get(1).waitDirectly(task.status);
    EXPECT_EQ(task.takeCode(), kStatusCancelled);
    EXPECT_EQ(task.runtime->beginStreamUse(1, task.status), nullptr);
    EXPECT_EQ(task.takeCode(), kStatusCancelled);
    takeLog();
    task.runtime->commitCancel(task.status);
    // Both get commitCancel although neither was started. requestCancel leaves no line in the log.
    EXPECT_EQ(takeLog(), "commitCancel B, commitCancel A");
    EXPECT_NE(task.runtime->beginStreamUse(1, task.status), nullptr);
    task.runtime->endStreamUse(1, task.status);
    EXPECT_EQ(task.takeCode(), 0);
    EXPECT_EQ(task.getState(), 4);
}
