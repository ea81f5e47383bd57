/*
 * Runs the interrupt dispatcher against a simulated device, from the switching of a source through
 * the primary stage to the deferred one. A shared rig owns device, map and dispatcher and checks
 * at the end that no error was left. One fixture puts a board under it that keeps what is read
 * apart from what is stored, so enables and acknowledges can be compared exactly. The other uses
 * plain memory and lets a test choose the moment of the secondary stage. Handlers are attached
 * before their source is enabled, and detached before they go out of scope.
 */
#include <gtest/gtest.h>

#include <thread>

#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"
#include "kvvarorlp/registers/tTarselHelper.h"
#include "support/tTestDevice.h"

namespace {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

// Counts the calls of both stages; a test changes the answer between rounds to steer what the
// dispatcher does next.
struct tHandler : nKvRtkit100::iInterruptHandler, nKvRtkit100::iSecondaryInterruptHandler {
    u32 answer = nKvRtkit100::kHandled;
    u32 primaries = 0, secondaries = 0;

    u32 handlePrimary() override {
        ++primaries;
        return answer;
    }
    void handleSecondary() override { ++secondaries; }
};

// Ends its own use of the source when it is told of the event, and lets another begin.
struct tSingleShot final : tHandler {
    tSingleShot(tTarselInterruptDispatcher& dispatcher, tHandler& next) : dispatcher(dispatcher), next(next) {
        // Without this answer the secondary stage, where the handover takes place, would not be
        // asked for.
        answer = nKvRtkit100::kSecondaryWanted;
    }
    void handleSecondary() override {
        ++secondaries;
        tStatus2 status;
        dispatcher.disableSource(kRecordEndSource, status);
        dispatcher.detachHandler(kRecordEndSource, status);
        // Only attached here; the test enables the source afterwards, so the new handler hears
        // nothing in between.
        dispatcher.attachHandler(kSampleEndSource, &next, &next, status);
        EXPECT_EQ(status.code, 0);
    }
    tTarselInterruptDispatcher& dispatcher;
    tHandler& next;
};

// The width is in bits. A width of 0 marks an entry that does not apply.
struct tRegisterValue {
    u32 offset, width, value;
};

// The dispatcher over a device whose interrupt stages the test runs by hand.
class tDispatcherRig {
  public:
    explicit tDispatcherRig(nKvHostSim::tSimulatedBoard* board = nullptr) : device(board) {}
    // Each test thus fails on an error it did not expect, and one that provokes an error has to
    // clear it before it ends.
    ~tDispatcherRig() { EXPECT_EQ(status.code, 0); }

    void start(u32 source, tHandler& handler) {
        dispatcher.attachHandler(source, &handler, &handler, status);
        dispatcher.enableSource(source, status);
    }
    // The reverse of start. It may follow an earlier disableSource, as several tests do.
    void stop(u32 source) {
        dispatcher.disableSource(source, status);
        dispatcher.detachHandler(source, status);
    }
    // Yields 0 when the interrupt is not this board's, 1 when a secondary stage is wanted and 2
    // when the primary stage settled it.
    u32 interrupt() { return nKvHostSim::runInterruptRound(*device.getBus()); }

    // Declared in order of dependence: the map needs the bus, the dispatcher needs map and status,
    // and destruction runs the other way round.
    tTestDevice device;
    tStatus2 status;
    tTarsel map{device.getBus(), device.getWindow(), &status};
    tTarselInterruptDispatcher dispatcher{map, 1, status};
};

// On a board that shows what the test lays over its status registers.
struct tBoardHolder {
    nKvHostSim::tRegisterFile board;
};
// Bases are built in the order written, so the board exists before the rig's device takes its
// address, and outlives it.
class tInterruptDispatcherTest : public testing::Test, public tBoardHolder, public tDispatcherRig {
  public:
    // Lays idle values over the status registers. Offsets such as 0x104 show status on a read but
    // take the acknowledge on a write; without an overlay, a stored acknowledge could be read back
    // as an event. The idle value of 0x104 is 0x1000, that of the others 0.
    tInterruptDispatcherTest() : tDispatcherRig(&board) {
        setStatus({0x104, 16, 0x1000});
        setStatus({0x106, 16, 0});
        for (const u32 offset : {0x240u, 0x244u, 0x224u})
            setStatus({offset, 32, 0});
        for (const u32 offset : {0x088u, 0x0A1u})
            setStatus({offset, 8, 0});
        for (const u32 offset : {0x1B8u, 0x1BAu, 0x13Au})
            setStatus({offset, 16, 0});
    }

