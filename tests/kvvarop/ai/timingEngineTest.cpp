/*
 * Checks what the timing engine stores in the registers of the chip, in which order, and how its
 * observers learn that a record has ended. A register file takes the place of the board: tests
 * read its outputs or its log of stores, and play the hardware by setting the input at 0x104 and
 * running interrupt rounds. The first stage of an interrupt and the deferred one have rounds of
 * their own, so a test can put other calls between them. Settings and register contents stay from
 * one run to the next, so later steps of a test depend on earlier ones.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvrtp/scheduler.h"
#include "kvvarop/ai/tarsel/tTarselAITimingControllerPrimitive.h"
#include "support/tTestDevice.h"

namespace {

using nKvDiag100::tStatus2;
using tBase = nSylP100::tBaseAITimingControllerPrimitive;
using namespace nSylP100;
using tEngine = nSylP100::tTarselAITimingControllerPrimitive;

constexpr u32 kNotSet = tBase::kNotSet;

// Counts the two stages apart, so a test can tell a record end that was reported twice from one
// whose second stage is still to come.
struct tLastConvert : tBase::iLastConvertObserver {
    u32 notified = 0, deferred = 0;

    u32 notify(tBase&, tStatus2&) override {
        ++notified;
        return 1;
    }
    void deferredNotify(tBase&, tStatus2&) override { ++deferred; }
};

// Both stages of the interrupt run by hand.
class tTimingEngine : public testing::Test {
  protected:
    u32 get(u32 offset, u32 width = 16) { return board.getOutput(0, offset, width); }
    // The second count reaches the engine through setPostTriggerCount. With 900 and 100 the
    // registers get 899 at 0x124 and 99 at 0x128.
    void setFinite(u32 scans, u32 preTriggerScans = 0) {
        engine.setTimingMode(tAITimingMode::kSampleClocked, status);
        engine.setAcquisitionKind(tAIAcquisitionKind::kFinite, status);
        engine.setScanCount(scans, status);
        engine.setPostTriggerCount(preTriggerScans, status);
        engine.setSILoadA(2000, status);
        engine.setSILoadB(2000, status);
    }
    // Runs the first stage only. The input goes back to 0x1000 afterwards, so a later round does
    // not find the same record end again.
    void endRecordInHardware() {
        board.setInput(0, 0x104, 16, 0x9040);
        nKvHostSim::runInterruptRound(*device.getBus());
        board.setInput(0, 0x104, 16, 0x1000);
    }

    // From here on each member is built from those above it, so the order has to stay.
    nKvHostSim::tRegisterFile board;
    tTestDevice device{&board};
    tStatus2 status;
    tLastConvert lastConvert;
    nSylRLP100::nTarsel::tTarsel map{device.getBus(), device.getWindow(), &status};
    nSylRLP100::tTarselInterruptDispatcher dispatcher{map, 1, status};
    tEngine engine{map, dispatcher, status};
};

TEST_F(tTimingEngine, SourcesInsideTheChipKeepTheirOwnEdge) {
    using tGroup = tBase::tSourceGroup;
    using tSettings = tBase::tSettings;
    // Each row calls one setter and compares the settings group that it fills. Source 5 keeps the
    // values it is given and gets 0, 1, 1 for those not set. The named sources get values of their
    // own instead, except that the reference trigger at constant low keeps its polarity of 7.
    const struct {
        void (tBase::*set)(u32, u32, u32, u32, tStatus2&);
        tGroup tSettings::* group;
        tGroup given, stored;
    } cases[] = {
        // clang-format off
        {&tBase::setStartTrigger,     &tSettings::scanStart,       {kAISoftwareStart, 1, 0, 0},    {kAISoftwareStart, 0, 1, 1}},
        {&tBase::setStartTrigger,     &tSettings::scanStart,       {5, kNotSet, kNotSet, kNotSet}, {5, 0, 1, 1}},
        {&tBase::setStartTrigger,     &tSettings::scanStart,       {5, 1, 0, 0},                   {5, 1, 0, 0}},
        {&tBase::setReferenceTrigger, &tSettings::scanStop,        {kAIConstantLow, 7, 1, 1},      {kAIConstantLow, 7, 0, 0}},
        {&tBase::setReferenceTrigger, &tSettings::scanStop,        {kAISoftwareStop, 1, 1, 0},     {kAISoftwareStop, 0, 0, 1}},
        {&tBase::setSampleClock,      &tSettings::recordStart,     {kAIConstantLow, 0, 1, 0},      {kAIConstantLow, 1, 0, 1}},
        {&tBase::setStopSource,       &tSettings::recordReference, {kAIOwnSource, 1, 0, 0},        {kAIOwnSource, 0, 1, 1}},
        // clang-format on
    };
    // An array compares all four words at once and is printed when they differ.
    const auto words = [](const tGroup& group) {
        return std::array{group.source, group.polarity, group.edge, group.synchronous};
    };
    for (const auto& row : cases) {
        (engine.*row.set)(row.given.source, row.given.polarity, row.given.edge, row.given.synchronous,
                          status);
        EXPECT_EQ(words(engine.getSettings().*row.group), words(row.stored)) << row.given.source;
    }
}

TEST_F(tTimingEngine, ARecordIsCountedAsItsSettingsSay) {
    // The source is known from the start, but the reference trigger stays off until setFinite
    // gives a second count other than 0.
    engine.setStopSource(3, 1, kNotSet, kNotSet, status);
    setFinite(1000);
    engine.commit(status);
    // Counters are loaded with one less than the count: 999 for 1000 scans, and 1999 below for an
    // interval of 2000.
    EXPECT_EQ(get(0x124, 32), 999u);
    EXPECT_EQ(get(0x118) & 3, 1u);       // once, not continuous
    EXPECT_EQ(get(0x11A) & 0x2006, 0u);  // no reference trigger
    EXPECT_EQ(get(0x11C, 32), 1999u);
    engine.uncommit(status);

    setFinite(900, 100);
    engine.commit(status);
    EXPECT_EQ(get(0x124, 32), 899u);
    EXPECT_EQ(get(0x128, 32), 99u);
    EXPECT_EQ(get(0x11A) & 0x2006, 0x2006u);
    // The field reads 3 + 224 = 227, with the source 3 from setStopSource in its low five bits.
    EXPECT_EQ(get(0x17E) >> 7 & 0xFF, 3u | 7 << 5);  // the reference trigger, a falling edge
    engine.uncommit(status);

    // The counts from before stay; only the two low bits of 0x118 change, from 1 to 2.
    engine.setAcquisitionKind(tAIAcquisitionKind::kContinuous, status);
    engine.commit(status);
    EXPECT_EQ(get(0x118) & 3, 2u);
    EXPECT_EQ(status.code, 0);
}

// The simulated board would not mind another order; the chip may. What has not changed is not stored again.
TEST_F(tTimingEngine, StoresWhatTheChipExpectsInItsOrder) {
    constexpr tAITimingMode kRecord = tAITimingMode::kSampleClocked, kScan = tAITimingMode::kTriggeredScans;
    // The rows are one life of a single engine and can be neither reordered nor run alone: the
    // second commit leaves out the loads that the first has stored. Counts appear as one less and
    // in hex, so 2000 is 7CF, 20 is 13 and 10 scans are 9.
    const struct {
        tAITimingMode mode;
        void (tBase::*step)(tStatus2&);
        std::string stores;  // offset=value, and the bracket of a configuration
    } steps[] = {
        {kRecord, &tBase::commit,
         "[ 19A=0 118=709 1AE=700 17C=0 17E=0 [ 12C=1 130=13 110=800 11A=C300 ] "
         "[ 11C=7CF 120=7CF 110=200 11A=C3E0 ] 124=9 128=0 110=20 [ 180=1 110=80 ] ] "},
        {kRecord, &tBase::arm, "[ 11A=3E0 ] 110=1540 "},
        {kRecord, &tBase::start, "108=1 "},
        {kRecord, &tBase::handleRecordEnd, "[ 110=2000 ] "},
        {kRecord, &tBase::disarm, "[ 110=2000 ] [ 11A=C3E0 ] "},
        {kRecord, &tBase::uncommit, "[ 17C=3060 17E=3060 ] "},
        {kScan, &tBase::commit,
         "[ 118=708 1AE=100 17C=0 [ 11A=C1E0 110=800 11A=C3E0 ] [ 110=80 ] 118=70A ] "},
        {kScan, &tBase::arm, "[ 17E=B01F 11A=3E0 ] 110=1540 "},
        {kScan, &tBase::start, "108=4 "},
        {kScan, &tBase::disarm, "[ 110=2000 ] [ 11A=C3E0 ] [ 17E=3000 ] "},
    };
    setFinite(10);
    engine.setSI2LoadA(2, status);
    engine.setSI2LoadB(20, status);
    engine.setDivisor(2, status);
    engine.setSampleClockOption1(1, status);
    engine.setSampleClockOption2(1, status);
    // Switched on after the settings, so that the first string holds nothing from before the
    // commit.
    board.setLogging(true);
    for (const auto& row : steps) {
        // Set before every step, and the log is taken after it, so a store made by this setter
        // would show in the string of the step.
        engine.setTimingMode(row.mode, status);
        (engine.*row.step)(status);
        std::ostringstream stores;
        stores << std::hex << std::uppercase;
        for (const nKvHostSim::tRegisterAccess& access : board.takeLog()) {
            if (!access.isWrite || access.offset == 0x104)  // nor the acknowledges of old events
                continue;
            // At 0x190 the value 0x10 opens a bracket and 0x100 closes it. Any other value becomes
            // a question mark, which no row expects.
            if (access.offset == 0x190)
                stores << (access.value == 0x10 ? "[ " : access.value == 0x100 ? "] " : "? ");
            else
                stores << access.offset << '=' << access.value << ' ';
        }
        EXPECT_EQ(stores.str(), row.stores);
    }
}

TEST_F(tTimingEngine, AWrongSourceCommitsNothing) {
    engine.addLastConvertObserver(lastConvert, status);
    setFinite(10);
    // The timebase is accepted here, and the commit is what fails.
    engine.setSITimebase(18, 0, status);
    engine.commit(status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_STREQ(status.getFile(), "aiEnumTranslators");
    // The observer was added before the failed commit, yet an interrupt must not reach it.
    endRecordInHardware();
    EXPECT_EQ(lastConvert.notified, 0u);
}

TEST_F(tTimingEngine, ARecordEndsOnceWhoeverReportsIt) {
    engine.addLastConvertObserver(lastConvert, status);
    setFinite(10);
    engine.commit(status);
    board.setLogging(true);
    // The round with the hardware first has to come first: the other one leaves its warning in the
    // shared status, where this one expects 0.
    for (const bool hardwareFirst : {true, false}) {
        lastConvert = {};
        engine.arm(status);
        engine.start(status);
        if (hardwareFirst)
            endRecordInHardware();
        // After the interrupt this call finds the record over and adds nothing. Before it, the
        // call itself ends the record early and the interrupt has nothing left to report.
        engine.handleRecordEnd(status);
        if (!hardwareFirst)
            endRecordInHardware();
        nKvHostSim::runDeferredRound(*device.getBus());
        // A late report, after both stages have run, must not count either.
        engine.handleRecordEnd(status);
        EXPECT_EQ(lastConvert.notified, 1u);
        EXPECT_EQ(lastConvert.deferred, 1u);
        EXPECT_EQ(status.code, hardwareFirst ? 0 : kWarningStoppedEarly);
        engine.disarm(status);
        // Drops the stores of the run, so that the next log shows those of reprogramIfNeeded
        // alone. Only a record that was cut short gives it something to store.
        board.takeLog();
        engine.reprogramIfNeeded(status);
        EXPECT_EQ(board.takeLog().empty(), hardwareFirst);
    }
}

// The task may be faster than the interrupt, and an external trigger faster than the task.
TEST_F(tTimingEngine, ARecordThatHasEndedIsNotCutOff) {
    engine.addLastConvertObserver(lastConvert, status);
    setFinite(10);
    engine.commit(status);
    engine.arm(status);
    engine.start(status);
    // The input shows the end but no interrupt round has run yet, so handleRecordEnd has to find
    // out for itself that the record is complete.
    board.setInput(0, 0x104, 16, 0x9040);
    engine.handleRecordEnd(status);
    // The interrupt comes after all, and the observer must not be told a second time.
    endRecordInHardware();
    EXPECT_EQ(lastConvert.notified, 1u);
    EXPECT_EQ(status.code, 0);
    engine.disarm(status);
    engine.uncommit(status);

    lastConvert = {};
    engine.setSampleClock(kAIFromPFI1, kAINotInverted, kNotSet, kNotSet, status);
    engine.commit(status);
    engine.arm(status);
    // The record is over before start is called. Neither the start nor the report after it may
    // announce the end again or take it for an early stop.
    endRecordInHardware();
    engine.start(status);
    engine.handleRecordEnd(status);
    EXPECT_EQ(lastConvert.notified, 1u);
    EXPECT_EQ(status.code, 0);
}

TEST_F(tTimingEngine, WhatARunLeftUndoneDoesNotReachTheNext) {
    engine.addLastConvertObserver(lastConvert, status);
    setFinite(10);
    engine.commit(status);
    engine.arm(status);
    // Leaves the deferred stage waiting, since no deferred round runs before the disarm.
    endRecordInHardware();
    engine.disarm(status);
    lastConvert.deferred = 0;  // the bus's own thread may have been faster
    engine.arm(status);
    // What the first run left would be due now, in the middle of the second, and must have been
    // dropped.
    nKvHostSim::runDeferredRound(*device.getBus());
    EXPECT_EQ(lastConvert.deferred, 0u);
}

TEST_F(tTimingEngine, ATimedLoopIsWokenAtEachScan) {
    struct tAction : nKvSync100::iSchedulerAction {
        void disarm(tStatus2&) override { log += "disarm"; }
        void arm(tStatus2&) override { log += "arm "; }
        void fire(u64 count, u32 period) override {
            log += std::to_string(count) + "/" + std::to_string(period) + " ";
        }
        std::string log;
    } action;
    setFinite(10);
    engine.setTimedLoopAttachKind(nSylP100::tTimedLoopKind::kAtSampleEnd);
    engine.setSampleEndPeriod(7, status);
    engine.setSchedulerAction(&action);
    engine.commit(status);
    engine.arm(status);
    // Nothing takes this input back, so each of the two rounds below finds the end of a scan.
    board.setInput(0, 0x104, 16, 0x9010);
    for (int scan = 0; scan < 2; ++scan)
        nKvHostSim::runInterruptRound(*device.getBus());
    engine.disarm(status);
    // The scans are counted from 0, and 7 is the period set above. The action hears of the arm
    // before the first scan and of the disarm after the last.
    EXPECT_EQ(action.log, "arm 0/7 1/7 disarm");
}

}  // namespace
