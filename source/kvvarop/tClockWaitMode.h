#pragma once

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

// How a single-point loop waits for the next sample clock. The primitives only tell the first from the
// others, with which they poll.
enum class tClockWaitMode : i32 { kByInterrupt = 0, kPoll = 1, kYield = 2, kSleep = 3 };

}  // namespace nSylP100
