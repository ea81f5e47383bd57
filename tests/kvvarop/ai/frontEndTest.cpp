/*
 * Programs the front end of a simulated board and checks both what the converter then sees and how
 * long the programming takes. expect() sends one channel entry the whole way, from the front end
 * through engine and FIFO to a voltage. The FrontEndList tests commit lists directly and judge by
 * duration, register log and status code whether the hardware was programmed.
 */
#include "kvrtkit/driverParameters.h"
#include "kvvarorlp/tModuleWide.h"
#include "support/tSimulatedAI.h"
#include "support/tTargetFolder.h"

namespace nSylP100 {
namespace {

using namespace nSylRLP100;

struct tInput {
    i32 positive, negative;
    i32 millivolts;  // that the channels see
};
constexpr tInput kConnector{kPointConnector, kPointConnector, 1000};

// An input other than the connector replaces both of the entry's own; with kPointConnector as the
// positive one, the negative one is ignored. The engine is uncommitted at the end, so that the
// next call can program the same board anew.
void expect(tSimulatedAI& simulated, const tInput& input, i32 volts = 10) {
    tAIChannelEntry entry = tSimulatedAI::makeEntry(2);
    if (input.positive != kPointConnector) {
        entry.positiveInput = input.positive;
        entry.negativeInput = input.negative;
    }
    entry.range = {{-volts, 0}, {volts, 0}};
    simulated.ai.frontEnd->clearChannels(simulated.status);
    simulated.ai.frontEnd->addChannel(entry, simulated.status);
    simulated.ai.frontEnd->commit(simulated.status);
    simulated.setTiming(2000, 2);
    simulated.ai.fifo->clear(simulated.status);
    simulated.ai.engine->commit(simulated.status);
    simulated.ai.engine->arm(simulated.status);
    simulated.ai.engine->start(simulated.status);
    tThreadUtility::sleep(1);
    u16 samples[3] = {};
    EXPECT_EQ(simulated.ai.fifo->read(samples, 3, simulated.status), 2u);
    // The codes span 2.02 times the range's limit: at +-10 V, 1 V is code 3244, and 3244 * 10 *
    // 2020 / 65536 gives 999 mV, within the tolerance of 1.
    EXPECT_NEAR(static_cast<i16>(samples[1]) * volts * 2020 / 65536, input.millivolts, 1)
        << input.positive << " - " << input.negative;
    simulated.ai.engine->disarm(simulated.status);
    simulated.ai.engine->uncommit(simulated.status);
    EXPECT_EQ(simulated.status.code, 0);
}

TEST(FrontEnd, ChannelsSeeWhatTheirEntriesSelect) {
    tSimulatedAI r754;
    r754.board->setRamp(false);
    r754.board->setInput(2, 1);
    for (const tInput& input :
         {kConnector, {kPointReference, kPointGround, 5000}, {kPointGround, kPointGround, 0}, kConnector})
        expect(r754, input);
    for (const i32 volts : {10, 5, 2, 1})
        expect(r754, {kPointConnector, kPointConnector, volts == 1 ? 999 : 1000}, volts);
}

TEST(FrontEnd, ChannelsOfAnIsolatedBoardAlsoSeeItsOutputs) {
    tSimulatedAI r784(nSimulation::tModel::kR784);
    r784.board->setRamp(false);
    r784.board->setInput(2, 1);
    for (const tInput& input : {kConnector,
                                {kPointThermometer, kPointGround, 750},
                                {kPointOwnOutput, kPointConnector, 0},
                                {kPointReference, kPointGround, 5000},
                                kConnector})
        expect(r784, input);
}

class FrontEndList : public testing::Test, public tSimulatedAI {
  protected:
    // The descriptor gives microseconds, whereas commit() below measures in nanoseconds.
    const u64 settling = descriptor.aiRecord->converter->frontEnd->settleTimes->rangeChange * 1000;

    u64 commit() {
        const u64 start = tPlatformClock::now();
        ai.frontEnd->commit(status);
        return tPlatformClock::now() - start;
    }
    void set(const tAIChannelEntry& entry) {
        ai.frontEnd->clearChannels(status);
        ai.frontEnd->addChannel(entry, status);
    }
};

TEST_F(FrontEndList, OnlyAChangeOfRangeTakesTimeToSettle) {
    tThreadUtility::sleep(1);
    const u64 first = commit();
    ai.frontEnd->uncommit(status);
    // The second commit finds the same range already in place, so it must be shorter than the
    // first by at least the settling time.
    EXPECT_GE(first, commit() + settling);
    EXPECT_EQ(status.code, 0);
}

// Stands before the board does, which asks once.
struct tHurry {
    tHurry() { target.write("kvvexa.ini", "[sylrp]\nBypassProgramConfigFIFODelay = 1"); }

    const tTargetFolder target;
    nKvRtkit100::tFileDriverParametersDataProvider files{"/kvvexa.ini", "/kv-rt.ini"};
    const nSylRLP100::tModuleWide<nKvRtkit100::tGlobalDriverParametersImpl> parameters{files};
};

// tHurry is the first base, so its parameters stand before the board of FrontEndList is built, and
// they outlast it.
class FrontEndInAHurry : tHurry, public FrontEndList {};

TEST_F(FrontEndInAHurry, DoesNotWaitForInputsToSettle) {
    const u64 first = commit();
    ai.frontEnd->uncommit(status);
    EXPECT_LT(first, commit() + settling);
    EXPECT_EQ(status.code, 0);
}

// The supervisor hands the same list over again and takes the mark away, though the hardware never got it.
TEST_F(FrontEndList, IsProgrammedAtTheNextCommitWhenItNeverWas) {
    // Holding the register makes the commit time out, so the list is still owed to the hardware
    // even though isChanged is cleared below. The third commit then has nothing left to write.
    board->hold(0x414, true);
    commit();
    EXPECT_EQ(takeCode(), kStatusHardwareTimeout);
    board->hold(0x414, false);
    ai.frontEnd->isChanged = false;
    board->setLogging(true);
    commit();
    EXPECT_GT(board->takeLog().size(), 10u);
    commit();
    EXPECT_TRUE(board->takeLog().empty());
    EXPECT_EQ(status.code, 0);
}

TEST_F(FrontEndList, WhatTheBoardLacksIsRefused) {
    tAIChannelEntry entry = makeEntry(4);
    set(entry);
    commit();
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    entry = makeEntry(0);
    entry.range = {{-3, 0}, {3, 0}};
    set(entry);
    commit();
    EXPECT_EQ(takeCode(), kStatusInconsistent);
}

}  // namespace
}  // namespace nSylP100
