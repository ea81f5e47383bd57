/*
 * Drives the analog input of a simulated board through register accesses and simulated time, and
 * checks flags, sampling instants and FIFO contents. The usual path is to set the scan list, arm a
 * record, start it, advance the time and read back. With the ramp on, samples count up from 0 and
 * go on across records, so a lost or doubled one shows against countUp. Times are in nanoseconds
 * and a tick is 50 ns, so an interval of 100 is 5 us. As a source, line PFIn is selected by n + 1.
 */
#include <numeric>

#include "simulation/tRig.h"

namespace nSimulation {
namespace {

std::vector<i32> countUp(u32 count, i32 first = 0) {
    std::vector<i32> numbers(count);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

// The instants at which channel 0 is sampled.
struct tInstants {
    // The callback holds this object's address, so the object must stay in place while the board
    // samples channel 0. It notes the instant it is asked about and answers 0 V.
    explicit tInstants(tRig& rig) : rig_(rig) {
        rig.board->setInput(0, [this](u64 now) {
            times_.push_back(now);
            return 0.0;
        });
    }
    std::vector<u64> take() {
        // The value is dropped; the access is made for its effect on the board before the list is
        // handed over and emptied.
        rig_.read16(0x104);
        return std::exchange(times_, {});
    }

  private:
    tRig& rig_;
    std::vector<u64> times_;
};

constexpr u16 kScanEnd = 1 << 4, kScanStart = 1 << 5, kOverrun = 1 << 11, kSet = 1 << 12;

TEST(analogInput, aFiniteRecordScansAtItsInstantsAndEndsAtTheStartOfTheLastScan) {
    tRig rig;
    tInstants instants(rig);
    rig.setScanList({0, 1});
    rig.board->setRamp(true);
    rig.arm({.scans = 3, .interval = 100, .first = 20});
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read16(0x104), kSet) << "armed, not started";

    rig.start();  // 5 us between scans, the first after 1 us
    rig.time.advance(1 * kMicrosecond);
    EXPECT_EQ(rig.read16(0x104), kSet | kScanStart);
    EXPECT_EQ(rig.read16(0x136), 0x8000);
    // Five ticks, 250 ns, see the scan of both channels through: the scan end appears and the
    // register at 0x136 falls back to 0.
    rig.time.advance(5 * kTick);
    EXPECT_EQ(rig.read16(0x104), kSet | kScanStart | kScanEnd);
    EXPECT_EQ(rig.read16(0x136), 0);
    // Stops 1 ns short of the third scan: 1,000 + 250 + 9,749 = 10,999 ns after the start. The
    // record ends when that scan begins, not when its conversions are done.
    rig.time.advance(10 * kMicrosecond - 5 * kTick - 1);
    EXPECT_FALSE(rig.hasEnded());
    rig.time.advance(1);
    EXPECT_TRUE(rig.hasEnded());
    // Clears the flags while the last scan still converts, so the scan end read afterwards can
    // only be that scan's, and a further scan would show as a new scan start.
    rig.write16(0x104, 0x100 | 0x800 | 0x1000);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read16(0x104), kSet | kScanEnd) << "of the last scan, and no more scans";

