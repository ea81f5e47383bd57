#pragma once

#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// A value on which all channels of a device must agree, gathered channel by channel during a compile.
template <class T>
struct tSharedValue {
    T value{};           // the first channel's
    bool isSet = false;  // on any channel
    bool isKnown = false;

    // Answers false for a channel that differs from the first.
    bool admit(const tAttribute<T>& attribute) {
        isSet = isSet || attribute.getState() != kStateDefault;
        if (!std::exchange(isKnown, true))
            value = attribute.getCoercedValue();
        return value == attribute.getCoercedValue();
    }

    // The same, but such a channel gives kStatusChannelsDisagree.
    void require(const tAttribute<T>& attribute, tStatus2& status,
                 const nKvDiag100::tOrigin& origin = std::source_location::current()) {
        if (status.code >= 0 && !admit(attribute))
            raise(status, kStatusChannelsDisagree, tReport().attribute(attribute), origin);
    }
};

// What was set on the first channel when a later one is created holds for that one too, until the user sets
// or resets it there.
template <class T>
void inheritValue(tAttribute<T>& attribute, const tAttribute<T>& first, tStatus2& status) {
    if (first.isUserSet(status))
        attribute.setValue(kStateUserSet, first.getUserValue(), status);
    attribute.setCoercedValue(first.getCoercedValue(), status);
}

}  // namespace nSylX100
