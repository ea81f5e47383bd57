#include "simulation/blocks/analog/tAnalogModel.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace nSimulation {
namespace {

enum tPoint : u32 {
    kOutputGround = 256,
    kGround = 257,
    kReference = 261,
    kThermometer = 264,
    kFinePWM = 271,
    kWidePWM = 272,
    kOutput = 300
};

struct tPair {
    i32 codes[4];  // input codes; -1: not to be had
    u32 plus, minus;
};

// clang-format off
constexpr tPair kPairs[] = {
    // R754 R784 legacy others   A              - B
    {{ 3,    0,    0,     0},    kGround,       kGround      },
    {{-1,   -1,    1,    -1},    kOutputGround, kGround      },
    {{11,    5,   -1,    14},    kGround,       kWidePWM     },
    {{ 2,    2,    5,     2},    kReference,    kGround      },
    {{-1,   -1,    4,    -1},    kReference,    kReference   },
    {{10,    7,   -1,    10},    kReference,    kWidePWM     },
    {{-1,    1,   -1,     1},    kThermometer,  kGround      },
    {{ 4,   -1,   -1,     4},    kFinePWM,      kGround      },
    {{-1,   -1,   -1,    12},    kFinePWM,      kWidePWM     },
    {{ 5,    4,   -1,     5},    kWidePWM,      kGround      },
    {{-1,    6,   -1,    13},    kWidePWM,      kWidePWM     },
    {{ 1,   -1,    2,    -1},    kOutput,       kOutputGround},
    {{ 0,   -1,    3,    -1},    kOutput + 1,   kOutputGround},
    {{-1,   -1,    6,    -1},    kOutput,       kReference   },
    {{-1,   -1,    7,    -1},    kOutput + 1,   kReference   },
};

struct tSources {
    u32 column;  // of the input codes
    f64 overRange;  // the ends of a range lie so far beyond its name
    f64 reference, finePWM, widePWM;  // volts; of a PWM from end to end
};

constexpr tSources kSources[] = {  // in the order of tVariant
    {2, 1,    0,   0, 0 },  // the reference follows its code
    {2, 1,    0,   0, 0 },
    {3, 1,    5,   5, 20},
    {3, 1,    4.5, 0, 10},
    {0, 1.01, 5,   4, 20},
    {1, 1.01, 5,   4, 20},
};
// clang-format on

const tSources& getSources(const tModelRecord& model) {
    return kSources[static_cast<u32>(model.variant)];
}

}  // namespace

tAnalogModel::tAnalogModel(const tModelRecord& model, nKvHostSim::tChance& chance)
    : model_(model), chance_(chance), reference_(getSources(model).reference) {}

void tAnalogModel::setInput(u32 channel, std::function<f64(u64 time)> volts) {
    inputs_[channel % kInputs].function = std::move(volts);
    ++version_;
}

void tAnalogModel::setInput(u32 channel, f64 volts) {
    inputs_[channel % kInputs].volts = volts;
    inputs_[channel % kInputs].function = nullptr;
    ++version_;
}

void tAnalogModel::setInputError(u32 channel, f64 gain, f64 offset) {
    inputs_[channel % kInputs].error = {gain, offset};
    ++version_;
}

void tAnalogModel::setRangeError(u32 channel, f64 rangeEnd, f64 gain, f64 offset) {
    inputs_[channel % kInputs].rangeErrors[rangeEnd] = {gain, offset};
    ++version_;
}

void tAnalogModel::setBow(u32 channel, f64 codes) {
    inputs_[channel % kInputs].bow = codes;
    ++version_;
}

void tAnalogModel::setOutputError(u32 channel, f64 gain, f64 offset) {
    outputs_[channel % kOutputs].error = {gain, offset};
    ++version_;
}

void tAnalogModel::setSourceErrors(f64 reference, f64 pwm) {
    referenceError_ = reference;
    pwmError_ = pwm;
    ++version_;
}

void tAnalogModel::setRamp(bool on) {
    isRamp_ = on;
}

void tAnalogModel::setDither(bool on) {
    isDithering_ = on;
}

void tAnalogModel::setTemperature(f64 celsius) {
    temperature_ = celsius;
    ++version_;
}

void tAnalogModel::setOutput(u32 channel, const tOutputView& view) {
    outputs_[channel % kOutputs].view = view;
    ++version_;
}

