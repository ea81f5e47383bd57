/*
 * Runs whole acquisitions on a simulated board and checks how many samples arrive, whether they
 * form the board's ramp, and with which code the end is told. The first group runs once each by
 * DMA, by interrupt and by reading, in one order: setTiming, arm, way.run, disarm, then forget and
 * rearm for another run on the settings already committed. Later groups take up restarts, reads,
 * the FIFO and teardown, and RecordEnd lets a disarm race with the end of a record.
 */
#include "support/tSimulatedAI.h"

namespace nSylP100 {
namespace {

constexpr u32 k10kHz = 2000;  // ticks of 20 MHz
using tCodes = std::vector<i32>;

template <class Way>
class Acquisition : public testing::Test, public tSimulatedAI {
  protected:
    Way way{*this};
    tRecording& recording = way.recording;
};

using tWays = testing::Types<tByDMA, tByInterrupt, tByReading>;
TYPED_TEST_SUITE(Acquisition, tWays);

TYPED_TEST(Acquisition, AFiniteRecordComesWholeAndEndsOnce) {
    // A scan takes 2000 ticks of 50 ns, which is 100 us, and brings four samples, so 1000 scans
    // last 100 ms and make 4000 samples.
    this->setTiming(k10kHz, 1000);
    this->arm();
    for (int run = 0; run < 3; ++run) {  // the later ones without a new commit
        this->way.run(1000);
        EXPECT_EQ(this->recording.countRamp(), 4000u);
        EXPECT_EQ(this->recording.count, 4000u);
        this->disarm();
        EXPECT_EQ(this->recording.ends, tCodes{0});
        EXPECT_EQ(this->status.code, 0);
        this->way.forget();
        this->rearm();
    }
}

TYPED_TEST(Acquisition, ASingleSampleAtTheEndIsNotLost) {
    // With one channel, 1001 scans give an odd number of samples, so the last one has no partner
    // in its two-sample FIFO word.
    this->setScan(1);
    this->setTiming(k10kHz, 1001);
    this->arm();
    this->way.run(1001);
    EXPECT_EQ(this->recording.countRamp(), 1001u);
    EXPECT_EQ(this->recording.count, 1001u);
}

TYPED_TEST(Acquisition, AContinuousRecordGoesOnUntilTheTaskEndsIt) {
    this->setTiming(k10kHz, 0);
    this->arm();
    this->way.run(10000);
    this->disarm();
    EXPECT_GE(this->recording.count, 40000u);
    EXPECT_EQ(this->recording.countRamp(), this->recording.count);
    EXPECT_EQ(this->status.code, 0);
}

TYPED_TEST(Acquisition, AReferenceTriggerEndsTheRecordSoManyScansLater) {
    this->setTiming(k10kHz, 900, 100);
    this->arm();
    this->way.run(500);
    this->board->setLine(nSimulation::tLines::kPFI, 1, true);
    const u32 before = this->recording.count;  // now that DMA has caught up with the trigger
    this->way.run(900);
    // 900 scans of four samples follow the trigger, which makes 3600. The tolerance of 48 samples
    // is 12 scans, a little more than one DMA portion of ten.
    EXPECT_NEAR(this->recording.count, before + 3600, 48);  // DMA brings ten scans at a time
    EXPECT_EQ(this->recording.countRamp(), this->recording.count);
    this->disarm();
    EXPECT_EQ(this->recording.ends, tCodes{0});
    EXPECT_EQ(this->status.code, 0);
}

TYPED_TEST(Acquisition, AFaultIsReportedOnceAndTheNextRunIsClean) {
    const struct {
        nSimulation::tFault fault;
        i32 code;
    } faults[] = {{nSimulation::tFault::kAIOverflow, kStatusFIFOOverflow},
                  {nSimulation::tFault::kAIOverrun, kStatusConverterOverrun}};
    this->setTiming(k10kHz, 1000);
    this->arm();
    for (const auto& row : faults) {
        this->board->force(row.fault);
        this->way.run(1000);
        this->disarm();
        EXPECT_EQ(this->recording.ends, tCodes{row.code});
        this->status.clear();
        this->way.forget();

        this->rearm();
        this->way.run(1000);
        this->disarm();
        EXPECT_EQ(this->recording.countRamp(), 4000u);
        EXPECT_EQ(this->recording.ends, tCodes{0});
        EXPECT_EQ(this->status.code, 0);
        this->way.forget();
        this->rearm();
    }
}

TYPED_TEST(Acquisition, ARecordThatIsCutOffKeepsItsSamplesAndTheNextRunIsClean) {
    this->setTiming(k10kHz, 1000);
    this->arm();
    this->way.run(500);
    this->disarm();
    EXPECT_EQ(this->status.code, kWarningStoppedEarly);
    EXPECT_GE(this->recording.count, 2000u);
    EXPECT_EQ(this->recording.countRamp(), this->recording.count);
    this->status.clear();
    this->way.forget();

    this->rearm();
    this->way.run(1000);
    this->disarm();
    EXPECT_EQ(this->recording.countRamp(), 4000u);
    EXPECT_EQ(this->status.code, 0);
}

TYPED_TEST(Acquisition, TakingItsSettingsBackEndsARunToo) {
    this->setTiming(k10kHz, 0);
    this->arm();
    this->way.run(100);
    // No disarm comes first, so the uncommit itself has to stop the continuous run. At 10 kHz the
    // 10 ms would bring about 100 scans, so a FIFO that stays empty shows the stop.
    this->ai.uncommitAll(this->status);
    this->ai.fifo->clear(this->status);
    tThreadUtility::sleep(10);
    EXPECT_TRUE(this->ai.fifo->isEmpty(this->status, true));
    EXPECT_EQ(this->status.code, 0);
}

// ---- What only some ways do

// A board that converts slowly, on a bus so fast that the next run is armed before the conversion is over.
TEST(Restart, TheLastConversionOfARunIsNotTheFirstOfTheNext) {
    constexpr u64 kMicrosecond = 1000;
    tSimulatedAI simulated(tSimulatedAI::tModel::kR784, true, 10);
    simulated.board->setRamp(false);
    simulated.board->setInput(0, 5);
    tByInterrupt way(simulated);
    simulated.setTiming(k10kHz, 0);
    simulated.arm();
    // Scans are 100 us apart, so time halts 1 us past that mark, where a conversion that begins
    // there is still under way.
    simulated.time->advance(101 * kMicrosecond);
    simulated.board->force(nSimulation::tFault::kAIOverflow);
    simulated.time->advance(kMicrosecond);
    simulated.disarm();
    way.forget();
    // The input drops from 5 V to 0 between the runs, so a leftover conversion would show as a
    // nonzero first sample.
    simulated.board->setInput(0, 0);
    simulated.rearm();
    way.run(10);
    ASSERT_GE(way.recording.count, 40u);
    EXPECT_EQ(way.recording.samples[0], 0);
}

class Reading : public testing::Test, public tSimulatedAI {
  protected:
    // The 65536 codes span 20.2 V here, 1 % more than the range: 5 / 20.2 * 65536 = 16222.
    static constexpr u16 kFiveVolts = 16222;  // at +-10 V
};

TEST_F(Reading, OnDemandEachReadGivesThePresentScan) {
    tByReading way(*this);
    // Each read starts a record of two scans, hands out the first and drops the second.
    ai.immediateTap->settings = {
        .isPrimed = true, .isSkipping = true, .skipAfterFirst = 1, .skipAfterLater = 1};
    board->setRamp(false);
    setTiming(k10kHz, 2);
    ai.engine->setRetriggerable(1, status);
    ai.commitAll(status);
    ai.armAll(status);
    for (const i32 volts : {5, -5, 5}) {
        for (u32 channel = 0; channel < kChannels; ++channel)
            board->setInput(channel, channel == 1 ? 0 : volts);
        way.forget();
        way.run(1);
        const u16 code = static_cast<u16>(volts / 5 * kFiveVolts);
        EXPECT_EQ(std::vector(&way.recording.samples[0], &way.recording.samples[4]),
                  (std::vector<u16>{code, 0, code, code}));
        EXPECT_TRUE(way.recording.ends.empty());
    }
    disarm();
}

TEST_F(Reading, AClockThatStaysAwayEndsTheReadAndTheNextRunIsClean) {
    constexpr u32 kPFI2 = 3, kNotSet = tBaseAITimingControllerPrimitive::kNotSet;
    tByReading way(*this);
    setTiming(k10kHz, 10);
    ai.engine->setStartTrigger(kPFI2, kNotSet, kNotSet, kNotSet, status);
    arm();
    const u64 start = tPlatformClock::now();
    // Nothing drives the start trigger's line, so no scan comes and the read gives up after 2 s,
    // checked to within 10 ms.
    way.run(10);
    EXPECT_EQ(way.recording.ends, tCodes{kStatusTimeout});
    EXPECT_NEAR(tPlatformClock::now() - start, 2e9, 1e7);
    disarm();
    EXPECT_EQ(takeCode(), kWarningStoppedEarly);
    way.forget();

    rearm();
    board->clock(nSimulation::tClock::kAI, 10);
    way.run(10);
    EXPECT_EQ(way.recording.countRamp(), 40u);
    disarm();
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Reading, AStuckFIFOFailsTheArmAndNothingStaysArmed) {
    tByDMA way(*this);
    setTiming(k10kHz, 10);
    // While this register is held the FIFO cannot be emptied and arm fails. Whatever was armed by
    // then must be taken back, so that a rearm is enough after the release.
    board->hold(0x44C, true);
    arm();
    EXPECT_EQ(takeCode(), kStatusFIFONotEmptied);
    EXPECT_FALSE(ai.engine->isRunning() || ai.fifo->isRunning() || ai.converter->isRunning());
    board->hold(0x44C, false);
    rearm();
    way.run(10);
    EXPECT_EQ(way.recording.countRamp(), 40u);
    EXPECT_EQ(takeCode(), 0);
}

TEST(FIFO, TellsHowFullItIsAndKeepsTheRestOfABegunWord) {
    tSimulatedAI r784(nSimulation::tModel::kR784);
    tBaseAIDeviceFIFO& fifo = *r784.ai.fifo;
    tRecording recording(fifo.getCapacity());
    r784.setTiming(200, 0);
    r784.arm();
    tThreadUtility::sleep(30);
    r784.disarm();
    // Odd counts break off within a two-sample word, whose other half must come first in the next
    // read. After 3 samples the FIFO is no longer full, after 4100 it is less than half full.
    for (const auto& [count, isFull, isHalfFull] :
         {std::tuple(3u, true, true), {4097u, false, true}, {4090u, false, false}}) {
        EXPECT_EQ(fifo.isFull(r784.status), isFull);
        EXPECT_EQ(fifo.isHalfFull(r784.status), isHalfFull);
        recording.count += fifo.read(&recording.samples[recording.count], count, r784.status);
    }
    EXPECT_EQ(recording.countRamp(), fifo.getCapacity());
    EXPECT_TRUE(fifo.isEmpty(r784.status, true));
    r784.ai.uncommitAll(r784.status);
}

TEST(Subsystem, MayGoWhileItRuns) {
    struct tDestination final : tBaseAIInterruptTap::iDestination {
        u32 transfer(u32 bytes, tStatus2& status) override {
            u16 samples[1000];
            return fifo->read(samples, bytes / 2, status) * 2;
        }
        void reportEnd(const tStatus2&, tStatus2&) override {}
        tBaseAIDeviceFIFO* fifo = nullptr;
    } destination;
    // Declared after destination and therefore destroyed before it, while still running: the tap
    // may call the destination until the simulated board is gone.
    tSimulatedAI simulated;
    destination.fifo = simulated.ai.fifo.get();
    simulated.ai.interruptTap->setDestination(&destination);
    simulated.ai.interruptTap->reserve(simulated.status);
    simulated.setTiming(k10kHz, 0);
    simulated.arm();
    tThreadUtility::sleep(5);
    EXPECT_EQ(simulated.status.code, 0);
}

// ---- Threads that meet at the end of a record, on the real clock

template <class Way>
class RecordEnd : public testing::Test, public tSimulatedAI {
  protected:
    RecordEnd() : tSimulatedAI(tModel::kR754, false) {
        board->setRamp(true);
        setTiming(20, 10);  // 10 us
        // The way is a member and so exists before this body runs. One commit serves all rounds,
        // which only rearm.
        ai.commitAll(status);
    }