    void setStatus(const tRegisterValue& input) { board.setInput(0, input.offset, input.width, input.value); }
    u32 getStored(u32 offset, u32 width) { return board.getOutput(0, offset, width); }
};

// On plain memory, where the secondary stage runs when the test says so and no sooner.
class tSecondaryStageTest : public testing::Test, public tDispatcherRig {
  public:
    // Hides the rig's version without arguments. In plain memory an acknowledge lands on the very
    // bytes of the status, so the status is written anew before each round.
    u32 interrupt(u16 groupAStatus) {
        volatileWrite16(device.getAddress() + 0x104, groupAStatus);
        return tDispatcherRig::interrupt();
    }
    // Tells whether a deferred round was due, not whether a handler was called in it.
    u32 runDeferred() { return nKvHostSim::runDeferredRound(*device.getBus()); }
};

TEST_F(tInterruptDispatcherTest, EachSourceIsSwitchedServedAndAcknowledged) {
    constexpr tRegisterValue kNone{0, 0, 0};
    // Sources 10, 13 and 21 to 27 need this second register to show the event as well as their own
    // status.
    constexpr tRegisterValue kC{0x088, 8, 1};
    const struct {
        u32 source;
        // What the board shows, what it must show besides, the enable register after switching on
        // and off, and the store that acknowledges. Source 17, for example, needs 4 at 0x13A and
        // 0x8000 at 0x106, is enabled by 0x10 at 0x196 and acknowledged by 0x1000 at 0x106. At
        // 0x224 on and off are separate bits: source 21 stores 0x1000 to start and 0x2000 to stop.
        tRegisterValue status, summary, on, off, acknowledge;
    } kCases[] = {
        {0, {0x104, 16, 0xA000}, kNone, {0x192, 16, 0x80}, {0x192, 16, 0}, kNone},
        {1, {0x104, 16, 0x9400}, kNone, {0x192, 16, 0x20}, {0x192, 16, 0}, {0x104, 16, 0x2000}},
        {2, {0x104, 16, 0x9800}, kNone, {0x192, 16, 0x20}, {0x192, 16, 0}, {0x104, 16, 0x2000}},
        {3, {0x104, 16, 0x9040}, kNone, {0x192, 16, 0x01}, {0x192, 16, 0}, {0x104, 16, 0x0100}},
        {6, {0x104, 16, 0x9020}, kNone, {0x192, 16, 0x08}, {0x192, 16, 0}, {0x104, 16, 0x0800}},
        {7, {0x104, 16, 0x9010}, kNone, {0x192, 16, 0x10}, {0x192, 16, 0}, {0x104, 16, 0x1800}},
        {8, {0x106, 16, 0x8080}, kNone, {0x196, 16, 0x01}, {0x196, 16, 0}, {0x106, 16, 0x0100}},
        {9, {0x106, 16, 0x8002}, kNone, {0x196, 16, 0x100}, {0x196, 16, 0}, kNone},
        {10, {0x0A1, 8, 1}, kC, {0x0A0, 8, 1}, {0x0A0, 8, 0}, kNone},
        {13, {0x0A1, 8, 8}, kC, {0x0A0, 8, 8}, {0x0A0, 8, 0}, kNone},
        {14, {0x106, 16, 0x8200}, kNone, {0x196, 16, 0x20}, {0x196, 16, 0}, {0x106, 16, 0x2000}},
        {17, {0x13A, 16, 4}, {0x106, 16, 0x8000}, {0x196, 16, 0x10}, {0x196, 16, 0}, {0x106, 16, 0x1000}},
        {20, {0x106, 16, 0x8020}, kNone, {0x196, 16, 0x04}, {0x196, 16, 0}, {0x106, 16, 0x0400}},
        {21, {0x224, 32, 1 << 18}, kC, {0x224, 32, 0x1000}, {0x224, 32, 0x2000}, kNone},
        {22, {0x224, 32, 1 << 20}, kC, {0x224, 32, 0x100}, {0x224, 32, 0x200}, {0x224, 32, 0x8000}},
        {23, {0x224, 32, 1 << 19}, kC, {0x224, 32, 0x100}, {0x224, 32, 0x200}, {0x224, 32, 0x8000}},
        {24, {0x224, 32, 1 << 2}, kC, {0x224, 32, 0x400}, {0x224, 32, 0x800}, kNone},
        {25, {0x224, 32, 1 << 4}, kC, {0x224, 32, 0x40}, {0x224, 32, 0x80}, {0x224, 32, 0x4000}},
        {26, {0x224, 32, 1 << 3}, kC, {0x224, 32, 0x40}, {0x224, 32, 0x80}, {0x224, 32, 0x4000}},
        {27, {0x224, 32, 1 << 0}, kC, {0x224, 32, 0x10000}, {0x224, 32, 0x20000}, kNone},
        {28,
         {0x244, 32, 2},
         kNone,
         {0x248, 32, 0xFFFFFFFF},
         {0x24C, 32, 0xFFFFFFFF},
         {0x254, 32, 0xFFFFFFFF}},
        {29, {0x1B8, 16, 0x8000}, {0x104, 16, 0x9000}, {0x1B8, 16, 5}, {0x1B8, 16, 0}, {0x104, 16, 0x8000}},
        {30, {0x104, 16, 0x9008}, kNone, {0x192, 16, 0x40}, {0x192, 16, 0}, {0x104, 16, 0x4000}},
        {31, {0x1BA, 16, 0x8000}, {0x106, 16, 0x8000}, {0x1BA, 16, 5}, {0x1BA, 16, 0}, {0x106, 16, 0x8000}},
        {32, {0x106, 16, 0x8008}, kNone, {0x196, 16, 0x200}, {0x196, 16, 0}, {0x106, 16, 0x4000}},
    };
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.source);
        tHandler handler;
        start(test.source, handler);
        EXPECT_EQ(getStored(test.on.offset, test.on.width), test.on.value);
        EXPECT_TRUE(dispatcher.isEnabled(test.source, status));
        // The source is enabled but its status is idle, so the round must decline and leave the
        // handler uncalled.
        EXPECT_EQ(interrupt(), 0u) << "not this board";
        EXPECT_FALSE(dispatcher.isAsserted(test.source, status));

