/*
 * Runs two kinds of tap against the hand-driven fakes of tAIRig: one that leaves the samples to
 * DMA and one that moves them itself on interrupts. Each fixture makes itself the destination of
 * its tap and collects the codes that reportEnd brings, so a test compares that list with what it
 * provoked. A test puts numbered samples into the fake FIFO, raises interrupts on its own thread
 * and sleeps to let the DMA tap's worker look. The rig's destructor expects the shared status to
 * hold zero, so a provoked failure goes elsewhere.
 */
#include "kvvarop/ai/taps/tBaseAIDMATap.h"
#include "kvvarop/ai/taps/tBaseAIInterruptTap.h"
#include "support/times.h"
#include "tAIRig.h"

namespace nSylP100 {
namespace {

class DMATap : public tAIRig, public nKvBufD100::iDMATransferCoordinator {
  protected:
    DMATap() {
        tap.setDMAChannel(2);
        tap.setDestination(this);
    }
    // Has to run here, while the tap still exists. The base destructor comes later and only looks
    // at the status.
    ~DMATap() override { endRun(tap); }

    void reportEnd(const tStatus2& result, tStatus2&) override {
        ends.push_back(result.code);
        endTime = tPlatformClock::now();
    }
    void setDeviceFIFOReadable(nKvSerial100::iReadable<u8>*, tStatus2&) override {}
    void registerDataMovementCompleteObserver(nKvBufD100::iCoordinatorDataMovementCompleteObserver*,
                                              tStatus2&) override {}

