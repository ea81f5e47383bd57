/*
 * Programs the analog outputs of a simulated board through its registers, moves simulated time on
 * and compares the updates and status bits that follow. A timed run calls setUp to choose the
 * channels, fills the FIFO by hand or by DMA, calls start, and then advances the clock of its own
 * tRig. Times are in nanoseconds and the update timer ticks every 50 ns, so 40 ticks are 2'000.
 * takeUpdates yields time, channel and code of what reached the outputs, which shows both the
 * order of the samples and their timing.
 */
#include "simulation/tRig.h"
#include "simulation/tStream.h"

namespace nSimulation {
namespace {

constexpr u16 kUpdated = 1 << 5, kBuffersDone = 1 << 7, kUnderflow = 1 << 9;

// Two timed channels; the second comes first in a set of samples.
void setUp(const tRig& rig, u32 channels = 2) {
    rig.write8(0x0A3, 0);
    for (u32 channel = 0; channel < channels; ++channel) {
        // Bit 6 makes a channel wait for the timer; the test of stored codes leaves it clear and
        // sees its code without one.
        rig.write8(0x0C3 + 4 * channel, 1 << 6 | 1 << 7);
        // With two channels, channel 0 gets place 1 and channel 1 gets place 0, so the first
        // sample written belongs to channel 1.
        rig.write8(0x0C2 + 4 * channel, channels - 1 - channel);
    }
    rig.write16(0x1AC, (channels - 1) << 6);
    rig.write16(0x19C, 1 << 10);
}

// `first` ticks to the first update, then `interval`; the driver's way to load and arm.
void start(const tRig& rig, u32 first, u32 interval, u32 updates, u32 buffers = 1) {
    // Intervals and counts are all written less one, because the counters also pass through zero.
    rig.write32(0x150, first - 1);
    rig.write32(0x154, interval - 1);
    rig.write16(0x112, 1 << 9);
    rig.write16(0x10A, 1 << 7);
    rig.write32(0x160, updates - 1);
    rig.write32(0x158, buffers - 1);
    rig.write16(0x112, 1 << 7 | 1 << 5);
    // Fetches the first set of samples before the timer runs. Each update then shows a set that is
    // already waiting and fetches the next one.
    rig.write16(0x18C, 1 << 2);
    rig.write16(0x18C, 0);
    rig.write16(0x112, 1 << 6 | 1 << 8 | 1 << 10);
    rig.write16(0x10A, 1);
}

TEST(analogOutput, aStoredCodeAppearsAtOnceWithItsReferenceAndOffset) {
    struct tCase {
        u8 settings;
        u32 isDivided;
        i32 code;
        f64 volts;
    };
    // Code 16222 gives 16222 * 10.1 / 32768 = 5.00007 V; other rows halve that, divide it by five
    // or add 5 V to code 0. With bit 7 clear, 32768 stays positive instead of wrapping to a
    // negative code.
    for (const tCase& c : {tCase{1 << 7, 0, 16222, 5.00007},
                           {1 << 7, 0, -16222, -5.00007},
                           {0, 0, 32768, 10.1},
                           {1 << 7 | 1 << 3, 0, 16222, 2.50004},
                           {1 << 7, 1, 16222, 1.00001},
                           {1 << 7 | 1, 0, 0, 5},
                           {1 << 7 | 2 << 3, 0, 16222, 0}}) {
        tRig rig;
        rig.write8(0x0C7, c.settings);
        rig.write8(0x265, c.isDivided);
        rig.write32(0x0C4, static_cast<u32>(c.code));
        EXPECT_EQ(rig.board->getOutput(1), 0) << "all outputs are held at 0 V at first";
        rig.write8(0x0A3, 0);
        EXPECT_NEAR(rig.board->getOutput(1), c.volts, 1e-5) << u32{c.settings};
        EXPECT_TRUE(rig.board->takeUpdates().empty());
    }
}

TEST(analogOutput, aFiniteRunEndsWithItsBuffersAndTheUnderflowOfTheFetchAfterIt) {
    tRig rig;
    setUp(rig);
    for (u32 sample = 0; sample < 12; ++sample)
        rig.write32(0x0A4, sample);
    // Two buffers of 3 updates use up the 6 sets of two samples, at 2'000, 12'000 and so on up to
    // 52'000 ns.
    start(rig, 40, 200, 3, 2);
    rig.time.advance(52'000 - 1);
    EXPECT_EQ(rig.read16(0x106) & (kUpdated | kBuffersDone | kUnderflow), kUpdated);
    // Five updates are done: the update count has gone 2, 1, 0, 2, 1, 0 and the buffer count 1, 0,
    // so one update is left.
    EXPECT_EQ(rig.read32(0x128), 0u);
    EXPECT_EQ(rig.read32(0x124), 0u);
    rig.time.advance(1);
    EXPECT_EQ(rig.read16(0x106) & (kUpdated | kBuffersDone | kUnderflow),
              kUpdated | kBuffersDone | kUnderflow);
    rig.time.advance(kMillisecond);

    const std::vector<tUpdate> updates = rig.board->takeUpdates();
    ASSERT_EQ(updates.size(), 12u);
    for (u32 i = 0; i < 12; ++i) {
        EXPECT_EQ(updates[i].time, 2'000 + i / 2 * 10'000u);
        EXPECT_EQ(updates[i].channel, i % 2);
        // Each pair comes out swapped, as channel 1 takes the first sample of a set: channel 0
        // shows codes 1, 3, 5 and so on.
        EXPECT_EQ(updates[i].code, static_cast<i32>(i ^ 1));
    }
}

TEST(analogOutput, theIntervalChangesAtTheNextReloadAndTheCountsCanBeHeld) {
    tRig rig;
    setUp(rig, 1);
    rig.write16(0x14E, 1 << 13);  // the FIFO's content repeats
    rig.write16(0x14C, 1 << 1);
    for (u32 sample = 0; sample < 3; ++sample)
        rig.write32(0x0A4, sample);
    start(rig, 20'000, 20'000, 100);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read16(0x10C), 1 << 6);
    // The new interval of 0.5 ms is only prepared here. The update at 2 ms still follows the old
    // one, and the status bit changes at that reload.
    rig.write32(0x150, 10'000 - 1);
    rig.write16(0x10A, 1 << 7);
    EXPECT_EQ(rig.read16(0x10C), 1 << 6);
    rig.time.advance(3 * kMillisecond);
    EXPECT_EQ(rig.read16(0x10C), 0);
    // Holds the value that is read, not the counter: two more updates pass unseen, and the release
    // shows 91 at once.
    rig.write16(0x10A, 1 << 12);
    EXPECT_EQ(rig.read32(0x128), 99u - 6);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read32(0x128), 99u - 6);
    rig.write16(0x10A, 0);
    EXPECT_EQ(rig.read32(0x128), 99u - 8);

    rig.write16(0x18C, 1 << 1);  // the software gate
    rig.time.advance(10 * kMillisecond);
    // The gate stopped the timer at 5 ms with 0.5 ms to go, so the next update comes at 15.5 ms,
    // which is 31 in half milliseconds.
    rig.write16(0x18C, 0);
    rig.time.advance(kMillisecond / 2);
    rig.write16(0x112, 1 << 13);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read32(0x128), 99u - 9);

