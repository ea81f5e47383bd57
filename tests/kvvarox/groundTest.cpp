// What all experts share.
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "kvvaror/settings/aiSettings.h"
#include "kvvarox/rangeDescriptions.h"
#include "kvvarox/tAttributeList.h"
#include "kvvarox/tRange.h"
#include "kvvarox/tSettingsManager.h"
#include "kvvarox/tVaroAttributeMap.h"
#include "support/tRecordingTask.h"

namespace nSylX100 {
namespace {

// The ids that it exports; all are unsigned.
std::vector<i32> getExportedIDs(auto& attributes) {
    tStatus2 status;
    nKvBroker100::tBufferObjectWriter writer;
    attributes.exportAttributes(writer, status);
    std::vector<i32> ids;
    for (nKvBroker100::tBufferObjectReader reader(writer.getBytes()); reader.getBytesLeft() != 0;) {
        ids.push_back(reader.readI32(nullptr));
        reader.readU32(nullptr);
        reader.readU32(nullptr);
    }
    return ids;
}

TEST(SettingsManager, AddsUpdatesWithdrawsAndGivesItsIDBack) {
    tStatus2 status;
    nTest::tRecordingTask task;
    nKvExpert200::tItemList<nKvRt100::tControlOperation> operations;
    {
        tSettingsManager<nSylR100::tAIADCSettings> manager, unbound;
        const nKvRt100::tGeneralIdentifier resource(tGUID({1, 2, 3, 4}), "AIADC", 0);
        manager.initialize(&task, getBoardEnvironment(), resource, "Converter", status);
        EXPECT_EQ(manager.settings.primitiveId, resource);
        manager.uncommit(status);
        manager.addToChangeList(nKvRt100::kControlCommit, operations, status);
        for (const u32 linksChanged :
             {nKvExpert200::kLinksChanged, nKvExpert200::kLinksKept, nKvExpert200::kLinksChanged})
            manager.commit(linksChanged, status);
        manager.addToChangeList(nKvRt100::kControlArm, operations, status);
        manager.uncommit(status);
        manager.commit(nKvExpert200::kLinksKept, status);

        status.code = -1;
        unbound.initialize(&task, {}, "Other", status);
        manager.commit(nKvExpert200::kLinksKept, status);
    }
    EXPECT_EQ(task.journal, "add Converter 1, update 1, relink 1, remove 1, add Converter 1, release 1, ");
    ASSERT_EQ(operations.items.size(), 1u);
    EXPECT_EQ(std::pair(operations.items[0].primitiveID, operations.items[0].controlCode),
              std::pair(1u, 4100u));
}

TEST(AttributeHash, FindsItsOwnIDsAndNoOthers) {
    for (const auto& [hash, size] : {std::pair(&getAIChannelExpertAttributeHash(), 51u),
                                     {&getAIDeviceExpertAttributeHash(), 7u},
                                     {&getAIWiringSubExpertAttributeHash(), 12u}}) {
        const std::set<i32> ids(hash->begin(), hash->end());
        std::set<i32> slots;
        for (i32 id = -100; id < 80'000; ++id) {
            const i32 slot = hash->index(id);
            ASSERT_EQ(slot != -1, ids.contains(id)) << id;
            slots.insert(slot);
        }
        EXPECT_EQ(hash->size(), size) << "a new attribute adds to this number";
        EXPECT_EQ(slots.size(), size + 1);
        EXPECT_EQ(*slots.rbegin() + 1u, size);
    }
}

TEST(AttributeMap, HoldsEachIDOfItsHashOnce) {
    tStatus2 status;
    nTest::tRecordingTask task;
    tAttribute<u32> extra{kAIChecksLateness}, size{kInputBufferSize}, twin{kInputBufferSize},
        stranger{kOutputBufferSize};
    tVaroAttributeMap map;
    map.initialize(&task, getAIDeviceExpertAttributeHash(), status);
    map.registerAttributes({&extra, &size}, status);
    for (const auto& [refused, line] : {std::pair(&twin, 80), {&stranger, 76}}) {
        tStatus2 own;
        map.registerAttribute(*refused, own);
        EXPECT_EQ(std::pair(own.code, own.getLine()), std::pair(kStatusInconsistent, line));
    }
    EXPECT_EQ(map.getAttributePtr(kInputBufferSize, status), &size);
    EXPECT_EQ(map.getAttributePtr(kOverwriteMode, status), nullptr);
    EXPECT_EQ(getExportedIDs(map), (std::vector<i32>{kInputBufferSize, kAIChecksLateness}));
    map.markAllVerified(status);
    EXPECT_TRUE(extra.isVerified() && extra.getOwner() == &task);
    map.reset(status);
    EXPECT_EQ(map.getAttributePtr(kInputBufferSize, status), nullptr);
    EXPECT_EQ(status.code, 0);
}

TEST(AttributeList, FindsAllAndExportsSome) {
    tStatus2 status;
    tAttribute<u32> extra{kAIChecksLateness}, size{kInputBufferSize}, onboard{kInputOnboardBufferSize};
    tAttributeList list{{&extra, &size}, {&onboard}};
    EXPECT_EQ(list.getAttributePtr(kInputOnboardBufferSize, status), &onboard);
    EXPECT_EQ(getExportedIDs(list), (std::vector<i32>{kAIChecksLateness, kInputBufferSize}));
}

TEST(RangeDescriptions, NameAttributeRequestAndWhatIsAllowed) {
    tStatus2 status;
    const nKvDiag100::tPlainReportableTranslator plain;
    EXPECT_EQ(tContinuousRangeErrorDescription(-12.0, kAOMinimum, -10, 10).toString(plain, status),
              u"Property: 4487; Requested value: -12; Maximum: 10; Minimum: -10");
    EXPECT_EQ(
        tDiscreteRangeErrorDescription<tName>(u"x", kAOExternalReferenceSource, {}).toString(plain, status),
        u"Property: 8786; Requested value: x; Allowed values: (none)");
}

TEST(Numbers, RoundingStopsAtTheEnds) {
    for (const auto& [value, rounded, ceiling] : {std::tuple(2.5, 3u, 3u),
                                                  {2.1, 2u, 3u},
                                                  {-3.0, 0u, 0u},
                                                  {4294967294.5, 0xFFFFFFFFu, 0xFFFFFFFFu},
                                                  {5e9, 0xFFFFFFFFu, 0xFFFFFFFFu},
                                                  {std::nan(""), 0u, 0u}})
        EXPECT_EQ(std::pair(roundToUnsigned32(value), ceilToUnsigned32(value)), std::pair(rounded, ceiling));
    EXPECT_EQ(roundDownToMultiple(7.9, 2), 6);
    EXPECT_EQ(roundDownToMultiple(-0.5, 1), -1);
}

TEST(Numbers, ARangeMayLackAnEnd) {
    tStatus2 status;
    tRange from, below;
    from.setLow(0, status);
    below.setHigh(1, status);
    EXPECT_TRUE(from.excludes(5) && !from.reachesBelowZero());
    EXPECT_TRUE(below.contains(-1e9) && below.excludes(std::nan("")) && below.reachesBelowZero());
    EXPECT_EQ(mapBetweenRanges(5, {0, 10}, {0, 65535}, status), 32767.5);
    EXPECT_EQ(mapBetweenRanges(5, from, {1, 2}, status), 0);
    EXPECT_EQ(status.code, kStatusValueNotSet);
}

}  // namespace
}  // namespace nSylX100
