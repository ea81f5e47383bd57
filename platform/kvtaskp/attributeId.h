#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvTaskA100 {
using tAttributeID = i32;
}

namespace nKvExpert200 {

// The public number of an attribute together with the type of its value; an enumeration is an i32.
template <class T>
struct tAttributeId {
    using tValue = T;

    nKvTaskA100::tAttributeID value;

    constexpr operator nKvTaskA100::tAttributeID() const { return value; }
};

}  // namespace nKvExpert200
