/*
 * Compares one analog input with two thresholds and passes the result on as a signal. Writing a
 * register makes the last comparison stale, and so does a new version of the analog model;
 * isStale() tells so. An input that changes by itself is compared at intervals instead, at the
 * times from getNext(), while it is watched.
 */
#include "simulation/tAnalogTrigger.h"

#include "kvhostp/tPlatformClock.h"
#include "simulation/registerKeys.h"

namespace nSimulation {

bool tAnalogTrigger::write(u32 key, u32 value) {
    switch (key) {
        case r16(0x17A):
            mode_ = bits(value, 0, 3);
            isOn_ = isFitted_ && bit(value, 3);
            signals_.setSignal(kComparison, isOn_ && isTrue_);
            break;
        case r8(0x08C): channel_ = bits(value, 0, 2); break;
        case r16(0x044): lower_ = value; break;
        case r16(0x046): upper_ = value; break;
        default: return false;
    }
    // A version that cannot equal the current one forces a new comparison with the new settings.
    comparedVersion_ = ~analog_.getVersion();
    return true;
}

void tAnalogTrigger::setWatched(bool on, u64 now) {
    // The interval starts when watching does; an old time would put getNext() in the past.
    if (on && !isWatched_)
        comparedAt_ = now;
    isWatched_ = on;
}

u64 tAnalogTrigger::getNext() const {
    // A steady input needs no polling, as a change to it shows in the version.
    const bool isLooking = isOn_ && isWatched_ && !analog_.isSteady(channel_);
    return isLooking ? comparedAt_ + kInterval : tPlatformClock::kNever;
}

// The code runs from 0 at the positive range end to 1024 at the negative one: with a range end of
// 10 V, 5 V is 256. decide() still sees the previous isTrue_.
void tAnalogTrigger::compare(u64 now) {
    comparedAt_ = now;
    comparedVersion_ = analog_.getVersion();
    // A higher voltage is a smaller code.
    isTrue_ = decide(512 * (1 - analog_.getInput(channel_, now) / analog_.getRangeEnd(channel_)));
    signals_.setSignal(kComparison, isTrue_);
}

bool tAnalogTrigger::decide(f64 code) const {
    // Both tests are strict, so a code equal to a threshold counts as between them.
    const bool isBelow = code<lower_, isAbove = code> upper_;
    switch (mode_) {
        case 0: return isBelow;
        case 1: return isAbove;
        case 2: return !isBelow && !isAbove;
        // Hysteresis: with thresholds 400 and 600 this turns true above 600 and stays so until the
        // code is below 400. Mode 6 is the mirror image.
        case 4: return isAbove || (isTrue_ && !isBelow);
        case 6: return isBelow || (isTrue_ && !isAbove);
        default: return false;
    }
}

}  // namespace nSimulation
