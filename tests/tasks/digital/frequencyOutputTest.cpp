/*
 * Checks the frequency output by counting the pulses on a simulated pin while simulated time moves
 * on, and by reading the divider from the block of settings. Most tests set a frequency or a
 * terminal on the rig's task, start it and count. One drives the expert directly, to see how it
 * reports a failing list of controls, and the last uses the output as the clock of a digital
 * input.
 */
#include "kvdevcfgp/configuration.h"
#include "kvvaror/settings/tarselSettings.h"
#include "kvvarox/tarsel/ctr/frequencyOutputExperts.h"
#include "tLineRig.h"

namespace nTest {
namespace {

struct FrequencyOutput : testing::TestWithParam<std::string>, tLineRig {
    FrequencyOutput() : tLineRig(GetParam()) { task->createChannel(u"wave", u"Dev1/freqout", status); }

    // Pulses from before the call are dropped first, so the result covers the given duration
    // alone. Over the usual millisecond it is the frequency in kHz.
    u64 countPulses(u32 pin, u64 duration = kMillisecond) {
        board.takePulses(tLines::kPFI, pin);
        time.advance(duration);
        return board.takePulses(tLines::kPFI, pin);
    }

    const u32 usualPin = GetParam() == "R754" ? 14 : 8;
};
INSTANTIATE_TEST_SUITE_P(Models, FrequencyOutput, testing::Values("R754", "R784"), nameOfModel);

TEST_P(FrequencyOutput, PulsesOnItsPinFromStartToStop) {
    set(kCOFrequency, 600e3);
    // The first round uses the model's usual pin. The terminal set at the end of the body moves
    // the second round to PFI7, and the usual pin must then be silent.
    for (const u32 pin : {usualPin, 7u}) {
        task->commit(status);
        EXPECT_EQ(countPulses(pin), 0u);
        task->start(status);
        // 600 kHz cannot be made and becomes 625 kHz, which is 625 pulses in a millisecond.
        EXPECT_EQ(countPulses(pin), 625u);
        EXPECT_EQ(countPulses(pin == 7 ? usualPin : 7), 0u);
        task->stop(status);
        EXPECT_EQ(countPulses(pin), 0u);
        set(kCOOutputTerminal, u"PFI7");
    }
    task->verify(status);
    EXPECT_EQ(get(kCOOutputTerminal), u"/Dev1/PFI7");
}

TEST_P(FrequencyOutput, GoesUpToTheNextFrequencyThatItCanMake) {
    // The output divides 10 MHz, or 100 kHz when isSlow is 1, by 1 to 16, and 16 is written as 0.
    // For 3 MHz a divider of 4 would give 2.5 MHz, which is too low, so 3 is taken and gives 3.33
    // MHz. 100'001 Hz is just beyond the slow clock, so the fast one divided by 16 gives 625 kHz.
    const struct {
        f64 wanted, made;
        u32 isSlow, divider;
    } kCases[]{{1e7, 1e7, 0, 1},       {3e6, 1e7 / 3, 0, 3}, {1e7 / 7, 1e7 / 7, 0, 7}, {625e3, 625e3, 0, 0},
               {100'001, 625e3, 0, 0}, {1e5, 1e5, 1, 1},     {30e3, 1e5 / 3, 1, 3},    {6250, 6250, 1, 0}};
    for (const auto& each : kCases) {
        SCOPED_TRACE(each.wanted);
        set(kCOFrequency, each.wanted);
        task->start(status);
        const auto* const block = findBlock<nSylR100::tTarselFREQOUTPrimitiveSettings>();
        ASSERT_NE(block, nullptr) << describe();
        EXPECT_EQ(block->clockSelectFlag, each.isSlow);
        EXPECT_EQ(block->divider, each.divider);
        EXPECT_DOUBLE_EQ(get(kCOFrequency), each.made);
        // Ten milliseconds hold a hundredth of the frequency in pulses; one more or less depends
        // on where the interval begins.
        EXPECT_NEAR(countPulses(usualPin, 10 * kMillisecond), each.made / 100, 1);
        task->stop(status);
    }
}

TEST_P(FrequencyOutput, RefusesWhatItCannotMakeAndASecondChannel) {
    // The slowest possible output is 100 kHz / 16 = 6250 Hz, so 6000 has no frequency above it to
    // blame; both values lie below the range.
    for (const f64 frequency : {6000.0, 0.0}) {
        set(kCOFrequency, frequency);
        task->verify(status);
        expectError(kStatusFrequencyNotPossible, {kItemDevice, kItemChannel}, "wave");
    }
    task->createChannel(u"second", u"Dev1/freqout", status);
    expectError(kStatusOutputUsedTwice,
                {kItemChannel, kItemPhysicalChannelName, kItemChannel, kItemPhysicalChannelName}, "second");
    reset(kCOFrequency);
    set(kCOOutputTerminal, u"nowhere");
    task->verify(status);
    // The text is looked at before takeCode, which empties the status.
    EXPECT_NE(describe().find("wave"), std::string::npos) << describe();
    EXPECT_LT(takeCode(), 0);
    reset(kCOOutputTerminal);
    task->start(status);
    // With the frequency reset, the default of 10 MHz gives 10'000 pulses in a millisecond.
    EXPECT_EQ(countPulses(usualPin), 10'000u);
    task->abort(status);
    EXPECT_EQ(countPulses(usualPin), 0u);
}

TEST_P(FrequencyOutput, ExportsTheReferenceClock) {
    set(kReferenceClockDestinations, std::vector<tName>{GetParam() == "R754" ? u"PXI_Trig2" : u"XSYN2"});
    set(kReferenceClockSource, u"OnboardClock");
    task->start(status);
    board.takePulses(tLines::kTrigger, 2);
    time.advance(kMillisecond);
    EXPECT_EQ(board.takePulses(tLines::kTrigger, 2), 10'000u);
}

TEST_P(FrequencyOutput, AListOfControlsThatFailsNamesTheChannel) {
    using tExpert = nSylX100::tTarselFREQOUTDeviceExpert;
    // Refuses each item, so that the first control an expert adds already fails.
    struct : tExpert::tAdder {
        void addItem(const nKvRt100::tControlOperation&, tStatus2& own) override {
            raise(own, kStatusNoMemory);
        }
    } full;
    const auto configuration = nKvDevCfg100::tDevCfgConfiguration::initialize(u"", 0, status);
    nKvDevCfg100::tChannelConfigurationList levels;
    configuration->getDeviceConfiguration().getPhysicalChannelConfigurations(u"Dev1/freqout", levels, status);
    tExpert expert;
    expert.initialize(task.get(), configuration->getStorage(status).openObject(device.getGUID(), status),
                      status);
    expert.createChannel(u"square", {levels, 0}, status);
    expert.compile(status);
    // The adder raises a bare error; each of the four functions has to add the channel's name to
    // it. expectError empties the status for the next one.
    for (const auto add : {&tExpert::addCommitControlOperations, &tExpert::addStartControlOperations,
                           &tExpert::addStopControlOperations, &tExpert::addUncommitControlOperations}) {
        (expert.*add)(full, status);
        expectError(kStatusNoMemory, {kItemChannel}, "square");
    }
}

TEST(FrequencyOutputAsClock, ClocksADigitalInput) {
    tLineRig rig;
    const auto input = rig.makeTimed(kDigitalInput, kDMA, 1000, u"FrequencyOutput");
    rig.setLevels(0x90);
    // Started before its clock runs, so no pulse is missed.
    input->start(rig.status);
    rig.task->createChannel({}, u"Dev1/freqout", rig.status);
    rig.set(kCOFrequency, 1e4);
    rig.task->start(rig.status);
    const u64 start = tPlatformClock::now();
    EXPECT_EQ(rig.read(*input, 1000), tValues(1000, 9));
    // 1000 samples at 10 kHz take 100 ms.
    EXPECT_NEAR(tPlatformClock::now() - start, 100 * kMillisecond, 2 * kMillisecond);
}

}  // namespace
}  // namespace nTest
