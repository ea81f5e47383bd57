#pragma once

#include "kvvarorlp/values/scaledNumber.h"
#include "kvvarox/channels/tScalingChannelExpert.h"

namespace nSylX100 {

// The signal that feeds the analog trigger's comparator: a channel of the task, or the external input.
struct tAnalogTriggerSourceInfo {
    tRange range;                              // volts
    iChannelExpertScaler* scaler = nullptr;    // between volts and the user's units; null: they are volts
    tScalingChannelExpert* channel = nullptr;  // null for the external input
    u32 channelIndex = 0;
    i32 coupling = kCouplingDC;
    const nSylRLP100::tScaledRange* inputRange = nullptr;

    // A scale with a negative slope toggles `*reversed`, which may be null.
    f64 toVolts(f64 value, u32* reversed, tStatus2& status) const {
        return scaler != nullptr ? scaler->scale(value, 0, nKvExpert200::kScaleFromUser,
                                                 nKvExpert200::kNotClamped, reversed, status)
                                 : value;
    }
    f64 fromVolts(f64 volts, u32* reversed, tStatus2& status) const {
        return scaler != nullptr ? scaler->scale(volts, 0, nKvExpert200::kScaleToUser,
                                                 nKvExpert200::kNotClamped, reversed, status)
                                 : volts;
    }
};

}  // namespace nSylX100
