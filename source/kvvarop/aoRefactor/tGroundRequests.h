#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

// One switch holds all outputs of a board at 0 V. It stays on until the last task that has asked for it, by
// one of its channels, asks no longer.
class tGroundRequests {
  public:
    // Answers the position of the switch.
    bool set(u32 channel, bool on) {
        const u32 own = 1u << channel;
        channels_ = on ? channels_ | own : channels_ & ~own;
        return channels_ != 0;
    }

  private:
    u32 channels_ = 0;
};

}  // namespace nSylP100
