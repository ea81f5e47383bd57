#pragma once

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"

namespace nSylR100 {

// Lets a thread of the application wait for the next sample clock without a control call. The thread finds
// the supervisor by the handle that control code 402 gives.
class iWaitForNextSampleClockPrimitiveSupervisor : public virtual nKvBroker100::tObject {
  public:
    virtual void waitForNextSampleClock(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylR100
