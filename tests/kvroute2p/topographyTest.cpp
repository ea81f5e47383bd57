/*
 * Packs small topographies and component lists and lets the decompressor restore them, intact or
 * damaged. tPackedCase keeps the source data, the packed table, and the version and size given to
 * the decompressor, so a test can alter any of them between pack and expand. Refused data has to
 * give kStatusInconsistent and no result.
 */
#include "kvroute2p/topography.h"

#include <gtest/gtest.h>

#include <functional>

namespace nKvRoute230 {
namespace {

using namespace nKvRoute210;
using nKvDiag100::tStatus2;

struct tPackedCase {
    tTopographyInformation information{{{"PFI0"}, {"inner", 3, true}}, {{0, 1, 7, kNoNode, 4, 0, 1, 0}}, {}};
    tPackedTable table;
    u32 version = 0x01004012, size = 200;

    void pack() {
        tStatus2 status;
        // Packs for 3 vertices although there are two terminals; the third comes back with an
        // empty name.
        table = packTopography(information, 3, size, status);
        ASSERT_EQ(status.code, 0);
    }
    i32 expand(tTopographyInformation* copy = nullptr) {
        std::array<const char*, 32> sets;
        sets.fill("set");
        // With a copy of just this length, a memory checker can notice a read past the end that
        // spare capacity in the original could hide.
        const std::vector<u8> exact = table.stream;  // no room behind it
        tStatus2 status;
        tDecompression* handle = nullptr;
        const tTopographyInformation* const expanded =
            tDecompressor::decompressTopography(version, size, exact.data(), exact.size(), table.words.data(),
                                                table.words.size(), sets.data(), handle, status);
        EXPECT_EQ(expanded == nullptr, status.code < 0);
        EXPECT_EQ(handle == nullptr, status.code < 0);
        // The copy has to be made before the cleanup, which ends the life of expanded.
        if (expanded != nullptr && copy != nullptr)
            *copy = *expanded;
        // Also runs after a failure, then with two null pointers, and must not change the code
        // that is returned.
        tDecompressor::cleanupTopographyDecompression(expanded, handle, status);
        return status.code;
    }
};

TEST(tDecompressorTest, GivesBackWhatWasPacked) {
    tPackedCase packed;
    packed.pack();
    // Zero bytes behind the packed stream must not disturb the expansion.
    packed.table.stream.resize(500);
    tTopographyInformation expanded;
    ASSERT_EQ(packed.expand(&expanded), 0);
    ASSERT_EQ(expanded.terminals.size(), 3u);
    EXPECT_EQ(expanded.terminals[1].name, "inner");
    EXPECT_EQ(expanded.terminals[1].terminalSet, 3);
    EXPECT_TRUE(expanded.terminals[1].isInternal);
    EXPECT_EQ(expanded.terminals[2].name, "");
    ASSERT_EQ(expanded.connections.size(), 1u);
    EXPECT_EQ(expanded.connections[0].selectNode, 7);
    EXPECT_EQ(expanded.connections[0].invertedOptionValue, 1u);
    EXPECT_EQ(expanded.terminalSetNames[31], "set");

    // One vertex is too few for two terminals, and a size of 50 is too small for what fits in 200.
    for (const auto& [vertices, size] : {std::pair{1u, 200u}, {3u, 50u}}) {
        tStatus2 status;
        packTopography(packed.information, vertices, size, status);
        EXPECT_EQ(status.code, kStatusInconsistent);
    }
}

TEST(tDecompressorTest, RefusesDamagedData) {
    // Each entry spoils one thing in a freshly packed case. Most change the table or its
    // parameters after packing, which leaves the rest consistent.
    const std::function<void(tPackedCase&)> damages[] = {
        [](tPackedCase& c) { c.table.stream.back() ^= 1; },  // the checksum
        [](tPackedCase& c) { ++c.version; },
        [](tPackedCase& c) { ++c.size; },
        [](tPackedCase& c) { --c.size; },
        [](tPackedCase& c) { c.table.words.pop_back(); },
        [](tPackedCase& c) { c.table.words[0] = 2; },
        [](tPackedCase& c) { c.table.words[1] = 0x20000000; },
        [](tPackedCase& c) { c.table.words[2] = 8; },
        [](tPackedCase& c) { c.table.words[3] = 3; },  // names without an end, or outside
        [](tPackedCase& c) { c.table.words[3] = 0xFFFFFFFF; },
        [](tPackedCase& c) {
            // From here on the information is spoiled and packed again, so the stream itself is
            // intact and only range checks can refuse it: 3 vertices allow the numbers 0 to 2, and
            // 32 sets allow 0 to 31.
            c.information.connections[0].source = 3;
            c.pack();
        },
        [](tPackedCase& c) {
            c.information.connections[0].destination = 0xFFFF;
            c.pack();
        },
        [](tPackedCase& c) {
            c.information.terminals[0].terminalSet = 32;
            c.pack();
        },
    };
    for (const auto& damage : damages) {
        tPackedCase packed;
        packed.pack();
        damage(packed);
        EXPECT_EQ(packed.expand(), kStatusInconsistent) << "damage " << &damage - damages;
    }
    tPackedCase cut;
    // Takes off one byte at a time, so each shorter length is tried, down to an empty stream.
    for (cut.pack(); !cut.table.stream.empty();) {
        cut.table.stream.pop_back();
        EXPECT_EQ(cut.expand(), kStatusInconsistent) << cut.table.stream.size();
    }
}

TEST(tDecompressorTest, ComponentsMustLieInsideTheirData) {
    tStatus2 status;
    // The second node is left at its defaults and has to come back with the attribute 0xFFFFFFFF.
    tPackedTable table = packComponents({{172, 1}, {}}, 60, status);
    tDecompression* handle = nullptr;
    const auto expand = [&] {
        return tDecompressor::decompressComponents(0x01004012, 60, table.stream.data(), table.stream.size(),
                                                   table.words.data(), table.words.size(), handle, status);
    };
    const tComponentConfigurationNode* const nodes = expand();
    ASSERT_NE(nodes, nullptr);
    EXPECT_EQ(nodes[0].idleValue, 1u);
    EXPECT_EQ(nodes[1].attributeID, 0xFFFFFFFF);
    tDecompressor::cleanupComponentDecompression(nodes, handle, status);
    // The stream stays as it was; this changed word alone has to make the expansion return null.
    table.words[1] = 3;
    EXPECT_EQ(expand(), nullptr);
    EXPECT_EQ(status.code, kStatusInconsistent);
}

}  // namespace
}  // namespace nKvRoute230
