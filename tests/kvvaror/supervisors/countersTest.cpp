/*
 * Checks counters 0 and 1 of the simulated board: counting time and edges, calling handlers at
 * terminal counts and gate edges, sending stored counts by DMA, and falling silent once they are
 * given up. A tHeldCounter keeps its counter reserved while it lives and tallies the handler calls
 * in terminalCount and storedCount. With a tSignalRig, time moves through rig.time.advance and
 * rig.pulse, which lets the tests expect exact counts; one test runs on the real clock instead. A
 * load of N gives a terminal count every N + 1 ticks, and the default source makes 80'000 ticks in
 * a millisecond.
 */
#include "kvvaror/access/driverControls.h"
#include "support/tEndpoint.h"
#include "support/tWorker.h"
#include "tHeldCounter.h"

namespace nSylR100 {
namespace {

// Source and gate selections are one above the PFI number: PFI2 is 3, PFI3 is 4.
constexpr u32 kPFI2Source = 3, kEdgeGate = 2;

TEST(Counters, OneCountsTimeWhileTheOtherCountsEdges) {
    for (const tModel model : {tModel::kR754, tModel::kR784}) {
        tSignalRig rig(model);
        tHeldCounter timer(0), edges(1);
        EXPECT_EQ(rig.driver.reserve(nKvVctR100::kCounterResourceName, 0), kStatusHeldByOther);
        timer.start({.loadA = 79'999});
        edges.start({.source = kPFI2Source, .countUp = 1});
        // A pulse of 50 microseconds takes 100 with its low half, so 1000 pulses last 100 ms,
        // enough for 100 terminal counts of the timer at 1 ms each. The advance after the loop
        // keeps the last one off the very edge of the run.
        for (u32 edge = 0; edge < 1000; ++edge)
            rig.pulse(tLines::kPFI, 2, 50 * kMicrosecond);
        rig.time.advance(100 * kMicrosecond);
        EXPECT_EQ(timer.terminalCount.primaries, 100u);
        EXPECT_EQ(timer.terminalCount.secondaries, 100u);
        EXPECT_EQ(edges.counter->read(edges.status), 1000u);
        EXPECT_EQ(timer.storedCount.primaries + edges.terminalCount.primaries, 0u);
    }
}

TEST(Counters, LoadsAlternateAndAHandlerMayDisarm) {
    tSignalRig rig;
    tHeldCounter held(1);
    // An answer of 1 ends the matter in the primary handler, so secondaries stays at 0. With the
    // default answer, as in the test above, both stages are called.
    held.terminalCount.answer = 1;
    held.terminalCount.action = [&] {
        // Without this disarm, 10 ms would hold about a dozen terminal counts, so a total of three
        // shows that it took effect from inside the handler.
        if (tStatus2 own; held.terminalCount.primaries == 3)
            held.counter->disarm(own);
    };
    held.start({.alternateLoads = 1, .loadA = 79'999, .loadB = 39'999});
    rig.time.advance(10 * kMillisecond);
    ASSERT_EQ(held.terminalCount.primaries, 3u);
    EXPECT_EQ(held.terminalCount.secondaries, 0u);
    const auto& times = held.terminalCount.times;
    // The first period uses loadA, the second loadB with 40'000 ticks or 0.5 ms, and the third
    // loadA again with 80'000 ticks or 1 ms.
    EXPECT_NEAR(times[1] - times[0], kMillisecond / 2, kMicrosecond);
    EXPECT_NEAR(times[2] - times[1], kMillisecond, kMicrosecond);
}

TEST(Counters, EachGateEdgeCallsTheDataHandlerOnceEvenAtATerminalCount) {
    tSignalRig rig;
    // One pulse on PFI2 now reaches both the source and the gate, so a gate edge and a terminal
    // count fall together.
    rig.board->connect(tLines::kPFI, 2, tLines::kPFI, 3);
    tHeldCounter held(0);
    held.start(
        {.source = kPFI2Source, .gate = kPFI2Source + 1, .gateMode = kEdgeGate});  // each step is the last
    for (u32 edge = 0; edge < 10; ++edge)
        rig.pulse(tLines::kPFI, 2, kMillisecond);
    // Ten edges store ten counts but bring only nine terminal counts. Where both coincide, neither
    // call may swallow or double the other.
    EXPECT_EQ(held.storedCount.primaries, 10u);
    EXPECT_EQ(held.terminalCount.primaries, 9u);
}

TEST(Counters, StoredCountsGoByDMAUntilTheCounterIsGivenUp) {
    enum tEnd { kRelease, kRebuild, kRemoval };
    for (const tEnd end : {kRelease, kRebuild, kRemoval}) {
        SCOPED_TRACE(end);
        tSignalRig rig;
        iDevice* const node = iDeviceTree::getDeviceTree()->findNode(tDriverRig::kID, nullptr);
        iBus* const bus = node->getBus(nullptr);
        iDMAChannel* const channel = bus->acquireDMAChannel(0, 4, nullptr);
        nSimulation::tEndpoint memory;
        channel->setEndpoint(&memory, nullptr);
        // The channel has to run before the first gate edge, or the first stored count would have
        // nowhere to go.
        channel->control(kDMAStart, nullptr);

        // Kept by pointer so that the counter can be given up at a chosen moment, also after the
        // driver was rebuilt or stopped.
        auto held = std::make_unique<tHeldCounter>(1);
        held->counter->enableDMA(4, held->status);
        held->start({.gate = kPFI2Source, .gateMode = kEdgeGate, .countUp = 1});
        EXPECT_EQ(rig.getStored(0x00B), 0x30);
        for (u32 edge = 0; edge < 3; ++edge)
            rig.pulse(tLines::kPFI, 2, kMillisecond / 2);
        channel->control(kDMAStop, nullptr);
        bus->releaseDMAChannel(channel, nullptr);
        node->releaseBus(bus, nullptr);
        // The first edge stores 0, and each later one comes a full pulse of 1 ms, or 80'000 ticks,
        // after the one before. The handler tally stays at 0 because DMA takes these counts.
        EXPECT_EQ(memory.take<u32>(), (std::vector<u32>{0, 80'000, 160'000}));
        EXPECT_EQ(held->storedCount.primaries, 0u);

        if (end != kRelease) {
            EXPECT_EQ(end == kRebuild ? rig.driver.control(kDriverRebuild) : rig.driver.stop(), 0);
        }
        held.reset();
        // The shift binds tighter than the mask, so only bit 9 of the last register is tested.
        EXPECT_EQ(rig.getStored(0x00B) | rig.getStored(0x1BA) | (rig.getStored(0x196) & 1 << 9), 0);
        // Nothing is compared after this pulse: it gives a handler left behind by the freed
        // counter the chance to run.
        rig.pulse(tLines::kPFI, 2, kSecond);
    }
}

TEST(Counters, NoHandlerRunsAndNothingCountsAfterTheEnd) {
    enum tEnd { kRelease, kRebuild, kRemoval };
    for (const tEnd end : {kRelease, kRebuild, kRemoval}) {
        SCOPED_TRACE(end);
        tSignalRig rig;
        auto held = std::make_unique<tHeldCounter>(0);
        held->start({.gate = kPFI2Source, .gateMode = kEdgeGate, .loadA = 79'999});
        rig.pulse(tLines::kPFI, 2, kMillisecond);
        if (end != kRelease) {
            ASSERT_EQ(end == kRebuild ? rig.driver.control(kDriverRebuild) : rig.driver.stop(), 0);
            // Taken after the rebuild or stop, since calls up to that point are allowed; only
            // later ones are wrong.
            const u32 calls = held->terminalCount.primaries + held->storedCount.primaries;
            rig.pulse(tLines::kPFI, 2, kMillisecond);
            EXPECT_EQ(held->terminalCount.primaries + held->storedCount.primaries, calls);
        }
        held.reset();
        // After a removal the driver must be started again before the counter can be reserved for
        // the next check.
        ASSERT_EQ(end == kRemoval ? rig.driver.start() : 0, 0);
        tHeldCounter next(0);
        // Any leftover count will do, because only a change across the pulse would show that the
        // counter still runs.
        const u32 count = next.counter->read(next.status);
        rig.pulse(tLines::kPFI, 2, 123 * kMicrosecond);
        EXPECT_EQ(next.counter->read(next.status), count);
    }
}

// The handler's command comes while the task may still be in its own.
TEST(Counters, AHandlerMayDisarmAtOnceOnTheRealClock) {
    const u32 productID = nSylRLP100::nProductID::kPXIe_R754;
    const auto board = nSimulation::tBoard::create(tModel::kR754, productID);
    tDriverRig driver(describe(board.get(), productID));
    ASSERT_EQ(driver.start(), 0);
    for (u32 round = 0; round < 100; ++round) {
        // Declared before the counter, so it outlives the handler that writes to it. It is set
        // after disarm has returned, which lets the loop below go on to uncommit only then.
        std::atomic<bool> isDisarmed = false;
        tHeldCounter held(round % 2);
        held.terminalCount.action = [&] {
            tStatus2 own;
            held.counter->disarm(own);
            isDisarmed = true;
        };
        held.terminalCount.answer = 1;
        // 81 ticks last about a microsecond, so the terminal count may arrive before this call has
        // returned.
        held.start({.loadA = 80});
        while (!isDisarmed)
            tThreadUtility::sleep(1);
        held.counter->uncommit(held.status);
        const u32 count = held.counter->read(held.status);
        EXPECT_EQ(held.counter->read(held.status), count);
        ASSERT_EQ(held.terminalCount.primaries, 1u);
    }
}

TEST(Counters, ANewRunHearsNothingOfTheLastOne) {
    tSignalRig rig;
    {
        // This counter runs with no settings and no handler of the test. The block ends its life
        // before counter 0 is reserved again below.
        tHeldCounter silent(0);
        silent.counter->commit(silent.status);
        silent.counter->arm(silent.status);
        rig.time.advance(100);
    }
    tHeldCounter held(0);
    held.start({.loadA = 79'999});
    // Half of the first 1 ms period: a call here could only be left over from the earlier run.
    rig.time.advance(kMillisecond / 2);
    EXPECT_EQ(held.terminalCount.primaries, 0u);
    held.counter->setSettings({}, held.status);
    EXPECT_EQ(held.status.code, kStatusWrongState);
}

TEST(Counters, AndAnalogInputDontDisturbEachOther) {
    for (const tAITask::tWay way : {tAITask::kByDMA, tAITask::kByInterrupt}) {
        tSignalRig rig;
        rig.board->setLogging(false);
        rig.board->setRamp(true);
        tWorker counting([&] {
            for (u32 round = 0; round < 20; ++round) {
                tHeldCounter first(0), second(1);
                first.start({.loadA = 79'999});
                second.start({.loadA = 79'999});
                // The half millisecond beyond three periods keeps the expected three terminal
                // counts away from a boundary.
                rig.time.advance(3 * kMillisecond + kMillisecond / 2);
                EXPECT_EQ(first.terminalCount.primaries, 3u);
                EXPECT_EQ(second.terminalCount.primaries, 3u);
            }
        });
        for (u32 round = 0; round < 10; ++round) {
            tAITask input(way, 3, 77);
            EXPECT_EQ(input.bringUp() | input.commit() | input.start(), 0);
            EXPECT_EQ(input.readRamp(77), 77u);
            EXPECT_EQ(input.stop() | input.uncommit(), 0);
        }
        // The worker uses the rig by reference, so it has to end before the rig goes out of scope.
        counting.waitForEnd();
    }
}

}  // namespace
}  // namespace nSylR100