    // Ends the record before, during and after the time at which it ends by itself.
    void runRecord(u32 round) {
        way.forget();
        rearm();
        const tTimerTimeWasterSpin spin;
        // The delays run from 0 to 63 * 500 ns = 31.5 us in steps of half a microsecond. The
        // record ends by itself after 10 us, which is the delay of round 20.
        spin.sleep(round % 64 * 500);
    }

    Way way{*this};
};

using tRunWays = testing::Types<tByDMA, tByInterrupt>;
TYPED_TEST_SUITE(RecordEnd, tRunWays);

TYPED_TEST(RecordEnd, IsReportedOnceWhoeverComesFirst) {
    for (u32 round = 0; round < 3000; ++round) {
        this->runRecord(round);
        this->disarm();
        // Whether the record or the disarm comes first, exactly one end with code 0 is told. The
        // status may hold a warning, which is positive, but no error.
        ASSERT_EQ(this->way.recording.ends, tCodes{0}) << round;
        ASSERT_GE(this->status.code, 0);
    }
}

TYPED_TEST(RecordEnd, MayMeetADisarm) {
    for (u32 round = 0; round < 3000; ++round) {
        this->runRecord(round);
        this->ai.disarmAll(this->status);
        // disarmAll may forestall the report, so none at all is allowed here, but not two.
        ASSERT_LE(this->way.recording.ends.size(), 1u) << round;
        ASSERT_GE(this->status.code, 0);
    }
    this->runRecord(0);
    this->way.run(10);
    this->disarm();
    EXPECT_EQ(this->way.recording.countRamp(), 40u);
    EXPECT_EQ(this->way.recording.ends, tCodes{0});
}

}  // namespace
}  // namespace nSylP100
