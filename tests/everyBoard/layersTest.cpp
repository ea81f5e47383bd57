// Where the layers meet: tasks with each other, with a second board, with calibration and with the client.
#include <cmath>
#include <numeric>

#include "everyBoard/tModelRig.h"
#include "kvtaskp/calibration.h"
#include "support/tShortBursts.h"

namespace nTest {
namespace {

using nAcquisition::tSimulatedDevice;
using nKvRt100::iDriverClientCompatibilityAdapter;

// The output waits for an edge on a trigger line that the input's start drives. The output is
// therefore started first, and the loop below stands in for a wire from output 0 to input 0.
TEST_P(WithOutputs, AnInputThatIsWiredToTheOutputGivesItsWaveformBack) {
    tValues sine;
    for (u32 update = 0; update < kCount; ++update)
        sine.push_back(4 * std::sin(update + 1.0));
    // The input's start starts the output, over a trigger line, and it samples in the middle of each update.
    const tName line = widen(triggerLine(1).name);
    useOutput(20'000);
    set(kStartTriggerType, kDigitalEdge);
    set(kStartTriggerDigitalSource, line);
    // The output must be armed before the input starts, or it would miss its edge. It is then
    // moved out of `task`, because the input task takes that place.
    startWith(sine);
    const auto output = std::move(task);
    useInputs(1, 20'000);
    set(kStartTriggerDestinations, tNames{line});
    set(kStartTriggerDelayUnits, kInSampleClockPeriods);
    set(kStartTriggerDelay, 0.5);
    task->start(status);
    // At 20 kHz an update lasts 50 us, so five steps of 10 us cover one. The input samples 25 us
    // into an update, by which time the copied voltage has settled on it. A lagging converter
    // needs the extra rounds.
    for (u32 step = 0; step < 5 * (kCount + model.lag); ++step) {  // the wire
        time.advance(10 * kMicrosecond);
        board.setInput(0, board.getOutput(0));
    }
    const tValues volts = read(*task);
    ASSERT_EQ(volts.size(), kCount) << describe();
    // The coarser of the two converters sets the tolerance: with 12 bits it is 20.2 / 4096, about
    // 4.9 mV.
    const f64 oneCode = std::ldexp(20.2, -std::min(ask(kDeviceAIResolution), ask(kDeviceAOResolution)));
    for (u32 scan = 0; scan < kCount; ++scan)
        EXPECT_NEAR(volts[scan], sine[scan], oneCode) << scan;
    EXPECT_EQ(output->waitUntilDone(kPatience, status), 1u);
}

// The second board is of the other generation. Both see the same rising voltage.
TEST_P(EveryModel, SharesItsStartAndItsClockWithASecondBoard) {
    constexpr u32 kStartLine = 2, kClockLine = 5;
    constexpr u64 kPeriod = 50 * kMicrosecond;
    constexpr f64 kStep = 0.05;  // volts in a period
    const bool isPXI = model.name.starts_with("PXI");
    tSimulatedDevice second(
        findSimulatedBoard(model.isNewer ? (isPXI ? "PXI-R773" : "PCI-R773") : (isPXI ? "R754" : "R784")),
        status);
    const tName startLine = widen(triggerLine(kStartLine).name),
                clockLine = widen(triggerLine(kClockLine).name);

    for (const bool isLeader : {true, false}) {
        SCOPED_TRACE(isLeader ? "leads" : "follows");
        // Pulses always travel from the leader's board to the follower's, so only these two
        // references change between the passes.
        nSimulation::tBoard& from = isLeader ? board : second.getBoard();
        nSimulation::tBoard& to = isLeader ? second.getBoard() : board;
        // A follower whose converter lags needs so many clocks more.
        const u32 leaderScans = kCount + (isLeader ? 0 : model.lag);

        // The follower is started first, on the other board, so that it is already waiting when
        // the leader's start pulse arrives.
        deviceName = isLeader ? "Dev2" : "Dev1";
        useInputs(1, f64{kSecond} / kPeriod);
        set(kSampleClockSource, clockLine);
        set(kStartTriggerType, kDigitalEdge);
        set(kStartTriggerDigitalSource, startLine);
        task->start(status);
        const auto follower = std::move(task);
        const auto sendPulse = [&](u32 line) {
            for (const bool level : {true, false})
                to.setLine(tLines::kTrigger, line, level);
        };
        sendPulse(kClockLine);  // before the start it counts for nothing

        deviceName = isLeader ? "Dev1" : "Dev2";
        useInputs(1, f64{kSecond} / kPeriod, leaderScans);
        set(kSampleClockDestinations, tNames{clockLine});
        set(kStartTriggerDestinations, tNames{startLine});
        // Time may pass inside `start`, so an edge says when the first scan is.
        set(kStartTriggerType, kDigitalEdge);
        set(kStartTriggerDigitalSource, u"PFI1");
        task->start(status);
        time.advance(kPeriod);
        // Pulses counted up to here are dropped, so the loop carries over only those that follow
        // the edge on PFI1.
        for (const u32 line : {kStartLine, kClockLine})
            from.takePulses(tLines::kTrigger, line);
        from.setInput(0, 0);
        for (const bool level : {true, false})
            from.setLine(tLines::kPFI, 1, level);
        // The cable: simulated boards know nothing of each other, so the pulses are carried over in steps.
        for (u32 step = 0; step < 2 * (kCount + model.lag); ++step) {
            // Two steps make one period, since each step advances time by two quarters. Scan 3
            // falls on step 6, where the input is 6 * 0.05 / 2 = 0.15 V, which is 3 * kStep.
            for (nSimulation::tBoard* const each : {&from, &to})
                each->setInput(0, step * kStep / 2);
            // The start line goes first: a clock pulse that reached the follower before its start
            // would not count, and its record would be one scan short.
            for (const u32 line : {kStartLine, kClockLine}) {
                time.advance(kPeriod / 4);
                for (u64 pulses = from.takePulses(tLines::kTrigger, line); pulses > 0; --pulses)
                    sendPulse(line);
            }
        }
        const tValues led = read(*task), followed = read(*follower);
        ASSERT_EQ(followed.size(), kCount) << describe();
        for (u32 scan = 0; scan < kCount; ++scan) {
            // The tolerance is 5 mV and neighbouring scans differ by 50 mV, so a record shifted by
            // a single scan fails.
            EXPECT_NEAR(led.at(scan), scan * kStep, kStep / 10) << scan;
            EXPECT_NEAR(followed[scan], scan * kStep, kStep / 10) << scan;
        }
        task.reset();
    }
}

TEST_P(EveryModel, IsResetDisabledAndEnabledBetweenTasks) {
    auto& adapter = query<iDriverClientCompatibilityAdapter>();
    // Arms the task in `task` without triggering it. PFI7 carries its sample clock, so that the
    // pulses there show whether it really ran.
    const auto startRecord = [&] {
        board.setInput(0, 2.5);
        set(kStartTriggerType, kDigitalEdge);
        set(kStartTriggerDigitalSource, u"PFI1");
        set(kSampleClockDestinations, tNames{u"PFI7"});
        task->start(status);
    };
    // Needs a record that startRecord has armed. It ends with unreserve, which keeps the task for
    // a later start while others use the board.
    const auto expectRecord = [&] {
        pulse(1);
        const tValues volts = read(*task);
        ASSERT_EQ(volts.size(), kCount) << describe();
        for (const f64 each : volts)
            ASSERT_NEAR(each, 2.5, 0.001);
        EXPECT_EQ(takePulses(pfi(7)), kCount + model.lag);
        task->unreserve(status);
    };
    const auto expectAllWorks = [&] {
        startRecord();  // the task from before
        expectRecord();
        // The input task is set aside because useOutput and useClockedLines put their own into
        // `task`. It comes back below, so the next startRecord works on the same one.
        auto input = std::move(task);
        if (model.outputs != 0) {
            useOutput(100'000);
            startOutput();
            finishOutput(*task);
        }
        if (model.hasClockedLines) {
            useClockedLines(kDigitalInput, u"PFI1");
            board.setLine(tLines::kPort, 5, true);
            task->start(status);
            pulse(1, kCount);
            EXPECT_EQ(read(*task), tValues(kCount, 2));
        }
        task = std::move(input);
        ASSERT_EQ(status.code, 0) << describe();
    };

    useInputs(1, 100'000);
    startRecord();
    // A started task holds the board, so disabling is refused, and the record it was waiting for
    // still comes out whole.
    adapter.disable(status);
    EXPECT_EQ(takeCode(), kStatusHeldByOther);
    adapter.enable(status);
    EXPECT_EQ(takeCode(), 0);
    expectRecord();

    client->reset(status);
    expectAllWorks();

    // A reset is the way out of everything: it ends a running task, which says so and can start again.
    startRecord();
    client->reset(status);
    EXPECT_EQ(takeCode(), 0);
    // After the reset an edge must start nothing: no clock pulses appear on PFI7 and the read
    // brings no samples, only the cancellation.
    pulse(1);
    EXPECT_EQ(takePulses(pfi(7)), 0u);
    EXPECT_TRUE(read(*task).empty());
    EXPECT_EQ(takeCode(), kStatusCancelled);
    // The cancelled task has to be aborted before expectAllWorks starts it again.
    task->abort(status);
    expectAllWorks();

    // Nothing is running now, so disabling succeeds. The start that follows fails until the device
    // is enabled, and then the same task works again.
    adapter.disable(status);
    ASSERT_EQ(status.code, 0) << describe();
    startRecord();
    EXPECT_EQ(takeCode(), kStatusResourceGone);
    adapter.enable(status);
    expectAllWorks();
}

struct Drifted : tModelRig {
    tShortBursts shortBursts;
};
INSTANTIATE_TEST_SUITE_P(, Drifted, testing::ValuesIn(kModels), nameOfRow);

TEST_P(Drifted, ReadsWrongVoltsUntilItHasCalibratedItself) {
    constexpr u32 kScans = 1000;
    const f64 end = std::min(10.0, ask(kDeviceAIVoltageRanges).back()), level = 0.7 * end;
    // Averages the scans and expresses the distance from `level` in codes. With 16 bits and a
    // range of 10 V either way, one code is 20 / 65536, about 0.3 mV. The task is dropped before
    // returning, so none is left when the calibration begins.
    const auto getErrorInCodes = [&] {
        useInputs(1, 100'000, kScans);
        set(kAIMinimum, -end);
        set(kAIMaximum, end);
        const tValues volts = read(*task, kScans);
        task.reset();
        return std::ldexp(std::reduce(volts.begin(), volts.end()) / kScans - level,
                          ask(kDeviceAIResolution)) /
               (2 * end);
    };
    // With dither the readings spread over neighbouring codes, so the mean of 1000 scans can
    // resolve less than one code.
    board.setDither(true);
    board.setRangeError(0, end, 0.004, 8);
    board.setInput(0, level);
    EXPECT_GT(getErrorInCodes(), 10);
    query<nKvCalMgr100::iCalibrationManagerBroker>().getCalibrationManager(status)->selfCalibrate(status);
    EXPECT_NEAR(getErrorInCodes(), 0, model.accuracy);
    // The correction has to outlast a reset of the device, hence the third measurement.
    client->reset(status);
    EXPECT_NEAR(getErrorInCodes(), 0, model.accuracy);
}

}  // namespace
}  // namespace nTest
