#pragma once

#include <algorithm>
#include <utility>

#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// Collects the settling times after the changes of an input; one wait, as long as the longest of them, serves
// them all.
class tSettleTime {
  public:
    void note(u32 microseconds) { pending_ = std::max(pending_, microseconds); }

    void wait(nKvDiag100::tStatus2& status) {
        if (pending_ != 0 && waitFor(pending_, status))
            pending_ = 0;
    }
    // Waits by the precise timebase, without giving up the processor.
    void waitPrecisely(nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            tTimerTimeWasterSpin().sleep(std::exchange(pending_, 0) *
                                         tTimerUtility::conversionTable[kMicroseconds][kNanoseconds]);
    }

    static bool waitFor(u32 microseconds, nKvDiag100::tStatus2& status) {
        tTimeLimit limit;
        limit.arm(microseconds, kMicroseconds, &status.code);
        limit.start(&status.code);
        return limit.waitUntilExpired(&status.code);
    }

  private:
    u32 pending_ = 0;
};

}  // namespace nSylP100
