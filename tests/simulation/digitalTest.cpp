/*
 * Exercises the digital lines, counters, filters and clock outputs of a simulated board. Tests set
 * line levels or connect lines to each other, let time pass and read back registers, pulses or
 * samples. Several registers mean one thing when written and another when read, so a value read
 * need not be the one written. Where a test pulses a line, the line goes up and down at the same
 * simulated time.
 */
#include "simulation/tStream.h"

namespace nSimulation {
namespace {

TEST(digital, staticOutputsDriveTheirLinesWithoutAPulse) {
    tRig rig;
    // The levels are stored before the lines become outputs, so the lines come up high at once.
    rig.write32(0x024, 0x0F);
    rig.write32(0x028, 0x0F);
    rig.board->setLine(tLines::kPort, 6, true);
    rig.board->setLine(tLines::kPort, 2, false);  // an output: the test's level has no effect
    EXPECT_EQ(rig.read32(0x024), 0x4Fu);
    for (u32 line = 0; line < 4; ++line) {
        EXPECT_TRUE(rig.board->getLine(tLines::kPort, line));
        EXPECT_EQ(rig.board->takePulses(tLines::kPort, line), 0u);
    }
}

TEST(digital, changesOfSelectedEdgesAreKeptUntilCleared) {
    // Clears the kept changes when the interrupt comes and counts its calls. It holds a reference
    // to the rig and has to be detached before it goes out of scope.
    struct tLine : iBusInterruptResolver {
        explicit tLine(tRig& rig) : rig(rig) {}
        u32 resolve() override {
            ++calls;
            rig.write32(0x250, ~0u);
            return 2;
        }
        tRig& rig;
        u32 calls = 0;
    };
    tRig rig;
    const auto pulse = [&](tLines lines, u32 line) {
        rig.board->setLine(lines, line, true);
        rig.board->setLine(lines, line, false);
    };
    // Written, 0x240 selects rising edges and 0x244 falling ones. Read, 0x240 shows lines that
    // have changed, and 0x244 those that changed again before being cleared.
    rig.write32(0x240, 1 << 2 | 1 << 8);
    rig.write32(0x244, 1 << 3 | 1 << 8);
    pulse(tLines::kPort, 2);
    pulse(tLines::kPort, 3);
    pulse(tLines::kPort, 4);
    pulse(tLines::kTrigger, 0);
    EXPECT_EQ(rig.read32(0x240), 0xCu);
    EXPECT_EQ(rig.read32(0x244), 0u);
    pulse(tLines::kPFI, 0);  // both edges
    pulse(tLines::kPort, 2);
    EXPECT_EQ(rig.read32(0x240), 0x10Cu);
    EXPECT_EQ(rig.read32(0x244), 0x104u);
    rig.write32(0x250, ~0u);
    rig.write32(0x254, 0x100);
    EXPECT_EQ(rig.read32(0x240), 0u);
    EXPECT_EQ(rig.read32(0x244), 0x4u);
    rig.write32(0x254, ~0u);

    tLine line(rig);
    const u32 handle = rig.bus->attachInterrupt(1, line, nullptr, nullptr);
    rig.write32(0x248, 1 << 2);
    pulse(tLines::kPort, 3);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(line.calls, 0u);
    pulse(tLines::kPort, 2);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(line.calls, 1u);
    rig.bus->detachInterrupt(handle, nullptr);
}

TEST(digital, correlatedInputSeesWhatTheOutputHadBeforeTheClock) {
    tRig rig;
    tStream stream(rig, 0);
    for (u32 line = 0; line < 4; ++line)
        rig.board->connect(tLines::kPort, line, tLines::kPort, line + 4);
    rig.write32(0x234, 0x0F);
    rig.write32(0x028, 0x0F);
    for (u32 sample = 0; sample < 20; ++sample)
        rig.write32(0x220, sample & 15);
    rig.write32(0x228, 32);  // AI scan start
    rig.write32(0x22C, 32);
    rig.write8(0x007, 1);
    rig.write32(0x224, 2 | 8);
    rig.setScanList({0});
    rig.arm({.scans = 20});
    rig.start();
    rig.time.advance(20 * kMillisecond);
    const std::vector<u8> input = stream.endpoint.take<u8>();
    const std::vector<u8> output = rig.board->takeDigitalOutput();
    ASSERT_EQ(input.size(), 20u);
    ASSERT_EQ(output.size(), 20u);
    for (u32 i = 0; i < 20; ++i) {
        EXPECT_EQ(output[i], i & 15);
        // The upper lines mirror the lower four, hence the factor 0x11. Sample 5 was taken before
        // output 5 appeared, so it reads output 4 as 0x44.
        EXPECT_EQ(input[i], (i == 0 ? 0 : (i - 1) & 15) * 0x11);
    }
    EXPECT_EQ(rig.read32(0x224) & 0x1F, 5u) << "empty, asks for more, no error";
    // One more clock finds no sample left to put out.
    rig.board->clock(tClock::kDO, 1);
    EXPECT_EQ(rig.read32(0x224) & 0x1F, 0x15u) << "underflow";
    rig.write32(0x224, 0x4000);
    EXPECT_EQ(rig.read32(0x224) & 0x1F, 5u);
}

TEST(digital, countersEndAtTheirTimeAndStoreAtTheirGate) {
    tRig rig;
    rig.write32(0x138, 79'999);  // 1 ms of 80 MHz
    rig.write16(0x10C, 1 << 2);
    rig.write16(0x10C, 1);
    rig.time.advance(kMillisecond - 1);
    EXPECT_EQ(rig.read16(0x104) >> 3 & 1, 0);
    EXPECT_EQ(rig.read32(0x110), 0u);
    rig.time.advance(1);
    EXPECT_EQ(rig.read16(0x104) >> 3 & 1, 1);
    rig.write16(0x104, 0x4000);
    rig.time.advance(kMillisecond / 2);
    // The counter reloaded itself at its end: 40'000 ticks on from 79'999 leave 39'999.
    EXPECT_EQ(rig.read32(0x110), 39'999u);
    rig.time.advance(kMillisecond / 2);
    EXPECT_EQ(rig.read16(0x104) >> 3 & 1, 1);

    // Counter 1 counts edges on PFI0 up and stores at rising edges of PFI1.
    rig.write16(0x136, 2 | 1 << 2);
    rig.write16(0x14A, 1 << 2 | 2 << 7);
    rig.write16(0x10E, 1);
    const auto pulse = [&](u32 line) {
        rig.board->setLine(tLines::kPFI, line, true);
        rig.board->setLine(tLines::kPFI, line, false);
    };
    pulse(0);
    EXPECT_EQ(rig.read32(0x114), 0u) << "the gate has not opened";
    pulse(1);
    EXPECT_EQ(rig.read16(0x1BA), 0x8000);
    rig.write16(0x106, 0x8000);
    EXPECT_EQ(rig.read16(0x1BA), 0);
    // These two edges follow the gate and are counted; the one before it was not, so the result is
    // 2 and not 3.
    pulse(0);
    pulse(0);
    EXPECT_EQ(rig.read32(0x114), 2u);
}

TEST(digital, aFilterLetsALevelPassWhenItHasLasted) {
    tRig rig;
    rig.setScanList({0});
    rig.write32(0x0B0, 2 << 6);  // PFI3: 6425 ns
    // Source 4 is PFI3, as sources number the PFI lines from one.
    rig.arm({.scans = 0, .scanSource = 4});
    rig.start();
    for (const u64 width : {1 * kMicrosecond, 10 * kMicrosecond}) {
        rig.board->setLine(tLines::kPFI, 3, true);
        // This register shows the level ahead of the filter, at once. Only the pulse of 10 us
        // outlasts the filter and starts a scan.
        EXPECT_EQ(rig.read16(0x1DC), 1 << 3);
        rig.time.advance(width);
        rig.board->setLine(tLines::kPFI, 3, false);
        rig.time.advance(kMillisecond);
    }
    EXPECT_EQ(rig.takeSamples().size(), 1u);
}

TEST(digital, theFrequencyOutputTicksAndThePLLLocksToAReference) {
    tRig rig;
    rig.write16(0x1D2, 8);  // PFI3
    rig.write16(0x172, 1 << 3);
    rig.write16(0x170, 1 << 15);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.board->takePulses(tLines::kPFI, 3), 625u);

    // Takes the third reading as the answer and discards the first two.
    const auto isLocked = [&] {
        rig.read16(0x1C8);
        rig.read16(0x1C8);
        return rig.read16(0x1C8) == 1;
    };
    rig.write16(0x1C4, 1 << 5 | 1 << 6);
    EXPECT_FALSE(isLocked());
    rig.write16(0x1C6, 1 << 12);
    EXPECT_TRUE(isLocked());
    rig.board->setReferenceClock(false);
    EXPECT_FALSE(isLocked());
}

}  // namespace
}  // namespace nSimulation
