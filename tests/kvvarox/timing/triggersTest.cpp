// Start, reference and pause triggers, digital and analog.
#include <cmath>

#include "tTimedTask.h"

namespace nTest {
namespace {

// Mode, upper code, lower code.
std::array<i32, 3> getComparator(const tTimedTask& task) {
    // Reads what the last verify filed; three zeros mean that no analog block was filed.
    const auto* const block = task.findBlock<nSylR100::tAnalogTriggerSettings>();
    if (block == nullptr)
        return {};
    return {block->triggerMode, block->upperThreshold, block->lowerThreshold};
}

// Leaves slope and coupling as they were, which some tests below build on.
tTimedTask& startOnLevel(tTimedTask& task, f64 level, f64 hysteresis = 0, const char16_t* source = u"level") {
    task.set(kStartTriggerType, kAnalogEdge).set(kStartTriggerAnalogSource, source);
    return task.set(kStartTriggerLevel, level).set(kStartTriggerHysteresis, hysteresis);
}

tTimedTask& startOnWindow(tTimedTask& task, f64 bottom, f64 top) {
    task.set(kStartTriggerType, kAnalogWindow).set(kStartTriggerWindowSource, u"level");
    return task.set(kStartTriggerWindowBottom, bottom).set(kStartTriggerWindowTop, top);
}

// ---- Digital

TEST_P(OnBothBoards, TheFirstScanComesTheDelayAfterTheStartEdge) {
    task->set(kStartTriggerType, kDigitalEdge).set(kStartTriggerDestinations, tNames{u"PFI7"});
    // 1.04 µs is 20.8 ticks of 50 ns. It is rounded to 21 ticks, and the attribute then reads back
    // as 1.05 µs.
    task->set(kStartTriggerDelayUnits, kInSeconds).set(kStartTriggerDelay, 1.04e-6);
    ASSERT_EQ(task->run(&tTask::start), 0);
    EXPECT_DOUBLE_EQ(task->get(kStartTriggerDelay), 1.05e-6);
    EXPECT_EQ(countScans(), 0u);
    const u64 edge = tPlatformClock::now();
    setLine(tLines::kPFI, 0, true);
    // Times are in nanoseconds, so the tolerance is one tick of the delay.
    EXPECT_NEAR(takeScans().at(0) - edge, 1050, 50);
    acquire();
    EXPECT_EQ(board.takePulses(tLines::kPFI, 7), 1u);
}

TEST_P(OnBothBoards, TheReferenceTriggerWaitsForTheScansBeforeIt) {
    // Of the 1000 scans, 100 precede the trigger and 900 follow it. Clocking from PFI2 lets the
    // test put a trigger between two chosen scans.
    task->set(kSamplesPerChannel, 1000).set(kPreTriggerSamples, 100).set(kReferenceTriggerType, kDigitalEdge);
    ASSERT_EQ(task->set(kSampleClockSource, u"PFI2").run(&tTask::start), 0);
    const auto clock = [&](u32 edges) {
        for (; edges > 0; --edges)
            pulse(tLines::kPFI, 2);
    };
    board.setInput(0, -5.0);
    clock(99);
    pulse(tLines::kPFI, 1);  // too early
    clock(1);
    pulse(tLines::kPFI, 1);
    board.setInput(0, 5.0);
    // Had the pulse after 99 scans been accepted, the 1 + 899 scans since then would be the 900
    // that end the record. So "not done" below proves that it was ignored.
    clock(899);
    EXPECT_EQ(task->task.waitUntilDone(0, status), 0u);
    // One edge completes the record; the other nine must add no scans.
    clock(10);
    EXPECT_EQ(countScans(), 1000u);
    std::vector<f64> volts(2000);
    ASSERT_EQ(task->task.read(volts.data(), 1000, 1000, status), 1000u);
    // Samples are interleaved by scan, so index 2 * n is "level" in scan n. Scan 99 is the last
    // before the trigger and scan 100 the first after it.
    EXPECT_NEAR(volts[2 * 99], -5, 0.01);
    EXPECT_NEAR(volts[2 * 100], 5, 0.01);
}

TEST_P(OnBothBoards, APauseTriggerHoldsTheScansWhileItsLevelLasts) {
    task->set(kSampleMode, kContinuous).set(kPauseTriggerType, kDigitalLevel);
    for (const tLevel level : {kHigh, kLow}) {
        ASSERT_EQ(task->set(kPauseTriggerDigitalLevel, level).run(&tTask::start), 0);
        for (const bool isHigh : {true, false, true}) {
            setLine(tLines::kPFI, 1, isHigh);
            // Drops the scans from before the level changed. The next call then covers 5 ms, which
            // is 50 scans at 10 kHz, or none while paused.
            countScans();
            EXPECT_NEAR(countScans(), isHigh == (level == kHigh) ? 0 : 50,
                        isHigh == (level == kHigh) ? 0 : 1);
        }
        task->run(&tTask::stop);
    }
}

TEST(Triggers, DelaysBecomeWholeTicks) {
    const tPaperDevice device("R750");
    struct tCase {
        f64 delay;
        tDigitalWidthUnits units;
        std::string result;
        u32 ticks;
    };
    // Ticks are 50 ns at first: 1 µs is 20 of them, and a quarter of the 100 µs sample period is
    // 500. The least is 2 ticks, hence 1e-7 s, and the most 2^24. One second would be 20,000,000
    // ticks, too many, so it is counted in steps of 10 µs. A tick count of 0 marks a case that
    // must fail.
    const tCase cases[] = {
        {5.000000001, kInTicks, "0", 5},
        {1e-6, kInSeconds, "0", 20},
        {0.25, kInSampleClockPeriods, "0", 500},
        {1, kInTicks, report(kStatusDelayTooShort, attribute(kStartTriggerDelay, 1), item(kItemMinimum, 2)),
         0},
        {2e7, kInTicks,
         report(kStatusDelayTooLong, attribute(kStartTriggerDelay, 20'000'000),
                item(kItemMaximum, 16'777'216)),
         0},
        {1e-8, kInSeconds,
         report(kStatusDelayTooShort, attribute(kStartTriggerDelay, 1e-8), item(kItemMinimum, 1e-7)), 0},
        {1, kInSeconds, "0", 100'000},  // takes the slower timebase
    };
    tTimedTask task;
    for (const tCase& each : cases) {
        EXPECT_EQ(task.set(kStartTriggerDelay, each.delay).set(kStartTriggerDelayUnits, each.units).verify(),
                  each.result);
        // The test for 0 comes first so that no block is looked up after a verify that failed.
        EXPECT_TRUE(each.ticks == 0 ||
                    task.findBlock<nSylR100::tAITimingControllerSettings>()->siLoadA == each.ticks)
            << each.delay;
    }
    // The last case left a delay of 1 s. The rate of a timebase from PFI1 has not been given, so
    // seconds cannot be turned into ticks.
    EXPECT_EQ(task.set(kSampleClockTimebaseSource, u"PFI1").set(kSampleClockDivisor, 5).verify(),
              report(kStatusDelayNeedsTimebaseRate));
    EXPECT_EQ(task.set(kSampleClockSource, u"PFI2").verify(),
              report(kStatusDelayNotPossible, attribute(kSampleClockSource, "/Dev1/PFI2"),
                     attribute(kStartTriggerDelay, 1), attribute(kStartTriggerDelayUnits, kInSeconds)));
    tStatus2 status;
    // set() expects success, so a value that must be refused goes straight to the task with a
    // status of its own.
    task.task.setAttribute(kStartTriggerDelay, NAN, status);
    EXPECT_EQ(status.code, kStatusValueOutOfRange);
}

TEST(Triggers, SayWhatTheyCannotGoWith) {
    const tPaperDevice device("R784");
    // Each check makes a new task, so no setting carries over to the next.
    EXPECT_EQ(tTimedTask().set(kReferenceTriggerType, kDigitalEdge).set(kSampleMode, kContinuous).verify(),
              report(kStatusReferenceTriggerNeedsFinite, attribute(kReferenceTriggerType, kDigitalEdge),
                     attribute(kSampleMode, kContinuous)));
    EXPECT_EQ(tTimedTask().set(kStartTriggerType, kDigitalEdge).set(kSampleTimingType, kOnDemand).verify(),
              report(kStatusTriggerNeedsClock, attribute(kStartTriggerType, kDigitalEdge),
                     attribute(kSampleTimingType, kOnDemand)));
    EXPECT_EQ(tTimedTask().set(kStartTriggerType, kDigitalEdge).set(kStartTriggerDigitalSource, u"").verify(),
              report(kStatusTriggerSourceMissing, item(kItemAttribute, kStartTriggerDigitalSource)));
    // The i32 keeps "#" out of the expected text, because this report gives the slope as a plain
    // number.
    EXPECT_EQ(tTimedTask().set(kStartTriggerLevel, 1.5).set(kStartTriggerSlope, kFalling).verify(),
              report(kStatusNoAnalogTrigger, attribute(kStartTriggerSlope, i32{kFalling}),
                     attribute(kStartTriggerLevel, 1.5)));
    // Setting the value succeeds, as set() itself checks; the refusal comes from verify and
    // carries no items.
    EXPECT_EQ(tTimedTask().set(kPauseTriggerType, kDigitalEdge).verify(), report(kStatusInconsistent));
}

// ---- Analog

class AnalogTrigger : public OnR754 {
  protected:
    // Takes the input from one voltage to another in steps of 50 mV, and answers the one at which the record
    // has begun.
    std::optional<f64> ramp(f64 from, f64 to) {
        // The input is moved before the start, so that the jump from the previous ramp's last
        // voltage cannot count as a crossing.
        board.setInput(0, from);
        task->task.start(status);
        std::optional<f64> begin;
        for (u32 step = 0; step <= std::abs(to - from) / 0.05 && !begin; ++step) {
            const f64 volts = from + std::copysign(0.05 * step, to - from);
            board.setInput(0, volts);
            // countScans lets 5 ms pass, time for about 50 scans once the record has begun, so the
            // first voltage with a scan is the answer.
            begin = countScans() != 0 ? std::optional(volts) : std::nullopt;
        }
        task->run(&tTask::stop);
        // Scans made between the last look and the stop are dropped here, or the next ramp would
        // seem to begin at its first step.
        countScans();
        return begin;
    }
    // A record that never began becomes 99, far from the voltages used. The tolerance covers one
    // ramp step of 0.05 V and half a comparator step of about 0.02 V.
    void expectBeginAt(f64 volts, f64 from, f64 to) { EXPECT_NEAR(ramp(from, to).value_or(99), volts, 0.06); }
};

TEST_F(AnalogTrigger, StartsTheRecordWhereTheInputCrossesTheLevel) {
    ASSERT_EQ(startOnLevel(*task, 2.5, 0.5).verify(), "0");
    // On this board codes fall as the voltage rises: (10 - V) / 20 * 1024. The level of 2.5 V is
    // 384; 2 V, the level less the hysteresis, is 409.6, rounded to 410. The upper code is thus
    // the lower voltage. The 26 steps between them, of 0.01953125 V each, read back as 0.5078125.
    EXPECT_EQ(getComparator(*task), (std::array{4, 410, 384}));
    EXPECT_EQ(task->get(kStartTriggerLevel), 2.5);
    EXPECT_EQ(task->get(kStartTriggerHysteresis), 0.5078125);
    expectBeginAt(2.5, 1, 4);
    EXPECT_FALSE(ramp(4, 1));

    task->set(kStartTriggerSlope, kFalling);
    expectBeginAt(2.5, 4, 1);
    EXPECT_FALSE(ramp(1, 4));

    task->scaleLevel(-2);
    // The slope is still falling, and at -2 units per volt falling units are rising volts. The
    // level of -5 is 2.5 V, and the hysteresis reaches up to -4, which is 2 V, so the codes are
    // the same as before. The 26 steps now count double, as 1.015625 units.
    ASSERT_EQ(startOnLevel(*task, -5, 1).verify(), "0");
    EXPECT_EQ(getComparator(*task), (std::array{4, 410, 384}));
    EXPECT_EQ(task->get(kStartTriggerHysteresis), 1.015625);
    expectBeginAt(2.5, 1, 4);

    // Logging is on before verify because the register is written there, without a start.
    board.setLogging(true);
    EXPECT_EQ(task->set(kStartTriggerType, kNoTrigger).verify(), "0");
    EXPECT_EQ(findLastWrite(0x17A, board.takeLog()) & 8, 0);
    EXPECT_EQ(task->findBlock<nSylR100::tAnalogTriggerSettings>(), nullptr);
    acquire();
}

TEST_F(AnalogTrigger, PausesFromTheLevelUntilTheInputIsBackPastTheHysteresis) {
    task->set(kSampleMode, kContinuous).set(kPauseTriggerType, kAnalogLevel);
    task->set(kPauseTriggerAnalogSource, u"level")
        .set(kPauseTriggerLevel, 2.5)
        .set(kPauseTriggerHysteresis, 0.5);
    ASSERT_EQ(task->run(&tTask::start), 0);
    // The hysteresis is rounded to 0.5078125, so a pause ends below 1.9921875 V: 2.02 V still
    // holds the scans and 1.96 V lets them go.
    for (const auto& [volts, runs] : {std::pair{2.45, true}, {2.55, false}, {2.02, false}, {1.96, true}}) {
        board.setInput(0, volts);
        countScans();
        EXPECT_EQ(countScans() != 0, runs) << volts;
    }
}

TEST_F(AnalogTrigger, FiresOnEnteringOrLeavingAWindow) {
    ASSERT_EQ(startOnWindow(*task, -2.5, 5).verify(), "0");
    // The bottom of -2.5 V is code 640 and the top of 5 V is 256, so the upper code belongs to the
    // bottom.
    EXPECT_EQ(getComparator(*task), (std::array{2, 640, 256}));
    EXPECT_EQ(task->get(kStartTriggerWindowTop), 5);
    EXPECT_EQ(task->get(kStartTriggerWindowBottom), -2.5);
    // The window is entered at its bottom from below and at its top from above. Inverted, the
    // trigger ignores the entry at -2.5 V and fires on leaving at 5 V.
    expectBeginAt(-2.5, -3, 6);
    expectBeginAt(5, 6, -3);
    task->set(kStartTriggerWindowCondition, kWindowEdgeInverted);
    expectBeginAt(5, -3, 6);

    task->scaleLevel(-2);
    // In volts the bounds change places: -10 units are 5 V and 5 units are -2.5 V. The codes stay
    // the same, and reading back has to undo the exchange.
    ASSERT_EQ(startOnWindow(*task, -10, 5).verify(), "0");
    EXPECT_EQ(getComparator(*task), (std::array{2, 640, 256}));
    EXPECT_EQ(task->get(kStartTriggerWindowTop), 5);
}

TEST(Triggers, AnalogThresholdsMustBeReachableAndAgree) {
    const tPaperDevice device("R754");
    tTimedTask task;
    // The highest of the 1024 codes, 1023, stands for 10 - 1023 * 20 / 1024 = -9.98046875 V; -10 V
    // would need code 1024.
    EXPECT_EQ(startOnLevel(task, -10).verify(),
              report(kStatusValueOutOfRange, item(kItemAttribute, kStartTriggerLevel),
                     item(kItemRequestedValue, -10), item(kItemMaximum, 10), item(kItemMinimum, -9.98046875),
                     item(kItemChannel, "level")));
    // The limit is the room left beneath the level: -9.5 down to -9.98046875 is 0.48046875.
    EXPECT_EQ(startOnLevel(task, -9.5, 2).verify(),
              report(kStatusValueOutOfRange, item(kItemAttribute, kStartTriggerHysteresis),
                     item(kItemRequestedValue, 2), item(kItemMaximum, 0.48046875), item(kItemMinimum, 0),
                     item(kItemChannel, "level")));
    EXPECT_EQ(startOnLevel(task, 1, 0, u"PFI0").verify(),
              report(kStatusInvalidAnalogTriggerSource, attribute(kStartTriggerAnalogSource, "PFI0"),
                     item(kItemAllowedSources, "levelDev1/ai1")));
    EXPECT_EQ(startOnWindow(task, 1, 1).verify(),
              report(kStatusMaximumNotAboveMinimum, attribute(kStartTriggerWindowTop, 1),
                     attribute(kStartTriggerWindowBottom, 1)));
    // 0.001 V is lost in rounding, and a negative hysteresis counts as zero. Both codes are then
    // equal and the mode is 0 instead of 4.
    for (const f64 hysteresis : {0.001, -15.0}) {
        EXPECT_EQ(startOnLevel(task, 2.5, hysteresis).verify(), "0");
        EXPECT_EQ(getComparator(task), (std::array{0, 384, 384}));
        EXPECT_EQ(task.get(kStartTriggerHysteresis), 0);
    }

    task.set(kReferenceTriggerType, kAnalogEdge).set(kReferenceTriggerAnalogSource, u"level");
    EXPECT_EQ(task.set(kReferenceTriggerLevel, 5).verify(),
              report(kStatusTriggersDisagree, attribute(kReferenceTriggerLevel, 5),
                     attribute(kStartTriggerLevel, 2.5)));
    // 2.505 V is code 383.7, which rounds to 384 just as 2.5 V does, so triggers that differ in
    // their numbers can still agree.
    EXPECT_EQ(task.set(kReferenceTriggerLevel, 2.505).verify(), "0");
    EXPECT_EQ(task.set(kReferenceTriggerSlope, kFalling).verify(),
              report(kStatusTriggersDisagree, attribute(kReferenceTriggerSlope, kFalling),
                     attribute(kStartTriggerSlope, kRising)));
    // The start trigger's hysteresis was last set to -15, yet the report gives the 0 that it
    // amounts to.
    EXPECT_EQ(task.set(kReferenceTriggerSlope, kRising).set(kReferenceTriggerHysteresis, 1.25).verify(),
              report(kStatusTriggersDisagree, attribute(kReferenceTriggerHysteresis, 1.25),
                     attribute(kStartTriggerHysteresis, 0)));
    EXPECT_EQ(startOnWindow(task, 0, 5).verify(),
              report(kStatusTriggersDisagree, attribute(kReferenceTriggerType, kAnalogEdge),
                     attribute(kStartTriggerType, kAnalogWindow)));

    // Both triggers are now windows on "level", and a difference in either bound is enough for a
    // refusal.
    task.set(kReferenceTriggerType, kAnalogWindow).set(kReferenceTriggerWindowSource, u"level");
    task.set(kReferenceTriggerWindowBottom, 0).set(kReferenceTriggerWindowTop, 2.5);
    EXPECT_EQ(task.verify(), report(kStatusTriggersDisagree, attribute(kReferenceTriggerWindowTop, 2.5),
                                    attribute(kStartTriggerWindowTop, 5)));
    EXPECT_EQ(task.set(kReferenceTriggerWindowTop, 5).set(kReferenceTriggerWindowBottom, 2.5).verify(),
              report(kStatusTriggersDisagree, attribute(kReferenceTriggerWindowBottom, 2.5),
                     attribute(kStartTriggerWindowBottom, 0)));
    EXPECT_EQ(task.set(kReferenceTriggerWindowBottom, 0).verify(), "0");
    // Entering or leaving is a matter of each trigger's route, not of the circuit.
    EXPECT_EQ(task.set(kReferenceTriggerWindowCondition, kWindowEdgeInverted).verify(), "0");
}

TEST(Triggers, TheOlderBoardsHaveCodesOfTheirOwn) {
    // The first two codes rise with the voltage, as (V + 10) / 20 of 256 or 4096 steps: 1 V is
    // 140.8, rounded to 141, which is 1.015625 V, or 2252.8, rounded to 2253. The R752's pair does
    // not follow this formula.
    const std::tuple<std::string_view, i32, f64> cases[] = {
        {"R740", 141, 1.015625}, {"R750", 2253, 1.0009765625}, {"R752", 0x8D7E, 0.9968766}};
    for (const auto& [model, code, achieved] : cases) {
        const tPaperDevice device(model);
        tTimedTask task;
        ASSERT_EQ(startOnLevel(task, 1).verify(), "0") << model;
        EXPECT_EQ(getComparator(task), (std::array{1, code, code}));
        EXPECT_NEAR(task.get(kStartTriggerLevel), achieved, 1e-7);
        EXPECT_TRUE(task.getRoutes().contains("PFI0InputLockOut>AnalogComparisonEvent"));
        EXPECT_TRUE(task.getRoutes().contains("PFI0OutputLockOut>ai/SafeStartTrigger"));
        // Without the analog trigger its route must be gone from the next verify as well.
        EXPECT_EQ(task.set(kStartTriggerType, kNoTrigger).verify(), "0");
        EXPECT_FALSE(task.getRoutes().contains("PFI0InputLockOut>AnalogComparisonEvent"));
    }
}

TEST(Triggers, PFI0OfAnOlderBoardIsAnalogOrDigital) {
    const tPaperDevice device("R740");
    tTimedTask task;
    startOnLevel(task, 1, 0.5, u"PFI0").set(kStartTriggerCoupling, kCouplingAC);
    task.set(kReferenceTriggerType, kDigitalEdge).set(kReferenceTriggerDigitalSource, u"PFI1");
    ASSERT_EQ(task.verify(), "0");
    // Codes rise with the voltage here, so the level is the upper one: 1 V is 141, and 0.5 V is
    // 10.5 * 12.8 = 134.4, rounded to 134.
    EXPECT_EQ(getComparator(task), (std::array{3, 141, 134}));
    EXPECT_EQ(task.findBlock<nSylR100::tAnalogTriggerSettings>()->sourceSelector, 0);
    EXPECT_EQ(task.findBlock<nSylR100::tAnalogTriggerSettings>()->coupling, 1);

    // An analog start trigger occupies PFI0, so a digital trigger cannot use it too. The report
    // gives the full terminal name for the short one that was set.
    EXPECT_EQ(task.set(kReferenceTriggerDigitalSource, u"PFI0").verify(),
              report(kStatusPFI0UsedTwice, attribute(kStartTriggerType, kAnalogEdge),
                     attribute(kStartTriggerAnalogSource, "/Dev1/PFI0"),
                     attribute(kReferenceTriggerType, kDigitalEdge),
                     attribute(kReferenceTriggerDigitalSource, "/Dev1/PFI0")));
    // The same clash with the roles exchanged. Neither of the two sources reported was set in this
    // test; both default to PFI0.
    EXPECT_EQ(task.set(kStartTriggerType, kDigitalEdge).set(kReferenceTriggerType, kAnalogEdge).verify(),
              report(kStatusPFI0UsedTwice, attribute(kStartTriggerType, kDigitalEdge),
                     attribute(kStartTriggerDigitalSource, "/Dev1/PFI0"),
                     attribute(kReferenceTriggerType, kAnalogEdge),
                     attribute(kReferenceTriggerAnalogSource, "/Dev1/PFI0")));
    // The start trigger still has the AC coupling from the beginning, while the reference
    // trigger's was never set and is DC.
    EXPECT_EQ(task.set(kStartTriggerType, kAnalogEdge).verify(),
              report(kStatusTriggersDisagree, attribute(kReferenceTriggerCoupling, kCouplingDC),
                     attribute(kStartTriggerCoupling, kCouplingAC)));
    EXPECT_EQ(task.set(kStartTriggerType, kNoTrigger).verify(), "0");
    // AC coupling still applies, now together with the channel "level", and the report sets it
    // against DC.
    EXPECT_EQ(startOnLevel(task, 0).verify(),
              report(kStatusTriggersDisagree, attribute(kStartTriggerAnalogSource, "level"),
                     attribute(kStartTriggerCoupling, kCouplingAC), item(kItemOtherValue, kCouplingDC)));
}

}  // namespace
}  // namespace nTest
