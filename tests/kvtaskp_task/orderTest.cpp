// What a task asks of its experts and supervisors, and in which order.
#include <gtest/gtest.h>

#include <cmath>

#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp_task/scriptedExperts.h"
#include "kvtaskp_task/task.h"
#include "support/allocations.h"
#include "support/tStatusHolder.h"
#include "support/tWorker.h"

namespace nScripted {
namespace {

using namespace nKvAttributes;

// Gives each test one task on the unnamed host and two devices with scripted experts behind them.
// `script` is a global that outlives a test, so the constructor clears it. The destructor expects
// a clean status, so a test has to take every error it provokes with takeCode() or it fails at its
// end.
class ScriptedTask : public testing::Test, public tStatusHolder {
  protected:
    ScriptedTask() {
        script = {};
        // Dev1 has the letter A and Dev2 the letter Z; these letters begin the journal entries.
        // The accessory B is put on board A below, which is what lets "Dev1/ao2" run through more
        // than one device.
        for (const auto& [letter, name] : {std::pair('A', u"Dev1"), std::pair('Z', u"Dev2")})
            nKelm100::addDevice({.hostName = u"",
                                 .guid = getGUID(letter),
                                 .name = name,
                                 .channelSupplier = u"nScripted::tChannels",
                                 .channelMapper = u"nScripted::tChannels"},
                                status);
        nKelm100::addAccessory({.board = getGUID('A'), .accessory = getGUID('B'), .entry = getGUID('C')},
                               status);
    }
    ~ScriptedTask() override {
        // The task goes while the scripted classes and the stores still exist. Only after that can
        // the supervisor count say whether the task gave back what it had built, and only then are
        // the stores emptied for the next test.
        task.reset();
        EXPECT_EQ(status.code, 0);
        EXPECT_EQ(script.supervisors, 0u);
        nKelm100::clearStores();
    }

    void create(const tName& physicalChannel) { task->createChannel({}, physicalChannel, status); }
    // What the step asks for when `failing` fails.
    std::string fail(const char* failing, const std::function<void()>& step) {
        // Entries of earlier steps are dropped, so the returned text belongs to this step alone.
        script.take();
        script.failing = failing;
        step();
        script.failing.clear();
        EXPECT_EQ(takeCode(), kScriptedFailure);
        return script.take();
    }

