// What an analog-input task refuses, what it says then, and that it runs once it is corrected.
#include "support/tInputRig.h"

namespace nTest {
namespace {

using tChange = std::function<void(tInputRig&)>;

template <class Id, class Value>
tChange with(Id id, Value value) {
    return [=](tInputRig& rig) { rig.set(id, value); };
}
template <class Id>
tChange without(Id id) {
    return [=](tInputRig& rig) { rig.reset(id); };
}

const tChange kClocked = with(kSampleTimingType, kSampleClock), kNotClocked = without(kSampleTimingType);
const tChange kSinglePoint = with(kSampleMode, kHardwareTimedSinglePoint),
              kRecord = with(kSampleMode, kFinite);
const tChange kReferenced = with(kReferenceTriggerType, kDigitalEdge);
const tChange kThirdChannel = [](tInputRig& rig) { rig.addChannels(1); };

// Each begins with two channels and nothing set.
const struct tRefusal {
    const char* model;
    std::vector<tChange> changes;
    i32 code;
    tItems items;
    tChange correction;
    // clang-format off
} kRefusals[]{
    // Timing
    {"R784", {kSinglePoint},                                                kStatusSinglePointNeedsClock,          properties(2),                                         kClocked},
    {"R754", {kClocked, kSinglePoint},                                      kStatusSinglePointNotSupported,        conflicts(1),                                          without(kSampleMode)},
    {"R784", {kClocked, kSinglePoint, kThirdChannel},                       kStatusSinglePointNeedsEvenChannels,   {kItemChannelCount},                                   kThirdChannel},
    {"R754", {kClocked, kRecord, with(kSamplesPerChannel, 1)},              kStatusValueOutOfRange,                outsideRange(),                                        with(kSamplesPerChannel, 2)},
    {"R740", {kClocked, kRecord, with(kSamplesPerChannel, 33'554'430)},     kStatusValueOutOfRange,                outsideRange(),                                        without(kSamplesPerChannel)},
    {"R740", {kClocked, kRecord, with(kSamplesPerChannel, 16'777'214)},     kStatusTooManySamples,                 attributes(1, {kItemMaximumSamples}),                  without(kSamplesPerChannel)},
    {"R740", {kClocked, kRecord, kReferenced, with(kSamplesPerChannel, 16'777'216)}, kStatusTooManySamplesAfterTrigger, attributes(1, {kItemMaximumPostTriggerSamples, kItemAttribute, kItemValue, kItemMaximumSamples}), without(kSamplesPerChannel)},
    {"R754", {kClocked, kRecord, kReferenced, with(kSamplesPerChannel, 3)}, kStatusTooFewScansAfterTrigger,        attributes(2, {kItemMinimumPostTriggerSamples}),       with(kSamplesPerChannel, 4)},
    // Mechanism and buffer
    {"R754", {with(kAITransferMechanism, kDMA)},                            kStatusMechanismWithOnDemand,          conflicts(2),                                          kClocked},
    {"R754", {with(kInputBufferSize, 100)},                                 kStatusBufferWithOnDemand,             conflicts(2),                                          without(kInputBufferSize)},
    {"R754", {kClocked, with(kInputBufferSize, 100), with(kAITransferMechanism, kProgrammedIO)}, kStatusBufferWithProgrammedIO, conflicts(2),                             without(kAITransferMechanism)},
    {"R784", {kClocked, kSinglePoint, with(kInputBufferSize, 100)},         kStatusBufferWithSinglePoint,          conflicts(2),                                          with(kInputBufferSize, 0)},
    {"R754", {kClocked, with(kInputBufferSize, 0), with(kAITransferMechanism, kInterrupts)}, kStatusInterruptsNeedBuffer, conflicts(2),                                   without(kInputBufferSize)},
    {"R754", {kClocked, with(kInputBufferSize, 0), with(kAITransferMechanism, kDMA)}, kStatusDMANeedsBuffer,       {kItemDevice},                                         without(kInputBufferSize)},
    {"R784", {with(kInputBufferSize, 0), with(kAITransferMechanism, kDMA)}, kStatusDMANeedsBuffer,                 {},                                                    kClocked},
    {"R754", {kClocked, kRecord, kReferenced, with(kInputBufferSize, 0)},   kStatusValueOutOfRange,                conflicts(2),                                          without(kInputBufferSize)},
    {"R754", {kClocked, with(kInputTransferGranule, 300)},                  kStatusBufferNotAMultipleOfInterval,   {kItemProperty, kItemRequestedValue, kItemBufferSize}, with(kInputBufferSize, 900)},
    // Request condition
    {"R754", {kClocked, with(kAITransferThreshold, 7)},                     kStatusThresholdWithoutCondition,      {kItemMissingAttribute},                               with(kAITransferCondition, kCustomThreshold)},
    {"R754", {kClocked, with(kAITransferCondition, kCustomThreshold)},      kStatusThresholdMissing,               {kItemMissingAttribute},                               with(kAITransferThreshold, 7)},
    {"R754", {kClocked, with(kAITransferCondition, kCustomThreshold), with(kAITransferThreshold, 7), with(kAITransferMechanism, kInterrupts)}, kStatusThresholdNeedsDMA, {kItemAttribute}, without(kAITransferMechanism)},
    {"R753", {kClocked, with(kAITransferMechanism, kInterrupts), with(kAITransferCondition, kFIFOHalfFull)}, kStatusUnknownAttribute, {kItemDevice, kItemAttribute},      without(kAITransferCondition)},
    {"R753", {kClocked, kRecord, with(kAITransferCondition, kAfterAcquisition)}, kStatusConditionNeedsReferenceTrigger, {kItemDevice, kItemAttribute, kItemValue, kItemAttribute, kItemValue}, kReferenced},
    {"R753", {kClocked, kRecord, kReferenced, with(kAITransferCondition, kAfterAcquisition), with(kSamplesPerChannel, 16'777'209)}, kStatusRecordExceedsOnboardMemory, {kItemDevice, kItemAttribute, kItemValue, kItemChannelCount, kItemOnboardSamples, kItemAttribute, kItemValue}, without(kSamplesPerChannel)},
    // Waiting
    {"R754", {kClocked, with(kReadWaitMode, kWaitBlocking)},                kStatusWaitForInterruptWithBuffer,     conflicts(4),                                          with(kReadWaitMode, kWaitYield)},
    {"R754", {with(kReadWaitMode, kWaitSleep)},                             kStatusSleepNeedsBuffer,               notInList(conflicts(3)),                               kClocked},
    {"R784", {kClocked, kSinglePoint, with(kReadWaitMode, kWaitBlocking), with(kNextSampleClockWaitMode, kWaitPoll)}, kStatusWaitModesDisagree, properties(2),            without(kReadWaitMode)},
};
// clang-format on

TEST(Refusals, ComeWithTheirItemsAndTheCorrectedTaskRuns) {
    for (const tRefusal& row : kRefusals) {
        SCOPED_TRACE("row " + std::to_string(&row - kRefusals) + ", " + std::to_string(row.code));
        tInputRig rig(row.model, 2);
        for (const tChange& change : row.changes)
            change(rig);
        ASSERT_EQ(rig.status.code, 0);
        rig.task->start(rig.status);
        EXPECT_EQ(rig.getReportItems(), row.items) << rig.describe();
        EXPECT_EQ(rig.takeCode(), row.code);

        row.correction(rig);
        rig.task->start(rig.status);
        const bool hasReference = rig.get(kReferenceTriggerType) != kNoTrigger;
        if (hasReference) {
            tThreadUtility::sleep(10);
            rig.pulse(1);
        }
        const std::vector<i16> scan = rig.readRaw(1, 20'000);
        ASSERT_EQ(scan.size(), rig.channelCount) << rig.describe();
        EXPECT_TRUE(hasReference || scan == rig.getScans(0, 1));
        rig.task->stop(rig.status);
        EXPECT_GE(rig.takeCode(), 0);
    }
}

// No model allows memory-only access.
TEST(Refusals, MemoryOnlyAccessGoesWithNoBuffer) {
    tInputRig rig;
    nKvExpert200::castToAttribute<u32>(rig.task->findAttribute(kAIMemoryOnly, u"ai0", rig.status))
        ->attachRange(nullptr, nullptr);
    rig.setClock(1000);
    rig.set(kAIMemoryOnly, 1);
    EXPECT_EQ(rig.verify(), kStatusMemoryOnlyWithAutomaticBuffer);
    rig.set(kInputBufferSize, 100);
    EXPECT_EQ(rig.verify(), kStatusMemoryOnlyWithBuffer);
    rig.set(kInputBufferSize, 0);
    EXPECT_EQ(rig.verify(), 0);
    EXPECT_EQ(rig.findBlock<tAITimingControllerSettings>()->processID, tHostSysInfo::getProcessID());
}

TEST(Refusals, AreToldByChannelAndAttribute) {
    tInputRig rig("R754", 2);
    const auto expectText = [&](i32 code, std::initializer_list<const char*> parts) {
        for (const char* part : parts)
            EXPECT_NE(rig.describe().find(part), std::string::npos) << part << " in " << rig.describe();
        EXPECT_EQ(rig.takeCode(), code);
    };
    rig.task->createChannel(u"again", u"Dev1/ai0", rig.status);
    expectText(kStatusPhysicalChannelUsedTwice, {"again", "ai0", "Dev1"});

    rig.set(kAIMaximum, 11, u"ai1");
    rig.task->start(rig.status);
    expectText(kStatusValueOutOfRange, {"ai1", "6109", "11"});
    rig.reset(kAIMaximum);

    rig.set(kInputBufferSize, 1234);
    rig.task->start(rig.status);
    expectText(kStatusBufferWithOnDemand, {"6252", "1234", "4935"});
    rig.reset(kInputBufferSize);
    EXPECT_EQ(rig.readRaw(1), rig.getScans(0, 1));
}

TEST(Refusals, ARateBeyondTheConvertersIsOnlyAWarning) {
    tInputRig rig("R740");
    for (const auto& [rate, code] :
         {std::pair{5e6, 0}, {5'000'001.0, kWarningRateTooHigh}, {1000.0, 0}, {999.0, kWarningRateTooLow}}) {
        rig.setClock(rate);
        EXPECT_EQ(rig.verify(), code) << rate;
    }
    rig.reset(kSampleClockRate);
    rig.set(kSampleClockSource, u"PFI2");
    EXPECT_EQ(rig.verify(), 0);
}

TEST(Refusals, ARecordThatNoBufferHoldsIsNotCutToFit) {
    tInputRig rig;
    rig.setClock(1000, 4'294'967'306);
    rig.setReferenceTrigger(20);
    rig.set(kAITransferMechanism, kInterrupts);
    EXPECT_EQ(rig.verify(), 0);
    EXPECT_EQ(rig.get(kInputBufferSize), 0xFFFFFFFF);
}

}  // namespace
}  // namespace nTest
