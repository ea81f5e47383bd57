/*
 * Calls compareVersion with version ranges placed around the installed one and checks the status
 * it leaves and the trace a failure adds, then asks a tNetworkVersion for its versions and product
 * name. The status goes in and out of each call: zero or a warning can be replaced by an error,
 * but an existing error stays. Traces gather in one shared store that takeTraces empties, so the
 * tests drain it before they count.
 */
#include "kvvaror/version.h"

#include <gtest/gtest.h>

#include "kvdiagp/trace.h"

using namespace nSylR100;
using nKvDiag100::tStatus2;

namespace {

TEST(Version, RangesMustOverlap) {
    constexpr u32 kOldest = kOldestCompatibleVersion.packed, kCurrent = kCurrentVersion.packed;
    struct tCase {
        u32 newest, oldest;
        i32 code;
    };
    // Zero is success and 3 a warning; an accepted range must leave either as it was.
    for (const i32 before : {0, 3})
        for (const tCase& c : {tCase{kCurrent, kOldest, before},
                               {kOldest, kOldest, before},
                               {0xFF000000, kCurrent, before},
                               {kOldest - 1, 0, kStatusComponentTooOld},
                               {0xFF000000, kCurrent + 1, kStatusModuleTooOld},
                               {kOldest - 2, kOldest - 1, kStatusVersionRangeEmpty},
                               {kCurrent + 1, kCurrent + 2, kStatusVersionRangeEmpty}}) {
            nKvDiag100::takeTraces();
            tStatus2 status;
            status.code = before;
            // Newest kOldest - 2 with oldest kOldest - 1 is both too old and empty, and empty must
            // win.
            compareVersion({c.newest}, {c.oldest}, status, nullptr);
            EXPECT_EQ(status.code, c.code) << c.newest;
            EXPECT_EQ(nKvDiag100::takeTraces().size(), c.code < 0 ? 1u : 0u);
            // Newest 0 below oldest 1 is an empty range, but it must not replace an error from the
            // first call.
            compareVersion({0}, {1}, status, nullptr);
            EXPECT_EQ(status.code, c.code < 0 ? c.code : kStatusVersionRangeEmpty);
        }
}

TEST(Version, AFailedCheckIsTraced) {
    nKvDiag100::takeTraces();
    tStatus2 unnamed, named;
    // 0x02003FFF is one below 0x02004000, which is 2.0.0a0, so this range just misses the
    // installed one.
    compareVersion({0x02003FFF}, {0x01004000}, unnamed, nullptr);
    compareVersion({0x04000000}, {0x0300C001}, named, "kvtaskp");
    const auto traces = nKvDiag100::takeTraces();
    ASSERT_EQ(traces.size(), 2u);
    EXPECT_EQ(traces[0].line, 105);
    EXPECT_EQ(traces[0].message,
              "version check failed with status = -50253. The calling component desires the range 1.0.0a0 - "
              "2.0.0d16383 however the installed range is 2.0.0a0 - 2.4.0f0");
    EXPECT_EQ(traces[1].line, 117);
    EXPECT_EQ(traces[1].message,
              "version check failed with status = -50252. Component 'kvtaskp' desires the range 3.0.0f1 - "
              "4.0.0d0 however the installed range is 2.0.0a0 - 2.4.0f0");
}

TEST(Version, IsToldToOtherHosts) {
    tNetworkVersion driver;
    tStatus2 status;
    tHostVersion version, installed;
    std::string name;
    driver.getVersion(version, status);
    driver.getInstalledVersion(installed, status);
    driver.getProductName(name, status);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(version.packed, getCurrentVersion(status).packed);
    EXPECT_EQ(installed.packed, version.packed);
    EXPECT_EQ(name, "KV-ACQ");

    // With an error already set, neither getter may fill in its output.
    status.code = kStatusInconsistent;
    version = {};
    name.clear();
    driver.getVersion(version, status);
    driver.getProductName(name, status);
    EXPECT_EQ(version.packed, 0u);
    EXPECT_EQ(name, "");
}

}  // namespace
