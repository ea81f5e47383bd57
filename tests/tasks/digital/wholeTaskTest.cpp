// What holds for digital and frequency-output tasks alike.
#include "support/allocations.h"
#include "tLineRig.h"

namespace nTest {
namespace {

struct WholeTask : testing::Test, tLineRig {
    // Refuses each allocation of the step in turn. After each the step must go through as if nothing had
    // been.
    template <class Begin, class Step>
    void refuseEach(Begin begin, Step step) {
        begin();
        step(status);
        const std::size_t blocks = listBlocks(*task).size();
        bool wasRefused = true;
        for (u64 granted = 0; wasRefused; ++granted) {
            SCOPED_TRACE(granted);
            // A new task for each round, so that no round profits from what an earlier one has
            // allocated.
            begin();
            tStatus2 own;
            {
                // Lives only for the step. The repeat and the checks below need memory of their
                // own and must get it.
                const tRefusedAllocation refusal(granted);
                step(own);
                wasRefused = refusal.hasHappened();
            }
            ASSERT_EQ(own.code, wasRefused ? kStatusNoMemory : 0);
            if (own.code != 0)
                step(status);
            ASSERT_EQ(listBlocks(*task).size(), blocks);
            ASSERT_EQ(status.code, 0) << describe();
        }
    }

    // A record carries no length, so its value must be read with exactly its own type; a wrong one
    // would shift all that follows and turn values into ids. An attribute that is not named here
    // is read as an i32, so one of another type must be added to its list.
    void skipRecord(i32 id, nKvBroker100::iObjectReader& reader) {
        using tValue = nKvExpert200::tAttributeSerializationStrategy;
        const auto isOneOf = [=](std::initializer_list<i32> ids) { return std::ranges::count(ids, id) != 0; };
        reader.readU32(&status.code);  // the state
        if (isOneOf({kSampleClockDestinations, kReferenceClockDestinations}))
            tValue::read<std::vector<tName>>(reader, &status.code);
        else if (isOneOf({kSampleClockSource, kReferenceClockSource, kChannelAttribute6438, kCOOutputTerminal,
                          kAICustomScaleName, kAOCustomScaleName}))
            tValue::read<tName>(reader, &status.code);
        else if (isOneOf({kSampleClockRate, kReadSleepTime, kWriteSleepTime, kReferenceClockRate,
                          kCOFrequency, kCOChannelAttribute4470, kCOChannelAttribute665}))
            tValue::read<f64>(reader, &status.code);
        else if (id == kSamplesPerChannel)
            tValue::read<u64>(reader, &status.code);
        else if (isOneOf({kInputBufferSize, kOutputBufferSize, kOutputOnboardBufferSize,
                          kTimingAttribute12540, kInputTransferGranule, kOutputTransferGranule,
                          kDOOnlyOnboardMemory, kDITristate, kDOTristate}))
            tValue::read<u32>(reader, &status.code);
        else
            tValue::read<i32>(reader, &status.code);
    }
    // The ids of the exported records, in their order; 0 ends a group.
    std::vector<i32> listExports(const tName& channel) {
        nKvBroker100::tBufferObjectWriter writer;
        task->exportConfiguration(writer, status);
        nKvBroker100::tBufferObjectReader reader(writer.getBytes());
        std::vector<i32> ids;
        // The empty name stands for the task's own group, which comes first and has no name in
        // front. The channel's group starts with its name, which must be read before the first id.
        for (const tName& owner : {tName(), channel}) {
            if (!owner.empty())
                nKvExpert200::tAttributeSerializationStrategy::read<tName>(reader, &status.code);
            // The 0 is stored as well, so the expected lists show where a group ends.
            while (ids.emplace_back(reader.readI32(&status.code)) != 0)
                skipRecord(ids.back(), reader);
        }
        // These records had to be read to get past them, but they take no part in the comparison.
        std::erase_if(ids, [](i32 id) { return id == kAICustomScaleName || id == kAOCustomScaleName; });
        return ids;
    }
};

TEST_F(WholeTask, ALackOfMemoryLeavesATaskThatCanGoOn) {
    const auto verify = [&](tStatus2& own) { task->verify(own); };
    refuseEach([&] { task = makeTimed(kDigitalOutput, kDMA, 2); }, verify);
    refuseEach([&] { task = makeTimed(kDigitalInput, kInterrupts, 2); }, verify);

    const tName lines = u"Dev1/port2/line0:1", wave = u"Dev1/freqout";
    refuseEach([&] { task = makeLines(u"port0", kDigitalOutput); },
               [&](tStatus2& own) {
                   // On the repeat the channel may be there already, if the refusal came after its
                   // creation. Creating it again would not be the same step.
                   if (task->getChannelExpert(lines, own) == nullptr)
                       task->createChannel({}, lines, own);
                   task->setAttribute(kChannelType, kDigitalOutput, own);
               });
    refuseEach([&] { task = makeTask(); },
               [&](tStatus2& own) {
                   // The same guard as for the lines above, since the verify can be refused after
                   // the channel has been made.
                   if (task->getChannelExpert(wave, own) == nullptr)
                       task->createChannel({}, wave, own);
                   task->verify(own);
               });
}

// The order is part of what is exported, so the lists are compared as sequences and not as sets.
// Each has two groups, the task's and the channel's, and each group is closed by a 0.
TEST_F(WholeTask, AttributesAreExportedInTheirOrder) {
    task = makeLines(u"port0", kDigitalInput);
    // clang-format off
    EXPECT_EQ(listExports(u"lines"), (std::vector<i32>{
        kInputBufferSize, kOverwriteMode, kReadWaitMode, kReadSleepTime,
        kOutputBufferSize, kOutputOnboardBufferSize, kRegenerationMode, kWriteWaitMode,
        kWriteSleepTime, kSampleClockActiveEdge, kSampleClockSource,
        kSampleClockDestinations, kSampleTimingType, kSampleMode, kSamplesPerChannel,
        kSampleClockRate, kTimingAttribute12540, kInputTransferGranule,
        kOutputTransferGranule, 0,
        kDITransferMechanism, kDITransferCondition, kDOTransferMechanism,
        kDOTransferCondition, kDOOnlyOnboardMemory, kChannelType, kDITristate,
        kDOTristate, 0}));
    // clang-format on
    task = makeTask();
    task->createChannel(u"wave", u"Dev1/freqout", status);
    // A frequency output moves no samples through a buffer, and its groups hold no buffer, wait or
    // transfer attributes. The reference clock takes the place of the sample clock.
    EXPECT_EQ(
        listExports(u"wave"),
        (std::vector<i32>{kReferenceClockRate, kReferenceClockSource, kSampleTimingType, kSampleMode,
                          kSamplesPerChannel, kReferenceClockDestinations, 0, kChannelType, kCOUsageType,
                          kChannelAttribute6438, kCOOutputTerminal, kCOLevel, kCOFrequencyUnits, kCOFrequency,
                          kCOChannelAttribute4470, kCOChannelAttribute665, 0}));
}

}  // namespace
}  // namespace nTest