    std::vector<i32> ends;
    u64 endTime = 0;
    tBaseAIDMATap tap{path, frontEnd, converter, engine, fifo, status};
};

using tCodes = std::vector<i32>;

TEST_F(DMATap, ReportsTheEndWhenTheFIFOHasRunEmpty) {
    fifo.settings.usesDualLevels = true;
    startRun(tap);
    EXPECT_EQ(2u, path.channel);
    fifo.put(5);
    sources.recordEnd.raise();
    EXPECT_TRUE(fifo.areLastWordsReleased);
    tThreadUtility::sleep(35);
    // The record end was raised 35 ms ago, but none of the five samples has been read, so the run
    // is still open.
    EXPECT_TRUE(ends.empty());
    u16 samples[4];
    // Takes samples 0 to 3. The one left is less than a word of two, so isEmpty says yes unless
    // single samples are asked for.
    fifo.readWords(samples, 4, status);  // a single sample is left, which DMA never takes
    tThreadUtility::sleep(20);
    EXPECT_EQ((tCodes{0}), ends);
    // The worker has reported the end already, so the disarm gives the channel back and adds no
    // second code.
    disarm(tap);
    EXPECT_EQ(iAIDataPath::kNoChannel, path.channel);
    EXPECT_EQ((tCodes{0}), ends);
}

TEST_F(DMATap, SaysOnceHowARecordHasEndedThatStaysOnTheBoard) {
    nKvRt110::tSoftwareActionStream events;
    events.registerAction(nKvRt110::kActionDone, status);
    tap.setEventSink(&events);
    fifo.condition = tAIFIFOCondition::kHeld;
    startRun(tap);
    // Whichever interrupt comes first settles the code: an overrun after the record end changes
    // nothing, while one before it makes the run fail.
    const struct {
        std::vector<tHandSource*> interrupts;
        i32 code;
        tCodes ends;  // of a whole record the samples are still to come
    } cases[] = {
        {{&sources.recordEnd, &sources.overrun}, 0, {}},
        {{&sources.overrun, &sources.recordEnd}, kStatusConverterOverrun, {kStatusConverterOverrun}},
    };
    for (const auto& each : cases) {
        ends.clear();
        fifo.put(4);
        for (tHandSource* const interrupt : each.interrupts)
            interrupt->raise();
        tThreadUtility::sleep(20);
        disarm(tap);
        EXPECT_EQ(each.ends, ends);
        nKvRt110::tSoftwareEvent event;
        EXPECT_EQ(1u, events.waitForEvent(event, 0, status));
        EXPECT_EQ(each.code, event.status.code);
        // A second look finds nothing, so each run posts its end once, the disarm included.
        EXPECT_EQ(0u, events.waitForEvent(event, 0, status));
        arm(tap);
    }
    // The tap outlives the local events and is disarmed again by the fixture's destructor, so it
    // must let go of them here.
    tap.setEventSink(nullptr);
}

TEST_F(DMATap, ReportsTheFirstErrorAloneAndStopsTheEngine) {
    startRun(tap);
    // These four samples stay in the FIFO through all three runs. The worker never finds it empty
    // and cannot report 0 ahead of the errors.
    fifo.put(4);
    for (u32 run = 1; run <= 3; ++run) {
        sources.recordEnd.raise();  // the worker waits for the FIFO
        sources.overflow.raise();
        sources.overrun.raise();
        // Parentheses make a vector of run equal codes; braces would make one that holds the two
        // numbers.
        EXPECT_EQ(tCodes(run, kStatusFIFOOverflow), ends);
        // Both errors stop the engine though only the first is reported, which gives 2, 4 and 6
        // stops.
        EXPECT_EQ(2 * run, engine.stops);
        disarm(tap);
        EXPECT_EQ(tCodes(run, kStatusFIFOOverflow), ends);
        arm(tap);
    }
    fifo.clear(status);
    sources.recordEnd.raise();
    tThreadUtility::sleep(20);
    EXPECT_EQ((tCodes{kStatusFIFOOverflow, kStatusFIFOOverflow, kStatusFIFOOverflow, 0}), ends)
        << "the next run is clean";
}

TEST_F(DMATap, EndsAtOnceWhenItIsDisarmed) {
    startRun(tap);
    fifo.put(4);
    const u64 start = tPlatformClock::now();
    disarm(tap);
    EXPECT_EQ((tCodes{0}), ends);
    // Nobody reads the four samples, so a disarm that waited for an empty FIFO would not be back
    // in time.
    EXPECT_LT(tPlatformClock::now() - start, 20 * kMillisecond);
}

TEST_F(DMATap, RunsAgainAfterACancel) {
    startRun(tap);
    fifo.put(4);
    sources.recordEnd.raise();
    // Stops the worker while the four samples still keep it waiting.
    tap.stopWorker(status);
    const u64 start = tPlatformClock::now();
    disarm(tap);
    EXPECT_LT(tPlatformClock::now() - start, 20 * kMillisecond);
    // What the cancelled run reported does not matter here, only that the next one ends with 0.
    ends.clear();
    arm(tap);
    fifo.clear(status);
    sources.recordEnd.raise();
    tThreadUtility::sleep(20);
    EXPECT_EQ((tCodes{0}), ends);
}

TEST_F(DMATap, IsReleasedFromEveryState) {
    startRun(tap);
    tap.release(status);
    EXPECT_EQ(tBaseAITap::kReleased, tap.getState());
    EXPECT_EQ((tCodes{0}), ends);
    sources.overflow.raise();
    EXPECT_EQ(0u, engine.stops) << "it watches no more";
}

TEST_F(DMATap, LeavesNothingAttachedWhenASecondCommitFails) {
    startRun(tap);
    disarm(tap);
    tStatus2 failed;
    failed.code = -1;
    // The handlers of the first commit are still attached, since a disarm only switches the
    // sources off. With a failed status tEnd::attach stores no new ones, and the uncommit has to
    // remove the old.
    engine.commit(failed);
    engine.uncommit(failed);
    EXPECT_FALSE(sources.recordEnd.isAttached());
}

TEST_F(DMATap, StopsTheEngineWithoutADestinationToo) {
    tap.setDestination(nullptr);
    startRun(tap);
    sources.overrun.raise();
    EXPECT_EQ(1u, engine.stops);
}

class InterruptTap : public tAIRig, public tBaseAIInterruptTap::iDestination {
  protected:
    InterruptTap() { tap.setDestination(this); }
    ~InterruptTap() override { endRun(tap); }

    // Plays a destination with limited room, which answers with the bytes it took. With room for
    // 6, nothing taken yet and enough in the FIFO, a request for 20 bytes is answered with 12. The
    // room must not be set below taken.size(), as the difference is unsigned.
    u32 transfer(u32 bytes, tStatus2& result) override {
        std::vector<u16> samples(std::min<std::size_t>(bytes / 2, room - taken.size()));
        samples.resize(fifo.read(samples.data(), static_cast<u32>(samples.size()), result));
        taken.insert(taken.end(), samples.begin(), samples.end());
        // Refilling after the read means that the FIFO has samples again when the tap looks next.
        if (refills > 0) {
            --refills;
            fifo.put(bytes / 2);
        }
        return static_cast<u32>(samples.size()) * 2;
    }
    void reportEnd(const tStatus2& result, tStatus2&) override { ends.push_back(result.code); }

