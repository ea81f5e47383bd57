// Each allocation is refused once: of a board's start, of a task's compile and commit, and of the beginning
// of a self-calibration. The caller is told, nothing stays behind, and the next try works.
#include <optional>
#include <string>

#include "kvroute2p/routing.h"
#include "kvvaror/access/driverControls.h"
#include "support/heldBlocks.h"
#include "support/probes.h"
#include "support/refusals.h"
#include "support/tDriftedBoard.h"
#include "support/tDriftedOlderBoard.h"
#include "support/tUseTest.h"

namespace nTest {
namespace {

using nKvRt120::tDriverBroker;
using nSimulation::tLines;

// Takes all resources and all routes of a device, and gives them back.
tStatus2 reserveAll(const nKvBroker100::tGUID& guid) {
    tStatus2 status;
    nKvRt100::tResourcePool* const root = nKvRt100::tResourcePool::instance(status);
    root->reserveResource(nKvRt100::tGUIDIdentifier(guid), nullptr, status);
    nKvRoute210::tPoolOfRoutingPools::reserveAll(guid, status);
    nKvRoute210::tPoolOfRoutingPools::releaseAll(guid, status);
    root->releaseResource(nKvRt100::tGUIDIdentifier(guid), nullptr, status);
    return status;
}

// ---- Boards

class BoardShortOfMemory : public testing::TestWithParam<tModel>, public tEEPROMRig {
  protected:
    // The name is so long that each copy of it needs memory.
    BoardShortOfMemory() : tEEPROMRig({GetParam(), "a-target-with-a-long-name"}) {
        EXPECT_EQ(start(), 0);
        nKvRt100::tFixedSizeControlParameterBlock id(sizeof(u32), status);
        tDriverBroker::controlDriver(kGUID, "", nSylR100::kDriverGetDeviceID, nullptr, &id, status);
        const std::string driver = isOlder ? "nSylR100::tDriver" : "nSylR100::tTarselSylvarDriver";
        drivers = {kGUID,  id.readU32(&status.code), setup.host,
                   driver, driver + "Initializer",   driver + "Client"};
    }

    void expectToAcquire() {
        nKvHostSim::tHostScope there(setup.host);
        const nSylRLP100::tScaledRange& range = nSylRLP100::k10V;
        nAcquisition::tAcquisition task(descriptor, kGUID, {.range = range, .rate = 100'000, .scans = 10},
                                        status);
        board->setInput(0, 5);
        task.start(status);
        i16 samples[10]{};
        EXPECT_EQ(task.read(samples, 10, 1000, status), 10u);
        EXPECT_NEAR(samples[9], 1 << (descriptor.aiRecord->converter->parameters->resolution - 2), 200);
        EXPECT_EQ(takeCode(), 0);
    }

    // An older board's initialiser leaves it to the driver to tell of a failure, to everybody who wants the
    // board. Of a worker thread's failure it keeps the code alone.
    bool refuseToStart(u64 granted) {
        const auto told = refuse(granted, [&](tStatus2& own) { tDriverBroker::startDevice(drivers, own); });
        if (told && isOlder && told->code == 0) {
            const i32 kept = reserveAll(kGUID).code;
            keptOfWorkers += kept == kStatusInconsistent;
            EXPECT_TRUE(kept == kStatusNoMemory || kept == kStatusInconsistent)
                << kept << " after " << granted;
        } else if (told) {
            EXPECT_TRUE(isLackOfMemory(*told)) << granted;
        }
        return told.has_value();
    }
    void switchOff() {
        tDriverBroker::stopDevice(kGUID, status);
        board->coldStart();
    }

    const bool isOlder = descriptor.qrtRecord != nullptr;
    u32 keptOfWorkers = 0;
    nKvRt120::tDeviceDrivers drivers;
};

INSTANTIATE_TEST_SUITE_P(, BoardShortOfMemory, testing::Values(tModel::kR754, tModel::kR745));

// With its initialiser, which loads images and constants.
TEST_P(BoardShortOfMemory, AStartSaysSoAndTheNextWorks) {
    const tBytes constants = getStoredCalibration();
    switchOff();
    const i64 held = countHeldBlocks();
    for (u64 granted = 0; !HasFailure() && refuseToStart(granted); ++granted) {
        switchOff();
        EXPECT_EQ(countHeldBlocks(), held) << granted;
    }
    EXPECT_EQ(verify(), 0);
    EXPECT_EQ(getStoredCalibration(), constants);
    expectToAcquire();

    // A rebuild makes the same threads, and tells its caller where it failed.
    u32 ofWorkers = 0;
    const auto rebuild = [&](tStatus2& own) {
        tDriverBroker::controlDriver(kGUID, "", nSylR100::kDriverRebuild, nullptr, nullptr, own);
    };
    for (u64 granted = 0; const auto told = refuse(granted, rebuild); ++granted) {
        ASSERT_TRUE(isLackOfMemory(*told)) << granted;
        ofWorkers += told->code == kStatusInconsistent;
    }
    EXPECT_EQ(keptOfWorkers, isOlder ? ofWorkers : 0);
    expectToAcquire();
}

// Until it has taken all that it needs and has measured for a while. Each try gets further than the one
// before, and the last to its end.
template <class DriftedBoard>
void refuseToSelfCalibration(DriftedBoard& rig) {
    constexpr u64 kUnderWay = 100 * kMillisecond;
    const auto countWithoutBoard = [&] {
        rig.client.reset();
        rig.remove();
        const i64 held = countHeldBlocks();
        rig.restart();
        return held;
    };
    EXPECT_EQ(rig.selfCalibrate(), 0);  // what the framework makes once in a process
    rig.drift();
    const i64 held = countWithoutBoard();
    for (u64 granted = 0, lasted = 0; lasted < kUnderWay && !testing::Test::HasFailure(); ++granted) {
        const u64 begin = tPlatformClock::now();
        const auto told = refuse(granted, [&](tStatus2& own) { rig.manager->selfCalibrate(own); });
        lasted = tPlatformClock::now() - begin;
        EXPECT_EQ(told.value().code, kStatusNoMemory) << granted;
        EXPECT_EQ(reserveAll(rig.kGUID).code, 0) << granted;
    }
    rig.expectChipUntouched();
    EXPECT_EQ(rig.selfCalibrate(), 0);
    EXPECT_EQ(countWithoutBoard(), held);
}

TEST(SelfCalibrationShortOfMemory, OfANewerBoard) {
    tDriftedBoard rig({tModel::kR754});
    refuseToSelfCalibration(rig);
    EXPECT_LT(rig.getInputError(), 1);
    EXPECT_LT(rig.getOutputError(), 1);
}

TEST(SelfCalibrationShortOfMemory, OfAnOlderBoard) {
    tDriftedOlderBoard rig(tModel::kR740);
    refuseToSelfCalibration(rig);
    rig.expectCalibrated();
}

// ---- Tasks

class TaskShortOfMemory : public tUseTest {
  protected:
    // Each refusal meets a new task, whose next try is then run.
    void refuseEach(void (tTask::*step)(tStatus2&)) {
        const bool isCommit = step == &tTask::commit;
        describeAnew();
        expectToWork();
        const i64 held = endTask(isCommit);
        for (u64 granted = 0; !HasFailure(); ++granted) {
            describeAnew();
            if (isCommit)
                task->verify(status);
            if (const auto told = refuse(granted, [&](tStatus2& own) { (*task.*step)(own); }))
                EXPECT_EQ(told->code, kStatusNoMemory) << granted;
            else
                break;
            expectToWork();
            EXPECT_EQ(endTask(isCommit), held) << granted;
        }
    }

