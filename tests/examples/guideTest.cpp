// The examples of docs/usage.md, which the build copies from there.
#include <gtest/gtest.h>

#include <cstdio>

#include "acquisition/tBench.h"
#include "kvhostp/iThread.h"
#include "kvtaskp_task/task.h"

namespace {

using namespace nKvAttributes;
using nKvExpert200::tName, nKvExpert200::tTask;
using nSimulation::tLines;

class Guide : public testing::Test {
  protected:
    explicit Guide(std::string_view board = "PXIe-R754") : bench(board, nAcquisition::kVirtualTime, status) {}
    ~Guide() override { EXPECT_EQ(nAcquisition::toExitStatus(status), 0); }

    nKvDiag100::tStatus2 status;
    nAcquisition::tBench bench;
};

struct GuideToTheR784 : Guide {
    GuideToTheR784() : Guide("PCI-R784") {}
};

constexpr f64 kVoltsPerCode = 20 * 1.01 / 65536;

TEST_F(Guide, ReadsInputsContinuously) {
#include "guide/Continuous input.inc"
    EXPECT_NEAR(volts[99][0], 4, kVoltsPerCode);
    EXPECT_NEAR(volts[99][1], -3, kVoltsPerCode);
}

TEST_F(Guide, RecordsWhatSurroundsATrigger) {
#include "guide/A record around a trigger.inc"
    constexpr f64 kPerSample = 0.004, kComparatorStep = 20.0 / 1024;
    EXPECT_NEAR(volts[20], 2, kComparatorStep);
    EXPECT_NEAR(volts[99] - volts[0], 99 * kPerSample, 2 * kVoltsPerCode);
}

TEST_F(Guide, ReadsAWaveformBack) {
#include "guide/A waveform, read back by an input.inc"
    for (u32 sample = 0; sample < kSamples; ++sample)
        EXPECT_NEAR(back[sample], wave[sample], 2 * kVoltsPerCode) << sample;
}

TEST_F(Guide, PutsOutAPattern) {
#include "guide/A pattern of lines.inc"
    constexpr u32 kUpdates = 3;
    for (u32 line = 0; line < 4; ++line)
        EXPECT_EQ(bench.getBoard().getLine(tLines::kPort, line), (line == kUpdates - 1)) << line;
}

TEST_F(GuideToTheR784, HoldsAVoltageInALoop) {
#include "guide/A control loop.inc"
    EXPECT_NEAR(volts[0], 3, kVoltsPerCode);
    EXPECT_NEAR(bench.getBoard().getOutput(0), 6, 2 * kVoltsPerCode);
}

TEST_F(Guide, GivesAFrequency) {
#include "guide/A frequency.inc"
    EXPECT_NEAR(bench.getBoard().takePulses(tLines::kPFI, 14), 33'333, 1);
}

}  // namespace
