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

    // Such a channel is kStatusChannelsDisagree.
    void require(const tAttribute<T>& attribute, tStatus2& status,
                 const nKvDiag100::tOrigin& origin = std::source_location::current()) {
        if (status.code >= 0 && !admit(attribute))
            raise(status, kStatusChannelsDisagree, tReport().attribute(attribute), origin);
    }

    // The same, but a later channel that is left at its default goes along with the first.
    void requireIfSet(const tAttribute<T>& attribute, tStatus2& status,
                      const nKvDiag100::tOrigin& origin = std::source_location::current()) {
        if (!isKnown || attribute.getState() != kStateDefault)
            require(attribute, status, origin);
    }
};

}  // namespace nSylX100