    void expectToWork() {
        level_ = level_ == 5 ? 2 : 5;
        std::vector<f64> values(count * (use.kind == kVoltsIn ? 2 : 1), isOutput ? level_ : -1);
        board.setInput(1, level_);
        for (u32 line = 0; line < 4 && use.kind == kLinesIn; ++line)
            board.setLine(tLines::kPort, line, (level_ >> line & 1) != 0);
        if (isOutput)
            task->write(values.data(), count, kPatience, status);
        task->start(status);
        clockLines();
        if (use.kind == kVoltsOut && use.mechanism != kOnDemandOnly)
            task->waitUntilDone(kPatience, status);
        if (use.kind == kVoltsIn || use.kind == kLinesIn)
            task->read(values.data(), count, kPatience, status);
        EXPECT_NEAR(use.kind == kVoltsOut   ? board.getOutput(0)
                    : use.kind == kLinesOut ? getLines()
                    : use.kind == kPulses   ? countPulses(level_ * 100 * kMicrosecond)
                                            : values.back(),
                    level_, 0.02);
        task->unreserve(status);
        EXPECT_EQ(takeCode(), 0);
    }

  private:
    // Answers the blocks that are held afterwards. Some memory is asked for by a board's first commit alone,
    // so one kind of task gets a new driver each time.
    i64 endTask(bool isCommit) {
        task.reset();
        EXPECT_EQ(reserveAll(device.getGUID()).code, 0);
        if (!isCommit || use.kind != kVoltsIn || use.mechanism != kInterrupts)
            return countHeldBlocks();
        EXPECT_EQ(device.remove(), 0u);
        const i64 held = countHeldBlocks();
        device.insert(status);
        return held;
    }
    f64 getLines() {
        const u32 levels = getLineLevels(board, tLines::kPort, 4);
        board.takeDigitalOutput();
        return levels;
    }
    f64 countPulses(u64 duration) {
        board.takePulses(tLines::kPFI, 7);
        time.advance(duration);
        return board.takePulses(tLines::kPFI, 7);
    }

    u32 level_ = 0;
};

INSTANTIATE_TEST_SUITE_P(, TaskShortOfMemory, testing::ValuesIn(kUses), testing::PrintToStringParamName());

TEST_P(TaskShortOfMemory, Compile) {
    refuseEach(&tTask::verify);
}

TEST_P(TaskShortOfMemory, Commit) {
    refuseEach(&tTask::commit);
}

}  // namespace
}  // namespace nTest
