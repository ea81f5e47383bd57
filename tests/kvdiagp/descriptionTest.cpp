/*
 * Checks that a status description keeps its items, their order and their classes when it is
 * cloned and when it is written to bytes and read back. One description with values of several
 * kinds serves as the source, and the source, the clone and the read object must pass the same
 * checks and give the same text. The other tests cover adding an item under an error or without
 * memory, and when two values are equal.
 */
#include "kvdiagp/description.h"

#include <gtest/gtest.h>

#include "kvdiagp/registerClasses.h"
#include "kvdiagp/reportItems.h"

using namespace nKvBroker100;
using namespace nKvDiag100;

namespace {

const tPlainReportableTranslator kPlain;

class tSpecialDescription : public tStatus2Description {
  public:
    explicit tSpecialDescription(tStatus2& status) : tStatus2Description(86) {
        addReportItem(kItemAttribute, tPropertyIDReportable(0x1344), status);
        addReportItem(kItemConflictingValue, tIntrinsicTypeReportable<f64>(0.1, status), status);
        addNewLine(status);
        // The second item under kItemAttribute, and of another class than the first, so that the
        // search by position and class can be checked.
        addReportItem(kItemAttribute, tEnumPropertyReportable(0x1345, 10178), status);
        addReportItem(
            kItemConflictingValue,
            tIntrinsicTypeReportable<std::u16string>(std::vector<std::u16string>{u"PFI0", u"PFI1"}, status),
            status);
        addReportItem(kItemDevice, tGUIDReportable(tGUID({1, 0, 0, 0})), status);
        // Has an ID without a name and a value without elements, which the text shows as "Item
        // 999: (none)".
        addReportItem(999, tIntrinsicTypeReportable<u64>(), status);
    }
};

// 4932 is 0x1344, the property itself, whereas the enumerated property shows its value 10178 and
// not its ID. The new line takes the place of the separator.
const std::u16string kText =
    u"Property: 4932; Value: 0.1\n"
    u"Property: 10178; Value: PFI0, PFI1; Device: 00000001-0000-0000-0000-000000000000; Item 999: (none)";

TEST(Description, ItemsKeepTheirOrderInCopiesAndStreams) {
    // Must come before the reading below, which has to create each value from the class named in
    // the bytes.
    registerClasses();
    tStatus2 status;
    const tSpecialDescription source(status);
    ASSERT_EQ(status.code, 0);

    auto copy = takeAs<tStatus2Description>(source.clone(&status.code), &status.code);
    ASSERT_NE(copy, nullptr);
    tBufferObjectWriter writer;
    writeObject(writer, &source, &status.code);
    tBufferObjectReader reader(writer.getBytes());
    auto read = readObject<tStatus2Description>(reader, &status.code);
    ASSERT_NE(read, nullptr);

    for (const tStatus2Description* each :
         std::initializer_list<const tStatus2Description*>{&source, copy.get(), read.get()}) {
        EXPECT_EQ(each->getHeader(), 86u);
        EXPECT_EQ(each->toString(kPlain, status), kText);
        EXPECT_TRUE(each->hasReportItem(999));
        EXPECT_FALSE(each->hasReportItem(kItemTerminal));
        ASSERT_NE(each->getDeviceGUID(), nullptr);
        EXPECT_EQ(each->getDeviceGUID()->words[0], 1u);
        // Position 0 holds an item of another class, so the typed search gives null instead of
        // going on to the next. Position 1 has the right class, and position 2 is past the last.
        EXPECT_EQ(each->findReportItem<tEnumPropertyReportable>(kItemAttribute), nullptr);
        ASSERT_NE(each->findReportItem<tEnumPropertyReportable>(kItemAttribute, 1), nullptr);
        EXPECT_EQ(each->findReportItem<tEnumPropertyReportable>(kItemAttribute, 1)->getAttributeID(), 0x1345);
        EXPECT_EQ(each->findReportItem<tEnumPropertyReportable>(kItemAttribute, 2), nullptr);
        for (std::size_t i = 0; i < source.getReportItems().size(); ++i)
            EXPECT_TRUE(each->getReportItems()[i].value->isEqual(*source.getReportItems()[i].value)) << i;
    }
    EXPECT_EQ(status.code, 0);
}

TEST(Description, AddsNothingUnderAnErrorOrWithoutMemory) {
    tStatus2 status;
    const tIntrinsicTypeReportable<i32> value(5, status);
    tStatus2Description description;
    // With an error already in status, adding must do nothing and leave that code as it is.
    status.code = kStatusInconsistent;
    description.addReportItem(kItemConflictingValue, value, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    // Lets 0, 1 or 2 allocations succeed so that adding fails at different steps. The status is
    // cleared each time, or the old error would prevent the attempt. The description is the same
    // throughout, so anything left half added would show at the end.
    for (u32 allowed : {0u, 1u, 2u}) {
        status.clear();
        nKvHostSim::tAllocationLimit limit(allowed);
        description.addReportItem(kItemConflictingValue, value, status);
        EXPECT_EQ(status.code, kStatusNoMemory) << allowed;
    }
    EXPECT_TRUE(description.getReportItems().empty());
}

TEST(Description, ValuesAreEqualInClassAndContent) {
    tStatus2 status;
    const tIntrinsicTypeReportable<std::string> name("Dev1", status), lower("dev1", status),
        same("Dev1", status);
    EXPECT_TRUE(name.isEqual(same));
    EXPECT_FALSE(name.isEqual(lower));
    // The same number in another type is not equal, since the class counts too.
    EXPECT_FALSE(tIntrinsicTypeReportable<i32>(1, status).isEqual(tIntrinsicTypeReportable<u32>(1, status)));
    EXPECT_FALSE(tEnumPropertyReportable(1, 2).isEqual(tEnumPropertyReportable(1, 3)));
    // The single byte B5 is taken as the character U+00B5; alone it would not be valid UTF-8.
    EXPECT_EQ(tIntrinsicTypeReportable<std::string>("\xB5s", status).toString(kPlain, status), u"\u00B5s");
}

}  // namespace
