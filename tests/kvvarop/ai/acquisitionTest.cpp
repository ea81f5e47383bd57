#include "tSimulatedAI.h"

namespace nSylP100 {
namespace {

constexpr u32 k10kHz = 2000;  // ticks of 20 MHz
constexpr i32 kOverflow = -200010;
constexpr i32 kOverrun = -200019;
constexpr i32 kStoppedEarly = 200010;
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
    } faults[] = {{nSimulation::tFault::kAIOverflow, kOverflow}, {nSimulation::tFault::kAIOverrun, kOverrun}};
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
    EXPECT_EQ(this->status.code, kStoppedEarly);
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

}  // namespace
}  // namespace nSylP100
