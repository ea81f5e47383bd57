#pragma once

#include <optional>

#include "kvhostp/threading/tRecursiveLock.h"
#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// Milliseconds, rounded up; -1 s and infinity wait for ever. kStatusInvalidTimeout for what is no time-out.
u32 convertTimeout(f64 seconds, tStatus2& status);

// Lets the application wait for the next sample clock. The first wait asks the supervisor for its handle;
// from then on only a changed time-out takes a control call. Threads that come at once wait in turn, each
// with its own time-out.
class tWaitForNextSampleClockExpert final : public virtual nKvExpert200::iWaitForNextSampleClockExpert {
  public:
    void initialize(u32 primitiveID, iTaskFacade* task, tStatus2& status);
    void waitForNextSampleClock(f64 seconds, u32& late, tStatus2& status) override;

  private:
    bool tryToWait(f64 seconds, tStatus2& status);
    void sendTimeout(u32 controlCode, f64 seconds, nKvRt100::iControlParameterBlock* out, tStatus2& status);

    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    iTaskFacade* task_ = nullptr;
    tRecursiveLock turn_;  // guards what follows
    u32 handle_ = 0;
    std::optional<f64> timeout_;  // what the supervisor is known to have
};

}  // namespace nSylX100