        const bool hasSummary = test.summary.width != 0;
        setStatus(test.status);
        if (hasSummary)
            setStatus(test.summary);
        // Logging starts after the setup, so the log holds the stores of the query and the round
        // alone. The query must add none.
        board.setLogging(true);
        EXPECT_TRUE(dispatcher.isAsserted(test.source, status));
        EXPECT_EQ(interrupt(), 2u);
        using tStores = std::vector<std::pair<u32, u32>>;
        tStores stores, expected;
        for (const nKvHostSim::tRegisterAccess& access : board.takeLog()) {
            if (access.isWrite)
                stores.emplace_back(access.offset, access.value);
        }
        board.setLogging(false);
        if (test.source == kChangeDetectionSource)  // the changes, then their overflow
            expected.emplace_back(0x250, 0xFFFFFFFF);
        if (test.acknowledge.width != 0)
            expected.emplace_back(test.acknowledge.offset, test.acknowledge.value);
        // Compares order as well as content; a source without an acknowledge must cause no store.
        EXPECT_EQ(stores, expected);

        dispatcher.disableSource(test.source, status);
        EXPECT_EQ(getStored(test.off.offset, test.off.width), test.off.value);
        // The status is still asserted here, but a disabled source no longer claims the interrupt
        // or reaches its handler.
        EXPECT_EQ(interrupt(), 0u);
        EXPECT_EQ(handler.primaries, 1u);
        // The handler dies with this pass of the loop, so it has to be detached first.
        dispatcher.detachHandler(test.source, status);
        // Back to idle, since later cases read the same registers.
        setStatus({test.status.offset, test.status.width, test.status.offset == 0x104 ? 0x1000u : 0});
        if (hasSummary)
            setStatus({test.summary.offset, test.summary.width, test.summary.offset == 0x104 ? 0x1000u : 0});
    }
    // A number that is not in the table above; enabling it is an error, cleared so that the rig's
    // final check passes.
    dispatcher.enableSource(19, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    status.clear();
}

