/*
 * Tests the engine beneath the register maps, which keeps a copy of each register and a flag for
 * copies not yet stored. The board's log shows which calls really reach the hardware: a changed,
 * flagged or forced value does, an unchanged one does not. Further tests cover access by number,
 * behaviour after an error, maps without a window, and locking of register groups between threads.
 * The last two need no device and check helpers for merging statuses and converting numbers.
 */
#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvhostp/timebase.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "support/tTestDevice.h"

namespace {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

class tRegisterEngineTest : public testing::Test {
  public:
    tRegisterEngineTest() {
        // A new map may have registers marked as not yet stored; clearing the marks keeps them
        // from adding stores to a test.
        for (u32 id = 0; id < kRegisterCount; ++id)
            map.clearDirty(id, &status);
        board.setLogging(true);
    }

    // The values stored since the last call.
    std::vector<u32> takeStores() {
        // Drops reads and offsets, so a test has to know which register it wrote.
        std::vector<u32> values;
        for (const nKvHostSim::tRegisterAccess& access : board.takeLog()) {
            if (access.isWrite)
                values.push_back(access.value);
        }
        return values;
    }
    using tStores = std::vector<u32>;

    // The map comes last because it is built from the device's bus and window and reports to the
    // status.
    nKvHostSim::tRegisterFile board;
    tTestDevice device{&board};
    tStatus2 status;
    tTarsel map{device.getBus(), device.getWindow(), &status};
};

TEST_F(tRegisterEngineTest, StoresOnlyWhatChangedOrIsForced) {
    map.setField(kSISource, 28, &status);
    map.setField(kSISource, 28, &status);
    // Setting changes the copy and marks it; nothing goes out before a flush or write.
    EXPECT_EQ(takeStores(), tStores{});
    EXPECT_TRUE(map.isDirty(kAIClockSelect));

    map.flush(kAIClockSelect, &status);
    map.flush(kAIClockSelect, &status);
    map.writeField(kSISource, 28, &status);
    map.writeRegister(kAIClockSelect, 28 << 6, &status);
    // Four calls, one store: the first flush sends 28 << 6 and clears the mark, and the others
    // find nothing new.
    EXPECT_EQ(takeStores(), tStores{28 << 6});

    map.writeRegister(kAIClockSelect, 28 << 6, &status, true);
    map.flush(kAIClockSelect, &status, true);
    map.writeField(kSIPolarity, 1, &status);
    // Force stores an unchanged value, once per call. The field write then sends the whole
    // register, 0x700 with 0x10 added.
    EXPECT_EQ(takeStores(), (tStores{28 << 6, 28 << 6, 28 << 6 | 0x10}));

    // An unchanged value goes out when an earlier set has not.
    map.setRegister(kDIVLoad, 7, &status);
    map.writeRegister(kDIVLoad, 7, &status);
    EXPECT_EQ(takeStores(), tStores{7});
    EXPECT_EQ(status.code, 0);
}

TEST_F(tRegisterEngineTest, CommandBitsActOnce) {
    struct {
        tRegisterID id;
        // The value stored, and what the copy keeps after the command bits have dropped out. For
        // 0xFFFF with 0xFFFE kept, bit 0 is the command.
        u32 value, kept;
    } const kCases[] = {
        {kAICommand, 0xFFFF, 0},           {kSILoadA, 5, 0},
        {kAOStartCommand, 0xFFFF, 0x3C0E}, {kAOCommand, 0xFFFF, 0x181E},
        {kChassisControl, 0xFF, 0xBF},     {kAOFaultAcknowledge, 0xFF, 0xF0},
        {kAOFIFOCommand, 0xFFFF, 0xFFFE},  {kAIFrontEndStart, 0xFFFF, 0xFFFE},
        {kDACData + 3, 0xFFFF8000, 0},
    };
    for (const auto& test : kCases) {
        map.writeRegister(test.id, test.value, &status);
        EXPECT_EQ(map.getRegister(test.id, &status), test.kept) << static_cast<u32>(test.id);
        // Dropping the command bits must not mark the register, or this flush would cause a second
        // store.
        map.flush(test.id, &status);
        EXPECT_EQ(takeStores(), tStores{test.value});
    }
}

TEST_F(tRegisterEngineTest, ReadAndWriteViewsOfOneOffsetAreTwoRegisters) {
    board.setInput(0, 0x224, 32, 0x00150000);
    map.writeField(kStartCDI, 1, &status);
    EXPECT_EQ(map.readField(kCDIEmpty, &status), 1u);
    EXPECT_EQ(map.readField(kCDIFull, &status), 0u);
    // Just the start bit: nothing of the 0x00150000 read from the same offset may leak into the
    // store.
    EXPECT_EQ(board.getOutput(0, 0x224, 32), 8u);

    board.setInput(0, 0x224, 32, 0);
    // Getting answers from the copy of the last read; the board already shows 0, which the refresh
    // then brings in.
    EXPECT_EQ(map.getField(kCDIEmpty, &status), 1u);
    map.refresh(kGroupCStatus, &status);
    EXPECT_EQ(map.getField(kCDIEmpty, &status), 0u);
    // A refreshed copy agrees with the hardware, so it must not be marked for storing.
    EXPECT_FALSE(map.isDirty(kGroupCStatus));
}

TEST_F(tRegisterEngineTest, AnErrorStopsEverythingButARefresh) {
    map.writeRegister(kDIVLoad, 3, &status);
    // Empties the log, so that the check below sees the calls made on the error alone.
    takeStores();
    status.code = -1;
    map.setRegister(kDIVLoad, 4, &status);
    map.writeField(kStopAI, 1, &status);
    map.writeDirect(kJointStrobe, 1, &status);
    map.flush(kDIVLoad, &status, true);
    map.reset(&status);
    // A refused read answers all ones in 32 bits, whatever the width of the register.
    EXPECT_EQ(map.getRegister(kDIVLoad, &status), 0xFFFFFFFF);
    EXPECT_EQ(map.readField(kSampleStart, &status), 0xFFFFFFFF);
    map.refresh(kGroupAStatus, &status);
    EXPECT_EQ(takeStores(), tStores{});
    EXPECT_EQ(status.code, -1);

    // Passing no status gets past the error and shows the copy: still 3, so neither the set to 4
    // nor the reset took effect.
    EXPECT_EQ(map.getRegister(kDIVLoad, nullptr), 3u);
    EXPECT_EQ(map.getRegister(kGroupAStatus, nullptr), 0xFFFFu);
}

// A named register does what its kind allows.
TEST_F(tRegisterEngineTest, ByNumber) {
    using tCall = std::function<u32(tTarsel&, tStatus2*)>;
    // Looks the register up anew on each call, without a status, so that the codes checked below
    // come from the access itself.
    const auto registerOf = [](u32 id) {
        return [id](tTarsel& map) { return map.findRegister(id, nullptr); };
    };
    // One of each kind: 5 is written and keeps a copy, 39 is written directly and keeps none, 46
    // is read, and 67 is 32 bits wide.
    const auto aiOutput = registerOf(5), acknowledge = registerOf(39), jointStatus = registerOf(46),
               direction = registerOf(67);
    // Field 9 of register 46 reads this as 0xA, that is 0x0A00 >> 8.
    board.setInput(0, 0x13A, 16, 0x0A00);
    // clang-format off
    const struct {
        const char* name;
        // A composite id holds the register number in its low bits and the field number from bit
        // 27 up, with bit 26 adding 32: 95 | 8u << 27 is field 8 of register 95, and 67 | 1u << 26
        // is field 32 of register 67. The rows share one map and build on each other. Register 67
        // is set to all ones, loses its top bit to field 32, is found dirty and then flushed as
        // 0x7FFFFFFF, so moving a row can break later ones.
        tCall call;
        i32 code;
        u32 answer;
        // The values that reach the board during the call; an empty list demands that nothing is
        // stored.
        tStores stores;
    } kCases[] = {
        {"field", [&](auto& m, auto s) { aiOutput(m).writeField(6, 3, s); return m.getRegister(kAIOutputControl, s); }, 0, 0xC0, {0xC0}},
        {"too wide", [&](auto& m, auto s) { aiOutput(m).setField(6, 4, s); return 0; }, kStatusFieldValueTooWide, 0, {}},
        {"only looked up", [&](auto& m, auto s) { aiOutput(m).setField(1, 0, s); return 0; }, kStatusRegisterIdOutOfRange, 0, {}},
        {"whole too wide", [&](auto& m, auto s) { aiOutput(m).writeField(0, 0x10000, s); return 0; }, kStatusFieldValueTooWide, 0, {}},
        {"unknown", [&](auto& m, auto s) { return aiOutput(m).getField(2, s); }, kStatusRegisterIdOutOfRange, 0xFFFF, {}},
        {"refresh of a written one", [&](auto& m, auto s) { aiOutput(m).refresh(s); return 0; }, kStatusRegisterNotReadable, 0, {}},
        {"direct", [&](auto& m, auto s) { acknowledge(m).writeField(16, 1, s); return 0; }, 0, 0, {0x8000}},
        {"direct too wide", [&](auto& m, auto s) { acknowledge(m).writeField(6, 2, s); return 0; }, kStatusFieldValueTooWide, 0, {}},
        {"direct get", [&](auto& m, auto s) { return acknowledge(m).getField(0, s); }, kStatusRegisterNotReadable, 0xDEADBEEF, {}},
        {"direct set", [&](auto& m, auto s) { acknowledge(m).setField(0, 1, s); return 0; }, kStatusRegisterNotWritable, 0, {}},
        {"direct flush", [&](auto& m, auto s) { acknowledge(m).flush(s, true); return 0; }, 0, 0, {}},
        {"read", [&](auto& m, auto s) { return jointStatus(m).readField(9, s); }, 0, 0xA, {}},
        {"write of a read one", [&](auto& m, auto s) { jointStatus(m).writeField(9, 5, s); return 0; }, kStatusRegisterNotWritable, 0, {}},
        {"set of a read one", [&](auto& m, auto s) { jointStatus(m).setField(9, 5, s); return jointStatus(m).getField(9, s) + m.isDirty(kJointStatus2); }, 0, 5, {}},
        {"32 bits", [&](auto& m, auto s) { direction(m).setField(0, 0xFFFFFFFF, s); return direction(m).getField(32, s); }, 0, 1, {}},
        {"composite", [&](auto& m, auto s) { m.writeFieldById(95 | 8u << 27, 3, s); return m.getRegister(kXSYNFilter, s); }, 0, 0xC000, {0xC000}},
        {"composite, field 16", [&](auto& m, auto s) { m.writeFieldLocked(94 | 16u << 27, 2, s); return 0; }, 0, 0, {0x80000000}},
        {"composite, field 32", [&](auto& m, auto s) { m.setFieldById(67 | 1u << 26, 0, s); return m.getRegister(kPortDirection, s); }, 0, 0x7FFFFFFF, {}},
        {"not known by number", [&](auto& m, auto s) { m.setFieldById(0, 1, s); return 0; }, kStatusRegisterIdOutOfRange, 0, {}},
        {"past the table", [&](auto& m, auto s) { return m.readFieldById(173, s); }, kStatusRegisterIdOutOfRange, 0xFFFFFFFF, {}},
        {"dirty flag of a composite id", [&](auto& m, auto s) { return m.isDirty(0x0A000000u | 67, s); }, 0, 1, {}},
        {"flush of a dirty one, once", [&](auto& m, auto s) { m.flushById(67, s); m.flushById(67, s); return 0; }, 0, 0, {0x7FFFFFFF}},
        {"marked dirty", [&](auto& m, auto s) { m.markDirty(67, s); m.flushById(67, s); return 0; }, 0, 0, {0x7FFFFFFF}},
        {"dirty flag past the table", [&](auto& m, auto s) { return m.isDirty(173u, s); }, kStatusRegisterIdOutOfRange, 0, {}},
    };
    // clang-format on
    for (const auto& test : kCases) {
        SCOPED_TRACE(test.name);
        tStatus2 own;
        EXPECT_EQ(test.call(map, &own), test.answer);
        EXPECT_EQ(own.code, test.code);
        EXPECT_EQ(takeStores(), test.stores);
    }
}

TEST_F(tRegisterEngineTest, AMapWithoutAWindowReportsAndTouchesNothing) {
    // Either the bus or the window is missing; both must end in the same error.
    for (iBus* const bus : {static_cast<iBus*>(nullptr), device.getBus()}) {
        tStatus2 own;
        tTarsel lost(bus, 0, &own);
        EXPECT_EQ(own.code, kStatusNoMemory);
        EXPECT_STREQ(own.getFile(), "tTarsel");
        // Without a status nothing can warn the caller, so these calls have to do nothing on their
        // own, even when forced.
        lost.reset(nullptr);
        lost.writeRegister(kDIVLoad, 1, nullptr, true);
        EXPECT_EQ(lost.readRegister(kGroupCStatus, nullptr), 0xFFFFFFFF);
        own.clear();
        lost.writeDirect(kJointStrobe, 1, &own);
        // The map goes on reporting its failure to a status that has been cleared since.
        EXPECT_EQ(own.code, kStatusNoMemory);
    }
    // Looks at the unfiltered log, so a read would fail the test too.
    EXPECT_TRUE(board.takeLog().empty());
}

TEST_F(tRegisterEngineTest, GroupsAreGivenBackWhateverHasFailed) {
    // Has to ask from a second thread, because the holder itself may take a group again, as the
    // nested guards below do. The guard inside gives the group back before the answer is used.
    const auto canBeTakenByAnother = [&](u32 group) {
        bool isTaken = false;
        std::thread([&] {
            tStatus2 own;
            const tGroupGuard guard(map, group, &own);
            isTaken = own.code == 0;
        }).join();
        return isTaken;
    };
    {
        const tGroupGuard outer(map, kPFIGroup, &status);
        // Takes the PFI group a second time; it is free for others once both guards are gone.
        const tGroupGuard guard(map, {kClockGroup, kPFIGroup}, &status);
        // Puts an error into the status while both guards are held, so their release has to work
        // in spite of it.
        map.setFieldById(173, 0, &status);
    }
    EXPECT_EQ(status.code, kStatusRegisterIdOutOfRange);
    EXPECT_TRUE(canBeTakenByAnother(kPFIGroup));
    EXPECT_TRUE(canBeTakenByAnother(kClockGroup));

    // Nothing is locked on an error, so nothing is given back that an outer holder still needs.
    status.clear();
    const tRegisterGroupSet held = map.lockGroups({kPFIGroup, kXSYNGroup}, &status);
    EXPECT_TRUE(held.contains(kPFIGroup) && held.contains(kXSYNGroup) && !held.contains(kClockGroup));
    status.code = -1;
    // The empty set tells the caller that there is nothing to give back.
    EXPECT_EQ(map.lockGroups(kClockGroup, &status), tRegisterGroupSet{});
    // Takes no status, so an error cannot keep the groups locked.
    map.unlockGroups(held);
    EXPECT_TRUE(canBeTakenByAnother(kPFIGroup));
    status.clear();
}

TEST(tStatusHelpersTest, StepsRunAndTheFirstErrorStays) {
    tStatus2 status;
    status.code = -5;
    u32 runs = 0;
    const auto fail = [&](tStatus2& own) {
        // Every helper that runs the step hands it a clean status, even when the caller's holds an
        // error.
        EXPECT_EQ(own.code, 0);
        ++runs;
        raise(own, -7, {"unit", tReportID{1}});
    };
    runMerged(status, fail);
    runDropped(fail);
    // Runs its step because the status holds -5; after the clear below, the same call skips it.
    undoOnError(status, fail);
    EXPECT_EQ(status.code, -5);
    status.clear();
    undoOnError(status, fail);
    runMerged(status, fail);
    // Two merged runs, one dropped and one undo make four.
    EXPECT_EQ(runs, 4u);
    EXPECT_EQ(status.code, -7);
    EXPECT_STREQ(status.getComponent(), "sylrp");
}

TEST(tStatusHelpersTest, TimeUnitsAndNarrowing) {
    const struct {
        u64 value;
        u32 from, to;
        // The code before the call; codeAfter is what it must be then. An earlier error stays, and
        // a conversion then gives 0 unless both units are equal, where 5 remains 5.
        i32 code;
        u64 answer;
        i32 codeAfter;
    } kCases[] = {
        {1999, kMicroseconds, kMilliseconds, 0, 1, 0},
        {3, kMilliseconds, kMicroseconds, 0, 3000, 0},
        {5, kSeconds, kSeconds, -1, 5, -1},
        {5, kSeconds, kMinutes, -1, 0, -1},
        {5, 7, kSeconds, 0, 0, kStatusInconsistent},
        {5, kSeconds, 0xFFFFFFFF, 0, 0, kStatusInconsistent},
    };
    for (const auto& test : kCases) {
        i32 code = test.code;
        // Division cuts off the remainder, so 1999 microseconds are 1 millisecond. An unknown unit
        // on either side gives 0 and an error.
        EXPECT_EQ(convertTimeUnits(test.value, test.from, test.to, &code), test.answer);
        EXPECT_EQ(code, test.codeAfter);
    }
    // A positive code does not count as an error: success leaves it alone and a later failure
    // replaces it.
    i32 code = 3;
    EXPECT_EQ(narrowU64ToU32(0xFFFFFFFF, &code), 0xFFFFFFFF);
    EXPECT_EQ(code, 3);
    // Too large a value keeps its low 32 bits, so 0x100000005 becomes 5, and the loss is reported.
    EXPECT_EQ(narrowU64ToU32(0x100000005, &code), 5u);
    EXPECT_EQ(code, kStatusValueExceeds32Bits);
}

}  // namespace