    std::vector<u16> taken;
    std::size_t room = 10'000;
    u32 refills = 0;  // during so many transfers as many samples come again
    std::vector<i32> ends;
    tBaseAIInterruptTap tap{path, converter, engine, fifo};
};

TEST_F(InterruptTap, MovesBlocksAndThenTheRest) {
    fifo.condition = tAIFIFOCondition::kHalfFull;
    fifo.setWaitThresholdKind(tAIFIFOThreshold::kHalf, status, false);
    fifo.settings.transferBlock = 16;
    startRun(tap);
    fifo.put(37);
    sources.data.raise();
    // Two blocks of 16 bring the FIFO from 37 to 21 and then to 5 samples. That is under the 16
    // from which the fake is half full, so the five wait for the record end.
    EXPECT_EQ(32u, taken.size());
    sources.recordEnd.raise();
    EXPECT_EQ(37u, taken.size());
    EXPECT_EQ(36u, taken.back());
    EXPECT_EQ((tCodes{0}), ends);
}

TEST_F(InterruptTap, ABlockOfNothingIsOneSample) {
    fifo.settings.transferBlock = 0;
    startRun(tap);
    fifo.put(4);
    sources.data.raise();
    EXPECT_EQ(4u, taken.size());
}

TEST_F(InterruptTap, EndsWithTheFirstError) {
    // In the first case the destination takes 6 samples of 10. In the second each transfer brings
    // as many as it asked for, so the tap has to give up by itself.
    struct {
        std::size_t room;
        u32 refills;
        i32 expected;
    } const cases[] = {{6, 0, kStatusSamplesRefused}, {10'000, 1000, kStatusTooMuchAtOnce}};
    startRun(tap);
    for (const auto& each : cases) {
        ends.clear();
        taken.clear();
        room = each.room;
        refills = each.refills;
        fifo.put(10);
        sources.data.raise();
        // With the source switched off, the samples still in the FIFO cannot interrupt again.
        EXPECT_FALSE(sources.data.isOn);
        sources.overflow.raise();
        sources.recordEnd.raise();
        EXPECT_EQ((tCodes{each.expected}), ends);
        EXPECT_LE(taken.size(), 64u) << "twice what the FIFO holds";
        disarm(tap);
        // Without this the next case would begin with the samples left over from this one.
        fifo.clear(status);
        arm(tap);
    }
}

TEST_F(InterruptTap, ReportsARestThatIsRefusedButNotANewRecord) {
    startRun(tap);
    fifo.put(5);
    refills = 1;
    sources.recordEnd.raise();
    EXPECT_EQ((tCodes{0}), ends);
    // Five samples were there when the record ended, so the sixth came during the transfer.
    EXPECT_EQ(6u, taken.size());

    arm(tap);
    fifo.put(5);
    // Six samples are taken already, which leaves room for three while at least five are waiting.
    room = 9;
    sources.recordEnd.raise();
    EXPECT_EQ((tCodes{0, kStatusSamplesRefused}), ends);
}

TEST_F(InterruptTap, TakesNothingThatMayComeAfterAGap) {
    startRun(tap);
    fifo.put(4);
    sources.data.raise();
    fifo.isOverflowing = true;
    // The fake accepts any number of samples, so it is the tap that has to leave some of the 40
    // behind.
    fifo.put(40);
    sources.data.raise();
    sources.recordEnd.raise();
    EXPECT_NEAR(4 + 32 - 2, taken.size(), 2) << "what the FIFO had room for";
    EXPECT_EQ((tCodes{kStatusFIFOOverflow}), ends);
}

TEST_F(InterruptTap, NeedsADestination) {
    tap.setDestination(nullptr);
    tap.reserve(status);
    tap.attach(status);
    tap.commit(status);
    // The failure goes to a status of its own, and the tap must stay where the commit left it.
    tStatus2 result;
    tap.arm(result);
    EXPECT_EQ(kStatusObjectMissing, result.code);
    EXPECT_EQ(tBaseAITap::kCommitted, tap.getState());
}

}  // namespace
}  // namespace nSylP100
