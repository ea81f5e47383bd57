/*
 * Posts status and done events to a stream and checks which of them come out, in what order and
 * with what code. An event reaches the queue only if its kind is registered when it is posted. A
 * status code that nobody was registered for travels with the next done event instead. The last
 * test uses virtual time to check the limit of a wait.
 */
#include "kvrtp/softwareActions.h"

#include <gtest/gtest.h>

#include <thread>

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "support/tWorker.h"
#include "support/times.h"

using namespace nKvRt110;
using nKvDiag100::tStatus2;

class softwareActionsTest : public testing::Test {
  protected:
    void postStatus(i32 code) {
        tStatus2 reported;
        reported.code = code;
        stream.post(tSoftwareActionForStatusEvent(reported, status), status);
    }
    void postDone() { stream.post(tSoftwareActionForIsDoneEvent(status), status); }
    // Kind and code of the next event, {0, 0} when there is none.
    std::pair<u32, i32> take() {
        tSoftwareEvent event;
        stream.waitForEvent(event, 0, status);
        return {event.kind, event.status.code};
    }

    tStatus2 status;
    tSoftwareActionStream stream;
};

TEST_F(softwareActionsTest, deliversInOrderWhatIsRegistered) {
    using tEvent = std::pair<u32, i32>;
    postDone();
    stream.registerAction(kActionDone, status);
    postStatus(kStatusFIFOOverflow);
    postDone();
    postDone();
    EXPECT_EQ(take(), tEvent(kActionDone, kStatusFIFOOverflow));  // who heard of no error still learns it
    EXPECT_EQ(take(), tEvent(kActionDone, 0));
    EXPECT_EQ(take(), tEvent(0, 0));

    stream.registerAction(kActionStatus, status);
    stream.registerAction(kActionStatus, status);
    stream.unregisterAction(kActionStatus, status);
    postStatus(kWarningStoppedEarly);
    postDone();
    EXPECT_EQ(take(), tEvent(kActionStatus, kWarningStoppedEarly));
    EXPECT_EQ(take(), tEvent(kActionDone, kWarningStoppedEarly));

    // Registrations are counted. One of the two is left here, so the first call ends it and the
    // second is one too many, which does no harm to the later registration.
    stream.unregisterAction(kActionStatus, status);
    stream.unregisterAction(kActionStatus, status);
    postStatus(-1);
    EXPECT_EQ(take(), tEvent(0, 0));
    stream.registerAction(kActionStatus, status);
    for (i32 code = 1; code <= 70; ++code)
        postStatus(code);
    // The queue keeps the newest 64 events: of the codes 1 to 70, the first six are gone.
    EXPECT_EQ(take(), tEvent(kActionStatus, 7));
    stream.clear();
    // clear also forgets the codes seen so far, so this event carries 0 and not 70 or -1.
    postDone();
    EXPECT_EQ(take(), tEvent(kActionDone, 0));
}

TEST_F(softwareActionsTest, wakesWhoWaits) {
    stream.registerAction(kActionDone, status);
    tSoftwareEvent event;
    tStatus2 waited;
    std::thread waiter([&] { EXPECT_EQ(stream.waitForEvent(event, kWaitForever, waited), 1u); });
    postDone();
    waiter.join();
    EXPECT_EQ(event.kind, kActionDone);
    EXPECT_EQ(stream.waitForEvent(event, 1, status), 0u);
}

// The whole process stands still for 295 ms, and the waiter is the first to go on.
TEST_F(softwareActionsTest, AWaiterThatWasHeldUpLeavesTheRunItsTime) {
    nKvHostSim::tVirtualTime time;
    stream.registerAction(kActionDone, status);
    const tWorker run([&] {
        time.advance(5 * kMillisecond);
        time.set(300 * kMillisecond);
        time.advance(kMillisecond);
        postDone();
    });
    // By the clock, the limit of 10 ms is over when time jumps from 5 to 300. The wait must still
    // last until the end that is posted at 301. The second wait gets no further end and runs its
    // full 10 ms, to 311.
    stream.waitForEndAfter(0, 10);
    EXPECT_EQ(stream.countEnds(), 1u);
    stream.waitForEndAfter(1, 10);
    EXPECT_EQ(tPlatformClock::now(), 311 * kMillisecond);
}
