#pragma once

#include <array>
#include <functional>
#include <map>

#include "simulation/blocks/tBoardTime.h"
#include "simulation/tModelRecord.h"

namespace nSimulation {

struct tUpdate {
    u64 time;  // nanoseconds
    u32 channel;
    i32 code;
};

// What one entry of a scan list sees.
struct tAnalogView {
    enum tWhere : u8 { kConnector, kPoints, kOutput };

    u32 channel = 0;
    f64 rangeEnd = 10;
    tWhere where = kConnector;
    u32 inputCode = 0;  // kPoints: which pair of internal points
    // Kept by the model:
    bool isConstant = false;
    f64 codesPerVolt = 0, offset = 0;
    f64 exactCode = 0;
    i32 code = 0;
};

// What a DAC is told to put out.
struct tOutputView {
    i32 code = 0;
    f64 voltsPerCode = 0, offsetVolts = 0;
};

// What the trimming DACs of an older board do to one converter.
struct tTrim {
    f64 codeWidth = 1;  // relative
    f64 offset = 0;     // codes
};

// The voltages around the converters, and the codes that come of them.
class tAnalogModel {
  public:
    static constexpr u32 kInputs = 9;
    static constexpr u32 kOutputs = 4;

    tAnalogModel(const tModelRecord& model, nKvHostSim::tChance& chance);

    // The test's side. Every change moves `getVersion` on: prepared views are then out of date.
    void setInput(u32 channel, std::function<f64(u64 time)> volts);
    void setInput(u32 channel, f64 volts);
    void setInputError(u32 channel, f64 gain, f64 offset);
    void setRangeError(u32 channel, f64 rangeEnd, f64 gain, f64 offset);
    void setBow(u32 channel, f64 codes);
    void setOutputError(u32 channel, f64 gain, f64 offset);
    void setSourceErrors(f64 reference, f64 pwm);
    void setRamp(bool on);
    void setDither(bool on);
    void setTemperature(f64 celsius);
    f64 getTemperature() const { return temperature_; }

    // The board's side.
    void setOutput(u32 channel, const tOutputView& view);
    f64 getOutput(u32 channel) const;
    void setInputTrim(u32 channel, const tTrim& trim);
    void setOutputTrim(u32 channel, const tTrim& trim);
    void setReferenceCode(u32 code);
    void setRangeEnd(u32 channel, f64 volts);
    f64 getRangeEnd(u32 channel) const { return inputs_[channel % kInputs].rangeEnd; }
    void setPWM(u32 highTime, u32 lowTime);
    u32 getVersion() const { return version_; }
    bool isRamp() const { return isRamp_; }

    void prepare(tAnalogView& view) const;
    i32 convert(const tAnalogView& view, u64 now) {
        const bool isExact = !isDithering_ && chance_.isExact(&tImperfections::noise);
        return view.isConstant && isExact ? view.code : convertVolts(view, now);
    }
    bool isSteady(u32 channel) const { return !inputs_[channel % kInputs].function; }
    f64 getInput(u32 channel, u64 now) const noexcept;  // at the connector

  private:
    struct tError {
        f64 gain = 0, offset = 0;
    };
    struct tOutput {
        tOutputView view;
        tError error;
        tTrim trim;
    };
    struct tInput {
        f64 volts = 0;
        std::function<f64(u64)> function;
        tError error;
        std::map<f64, tError> rangeErrors;  // by the end of the range
        f64 bow = 0;
        tTrim trim;
        f64 rangeEnd = 10;  // of its last scan-list entry
        u64 samples = 0;    // for the dither
    };

    i32 convertVolts(const tAnalogView& view, u64 now);
    f64 toCode(const tAnalogView& view, f64 volts) const;
    i32 clip(f64 code) const;
    f64 getPairVolts(u32 inputCode) const;
    f64 getPointVolts(u32 point) const;

    const tModelRecord& model_;
    nKvHostSim::tChance& chance_;
    std::array<tInput, kInputs> inputs_;
    std::array<tOutput, kOutputs> outputs_;
    f64 reference_;  // volts
    f64 referenceError_ = 0, pwmError_ = 0;
    f64 temperature_ = 25;
    f64 duty_ = 0.5;
    u32 version_ = 0;
    bool isRamp_ = false;
    bool isDithering_ = false;
};

}  // namespace nSimulation
