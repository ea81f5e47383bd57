#include "simulation/blocks/analog/tAnalogTrigger.h"

#include <cmath>

#include "kvhostp/tPlatformClock.h"
#include "simulation/registerKeys.h"

namespace nSimulation {

void tAnalogTrigger::control(u32 value) {
    mode_ = bits(value, 0, 3);
    isOn_ = model_.triggerBits != 0 && bit(value, 3);
    signals_.setSignal(kComparison, isOn_ && isTrue_);
    markStale();
}

void tAnalogTrigger::setChannel(u32 channel) {
    channel_ = channel;
    markStale();
}

void tAnalogTrigger::setLower(const tThreshold& threshold) {
    lower_ = threshold;
    markStale();
}

void tAnalogTrigger::setUpper(const tThreshold& threshold) {
    upper_ = threshold;
    markStale();
}

void tAnalogTrigger::setWatched(bool on, u64 now) {
    if (on && !isWatched_)
        comparedAt_ = now;
    isWatched_ = on;
}

u64 tAnalogTrigger::getNext() const {
    const bool isLooking = isOn_ && isWatched_ && !analog_.isSteady(channel_);
    return isLooking ? comparedAt_ + kInterval : tPlatformClock::kNever;
}

bool tAnalogTrigger::isStale(u64 now) const {
    const bool hasMoved = !isWatched_ && comparedAt_ != now && !analog_.isSteady(channel_);
    return isOn_ && (hasMoved || comparedVersion_ != analog_.getVersion());
}

void tAnalogTrigger::compare(u64 now) {
    comparedAt_ = now;
    comparedVersion_ = analog_.getVersion();
    isTrue_ = decide(analog_.getInput(channel_, now), analog_.getRangeEnd(channel_));
    signals_.setSignal(kComparison, isTrue_);
}

bool tAnalogTrigger::decide(f64 volts, f64 rangeEnd) const {
    const f64 fineStep = std::round(0.8 * rangeEnd) * 0.001171775;
    const auto toVolts = [&](const tThreshold& threshold) {
        return (2 * threshold.fraction - 1) * rangeEnd + threshold.fineSteps * fineStep;
    };
    const f64 signal = model_.isOlder() ? volts : -volts;  // newer boards: a higher voltage is a smaller code
    const bool isBelow = signal < toVolts(lower_);
    const bool isAbove = signal > toVolts(upper_);
    switch (mode_) {
        case 0: return isBelow;
        case 1: return isAbove;
        case 2: return !isBelow && !isAbove;
        case 4: return isAbove || (isTrue_ && !isBelow);
        case 6: return isBelow || (isTrue_ && !isAbove);
        default: return false;
    }
}

}  // namespace nSimulation
