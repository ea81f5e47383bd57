/*
 * Fires a scheduler action by hand and checks what a loop sees through waitForFire. The supervisor
 * is created from a change list and has to be reserved and linked before its action is armed and
 * fired. A cancel then ends a loop that waits without limit.
 */
#include "kvrtp/scheduler.h"

#include <gtest/gtest.h>

#include <thread>

#include "kvrtp/registerClasses.h"
#include "kvrtp/runtime.h"

using namespace nKvSync100;
using nKvDiag100::tStatus2;

TEST(schedulerTest, handsSampleClocksToATimedLoop) {
    nKvRt100::registerClasses();
    tStatus2 status;
    const auto runtime = nKvRt110::tRuntimeFactory::createRuntime("", status);
    const auto changes = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    tSchedulerActionSettings settings;
    settings.setRuntimePrimitiveID(1, status);
    changes->addPrimitive(settings, "nKvSync100::tSchedulerActionSupervisor", {}, status);
    runtime->applyChangeList(*changes, status);
    runtime->reserve(status);
    runtime->link(status);
    auto* const supervisor =
        nKvBroker100::castTo<tSchedulerActionSupervisor>(runtime->getPrimitiveSupervisor(1, status));
    ASSERT_NE(supervisor, nullptr);
    iSchedulerAction& action = *supervisor->getSchedulerAction(status);

    u64 count = 0;
    action.fire(1, 0);
    EXPECT_EQ(supervisor->waitForFire(0, count, status), 0u);
    action.arm(status);
    action.fire(2, 0);
    action.fire(3, 0);
    // Two fires between waits count as one wake-up with the latest count: 2 is skipped and 3 is
    // reported.
    EXPECT_EQ(supervisor->waitForFire(0, count, status), 1u);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(supervisor->waitForFire(1, count, status), 0u);
    EXPECT_EQ(status.code, 0);

    std::thread loop([&] {
        tStatus2 own;
        while (supervisor->waitForFire(kWaitForever, count, own) != 0) {
        }
    });
    action.fire(4, 0);
    runtime->requestCancel(status);
    loop.join();
    runtime->commitCancel(status);
    // The action is still armed after the cancel. If the loop left 4 behind, 5 replaces it.
    action.fire(5, 0);
    EXPECT_EQ(supervisor->waitForFire(0, count, status), 1u);
    EXPECT_EQ(count, 5u);
}
