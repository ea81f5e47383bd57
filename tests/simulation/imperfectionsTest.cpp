/*
 * Gives the simulated board limits on its timing and accuracy and measures whether the effects
 * appear and stay within them. Helper functions repeat a transfer many times, or watch a long one,
 * and answer the worst case; the tests compare it with the limit. Since a delay may be shorter
 * than its limit, tests often also demand a least value, so that an effect that never shows fails
 * too. The data is compared as well: samples may come late but must be complete and in order.
 */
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
    // The limits must be in place before the first record, and the one rig serves all records, so
    // that the ramp runs on through them.
    rig.board->setImperfections(limits);
    rig.setScanList({0, 1, 2, 3});
    rig.board->setRamp(true);
    rig.write8(0x268, 1);
    std::pair<u32, u32> most;
    for (u32 record = 0; record < 100; ++record) {
        // A new stream for each record makes its count and its memory begin at zero.
        tStream stream(rig, 0);
        rig.arm({.scans = kScans, .interval = 20, .first = 20});
        rig.start();
        // The 100 scans take 100 us at 20 ticks each; the extra microsecond lets the last one
        // finish, but is too short for the delayed bytes.
        rig.time.advance(kScans * kMicrosecond + kMicrosecond);
        EXPECT_EQ(rig.read32(0x44C) >> 16, 0u) << "words in the FIFO";
        std::vector<i16> samples = stream.endpoint.take<i16>();
        const u32 inMemory = static_cast<u32>(samples.size() * sizeof(i16));
        // The differences are unsigned. More bytes in memory than the record has, or a count ahead
        // of the memory, would wrap to a huge value and fail the limit check.
        most.first = std::max(most.first, kBytes - inMemory);
        most.second = std::max(most.second, inMemory - static_cast<u32>(stream.getCount()));

        // Time alone must bring the missing bytes and complete the count, as no scan runs any
        // more.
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
    // Over 100 records the worst lag has to come close to the limit: for 64 bytes, between 48 and
    // 64. A limit of 0 allows no lag at all.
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

// Four inputs at 10 kHz by DMA, for 200 ms. Answers for how long at most there were words in the FIFO.
u64 findLongestWait(const tImperfections& limits, u32& largestBurst) {
    constexpr u32 kScans = 2000;
    // The FIFO is looked at only every 5 us, so waits are measured in whole steps and shorter ones
    // can go unseen.
    constexpr u64 kStep = 5 * kMicrosecond;
    tRig rig;
    rig.board->setImperfections(limits);
    tStream stream(rig, 0);
    rig.setScanList({0, 1, 2, 3});
    rig.board->setRamp(true);
    rig.write8(0x268, 1);
    rig.write32(0x444, 2);  // DMA begins with a whole scan
    rig.arm({.scans = kScans, .interval = 2000, .first = 2000});
    rig.start();
    u64 longest = 0, wait = 0;
    for (u64 time = 0; time < 210 * kMillisecond; time += kStep) {
        rig.time.advance(kStep);
        // Counts steps in a row with words in the FIFO; one look at an empty FIFO starts again
        // from zero.
        wait = rig.read32(0x44C) >> 16 != 0 ? wait + kStep : 0;
        longest = std::max(longest, wait);
    }
    EXPECT_EQ(rig.read32(0x468) & 0x200, 0u) << "overflow";
    const std::vector<i16> samples = stream.endpoint.take<i16>();
    EXPECT_EQ(samples.size(), 4 * kScans);
    for (u32 i = 0; i < samples.size(); ++i)
        EXPECT_EQ(samples[i], i & 0x7FFF);
    largestBurst = stream.endpoint.largestPut;
    return longest;
}

TEST(imperfections, samplesWaitInTheFIFOForTheNextBurst) {
    struct tCase {
        tImperfections limits;
        u64 least, most;
        u32 mostBytes;
    };
    // A scan is 8 bytes. Bursts of 4 need two for it, hence twice the pause as the limit. An
    // outage of 4 ms gathers up to 40 scans, which then arrive as 320 bytes in one piece unless
    // the burst size is limited.
    for (const tCase& c : {tCase{{}, 0, 0, 8},
                           {{.burstPause = 50 * kMicrosecond}, 25 * kMicrosecond, 50 * kMicrosecond, 8},
                           {{.burstBytes = 4, .burstPause = 5 * kMicrosecond}, 0, 10 * kMicrosecond, 4},
                           {{.outage = 4 * kMillisecond}, kMillisecond, 4 * kMillisecond, 320},
                           {{.burstBytes = 64, .outage = 4 * kMillisecond}, 0, 8 * kMillisecond, 64}}) {
        u32 largestBurst = 0;
        const u64 longest = findLongestWait(c.limits, largestBurst);
        EXPECT_GE(longest, c.least);
        EXPECT_LE(longest, c.most);
        EXPECT_LE(largestBurst, c.mostBytes);
    }
}

// How long an output's first sample takes to its FIFO, at most.
u64 findLatestOutput(const tImperfections& limits) {
    tRig rig;
    rig.board->setImperfections(limits);
    rig.write8(0x009, 1 << 4);
    rig.write16(0x184, 1 << 12);
    u64 latest = 0;
    for (u32 run = 0; run < 100; ++run) {
        // Empties the FIFO, so that the sample of the run before can't end the wait below.
        rig.write16(0x1A8, 1);
        tStream stream(rig, 0);
        stream.endpoint.add(u32{0});
        stream.poll();
        const u64 start = tPlatformClock::now();
        // Bit 12 is set while the FIFO is empty. With no outage it is clear at the first look, and
        // the answer is exactly 0.
        while ((rig.read16(0x106) >> 12 & 1) != 0)
            rig.time.advance(10 * kMicrosecond);
        latest = std::max(latest, tPlatformClock::now() - start);
    }
    return latest;
}

TEST(imperfections, theFirstSamplesOfAnOutputComeLate) {
    EXPECT_EQ(findLatestOutput({}), 0u);
    EXPECT_NEAR(findLatestOutput({.outage = 4 * kMillisecond}), 3 * kMillisecond, kMillisecond);
}

TEST(imperfections, burstsFollowEachOtherAlsoWhenNobodyLooksAtTheBoard) {
    for (const u64 pause : {u64{0}, 50 * kMicrosecond}) {
        tRig rig;
        rig.board->setImperfections({.burstBytes = 16, .burstPause = pause});
        rig.write8(0x009, 1 << 4);
        rig.write16(0x184, 1 << 12);
        tStream stream(rig, 0);
        for (u32 i = 0; i < 100; ++i)
            stream.endpoint.add(i);
        stream.poll();
        // 400 bytes in bursts of 16 are 25 bursts, or 1.25 ms with the longer pause; 5 ms leave
        // ample time. No register is touched meanwhile, so a burst has to bring on the next by
        // itself.
        rig.time.advance(100 * 50 * kMicrosecond);
        EXPECT_EQ(stream.getCount(), 400u) << pause;
    }
}

TEST(imperfections, aStatusBitTakesItsTimeToSettle) {
    for (const u64 limit : {u64{0}, 4 * kMillisecond}) {
        tRig rig;
        rig.board->setImperfections({.settlingTime = limit});
        u64 longest = 0;
        for (u32 i = 0; i < 100; ++i) {
            rig.write32(0x414, 0);
            const u64 start = tPlatformClock::now();
            // Even without a settling time the first two reads see the bits set. Reading takes no
            // simulated time, so with a limit of 0 the longest wait is still 0.
            for (u32 reads = 0; reads < 2; ++reads)
                EXPECT_NE(rig.read32(0x414), 0u);
            while (rig.read32(0x414) != 0)
                rig.time.advance(10 * kMicrosecond);
            longest = std::max(longest, tPlatformClock::now() - start);
        }
        EXPECT_GE(longest, limit / 2);
        EXPECT_LE(longest, limit);
    }
}

TEST(imperfections, aFastClockEndsARecordEarly) {
    for (const u32 limit : {0u, 100u}) {
        tRig rig;
        // The seed is fixed because the checks below expect a clock that runs fast. An end between
        // 1 ms and 10 us early in 10 s is an error of 100 down to 1 parts per million.
        rig.board->setImperfections({.seed = 1, .clockError = limit});
        rig.setScanList({0});
        rig.arm({.first = 200'000'000});  // 10 s
        rig.start();
        rig.time.advance(10 * kSecond - kMillisecond);
        EXPECT_FALSE(rig.hasEnded());
        rig.time.advance(kMillisecond - 10 * kMicrosecond);
        EXPECT_EQ(rig.hasEnded(), limit != 0);
    }
}

TEST(imperfections, anInputHasNoise) {
    for (const i32 limit : {0, 3}) {
        tRig rig;
        rig.board->setImperfections({.noise = static_cast<u32>(limit)});
        rig.setScanList({0});
        rig.arm({.scans = 1000});
        rig.start();
        rig.time.advance(200 * kMillisecond);
        const std::vector<i32> samples = rig.takeSamples();
        const auto [lowest, highest] = std::ranges::minmax(samples);
        // The extremes must be reached exactly, so 1000 samples have to include both +3 and -3,
        // and nothing beyond.
        EXPECT_EQ(highest, limit);
        EXPECT_EQ(lowest, -limit);
    }
}

}  // namespace
}  // namespace nSimulation
