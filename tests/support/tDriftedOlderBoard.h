/*
 * Gives an older simulated board random errors and judges its calibration in codes of the
 * converters. In contrast to a board with stored polynomials, no constants are applied here: the
 * raw codes of a task must already fit the volts, because the trims correct the signal itself.
 * Construction drifts and restarts the board, a test then adjusts it, and expectCalibrated or
 * expectUntouched gives the verdict. A second group of methods knows where the chip keeps trims,
 * reference, temperature and time, so that a test can tell which bytes a calibration wrote. Models
 * are compared by their order in tModel, which therefore must not change.
 */
#pragma once

#include "support/handMade/tAOTask.h"
#include "support/handMade/tAcquisition.h"
#include "support/tCalibrationRig.h"
#include "support/tShortBursts.h"

namespace nTest {

using nSylRLP100::tScaledRange;

// An older board whose errors only the test knows. What comes of its calibration is judged from outside: with
// volts, tasks and the bytes of the chip.
class tDriftedOlderBoard : public tCalibrationRig {
  public:
    struct tStretch {
        u32 address, size;
    };
    // getArea fills this by position, so the order of the members matters. It is not the order on
    // the chip.
    struct tArea {
        tStretch trims, reference, temperature, time;
    };

    explicit tDriftedOlderBoard(tModel model, const std::string& host = "") : tCalibrationRig({model, host}) {
        drift();
        restart();
    }

    // Only the ranges that getCalibratedRanges names get an error.
    void drift(f64 referenceError = 0) {
        for (u32 channel = 0; channel < inputCount; ++channel)
            for (const tScaledRange* const range : getCalibratedRanges())
                board->setRangeError(channel, range->maximum.toDouble(), upTo(0.005), upTo(10));
        for (u32 channel = 0; channel < outputCount; ++channel)
            board->setOutputError(channel, upTo(0.005), upTo(10));
        board->setSourceErrors(referenceError, upTo(0.02));
    }

    f64 getUsualKnownVolts() const {
        // Read from the left: kR773 takes 4 V, other models 5 V if the high end of their reference
        // is below 6, and the rest 7.5 V.
        return setup.model == tModel::kR773 ? 4 : descriptor.calRecord->reference.high < 6 ? 5 : 7.5;
    }
    i32 adjustAsUsual() { return adjust(getUsualKnownVolts(), getUsualKnownVolts()); }

    // ---- The judge, in codes of the converters

