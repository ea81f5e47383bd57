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

// The included examples run inside a test body, where they find `status` and `bench` as members.
// The destructor checks the status, so an example whose calls fail also fails its test.
class Guide : public testing::Test {
  protected:
    explicit Guide(std::string_view board = "PXIe-R754") : bench(board, nAcquisition::kVirtualTime, status) {}
    ~Guide() override { EXPECT_EQ(nAcquisition::toExitStatus(status), 0); }

    // Must stand before `bench`: members are made in this order, and the bench takes the status.
    nKvDiag100::tStatus2 status;
    nAcquisition::tBench bench;
};

struct GuideToTheR784 : Guide {
    GuideToTheR784() : Guide("PCI-R784") {}
};

// About 0.00031 V, the step of a 16-bit code over 20.2 V.
constexpr f64 kVoltsPerCode = 20 * 1.01 / 65536;

TEST_F(Guide, ReadsInputsContinuously) {
#include "guide/Continuous input.inc"
    EXPECT_NEAR(volts[99][0], 4, kVoltsPerCode);
    EXPECT_NEAR(volts[99][1], -3, kVoltsPerCode);
}

TEST_F(Guide, RecordsWhatSurroundsATrigger) {
#include "guide/A record around a trigger.inc"
    // Samples 0 to 19 lie before the trigger and the other 80 from it on.
    for (u32 sample = 0; sample < 100; ++sample)
        EXPECT_NEAR(volts[sample], sample < 20 ? 1.9 : 2.1, kVoltsPerCode) << sample;
}

TEST_F(Guide, ReadsAWaveformBack) {
#include "guide/A waveform, read back by an input.inc"
    // Twice the step, because the errors of output and input add up.
    for (u32 sample = 0; sample < kSamples; ++sample)
        EXPECT_NEAR(back[sample], wave[sample], 2 * kVoltsPerCode) << sample;
}

TEST_F(Guide, PutsOutASignalToItsLastSample) {
#include "guide/A signal of any length.inc"
    const std::vector<nSimulation::tUpdate> updates = bench.getBoard().takeUpdates();
    constexpr u32 kSamples = 5000;
    ASSERT_GE(updates.size(), kSamples);
    // The last sample is 0.1 * (1 + 4999 / 500) = 1 V in whole-number division, so its code is the
    // scale for the others. Samples 0 to 499 then must be 0.1 V, the next 500 0.2 V.
    const f64 codesPerVolt = updates[kSamples - 1].code;
    for (u32 sample = 0; sample < kSamples; ++sample)
        ASSERT_NEAR(updates[sample].code / codesPerVolt, 0.1 * (1 + sample / 500), 0.001) << sample;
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
    tTask task(u"", status);
    task.createChannel(u"", u"Dev1/freqout", status);
    task.setAttribute(kCOFrequency, 30'000, status);
    task.start(status);
    // The board cannot give 30 kHz exactly, and the attribute answers what it does give. Over a
    // virtual second the pulses on PFI14 must come to the same number.
    EXPECT_NEAR(task.getAttribute(kCOFrequency, {}, status), 33'333, 1);
    tThreadUtility::sleep(1000);
    task.stop(status);
    EXPECT_NEAR(bench.getBoard().takePulses(tLines::kPFI, 14), 33'333, 1);
}

}  // namespace
