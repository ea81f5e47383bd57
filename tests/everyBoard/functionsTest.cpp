// Each model does what its client says of it, and refuses what it lacks.
#include <cmath>
#include <functional>

#include "everyBoard/tModelRig.h"
#include "kvcondp/protocol.h"
#include "kvrtp/identifiers.h"
#include "kvrtp/resourcePools.h"
#include "kvtaskp/calibration.h"

namespace nTest {

INSTANTIATE_TEST_SUITE_P(, EveryModel, testing::ValuesIn(kModels), nameOfRow);
// The narrower suites run just for the models whose row in kModels has what their tests need, so
// those tests do not have to skip anything.
INSTANTIATE_TEST_SUITE_P(, WithOutputs, modelsThat([](const tModelRow& row) { return row.outputs != 0; }),
                         nameOfRow);
INSTANTIATE_TEST_SUITE_P(, WithClockedLines,
                         modelsThat([](const tModelRow& row) { return row.hasClockedLines; }), nameOfRow);
INSTANTIATE_TEST_SUITE_P(, WithReferenceClock, modelsThat([](const tModelRow& row) { return row.isNewer; }),
                         nameOfRow);

namespace {

// A simulated board without a row counts 0 and one with two rows counts 2, so a newly added board
// cannot stay out of the tests unnoticed.
TEST(Models, AreAllInTheTable) {
    for (const nSylRLP100::tBoardDescriptor* board : nAcquisition::getSimulatedBoards())
        EXPECT_EQ(std::ranges::count(kModels, board->name, &tModelRow::name), 1)
            << "tModelRig.h needs one row of " << board->name;
}

// Stored tasks and other modules know these names, so they never change.
TEST_P(EveryModel, LendsItsResourcesByTheirNames) {
    // Each name is tried on each model: where `isThere` is false, the reservation has to fail.
    const struct {
        bool isThere;
        std::vector<std::string_view> names;
    } groups[]{
        {true,
         {"AIADC", "AIDeviceFIFO", "AIDMATap", "AIImmediateTap", "AIImmediateDMATap", "AIInterruptTap",
          "AIScanningFrontEnd", "AISubsystem", "AITimingController", "AIWFNSCPrimitive", "ImmedDigPrim",
          "tEEPROM", "CalibrationPWM"}},
        {model.hasComparator, {"AnalogTrigger"}},
        {model.outputs != 0, {"AODAC", "AOTiming"}},
        {model.hasClockedLines,
         {"CDIFIFO", "CDIDMATap", "CDIInterruptTap", "CDIImmediateTap", "CDOFIFO", "CDODMATap",
          "CDOInterruptTap", "CDOImmediateTap", "ImmedDigWriteRedirector"}},
        {!model.isNewer,
         {"QRTCounter0", "QRTCounter1", "QRTFREQOUT", "AIRefVoltageController", "AORefVoltageController"}},
        {model.isNewer, {"nKvVctR100::tVCTCounterResource", "FREQ OUT"}},
    };
    auto* const root = nKvRt100::tResourcePool::instance(status);
    for (const auto& [isThere, names] : groups) {
        for (const std::string_view name : names) {
            const nKvRt100::tGeneralIdentifier identifier(device.getGUID(), name, 0);
            root->reserveResource(identifier, nullptr, status);
            // Given back at once, so that the resource is free for later tasks. A failed
            // reservation leaves nothing to release.
            if (status.code == 0)
                root->releaseResource(identifier, nullptr, status);
            EXPECT_EQ(takeCode(), isThere ? 0 : kStatusResourceGone) << name;
        }
    }
}

TEST_P(EveryModel, ReadsAllInputsInEachRangeAtItsFastestRate) {
    const f64 rate = ask(kDeviceAIFastestMultiChannelRate);
    const tValues ranges = ask(kDeviceAIVoltageRanges);
    const i32 bits = ask(kDeviceAIResolution);
    ASSERT_FALSE(ranges.empty());
    useInputs(model.inputs, rate);
    // The ranges come as pairs of a lower and an upper limit, hence the step of 2.
    for (std::size_t index = 0; index < ranges.size(); index += 2) {
        const f64 end = ranges[index + 1];
        SCOPED_TRACE(end);
        set(kAIMinimum, ranges[index]);
        set(kAIMaximum, end);
        // Each input falls by a hundredth of the range in each period, so that the volts tell the rate too.
        const auto getVolts = [=](u32 input, f64 periods) {
            // With an end of 10 V, input 3 begins at 3.8 V and falls by 0.1 V in each period. The
            // offset of 0.2 tells the inputs apart.
            return end * (0.98 - 0.2 * input - 0.01 * periods);
        };
        // The functions of all inputs share this moment, which is the first time that one of them
        // is asked. 0 means not yet. Each range gets a new one, so its ramp begins with its own
        // run.
        const auto first = std::make_shared<u64>(0);
        for (u32 input = 0; input < model.inputs; ++input)
            board.setInput(input, [=](u64 now) {
                *first = *first != 0 ? *first : now;
                return getVolts(input, static_cast<f64>(now - *first) * rate / kSecond);
            });
        const tValues volts = read(*task, kCount, model.inputs);
        task->stop(status);
        ASSERT_EQ(status.code, 0) << describe();
        ASSERT_EQ(volts.size(), kCount * model.inputs);
        EXPECT_EQ(get(kSampleClockRate), rate);
        // The converter's codes cover the range on both sides of zero: with 10 V and 16 bits, one
        // is 20 V / 65536, or about 0.3 mV.
        const f64 oneCode = std::ldexp(2 * get(kAIRangeHigh, u"ai0"), -bits);
        // This bounds the gain that the driver has picked: the real range has to end below 1.25
        // times the wanted one. For 5 V that is 6.25 V, so a 10 V range would fail.
        EXPECT_LT(oneCode, std::ldexp(2.5 * end, -bits));
        // The integer division gives the scan, which is also the number of periods since the first
        // one.
        for (u32 sample = 0; sample < volts.size(); ++sample)
            ASSERT_NEAR(volts[sample], getVolts(sample % model.inputs, sample / model.inputs), oneCode)
                << sample;
    }
}

// With 0 V at the input, each pair of mechanism and coupling has to bring exact zeros.
TEST_P(EveryModel, RunsWithEachMechanismAndCouplingAndAtItsSlowestRate) {
    useInputs(1, ask(kDeviceAIFastestSingleChannelRate));
    board.setInput(0, 0.0);
    for (const i32 mechanism : ask(kDeviceAITransferMechanisms)) {
        for (const i32 coupling : ask(kDeviceAICouplings)) {
            set(kAITransferMechanism, mechanism);
            set(kAICoupling, coupling);
            EXPECT_EQ(read(*task), tValues(kCount, 0.0)) << mechanism << " " << coupling;
            task->stop(status);
            ASSERT_EQ(status.code, 0) << describe();
        }
    }

    // The second half takes two samples at the slowest rate, and moves the simulated time forward
    // instead of waiting for it.
    const f64 slowest = ask(kDeviceAISlowestRate);
    useInputs(1, slowest, 2);
    task->start(status);
    EXPECT_DOUBLE_EQ(get(kSampleClockRate), slowest);
    const auto period = static_cast<u64>(kSecond / slowest);
    // After nine tenths of a period the second sample cannot have come yet. The next step goes
    // beyond it, with `lag` more periods for the models that deliver late.
    time.advance(period - period / 10);
    EXPECT_FALSE(isDoneWithin(0));
    time.advance((1 + model.lag) * period);
    EXPECT_EQ(read(*task, 2).size(), 2u);
}

// The input rises all the time, so the volts tell when they were there. Some boards bring out a short record
// only after its interrupt, so a late one makes a read run out of time.
TEST_P(EveryModel, AReadOnDemandBringsTheVoltsOfItsOwnMoment) {
    constexpr f64 kSlope = 10, kTolerance = 0.01;  // volts each second, and about two codes
    useInputs(1, 1000);
    set(kSampleTimingType, kOnDemand);
    const u64 start = tPlatformClock::now();
    const auto getVolts = [=](u64 now) { return kSlope * static_cast<f64>(now - start) / kSecond; };
    board.setInput(0, getVolts);
    // The pairs are an interrupt latency in milliseconds and a read timeout. The last one repeats
    // the first, to show that the late interrupts have left no old sample behind.
    for (const auto& [latency, timeout] :
         std::initializer_list<std::pair<u64, u32>>{{0, 0}, {3, 0}, {3, 1}, {0, 0}}) {
        board.setInterruptLatency(latency * kMillisecond);
        for (u32 reads = 0; reads < 5; ++reads) {
            // The input goes on rising meanwhile, so a value kept from the read before would lie
            // below `earliest`.
            tThreadUtility::sleep(10);
            const f64 earliest = getVolts(tPlatformClock::now()) - kTolerance;
            f64 volts = 0;
            tStatus2 own;
            const u32 count = task->read(&volts, 1, timeout, own);
            // Coming back with nothing is allowed only when there is a timeout to run out, and the
            // status has to say so. With a timeout of 0 each read has to bring its sample.
            if (count == 0 && timeout != 0) {
                EXPECT_EQ(own.code, kStatusTimeout);
                continue;
            }
            ASSERT_EQ(count, 1u) << latency << " " << timeout << " " << reads;
            EXPECT_EQ(own.code, 0);
            EXPECT_GE(volts, earliest) << latency << " " << timeout << " " << reads;
            EXPECT_LE(volts, getVolts(tPlatformClock::now()) + kTolerance);
        }
    }
    task->stop(status);
}

// The board has done its part in time.
TEST_P(EveryModel, ALateInterruptIsNoTimeout) {
    // The interrupt comes 8 ms late, while the reads below allow 1 ms. They have to look at the
    // board itself before they call that a timeout.
    board.setInterruptLatency(8 * kMillisecond);
    useInputs(1, 1000);
    set(kSampleTimingType, kOnDemand);
    f64 value = 0;
    for (u32 scan = 0; scan < 3; ++scan)
        EXPECT_EQ(task->read(&value, 1, 1, status), 1u);
    EXPECT_EQ(takeCode(), 0);

    // But so many scans take far longer than that.
    std::vector<f64> values(5000);
    // 5000 scans cannot be done in the time allowed. The read has to give up with fewer, and
    // within 20 ms rather than after the last scan.
    const u64 begin = tPlatformClock::now();
    EXPECT_LT(task->read(values.data(), 5000, 1, status), 5000u);
    EXPECT_EQ(takeCode(), kStatusTimeout);
    EXPECT_LT(tPlatformClock::now() - begin, 20 * kMillisecond);

    // Waits for three sample clocks with 2 ms each, which is again less than the latency, and
    // expects no error.
    const auto waitForClocks = [this](bool hasSinglePoints) {
        set(kSampleMode, hasSinglePoints ? kHardwareTimedSinglePoint : kContinuous);
        task->start(status);
        for (u32 clock = 0, late = 0; clock < 3; ++clock)
            task->waitForNextSampleClock(0.002, late, status);
        EXPECT_EQ(takeCode(), 0);
    };
    if (model.outputs != 0) {
        useOutput(1000);
        set(kOutputBufferSize, 0);
        // Models that cannot put out single points run continuously without a buffer instead.
        waitForClocks(model.putsSinglePoints);
    }
    if (model.readsSinglePoints) {
        useInputs(2, 1000);
        waitForClocks(true);
    }
}

// The input rises by a step with each scan, so the volts tell which scan a read has brought.
TEST_P(EveryModel, ReadsSinglePointsAndCatchesUpAfterALateBus) {
    constexpr f64 kStep = 0.1;
    constexpr u32 kStalledScan = 3;
    // The count is 0 or 1, so it equals the flag just when the mode is listed once for the models
    // that have it and not at all for the others.
    EXPECT_EQ(std::ranges::count(ask(kDeviceAISampleModes), kHardwareTimedSinglePoint),
              model.readsSinglePoints);
    for (const i32 mechanism : {kProgrammedIO, kDMA}) {
        useInputs(2, 10'000);
        set(kSampleMode, kHardwareTimedSinglePoint);
        set(kAITransferMechanism, mechanism);
        // Each call of the function is one conversion, so the counter is the number of the scan.
        // ai1 gets the negative steps, which shows if the two inputs are exchanged.
        board.setInput(0, [scan = 0](u64) mutable { return kStep * scan++; });
        board.setInput(1, [scan = 0](u64) mutable { return -kStep * scan++; });
        task->start(status);
        if (!model.readsSinglePoints) {
            EXPECT_EQ(takeCode(), kStatusSinglePointNotSupported);
            continue;
        }
        for (u32 scan = 0; scan < kCount; ++scan) {
            // At 10 kHz a stall of 350 µs lasts three and a half periods.
            if (scan == kStalledScan)
                board.stallDMA(350 * kMicrosecond);
            // With DMA, the read after scan 3 therefore expects scan 5, and scan 4 is passed over.
            if (scan == kStalledScan + 1 && mechanism == kDMA)  // two are waiting, and the newer one counts
                ++scan;
            const tValues volts = read(*task, 1, 2);
            ASSERT_EQ(volts.size(), 2u) << describe();
            ASSERT_NEAR(volts[0], scan * kStep, kStep / 10) << mechanism;
            ASSERT_NEAR(volts[1], scan * -kStep, kStep / 10) << mechanism;
        }
    }
}

// A trigger is met by a step from 0 to 2 V at ai0 together with a rise at PFI1; a pause ends with them.
TEST_P(EveryModel, ObeysEachKindOfTriggerAtItsFastestRate) {
    // The number of samples to keep from before a reference trigger.
    constexpr u32 kBefore = 8;
    // Each row names the attribute's usage and type and describes the rest of its trigger. The
    // thresholds at 1 V lie between the two input levels of 0 and 2 V, so one step serves each
    // kind.
    const struct {
        i32 usage, type;
        std::function<void()> describeTrigger;
        // clang-format off
    } kinds[]{
        {kUsageStartTrigger,     kDigitalEdge,  [&] { set(kStartTriggerDigitalSource, u"PFI1"); }},
        {kUsageStartTrigger,     kAnalogEdge,   [&] { set(kStartTriggerAnalogSource, u"ai0"); set(kStartTriggerLevel, 1.0); }},
        {kUsageStartTrigger,     kAnalogWindow, [&] { set(kStartTriggerWindowSource, u"ai0"); set(kStartTriggerWindowBottom, 1.0); set(kStartTriggerWindowTop, 3.0); }},
        {kUsageReferenceTrigger, kDigitalEdge,  [&] { set(kReferenceTriggerDigitalSource, u"PFI1"); }},
        {kUsageReferenceTrigger, kAnalogEdge,   [&] { set(kReferenceTriggerAnalogSource, u"ai0"); set(kReferenceTriggerLevel, 1.0); }},
        {kUsageReferenceTrigger, kAnalogWindow, [&] { set(kReferenceTriggerWindowSource, u"ai0"); set(kReferenceTriggerWindowBottom, 1.0); set(kReferenceTriggerWindowTop, 3.0); }},
        {kUsagePauseTrigger,     kDigitalLevel, [&] { set(kPauseTriggerDigitalSource, u"PFI1"); set(kPauseTriggerDigitalLevel, kLow); }},
        {kUsagePauseTrigger,     kAnalogLevel,  [&] { set(kPauseTriggerAnalogSource, u"ai0"); set(kPauseTriggerLevel, 1.0); set(kPauseTriggerActiveLevel, kBelowLevel); }},
        {kUsagePauseTrigger,     kAnalogWindow, [&] { set(kPauseTriggerWindowSource, u"ai0"); set(kPauseTriggerWindowBottom, 1.0); set(kPauseTriggerWindowTop, 3.0); set(kPauseTriggerWindowCondition, kWindowLevelInverted); }},
    };
    // clang-format on
    EXPECT_EQ(ask(kDeviceHasAnalogTrigger), model.hasComparator);
    for (const auto& kind : kinds) {
        SCOPED_TRACE(testing::Message() << "usage " << kind.usage << ", type " << kind.type);
        const bool isOffered = std::ranges::count(ask(kDeviceAITriggers), kind.usage) != 0;
        // Pause triggers are what the newer models lack; start and reference triggers are offered
        // by each model.
        EXPECT_EQ(isOffered, kind.usage != kUsagePauseTrigger || !model.isNewer);
        const bool isAnalog = kind.type != kDigitalEdge && kind.type != kDigitalLevel;
        const bool isReference = kind.usage == kUsageReferenceTrigger;
        useInputs(1, ask(kDeviceAIFastestSingleChannelRate));
        set(isReference                        ? kReferenceTriggerType
            : kind.usage == kUsageStartTrigger ? kStartTriggerType
                                               : kPauseTriggerType,
            kind.type);
        // The type by itself is refused, so there is nothing left to describe or run.
        if (!isOffered || (isAnalog && !model.hasComparator)) {
            EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
            continue;
        }
        kind.describeTrigger();
        if (isReference)
            set(kPreTriggerSamples, kBefore);
        board.setInput(0, 0.0);
        board.setLine(tLines::kPFI, 1, false);
        task->start(status);
        // A reference trigger needs its 8 earlier samples by then, for which 200 µs suffice from
        // 40 kHz upwards.
        time.advance(200 * kMicrosecond + 25);  // between two clocks
        // Nothing has met the trigger yet, so a task that is done here has ignored it.
        EXPECT_FALSE(isDoneWithin(0));
        board.setInput(0, 2.0);
        board.setLine(tLines::kPFI, 1, true);
        const tValues volts = read(*task);
        task->stop(status);
        EXPECT_EQ(status.code, 0) << describe();
        takeCode();
        EXPECT_EQ(volts.size(), kCount);
        // Samples below 1 V were taken before the step. A reference trigger keeps exactly 8 of
        // them; a start trigger or a pause lets none through.
        EXPECT_EQ(std::ranges::count_if(volts, [](f64 each) { return each < 1; }), isReference ? kBefore : 0);
    }
}

// One status goes through all calls, and keeps the warning of an early one.
TEST_P(EveryModel, DoesTheSameWhateverWarningItsCallerHolds) {
    // The board's constants are not the usual ones, so that volts tell whether they are in use.
    const auto store = [this](u32 address, const std::vector<u8>& bytes) {
        for (const u8 byte : bytes)
            board.setEEPROM(address++, byte);
    };
    if (model.isNewer) {
        store(160, {0x3D, 0xCC, 0xCC, 0xCD});  // ai0 begins at 0.1 V
        store(336, {0x42, 0xC8, 0, 0});        // ao0 at code 100
    } else if (model.outputs != 0) {
        store(82, std::vector<u8>(160, 0x90));  // the trims
    } else {
        store(78, std::vector<u8>(128, 0x90));
    }
    // Restarts the device, which makes the driver load the constants stored above, and collects
    // what the inputs and the output give with both mechanisms in one list. Two such lists can
    // then be compared as a whole.
    const auto runAll = [this] {
        restartDevice();
        tValues results;
        const f64 end = ask(kDeviceAIVoltageRanges).back();
        for (const i32 mechanism : {kDMA, kInterrupts}) {
            useInputs(model.inputs, 20'000);
            set(kAITransferMechanism, mechanism);
            set(kAIMinimum, -end);
            set(kAIMaximum, end);
            // Spreads the inputs over the range: with an end of 10 V, ai0 gets -9 V, ai1 -8 V and
            // so on.
            for (u32 input = 0; input < model.inputs; ++input)
                board.setInput(input, end * (0.1 * input - 0.9));
            set(kStartTriggerType, kDigitalEdge);
            set(kStartTriggerDigitalSource, u"PFI1");
            task->start(status);
            pulse(1);
            std::ranges::copy(read(*task, kCount, model.inputs), std::back_inserter(results));
            // Under the usual constants the first sample would be -0.9 of the range. A clear
            // distance from that proves that the stored ones are in use.
            EXPECT_GT(std::abs(results.at(0) / end + 0.9), 0.001);
            if (model.outputs == 0)
                continue;
            useOutput(100'000);
            set(kAOTransferMechanism, mechanism);
            startOutput();
            EXPECT_TRUE(isDoneWithin(kPatience));
            // The codes of the updates show the scaling, and the output's last level is added
            // behind them.
            for (const nSimulation::tUpdate& update : board.takeUpdates())
                results.push_back(update.code);
            results.push_back(board.getOutput(0));
        }
        task.reset();
        return results;
    };
    // A run that is stopped before its end leaves a warning in `status`, which the first pass of
    // `runAll` then carries through its calls.
    useInputs(1, 20'000);
    task->start(status);
    task->stop(status);
    ASSERT_EQ(status.code, kWarningStoppedEarly);
    task.reset();
    const tValues results = runAll();
    // Taking the code shows that the warning has survived the pass, and clears it, so that the
    // second pass runs without one.
    EXPECT_EQ(takeCode(), kWarningStoppedEarly);
    EXPECT_EQ(results, runAll());
    // Keeps two equally short lists from passing. For each of the two mechanisms there are the
    // samples of all inputs and, with outputs, the updates and one final level.
    EXPECT_EQ(results.size(), 2 * (kCount * model.inputs + (model.outputs != 0 ? kCount + 1 : 0)));
}

TEST_P(EveryModel, TakesInARunOnlyTheAttributesThatCanReachTheBoard) {
    using tIDs = std::vector<i32>;
    // Starts the task and answers the IDs that do not refuse a change with kStatusNotWhileRunning,
    // first among the task's own attributes and then among the channel's.
    const auto listTaken = [this](const tName& channel) {
        constexpr i32 kBehindAllIDs = 20'000;
        task->start(status);
        EXPECT_EQ(takeCode(), 0);
        tIDs taken;
        for (const tName& owner : {tName(), channel}) {
            for (i32 id = 1; id < kBehindAllIDs; ++id) {
                nKvExpert200::iAttribute* const attribute = task->findAttribute(id, owner, status);
                if (attribute == nullptr)
                    continue;
                // Each attribute gets back the value that it has just exported. That needs no
                // knowledge of its type and changes no setting.
                nKvBroker100::tBufferObjectWriter record;
                attribute->exportUserDesiredValue(record, status);
                nKvBroker100::tBufferObjectReader reader(record.getBytes());
                // The record begins with the ID, which has to be read off because the import
                // expects the value next.
                reader.readI32(&status.code);
                attribute->importUserDesiredValue(reader, status);
                // Another error counts as taken too, since the attribute has then looked at the
                // value instead of refusing because of the run.
                if (takeCode() != kStatusNotWhileRunning)
                    taken.push_back(id);
            }
        }
        task.reset();
        return taken;
    };
    useInputs(1, 20'000);
    EXPECT_EQ(listTaken(u"ai0"), tIDs{kPhysicalChannel});  // the one that it has already
    if (model.outputs != 0) {
        useOutput(1000);
        // An output needs its samples before `listTaken` starts it.
        task->write(tValues(kCount).data(), kCount, kPatience, status);
        EXPECT_EQ(listTaken(u"ao0"), (tIDs{kSampleClockRate, kAOGroundReference}));
    }
    if (model.hasClockedLines) {
        useClockedLines(kDigitalInput, u"PFI1");
        EXPECT_EQ(listTaken(u"lines"), tIDs());
    }
}

TEST_P(WithOutputs, PutsAWaveformOutAtItsFastestAndSlowestRate) {
    const f64 fastest = ask(kDeviceAOFastestRate), slowest = ask(kDeviceAOSlowestRate);
    EXPECT_EQ(std::ranges::count(ask(kDeviceAOSampleModes), kHardwareTimedSinglePoint),
              model.putsSinglePoints);
    useOutput(slowest);
    set(kSampleMode, kHardwareTimedSinglePoint);
    // Setting the mode already tells whether the model has it. The task is not started in this
    // mode.
    EXPECT_EQ(takeCode(), model.putsSinglePoints ? 0 : kStatusValueOutOfRange);
    for (const i32 mechanism : {kDMA, kInterrupts}) {
        EXPECT_EQ(std::ranges::count(ask(kDeviceAOTransferMechanisms), mechanism), 1);
        useOutput(fastest);
        set(kAOTransferMechanism, mechanism);
        startOutput();
        const std::vector<u64> times = finishOutput(*task);
        // kCount updates span kCount - 1 periods, and the whole span may be off by one unit of the
        // clock.
        EXPECT_NEAR(times.back() - times.front(), (kCount - 1) * kSecond / fastest, 1) << mechanism;
    }

    set(kSampleClockRate, slowest);
    startOutput();
    // One period and a second bring the update at the start and the next one. The third is still
    // to come, provided that the slowest period is longer than a second.
    time.advance(static_cast<u64>(kSecond / slowest) + kSecond);
    const std::vector<u64> times = getWaveform().check(board.takeUpdates());
    ASSERT_EQ(times.size(), 2u);
    EXPECT_NEAR(times[1] - times[0], kSecond / slowest, 1);
}

TEST_P(WithOutputs, EachOutputReachesBothLimits) {
    for (u32 output = 0; output < model.outputs; ++output) {
        task = makeTask();
        task->createChannel({}, widen("Dev1/ao" + std::to_string(output)), status);
        const tValues range = ask(kDeviceAOVoltageRanges);
        set(kAOMinimum, range.at(0));
        set(kAOMaximum, range.at(1));
        for (const f64 volts : range) {
            task->write(&volts, 1, kPatience, status);
            // Allows one code of a 20 V span and a hundredth more: with 16 bits about 0.31 mV.
            EXPECT_NEAR(board.getOutput(output), volts, std::ldexp(20.2, -ask(kDeviceAOResolution)));
        }
    }
}

TEST_P(EveryModel, DrivesAndReadsLinesAndTellsItsTemperature) {
    // The isolated models write on port1 and read on port0, so two ports are wired together. The
    // others connect the lower half of port0 with its upper half.
    useLines(model.isIsolated ? u"port1/line0:3" : u"port0/line0:3", kDigitalOutput);
    // Moved out of the rig, so that the output task lives on while `useLines` describes the input.
    const auto output = std::move(task);
    useLines(model.isIsolated ? u"port0/line0:3" : u"port0/line4:7", kDigitalInput);
    for (u32 line = 0; line < 4; ++line)
        if (model.isIsolated)
            board.connect(tLines::kPFI, 6 + line, tLines::kPFI, line);
        else
            board.connect(tLines::kPort, line, tLines::kPort, 4 + line);
    // In binary these are 0001, 0110 and 1000: each line is high once and low twice, so a line
    // that is stuck or misplaced shows.
    for (const f64 value : {1, 6, 8}) {
        output->write(&value, 1, kPatience, status);
        EXPECT_EQ(read(*task, 1), tValues{value});
    }

    board.setTemperature(41.5);
    EXPECT_NEAR(query<nKvCalMgr100::iCalibrationTemperature>().readTemperature(status), 41.5, 0.5);
}

TEST_P(EveryModel, RefusesWhatItLacks) {
    // Answers the code of creating one channel in a new task, so a refusal does not carry over to
    // the next name.
    const auto tryChannel = [&](const std::string& name) {
        task = makeTask();
        task->createChannel({}, widen("Dev1/" + name), status);
        return takeCode();
    };
    // Channels count from 0, so the number of inputs or outputs is the first index that does not
    // exist. For a model without outputs that is ao0.
    EXPECT_EQ(tryChannel("ai" + std::to_string(model.inputs)), kStatusNoSuchChannel);
    EXPECT_EQ(tryChannel("ao" + std::to_string(model.outputs)), kStatusNoSuchChannel);
    EXPECT_EQ(tryChannel("port3"), kStatusNoSuchChannel);
    EXPECT_EQ(tryChannel("freqout"), model.isNewer ? 0 : kStatusNoSuchChannel);

    useLines(u"port0/line0:3", kDigitalInput);
    ASSERT_EQ(status.code, 0) << describe();
    set(kSampleTimingType, kSampleClock);
    set(kSampleClockSource, u"PFI1");
    // Both the attributes and the commit write to `status`, so a model without clocked lines may
    // refuse at the first setting already.
    task->commit(status);
    EXPECT_EQ(takeCode(), model.hasClockedLines ? 0 : kStatusUnknownAttribute);

    useInputs(1, 20'000);
    set(kStartTriggerType, kDigitalEdge);
    set(kStartTriggerDigitalSource, u"ao/StartTrigger");
    task->commit(status);
    // With outputs the terminal exists but no path leads from it to the inputs; without them the
    // name itself is unknown.
    EXPECT_EQ(takeCode(), model.outputs != 0 ? kStatusNoRoute : kStatusNoSuchTerminal);

    useInputs(1, 20'000);
    set(kAIMaximum, ask(kDeviceAIVoltageRanges).back() * 1.25);
    task->verify(status);
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);

    // Either of the two channels alone has to be enough for the refusal, wherever it stands in the
    // list.
    for (const tName scanned : {u"ai0", u"ai1"}) {  // by an accessory
        useInputs(2, 20'000);
        nKvExpert200::iChannelExpert& channel = *task->getChannelExpert(scanned, status);
        nKvExpert200::queryTowardsParent<nKvCond100::iSynchronousScanningProtocol>(channel, status)
            ->setScanned(true, {}, {}, status);
        task->start(status);
        EXPECT_EQ(takeCode(), kStatusNoSuchItem);
    }

    // Beyond its rate a converter may still work, so that is a warning; but sample clocks end at 10 MHz.
    const f64 tooFast = 2 * ask(kDeviceAIFastestMultiChannelRate);
    useInputs(model.inputs, tooFast);
    task->verify(status);
    EXPECT_EQ(takeCode(), tooFast > 10e6 ? kStatusValueOutOfRange : kWarningRateTooHigh);
}

}  // namespace
}  // namespace nTest
