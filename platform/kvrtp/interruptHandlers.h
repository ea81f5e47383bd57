#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvRtkit100 {

// What a handler answers at interrupt level. After the last one, which also means "handled", its secondary
// handler runs.
inline constexpr u32 kNotItsEvent = 0, kHandled = 1, kSecondaryWanted = 2;

// Runs at interrupt level.
class iInterruptHandler {
  public:
    virtual ~iInterruptHandler() = default;
    virtual u32 handlePrimary() = 0;
};

// Runs later, in the secondary stage, at least once after an answer kSecondaryWanted; several answers may
// share one run.
class iSecondaryInterruptHandler {
  public:
    virtual ~iSecondaryInterruptHandler() = default;
    virtual void handleSecondary() = 0;
};

}  // namespace nKvRtkit100
