#pragma once

#include <optional>
#include <utility>

#include "kvhostp/hostTypes.h"

namespace nSimulation {

// Notices a value that is changed by one store and changed back by the next.
class tToggle {
  public:
    // `mask`: the bits that may toggle; a store that changes others is no part of it.
    bool isBack(u32 value, u32 mask) {
        const u32 before = std::exchange(value_, value);
        if (std::exchange(rest_, std::nullopt) == value)
            return true;
        if (value != before && ((value ^ before) & ~mask) == 0)
            rest_ = before;
        return false;
    }

  private:
    u32 value_ = 0;
    std::optional<u32> rest_;
};

}  // namespace nSimulation
