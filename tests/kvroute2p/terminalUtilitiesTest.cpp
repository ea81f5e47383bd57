/*
 * Checks how terminal names are expanded, compared and split with two devices on record. kFirst is
 * passed as the local device, which takes the names that do not begin with a known one.
 */
#include <gtest/gtest.h>

#include "kelm/kelm.h"
#include "kvroute2p/taskRoutes.h"

namespace nKvRoute220 {
namespace {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

TEST(tTerminalUtilitiesTest, NamesAreLocalUnlessTheyBeginWithADevice) {
    constexpr tGUID kFirst({1, 0, 0, 0}), kSecond({2, 0, 0, 0});
    tStatus2 status;
    for (const auto& [guid, name] : {std::pair{kFirst, u"Dev1"}, {kSecond, u"Dev2"}}) {
        nKelm100::tDeviceRecord record;
        record.guid = guid;
        record.name = name;
        nKelm100::addDevice(record, status);
    }
    const auto terminals = tTerminalUtilitiesFactory::createTerminalUtilities(0, u"", status);

    // A known device in front is found in any case and gets the spelling of its record, so
    // dev2/PFI0 becomes /Dev2/PFI0. Dev9 is unknown and stays part of a local name. A name that
    // begins with a slash comes back as it is.
    const std::pair<tName, std::u16string> expansions[] = {
        {u"ai/StartTrigger", u"/Dev1/ai/StartTrigger"},
        {u"dev2/PFI0", u"/Dev2/PFI0"},
        {u"/dev2/pfi0", u"/dev2/pfi0"},
        {u"Dev9/PFI0", u"/Dev1/Dev9/PFI0"},
        {u"", u""},
    };
    for (auto [name, expected] : expansions) {
        // The same object is input and output, so the name has to be read before it is
        // overwritten.
        terminals->expandTerminalName(name, kFirst, name, status);
        EXPECT_TRUE(name.str() == expected) << std::string(expected.begin(), expected.end());
    }
    EXPECT_EQ(terminals->namesSameTerminal(u"pfi0", u"/DEV1/PFI0", kFirst, status), 1u);
    EXPECT_EQ(terminals->namesSameTerminal(u"PFI0", u"Dev2/PFI0", kFirst, status), 0u);
    // Equal text is not enough: empty names and names on an unknown device do not count as the
    // same terminal.
    EXPECT_EQ(terminals->namesSameTerminal(u"", u"", kFirst, status), 0u);
    EXPECT_EQ(terminals->namesSameTerminal(u"/Dev9/PFI0", u"/Dev9/PFI0", kFirst, status), 0u);

    tGUID device;
    std::string local;
    terminals->parseTerminalName(u"/Dev2/ai/\u0150x", kFirst, device, local, status);
    EXPECT_EQ(device, kSecond);
    EXPECT_EQ(local, "ai/?x");
    EXPECT_EQ(status.code, 0);

    tName kept = u"/PFI0";
    // A failed expansion leaves the output as it was.
    terminals->expandTerminalName(kept, kFirst, kept, status);
    EXPECT_EQ(status.code, kStatusNoSuchTerminal);
    EXPECT_TRUE(kept == u"/PFI0");
    nKelm100::clearStores();
}

}  // namespace
}  // namespace nKvRoute220