    std::vector<u64> times;
    i32 next = 0;
    for (const tUpdate& update : rig.board->takeUpdates()) {
        times.push_back(update.time / (kMillisecond / 2));
        EXPECT_EQ(update.code, next++ % 3);
    }
    EXPECT_EQ(times, (std::vector<u64>{2, 4, 5, 6, 7, 8, 9, 10, 31}));
}

TEST(analogOutput, dmaFeedsTheFIFOBeforeAndDuringTheRun) {
    constexpr u32 kUpdates = 100'000;
    tRig rig;
    tStream stream(rig, 3);
    for (u32 i = 0; i < kUpdates; ++i)
        stream.endpoint.add(static_cast<u16>(i));
    setUp(rig, 1);
    // The upper four bits hold one bit for each DMA channel; 8 is the bit of channel 3, which the
    // stream uses.
    rig.write8(0x009, 8 << 4);
    EXPECT_EQ(rig.read16(0x106) >> 12 & 7, 1) << "empty until DMA is on";
    rig.write16(0x184, 1 << 12);
    EXPECT_EQ(rig.read16(0x106) >> 12 & 7, 6) << "full";
    start(rig, 20, 20, kUpdates);
    rig.time.advance(101 * kMillisecond);
    const std::vector<tUpdate> updates = rig.board->takeUpdates();
    ASSERT_EQ(updates.size(), kUpdates);
    // Codes wrap to 16 signed bits, so update 40'000 shows -25'536.
    for (u32 i = 0; i < kUpdates; ++i)
        ASSERT_EQ(updates[i].code, static_cast<i16>(i));
}

TEST(analogOutput, theFIFOAsksForMoreAsItsModeSays) {
    constexpr u32 kHalf = 4095;
    struct tCase {
        u32 mode;
        bool atEmpty, belowHalf, aboveHalf, atFull, aboveHalfAgain;
    };
    for (const tCase& c : {tCase{0, true, false, false, false, false},
                           {1, true, true, false, false, false},
                           {2, true, true, true, false, true},
                           {3, true, true, true, false, false}}) {
        SCOPED_TRACE(c.mode);
        tRig rig;
        setUp(rig, 1);
        rig.write16(0x14E, c.mode << 14);
        const auto isRequesting = [&] { return (rig.read16(0x106) >> 1 & 1) != 0; };
        const auto put = [&](u32 count) {
            for (; count > 0; --count)
                rig.write32(0x0A4, 0);
        };
        EXPECT_EQ(isRequesting(), c.atEmpty);
        put(100);
        EXPECT_EQ(isRequesting(), c.belowHalf);
        // The FIFO now holds 4'195 samples, just above half; the next call fills it.
        put(kHalf);
        EXPECT_EQ(isRequesting(), c.aboveHalf);
        put(kHalf);
        EXPECT_EQ(isRequesting(), c.atFull);
        // Takes one sample out. Mode 2 asks again as soon as there is room, while mode 3 stays
        // quiet after having been full.
        rig.write16(0x18C, 1 << 2);
        EXPECT_EQ(isRequesting(), c.aboveHalfAgain);
    }
}

}  // namespace
}  // namespace nSimulation
