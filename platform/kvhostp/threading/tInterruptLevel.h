#pragma once

#include "kvhostp/hostTypes.h"

// While one lives, the calling thread is at interrupt level.
class tInterruptLevel {
  public:
    tInterruptLevel() { ++depth_; }
    ~tInterruptLevel() { --depth_; }
    tInterruptLevel(const tInterruptLevel&) = delete;
    tInterruptLevel& operator=(const tInterruptLevel&) = delete;

    static bool isEntered() { return depth_ > 0; }

  private:
    static inline thread_local u32 depth_ = 0;
};
