#pragma once

#include <array>
#include <vector>

#include "kvvarop/eeprom/eepromItems.h"
#include "kvvaror/calibration/runtimes/runtimeInterfaces.h"

namespace nSylR100 {

struct tCalibrationRuntimes;

// A channel's measured codes, ascending, and what a straight converter would have given for each.
struct tLinearityTable {
    std::vector<f64> measured, ideal;

    // Interpolates between two points, and beyond the ends applies the error of the last one.
    f64 linearize(f64 code, nKvDiag100::tStatus2& status) const;
};

// The setting of the PWM that comes closest to a duty and a frequency.
struct tPWMSetting {
    static constexpr f64 kClock = 40e6;

    tPWMSetting(f64 percent, f64 frequency);
    f64 getDuty() const { return static_cast<f64>(high) / period; }
    u32 getRegisterValue() const { return (period - high) << 16 | high; }

    u32 period, high;
};

// Duties of the PWM at one frequency, and how they are read.
struct tPWMSweep {
    i32 source;  // the PWM's tap
    const nSylRLP100::tScaledRange* range;
    f64 frequency;
    std::span<const f64> duties;  // percent
    u32 samples;                  // at each duty; 0: as many as a period has ticks
    u32 zeroSamples = 0;          // for the offset of the range
};

// The procedures of one calibration of a newer board, which has no trims: volts are offset + gain x L(code),
// with a cubic L for each channel and a line for each of its ranges. The PWM is the source. It is very
// linear, which gives L; its amplitude is measured in a range that is known and then gives the gain of the
// next.
//
// Each procedure works on all channels at once, builds on those before it and writes its constants to the
// EEPROM's cache. What cannot be true gives kStatusCalibrationFailed. Their small arrays may throw: run them
// in tryAllocate.
class tTarselSWCalibrationLib {
    using tStatus2 = nKvDiag100::tStatus2;
    using tScaledRange = nSylRLP100::tScaledRange;

  public:
    explicit tTarselSWCalibrationLib(tCalibrationRuntimes& runtimes);

    void calibrateLinearity(const tPWMSweep& sweep, tStatus2& status);

    // The board's own reference in volts: as the selected area has it, or against a known voltage at input 0.
    void readReferenceVoltage(tStatus2& status);
    void measureReference(f64 knownVolts, u32 samples, tStatus2& status);
    f64 getReferenceVoltage() const { return referenceVolts_; }

    // Uses the only duty of the sweep.
    void calibrateFromReference(const tPWMSweep& sweep, tStatus2& status);
    void measureAmplitude(const tPWMSweep& sweep, tStatus2& status);
    void calibrateRange(const tPWMSweep& sweep, tStatus2& status);
    void idlePWM(tStatus2& status);

    // One output through input 0, or all at once, each through the input of its number. They end at code 0.
    void calibrateAnalogOutput(u32 output, u32 points, tStatus2& status);
    void calibrateAnalogOutputs(u32 points, tStatus2& status);

    f64 measureBoardTemperature(tStatus2& status);  // by an LM50

  private:
    using tCubic = std::array<f64, 4>;
    using tByChannel = std::vector<f64>;

    struct tChannel {
        tLinearityTable table;
        tCubic linearity{};
        std::vector<tFittedLine> ranges;  // to volts, in the order of the front end's
        f64 amplitude = 0;                // of the PWM's tap measured last: volts from duty 0 to 1
    };
    struct tSweepResult {
        std::vector<f64> duties;
        std::vector<std::vector<f64>> codes;  // by channel, then by duty
    };

    f64 setPWMAndWait(f64 percent, f64 frequency, tStatus2& status);
    void configure(i32 positive, i32 negative, const tScaledRange& range, u32 samples, std::size_t channels,
                   tStatus2& status);
    void refuseClipped(f64 code, tStatus2& status) const;
    tByChannel measureAverages(i32 positive, i32 negative, const tScaledRange& range, u32 samples,
                               std::size_t channels, tStatus2& status);
    tByChannel measureLinearized(i32 positive, i32 negative, const tScaledRange& range, u32 samples,
                                 std::size_t channels, tStatus2& status);
    tSweepResult measureSweep(const tPWMSweep& sweep, tStatus2& status);

    tFittedLine& getLine(u32 channel, const tScaledRange& range, tStatus2& status);
    void storeRangeCoefficients(const tByChannel& gains, const tPWMSweep& sweep, tStatus2& status);
    void writeCoefficient(const nSylP100::tCalibrationItem& item, f64 value, tStatus2& status);

    void calibrateOutputs(u32 first, u32 count, i32 source, u32 points, tStatus2& status);
    tCubic getVoltsOfCode(u32 channel, tStatus2& status);
    void storeOutput(u32 output, const tFittedLine& line, i32 source, tStatus2& status);
    bool areOutputsBipolar() const;

    tCalibrationRuntimes& runtimes_;
    std::vector<u32> channelList_;  // 0, 1, ...
    std::vector<tChannel> channels_;
    f64 referenceVolts_ = 0;
};

}  // namespace nSylR100
