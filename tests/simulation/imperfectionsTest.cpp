#include <algorithm>

#include "simulation/tStream.h"

namespace nSimulation {
namespace {

using nKvHostSim::tImperfections;

// Records of 800 bytes go through a DMA channel. Answers the most bytes that have left the board's FIFO at
// the end of one and are missing in memory, and the most that memory has and the channel's count has not.
std::pair<u32, u32> findLag(const tImperfections& limits) {
    constexpr u32 kScans = 100, kBytes = 8 * kScans;
    tRig rig;
    rig.board->setImperfections(limits);
    rig.setScanList({0, 1, 2, 3});
    rig.board->setRamp(true);
    rig.write8(0x268, 1);
    std::pair<u32, u32> most;
    for (u32 record = 0; record < 100; ++record) {
        tStream stream(rig, 0);
        rig.arm({.scans = kScans, .interval = 20, .first = 20});
        rig.start();
        rig.time.advance(kScans * kMicrosecond + kMicrosecond);
        EXPECT_EQ(rig.read32(0x44C) >> 16, 0u) << "words in the FIFO";
        std::vector<i16> samples = stream.endpoint.take<i16>();
        const u32 inMemory = static_cast<u32>(samples.size() * sizeof(i16));
        most.first = std::max(most.first, kBytes - inMemory);
        most.second = std::max(most.second, inMemory - static_cast<u32>(stream.getCount()));

        rig.time.advance(100 * kMicrosecond);
        EXPECT_EQ(stream.getCount(), kBytes) << "without new samples";
        std::ranges::copy(stream.endpoint.take<i16>(), std::back_inserter(samples));
        EXPECT_EQ(samples.size() * sizeof(i16), kBytes);
        for (u32 i = 0; i < samples.size(); ++i)
            EXPECT_EQ(samples[i], (record * 4 * kScans + i) & 0x7FFF);
    }
    return most;
}

TEST(imperfections, samplesOnTheirWayArriveByThemselves) {
    const auto expectNear = [](u32 value, u32 limit) {
        EXPECT_GE(value, limit * 3 / 4);
        EXPECT_LE(value, limit);
    };
    for (const tImperfections& limits :
         {tImperfections{}, tImperfections{.bytesInChip = 64}, tImperfections{.uncountedBytes = 32},
          tImperfections{.bytesInChip = 64, .uncountedBytes = 32}}) {
        const auto [inChip, uncounted] = findLag(limits);
        expectNear(inChip, limits.bytesInChip);
        expectNear(uncounted, limits.uncountedBytes);
    }
}

}  // namespace
}  // namespace nSimulation