TEST_F(tSecondaryStageTest, DeferredWorkIsDoneOnceAndNeverLost) {
    tHandler recordEnd, sampleStart;
    start(kRecordEndSource, recordEnd);
    start(kSampleStartSource, sampleStart);
    recordEnd.answer = nKvRtkit100::kSecondaryWanted;
    // 0x9060 asserts both sources at once. One handler wanting the secondary stage is enough for a
    // result of 1.
    EXPECT_EQ(interrupt(0x9060), 1u);
    recordEnd.answer = nKvRtkit100::kHandled;
    // A round that needs no deferred work must not cancel what the earlier one left waiting.
    EXPECT_EQ(interrupt(0x9060), 2u) << "a second event before the secondary stage has come";
    EXPECT_EQ(runDeferred(), 1u);
    EXPECT_EQ(runDeferred(), 0u);
    EXPECT_EQ(recordEnd.secondaries, 1u);
    EXPECT_EQ(sampleStart.secondaries, 0u);

    recordEnd.answer = nKvRtkit100::kSecondaryWanted;
    interrupt(0x9040);
    // Disabling between the stages drops the work: the deferred round still runs, but the handler
    // is not told.
    dispatcher.disableSource(kRecordEndSource, status);
    EXPECT_EQ(runDeferred(), 1u);
    EXPECT_EQ(recordEnd.secondaries, 1u);
    stop(kRecordEndSource);
    stop(kSampleStartSource);
}

TEST_F(tSecondaryStageTest, HandlersMayComeAndGoInIt) {
    tHandler next;
    tSingleShot singleShot(dispatcher, next);
    start(kRecordEndSource, singleShot);
    // Sample end is asserted too, but nobody has enabled it yet, so the single shot alone is
    // served.
    EXPECT_EQ(interrupt(0x9050), 1u);
    EXPECT_EQ(runDeferred(), 1u);
    EXPECT_EQ(singleShot.secondaries, 1u);
    dispatcher.enableSource(kSampleEndSource, status);
    // The same status now goes to the new handler, while the record end, still asserted, is passed
    // over.
    EXPECT_EQ(interrupt(0x9050), 2u);
    EXPECT_EQ(next.primaries, 1u);
    stop(kSampleEndSource);
    // Reads the whole enable register, so a leftover bit of either source would show.
    EXPECT_EQ(map.getField(kEnableGroupA, &status), 0u);
}

TEST_F(tInterruptDispatcherTest, PairsShareEnableAndAcknowledge) {
    tHandler overflow, overrun, output;
    overflow.answer = nKvRtkit100::kSecondaryWanted;
    start(kAIFIFOOverflowSource, overflow);
    start(kConverterOverrunSource, overrun);
    // 0x9C00 is 0x9400 and 0x9800 together, the two events that share enable 0x20 and acknowledge
    // 0x2000.
    setStatus({0x104, 16, 0x9C00});
    EXPECT_EQ(interrupt(), 1u);
    EXPECT_EQ(overflow.primaries + overrun.primaries, 2u);

    // The partner alone is asserted and nobody waits for it: it may not hold the line up, nor stop the other.
    dispatcher.disableSource(kConverterOverrunSource, status);
    // Enabled once more because the call before switched off the enable that both share.
    dispatcher.enableSource(kAIFIFOOverflowSource, status);
    setStatus({0x104, 16, 0x9800});
    // The event is settled although its own source is disabled, and its handler is not called
    // again.
    EXPECT_EQ(interrupt(), 2u);
    EXPECT_EQ(overrun.primaries, 1u);
    EXPECT_TRUE(dispatcher.isEnabled(kAIFIFOOverflowSource, status));
    stop(kAIFIFOOverflowSource);
    stop(kConverterOverrunSource);
    setStatus({0x104, 16, 0x1000});

    start(kCDOUnderflowSource, output);
    start(kCDOEmptySource, overflow);
    dispatcher.disableSource(kCDOEmptySource, status);
    // The empty source has an enable of its own, so the underflow stays on.
    EXPECT_TRUE(dispatcher.isEnabled(kCDOUnderflowSource, status));
    start(kCDOOverrunSource, overrun);
    dispatcher.disableSource(kCDOOverrunSource, status);
    // Underflow and overrun share one, so disabling either ends both; nobody counts the users.
    EXPECT_FALSE(dispatcher.isEnabled(kCDOUnderflowSource, status));
    for (const u32 source : {kCDOUnderflowSource, kCDOEmptySource, kCDOOverrunSource})
        stop(source);
}