f64 tAnalogModel::getOutput(u32 channel) const {
    const auto& [view, error, trim] = outputs_[channel % kOutputs];
    const f64 code = model_.isOlder()
                         ? (view.code - error.offset - trim.offset) / (1 + error.gain) * trim.codeWidth
                         : (view.code + error.offset) * (1 + error.gain);
    return code * view.voltsPerCode + view.offsetVolts;
}

void tAnalogModel::setInputTrim(u32 channel, const tTrim& trim) {
    inputs_[channel % kInputs].trim = trim;
    ++version_;
}

void tAnalogModel::setOutputTrim(u32 channel, const tTrim& trim) {
    outputs_[channel % kOutputs].trim = trim;
    ++version_;
}

void tAnalogModel::setReferenceCode(u32 code) {
    reference_ = code * 5.0 / 200;
    ++version_;
}

void tAnalogModel::setRangeEnd(u32 channel, f64 volts) {
    inputs_[channel % kInputs].rangeEnd = volts;
    ++version_;
}

void tAnalogModel::setPWM(u32 highTime, u32 lowTime) {
    const u32 period = highTime + lowTime;
    duty_ = period == 0 ? 0.5 : static_cast<f64>(highTime) / period;
    ++version_;
}

f64 tAnalogModel::getInput(u32 channel, u64 now) const noexcept {
    const tInput& input = inputs_[channel % kInputs];
    return input.function ? input.function(now) : input.volts;
}

void tAnalogModel::prepare(tAnalogView& view) const {
    const tInput& input = inputs_[view.channel % kInputs];
    const auto inRange = input.rangeErrors.find(view.rangeEnd);
    const tError more = inRange != input.rangeErrors.end() ? inRange->second : tError{};
    const f64 span = 2 * view.rangeEnd * getSources(model_).overRange * input.trim.codeWidth;
    view.codesPerVolt = (u32{1} << model_.inputBits) / span * (1 + input.error.gain + more.gain);
    view.offset = input.error.offset + more.offset + input.trim.offset;

    f64 volts = 0;
    view.isConstant = true;
    switch (view.where) {
        case tAnalogView::kConnector:
            view.isConstant = isSteady(view.channel);
            volts = input.volts;
            break;
        case tAnalogView::kPoints: volts = getPairVolts(view.inputCode); break;
        case tAnalogView::kOutput: volts = getOutput(view.channel); break;
    }
    view.exactCode = toCode(view, volts);
    view.code = clip(std::nearbyint(view.exactCode));
}

i32 tAnalogModel::convertVolts(const tAnalogView& view, u64 now) {
    const f64 exactCode = view.isConstant ? view.exactCode : toCode(view, getInput(view.channel, now));
    const f64 code = exactCode + chance_.drawAround(&tImperfections::noise);
    if (!isDithering_)
        return clip(std::nearbyint(code));
    constexpr f64 kGoldenRatio = 0.6180339887;
    const f64 step = static_cast<f64>(inputs_[view.channel % kInputs].samples++) * kGoldenRatio;
    return clip(std::floor(code + (step - std::floor(step))));
}

f64 tAnalogModel::toCode(const tAnalogView& view, f64 volts) const {
    constexpr f64 kMost = 1e9;  // so that a test's division by zero is full scale, too
    const f64 finite = volts > -kMost ? std::min(volts, kMost) : -kMost;
    const f64 code = finite * view.codesPerVolt + view.offset;
    const f64 fraction = code / (u32{1} << (model_.inputBits - 1));
    return code + inputs_[view.channel % kInputs].bow * (1 - fraction * fraction);
}

i32 tAnalogModel::clip(f64 code) const {
    const f64 limit = u32{1} << (model_.inputBits - 1);
    return static_cast<i32>(std::clamp(code, -limit, limit - 1));
}

f64 tAnalogModel::getPairVolts(u32 inputCode) const {
    for (const tPair& pair : kPairs) {
        if (pair.codes[getSources(model_).column] == static_cast<i32>(inputCode))
            return getPointVolts(pair.plus) - getPointVolts(pair.minus);
    }
    return 0;
}

f64 tAnalogModel::getPointVolts(u32 point) const {
    const f64 swing = (duty_ - 0.5) * (1 + pwmError_);
    switch (point) {
        case kReference: return reference_ * (1 + referenceError_);
        case kThermometer: return 0.5 + 0.01 * temperature_;
        case kFinePWM: return getSources(model_).finePWM * swing;
        case kWidePWM: return getSources(model_).widePWM * swing;
        default: return point >= kOutput ? getOutput(point - kOutput) : 0;
    }
}

}  // namespace nSimulation
