#include "support/tSimulatedAI.h"

namespace nSylP100 {
namespace {

// A loop that keeps step with a 1 kHz sample clock, by polling and by interrupts.
class SampleClockWait : public testing::TestWithParam<bool>, public tSimulatedAI {
  protected:
    SampleClockWait() {
        wait.settings.polls = GetParam();
        wait.settings.uncheckedWaits = 3;
        setTiming(20000, 0);
        wait.commit(status);
        wait.commit(status);  // a second one adds nothing
        ai.commitAll(status);
        wait.arm(status);
        rearm();
    }
    ~SampleClockWait() override {
        disarm();
        wait.disarm(status);
        ai.uncommitAll(status);
        wait.uncommit(status);
    }

    // Ends between two clocks.
    void miss(u64 clocks) { tTimerTimeWasterSleep{}.sleep(clocks * 1000 + 500); }

    // Microseconds until the wait was over.
    u64 time() {
        const u64 start = tPlatformClock::now();
        wait.wait(status);
        return (tPlatformClock::now() - start) / 1000;
    }

    tBaseAIWFNSCPrimitive& wait = *ai.sampleClockWait;
};

TEST_P(SampleClockWait, KeepsStepAndTellsWhenItIsLate) {
    time();
    miss(5);  // among the first waits none is late
    time();
    for (int clock = 0; clock < 5; ++clock)
        EXPECT_NEAR(time(), 1000, 20);
    EXPECT_EQ(takeCode(), 0);

    miss(2);
    EXPECT_NEAR(time(), 500, 20);  // goes on to the clock after
    EXPECT_EQ(takeCode(), kStatusClockMissed);
    wait.settings.lateIsWarning = true;
    wait.settings.waitsWhenLate = false;
    miss(2);
    EXPECT_LT(time(), 20u);
    EXPECT_EQ(takeCode(), kWarningClockMissed);
    EXPECT_NEAR(time(), 500, 20);
    EXPECT_EQ(takeCode(), 0);
}

TEST_P(SampleClockWait, EndsWithoutAClock) {
    time();
    ai.engine->hammerStop(status);
    wait.setTimeout(50, status);
    EXPECT_NEAR(time(), 50000, 1000);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    wait.setTimeout(tDeadline::kNever, status);
    ai.engine->stopWith(kStatusFIFOOverflow, status);
    EXPECT_LT(time(), 20u);
    EXPECT_EQ(takeCode(), kStatusFIFOOverflow);
    wait.requestStop();
    EXPECT_LT(time(), 20u);
    EXPECT_EQ(takeCode(), 0);
}

// Each round but the first begins before the interrupt of a clock that has come already.
TEST_P(SampleClockWait, KeepsStepHoweverLateTheInterruptsAre) {
    board->setInterruptLatency(500'000);
    time();
    for (u32 clock = 0; clock < 8; ++clock) {
        tTimerTimeWasterSleep{}.sleep(900);
        EXPECT_NEAR(time(), 100, 20);
        EXPECT_EQ(takeCode(), 0);
    }
}

// The interrupt is served when the time is over, just before the wait looks whether it is on its way.
TEST_P(SampleClockWait, AnInterruptAtTheLastMomentIsNoTimeout) {
    struct tConverter final : tBaseAIADC {
        explicit tConverter(tStatus2& status) : tBaseAIADC(nullptr, status) {}
        tEvents getEvents(tStatus2&) override {
            serveInterrupt();
            return {};
        }
        void acknowledgeSampleStart(tStatus2&) override {}
        std::function<void()> serveInterrupt;
    } converter(status);
    tBaseAIWFNSCPrimitive late(*ai.engine, converter);
    late.settings.polls = false;
    late.commit(status);
    late.arm(status);
    late.setTimeout(5, status);
    converter.serveInterrupt = [&] {
        tBaseAITimingControllerPrimitive::iSampleStartObserver& handler = late;
        handler.notify(*ai.engine, status);
    };
    late.wait(status);
    EXPECT_EQ(takeCode(), 0);
}

TEST_P(SampleClockWait, AThreadThatIsHeldUpSeesNoTimeout) {
    board->setImperfections({.holdUp = 30'000'000});
    wait.settings.uncheckedWaits = 1000;
    wait.setTimeout(2, status);
    for (u32 clock = 0; clock < 1000 && status.code == 0; ++clock)
        wait.wait(status);
    EXPECT_EQ(takeCode(), 0);
}

INSTANTIATE_TEST_SUITE_P(Ways, SampleClockWait, testing::Bool());

}  // namespace
}  // namespace nSylP100
