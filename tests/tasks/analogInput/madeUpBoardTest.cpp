// Timing, transfer and stream of boards that do not exist so far, and a board behind another.
#include "kvvaror/configurationStore.h"
#include "kvvarox/ai/tAIDeviceExpert.h"
#include "kvvarox/ai/tAISampleLevelTimingExpert.h"
#include "support/tDigitizerRig.h"
#include "support/tInputRig.h"

namespace nTest {
namespace {

// An R740 whose records a test may change; the parts of its expert file their blocks in a task without
// channels.
struct MadeUpInput : testing::Test, tTaskRig {
    MadeUpInput() : tTaskRig("R740") {
        made.board.busRecord = &bus;
        timingExpert.initialize(task.get(), stored, terminals.get(), input.guid, made.board, status);
        stream.initialize(task.get(), input, status);
        attributes.bufferSize.setDefault(0, status);
        attributes.overwriteMode.setDefault(kDoNotOverwrite, status);
        attributes.waitMode.setDefault(kWaitPoll, status);
        attributes.sleepTime.setDefault(0.001, status);
        attributes.checksLateness.setDefault(0, status);
    }
    template <class T>
    void setTiming(nKvExpert200::tAttributeId<T> id, std::type_identity_t<T> value) {
        nKvExpert200::castToAttribute<T>(timingExpert.queryAttribute(id, status))
            ->setValue(nKvExpert200::kStateUserSet, value, status);
    }
    nSylX100::tAITransferValues compile() {
        nSylX100::tAITiming timing = timingExpert.analyzeTiming(status);
        timingExpert.compileTiming(channels, timing, status);
        nSylX100::tAITransferPlan plan(input, attributes, timing, channels);
        plan.chooseMechanism(status);
        plan.chooseDetails(channels.channelCount * sizeof(i16), status);
        stream.compile(plan, status);
        timingExpert.commitSettings(false, false, status);
        return plan.values;
    }

    nExpertRig::tMadeUpBoard made{"PCI-R740"};
    nSylRLP100::tBusRecord bus = *made.board.busRecord;
    const IkelmObjectEZPtr stored = openStore(u"", 0, status).openObject(device.getGUID(), status);
    const std::unique_ptr<nKvRoute220::iTerminalUtilities> terminals =
        nSylX100::createTerminalUtilities(task.get(), status);
    const nSylX100::tAIBoard input{&made.board, device.getGUID(), 16'384};
    nSylX100::tAIDeviceAttributes attributes;
    nSylX100::tAIDigitizerResult channels{
        .channelCount = 4, .scanning = {}, .shared = {}, .triggerSource = {}};
    nSylX100::tAISampleLevelTimingExpert timingExpert;
    nSylX100::tAIStreamSubExpert stream;
};

TEST_F(MadeUpInput, AMultiplexerSkipsNothingAndItsAccessoryLimitsTheRate) {
    made.frontEnd.isMultiplexed = true;
    channels.repeatFactor = 2;
    channels.scanning.mode = nSylX100::tScanningTiming::kScanned;
    compile();
    ASSERT_EQ(status.code, 0);
    const auto& tap = *findBlock<tAIImmediateTapSettings>();
    EXPECT_FALSE(tap.skipping || tap.skipBeforeLater != 0 || tap.skipAfterLater != 0);
    const auto& engine = *findBlock<tAITimingControllerSettings>();
    EXPECT_TRUE(engine.divisor == 2 && engine.siOption == 1);

    setTiming(kSampleTimingType, kSampleClock);
    setTiming(kSampleClockRate, 6e6);
    compile();
    EXPECT_EQ(getReportItems(), (tItems{kItemAttribute, kItemValue, kItemMaximum}));
    EXPECT_EQ(takeCode(), kStatusRateTooHigh);

    setTiming(kSampleClockRate, 5e6);
    setTiming(kSampleMode, kFinite);
    setTiming(kSamplesPerChannel, 1);
    compile();
    EXPECT_EQ(nExpertRig::getItemValues<u64>(status, kItemMaximum), std::vector<u64>{33'554'432});
    EXPECT_EQ(takeCode(), kStatusValueOutOfRange);
}

TEST_F(MadeUpInput, TheDefaultsFollowBoardAndBus) {
    made.ai.isMemoryOnlyByDefault = true;
    EXPECT_EQ(compile().memoryOnly, 1u);

    bus.dmaChannelCount = 0;
    setTiming(kSampleTimingType, kSampleClock);
    setTiming(kSampleClockRate, 100'000);
    for (const auto& [kind, blockSize] : {std::pair{2u, 4096u}, {5u, 512u}}) {
        bus.kind = nSylRLP100::tBusKind{kind};
        const nSylX100::tAITransferValues values = compile();
        ASSERT_EQ(status.code, 0);
        EXPECT_TRUE(values.mechanism == kInterrupts && values.memoryOnly == 0);
        EXPECT_EQ(findBlock<tAIDeviceFIFOSettings>()->transferBlockSize, blockSize);
    }
}

TEST_F(MadeUpInput, AChannelComesAndGoesWithThatOfItsParent) {
    nSylX100::tAIDeviceExpert parent, child;
    parent.initialize(task.get(), stored, status);
    child.initialize(task.get(), stored, status);
    child.setParentExpert(&parent, status);
    const auto create = [&](const char16_t* own) {
        const std::vector<nKvExpert200::tPhysicalChannelConfiguration> levels{
            {input.guid, {u"ai0"}, "", u"Dev1"}, {input.guid, {own}, "", u"Dev1"}};
        child.createChannel(u"level", {levels, 1}, status);
        return takeCode();
    };
    EXPECT_EQ(create(u"ai9"), kStatusNoSuchChannel);
    EXPECT_EQ(create(u"ai1"), 0);
    EXPECT_EQ(create(u"ai2"), kStatusPhysicalChannelUsedTwice);  // the parent's input is taken
    child.disableChannel(u"LEVEL", status);
    EXPECT_EQ(create(u"ai1"), 0);
}

}  // namespace
}  // namespace nTest
