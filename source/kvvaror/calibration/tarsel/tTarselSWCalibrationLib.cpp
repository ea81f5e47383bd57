/*
 * Calibrates a board's analog inputs and outputs, using a PWM as adjustable source, and writes the
 * constants to the EEPROM's cache. Order matters: calibrateLinearity fills each channel's table
 * and cubic, a reference voltage then gives a first range its line, and measureAmplitude followed
 * by calibrateRange carries that scale to further ranges. Most input codes pass a clipping test
 * and the table before a line turns them into volts. The output and temperature procedures read
 * through the k10V line, so they come after the inputs.
 */
#include "kvvaror/calibration/tarsel/tTarselSWCalibrationLib.h"

#include <algorithm>
#include <cmath>

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"
#include "kvvaror/calibration/runtimes/thermometers.h"
#include "kvvaror/calibration/tarsel/tTarselCalibrationRangeChecker.h"
#include "kvvarorlp/values/checkedConversion.h"

namespace nSylR100 {

using namespace nSylP100;
using nKvDiag100::tStatus2;
using nSylRLP100::clampToInteger;
using nSylRLP100::k10V;

namespace {

using tLib = tTarselSWCalibrationLib;
using tChecker = tTarselCalibrationRangeChecker;

constexpr u32 kTimebaseDivisor = 83;
constexpr u32 kIdleWait = 50;                           // milliseconds
constexpr f64 kSettleFactor = 30'000;                   // microseconds for a change of the duty from 0 to 1
constexpr f64 kZeroDuty = 50, kZeroFrequency = 30'000;  // of the PWM while ground is read
constexpr u32 kOffsetIndex = 0, kGainIndex = 1;
constexpr u32 kLinearityMode = 1;

constexpr auto kOutputMode = kDACSource10V;
constexpr i32 kFirstOutputCode = -30'000, kLastOutputCode = 30'000, kUnsignedParkCode = 32'700;
constexpr u32 kOutputSamples = 20'000;

void failCalibration(tReportID id, tStatus2& status) {
    raise(status, kStatusCalibrationFailed, {"tTarselSWCalibrationLib", id});
}

}  // namespace

f64 tLinearityTable::linearize(f64 code, tStatus2& status) const {
    if (measured.empty()) {
        failCalibration(tReportID{1343}, status);
        return code;
    }
    // With measured {-100, 0, 100} and ideal {-98, 1, 99}, a code of -120 becomes -118, 50 becomes
    // 1 + 0.5 x 98 = 50, and 120 becomes 119.
    if (code < measured.front())
        return code + ideal.front() - measured.front();
    // Two equal neighbours never match this half-open interval, so the division cannot be by zero.
    for (std::size_t i = 0; i + 1 < measured.size(); ++i)
        if (code >= measured[i] && code < measured[i + 1])
            return std::lerp(ideal[i], ideal[i + 1], (code - measured[i]) / (measured[i + 1] - measured[i]));
    if (code >= measured.back())
        return code + ideal.back() - measured.back();
    // The cases above cover every number, so only a NaN, as the code or in the table, gets here.
    failCalibration(tReportID{1381}, status);
    return code;
}

// Both counts are ticks of kClock and must fit 16 bits, as getRegisterValue packs the low ticks
// above the high ones. Frequencies below about 610 Hz would need more than 65535 ticks and are
// clamped. The high ticks derive from the rounded period, which relies on period being declared
// before high. With a period of 1000 ticks, 25 percent gives 250 high ticks and a register of 750
// << 16 | 250.
tPWMSetting::tPWMSetting(f64 percent, f64 frequency)
    : period(clampToInteger<u16>(kClock / frequency + 0.5)),
      high(clampToInteger<u16>(asDouble(percent * 0.01) * period)) {}

// The board must have an input record with a converter and a front end. Each channel gets one line
// per supported range, in the same order, because getLine finds a line by the range's index.
tLib::tTarselSWCalibrationLib(tCalibrationRuntimes& runtimes) : runtimes_(runtimes) {
    const nSylRLP100::tAIRecord& inputs = *runtimes.descriptor.aiRecord;
    for (u32 channel = 0; channel < inputs.channelCount; ++channel) {
        channelList_.push_back(channel);
        channels_.emplace_back().ranges.resize(inputs.converter->frontEnd->ranges->supportedRanges.size());
    }
}

// ---- The inputs

// The time in which the PWM's filter settles is proportional to the change of the duty. The duty before the
// first step is not known, so that step takes the longest time.
void tLib::calibrateLinearity(const tPWMSweep& sweep, tStatus2& status) {
    // Holds the duties really set, after rounding to ticks; with those asked for, the fit would
    // take the rounding for an error of the converter.
    std::vector<f64> duties;
    for (const f64 percent : sweep.duties) {
        const tPWMSetting setting(percent, sweep.frequency);
        // A move from 0.25 to 0.35 waits 0.1 x 30,000 = 3,000 microseconds. The step is computed
        // before the new duty is appended, as it compares with the last one.
        const f64 step = duties.empty() ? 1 : std::abs(setting.getDuty() - duties.back());
        duties.push_back(setting.getDuty());
        runtimes_.source.setValue(setting.getRegisterValue(), status);
        waitMicroseconds(clampToInteger<u32>(step * kSettleFactor), status);
        const tByChannel codes =
            measureAverages(sweep.source, kPointGround, *sweep.range,
                            sweep.samples != 0 ? sweep.samples : setting.period, channels_.size(), status);
        // Codes are appended in the order of the duties, so that order must make them ascend, as
        // linearize expects. Nothing clears the tables, so one object serves one linearity run.
        for (const u32 channel : channelList_)
            channels_[channel].table.measured.push_back(codes[channel]);
    }
    for (const u32 channel : channelList_) {
        tLinearityTable& table = channels_[channel].table;
        tCubic& cubic = channels_[channel].linearity;
        // The best line of code over duty stands for the straight converter, and its value at each
        // duty is the ideal code. Gain and offset errors remain in it and are left to the range's
        // line.
        const tFittedLine line = fitLine(duties, table.measured);
        for (const f64 duty : duties)
            table.ideal.push_back(line.slope * duty + line.intercept);
        // The cubic maps measured to ideal codes. The EEPROM and getVoltsOfCode use it, whereas
        // linearize works with the table itself.
        fitPolynomial(table.measured, table.ideal, cubic, status);
        for (u32 power = 0; power < cubic.size(); ++power)
            writeCoefficient({kCoefficientKinds[power], kInputSection, channel, *sweep.range, kLinearityMode},
                             cubic[power], status);
    }
}

void tLib::readReferenceVoltage(tStatus2& status) {
    f32 volts = 0;
    runtimes_.eeprom.readFixedItem(tEEPROMPath::kCached, kReferenceVoltageItem, bytesOf(volts), status);
    referenceVolts_ = volts;
}

// If the known voltage is missing or reversed, the reference comes out so wrong that every gain is refused
// later.
void tLib::measureReference(f64 knownVolts, u32 samples, tStatus2& status) {
    const auto read = [&](i32 positive, i32 negative) {
        return measureLinearized(positive, negative, k10V, samples, 1, status).front();
    };
    const f64 reference = read(kPointReference, kPointGround);
    const f64 ground = read(kPointGround, kPointGround);
    const f64 known = read(kPointConnector, kPointConnectorReturn);
    // Equal codes would lead to a division by zero below.
    if (known == ground)
        return failCalibration(tReportID{401}, status);
    // Volts per code from the known voltage, times the reference's codes above ground. With 7.5 V
    // at code 24,010, ground at 10 and the reference at 16,010, this gives 7.5 / 24,000 x 16,000 =
    // 5 V.
    referenceVolts_ = knownVolts / (known - ground) * (reference - ground);
}

void tLib::calibrateFromReference(const tPWMSweep& sweep, tStatus2& status) {
    const auto read = [&](i32 positive) {
        // The PWM's tap is the negative side of both readings, so its voltage cancels in their
        // difference: with the tap at 2 V, a 5 V reference reads as 3 V and ground as -2 V. The
        // duty must therefore stay the same for both.
        return measureLinearized(positive, sweep.source, *sweep.range, sweep.samples, channels_.size(),
                                 status);
    };
    setPWMAndWait(sweep.duties.front(), sweep.frequency, status);
    const tByChannel reference = read(kPointReference);
    const tByChannel ground = read(kPointGround);
    tByChannel gains;
    for (const u32 channel : channelList_)
        gains.push_back(referenceVolts_ / (reference[channel] - ground[channel]));
    storeRangeCoefficients(gains, sweep, status);
}

// The first burst only lets the front end settle on the tap.
void tLib::measureAmplitude(const tPWMSweep& sweep, tStatus2& status) {
    configure(sweep.source, kPointGround, *sweep.range, sweep.samples, channels_.size(), status);
    runtimes_.inputs.read(status);
    const tSweepResult result = measureSweep(sweep, status);
    // Codes per duty times volts per code gives volts per duty: 20,000 x 0.0005 V is an amplitude
    // of 10 V. The range must already have its line, from calibrateFromReference or an earlier
    // calibrateRange.
    for (const u32 channel : channelList_)
        channels_[channel].amplitude = fitLine(result.duties, result.codes[channel]).slope *
                                       getLine(channel, *sweep.range, status).slope;
}

// Needs the amplitude that measureAmplitude found at the same tap. The fit takes codes as x and
// duties as y, so its slope is duty per code: 1 / 40,000 times 10 V gives a gain of 0.00025 V per
// code.
void tLib::calibrateRange(const tPWMSweep& sweep, tStatus2& status) {
    const tSweepResult result = measureSweep(sweep, status);
    tByChannel gains;
    for (const u32 channel : channelList_)
        gains.push_back(fitLine(result.codes[channel], result.duties).slope * channels_[channel].amplitude);
    storeRangeCoefficients(gains, sweep, status);
}

// Reads ground for the offsets that go with the gains. The bounds are for the values as they are stored.
void tLib::storeRangeCoefficients(const tByChannel& gains, const tPWMSweep& sweep, tStatus2& status) {
    const tScaledRange& range = *sweep.range;
    setPWMAndWait(kZeroDuty, kZeroFrequency, status);
    const tByChannel zero =
        measureLinearized(kPointGround, kPointGround, range, sweep.zeroSamples, channels_.size(), status);
    for (const u32 channel : channelList_) {
        // Puts 0 V at the code read for ground: a zero of 12 and a gain of 0.0005 give an
        // intercept of -0.006 V.
        const tFittedLine line{.slope = gains[channel], .intercept = -zero[channel] * gains[channel]};
        const auto isAccepted = [&](f64 value, u32 index) {
            return tChecker::checkAICoefficient(static_cast<f32>(value), range, index, runtimes_.descriptor,
                                                status);
        };
        if (!isAccepted(line.intercept, kOffsetIndex))
            failCalibration(tReportID{1029}, status);
        if (!isAccepted(line.slope, kGainIndex))
            failCalibration(tReportID{1035}, status);
        // Kept in memory too, since measureAmplitude, getVoltsOfCode and measureBoardTemperature
        // read the line back through getLine.
        getLine(channel, range, status) = line;
        writeCoefficient({kCoefficient1, kInputSection, channel, range}, line.slope, status);
        writeCoefficient({kCoefficient0, kInputSection, channel, range}, line.intercept, status);
    }
}

f64 tLib::measureBoardTemperature(tStatus2& status) {
    // The raw code goes into the line without linearize, so this needs the k10V line of channel 0
    // but no table.
    const f64 code = measureAverages(kPointThermometer, kPointGround, k10V,
                                     tLM50CalibrationTemperature::kSamples, 1, status)
                         .front();
    const tFittedLine& line = getLine(0, k10V, status);
    const f64 volts = line.slope * code + line.intercept;
    return tLM50CalibrationTemperature::toDegrees(
        runtimes_.descriptor.calRecord->isTemperatureInverted ? -volts : volts);
}

// ---- The outputs

void tLib::calibrateAnalogOutput(u32 output, u32 points, tStatus2& status) {
    calibrateOutputs(output, 1, kPointOutput0 + static_cast<i32>(output), points, status);
}

// The last burst takes the inputs off the outputs.
void tLib::calibrateAnalogOutputs(u32 points, tStatus2& status) {
    constexpr u32 kShortestBurst = 2;
    // Output i is read by input i, so the board needs at least as many inputs as outputs.
    calibrateOutputs(0, runtimes_.descriptor.aoRecord->channelCount, kPointOwnOutput, points, status);
    configure(kPointConnector, kPointConnectorReturn, k10V, kShortestBurst, 1, status);
    runtimes_.inputs.read(status);
}

// Calibrates `count` outputs from `first` on, read by as many inputs from 0 on. The last point is not fitted.
void tLib::calibrateOutputs(u32 first, u32 count, i32 source, u32 points, tStatus2& status) {
    const nSylRLP100::tAOCapabilityRecord& record = *runtimes_.descriptor.aoRecord;
    const bool isScaled = record.fixedRange != nullptr && record.fixedRange->isEnabled;
    const f64 scale = isScaled ? runtimes_.descriptor.calRecord->aoScaleFactor : 1;
    std::vector<f64> codes(points);
    std::vector<std::vector<f64>> volts(count, codes);
    for (u32 i = 0; i < count; ++i)
        runtimes_.outputs.configureChannel(
            {.channel = first + i,
             .polarity = areOutputsBipolar() ? nSylP100::kDACBipolar : nSylP100::kDACUnipolar,
             .referenceSource = kOutputMode},
            status);
    configure(source, kPointOutputGround, k10V, kOutputSamples, count, status);
    if (status.code < 0)
        return;

    // Needs at least 2 points, and 3 for two fitted ones. The division rounds down: 11 points give
    // steps of 6,000, while 8 give steps of 8,571 and end at 29,997, so the sweep does not pass
    // kLastOutputCode.
    const i32 step = (kLastOutputCode - kFirstOutputCode) / static_cast<i32>(points - 1);
    for (u32 point = 0; point < points; ++point) {
        const i32 code = kFirstOutputCode + static_cast<i32>(point) * step;
        codes[point] = code;
        for (u32 i = 0; i < count; ++i)
            runtimes_.outputs.writeCode(first + i, code, status);
        const tInterleavedSamples samples = runtimes_.inputs.read(status);
        if (point == points - 1)
            break;
        for (u32 i = 0; i < count && status.code >= 0; ++i) {
            // Clipping is tested on the raw mean, because the limits are codes and the next line
            // goes on to volts.
            refuseClipped(samples.getMean(i), status);
            volts[i][point] = samples.getMean(i, getVoltsOfCode(i, status)) * scale;
        }
    }
    // Parking has a status of its own, so that an error in the sweep need not leave the outputs at
    // their last code.
    for (u32 i = 0; i < count; ++i)
        runMerged(status, [&](tStatus2& own) {
            runtimes_.outputs.writeCode(first + i, record.isUnipolarCapable ? kUnsignedParkCode : 0, own);
        });
    // Volts are x and codes are y, so the slope is codes per volt, the inverse of an input's gain.
    // The volts of the last point are still 0 and would bend the line.
    for (u32 i = 0; i < count; ++i)
        storeOutput(first + i, fitLine(std::span(volts[i]).first(points - 1), codes), source, status);
}

// Folds the range's line into a copy of the channel's cubic, so that one polynomial leads from raw
// code to volts. The cubic {2, 1.001, 0, 0} with slope 0.0005 and intercept -0.006 becomes
// {-0.005, 0.0005005, 0, 0}.
tLib::tCubic tLib::getVoltsOfCode(u32 channel, tStatus2& status) {
    const tFittedLine& line = getLine(channel, k10V, status);
    tCubic cubic = channels_[channel].linearity;
    for (f64& coefficient : cubic)
        coefficient *= line.slope;
    cubic.front() += line.intercept;
    return cubic;
}

void tLib::storeOutput(u32 output, const tFittedLine& line, i32 source, tStatus2& status) {
    constexpr struct {
        tReportID gain, offset, fullScale;
    } kOfOne{.gain = tReportID{1701}, .offset = tReportID{1705}, .fullScale = tReportID{1709}},
        kOfAll{.gain = tReportID{1853}, .offset = tReportID{1857}, .fullScale = tReportID{1861}};
    // Both ways of calibrating outputs end here, and the report IDs tell them apart.
    const auto& reports = source == kPointOwnOutput ? kOfAll : kOfOne;
    const nSylRLP100::tBoardDescriptor& board = runtimes_.descriptor;
    if (!tChecker::checkAOCoefficient(line.slope, kOutputMode, kGainIndex, board, status))
        failCalibration(reports.gain, status);
    if (!tChecker::checkAOCoefficient(line.intercept, kOutputMode, kOffsetIndex, board, status))
        failCalibration(reports.offset, status);
    if (!tChecker::checkAOFullScale(line, kOutputMode, areOutputsBipolar(), board, status))
        failCalibration(reports.fullScale, status);
    writeCoefficient({kCoefficient1, kOutputSection, output, k10V}, line.slope, status);
    writeCoefficient({kCoefficient0, kOutputSection, output, k10V}, line.intercept, status);
}

// A record with neither flag set counts as bipolar.
bool tLib::areOutputsBipolar() const {
    const nSylRLP100::tAOCapabilityRecord& record = *runtimes_.descriptor.aoRecord;
    return !record.isUnipolarCapable || record.isBipolarCapable;
}

// ---- Source and measurements. After an error they answer zeros, of the size expected

f64 tLib::setPWMAndWait(f64 percent, f64 frequency, tStatus2& status) {
    const tPWMSetting setting(percent, frequency);
    runtimes_.source.setValue(setting.getRegisterValue(), status);
    // These 50 ms exceed the 30 ms that calibrateLinearity allows for a full swing of the duty, so
    // the previous duty does not matter here.
    waitMilliseconds(kIdleWait, status);
    return setting.getDuty();
}

void tLib::idlePWM(tStatus2& status) {
    runtimes_.source.setValue(0, status);
    waitMilliseconds(kIdleWait, status);
}

// `channels` is their number, from channel 0 on.
void tLib::configure(i32 positive, i32 negative, const tScaledRange& range, u32 samples, std::size_t channels,
                     tStatus2& status) {
    runtimes_.inputs.configure({positive, negative, range, kTimebaseDivisor, samples},
                               std::span(channelList_).first(channels), status);
}

tLib::tByChannel tLib::measureAverages(i32 positive, i32 negative, const tScaledRange& range, u32 samples,
                                       std::size_t channels, tStatus2& status) {
    tByChannel codes(channels);
    configure(positive, negative, range, samples, channels, status);
    runtimes_.inputs.readAverages(codes, status);
    for (const f64 code : codes)
        refuseClipped(code, status);
    return codes;
}

// Refuses a code at the end of the converter's range: the voltage may lie anywhere beyond it.
void tLib::refuseClipped(f64 code, tStatus2& status) const {
    // At 16 bits the half scale is 32,768, so codes of -32,768 and below or 32,767 and above are
    // refused.
    const f64 halfScale = u32{1} << (runtimes_.descriptor.aiRecord->converter->parameters->resolution - 1);
    if (code <= -halfScale || code >= halfScale - 1)
        raise(status, kStatusCalibrationFailed);
}

tLib::tByChannel tLib::measureLinearized(i32 positive, i32 negative, const tScaledRange& range, u32 samples,
                                         std::size_t channels, tStatus2& status) {
    tByChannel codes = measureAverages(positive, negative, range, samples, channels, status);
    for (std::size_t channel = 0; channel < channels && status.code >= 0; ++channel)
        codes[channel] = channels_[channel].table.linearize(codes[channel], status);
    return codes;
}

tLib::tSweepResult tLib::measureSweep(const tPWMSweep& sweep, tStatus2& status) {
    tSweepResult result;
    result.codes.resize(channels_.size());
    for (const f64 percent : sweep.duties) {
        result.duties.push_back(setPWMAndWait(percent, sweep.frequency, status));
        const tByChannel codes = measureLinearized(sweep.source, kPointGround, *sweep.range, sweep.samples,
                                                   channels_.size(), status);
        for (const u32 channel : channelList_)
            result.codes[channel].push_back(codes[channel]);
    }
    return result;
}

// ---- Constants

tFittedLine& tLib::getLine(u32 channel, const tScaledRange& range, tStatus2& status) {
    const auto ranges = runtimes_.descriptor.aiRecord->converter->frontEnd->ranges->supportedRanges;
    for (std::size_t index = 0; index < ranges.size(); ++index)
        if (nSylRLP100::rangesEqual(ranges[index], &range, status))
            return channels_[channel].ranges[index];
    // An unknown range still needs some reference to return, so it gets the first line, and the
    // status marks the failure.
    failCalibration(tReportID{1424}, status);
    return channels_[channel].ranges.front();
}

// The coefficients of a cubic have no bounds, but must be finite numbers.
void tLib::writeCoefficient(const tCalibrationItem& item, f64 value, tStatus2& status) {
    // Tested after the narrowing, since a finite f64 such as 1e39 does not fit an f32.
    f32 stored = static_cast<f32>(value);
    if (!std::isfinite(stored))
        raise(status, kStatusCalibrationFailed);
    runtimes_.eeprom.writeCoefficient(tEEPROMPath::kCached, item, bytesOf(stored), status);
}

}  // namespace nSylR100