TEST_F(tInterruptDispatcherTest, ASourceWithoutAHandlerIsSwitchedOff) {
    tHandler other;
    start(kSampleStartSource, other);
    // Goes past the dispatcher, which therefore has an enabled source and no handler to give it
    // to.
    map.writeField(kEnableRecordEnd, 1, &status);
    setStatus({0x104, 16, 0x9040});
    EXPECT_EQ(interrupt(), 2u);
    EXPECT_EQ(getStored(0x104, 16), 0x0100u);
    // The enables were 0x0009. The stray 0x0001 is cleared after the acknowledge is stored, and
    // the sample start keeps its 0x0008.
    EXPECT_EQ(getStored(0x192, 16), 0x0008u);
    stop(kSampleStartSource);
}

// The enables of counter 0 stand in the register that a reset of the analog input clears in part.
TEST_F(tInterruptDispatcherTest, AResetOfTheInputLeavesOtherEnablesAlone) {
    std::atomic<bool> isOver = false;
    // Resets without pause while the main thread switches an enable in the same register. A reset
    // that wrote back a stale copy would undo the enable, which the loop would notice. The thread
    // has its own status, because the fixture's is in use by the main thread.
    std::thread resetter([&] {
        tStatus2 own;
        while (!isOver)
            tTarselHelper(map).resetAI(own);
        EXPECT_EQ(own.code, 0);
    });
    for (u32 round = 0; round < 2000; ++round) {
        dispatcher.enableSource(kCounter0TerminalCountSource, status);
        EXPECT_TRUE(dispatcher.isEnabled(kCounter0TerminalCountSource, status)) << round;
        dispatcher.disableSource(kCounter0TerminalCountSource, status);
    }
    isOver = true;
    // The thread refers to locals of this test, so it has to end before they do.
    resetter.join();
}

TEST_F(tInterruptDispatcherTest, TheFirstHandlerConnectsAndTheLastDisconnects) {
    tHandler first, second;
    EXPECT_EQ(getStored(0x176, 16), 0u);
    dispatcher.attachHandler(kRecordEndSource, &first, &first, status);
    // The first handler makes the dispatcher open the board's interrupt; these values stay until
    // the last one is detached.
    EXPECT_EQ(getStored(0x176, 16), 0x8800u);
    EXPECT_EQ(getStored(0x088, 8), 1u);
    // A handler may come without a secondary stage.
    dispatcher.attachHandler(kSampleEndSource, &second, nullptr, status);
    dispatcher.enableSource(kRecordEndSource, status);
    dispatcher.detachHandler(kSampleEndSource, status);
    EXPECT_EQ(getStored(0x176, 16), 0x8800u);

    // Giving back works on an error, which stays; taking does not.
    status.code = -1;
    dispatcher.attachHandler(kSampleEndSource, &second, nullptr, status);
    dispatcher.enableSource(kSampleEndSource, status);
    dispatcher.disableSource(kRecordEndSource, status);
    dispatcher.detachHandler(kRecordEndSource, status);
    EXPECT_EQ(status.code, -1);
    EXPECT_EQ(getStored(0x192, 16), 0u);
    // Reaching 0 also proves that the attach on an error was ignored, as a second handler would
    // have kept the connection open.
    EXPECT_EQ(getStored(0x176, 16), 0u);
    status.clear();
}

}  // namespace
