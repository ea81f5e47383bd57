// From the attributes of a task to the pins, above all those of the older boards.
#include "kvroute2p/routing.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

using nSimulation::tLines;

// The first two members say where the simulated board has the pin, and the name is what the
// driver's attributes call it.
struct tPin {
    tLines lines;
    u32 number;
    std::string name;

    // Widens character by character, which is right for plain ASCII names such as these.
    tName getName() const { return std::u16string(name.begin(), name.end()); }
};

class tPinsRig : public testing::TestWithParam<const char*>, public tTaskRig {
  protected:
    // At 20,000 scans a second these take 1 ms. A task that is still not done after 3 or 5 ms has
    // therefore been held back, and is not merely slow.
    static constexpr u32 kScans = 20;

    tPinsRig() : tTaskRig(GetParam()) {
        task->createChannel(u"level", u"Dev1/ai0", status);
        task->createChannel(u"", u"Dev1/ai1", status);
        set(kSampleTimingType, kSampleClock);
        set(kSampleMode, kFinite);
        set(kSamplesPerChannel, kScans);
        set(kSampleClockRate, 20'000);
    }

    // The same line has two names: number 3 is PXI_Trig3 on a PXI board and XSYN3 on the others.
    tPin getTriggerLine(u32 number) const {
        const bool isPXI = std::string_view(GetParam()).starts_with("PXI");
        return {tLines::kTrigger, number, (isPXI ? "PXI_Trig" : "XSYN") + std::to_string(number)};
    }
    static tPin getPFI(u32 number) { return {tLines::kPFI, number, "PFI" + std::to_string(number)}; }
    void setPin(const tPin& pin, bool level) { board.setLine(pin.lines, pin.number, level); }
    u64 takePulses(const tPin& pin) { return board.takePulses(pin.lines, pin.number); }
    bool isDoneWithin(u32 milliseconds) { return task->waitUntilDone(milliseconds, status) != 0; }
    // Two channels are interleaved, so ai0 is at 2 * scan. A short read gives a shorter vector,
    // which the tests notice by its size. Some tests call this without a start and leave that to
    // the read. The stop lets them change attributes for the next run.
    std::vector<f64> readLevels(u32 scans = kScans) {
        std::vector<f64> values(2 * scans), levels;
        const u32 count = task->read(values.data(), scans, kPatience, status);
        for (u32 scan = 0; scan < count; ++scan)
            levels.push_back(values[2 * scan]);
        task->stop(status);
        return levels;
    }
    bool hasComparator() const { return !std::string_view(GetParam()).ends_with("R773"); }
};

struct OlderPins : tPinsRig {};

TEST_P(OlderPins, EveryInputLineStartsTheRecordAtItsEdge) {
    set(kStartTriggerType, kDigitalEdge);
    for (u32 index = 0; index < 17; ++index) {
        const tPin pin = index < 10 ? getPFI(index) : getTriggerLine(index - 10);
        for (const tEdge edge : {kRising, kFalling}) {
            // The pin begins at the level where the active edge ends. For a rising edge it is high
            // at the start, goes low, which must not fire, and then high again, which must.
            setPin(pin, edge == kRising);
            set(kStartTriggerDigitalSource, pin.getName());
            set(kStartTriggerDigitalEdge, edge);
            task->start(status);
            setPin(pin, edge != kRising);
            EXPECT_FALSE(isDoneWithin(3)) << pin.name;
            setPin(pin, edge == kRising);
            ASSERT_EQ(readLevels().size(), kScans) << pin.name << describe();
        }
    }
}

TEST_P(OlderPins, SignalsLeaveOnTheirOwnPFILineAndOnEveryTriggerLine) {
    set(kSampleClockDestinations, std::vector<tName>{u"PFI7"});
    set(kStartTriggerDestinations, std::vector<tName>{u"PFI0"});
    readLevels();
    const u64 clocks = takePulses(getPFI(7));  // a converter that lags needs some more than the scans
    EXPECT_EQ(clocks,
              kScans + findSimulatedBoard(GetParam()).aiRecord->converter->parameters->scanCountOffset);
    EXPECT_EQ(takePulses(getPFI(0)), 1u);

    for (u32 line = 0; line < 7; ++line) {
        const u32 next = (line + 1) % 7;
        set(kSampleClockDestinations, std::vector{getTriggerLine(line).getName()});
        set(kStartTriggerDestinations, std::vector{getTriggerLine(next).getName()});
        readLevels();
        // The line of the clock has all its pulses, the next one a single pulse, and the other
        // five none.
        for (u32 other = 0; other < 7; ++other)
            EXPECT_EQ(takePulses(getTriggerLine(other)), other == line ? clocks : other == next) << line;
    }
    // The pulses of the first run were taken above, so any found here would come from a route that
    // outlived its task.
    EXPECT_EQ(takePulses(getPFI(7)) + takePulses(getPFI(0)), 0u);
}

TEST_P(OlderPins, AnOutsideClockGivesOneScanForEachActiveEdge) {
    set(kSampleClockSource, u"PFI2");
    for (const tEdge edge : {kRising, kFalling}) {
        set(kSampleClockActiveEdge, edge);
        task->start(status);
        // Twice the clocks that the scans need, since a lagging converter wants some beyond the
        // last scan.
        for (u32 clock = 0; clock < 2 * kScans; ++clock) {
            for (const bool level : {true, false}) {
                // The input has its step of 0.1 V just while the pin is at the level after the
                // active edge, and -1 V otherwise. A scan on the wrong edge would read -1 V, and a
                // lost or doubled one would be off by 0.1 V, well over the tolerance. It is set
                // before the pin moves, so that the edge finds it in place.
                board.setInput(0, level == (edge == kRising) ? clock * 0.1 : -1.0);
                setPin(getPFI(2), level);
                tThreadUtility::sleep(1);
            }
        }
        const std::vector<f64> levels = readLevels();
        ASSERT_EQ(levels.size(), kScans);
        for (u32 scan = 0; scan < kScans; ++scan)
            EXPECT_NEAR(levels[scan], scan * 0.1, 0.02) << edge;
    }
}

TEST_P(OlderPins, ThePauseTriggerHoldsTheScansAtItsLevel) {
    set(kPauseTriggerType, kDigitalLevel);
    for (const tLevel level : {kHigh, kLow}) {
        set(kPauseTriggerDigitalLevel, level);
        // The pausing level is there before the start, so that no scan slips through.
        setPin(getPFI(1), level == kHigh);
        task->start(status);
        EXPECT_FALSE(isDoneWithin(5));
        setPin(getPFI(1), level != kHigh);
        EXPECT_EQ(readLevels().size(), kScans);
    }
}

struct AnyPins : tPinsRig {};

TEST_P(AnyPins, TheReferenceTriggerKeepsTheScansBeforeALateEdge) {
    set(kReferenceTriggerType, kDigitalEdge);
    set(kPreTriggerSamples, 8);
    task->start(status);
    EXPECT_FALSE(isDoneWithin(5));
    // The input rises before the edge does. The 8 scans kept from before the trigger are thus
    // below 1 V, and the 12 after it read 2 V.
    board.setInput(0, 2.0);
    setPin(getPFI(1), true);
    const std::vector<f64> levels = readLevels();
    EXPECT_EQ(levels.size(), kScans);
    EXPECT_EQ(std::ranges::count_if(levels, [](f64 volts) { return volts < 1; }), 8);
}

TEST_P(OlderPins, AnAnalogTriggerFiresWhereTheChannelCrossesTheLevelThatIsReadBack) {
    if (!hasComparator())
        return;
    set(kStartTriggerType, kAnalogEdge);
    set(kStartTriggerAnalogSource, u"level");
    set(kStartTriggerLevel, 1.0);
    set(kStartTriggerHysteresis, 0.5);
    for (const tEdge slope : {kRising, kFalling}) {
        set(kStartTriggerSlope, slope);
        const f64 sign = slope == kRising ? 1 : -1;
        // The input begins on the far side of the level, at 2 V for a rising slope and 0 V for a
        // falling one, so it must first come back past the hysteresis.
        board.setInput(0, 1 + sign);
        task->start(status);
        // Read after the start, because the steps of 0.01 V below have to be measured from the
        // level really in use.
        const f64 level = get(kStartTriggerLevel);
        // The first crossing comes from within the hysteresis.
        for (const f64 distance : {-0.25, 0.25, -0.75, -0.01}) {
            // With a rising slope, -0.25 is still within the hysteresis of 0.5, so the crossing to
            // +0.25 does not count. Then -0.75 arms the trigger, -0.01 is just short of the level,
            // and +0.01 fires.
            board.setInput(0, level + sign * distance);
            EXPECT_FALSE(isDoneWithin(3)) << slope << " " << distance;
        }
        board.setInput(0, level + sign * 0.01);
        EXPECT_EQ(readLevels().size(), kScans) << slope;
    }
}

TEST_P(OlderPins, AWindowOnPFI0KeepsThatPinFromDigitalUse) {
    constexpr u32 kPFI0AsAnalogInput = 8;
    const auto* const comparator = findSimulatedBoard(GetParam()).aiRecord->analogTrigger;
    if (comparator == nullptr || comparator->sources.empty())
        return;
    // Tries to route PFI0 as a digital source and answers the code. It has a status of its own, so
    // the expected refusal does not disturb the task's.
    const auto takePFI0 = [&] {
        tStatus2 own;
        using nKvRoute210::tPoolOfRoutingPools;
        const u32 handle =
            tPoolOfRoutingPools::reserveRoutes(device.getGUID(), {{"PFI0", "ao/StartTrigger"}}, {}, own);
        tPoolOfRoutingPools::releaseRoutes(handle, own);
        return own.code;
    };
    set(kStartTriggerType, kAnalogWindow);
    set(kStartTriggerWindowBottom, 1.0);
    set(kStartTriggerWindowTop, 3.0);
    for (const bool isOnEntering : {true, false}) {
        set(kStartTriggerWindowCondition, isOnEntering ? kWindowEdge : kWindowEdgeInverted);
        // The window is 1 to 3 V. On entering, the input goes from 2 to 4 V, which only leaves it,
        // and back to 2 V, which fires. On leaving, it goes from 4 to 2 V, which only enters, and
        // then out through the bottom to 0 V.
        board.setInput(kPFI0AsAnalogInput, isOnEntering ? 2.0 : 4.0);
        task->start(status);
        EXPECT_EQ(takePFI0(), kStatusHeldByOther);
        board.setInput(kPFI0AsAnalogInput, isOnEntering ? 4.0 : 2.0);
        EXPECT_FALSE(isDoneWithin(3));
        board.setInput(kPFI0AsAnalogInput, isOnEntering ? 2.0 : 0.0);
        EXPECT_EQ(readLevels().size(), kScans);
    }

    set(kStartTriggerType, kDigitalEdge);
    // With a digital trigger the comparator no longer claims the pin, so another route may share
    // it. The source is not set here, yet the edge on PFI0 has to start the task.
    task->start(status);
    EXPECT_EQ(takePFI0(), 0);
    EXPECT_FALSE(isDoneWithin(3));
    setPin(getPFI(0), true);
    EXPECT_EQ(readLevels().size(), kScans);
}

TEST_P(OlderPins, TheTimebaseIsTheSlowOneOrComesFromAPin) {
    set(kSampleClockDestinations, std::vector<tName>{u"PFI7"});
    set(kSampleMode, kContinuous);
    set(kSampleClockRate, 0.5);
    task->start(status);
    tThreadUtility::sleep(9000);
    // One scan in 2 s gives clocks near 0, 2, 4, 6 and 8 s, and 9 s is midway to the next.
    EXPECT_EQ(takePulses(getPFI(7)), 5u);
    task->stop(status);
    EXPECT_GE(takeCode(), 0);  // some converters warn of so low a rate

    set(kSampleClockTimebaseSource, u"PFI3");
    set(kSampleClockTimebaseRate, 1e6);
    set(kSampleClockRate, 100e3);
    task->start(status);
    // A scan takes 1e6 / 100e3 = 10 pulses of the timebase. The 35 hold three whole periods, and
    // with the clock that opens the first there are four.
    pulse(3, 35);
    EXPECT_EQ(takePulses(getPFI(7)), 4u);
}

// R754 and R784 run the reference trigger test alone.
INSTANTIATE_TEST_SUITE_P(Boards, AnyPins, testing::Values("R740", "R752", "R773", "R754", "R784"));
INSTANTIATE_TEST_SUITE_P(Boards, OlderPins,
                         testing::Values("R740", "PXI-R745", "R750", "PXI-R752", "R763", "R773"));

}  // namespace
}  // namespace nTest
