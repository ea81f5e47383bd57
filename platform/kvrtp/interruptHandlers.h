#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvRtkit100 {

// Runs at interrupt level. The answer: 0 not its event, 1 handled, 2 handled and the secondary handler is to
// run.
class iInterruptHandler {
  public:
    virtual ~iInterruptHandler() = default;
    virtual u32 handlePrimary() = 0;
};

// Runs later, in the secondary stage, at least once after an answer 2; several answers may share one run.
class iSecondaryInterruptHandler {
  public:
    virtual ~iSecondaryInterruptHandler() = default;
    virtual void handleSecondary() = 0;
};

}  // namespace nKvRtkit100
