/*
 * Checks how driver settings are looked up in two ini files of a target folder. The fixture hands
 * both file names to a data provider and the provider to the parameters object; each test then
 * writes the files and asks through get or getDriverText. The calls of a test share one status, so
 * it has to be cleared after an expected error.
 */
#include "kvrtkit/driverParameters.h"

#include <gtest/gtest.h>

#include "kvvarorlp/tModuleWide.h"
#include "support/allocations.h"
#include "support/tTargetFolder.h"

using namespace nKvRtkit100;
using nKvDiag100::tStatus2;

namespace {

class DriverParameters : public testing::Test {
  protected:
    u32 get(const char16_t* key, bool bypassesCache = true) {
        return getDriverParameter(key, 5, status, bypassesCache);
    }

    const tTargetFolder target;
    // The order of the names is the order of the search. It is declared before parameters, which
    // is built with it and so ends first.
    tFileDriverParametersDataProvider files{"/kvvexa.ini", "/kv-rt.ini"};
    const nSylRLP100::tModuleWide<tGlobalDriverParametersImpl> parameters{files};
    tStatus2 status;
};

TEST_F(DriverParameters, ComeFromTheFirstFileThatHasThem) {
    EXPECT_EQ(get(u"Delay"), 5u);
    target.write("kv-rt.ini", "[SYLRP]\ndelay = 7\nOther = 8");
    EXPECT_EQ(get(u"Delay"), 7u);
    target.write("kvvexa.ini", "[else]\nDelay=1\n");
    EXPECT_EQ(get(u"Delay"), 7u);
    target.write("kvvexa.ini", "[sylrp]\nDelay=\"9\"\n");
    EXPECT_EQ(get(u"Delay"), 9u);
    EXPECT_EQ(get(u"Other"), 8u);
    EXPECT_EQ(status.code, 0);
}

TEST_F(DriverParameters, AreRememberedForThoseWhoWant) {
    EXPECT_EQ(get(u"Delay", false), 5u);
    target.write("kvvexa.ini", "[sylrp]\nDelay=9\n");
    EXPECT_EQ(get(u"Delay", false), 5u);
    // The spelling is part of what is remembered: Delay still gives the kept default 5, while
    // DELAY is looked up anew and finds 9.
    EXPECT_EQ(get(u"DELAY", false), 9u);
    EXPECT_EQ(get(u"Delay"), 9u);
    // The bypassing read above has put 9 in place of the remembered 5, so emptying the file
    // changes nothing here.
    target.write("kvvexa.ini", "");
    EXPECT_EQ(get(u"Delay", false), 9u);
}

TEST_F(DriverParameters, ABadValueIsAnErrorAndNotRemembered) {
    target.write("kvvexa.ini", "[sylrp]\nDelay=-7\n");
    target.write("kv-rt.ini", "[sylrp]\nDelay=7\n");
    // A bad value in the first file ends the search: the default comes back and not the 7 of the
    // second file.
    EXPECT_EQ(get(u"Delay"), 5u);
    EXPECT_EQ(status.code, kStatusValueExceeds32Bits);
    EXPECT_EQ(get(u"Other"), 5u);
    status.clear();
    target.write("kvvexa.ini", "");
    EXPECT_EQ(get(u"Delay", false), 7u);
    EXPECT_EQ(status.code, 0);
}

TEST_F(DriverParameters, AnEmptyTextCountsAsAbsent) {
    target.write("kvvexa.ini", "[sylrp]\nWord=\n");
    EXPECT_EQ(getDriverText("Word", "usual", status), "usual");
    target.write("kv-rt.ini", "[sylrp]\nWord = second\n");
    EXPECT_EQ(getDriverText("Word", "usual", status), "second");
    target.write("kvvexa.ini", "[sylrp]\nWord=\"a b\"\n");
    EXPECT_EQ(getDriverText("Word", "usual", status), "a b");
    EXPECT_EQ(status.code, 0);
}

TEST(DriverText, WithoutMemoryIsAnError) {
    nKvDiag100::tStatus2 status;
    {
        const nTest::tRefusedAllocation refusal(0);
        getDriverText("Word", "a text too long to be kept in place", status);
    }
    EXPECT_EQ(status.code, kStatusNoMemory);
}

}  // namespace