    std::vector<f64> measure(const tScaledRange& range, f64 volts) {
        return measure(*makeInputTask(range), volts);
    }
    std::unique_ptr<nAcquisition::tAcquisition> makeInputTask(const tScaledRange& range, u32 scans = kScans) {
        return std::make_unique<nAcquisition::tAcquisition>(
            descriptor, kGUID,
            nAcquisition::tRequest{.channels = inputCount, .range = range, .rate = 100'000, .scans = scans},
            status);
    }
    // Takes a ready task, so that several voltages can be measured with one. It always reads
    // kScans scans, so the task must have been made for as many.
    std::vector<f64> measure(nAcquisition::tAcquisition& task, f64 volts) {
        for (u32 channel = 0; channel < inputCount; ++channel)
            board->setInput(channel, volts);
        std::vector<i16> samples(kScans * inputCount);
        task.start(status);
        EXPECT_EQ(task.read(samples.data(), kScans, 1000, status), kScans);
        task.stop(status);
        EXPECT_EQ(takeCode(), 0);
        // Left-justified samples stand two bits too high, so a raw 400 is code 100.
        const f64 perCode = descriptor.aiRecord->fifo->isLeftJustified ? 4 : 1;
        std::vector<f64> means(inputCount);
        for (std::size_t i = 0; i < samples.size(); ++i)
            means[i % inputCount] += samples[i] / perCode / kScans;
        return means;
    }
    // The errors are straight lines, so the worst is at an end.
    f64 getInputError() {
        // Half the codes of the converter: 32768 for 16 bits, 2048 for 12.
        const f64 halfScale = 1 << (descriptor.aiRecord->converter->parameters->resolution - 1);
        f64 worst = 0;
        for (const tScaledRange* const range : getCalibratedRanges()) {
            const auto task = makeInputTask(*range);
            for (const f64 part : {-0.95, 0.95})
                for (const f64 code : measure(*task, part * range->maximum.toDouble()))
                    keepWorse(worst, code - part * halfScale);
        }
        return worst;
    }
    f64 getOutputError() {
        // The outputs have their own resolution, so this does not follow from the input converter.
        const f64 halfScale = setup.model == tModel::kR745 ? 2048 : 32768;
        f64 worst = 0;
        for (u32 output = 0; output < outputCount; ++output) {
            nSylR100::tAOTask task(kGUID, {.channels = {output}});
            EXPECT_EQ(task.bringUp(), 0);
            EXPECT_EQ(task.commit(), 0);
            // Zero comes last so that the output is left resting there.
            for (const f64 part : {-0.95, 0.95, 0.0}) {
                // The cast cuts off the fraction, 0.95 * 2048 = 1945.6 becoming 1945. The error
                // below is taken from the code that was written, so this loss is not counted.
                const auto code = static_cast<i16>(part * halfScale);
                EXPECT_EQ(task.write({code}), 0);
                // Turns volts of a 10 V output back into codes: with a half scale of 2048, 5 V is
                // code 1024.
                keepWorse(worst, board->getOutput(output) / 10 * halfScale - code);
            }
        }
        return worst;
    }
    // As near as the steps of the trims allow.
    void expectCalibrated() {
        // The comparisons run from the special case to the general one, so kR773 must be asked for
        // first.
        EXPECT_LE(getInputError(), setup.model == tModel::kR773   ? 1.5
                                   : setup.model <= tModel::kR745 ? 0.25
                                                                  : 0.2);
        EXPECT_LE(getOutputError(), setup.model <= tModel::kR741 ? 4 : 0.25);
    }

    // ---- The chip and the trims

    tArea getArea(u32 number) const {
        // On the small chip an area is in two pieces. Area 0 has its trims at 82 to 241 and its
        // reference at 242, area 1 the same 226 bytes higher, and the temperatures and times of
        // both lie in between, from 268 to 287.
        if (hasSmallChip)
            return {{82 + 226 * number, 160},
                    {242 + 226 * number, 2},
                    {268 + 10 * number, 4},
                    {272 + 10 * number, 6}};
        // On the other chips an area is one block: area 0 starts at 64 with the time, then come
        // temperature at 70, reference at 74 and trims at 78, and area 1 starts at 208.
        const u32 start = 64 + 144 * number;
        return {{start + 14, 128}, {start + 10, 4}, {start + 6, 4}, {start, 6}};
    }
    tBytes getBytes(std::initializer_list<tStretch> stretches) {
        tBytes bytes;
        for (const auto& [address, size] : stretches)
            std::ranges::copy(getChip(address, size), std::back_inserter(bytes));
        return bytes;
    }
    tBytes getWholeArea(u32 number) {
        const tArea area = getArea(number);
        // The bytes come in this order and not by address, so they can be compared with another
        // whole area but not with a plain stretch of the chip.
        return getBytes({area.trims, area.reference, area.temperature, area.time});
    }
    bool hasChangedOnly(std::initializer_list<tStretch> stretches) {
        // Starts from the remembered chip and takes over the present bytes of the given stretches,
        // so whatever still differs lies outside them.
        tBytes expected = chip;
        for (const auto& [address, size] : stretches)
            std::ranges::copy(getChip(address, size), expected.begin() + address);
        return getChip() == expected;
    }
    f64 getExternalReference() {
        const u32 address = getArea(1).reference.address;
        if (!hasSmallChip)
            return getChipFloat(address);
        // Two bytes, the low one first, read as a signed number so that a reference below 5 V
        // works too.
        const auto parts = static_cast<i16>(board->getEEPROM(address) | board->getEEPROM(address + 1) << 8);
        // The small chip stores the distance from 5 V in 1/256 of a code of a 20 V span. A stored
        // 256 is one code: 5.0049 V with 4096 codes, 5.0003 V with 65536.
        return 5 + parts / 256.0 * 20 / (setup.model == tModel::kR750 ? 65536 : 4096);
    }
    tBytes getTrims() {
        tBytes trims;
        // Three lines of twelve outputs give the 36 bytes that expectUntouched compares.
        for (const u32 line : {0, 1, 4})
            for (u32 output = 0; output < 12; ++output)
                trims.push_back(board->getTrim(line, output));
        return trims;
    }

    // Of a board that has never been calibrated: nothing is stored, the outputs rest, tasks load the stored
    // trims again, and all of the board is free.
    void expectUntouched() {
        expectChipUntouched();
        for (u32 output = 0; output < outputCount; ++output)
            EXPECT_NEAR(board->getOutput(output), 0, 0.2);
        // An input task and the output tasks must run before the trims are looked at, since it is
        // they that load the stored trims again. What they measure does not matter here.
        measure(*getCalibratedRanges().back(), 0);
        getOutputError();
        EXPECT_EQ(getTrims(), tBytes(36, 128));
        expectTriggerToArrive();
        EXPECT_EQ(release(), 0);
    }
    void expectTriggerToArrive() {
        constexpr u32 kLine = 1;
        nAcquisition::tAcquisition task(descriptor, kGUID,
                                        {.rate = 100'000, .scans = 10, .startTrigger = {{kLine}}}, status);
        i16 samples[10];
        // Takes the timeout of the first read, which is expected, so that it does not spoil the
        // rig's own status.
        tStatus2 early;
        task.start(status);
        // Without a trigger there must be no samples. Only this makes the ten samples after the
        // pulse a proof that the trigger came through.
        EXPECT_EQ(task.read(samples, 10, 1, early), 0u);
        for (const bool level : {true, false})
            board->setLine(nSimulation::tLines::kPFI, kLine, level);
        EXPECT_EQ(task.read(samples, 10, 1000, status), 10u);
    }

    // Models up to kR741 leave out the first two supported ranges, so neither drift nor judgement
    // touches them.
    std::span<const tScaledRange* const> getCalibratedRanges() const {
        return descriptor.aiRecord->converter->frontEnd->ranges->supportedRanges.subspan(
            setup.model <= tModel::kR741 ? 2 : 0);
    }

    const u32 inputCount = descriptor.aiRecord->channelCount;
    // A board without outputs counts zero, which skips the loops over outputs and makes
    // getOutputError answer 0.
    const u32 outputCount = descriptor.aoRecord != nullptr ? descriptor.aoRecord->channelCount : 0;
    const bool hasSmallChip = setup.model <= tModel::kR750;
    tShortBursts shortBursts;

  private:
    static constexpr u32 kScans = 1000;
};

}  // namespace nTest
