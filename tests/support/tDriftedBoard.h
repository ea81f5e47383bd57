/*
 * Gives a simulated board random errors and then judges, by volts, whether a calibration has
 * removed them. Construction drifts the board, restarts it and remembers chip and store, and later
 * checks compare against that memory. The input judge runs a real task and applies the stored
 * constants to the raw codes itself, while the output judge turns volts into codes with the stored
 * constants and looks at what the board puts out. Both read the constants from the last kAreaSize
 * bytes of the store, so a calibration must have reached the store before it counts.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstring>

#include "support/handMade/tAITask.h"
#include "support/handMade/tAOTask.h"
#include "support/tCalibrationRig.h"

namespace nTest {

// A newer board whose errors only the test knows. What comes of its calibration is judged from outside: with
// volts, tasks and the bytes of the store.
class tDriftedBoard : public tCalibrationRig {
  public:
    static constexpr u32 kOwnArea = 128, kExternalArea = 384, kAreaSize = 240, kReferenceAt = 12;
    static constexpr const nSylRLP100::tScaledRange* kRanges[] = {&nSylRLP100::k10V, &nSylRLP100::k5V,
                                                                  &nSylRLP100::k2V, &nSylRLP100::k1V};

    // The errors come first, so that the board is started, and chip and store are remembered, with
    // the drift already in place.
    explicit tDriftedBoard(const tSetup& setup = {tModel::kR784}) : tCalibrationRig(setup) {
        drift();
        restart();
    }

    void restart() {
        tCalibrationRig::restart();
        // Makes the state after the restart the new basis for hasChangedOnly and expectUntouched.
        // Changes made before it no longer show there.
        remember();
    }

    void drift(f64 referenceError = 0) {
        for (u32 channel = 0; channel < 4; ++channel) {
            for (const nSylRLP100::tScaledRange* const range : kRanges)
                board->setRangeError(channel, range->maximum.toDouble(), upTo(0.005), upTo(50));
            board->setBow(channel, upTo(8));
            // The offset is kept as well as set, because weakenOutput must repeat it and
            // expectOutputsParked expects a resting output to show just this offset.
            board->setOutputError(channel, upTo(0.005), outputOffsets_[channel] = upTo(50));
        }
        board->setSourceErrors(referenceError, upTo(0.02));
    }

    // Replaces the gain error alone. The offset is passed again since setOutputError takes both.
    void weakenOutput(u32 output, f64 part) { board->setOutputError(output, -part, outputOffsets_[output]); }

    // ---- The judge

    // What an input task makes of these volts at each channel.
    std::array<f64, 4> measure(u32 range, f64 volts) {
        constexpr u32 kScans = 1000;
        nSylR100::tAITask task(nSylR100::tAITask::kByDMA, 4, kScans, setup.host);
        for (nSylP100::tAIChannelEntry& entry : task.frontEnd.channels) {
            entry.range = *kRanges[range];
            board->setInput(entry.channel, volts);
        }
        EXPECT_EQ(task.bringUp(), 0);
        EXPECT_EQ(task.commit(), 0);
        EXPECT_EQ(task.start(), 0);
        const std::vector<u16> samples = task.read(kScans);
        EXPECT_EQ(samples.size(), 4 * kScans);
        std::array<f64, 4> results{};
        // Samples lie scan by scan, so i % 4 is the channel: sample 6 belongs to channel 2 of the
        // second scan. Dividing each by the number of scans makes the sum a mean.
        for (std::size_t i = 0; i < samples.size(); ++i)
            results[i % 4] += static_cast<i16>(samples[i]) / f64{kScans};
        for (u32 channel = 0; channel < 4; ++channel) {
            // Each channel has 48 bytes from offset 16: four coefficients of a polynomial, then an
            // offset and a gain for each range. For channel 1 and range 2 the coefficients are at
            // 64 to 76, the offset at 96 and the gain at 100.
            const u32 at = 16 + 48 * channel;
            f64 linear = 0;
            // Runs from the third power down to the constant by Horner's rule, so the coefficient
            // at the lowest address is the constant one.
            for (u32 power = 4; power-- > 0;)
                linear = linear * results[channel] + getStored(at + 4 * power);
            results[channel] = getStored(at + 16 + 8 * range) + getStored(at + 20 + 8 * range) * linear;
        }
        return results;
    }
    // The worst of all channels and ranges from -95 % to 95 %, in codes.
    f64 getInputError(f64 expectedGain = 1) {
        f64 worst = 0;
        for (u32 range = 0; range < std::size(kRanges); ++range) {
            const f64 end = kRanges[range]->maximum.toDouble();
            // Points between the ends are needed because the board also has a bow, which the ends
            // alone could hide.
            for (const f64 part : {-0.95, -0.6, -0.2, 0.0, 0.45, 0.95})
                for (const f64 volts : measure(range, part * end))
                    keepWorse(worst, (volts - expectedGain * part * end) / (2.02 * end / 65536));
        }
        return worst;
    }
    f64 getOutputError() {
        f64 worst = 0;
        for (u32 output = 0; output < getOutputCount(); ++output) {
            nSylR100::tAOTask task(kGUID, {.channels = {output}});
            EXPECT_EQ(task.bringUp(), 0);
            EXPECT_EQ(task.commit(), 0);
            for (const f64 volts : {-10.0, -3.3, 0.0, 10.0}) {
                // The outputs' constants follow those of the four inputs, 16 + 4 * 48 = 208, with
                // offset and gain in 8 bytes for each output. The gain is in codes per volt here,
                // the reverse of the inputs.
                const f64 code = getStored(208 + 8 * output) + getStored(212 + 8 * output) * volts;
                EXPECT_EQ(task.write({static_cast<i16>(std::lround(code))}), 0);
                keepWorse(worst, (board->getOutput(output) - volts) / (20.2 / 65536));
            }
            // Leaves the output at code 0, where expectOutputsParked looks for the bare offset.
            EXPECT_EQ(task.write({0}), 0);
        }
        return worst;
    }
    void expectOutputsParked() {
        for (u32 output = 0; output < getOutputCount(); ++output)
            EXPECT_NEAR(board->getOutput(output) / (20.2 / 65536), outputOffsets_[output], 1.2) << output;
    }

    void remember() {
        chip = getChip();
        store = getStoredCalibration();
    }
    // Whether the chip differs from what was remembered in this stretch alone.
    bool hasChangedOnly(u32 address, u32 count) {
        // The stretch is overwritten with what the chip holds now, so differences inside it cannot
        // count. It also answers true if nothing has changed at all.
        tBytes expected = chip;
        std::ranges::copy(getChip(address, count), expected.begin() + address);
        return getChip() == expected;
    }
    // Nothing is stored, nothing waits for somebody's commit, and the board is free.
    void expectUntouched() {
        expectChipUntouched();
        EXPECT_EQ(getStoredCalibration(), store);
        expectOutputsParked();
        expectFree();
    }
    void expectFree() {
        // Bringing up, committing and starting a task fails the test if something still holds what
        // the task needs.
        measure(0, 1);
        EXPECT_EQ(release(), 0);
    }
    tBytes store;

  private:
    u32 getOutputCount() const { return setup.model == tModel::kR754 ? 2 : 4; }

    f64 getStored(u32 offset) {
        const tBytes bytes = getStoredCalibration();
        // Without this the subtraction below would wrap around for a store shorter than the area.
        if (bytes.size() < kAreaSize)  // a damaged board has no constants
            return std::nan("");
        f32 value;
        // Copied byte by byte, since an f32 at this place in a byte vector need not be aligned.
        std::memcpy(&value, &bytes[bytes.size() - kAreaSize + offset], sizeof value);
        return value;
    }

    std::array<f64, 4> outputOffsets_{};
};

}  // namespace nTest