    // Declared ahead of `task`, so the classes are there before the task is constructed and go
    // after it is destroyed. The experts are looked up by these names.
    const nKvBroker100::tClassImplementation classes[3]{
        KV_CLASS(nScripted::tChannels), KV_CLASS(nScripted::tExpert), KV_CLASS(nScripted::tSupervisor)};
    // Optional, so that a test can end the task early and read the closing entries, or put a task
    // for another host in its place.
    std::optional<tTask> task{std::in_place, u"", status};
};

TEST_F(ScriptedTask, AChainOfExpertsLivesInOrder) {
    // ao2 maps to the levels A, B and C, so three experts are made from the board outwards. The
    // request for the channel then takes the opposite way: C passes it to B and B to A, which
    // builds it.
    create(u"Dev1/ao2");
    EXPECT_EQ(script.take(),
              "A.initialize B.initialize B.parent A.child C.initialize C.parent B.child "
              "C.create B.create A.create ");
    // ao0 lies on the board itself and expert A exists already, so one entry is enough.
    create(u"Dev1/ao0");
    EXPECT_EQ(script.take(), "A.create ");
    task->start(status);
    // The numbers are control codes. Code 1 comes from addCommitControlOperations() and goes to
    // the whole chain first. 4100 and 2 are arm and start, which an expert adds together, so A is
    // started before B is armed.
    EXPECT_EQ(script.take(),
              "A.channels B.channels C.channels A.timing A.compile B.compile C.compile "
              "A.deploy B.deploy C.deploy A.1 B.1 C.1 A.4100 A.2 B.4100 B.2 C.4100 C.2 ");
    task.reset();
    // The end runs from the accessories back to the board: stop and disarm (3, 4101) for C, B and
    // A, then uncommit (4), then the release of the supervisors, and the experts last.
    EXPECT_EQ(
        script.take(),
        "C.3 C.4101 B.3 B.4101 A.3 A.4101 C.4 B.4 A.4 C.release B.release A.release C.end B.end A.end ");
}

// One that has seen the last run and is held up before it waits for its clock. It would keep the start out.
TEST_F(ScriptedTask, AReservationBeginsWhenNoThreadIsLeftAtTheLastRunsClock) {
    const nKvHostSim::tVirtualTime time;
    create(u"Dev1/ao0");
    task->start(status);
    // The hook runs before the expert notes its wait, so "A.wait" marks the end of the wait and
    // not its beginning. The late thread enters at about 0 and stays until 20, while this one
    // unreserves at 1.
    script.whileWaiting = [] { tThreadUtility::sleep(20); };
    const tWorker late([&] {
        // A status of its own keeps the result of the late wait out of the fixture's status, which
        // the main thread is using at the same time.
        tStatus2 dropped;
        u32 isLate = 0;
        task->waitForNextSampleClock(1, isLate, dropped);
    });
    tThreadUtility::sleep(1);
    task->unreserve(status);
    script.take();
    task->start(status);
    // "A.wait" stands before "A.1": the new start held back until the late thread had left the old
    // run's clock.
    EXPECT_EQ(script.take(), "A.wait A.1 A.4100 A.2 ");
}

// The wait fails when the board's part of the run is over, but the task's is not.
TEST_F(ScriptedTask, AWaitForTheClockIsCancelledFromTheBeginningOfTheEnd) {
    const nKvHostSim::tVirtualTime time;
    create(u"Dev1/ao0");
    // The wait fails at about 20, while the stop or abort that began at 1 is held up until 41 at
    // least. The failure therefore falls into the time when the end has begun but is not complete,
    // and the waiter must get kStatusCancelled in place of kScriptedFailure.
    script.whileWaiting = [] { tThreadUtility::sleep(20); };
    script.whileEnding = [] { tThreadUtility::sleep(40); };
    for (const auto end : {&tTask::stop, &tTask::abort}) {
        task->start(status);
        script.failing = "A.wait";
        i32 code = 0;
        {
            // The inner block destroys the worker before `code` is compared; the check counts on
            // that to have ended its thread.
            const tWorker waiter([&] {
                tStatus2 own;
                u32 isLate = 0;
                task->waitForNextSampleClock(1, isLate, own);
                code = own.code;
            });
            tThreadUtility::sleep(1);
            ((*task).*end)(status);
        }
        EXPECT_EQ(code, kStatusCancelled);
    }
    script.whileEnding = {};
}

TEST_F(ScriptedTask, AFailureInTheMiddleOfAChainLeavesNothingOfANewBoard) {
    // C is never made, because the chain breaks off at B. The two experts that exist end in
    // reverse order.
    EXPECT_EQ(fail("B.initialize", [&] { create(u"Dev1/ao2"); }), "A.initialize B.initialize B.end A.end ");
    // Here the whole chain was initialized. C passes the request to B, B fails, and A is not
    // asked, but all three go because the board had no earlier channel.
    EXPECT_TRUE(fail("B.create", [&] { create(u"Dev1/ao2"); }).ends_with("B.create C.end B.end A.end "));
    task->verify(status);
    EXPECT_EQ(takeCode(), kStatusInconsistent);

    create(u"Dev1/ao2");
    // B's failure keeps C from being compiled and leaves the task edited. The next start therefore
    // begins again with the analysis and does not rely on A's finished part.
    EXPECT_EQ(fail("B.compile", [&] { task->verify(status); }),
              "A.channels B.channels C.channels A.timing A.compile B.compile ");
    EXPECT_EQ(task->getState(), tTask::kEdited);
    task->start(status);
    EXPECT_TRUE(script.take().starts_with("A.channels "));
}

TEST_F(ScriptedTask, ExpertsWithoutChannelsRestAndGoWithTheirBoard) {
    create(u"Dev1/ao0");
    create(u"Dev2/ao0");
    // This board already has ao0, so the failed ao2 leaves the experts B and C in place, unlike on
    // a new board. They have no channel, and the reservation below passes them over.
    fail("B.create", [&] { create(u"Dev1/ao2"); });
    task->reserve(status);
    EXPECT_EQ(script.take(),
              "A.channels Z.channels A.timing Z.timing A.compile Z.compile A.deploy Z.deploy ");
    // The name differs from the created one in case only and still finds the channel. As it was
    // the last on Dev1, the reservation is given up, then A, B and C go; Dev2 stays and can be
    // reserved alone.
    task->removeChannel(u"dev1/AO0", status);
    EXPECT_EQ(script.take(), "Z.release A.release A.disable C.end B.end A.end ");
    task->reserve(status);
    EXPECT_EQ(script.supervisors, 1u);
}

TEST_F(ScriptedTask, TheRuntimeGetsTheBlocksAsTheyWereLastFiled) {
    create(u"Dev1/ao0");
    create(u"Dev2/ao0");
    task->reserve(status);
    // Both sizes are compiled, but verify does not deploy. The first reservation deployed 1 and 1,
    // the second deploys 1 for A and 6 for Z, and the 5 never reaches the runtime.
    for (const u32 size : {5, 6}) {  // of the newest expert
        task->setAttribute(kOutputBufferSize, size, status);
        task->verify(status);
    }
    task->reserve(status);
    EXPECT_EQ(std::exchange(script.deployed, {}), (std::vector<u32>{1, 1, 1, 6}));

    // A size of 0 makes the expert of Dev2 withdraw its block, so one supervisor is left after the
    // reservation.
    task->setAttribute(kOutputBufferSize, 0, status);
    task->reserve(status);
    EXPECT_EQ(script.supervisors, 1u);
    task->setAttribute(kOutputBufferSize, 7, status);
    // A failed deployment leaves no supervisor at all. The next reservation has to build both
    // anew, hence the values 1 and 7.
    fail("A.deploy", [&] { task->reserve(status); });
    EXPECT_EQ(script.supervisors, 0u);
    script.deployed.clear();
    task->reserve(status);
    EXPECT_EQ(script.deployed, (std::vector<u32>{1, 7}));
}

TEST_F(ScriptedTask, AValueThatComesDuringACompileCountsAtTheNext) {
    create(u"Dev1/ao0");
    std::optional<tWorker> owner;
    // The expert calls this after it has read its size, so the 7 from the other thread is too late
    // for the compile in progress. The sleep gives that thread time to arrive while the compile is
    // still running.
    script.whileCompiling = [&] {
        script.whileCompiling = nullptr;
        owner.emplace([&] { task->setAttribute(kOutputBufferSize, 7, status); });
        tThreadUtility::sleep(20);
    };
    // The other thread reports to `status`, so the commit needs a separate one.
    tStatus2 feeding;
    task->commit(feeding);
    owner.reset();
    EXPECT_EQ(feeding.code, 0);
    EXPECT_EQ(task->getAttribute(kOutputBufferSize, {}, status), 7u);
    task->commit(status);
    EXPECT_EQ(script.deployed.back(), 7u);
}

TEST_F(ScriptedTask, OnlyABlockThatWasAddedCanBeUpdated) {
    tSettings block;
    // An allocated ID is not yet a block, so the update that follows finds nothing to change.
    block.setRuntimePrimitiveID(task->allocatePrimitiveID(status), status);
    task->updatePrimitiveSettings(block, {}, 0, status);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
    {
        // The limit makes the addition run out of memory. The block still counts as added
        // afterwards: the update is accepted, and the reservation builds two supervisors, one for
        // the block and one for Dev1.
        const nKvHostSim::tAllocationLimit noClone(1);
        task->addPrimitiveSettings(block, "nScripted::tSupervisor", {}, status);
    }
    EXPECT_EQ(takeCode(), kStatusNoMemory);
    task->updatePrimitiveSettings(block, {}, 0, status);
    create(u"Dev1/ao0");
    task->reserve(status);
    EXPECT_EQ(script.supervisors, 2u);

    task->releasePrimitiveID(block.getRuntimePrimitiveID(status), status);
    task->updatePrimitiveSettings(block, {}, 0, status);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
}

TEST_F(ScriptedTask, AFailedStartOrStopLeavesNothingActive) {
    create(u"Dev1/ao0");
    create(u"Dev2/ao0");
    // With the commit done beforehand, the failing step shows nothing but the start itself.
    task->commit(status);
    // Z fails when it is armed and never gets its start code, while A is already started. Both are
    // cancelled in reverse order and the task falls back to reserved, which is why the next start
    // sends code 1 again.
    EXPECT_EQ(fail("Z.4100", [&] { task->start(status); }), "A.4100 A.2 Z.4100 Z.cancel A.cancel ");
    EXPECT_EQ(task->getState(), tTask::kReserved);
    task->start(status);
    EXPECT_EQ(script.take(), "A.1 Z.1 A.4100 A.2 Z.4100 Z.2 ");
    // A failing stop does not break off: Z is still disarmed and A still stopped, and both are
    // cancelled after that.
    EXPECT_EQ(fail("Z.3", [&] { task->stop(status); }), "Z.3 Z.4101 A.3 A.4101 Z.cancel A.cancel ");
    task->start(status);
    EXPECT_EQ(task->getState(), tTask::kRunning);
}

TEST_F(ScriptedTask, ARunningTaskTakesWhatAStrategyBringsToTheHardware) {
    create(u"Dev1/ao0");
    task->setAttribute(kSampleClockRate, 2000, status);
    task->start(status);
    EXPECT_EQ(script.take().find("A.257"), std::string::npos);
    // During a run the new rate goes straight to the supervisor as code 257, sent by
    // tExpert::commit(). Set before the start, as above, it causes no such code. If the code
    // fails, the old 3000 stays and the run goes on.
    task->setAttribute(kSampleClockRate, 3000, status);
    EXPECT_EQ(script.take(), "A.257 ");
    EXPECT_EQ(fail("A.257", [&] { task->setAttribute(kSampleClockRate, 4000, status); }), "A.257 ");
    EXPECT_EQ(task->getAttribute(kSampleClockRate, {}, status), 3000);
    EXPECT_EQ(task->getState(), tTask::kRunning);
    task->stop(status);
    EXPECT_EQ(task->getState(), tTask::kEdited);
}

TEST_F(ScriptedTask, AWriteIsScaledWholeOrNotAtAll) {
    create(u"Dev1/ao2");
    create(u"Dev1/ao0");
    // Room for the largest write below, 3 * 20,001 = 60,003 codes, so that recording them does not
    // allocate while allocations are counted.
    script.written.reserve(100'000);
    // Two values per scan in the order of creation: ao2, then ao0. A frame has three codes, of
    // which ao2 is number 2 and ao0 number 0; the code of ao1 stays 0. 5 V give 5 * 3276.7 =
    // 16383.5, rounded to 16384. volts[1198] is ao2 in scan 599, so its code is 599 * 3 + 2 =
    // 1799.
    std::vector<f64> volts(2 * 600, 0.0);
    volts[0] = 5;
    volts[1] = -10;
    volts[1198] = 10;
    EXPECT_EQ(task->write(volts.data(), 600, 0, status), 600u);
    EXPECT_EQ(task->getState(), tTask::kCommitted);
    std::vector<i16> codes(3 * 600, 0);
    codes[2] = 16384;
    codes[0] = -32767;
    codes[1799] = 32767;
    EXPECT_EQ(script.written, codes);

    constexpr u32 kLong = 20'001;  // several pieces
    volts.resize(2 * kLong);
    codes.resize(3 * kLong);
    // The last value belongs to ao0 in the last scan, whose code is the first of the last frame:
    // index 60,000 of 60,003.
    volts.back() = 10;
    codes[3 * kLong - 3] = 32767;
    script.written.clear();
    const u64 before = nTest::countAllocations();
    EXPECT_EQ(task->write(volts.data(), kLong, 0, status), kLong);
    EXPECT_EQ(nTest::countAllocations(), before);
    EXPECT_EQ(script.written, codes);

    script.written.clear();
    for (const u32 length : {600u, kLong})
        for (const f64 refused : {10.5, std::nan("")}) {
            const f64 kept = std::exchange(volts[2 * length - 1], refused);
            EXPECT_EQ(task->write(volts.data(), length, 0, status), 0u);
            EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
            volts[2 * length - 1] = kept;
        }
    EXPECT_TRUE(script.written.empty());
    // Raw codes are whole frames and skip the scaling: one sample is three codes, including the
    // one for ao1.
    EXPECT_EQ(task->writeRaw(codes.data(), 1, 0, status), 1u);
    EXPECT_EQ(script.written, (std::vector<i16>{-32767, 0, 16384}));
}

TEST_F(ScriptedTask, SamplesMoveThroughOneStreamOnly) {
    std::array<f64, 2> volts{};
    create(u"Dev1/ao0");
    task->read(volts.data(), 1, 0, status);
    EXPECT_EQ(takeCode(), kStatusNotSupported);
    // The refused read must not have started the task on its way.
    EXPECT_NE(task->getState(), tTask::kRunning);
    // A second board brings a second terminal, and so a second stream, which one write cannot
    // serve.
    create(u"Dev2/ao0");
    task->write(volts.data(), 1, 0, status);
    EXPECT_EQ(takeCode(), kStatusNotSupported);
}

TEST_F(ScriptedTask, OneOnAnUnknownHostDoesNothing) {
    // The constructor reports that the host is missing but leaves an object that can still be
    // called. Later calls must fail with a status, the read without touching its null buffer, and
    // abort must raise nothing, which the fixture's destructor checks.
    task.emplace(u"nowhere", status);
    EXPECT_NE(task->describe(status).find(u"nowhere"), std::u16string::npos);
    EXPECT_EQ(takeCode(), kStatusNotInStore);
    create(u"Dev1/ao0");
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
    task->readRaw(nullptr, 1, 0, status);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);
    task->abort(status);
}

}  // namespace
}  // namespace nScripted
