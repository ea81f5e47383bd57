// Records that the pins start, clock and end, and channels that run through an accessory.
#include <bit>

#include "kvvarop/eeprom/qrt/contentMaps.h"
#include "support/tInputRig.h"

namespace nTest {
namespace {

using nSimulation::tLines;

struct AtThePins : testing::TestWithParam<std::tuple<const char*, i32>>, tInputRig {
    AtThePins() : tInputRig(std::get<0>(GetParam()), 3) {
        set(kAITransferMechanism, std::get<1>(GetParam()));
    }
};
INSTANTIATE_TEST_SUITE_P(, AtThePins,
                         testing::Combine(testing::Values("R754", "R784", "R753", "R773"),
                                          testing::Values(kDMA, kInterrupts)));

TEST_P(AtThePins, NothingComesBeforeTheStartEdgeAndEachScanPulsesAnOutput) {
    setClock(10'000, 100);
    set(kStartTriggerType, kDigitalEdge);
    set(kStartTriggerDigitalSource, u"PFI1");
    set(kSampleClockDestinations, std::vector<tName>{u"PFI7"});
    EXPECT_TRUE(readRaw(1, 500).empty());
    EXPECT_EQ(takeCode(), kStatusTimeout);
    EXPECT_EQ(device.getScanCount(), 0u);
    pulse(1);
    EXPECT_EQ(readRaw(100), getScans(0, 100));
    EXPECT_EQ(board.takePulses(tLines::kPFI, 7), 100u);
}

TEST_P(AtThePins, TenPulsesOfAnOutsideClockGiveTenScans) {
    setClock(500, 10);
    set(kSampleClockSource, u"PFI2");
    task->start(status);
    pulse(2, 9);
    EXPECT_EQ(task->waitUntilDone(100, status), 0u);
    pulse(2, 5);
    EXPECT_EQ(readRaw(11), getScans(0, 10));
    EXPECT_EQ(takeCode(), kStatusRunHasEnded);
}

TEST_P(AtThePins, TheRecordLiesAroundItsReferenceEdge) {
    setClock(500, 1000);
    set(kSampleClockSource, u"PFI2");
    setReferenceTrigger(100);
    task->start(status);
    pulse(2, 500);
    pulse(1);
    pulse(2, 950);
    EXPECT_EQ(readRaw(1000), getScans(400, 1000));
}

// The input rises by 1 mV from scan to scan. Answers the volts of the first one.
f64 startOnRamp(tInputRig& rig, f64 level) {
    rig.setClock(100'000, 100);
    rig.set(kStartTriggerType, kAnalogEdge);
    rig.set(kStartTriggerAnalogSource, u"ai1");
    rig.set(kStartTriggerLevel, level);
    rig.board.setInput(1, 0);
    rig.task->start(rig.status);
    rig.board.setInput(
        1, [begin = tPlatformClock::now()](u64 time) { return 100.0 * f64(time - begin) / kSecond; });
    const std::vector<f64> volts = rig.read(100);
    return volts.size() > 1 ? volts[1] : NAN;
}

TEST(AnalogStart, BeginsAtItsLevel) {
    tInputRig rig("R754", 2);
    EXPECT_NEAR(startOnRamp(rig, 2.0), 2.0, 0.04);  // the comparator's steps are 20 mV
}

TEST(AnalogStart, FollowsTheStoredGainAndOffsetOfAnOlderBoard) {
    const auto expectStart = [](f32 gain, f32 offset, f64 volts, i32 code) {
        SCOPED_TRACE(gain);
        tInputRig rig("R753", 2);
        const auto map = nSylP100::createQRTContentMap(rig.device.getDescriptor(), rig.status);
        using namespace nSylP100;
        for (const auto& [kind, value] : {std::pair{kFirstTriggerGain, gain},
                                          {kFirstTriggerOffset, offset},
                                          {kSecondTriggerGain, gain},
                                          {kSecondTriggerOffset, offset}}) {
            const u32 address =
                map->getCalibrationItem({kind, kTriggerSection, 1, nSylRLP100::k10V}, rig.status).address;
            for (u32 byte = 0; byte < sizeof value; ++byte)
                rig.board.setEEPROM(address + byte,
                                    static_cast<u8>(std::bit_cast<u32>(value) >> (24 - 8 * byte)));
        }
        rig.task.reset();
        rig.restartDevice();
        rig.renewTask(2);
        EXPECT_NEAR(startOnRamp(rig, 2.0), volts, 0.01);
        EXPECT_NEAR(rig.get(kStartTriggerLevel), 2.0, 0.01);
        EXPECT_EQ(rig.takeCode(), code);
    };
    expectStart(1, 0, 2.0, 0);
    // A comparator that is said to see 1 % and 30 mV too much is set so much lower.
    expectStart(1.01f, 0.03f, 1.95, 0);
    // Constants that are erased or damaged count as none.
    expectStart(std::bit_cast<f32>(~u32{0}), 0, 2.0, kWarningInputCalibrationInvalid);
    expectStart(1, INFINITY, 2.0, kWarningInputCalibrationInvalid);
    expectStart(0, 0, 2.0, kWarningInputCalibrationInvalid);
}

TEST(Accessory, AChannelRunsThroughItsExpertsAndReadsTheSameVolts) {
    tInputRig rig("R754", 0);
    nKelm100::addAccessory({.board = rig.device.getGUID(),
                            .accessory = nKvBroker100::tGUID({1, 1, 1, 1}),
                            .entry = nKvBroker100::tGUID({2, 2, 2, 2}),
                            .productID = 0xA601},
                           rig.status);
    rig.board.setInput(3, 5.0);
    rig.addChannels(4);
    EXPECT_NEAR(rig.read(1).at(3), 5.00007, 5e-6);
    EXPECT_TRUE(rig.get(kAICJCChannelName, u"ai3") == u"ai0");
    EXPECT_TRUE(rig.get(kAIAccessoryName, u"ai3") == u"TQ-601");
    EXPECT_TRUE(rig.get(kAISensorInitializer, u"ai0") == u"nSylX100::tTQ_601CJCSensorARI");

    // The diagram shows how the channel is wired now.
    rig.task->stop(rig.status);
    for (const auto& [source, pin] : {std::pair{u"_calref_vs_aignd", u""}, {u"_external_channel", u"8"}}) {
        rig.set(kAIInputSource, source);
        EXPECT_TRUE(rig.get(kAINegativeInputTerminal, u"ai3") == pin);
    }

    // An export has what was set through the accessory.
    rig.set(kInputBufferSize, 0x5A5B5C5D);
    rig.task->setAttribute(kAIMaximum, 4.321, u"ai3", rig.status);
    nKvBroker100::tBufferObjectWriter writer;
    rig.task->exportConfiguration(writer, rig.status);
    const auto countInExport = [bytes = writer.getBytes()](auto value) {
        const auto wanted = std::bit_cast<std::array<u8, sizeof value>>(value);
        u32 count = 0;
        for (std::size_t at = 0; at + wanted.size() <= bytes.size(); ++at)
            count += std::ranges::equal(bytes.subspan(at, wanted.size()), wanted);
        return count;
    };
    EXPECT_EQ(rig.takeCode(), 0);
    EXPECT_EQ(countInExport(u32{0x5A5B5C5D}), 3u);  // in the group of each device expert of the chain
    EXPECT_EQ(countInExport(4.321), 1u);
    EXPECT_EQ(countInExport(i32{kAICJCChannelName}), 2 * 4u);  // the accessory's and the board's
}

}  // namespace
}  // namespace nTest
