/*
 * Measures means of the selected channels while the calibration source steps through its values,
 * and turns them into slopes. select() only notes range and channels; they reach the inputs with
 * the next measure(), so it has to come first. Gains are taken as slopes of fitted lines, in which
 * a constant offset of the input cancels. No loop stops at an error, so the results keep their
 * size even then.
 */
#include "kvvaror/calibration/qrt/tAORefactorSoftwareCalibrationLibrary.h"

namespace nSylR100 {

namespace {

using tLibrary = tAORefactorSoftwareCalibrationLibrary;

// Fits a straight line for each channel.
class tLineFits {
  public:
    // The channels share their x values. add() needs at least this many readings and ignores
    // further ones, which is how measureSlope() uses the first channel alone.
    explicit tLineFits(std::size_t channels) : y_(channels) {}

    void add(f64 x, const tReadings& readings) {
        x_.push_back(x);
        for (std::size_t channel = 0; channel < y_.size(); ++channel)
            y_[channel].push_back(readings[channel]);
    }
    tReadings getSlopes() const {
        tReadings slopes;
        for (const std::vector<f64>& y : y_)
            slopes.push_back(fitLine(x_, y).slope);
        return slopes;
    }

  private:
    std::vector<f64> x_;
    std::vector<std::vector<f64>> y_;
};

}  // namespace

void tLibrary::select(const nSylRLP100::tScaledRange& range, std::span<const u32> channels) {
    burst_.range = range;
    channels_ = channels;
}

tReadings tLibrary::measure(i32 positive, i32 negative, tStatus2& status, u32 filter) {
    burst_.positiveInput = positive;
    burst_.negativeInput = negative;
    burst_.filter = filter;
    // The means start at 0, one for each channel, so that callers may index them even if the burst
    // fails.
    tReadings means(channels_.size());
    inputs_.configure(burst_, channels_, status);
    inputs_.readAverages(means, status);
    return means;
}

// The first burst only lets the front end settle on the source.
tReadings tLibrary::measureSettled(i32 positive, tStatus2& status) {
    tReadings means = measure(positive, kPointGround, status);
    // This reads again with the configuration that measure() has just made, and overwrites its
    // means.
    inputs_.readAverages(means, status);
    return means;
}

// ---- The reference select

void tLibrary::setReference(u32 code, u32 wait, tStatus2& status) {
    source_.setValue(code, status);
    waitMilliseconds(wait, status);
}

tReadings tLibrary::sweepReference(u32 step, u32 points, tStatus2& status) {
    constexpr u32 kWait = 40;
    tLineFits lines(channels_.size());
    for (u32 point = 0; point < points; ++point) {
        setReference(point * step, kWait, status);
        // The x value is the code itself and not the number of the point, so the slope is for one
        // 200th whatever the step. A slope needs at least two points.
        lines.add(point * step, measure(kPointReference, kPointGround, status));
    }
    return lines.getSlopes();
}

// ---- The PWM

f64 tLibrary::measureGain(i32 tap, f64 referenceVolts, tStatus2& status) {
    // The slope in codes is divided by the codes of the reference. With 163.84 codes a percent and
    // 16384 codes between reference and ground at 5 V, one percent is 0.05 V.
    const f64 slope = measureSlope(tap, {.percent = 5, .wait = 200}, {.percent = 95, .wait = 300}, status);
    idle(status);
    const f64 reference = measureSettled(kPointReference, status).front();
    // Ground is read in the same range, so the input's offset drops out of the difference.
    const f64 ground = measure(kPointGround, kPointGround, status).front();
    return slope / (reference - ground) * referenceVolts;
}

f64 tLibrary::measureRawGain(i32 tap, tStatus2& status) {
    // On return the PWM still stands at 90 percent, until idle() or another duty is set.
    return measureSlope(tap, {.percent = 10, .wait = 50}, {.percent = 90, .wait = 50}, status);
}

tReadings tLibrary::sweep(const tDutySweep& duties, tStatus2& status) {
    tLineFits lines(channels_.size());
    for (u32 point = 0; point < duties.points; ++point) {
        const u32 percent = duties.start + point * duties.step;
        setDuty({percent, duties.wait}, status);
        lines.add(percent, measureSettled(duties.tap, status));
    }
    idle(status);
    return lines.getSlopes();
}

f64 tLibrary::measureSlope(i32 tap, tDutyPoint first, tDutyPoint second, tStatus2& status) {
    tLineFits line(1);
    for (const tDutyPoint point : {first, second}) {
        setDuty(point, status);
        line.add(point.percent, measure(tap, kPointGround, status));
    }
    return line.getSlopes().front();
}

// At 40 kHz every whole percent is a whole number of ticks.
void tLibrary::setDuty(tDutyPoint point, tStatus2& status) {
    constexpr u32 kClock = 60'000'000, kFrequency = 40'000, kPeriod = kClock / kFrequency, kWhole = 100;
    constexpr u32 kLowTimeShift = 16;
    static_assert(kPeriod % kWhole == 0);
    // The period is 1500 ticks, 15 for each percent: 95 percent is 1425 high and 75 low. Above 100
    // percent the unsigned low time would wrap around.
    const u32 high = kPeriod / kWhole * point.percent;
    source_.setValue((kPeriod - high) << kLowTimeShift | high, status);
    waitMilliseconds(point.wait, status);
}

}  // namespace nSylR100
