/*
 * Works out the code that the converter gives for a scan list entry, from volts set by a test or
 * from points inside the board. prepare() computes what can be known in advance and marks whether
 * it stays constant; convertVolts() then uses that code or asks the input's function at the given
 * time. Setters that change a voltage, an error or a range count up a version, by which others
 * notice that an earlier result is stale.
 */
#include "simulation/tAnalogModel.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace nSimulation {
namespace {

// Names of points for getPointVolts(). kOutput has to stay the largest, as output n is kOutput +
// n.
constexpr u32 kGround = 257, kReference = 261, kThermometer = 264, kPWM4 = 271, kPWM20 = 272, kOutput = 300;

struct tPair {
    // The same pair has a different code on isolated boards, so a lookup has to use the column of
    // the model.
    i32 nonIsolated, isolated;  // input codes; -1: not to be had
    u32 plus, minus;
};

// clang-format off
constexpr tPair kPairs[] = {
    // R754 R784  A             - B
    { 3,    0,    kGround,        kGround},
    {11,    5,    kGround,        kPWM20 },
    { 2,    2,    kReference,     kGround},
    {10,    7,    kReference,     kPWM20 },
    {-1,    1,    kThermometer,   kGround},
    { 4,   -1,    kPWM4,          kGround},
    { 5,    4,    kPWM20,         kGround},
    {-1,    6,    kPWM20,         kPWM20 },
    { 1,   -1,    kOutput,        kGround},
    { 0,   -1,    kOutput + 1,    kGround},
};
// clang-format on

// The ends of a range lie a little beyond its name.
constexpr f64 kOverRange = 1.01;

}  // namespace

tAnalogModel::tAnalogModel(const tModelRecord& model) : model_(model) {}

void tAnalogModel::setInput(u32 channel, std::function<f64(u64 time)> volts) {
    // The index wraps at kInputs, so it stays within the array.
    inputs_[channel % kInputs].function = std::move(volts);
    ++version_;
}

void tAnalogModel::setInput(u32 channel, f64 volts) {
    inputs_[channel % kInputs].volts = volts;
    // A function left over would win over the volts in getInput().
    inputs_[channel % kInputs].function = nullptr;
    ++version_;
}

void tAnalogModel::setInputError(u32 channel, f64 gain, f64 offset) {
    inputs_[channel % kInputs].gainError = gain;
    inputs_[channel % kInputs].offsetError = offset;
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

void tAnalogModel::setOutput(u32 channel, f64 volts) {
    outputs_[channel % kOutputs] = volts;
    ++version_;
}

void tAnalogModel::setRangeEnd(u32 channel, f64 volts) {
    inputs_[channel % kInputs].rangeEnd = volts;
    ++version_;
}

void tAnalogModel::setPWM(u32 highTime, u32 lowTime) {
    const u32 period = highTime + lowTime;
    // Without a period the duty is a half, which makes 0 V at both PWM points. 3 high and 1 low
    // give 0.75, so 1 V at kPWM4 and 5 V at kPWM20.
    duty_ = period == 0 ? 0.5 : static_cast<f64>(highTime) / period;
    ++version_;
}

f64 tAnalogModel::getInput(u32 channel, u64 now) const {
    const tInput& input = inputs_[channel % kInputs];
    return input.function ? input.function(now) : input.volts;
}

void tAnalogModel::prepare(tAnalogView& view) const {
    f64 volts = 0;
    view.isConstant = true;
    switch (view.where) {
        case tAnalogView::kConnector:
            // An input that is not steady is converted anew in convertVolts(), which then passes
            // over the code prepared here.
            view.isConstant = isSteady(view.channel);
            volts = inputs_[view.channel % kInputs].volts;
            break;
        case tAnalogView::kPoints: volts = getPairVolts(view.inputCode); break;
        case tAnalogView::kOutput: volts = getOutput(view.channel); break;
    }
    // The unrounded code is kept as well, since dithering needs its fraction.
    view.exactCode = toCode(view, volts);
    view.code = clip(std::nearbyint(view.exactCode));
}

i32 tAnalogModel::convertVolts(const tAnalogView& view, u64 now) {
    const f64 code = view.isConstant ? view.exactCode : toCode(view, getInput(view.channel, now));
    if (!isDithering_)
        return clip(std::nearbyint(code));
    constexpr f64 kGoldenRatio = 0.6180339887;
    // Fractions of multiples of the golden ratio spread evenly from 0 to 1. Added to code 2.3 they
    // pass 3 in about 30% of the samples, so the average stays 2.3. The count goes by channel and
    // advances just while dithering.
    const f64 step = static_cast<f64>(inputs_[view.channel % kInputs].samples++) * kGoldenRatio;
    return clip(std::floor(code + (step - std::floor(step))));
}

f64 tAnalogModel::toCode(const tAnalogView& view, f64 volts) const {
    const tInput& input = inputs_[view.channel % kInputs];
    // At 10 V and 16 bits a code is 20.2 / 65536 V wide, so 10 V without errors gives about 32444
    // and is not clipped.
    const f64 voltsPerCode = 2 * view.rangeEnd * kOverRange / (u32{1} << model_.inputBits);
    return volts / voltsPerCode * (1 + input.gainError) + input.offsetError;
}

i32 tAnalogModel::clip(f64 code) const {
    // 12 bits give -2048 to 2047. The clamp comes before the cast, because converting a value that
    // does not fit an i32 is undefined.
    const f64 limit = u32{1} << (model_.inputBits - 1);
    return static_cast<i32>(std::clamp(code, -limit, limit - 1));
}

f64 tAnalogModel::getPairVolts(u32 inputCode) const {
    for (const tPair& pair : kPairs) {
        if ((model_.isIsolated ? pair.isolated : pair.nonIsolated) == static_cast<i32>(inputCode))
            return getPointVolts(pair.plus) - getPointVolts(pair.minus);
    }
    // A code that the table lacks reads as 0 V, like two grounds.
    return 0;
}

f64 tAnalogModel::getPointVolts(u32 point) const {
    switch (point) {
        case kReference: return 5;
        // 25 degrees give 0.75 V.
        case kThermometer: return 0.5 + 0.01 * temperature_;
        case kPWM4: return 4 * (duty_ - 0.5);
        case kPWM20: return 20 * (duty_ - 0.5);
        // kGround ends up here and gives 0.
        default: return point >= kOutput ? getOutput(point - kOutput) : 0;
    }
}

}  // namespace nSimulation
