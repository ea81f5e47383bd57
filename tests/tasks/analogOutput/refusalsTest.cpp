// What an output task refuses, and what it makes of the sizes that it takes.
#include "tOutputRig.h"

namespace nTest {
namespace {

using tRig = tOutputRig;

struct tRefusal {
    const char* model;
    i32 code;
    tItems items;
    std::function<void(tRig&)> spoil;  // a finite task of 1000 updates on ao1 and ao0
};

// No model allows it.
void forceOption(tRig& rig) {
    for (const char16_t* channel : {u"ao0", u"ao1"})
        nKvExpert200::castToAttribute<u32>(
            rig.task->findAttribute(kAOChannelAttribute6287, channel, rig.status))
            ->attachRange(nullptr, nullptr);
    rig.set(kAOChannelAttribute6287, 1);
}

// clang-format off
const tRefusal kRefusals[]{
    {"R754", kStatusValueOutOfRange,                outsideRange({kItemChannel}),           [](tRig& r) { r.set(kAOMinimum, -12); }},
    {"R754", kStatusMaximumNotAboveMinimum,         conflicts(3, {kItemChannel}),           [](tRig& r) { r.set(kAOMinimum, 5); r.set(kAOMaximum, -5); }},
    {"R754", kStatusValueOutOfRange,                notInList({kItemChannel}),              [](tRig& r) { r.set(kAOReferenceValue, 5); }},
    {"R754", kStatusLimitsNeedOtherReference,       conflicts(3, {kItemChannel}),           [](tRig& r) { r.set(kAOReferenceValue, 10); r.set(kAOMinimum, 10); }},
    {"R754", kStatusLimitsNeedOtherRange,           conflicts(3, {kItemChannel}),           [](tRig& r) { r.set(kAORangeHigh, 10); r.set(kAOMinimum, 10); }},
    {"R754", kStatusChannelsDisagree,               {kItemDevice, kItemAttribute},          [](tRig& r) { r.set(kAOTransferMechanism, kDMA, u"ao0"); }},
    {"R754", kStatusChannelsDisagree,               {kItemDevice, kItemAttribute},          [](tRig& r) { r.set(kAOOnlyOnboardMemory, 1, u"ao1"); }},
    {"R754", kStatusOnboardOnlyNeedsRegeneration,   {kItemChannel},                         [](tRig& r) { r.set(kAOOnlyOnboardMemory, 1); r.set(kRegenerationMode, kDoNotRegenerate); }},
    {"R754", kStatusOnboardOnlyWithProgrammedIO,    {kItemChannel},                         [](tRig& r) { r.set(kAOOnlyOnboardMemory, 1); r.set(kAOTransferMechanism, kProgrammedIO); }},
    {"R754", kStatusGroundReferenceNotAllowed,      attributes(2),                          [](tRig& r) { r.set(kAOGroundReference, 1); }},
    {"R754", kStatusValueOutOfRange,                {kItemDevice, kItemAttribute, kItemRequestedValue, kItemAllowedValues}, [](tRig& r) { r.set(kOutputOnboardBufferSize, 8191); }},
    {"R745", kStatusValueOutOfRange,                {kItemDevice, kItemAttribute, kItemRequestedValue, kItemAllowedValues}, [](tRig& r) { r.set(kOutputOnboardBufferSize, 16'777'217); }},
    {"R754", kStatusOnboardMemoryTooSmall,          {kItemOnboardSamples, kItemBufferSize}, [](tRig& r) { r.set(kAOOnlyOnboardMemory, 1); r.set(kOutputBufferSize, 4096); }},
    {"R745", kStatusOnboardMemoryTooSmall,          {kItemOnboardSamples, kItemBufferSize}, [](tRig& r) { r.set(kAOOnlyOnboardMemory, 1); r.set(kAOTransferMechanism, kDMA); r.reset(kOutputBufferSize); r.set(kOutputOnboardBufferSize, 512); }},
    {"R754", kStatusNoMemory,                       attributes(1),                          [](tRig& r) { r.set(kOutputBufferSize, 2'147'483'648u); }},
    {"R754", kStatusBufferWithOnDemand,             conflicts(2),                           [](tRig& r) { r.set(kSampleTimingType, kOnDemand); }},
    {"R754", kStatusBufferWithOnDemand,             conflicts(2),                           [](tRig& r) { r.set(kSampleTimingType, kOnDemand); r.set(kAOSampleClockIsTimebase, 1); }},
    {"R754", kStatusOutputOptionNeedsProgrammedIO,  conflicts(2),                           [](tRig& r) { forceOption(r); }},
    {"R754", kStatusOutputOptionWithSoftwareUpdate, {},                                     [](tRig& r) { forceOption(r); r.reset(kOutputBufferSize); r.reset(kSampleTimingType); r.set(kAOSampleClockIsTimebase, 1); }},
    {"R784", kStatusOutputOptionWithSinglePoint,    {},                                     [](tRig& r) { forceOption(r); r.reset(kOutputBufferSize); r.set(kSampleMode, kHardwareTimedSinglePoint); }},
    {"R754", kStatusOutputBufferWithProgrammedIO,   conflicts(2),                           [](tRig& r) { r.set(kAOTransferMechanism, kProgrammedIO); }},
    {"R754", kStatusOutputMechanismNeedsBuffer,     conflicts(2),                           [](tRig& r) { r.set(kAOTransferMechanism, kDMA); r.set(kOutputBufferSize, 0); }},
    {"R784", kStatusOutputMechanismWithSinglePoint, conflicts(1),                           [](tRig& r) { r.set(kAOTransferMechanism, kDMA); r.set(kSampleMode, kHardwareTimedSinglePoint); }},
    {"R784", kStatusBufferWithSinglePoint,          conflicts(2),                           [](tRig& r) { r.set(kSampleMode, kHardwareTimedSinglePoint); }},
    {"R784", kStatusSinglePointNeedsClock,          properties(2),                          [](tRig& r) { r.set(kSampleMode, kHardwareTimedSinglePoint); r.set(kSampleTimingType, kOnDemand); }},
    {"R754", kStatusWaitModeNotAllowed,             conflicts(5),                           [](tRig& r) { r.set(kWriteWaitMode, kWaitPoll); r.set(kOutputBufferSize, 0); }},
    {"R754", kStatusBufferTooSmall,                 {},                                     [](tRig& r) { r.set(kAOTransferMechanism, kInterrupts); r.set(kAOTransferCondition, kRequestHalfFIFO); r.set(kRegenerationMode, kDoNotRegenerate); }},
    {"R750", kStatusUnknownAttribute,               {kItemDevice, kItemAttribute},          [](tRig& r) { r.set(kAOTransferMechanism, kInterrupts); r.set(kAOTransferCondition, kRequestHalfFIFO); }},
    {"R754", kStatusValueOutOfRange,                notInList(),                            [](tRig& r) { r.set(kAOTransferMechanism, kInterrupts); r.set(kAOTransferCondition, kOutputCondition10240); }},
    {"R754", kStatusBufferNotAMultipleOfInterval,   {kItemProperty, kItemRequestedValue, kItemBufferSize}, [](tRig& r) { r.set(kOutputTransferGranule, 300); }},
    {"R754", kStatusIntervalNotAMultipleOfTransfer, {kItemProperty, kItemRequestedValue},   [](tRig& r) { r.renewTask({0}); r.setClock(1000, 1000); r.set(kOutputTransferGranule, 1); }},
    {"R740", kStatusSampleCountNotAMultiple,        attributes(2),                          [](tRig& r) { r.renewTask({0}); r.setClock(1000, 1000, 1001); }},
    {"R740", kStatusBufferSizeNotAMultiple,         attributes(2),                          [](tRig& r) { r.renewTask({0}); r.setClock(1000, 1001, 1000); }},
    {"R754", kStatusRateTooHigh,                    attributes(1, {kItemMaximumRate, kItemTaskChannelCount}), [](tRig& r) { r.set(kSampleClockRate, 3e6); }},
    {"R754", kStatusRateTooHigh,                    attributes(1, {kItemMinimum, kItemMaximumRate, kItemTaskChannelCount}), [](tRig& r) { r.set(kSampleClockDivisor, 7); }},
    {"R754", kStatusSoftwareUpdateNeedsOnDemand,    {},                                     [](tRig& r) { r.set(kAOSampleClockIsTimebase, 1); }},
    {"R754", kStatusTriggerNeedsClock,              attributes(2),                          [](tRig& r) { r.reset(kOutputBufferSize); r.reset(kSampleTimingType); r.set(kPauseTriggerType, kDigitalLevel); }},
    {"R754", kStatusValueOutOfRange,                outsideRange(),                         [](tRig& r) { r.set(kSamplesPerChannel, 1); }},
    {"R784", kWarningUpdateRateTooHigh,             {},                                     [](tRig& r) { r.set(kSampleClockRate, 300e3); }},
};
// clang-format on

TEST(OutputRefusals, EachComesWithItsItemsAndTheCorrectedTaskRuns) {
    for (const tRefusal& refusal : kRefusals) {
        SCOPED_TRACE(std::to_string(refusal.code) + ", row " + std::to_string(&refusal - kRefusals));
        tRig rig(refusal.model);
        rig.setClock(100'000, 1000, 1000);
        refusal.spoil(rig);
        ASSERT_EQ(rig.status.code, 0) << rig.describe();
        rig.task->verify(rig.status);
        EXPECT_EQ(rig.getReportItems(), refusal.items) << rig.describe();
        EXPECT_EQ(rig.takeCode(), refusal.code);

        const auto resetAll = [&](auto... ids) { (rig.reset(ids), ...); };
        resetAll(kAOReferenceValue, kAORangeHigh, kAOTransferMechanism, kAOTransferCondition,
                 kAOOnlyOnboardMemory, kAOGroundReference, kRegenerationMode, kOutputOnboardBufferSize,
                 kWriteWaitMode, kOutputTransferGranule, kSampleClockDivisor, kAOSampleClockIsTimebase,
                 kPauseTriggerType, kAOChannelAttribute6287);
        rig.set(kAOMinimum, -10);
        rig.set(kAOMaximum, 10);
        rig.setClock(100'000, 1000, 1000);
        rig.startWith(1000);
        EXPECT_EQ(rig.finish().size(), 1000u);
    }
}

TEST(OutputRefusals, TheTextNamesWhatIsWrong) {
    tRig rig;
    const auto expectText = [&](i32 code, std::initializer_list<const char*> parts) {
        for (const char* part : parts)
            EXPECT_NE(rig.describe().find(part), std::string::npos) << part << " in " << rig.describe();
        EXPECT_EQ(rig.takeCode(), code);
    };
    rig.task->createChannel(u"again", u"Dev1/AO1", rig.status);
    EXPECT_EQ(rig.getReportItems(), (tItems{kItemPhysicalChannel, kItemRequestedChannel, kItemDevice}));
    expectText(kStatusOutputUsedTwice, {"ao1", "again", "Dev1"});

    rig.set(kAOMinimum, -12, u"ao0");
    rig.task->verify(rig.status);
    expectText(kStatusValueOutOfRange, {"ao0", "4487", "-12"});

    rig.set(kAOMinimum, -10);
    rig.setClock(3e6, 10);
    rig.task->verify(rig.status);
    expectText(kStatusRateTooHigh, {"4932", "2500000"});
    EXPECT_EQ(rig.get(kMaximumSampleRate), 2.5e6);

    rig.setClock(1000, 10);
    rig.set(kAOMaximum, 2, u"ao0");
    rig.write({2, 1, 2, 3});
    expectText(kStatusValueOutOfRange, {"ao0", "Requested value: 3", "Maximum: 2"});
    EXPECT_EQ(rig.write(std::vector<f64>(2 * 11)), 10u);
    expectText(kStatusTimeout, {"Buffer size: 10"});
}

TEST(OutputRefusals, TheClaimsOfARefusedTriggerAreGivenUp) {
    tRig rig("R745");
    rig.setClock(1000, 10);
    rig.set(kStartTriggerType, kAnalogEdge);
    rig.set(kStartTriggerAnalogSource, u"PFI0");
    rig.set(kStartTriggerLevel, 1);
    rig.set(kPauseTriggerType, kAnalogLevel);
    rig.set(kPauseTriggerAnalogSource, u"PFI0");
    rig.set(kPauseTriggerLevel, 2);
    rig.task->verify(rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusTriggersDisagree);
    rig.set(kStartTriggerLevel, 2);
    rig.task->verify(rig.status);
}

TEST(OutputAttributes, ALaterChannelStartsWithTheFirstOnesTransfer) {
    tRig rig("R754", {1});
    rig.setClock(1000, 10);
    rig.set(kAOTransferMechanism, kInterrupts);
    rig.set(kAOOnlyOnboardMemory, 1);
    rig.task->createChannel(u"later", u"Dev1/ao0", rig.status);
    rig.task->verify(rig.status);
    EXPECT_EQ(rig.get(kAOTransferMechanism, u"later"), kInterrupts);
    EXPECT_EQ(rig.get(kAOOnlyOnboardMemory, u"later"), 1u);
    EXPECT_EQ(rig.get(kPhysicalChannel, u"later"), u"Dev1/ao0");

    // What it has taken over is part of what it exports, or the restored channels would disagree.
    nKvBroker100::tBufferObjectWriter exported;
    rig.task->findAttribute(kAOTransferMechanism, u"later", rig.status)
        ->exportUserDesiredValue(exported, rig.status);
    nKvBroker100::tBufferObjectReader reader(exported.getBytes());
    nKvExpert200::tAttribute<i32> restored{reader.readI32(&rig.status.code)};
    restored.importUserDesiredValue(reader, rig.status);
    EXPECT_EQ(restored.getUserValue(), kInterrupts);

    rig.task->removeChannel(u"ao1", rig.status);
    rig.task->verify(rig.status);
    EXPECT_EQ(rig.findBlock<tAORefactorTimingSettings>()->timingRecord.channels, std::vector<u32>{0});
    EXPECT_EQ(rig.get(kOutputOnboardBufferSize), 8191u);
}

TEST(OutputAttributes, TheDACsKnowNeitherQuery) {
    tRig rig;
    rig.task->commit(rig.status);
    rig.get(kAOFirstDACQuery);
    EXPECT_EQ(rig.takeCode(), kStatusNotSupported);
    EXPECT_TRUE(rig.get(kAOFirstDACQueryChannels).empty());
    EXPECT_EQ(rig.takeCode(), kStatusListNotPrepared);
    rig.get(kAOOffsetValue);  // the boards have one offset only
    EXPECT_EQ(rig.takeCode(), kStatusUnknownAttribute);
}

TEST(OutputSizes, ALongRunOfAnOlderBoardIsCountedInBuffers) {
    constexpr u32 kMost = 16'777'216;
    const std::pair<u64, std::array<u32, 3>> cases[]{
        {kMost, {kMost, 0, 1}}, {kMost + 1, {1, kMost, 2}}, {2 * kMost, {kMost, kMost, 2}}};
    tRig rig("R740");
    for (const auto& [updates, counts] : cases) {
        rig.setClock(1000, 10, updates);
        rig.task->verify(rig.status);
        const nSylP100::tAOTimingRecord& record = rig.findBlock<tAORefactorTimingSettings>()->timingRecord;
        EXPECT_EQ((std::array{record.firstBufferUpdates, record.laterBufferUpdates, record.buffers}), counts);
    }
    EXPECT_EQ(rig.get(kOutputOnboardBufferSize), 1024u);
}

TEST(OutputSizes, OfALargeMemoryATaskGetsAPowerOfTwo) {
    tRig rig("R750", {0});
    rig.setClock(1000, 5000, 6000);
    rig.set(kAOTransferMechanism, kInterrupts);
    const auto expectWindow = [&](u32 samples, u32 halfBytes) {
        rig.task->verify(rig.status);
        const nSylP100::tAOTimingRecord& record = rig.findBlock<tAORefactorTimingSettings>()->timingRecord;
        EXPECT_EQ(rig.get(kOutputOnboardBufferSize), samples);
        EXPECT_EQ(record.memoryWindow, 2 * samples);
        EXPECT_EQ(record.halfWindow, halfBytes);
        EXPECT_EQ(record.totalBytes, 12'000u);
        EXPECT_EQ(rig.findBlock<tAOInterruptWriterSettings>()->refillBytes, halfBytes);
        EXPECT_EQ(rig.findBlock<tAOInterruptWriterSettings>()->prefillBytes, std::min(2 * samples, 12'000u));
    };
    expectWindow(33'554'432, 4096);
    rig.set(kOutputOnboardBufferSize, 1000);
    expectWindow(1024, 1024);
}

}  // namespace
}  // namespace nTest
