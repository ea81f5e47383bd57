// The clocks and triggers of outputs and lines, and the signals that leave the board, at its pins.
#include "everyBoard/tModelRig.h"
#include "kvhostp/iBus.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/volatileAccess.h"
#include "support/tRoutesAlone.h"

namespace nTest {
namespace {

// The values fit four lines and are never 0: the fifteenth is 15 and the sixteenth is 1 again.
tValues countToFifteen(u32 count) {
    tValues values;
    for (u32 index = 0; index < count; ++index)
        values.push_back(1 + index % 15);
    return values;
}

TEST_P(WithOutputs, EveryInputPinStartsPausesAndClocksAWaveform) {
    bool isRising = false;
    for (const tPin& pin : listInputPins()) {
        // The edge changes from pin to pin, so both directions are tried over the pins without
        // running each pin twice.
        isRising = !isRising;
        SCOPED_TRACE(pin.name + (isRising ? " rising" : " falling"));
        // Puts the pin to its inactive level, waits, and makes the active edge. The first update
        // may lie from 1 us before to 11 us behind the edge. One that came at the wrong edge or
        // during the wait would be about a millisecond early.
        const auto expectBeginAtEdge = [&] {
            setPin(pin, !isRising);
            time.advance(kMillisecond);
            const u64 edge = tPlatformClock::now();
            setPin(pin, isRising);
            EXPECT_NEAR(finishOutput(*task).front(), edge + 5 * kMicrosecond, 6 * kMicrosecond);
        };

        useOutput(100'000);
        set(kStartTriggerType, kDigitalEdge);
        set(kStartTriggerDigitalSource, widen(pin.name));
        set(kStartTriggerDigitalEdge, isRising ? kRising : kFalling);
        // The pin already has the level that follows the active edge. So the level alone must not
        // start the waveform, and neither must the opposite edge that expectBeginAtEdge() makes
        // first.
        setPin(pin, isRising);
        startOutput();
        expectBeginAtEdge();

        reset(kStartTriggerType);
        set(kPauseTriggerType, kDigitalLevel);
        set(kPauseTriggerDigitalSource, widen(pin.name));
        set(kPauseTriggerDigitalLevel, isRising ? kLow : kHigh);
        // The waveform starts paused, at the level that the attribute above names. The same active
        // edge that was a trigger before now ends the pause, so the same check fits.
        setPin(pin, !isRising);
        startOutput();
        expectBeginAtEdge();

        reset(kPauseTriggerType);
        set(kSampleClockSource, widen(pin.name));
        set(kSampleClockActiveEdge, isRising ? kRising : kFalling);
        startOutput();
        std::vector<u64> edges;
        // Two clocks more than there are samples are given, and their times are cut off below. The
        // updates must then lie exactly at the first kCount active edges.
        for (u32 clock = 0; clock < kCount + 2; ++clock) {
            setPin(pin, !isRising);
            edges.push_back(tPlatformClock::now());
            setPin(pin, isRising);
        }
        edges.resize(kCount);
        ASSERT_EQ(finishOutput(*task), edges);
    }
}

TEST_P(WithOutputs, ATimebaseFromAPinIsDividedDown) {
    useOutput(10'000);
    set(kSampleClockTimebaseSource, u"PFI3");
    set(kSampleClockTimebaseRate, 50'000);
    startOutput();
    // The timebase of 50 kHz is divided by 5 to get 10 kHz. Five periods are ten changes of level,
    // so every ten changes bring one sample, and two samples' worth is left over for the end.
    for (u32 edge = 0; edge < 10 * (kCount + 2); ++edge)
        setPin(pfi(3), edge % 2 == 0);
    const std::vector<u64> times = finishOutput(*task);
    EXPECT_EQ(times.back() - times.front(), (kCount - 1) * 100 * kMicrosecond);
}

TEST_P(WithOutputs, TheComparatorStartsAndPausesAWaveform) {
    useOutput(100'000);
    set(kStartTriggerType, kAnalogEdge);
    // Without a comparator the attribute itself refuses the value, so there is no task to start.
    if (!model.hasComparator) {
        EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
        return;
    }
    constexpr u32 kTriggerInput = 8;
    set(kStartTriggerLevel, 1.0);
    if (model.isNewer) {  // whose comparator sees input channels only
        task->verify(status);
        EXPECT_EQ(takeCode(), kStatusInvalidAnalogTriggerSource);
        return;
    }
    // The input begins below the level of 1 V, so that the later step to 2 V crosses it upwards.
    board.setInput(kTriggerInput, 0.0);
    startOutput();
    time.advance(kMillisecond);
    const u64 edge = tPlatformClock::now();
    board.setInput(kTriggerInput, 2.0);
    EXPECT_NEAR(finishOutput(*task).front(), edge, 2 * kMicrosecond);

    reset(kStartTriggerType);
    set(kPauseTriggerType, kAnalogWindow);
    set(kPauseTriggerWindowBottom, 3.0);
    set(kPauseTriggerWindowTop, 5.0);
    startOutput();
    // The input still has 2 V, which is below the window, so the waveform runs. After 45 us it has
    // made some four updates of 10 us each. Then 4 V lies inside the window and stops it for a
    // millisecond, and 6 V leaves the window at the top.
    time.advance(45 * kMicrosecond);
    board.setInput(kTriggerInput, 4.0);
    time.advance(kMillisecond);
    board.setInput(kTriggerInput, 6.0);
    const std::vector<u64> times = finishOutput(*task);
    // The first and last update lie as far apart as without a pause, plus the millisecond of the
    // pause.
    EXPECT_NEAR(times.back() - times.front(), kMillisecond + (kCount - 1) * 10 * kMicrosecond, kMicrosecond);
}

TEST_P(WithOutputs, ClockAndStartOfAWaveformLeaveOnEveryOutputPin) {
    const struct {
        tTextListId destinations;
        u32 olderPFI, pulses;
    } signals[]{{kStartTriggerDestinations, 1, 1}, {kSampleClockDestinations, 2, kCount}};
    for (const auto& signal : signals) {
        useOutput(100'000);
        // The number is the PFI on which an older board has this signal.
        const std::vector<tPin> pins = listOutputPins(signal.olderPFI);
        for (const tPin& pin : pins) {
            set(signal.destinations, tNames{widen(pin.name)});
            startOutput();
            finishOutput(*task);
            // Asks every pin, not just the chosen one, so a pulse on a wrong pin is noticed.
            // Asking also clears the counts for the next round. Both references go into the same
            // vector, so comparing addresses tells whether it is the same pin.
            for (const tPin& other : pins)
                ASSERT_EQ(takePulses(other), &other == &pin ? signal.pulses : 0)
                    << pin.name << " at " << other.name;
        }
    }
}

TEST_P(EveryModel, TheSignalsOfARecordLeaveOnAllTheirPinsAtOnce) {
    const struct {
        tTextListId destinations;
        u32 olderPFI, pulses;
    } signals[]{{kStartTriggerDestinations, 0, 1},
                {kReferenceTriggerDestinations, 3, 1},
                {kSampleClockDestinations, 7, kCount + model.lag}};
    const tPin trigger = triggerLine(0);
    for (const auto& signal : signals) {
        useInputs(1, 100'000);
        std::vector<tPin> pins = listOutputPins(signal.olderPFI);
        // The line that brings the trigger cannot carry the signal out at the same time, so it
        // leaves the list of destinations.
        if (signal.destinations == kReferenceTriggerDestinations) {
            std::erase_if(pins, [&](const tPin& pin) { return pin.name == trigger.name; });
            set(kReferenceTriggerType, kDigitalEdge);
            set(kReferenceTriggerDigitalSource, widen(trigger.name));
        }
        tNames names;
        for (const tPin& pin : pins)
            names.push_back(widen(pin.name));
        set(signal.destinations, names);
        task->start(status);
        // The record gets a millisecond before the trigger, the time of 100 samples at 100 kHz,
        // for what it takes ahead of its reference.
        time.advance(kMillisecond);
        for (const bool level : {true, false})
            setPin(trigger, level);
        ASSERT_EQ(read(*task).size(), kCount) << describe();
        for (const tPin& pin : pins)
            EXPECT_EQ(takePulses(pin), signal.pulses) << pin.name << ", signal of PFI" << signal.olderPFI;
        // The trigger line is pulsed in each round, and where it is no destination its pulse has
        // not been taken yet. It must not count in the next round.
        takePulses(trigger);
    }
}

TEST_P(WithClockedLines, EachClockMovesOneSampleOutAndOneIn) {
    for (u32 line = 0; line < 4; ++line)
        board.connect(tLines::kPort, line, tLines::kPort, 4 + line);
    const tValues values = countToFifteen(kCount);
    const auto expectEcho = [&](const std::string& clock, tEdge edge, const auto& runClock) {
        SCOPED_TRACE(clock);
        useClockedLines(kDigitalInput, widen(clock));
        set(kSampleClockActiveEdge, edge);
        // Both tasks must be armed before runClock(), or they would count the clocks from
        // different points.
        task->start(status);
        const auto input = std::move(task);
        useClockedLines(kDigitalOutput, widen(clock));
        set(kSampleClockActiveEdge, edge);
        board.takeDigitalOutput();
        startWith(values);
        const auto output = std::move(task);
        runClock();
        const tValues echo = read(*input);
        EXPECT_EQ(output->waitUntilDone(kPatience, status), 1u);
        ASSERT_EQ(echo.size(), kCount) << describe();
        // The first value that comes back is the level from before the first clock, and the last
        // sample has no clock behind it that could read it. Both are left out.
        EXPECT_EQ(tValues(echo.begin() + 1, echo.end()), tValues(values.begin(), values.end() - 1));
        output->stop(status);
        input->stop(status);
    };

    // The clock of the record also drives the input lines, so its rate must suit the slower of the
    // two.
    const f64 rate = std::min(ask(kDeviceAIFastestSingleChannelRate), ask(kDeviceDIFastestRate));
    expectEcho("ai/SampleClock", kRising, [&] {
        useInputs(1, rate);
        EXPECT_EQ(read(*task).size(), kCount);
    });
    if (model.outputs != 0)
        expectEcho("ao/SampleClock", kRising, [&] {
            useOutput(ask(kDeviceAOFastestRate));
            startOutput();
            finishOutput(*task);
        });
    // This clock does not end by itself. It runs until its task is gone, and both tasks on the
    // lines must stop at their own count.
    if (model.isNewer)
        expectEcho("FrequencyOutput", kRising, [&] {
            task = makeTask();
            task->createChannel({}, u"Dev1/freqout", status);
            set(kCOFrequency, ask(kDeviceDOFastestRate));
            task->start(status);
            time.advance(10 * kMicrosecond);
            task.reset();
        });
    for (const tPin& pin : model.isNewer ? listInputPins() : std::vector{pfi(1)}) {
        for (const tEdge edge : {kRising, kFalling}) {
            setPin(pin, edge != kRising);
            // It ends on the active edge: a task that took the other would lack a clock.
            expectEcho(pin.name, edge, [&] {
                // With kCount active edges there are kCount - 1 edges back between them. For three
                // samples this makes five changes: active, back, active, back, active.
                for (u32 change = 0; change < 2 * kCount - 1; ++change)
                    setPin(pin, (change % 2 == 0) == (edge == kRising));
            });
        }
    }
}

TEST_P(WithClockedLines, OnlyANewerBoardExportsTheirClock) {
    for (const i32 type : {kDigitalInput, kDigitalOutput}) {
        useClockedLines(type, u"ai/SampleClock");
        const std::vector<tPin> pins = listOutputPins(7);
        tNames names;
        for (const tPin& pin : pins)
            names.push_back(widen(pin.name));
        set(kSampleClockDestinations, names);
        // An output's lines get their first level by one tick of its clock, at the commit.
        task->commit(status);
        // The tick of the commit is expected here, and taken, so that it is not added to the
        // clocks of the record below.
        for (const tPin& pin : pins)
            EXPECT_EQ(takePulses(pin), model.isNewer && type == kDigitalOutput) << pin.name;
        if (type == kDigitalOutput)
            startWith(countToFifteen(kCount));
        else
            task->start(status);
        // The code covers the commit and the start together, as it is not taken in between. An
        // older board refuses the route.
        ASSERT_EQ(takeCode(), model.isNewer ? 0 : kStatusNoRoute);
        // The lines stay armed while a record on the inputs gives them their clock.
        const auto lines = std::move(task);
        useInputs(1, 100'000);
        EXPECT_EQ(read(*task).size(), kCount);
        for (const tPin& pin : pins)
            EXPECT_EQ(takePulses(pin), model.isNewer ? kCount : 0) << pin.name << ", type " << type;
    }
}

TEST_P(WithReferenceClock, HearsAtEachStartWhetherTheClockIsThere) {
    // The order contains all four steps between there and not there, including both repeats. So a
    // lock or a failure remembered from the last start would be noticed.
    for (const bool isThere : {true, false, true, true, false, false, true}) {
        board.setReferenceClock(isThere);
        time.advance(kSecond);
        useInputs(1, 100'000);
        set(kReferenceClockSource, widen(triggerLine(0).name));
        set(kReferenceClockRate, 10e6);
        task->start(status);
        EXPECT_EQ(takeCode(), isThere ? 0 : kStatusPLLNotLocked);
    }
}

TEST_P(EveryModel, RunsOnTheTimebaseOfAnotherBoardAndOffersItsOwn) {
    const tPin line = triggerLine(7);
    // In nanoseconds: 100 is a clock of 10 MHz, 50 one of 20 MHz.
    const u64 period = model.isNewer ? 100 : 50;  // of the reference clock, of the master timebase
    tPin witness;                                 // has the sample clock of the input
    // Input and output share the routes. With a clock that is slower than they were told, so are they.
    const auto expectSlowerBy = [&](u32 factor, const auto& chooseTimebase) {
        const u64 interval = factor * 10 * kMicrosecond;
        // Ten times the samples that are read keep the input running while the output is made and
        // measured.
        useInputs(1, 100'000, 10 * kCount);
        chooseTimebase();
        set(kSampleClockDestinations, tNames{widen(witness.name)});
        task->start(status);
        ASSERT_EQ(status.code, 0) << describe();
        const auto input = std::move(task);
        // The pulses of the first interval are dropped, so that the start does not count. The next
        // kCount intervals must then hold exactly as many pulses.
        time.advance(interval);
        takePulses(witness);
        time.advance(kCount * interval);
        EXPECT_EQ(takePulses(witness), kCount);
        if (model.outputs != 0) {
            useOutput(100'000);
            chooseTimebase();
            startOutput();
            const std::vector<u64> times = finishOutput(*task);
            EXPECT_EQ(times.back() - times.front(), (kCount - 1) * interval);
            // The output gives up its share of the routes while the input still needs them. The
            // read that follows shows that the input goes on.
            task.reset();
        }
        EXPECT_EQ(read(*input).size(), kCount) << describe();
    };
    // Takes the period that the task is told, not the one that the line has, and turns it into a
    // rate: 100 becomes 10 MHz. The two differ where a slower board is wanted.
    const auto takeFrom = [&](const tPin& pin, u64 told) {
        return [this, pin, told] {
            set(model.isNewer ? kReferenceClockSource : kMasterTimebaseSource, widen(pin.name));
            set(model.isNewer ? kReferenceClockRate : kMasterTimebaseRate, static_cast<f64>(kSecond / told));
        };
    };

    // Without the clock a PLL does not lock; an older board cannot tell, and waits.
    board.setReferenceClock(false);
    useInputs(1, 100'000);
    takeFrom(line, period)();
    task->start(status);
    EXPECT_EQ(takeCode(), model.isNewer ? kStatusPLLNotLocked : 0);
    if (!model.isNewer) {
        EXPECT_FALSE(isDoneWithin(10));
    }
    // The waiting task must go before the clock comes back, or it would run on it.
    task.reset();
    board.setReferenceClock(true);

    for (const tPin& pin : model.isNewer ? listInputPins() : std::vector{line}) {
        SCOPED_TRACE(pin.name);
        witness = triggerLine(pin.number == 0 ? 1 : 0);
        // The clock has twice the period that the task is told, so everything runs at half the
        // speed.
        board.setLineClock(pin.lines, pin.number, 2 * period);
        expectSlowerBy(2, takeFrom(pin, period));
        board.setLineClock(pin.lines, pin.number, 0);
    }
    // Here the task is told the truth, at 20 MHz and at 10 MHz. The speed must stay the same, so
    // the rate that is told must be used and not a fixed one.
    for (const u64 told : {50, 100}) {
        SCOPED_TRACE(told);
        board.setLineClock(line.lines, line.number, told);
        expectSlowerBy(1, takeFrom(line, told));
    }
    // The slow clock is on the line, but the task does not choose it. A choice that was left over
    // from the tasks before would show as half the speed.
    board.setLineClock(line.lines, line.number, 2 * period);
    expectSlowerBy(1, [] {});  // on its own timebase again
    board.setLineClock(line.lines, line.number, 0);

    useInputs(1, 100'000);
    if (model.isNewer)
        set(kReferenceClockSource, u"OnboardClock");
    set(model.isNewer ? kReferenceClockDestinations : kMasterTimebaseDestinations, tNames{widen(line.name)});
    EXPECT_EQ(read(*task).size(), kCount) << describe();
    EXPECT_EQ(board.getLineClock(line.lines, line.number), period);
    takePulses(line);  // behind the record, when no other thread moves the time
    time.advance(10 * kMicrosecond);
    // 10 us hold 100 periods of 100 ns.
    EXPECT_EQ(takePulses(line), model.isNewer ? 100u : 0u);  // 20 MHz comes as no pulses
    task.reset();
    // The export ends with the task that asked for it.
    EXPECT_EQ(board.getLineClock(line.lines, line.number), 0u);
}

// No attribute exports these two: a client routes them beside its task.
TEST_P(EveryModel, ConvertClockAndComparisonLeaveOnAllTheirPins) {
    const auto routeTo = [](const std::string& signal, const std::vector<tPin>& pins) {
        std::vector<tRoute> routes;
        for (const tPin& pin : pins)
            routes.push_back({signal, pin.name});
        return routes;
    };
    {
        const std::vector<tPin> pins = listOutputPins(4);
        // These routes are held until the end of the block, across the whole record.
        tRoutesAlone routes(device.getGUID(), routeTo("ai/ConvertClock", pins));
        ASSERT_EQ(routes.commit(), 0);
        useInputs(model.inputs, 100'000);
        task->start(status);
        // Drops what came out before the record is read.
        for (const tPin& pin : pins)
            takePulses(pin);
        ASSERT_EQ(read(*task, kCount, model.inputs).size(), kCount * model.inputs) << describe();
        // One pulse comes for each scan, not one for each channel. With 8 inputs and 100 scans,
        // 800 values are read, but 100 pulses and the model's lag come out.
        for (const tPin& pin : pins)
            EXPECT_EQ(takePulses(pin), kCount + model.lag) << pin.name;
    }
    if (!model.hasComparator)
        return;

    const std::vector<tPin> pins = listOutputPins(9);
    tRoutesAlone routes(device.getGUID(), routeTo("AnalogComparisonEvent", pins));
    ASSERT_EQ(routes.commit(), 0);
    useInputs(1, 100'000);
    set(kStartTriggerType, kAnalogWindow);
    set(kStartTriggerWindowSource, u"ai0");
    set(kStartTriggerWindowBottom, 1.0);
    set(kStartTriggerWindowTop, 3.0);
    task->start(status);
    // Enters the window of 1 to 3 V from below, leaves it at the top, and comes back the same way.
    // Only 2 V lies inside, so the line must be up twice. The first entry also starts the record.
    for (const f64 volts : {0, 2, 4, 2, 0}) {
        board.setInput(0, volts);
        time.advance(10 * kMicrosecond);
        for (const tPin& pin : pins)
            EXPECT_EQ(board.getLine(pin.lines, pin.number), volts == 2)
                << pin.name << " at " << volts << " V";
    }
    EXPECT_EQ(read(*task).size(), kCount) << describe();
}

// The exported sample clock is the sample pulse. Tasks offer one form of it: a pulse at the start of a scan.
TEST_P(EveryModel, TheSamplePulseMarksTheStartOfAScan) {
    const tPin pin = pfi(7);
    useInputs(1, 100'000);
    set(kSampleSignalExportAction, kExportScanInProgress);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
    set(kSampleSignalExportAction, kExportSampleStart);
    set(kSampleClockDestinations, tNames{widen(pin.name)});
    set(kSampleClockSource, u"PFI1");
    task->start(status);
    board.setLine(tLines::kPFI, 1, true);
    EXPECT_EQ(takePulses(pin), 1u);  // though the conversion has only begun
    EXPECT_FALSE(board.getLine(pin.lines, pin.number));
    // The task holds the sample pulse with its own form, so another source for it is refused.
    EXPECT_EQ(tRoutesAlone(device.getGUID(), {{"ai/ScanInProgress", "ai/SamplePulse"}}).commit(),
              kStatusHeldByOther);
    // The task must give up the sample pulse before the routes below can have it.
    task.reset();

    // The other form is left to routes without a task, and so to a scan by hand.
    tRoutesAlone routes(device.getGUID(),
                        {{"ai/ScanInProgress", "ai/SamplePulse"}, {"ai/SampleClock", pin.name}});
    ASSERT_EQ(routes.commit(), 0);
    time.advance(10 * kMicrosecond);
    iDevice& node = *iDeviceTree::getDeviceTree()->findNode(device.getID(), nullptr);
    iBus* const bus = node.getBus(nullptr);
    const u32 window = bus->mapWindow(0, 0, 0, 0, nullptr);
    constexpr u16 kOneScan = 4;
    // Without a task nothing starts a scan, so the register is written past the driver. Its offset
    // depends on the kind of board.
    volatileWrite16(bus->getWindowAddress(window, nullptr) + (model.isNewer ? 0x108 : 0x08), kOneScan);
    bus->unmapWindow(window, nullptr);
    node.releaseBus(bus, nullptr);
    // The level lasts as long as the scan and falls when it is over. The form that a task offers
    // is down again at once.
    EXPECT_TRUE(board.getLine(pin.lines, pin.number));
    time.advance(10 * kMicrosecond);
    EXPECT_FALSE(board.getLine(pin.lines, pin.number));
}

}  // namespace
}  // namespace nTest
