/*
 * Checks how a tStatus2 takes a code and how its origin and description follow that code through
 * merging, copying, clearing and streaming. One description type can be copied into memory the
 * caller supplies; the other, built by makeItems, carries a list of report items. The first code
 * other than 0 stays, and only a negative code can push out a positive one.
 */
#include "kvdiagp/status.h"

#include <gtest/gtest.h>

#include "kvdiagp/description.h"
#include "kvdiagp/registerClasses.h"
#include "kvdiagp/reportItems.h"
#include "kvhostp/threading/tInterruptLevel.h"
#include "support/allocations.h"

using namespace nKvBroker100;
using namespace nKvDiag100;

namespace {

// As drivers raise it at interrupt level.
class tDeviceDescription : public virtual iStatus2Description {
  public:
    explicit tDeviceDescription(const tGUID& guid) : guid_(guid) {}
    iStatus2Description* copyInto(void* place, std::size_t size) const noexcept override {
        return placeCopy(*this, place, size);
    }
    const tGUID* getDeviceGUID() const noexcept override { return &guid_; }
    std::unique_ptr<iCloneable> clone(i32*) const override { return nullptr; }
    void writeExternal(iObjectWriter&, i32*) const override {}
    void readExternal(iObjectReader&, i32*) override {}

  private:
    tGUID guid_;
};

const tGUID kDevice({1, 2, 3, 4});

// Each number serves as the item's key and as its value, so printed items show the constants' own
// numbers.
tStatus2Description makeItems(std::initializer_list<u32> numbers) {
    tStatus2 status;
    tStatus2Description description;
    for (u32 number : numbers)
        description.addReportItem(number, tIntrinsicTypeReportable<u32>(number, status), status);
    EXPECT_EQ(status.code, 0);
    return description;
}

std::size_t countItems(const tStatus2& status) {
    auto* description = castTo<const tStatus2Description>(status.getDescription());
    return description != nullptr ? description->getReportItems().size() : 0;
}

TEST(Status, AnErrorStaysAndAWarningGivesWayToAnErrorOnly) {
    // A row is the code held, the code offered and the code left. 7 then 9 stays 7, 7 then -1
    // becomes -1, and -2 then -1 stays -2.
    const struct {
        i32 held, offered, result;
    } cases[] = {{0, 0, 0}, {0, 7, 7},   {0, -1, -1}, {7, 0, 7},   {7, 9, 7},
                 {7, 7, 7}, {7, -1, -1}, {-2, 0, -2}, {-2, 5, -2}, {-2, -1, -2}};
    for (auto [held, offered, result] : cases) {
        SCOPED_TRACE(testing::Message() << held << " then " << offered);
        // An offer equal to the code held counts as refused: for 7 then 7 the expected return
        // value is 0.
        const u32 isStored = held != result;
        tStatus2 set, merged, other;
        set.code = merged.code = held;
        other.code = offered;
        EXPECT_EQ(set.canSetStatusCode(offered), isStored != 0);
        EXPECT_EQ(set.setStatusCode(offered, "sylrp", "tSource", 12), isStored);
        EXPECT_EQ(set.code, result);
        merged.mergeStatus(other);
        EXPECT_EQ(merged.code, result);
        EXPECT_EQ(mergeStatusCode(held, offered), result);
    }
}

TEST(Status, NothingIsAllocatedWhereAnInterruptMayReport) {
    // Both descriptions are built before the limit of 0 begins, so their own allocations do not
    // count. Locals go in reverse order, which destroys the item list after the interrupt level
    // has ended.
    const tDeviceDescription description(kDevice);
    const tStatus2Description items = makeItems({kItemConflictingValue});
    tInterruptLevel interrupt;
    nKvHostSim::tAllocationLimit limit(0);
    const u64 before = nTest::countAllocations();
    {
        tStatus2 clean, other(clean);
        other = clean;
        other.mergeStatus(clean);
        clean.setStatusCodeWithDescription(kStatusNoMemory, description, "sylrp", "tSource", 12);
        other.mergeStatus(clean);
        tStatus2 copy(other);
        EXPECT_EQ(*copy.getDescription()->getDeviceGUID(), kDevice);
        // Equal GUIDs at different addresses: the copy has its own description and does not point
        // into other.
        EXPECT_NE(copy.getDescription(), other.getDescription());

        // What could only be copied by allocating is left out.
        clean.clear();
        // The code has to arrive even when its description cannot come along; getDescription then
        // gives nullptr.
        clean.setStatusCodeWithDescription(kStatusValueOutOfRange, items, "sylrp", "tSource", 12);
        EXPECT_EQ(clean.code, kStatusValueOutOfRange);
        EXPECT_EQ(clean.getDescription(), nullptr);
    }
    EXPECT_EQ(nTest::countAllocations(), before);
}

TEST(Status, OriginAndDescriptionBelongToTheirCode) {
    tStatus2 status;
    // Long names are cut to fit. The component keeps its first 9 characters, the file its first
    // and last 49 with two dots between, so 150 characters become 100.
    status.setStatusCodeWithDescription(5, makeItems({kItemConflictingValue}), std::string("component-name"),
                                        std::string(150, 'f'), 12);
    EXPECT_STREQ(status.getComponent(), "component");
    EXPECT_EQ(status.getFile(), std::string(49, 'f') + ".." + std::string(49, 'f'));
    EXPECT_EQ(status.getLine(), 12);
    EXPECT_EQ(countItems(status), 1u);

    // Writing code directly bypasses setStatusCode, so the origin and description stored for 5 no
    // longer match. The getters must answer as if nothing were stored, and a copy must not revive
    // the old details.
    status.code = kStatusInconsistent;
    tStatus2 copy(status);
    for (const tStatus2* each : {&status, &copy}) {
        EXPECT_EQ(each->code, kStatusInconsistent);
        EXPECT_STREQ(each->getComponent(), "");
        EXPECT_STREQ(each->getFile(), "");
        EXPECT_EQ(each->getLine(), 0);
        EXPECT_EQ(each->getDescription(), nullptr);
    }
    // Attaches to the code held now, so both items show. After clear the code is 0 and there is
    // nothing to describe, so the same call has no effect.
    status.setDescription(makeItems({kItemDevice, kItemTerminal}));
    EXPECT_EQ(countItems(status), 2u);
    status.clear();
    status.setDescription(makeItems({kItemDevice}));
    EXPECT_EQ(status.getDescription(), nullptr);

    // The next error leaves nothing of a warning behind.
    status.setStatusCodeWithDescription(5, makeItems({kItemConflictingValue}), "sylrp", "tSource", 12);
    status.setStatusCode(-1, "sylrp", "tSource", 13);
    EXPECT_EQ(status.getDescription(), nullptr);
    EXPECT_EQ(status.getLine(), 13);
}

TEST(Status, EachStatusHasADescriptionOfItsOwn) {
    tStatus2 status;
    status.setStatusCodeWithDescription(
        kStatusValueOutOfRange, makeItems({kItemConflictingValue, kItemAttribute}), "sylrp", "tSource", 12);
    tStatus2 copy(status), scratch;
    const tIntrinsicTypeReportable<std::string> name("ai0", scratch);
    castTo<tStatus2Description>(status.getDescription())->addReportItem(kItemChannel, name, scratch);
    EXPECT_EQ(countItems(status), 3u);
    EXPECT_EQ(countItems(copy), 2u);
    copy = status;
    EXPECT_EQ(countItems(copy), 3u);
    // 25 and 43 are the numbers of kItemConflictingValue and kItemAttribute themselves, because
    // makeItems stores the key as the value.
    EXPECT_EQ(copy.toString(tPlainReportableTranslator()),
              u"Error -200077 (sylrp, tSource, 12)\nValue: 25; Property: 43; Channel: ai0");
}

TEST(Status, TravelsWithItsDescription) {
    registerClasses();
    tStatus2 status;
    status.setStatusCodeWithDescription(
        kStatusValueOutOfRange, makeItems({kItemConflictingValue, kItemAttribute}), "sylrp", "tSource", 12);
    tBufferObjectWriter writer;
    i32 code = 0;
    status.writeExternal(writer, &code);
    tBufferObjectReader reader(writer.getBytes());
    tStatus2 read;
    read.readExternal(reader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(read.toString(tPlainReportableTranslator()), status.toString(tPlainReportableTranslator()));

    // Cut anywhere, the stream leaves a clean status.
    for (std::size_t length = 0; length < writer.getBytes().size(); ++length) {
        // Tries the lengths from 0 to one byte less than the whole. At length 0 read still holds
        // the complete status from above, so a failed read must also wipe what was there.
        tBufferObjectReader cut(writer.getBytes().first(length));
        // Reset each time, or an earlier failure could satisfy the check below.
        code = 0;
        read.readExternal(cut, &code);
        EXPECT_LT(code, 0) << length;
        EXPECT_EQ(read.code, 0);
        EXPECT_EQ(read.getDescription(), nullptr);
    }

    // A description that nobody could read stays at home.
    status.clear();
    // writeExternal of this class is empty. The code still has to travel, and leaving out the
    // description is no failure, so code stays 0.
    status.setStatusCodeWithDescription(-1, tDeviceDescription(kDevice), "sylrp", "tSource", 12);
    tBufferObjectWriter second;
    code = 0;
    status.writeExternal(second, &code);
    tBufferObjectReader secondReader(second.getBytes());
    read.readExternal(secondReader, &code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(read.code, -1);
    EXPECT_EQ(read.getDescription(), nullptr);
}

}  // namespace
