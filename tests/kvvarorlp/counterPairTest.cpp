/*
 * Checks a helper that reaches the two counters of a register map by counter and field number, and
 * the interrupt dispatcher built on it. Tests write through the map or helper and compare what the
 * simulated board stored; for interrupts they lay a pending bit over a register and call both
 * stages by hand. A small dispatcher subclass opens those stages and can refuse to connect.
 * Handlers count their calls and give a preset answer, which decides whether deferred work
 * follows.
 */
#include <gtest/gtest.h>

#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvvarorlp/interrupts/tVCTCtrInterruptDispatcher.h"
#include "support/tTestDevice.h"

namespace {

using namespace nKvVct100;
using nKvDiag100::tStatus2;
using nSylRLP100::tCompositeID;

class tCounterPairTest : public testing::Test {
  public:
    // Takes an offset within the counter window and returns what was last stored there, not what
    // setInput lays over reads.
    u32 getStored(u32 offset, u32 width) {
        return board.getOutput(0, tCtrPair::kWindowOffset + offset, width);
    }

    // The order of these members matters: the device takes the board's address, the map needs the
    // device to exist, and the helper works on the map.
    nKvHostSim::tRegisterFile board;
    tTestDevice device{&board};
    tStatus2 status;
    tCtrPair map{tTestDevice::kID, tCtrPair::kWindowOffset, &status};
    tVCTCtrHelper registers{map};
};

TEST_F(tCounterPairTest, GenericFieldsServeBothCounters) {
    u32 missing = 0;
    for (u32 index = 0; index < tVCTCtrHelper::kFieldCount; ++index) {
        for (bool hasOwnInterrupts : {false, true}) {
            tVCTCtrHelper helper(map, hasOwnInterrupts);
            // Fresh statuses for each pair, since an error left by one field would stop the reads
            // after it.
            tStatus2 read0, read1;
            helper.read(0, index, read0);
            helper.read(1, index, read1);
            const bool isDirect = index >= 51 && index <= 54;
            // A field may be absent only for a helper without interrupts of its own; with them, an
            // out-of-range code fails the check below.
            const bool isMissing = !hasOwnInterrupts && read0.code == kStatusRegisterIdOutOfRange;
            missing += isMissing;
            EXPECT_EQ(read0.code, isMissing  ? kStatusRegisterIdOutOfRange
                                  : isDirect ? kStatusRegisterNotReadable
                                             : 0)
                << index;
            EXPECT_EQ(read1.code, read0.code) << index;
        }
    }
    EXPECT_EQ(missing, 5u);
    // The count itself is the first invalid index.
    registers.read(0, tVCTCtrHelper::kFieldCount, status);
    EXPECT_EQ(status.code, kStatusRegisterIdOutOfRange);
}

TEST_F(tCounterPairTest, FieldsLandInTheirRegisters) {
    // The rows share one map, so their order counts: field 16 leaves 0x0010 at 0xB0, and field 20
    // then adds 0x2000 to make 0x2010. Values are shifted to their field, as 31 << 2 gives 0x7C.
    struct {
        u32 counter, index, value, offset, width, stored;
    } const kCases[] = {
        {0, 1, 1, 0x0C, 16, 0x0001},
        {1, 4, 1, 0x0E, 16, 0x0010},
        {0, 28, 31, 0x48, 16, 0x007C},
        {1, 33, 1, 0x4A, 16, 0x8000},
        {0, 34, 0x12345678, 0x38, 32, 0x12345678},
        {1, 35, 99, 0x44, 32, 99},
        {1, 39, 3, 0x36, 16, 0x0060},
        {0, 16, 1, 0xB0, 16, 0x0010},
        {0, 20, 1, 0xB0, 16, 0x2010},
        {1, 50, 1, 0x90, 16, 0x0008},
        {0, 53, 1, 0x04, 16, 0x4000},
    };
    for (const auto& test : kCases) {
        registers.write(test.counter, test.index, test.value, false, status);
        EXPECT_EQ(getStored(test.offset, test.width), test.stored) << test.index;
    }
    EXPECT_EQ(status.code, 0);

    // With interrupts of its own, the same field 20 lands on another bit, and the 0x2010 written
    // before does not carry over into the stored value.
    tVCTCtrHelper older(map, true);
    older.write(0, 20, 1, false, status);
    EXPECT_EQ(getStored(0xB0, 16), 0x1000u);

    // A command acts once; bit 3 is one for counter 0 alone.
    map.writeRegister(kCtr0Command, 0x0008, &status);
    map.writeRegister(kCtr1Command, 0x0008, &status);
    EXPECT_EQ(map.getRegister(kCtr0Command, &status), 0u);
    EXPECT_EQ(map.getRegister(kCtr1Command, &status), 8u);

    // The field is one bit wide, so 2 is refused.
    map.writeFieldLocked(tCompositeID::make(kCtr0Input, 6), 2, status);
    EXPECT_EQ(status.code, kStatusFieldValueTooWide);
    EXPECT_STREQ(status.getComponent(), "kvvctp");
}

// One object serves as both stages. By default it asks for the secondary stage.
struct tCounterHandler : nKvRtkit100::iInterruptHandler, nKvRtkit100::iSecondaryInterruptHandler {
    u32 handlePrimary() override {
        ++primaries;
        return answer;
    }
    void handleSecondary() override { ++secondaries; }
    u32 answer = nKvRtkit100::kSecondaryWanted, primaries = 0, secondaries = 0;
};

// Puts the protected stages within reach of the tests and replaces the connection with a preset
// result.
struct tDispatcher final : tVCTCtrInterruptDispatcher {
    using tVCTCtrInterruptDispatcher::handlePrimary;
    using tVCTCtrInterruptDispatcher::handleSecondary;
    tDispatcher(tVCTCtrHelper& registers, tStatus2& status) : tVCTCtrInterruptDispatcher(registers, status) {}
    // Shuts down while the overrides of this type still apply; from the base destructor, virtual
    // calls would no longer reach them.
    ~tDispatcher() override { shutDown(); }
    void connect(tStatus2& status) override { setCode(&status.code, refusal); }
    void disconnect(tStatus2&) override {}
    // Lets the base write the enables only when the counters have their own; otherwise the switch
    // is just noted.
    void switchSource(u32 source, bool on, tStatus2& status) override {
        if (hasOwnInterrupts)
            tVCTCtrInterruptDispatcher::switchSource(source, on, status);
        else
            noteSwitched(source, on);
    }
    i32 refusal = 0;
    bool hasOwnInterrupts = false;
};

TEST_F(tCounterPairTest, AnInterruptThatCannotComeIsNotEnabled) {
    tDispatcher dispatcher(registers, status);
    tCounterHandler handler;
    // The second pass succeeds on the same dispatcher, so an earlier refusal must not stick.
    for (const i32 refusal : {kStatusNoMemory, 0}) {
        tStatus2 enabled;
        dispatcher.refusal = refusal;
        dispatcher.setKindBHandlers(1, &handler, &handler);
        dispatcher.enableKindB(1, enabled);
        EXPECT_EQ(enabled.code, refusal);
    }
}

TEST_F(tCounterPairTest, CountersWithInterruptsOfTheirOwnSwitchThemThemselves) {
    tVCTCtrHelper own(map, true);
    tDispatcher dispatcher(own, status);
    // Has to be set before anything is enabled, because switchSource looks at it on each call.
    dispatcher.hasOwnInterrupts = true;
    tCounterHandler handler;
    const auto getEnables = [&](u32 counter) {  // terminal count; the two of stored counts
        return std::array{own.read(counter, 55, status), own.read(counter, 23, status),
                          own.read(counter, 25, status)};
    };
    dispatcher.setKindAHandlers(0, &handler, &handler);
    dispatcher.setKindBHandlers(1, &handler, &handler);
    dispatcher.enableKindA(0, status);
    dispatcher.enableKindB(1, status);
    // Kind A sets the terminal count enable of counter 0, kind B both stored count enables of
    // counter 1, and neither touches the other counter.
    EXPECT_EQ(getEnables(0), (std::array{1u, 0u, 0u}));
    EXPECT_EQ(getEnables(1), (std::array{0u, 1u, 1u}));
    dispatcher.disableKindA(0, status);
    dispatcher.disableKindB(1, status);
    for (const u32 counter : {0, 1})
        EXPECT_EQ(getEnables(counter), (std::array{0u, 0u, 0u}));
    EXPECT_EQ(status.code, 0);
}

TEST_F(tCounterPairTest, TheTerminalCountComesBeforeStoredCounts) {
    constexpr u32 kPending = tCtrPair::kWindowOffset + 0x06;
    tDispatcher dispatcher(registers, status);
    tCounterHandler terminalCount, storedCount;
    dispatcher.setKindAHandlers(1, &terminalCount, &terminalCount);
    dispatcher.setKindBHandlers(1, &storedCount, &storedCount);
    dispatcher.enableKindA(1, status);
    dispatcher.enableKindB(1, status);

    board.setInput(0, kPending, 16, 0x0008);
    // Here 2 means that a secondary stage is wanted and 1 that none is. The acknowledge goes to
    // the same offset the pending bit is read from.
    EXPECT_EQ(dispatcher.handlePrimary(1), 2u);
    EXPECT_EQ(getStored(0x06, 16), 0x4000u);
    terminalCount.answer = nKvRtkit100::kHandled;  // leaves the deferred work of the first interrupt alone
    EXPECT_EQ(dispatcher.handlePrimary(1), 1u);
    dispatcher.handleSecondary();
    // The second call finds nothing left, so the work runs once.
    dispatcher.handleSecondary();
    EXPECT_EQ(terminalCount.primaries, 2u);
    EXPECT_EQ(terminalCount.secondaries, 1u);
    EXPECT_EQ(storedCount.primaries, 0u);

    // Not its event: no acknowledge. Not pending: the other kind.
    board.clearInput(0, kPending, 16);
    // Wipes the 0x4000 of the earlier acknowledge, so that the 0 expected below proves no new one
    // was stored.
    map.writeDirect(kCtr1Acknowledge, 0, &status);
    board.setInput(0, kPending, 16, 0x0008);
    terminalCount.answer = nKvRtkit100::kNotItsEvent;
    // A result of 1 also shows that the stored count handler, which would have asked for a
    // secondary stage, was not tried.
    EXPECT_EQ(dispatcher.handlePrimary(1), 1u);
    EXPECT_EQ(getStored(0x06, 16), 0u);
    board.setInput(0, kPending, 16, 0);
    EXPECT_EQ(dispatcher.handlePrimary(1), 2u);
    EXPECT_EQ(storedCount.primaries, 1u);

    // Disabling drops what is pending.
    dispatcher.disableKindB(1, status);
    dispatcher.handleSecondary();
    EXPECT_EQ(storedCount.secondaries, 0u);
    dispatcher.setKindAHandlers(1, nullptr, nullptr);
    dispatcher.setKindBHandlers(1, nullptr, nullptr);
    // With both handlers removed, an interrupt is still answered, without deferred work.
    EXPECT_EQ(dispatcher.handlePrimary(1), 1u);
    EXPECT_EQ(status.code, 0);
}

}  // namespace