    EXPECT_EQ(rig.takeSamples(), countUp(6));
    const u64 start = kMillisecond;
    EXPECT_EQ(instants.take(), (std::vector<u64>{start + 1'000, start + 6'000, start + 11'000}));
}

TEST(analogInput, aContinuousRecordGoesOnUntilTheStopWhichSetsNothing) {
    tRig rig;
    rig.setScanList({0, 1, 2});
    rig.board->setRamp(true);
    rig.arm({.scans = 0, .interval = 200, .first = 200});
    rig.start();
    // The first scan comes after 200 ticks like the others, so the 100th begins exactly at the end
    // of this step.
    rig.time.advance(100 * 200 * kTick);
    rig.stop();  // during the conversion of the 100th scan
    rig.write16(0x104, 0x800 | 0x1000);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read16(0x104), kSet);
    // The scan that the stop interrupted is still delivered whole: 100 scans of 3 channels.
    EXPECT_EQ(rig.takeSamples(), countUp(300));
}

TEST(analogInput, theReferenceTriggerCountsOnlyAfterTheScansBeforeIt) {
    constexpr u32 kPFI1Rising = 2 << 7 | 1 << 12;
    tRig rig;
    rig.setScanList({0});
    rig.board->setRamp(true);
    rig.arm({.scans = 4, .interval = 200, .first = 200, .scansBefore = 5, .triggers = kPFI1Rising});
    rig.start();
    const auto pulse = [&] {
        rig.board->setLine(tLines::kPFI, 1, true);
        rig.board->setLine(tLines::kPFI, 1, false);
    };
    // Only 3 of the 5 scans required before the trigger have been made, so the pulse that follows
    // must not count.
    rig.time.advance(3 * 200 * kTick);
    pulse();  // too early
    // This makes 20 scans. The minimum of 5 was passed long ago, but without a new pulse the
    // record goes on.
    rig.time.advance(17 * 200 * kTick);
    EXPECT_FALSE(rig.hasEnded());
    pulse();
    rig.time.advance(3 * 200 * kTick);
    EXPECT_FALSE(rig.hasEnded());
    rig.time.advance(200 * kTick);
    EXPECT_TRUE(rig.hasEnded());
    rig.time.advance(kMillisecond);
    // 3 + 17 scans before the accepted pulse and 4 after it. The early pulse would have ended the
    // record sooner.
    EXPECT_EQ(rig.takeSamples(), countUp(24));
}

TEST(analogInput, aPauseKeepsWhatIsLeftOfTheInterval) {
    tRig rig;
    tInstants instants(rig);
    rig.setScanList({0});
    rig.board->setLine(tLines::kPFI, 0, true);
    rig.write16(0x1AE, 1);  // PFI0: stands still while low
    rig.arm({.scans = 3});  // 100 us
    rig.start();
    rig.time.advance(130 * kMicrosecond);
    rig.board->setLine(tLines::kPFI, 0, false);
    rig.time.advance(10 * kMillisecond);
    rig.board->setLine(tLines::kPFI, 0, true);
    rig.time.advance(kMillisecond);
    // The pause begins at 130 us, when 30 us of the second interval have passed. The clock runs
    // again at 10,130 us and needs only the remaining 70 us, which gives 10,200 us; a restarted
    // interval would give 10,230.
    EXPECT_EQ(instants.take(), (std::vector<u64>{100'000, 10'200'000, 10'300'000}));

    rig.write16(0x1AE, 1 | 1 << 5);  // the other way round
    // The end of the first record is acknowledged, so that hasEnded below speaks of the new one.
    // PFI0 is still high, which now holds the clock, though the only scan would otherwise be due
    // within the millisecond.
    rig.write16(0x104, 0x100);
    rig.arm({.scans = 1});
    rig.start();
    rig.time.advance(kMillisecond);
    EXPECT_FALSE(rig.hasEnded());
}

TEST(analogInput, linesAndSoftwareGiveTheScanClock) {
    tRig rig;
    rig.setScanList({0});
    rig.board->setRamp(true);
    // The microsecond after each change leaves a scan time to finish before the next edge.
    const auto setPFI2 = [&](bool level) {
        rig.board->setLine(tLines::kPFI, 2, level);
        rig.time.advance(kMicrosecond);
    };
    for (const bool isInverted : {false, true}) {
        setPFI2(isInverted);
        // PFI2 is source 3, and bit 15 makes the falling edge the active one. The line is put at
        // its idle level before arming, so that the first active edge is the deliberate one before
        // the start.
        rig.arm({.scans = 10, .scanSource = 3u | u32{isInverted} << 15});
        setPFI2(!isInverted);  // before the record: no scan
        setPFI2(isInverted);
        rig.start();
        for (u32 pulse = 0; pulse < 10; ++pulse) {
            EXPECT_FALSE(rig.hasEnded());
            setPFI2(!isInverted);
            // The active edge of the tenth pulse ends the record, without waiting for the line to
            // return.
            EXPECT_EQ(rig.hasEnded(), pulse == 9);
            setPFI2(isInverted);
        }
        rig.write16(0x104, 0x100);
    }
    // Ten samples for each polarity. The edges given before the start have added none, or the
    // count would be higher.
    EXPECT_EQ(rig.takeSamples(), countUp(20));

    // The software pulse is a scan of its own or the clock's, never both.
    for (const u32 source : {0u, 18u}) {
        // A million ticks are 50 ms, so the clock itself makes no scan in the few microseconds of
        // this test, and both scans must come from the two software pulses.
        rig.arm({.scans = 2, .interval = 1'000'000, .first = 1'000'000, .scanSource = source});
        rig.start();
        rig.write16(0x108, 4);
        rig.time.advance(kMicrosecond);
        EXPECT_FALSE(rig.hasEnded());
        rig.write16(0x108, 4);
        rig.time.advance(kMicrosecond);
        EXPECT_TRUE(rig.hasEnded());
        rig.write16(0x104, 0x100);
        EXPECT_EQ(rig.takeSamples().size(), 2u);
    }

    rig.arm({.scans = 5});
    rig.start();
    // Five clocks at one instant, with no time passing between them, must end the record at once
    // and still not count as an overrun.
    rig.board->clock(tClock::kAI, 5);
    EXPECT_TRUE(rig.hasEnded());
    rig.time.advance(kMicrosecond);
    EXPECT_EQ(rig.takeSamples().size(), 5u);
    EXPECT_EQ(rig.read16(0x104) & kOverrun, 0);

    // A record that runs by time gets a line for its clock: from then on that alone counts.
    rig.arm({.scans = 0, .interval = 2000, .first = 2000});
    rig.start();
    // 150 us at an interval of 100 us: one scan has been made and the next is half due when the
    // source changes. PFI1 does not move in this test, so that sample stays the only one.
    rig.time.advance(3 * kMillisecond / 20);
    rig.write16(0x17C, 2 | 1 << 5);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.takeSamples().size(), 1u);
}

TEST(analogInput, conditionsStartRecordsAndRetriggeredOnesBeginAgain) {
    constexpr u32 kEdge = 1 << 5, kInverted = 1 << 15;
    struct tCase {
        const char* name;
        u32 triggers;
        bool level;  // of PFI1 when armed
        // The expected start flag, first with the line left at its level, then after it is set
        // high, then after it is set low. The flag stays set once it has come, as the rows with 1
        // after the rise and after the fall show.
        u32 atOnce, afterRise, afterFall;
    };
    for (const tCase& c : {tCase{"rising edge", 2 | kEdge, false, 0, 1, 1},
                           {"rising edge, high before", 2 | kEdge, true, 0, 0, 0},
                           {"high", 2, false, 0, 1, 1},
                           {"high before", 2, true, 1, 1, 1},
                           {"falling edge", 2 | kEdge | kInverted, false, 0, 0, 1},
                           {"low", 2 | kInverted, false, 1, 1, 1},
                           {"always", 31 | kInverted, false, 1, 1, 1},
                           {"never", 31, false, 0, 0, 0}}) {
        SCOPED_TRACE(c.name);
        tRig rig;
        rig.setScanList({0});
        const auto setPFI1 = [&](bool level) {
            rig.board->setLine(tLines::kPFI, 1, level);
            rig.time.advance(kMillisecond);
            return rig.read16(0x104) >> 6 & 1u;
        };
        // The level must be there before arming; otherwise the row that is high before would give
        // the record a rising edge.
        setPFI1(c.level);
        rig.arm({.triggers = c.triggers});
        rig.start();  // has no effect with a source selected
        EXPECT_EQ(setPFI1(c.level), c.atOnce);
        EXPECT_EQ(setPFI1(true), c.afterRise);
        EXPECT_EQ(setPFI1(false), c.afterFall);
    }

    tRig rig;
    rig.setScanList({0});
    rig.arm({.scans = 2, .isOnce = false});
    // The record is armed once and started three times. Each run gives 2 samples, which fill one
    // FIFO word, so the word count in the upper half equals the number of runs.
    for (u32 record = 1; record <= 3; ++record) {
        rig.start();
        rig.time.advance(kMillisecond);
        EXPECT_EQ(rig.read32(0x44C) >> 16, record);
    }
    rig.stop();
    // The stop also ends the readiness for another run: this start adds no word.
    rig.start();
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read32(0x44C) >> 16, 3u);
}

TEST(analogInput, aScanDuringAnotherIsAnOverrunAndGivesNoSamples) {
    tRig rig;
    rig.setScanList({0});
    rig.board->setRamp(true);
    rig.arm({.scans = 6, .interval = 5, .first = 5});  // as fast as it can
    rig.start();
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read16(0x104) & kOverrun, 0);
    EXPECT_EQ(rig.takeSamples().size(), 6u);

    // A scan still takes 5 ticks, so with one due every 4 each second scan falls into the one
    // before. Those at ticks 4, 12 and 20 give samples, those at 8, 16 and 24 are lost but count
    // towards the six.
    rig.arm({.scans = 6, .interval = 4, .first = 4});
    rig.start();
    rig.time.advance(kMillisecond);
    EXPECT_EQ(rig.read16(0x104) & kOverrun, kOverrun);
    EXPECT_EQ(rig.takeSamples().size(), 3u);
    rig.write16(0x104, 0x2000);
    EXPECT_EQ(rig.read16(0x104) & kOverrun, 0);
}

TEST(analogInput, severalConversionsMakeOneScan) {
    tRig rig;
    tInstants instants(rig);
    rig.setScanList({0, 1});
    rig.arm({.scans = 1, .first = 20});
    rig.write16(0x11A, 6 << 4 | 1 << 12);
    rig.write16(0x180, 2);
    rig.write16(0x110, 1 << 7);
    rig.start();
    // Three conversions of 5 ticks each follow the first microsecond. The scan end must wait for
    // the last of them, not appear after the first.
    rig.time.advance(1'000 + 3 * 5 * kTick - 1);
    EXPECT_EQ(rig.read16(0x104) & kScanEnd, 0);
    rig.time.advance(1);
    EXPECT_EQ(rig.read16(0x104) & kScanEnd, kScanEnd);
    EXPECT_EQ(instants.take(), (std::vector<u64>{1'000, 1'250, 1'500}));
    // Three conversions of two channels; the instants above are those of channel 0 alone.
    EXPECT_EQ(rig.takeSamples().size(), 6u);
}

TEST(analogInput, theFIFOPairsSamplesAndLosesWhatFindsItFull) {
    tRig rig(tModel::kR784);
    rig.board->setRamp(true);
    rig.setScanList({0});
    // Makes one scan by software, waits 80 ticks for it to be done and answers the FIFO's state:
    // bit 0 tells of a single sample that waits for its partner, the upper half counts the full
    // words.
    const auto convert = [&] {
        rig.write16(0x110, 1);
        rig.time.advance(80 * kTick);
        return rig.read32(0x44C);
    };
    EXPECT_EQ(convert(), 1u) << "a single sample waits";
    EXPECT_EQ(convert(), 1u << 16 | 4);
    // Samples 0 and 1 share a word, the earlier one in the upper half.
    EXPECT_EQ(rig.read32(0x450), 0x0000'0001u);
    EXPECT_EQ(rig.read32(0x450), 0u);
    convert();
    // Sample 2 has no partner and would stay out of reach; this write pushes it out as a word of
    // its own, again in the upper half.
    rig.write32(0x44C, 1);
    EXPECT_EQ(rig.read32(0x450), 2u << 16);
    rig.write32(0x44C, 1 << 5);  // one sample for each word
    EXPECT_EQ(convert(), 1u << 16 | 4);
    EXPECT_EQ(rig.read32(0x450), 3u << 16);

    rig.write32(0x44C, 0);
    rig.setScanList({0, 1, 2, 3});
    rig.arm({.scans = 0, .interval = 100});
    rig.start();
    // Almost 16,000 samples are converted in this time, but the FIFO holds 4095 words, or 8190
    // samples.
    rig.time.advance(20 * kMillisecond);
    EXPECT_EQ(rig.read32(0x44C) >> 16, 4095u);
    EXPECT_EQ(rig.read32(0x468) & 0x202, 0x202u);
    // The record is stopped before the flags are cleared, since it would go on losing samples to
    // the full FIFO. The expected numbers begin at 4 because the steps above used 0 to 3.
    rig.stop();
    rig.write32(0x468, 0x200);
    EXPECT_EQ(rig.read32(0x468) & 0x202, 0u);
    EXPECT_EQ(rig.takeSamples(), countUp(8190, 4)) << "what came first stays";

    convert();
    rig.write32(0x44C, 1 << 4);
    EXPECT_EQ(rig.takeSamples(), std::vector<i32>{});
    convert();
    EXPECT_EQ(rig.takeSamples(), countUp(4)) << "the ramp begins again";
}

TEST(analogInput, settlingBitsChangeAtTheThirdReadUnlessHeld) {
    tRig rig;
    struct tCase {
        // With isBusy the bit is 1 until the change has settled, without it the bit becomes 1 once
        // it has settled.
        u32 offset, value, bit;
        bool isBusy;
    };
    for (const tCase& c :
         {tCase{0x414, 0, 15, true}, {0x480, 1 << 15, 12, true}, {0x44C, 1 << 4, 4, false}}) {
        SCOPED_TRACE(c.offset);
        const auto read = [&] { return (rig.read32(c.offset) >> c.bit & 1) != 0; };
        rig.write32(c.offset, c.value);
        for (const bool isSettled : {false, false, true, true})
            EXPECT_EQ(read(), isSettled != c.isBusy);
        // Both kinds now read 1 while unsettled: a busy bit because it is busy again, the other
        // because it still shows the earlier setting although 0 was written.
        rig.write32(c.offset, c.isBusy ? 1 << 13 : 0);
        rig.board->hold(c.offset, true);
        for (u32 i = 0; i < 100; ++i)
            EXPECT_TRUE(read());
        // The hundred reads under the hold do not count. After its release two more still see the
        // old state and the third sees the change.
        rig.board->hold(c.offset, false);
        read();
        read();
        EXPECT_FALSE(read());
    }
}

TEST(analogInput, entriesSeeConnectorsInternalPointsOrOutputs) {
    struct tCase {
        tModel model;
        u32 range, mode;
        f64 volts;
        i32 code;
    };
    // In the internal rows the 1 V at the connector is there to be ignored. The full scale is 1%
    // wider than its name: in range 0 a code is 20 x 1.01 / 65536 V, so 5 V give 16221.8, rounded
    // to 16222. Ranges 1 to 3 are 2, 5 and 10 times finer, and beyond their ends the code stays at
    // 32767 or -32768.
    constexpr u32 kInternal = 1 << 15, kOutputs = 1 << 14;
    for (const tCase& c : {tCase{tModel::kR754, 0, 0, 5, 16222},
                           {tModel::kR784, 0, 0, 5, 16222},
                           {tModel::kR754, 0, 0, -5, -16222},
                           {tModel::kR754, 1, 0, 5, 32444},
                           {tModel::kR754, 2, 0, 1, 16222},
                           {tModel::kR754, 3, 0, 5, 32767},
                           {tModel::kR754, 3, 0, -5, -32768},
                           {tModel::kR754, 0, kInternal | 2, 1, 16222},  // the reference
                           {tModel::kR754, 0, kInternal | 3, 1, 0},      // ground
                           {tModel::kR754, 0, kInternal | 5, 1, 16222},  // 20 V PWM at 3/4
                           {tModel::kR754, 2, kInternal | 4, 1, 16222},  // 4 V PWM
                           {tModel::kR784, 3, kInternal | 1, 1, 24333},  // thermometer: 750 mV
                           {tModel::kR784, 0, kInternal | kOutputs, 1, 0}}) {
        tRig rig(c.model);
        rig.board->setInput(1, c.volts);
        rig.setScanList({1}, c.range);
        // 3000 parts high and 1000 low make the 3/4 of the PWM rows. A span of 20 V around zero
        // then averages 15 - 10 = 5 V, one of 4 V gives 3 - 2 = 1 V.
        rig.write32(0x040, 3000 | 1000 << 16);
        rig.write32(0x480, c.mode);
        rig.write16(0x110, 1);
        rig.time.advance(80 * kTick);
        EXPECT_EQ(rig.takeSamples(), std::vector<i32>{c.code})
            << c.volts << " V, mode " << std::hex << c.mode;
    }

    tRig rig;
    rig.board->setInput(2, 5);
    rig.board->setInputError(2, 0.002, 20);
    rig.setScanList({2});
    // The expected mean is about 16274.23 codes. Without dither a constant voltage would give the
    // same whole code each time, and no averaging could come within 0.01.
    rig.board->setDither(true);
    rig.arm({.scans = 4000, .interval = 5, .first = 5});
    rig.start();
    rig.time.advance(2 * kMillisecond);
    const std::vector<i32> samples = rig.takeSamples();
    ASSERT_EQ(samples.size(), 4000u);
    const f64 mean = std::accumulate(samples.begin(), samples.end(), 0.0) / 4000;
    EXPECT_NEAR(mean, 5 / (20 * 1.01 / 65536) * 1.002 + 20, 0.01);
}

TEST(analogInput, theComparisonEventStartsARecordAtTheMicrosecondItComesTrue) {
    tRig rig;
    tInstants instants(rig);
    rig.board->setInput(1, [](u64 now) { return static_cast<f64>(now) / kMillisecond; });  // 1 V for each ms
    rig.setScanList({0, 1});
    rig.write8(0x08C, 1);
    rig.write16(0x044, 410);     // 512 x (1 - 2 / 10) = 409.6
    rig.write16(0x17A, 1 << 3);  // below the lower code: above 2 V
    rig.arm({.first = 20, .triggers = 30 | 1 << 5});
    rig.time.advance(5 * kMillisecond);
    EXPECT_TRUE(rig.hasEnded());
    const std::vector<u64> times = instants.take();
    ASSERT_EQ(times.size(), 1u);
    // The whole code 410 puts the threshold at 10 x 102 / 512 = 1.992 V rather than 2 V, which the
    // ramp reaches after 1.992 ms. The 20 ticks to the first scan add 1 us.
    EXPECT_NEAR(static_cast<f64>(times[0]), 10.0 * (512 - 410) / 512 * kMillisecond + 1'000, kMicrosecond);
}

TEST(analogInput, anEdgeFromBeforeTheArmingStartsNoRecord) {
    tRig rig;
    rig.board->setInput(1, [](u64 now) { return static_cast<f64>(now) / kMillisecond; });
    rig.setScanList({0, 1});
    rig.write8(0x08C, 1);
    rig.write16(0x044, 410);
    rig.write16(0x17A, 1 << 3);
    // The ramp passes the threshold near 2 ms and stands at 5 V when the record is armed. It only
    // rises further, so the condition stays true and gives no new edge.
    rig.time.advance(5 * kMillisecond);
    rig.arm({.first = 20, .triggers = 30 | 1 << 5});
    rig.time.advance(5 * kMillisecond);
    EXPECT_FALSE(rig.hasEnded());
}

TEST(analogInput, theComparatorAsksForNoVoltageFromBeforeItsChange) {
    tRig rig;
    rig.setScanList({0, 1});
    rig.write8(0x08C, 1);
    rig.write16(0x17A, 1 << 3);
    rig.arm({.triggers = 30 | 1 << 5});
    rig.time.advance(5 * kMillisecond);
    const u64 change = tPlatformClock::now();
    u64 earliest = tPlatformClock::kNever;
    rig.board->setInput(1, [&](u64 now) {
        earliest = std::min(earliest, now);
        return 0;
    });
    rig.time.advance(kMillisecond);
    // The new source must be asked from the instant of the change on, neither about earlier times
    // nor only later. If it were not asked at all, earliest would still be kNever and fail as
    // well.
    EXPECT_EQ(earliest, change);
}

TEST(analogInput, aRoutedSignalIsAPulseForWhoeverSelectsTheLine) {
    tRig rig;
    rig.setScanList({0});
    rig.write16(0x1D2, 7 << 5);  // PFI4: AI scan start
    rig.write16(0x172, 1 << 4);
    rig.board->connect(tLines::kPFI, 4, tLines::kTrigger, 2);
    rig.arm({.scans = 100});
    rig.start();
    rig.time.advance(20 * kMillisecond);
    // Taking the pulses resets the count, hence the 0 on the second call. The connected trigger
    // line has a count of its own, and the neighbour PFI5 sees nothing.
    EXPECT_EQ(rig.board->takePulses(tLines::kPFI, 4), 100u);
    EXPECT_EQ(rig.board->takePulses(tLines::kPFI, 4), 0u);
    EXPECT_EQ(rig.board->takePulses(tLines::kTrigger, 2), 100u);
    EXPECT_EQ(rig.board->takePulses(tLines::kPFI, 5), 0u);

    // With the static source the pin shows bit 4 of the value written next, and the connected line
    // follows. This lasting level is not counted as a pulse.
    rig.write16(0x1D2, 16 << 5);  // static
    rig.write16(0x1DE, 1 << 4);
    EXPECT_TRUE(rig.board->getLine(tLines::kPFI, 4));
    EXPECT_TRUE(rig.board->getLine(tLines::kTrigger, 2));
    EXPECT_EQ(rig.read16(0x1DC), 1 << 4);
    EXPECT_EQ(rig.board->takePulses(tLines::kPFI, 4), 0u);
}

}  // namespace
}  // namespace nSimulation
