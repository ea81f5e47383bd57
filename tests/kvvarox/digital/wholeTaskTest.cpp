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
            begin();
            tStatus2 own;
            {
                const tRefusedAllocation refusal(granted);
                step(own);
                wasRefused = refusal.hasHappened();
            }
            ASSERT_EQ(own.code, wasRefused ? -50352 : 0);
            if (own.code != 0)
                step(status);
            ASSERT_EQ(listBlocks(*task).size(), blocks);
            ASSERT_EQ(status.code, 0) << describe();
        }
    }

    void skipRecord(i32 id, nKvBroker100::iObjectReader& reader) {
        using tValue = nKvExpert200::tAttributeSerializationStrategy;
        const auto isOneOf = [=](std::initializer_list<i32> ids) { return std::ranges::count(ids, id) != 0; };
        reader.readU32(&status.code);  // the state
        if (isOneOf({5731, 8814}))
            tValue::read<std::vector<tName>>(reader, &status.code);
        else if (isOneOf({6226, 4886, 6438, 6369, kAICustomScaleName, kAOCustomScaleName}))
            tValue::read<tName>(reader, &status.code);
        else if (isOneOf({4932, 8880, 8882, 4885, 4472, 4470, 665}))
            tValue::read<f64>(reader, &status.code);
        else if (id == 4880)
            tValue::read<u64>(reader, &status.code);
        else if (isOneOf({6252, 6253, 8971, 12540, 8980, 8981, 8805, 6288, 6289}))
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
        for (const tName& owner : {tName(), channel}) {
            if (!owner.empty())
                nKvExpert200::tAttributeSerializationStrategy::read<tName>(reader, &status.code);
            while (ids.emplace_back(reader.readI32(&status.code)) != 0)
                skipRecord(ids.back(), reader);
        }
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
                   if (task->getChannelExpert(lines, own) == nullptr)
                       task->createChannel({}, lines, own);
                   task->setAttribute(kChannelType, kDigitalOutput, own);
               });
    refuseEach([&] { task = makeTask(); },
               [&](tStatus2& own) {
                   if (task->getChannelExpert(wave, own) == nullptr)
                       task->createChannel({}, wave, own);
                   task->verify(own);
               });
}

TEST_F(WholeTask, AttributesAreExportedInTheirOrder) {
    task = makeLines(u"port0", kDigitalInput);
    EXPECT_EQ(listExports(u"lines"),
              (std::vector<i32>{6252, 4625, 8754, 8880, 6253, 8971, 5203,  8881, 8882, 4865,
                                6226, 5731, 4935, 4864, 4880, 4932, 12540, 8980, 8981, 0,
                                8803, 8804, 8806, 8807, 8805, 6271, 6288,  6289, 0}));
    task = makeTask();
    task->createChannel(u"wave", u"Dev1/freqout", status);
    EXPECT_EQ(listExports(u"wave"), (std::vector<i32>{4885, 4886, 4935, 4864, 4880, 8814, 0, 6271, 6325, 6438,
                                                      6369, 4464, 6357, 4472, 4470, 665, 0}));
}

}  // namespace
}  // namespace nTest
