#pragma once

#include <algorithm>

#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// Collects what the changes of an input ask for; one wait, as long as the longest of them, serves them all.
class tSettleTime {
  public:
    void note(u32 microseconds) { pending_ = std::max(pending_, microseconds); }

    void wait(nKvDiag100::tStatus2& status) {
        if (pending_ == 0)
            return;
        tTimeLimit limit;
        limit.arm(pending_, kMicroseconds, &status.code);
        limit.start(&status.code);
        if (limit.waitUntilExpired(&status.code))
            pending_ = 0;
    }

  private:
    u32 pending_ = 0;
};

}  // namespace nSylP100
