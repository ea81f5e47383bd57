#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// All analog-input primitives of a board, driven in their order.
class tBaseAISubsystem {
  public:
    virtual ~tBaseAISubsystem() = default;

    virtual void commitAll(nKvDiag100::tStatus2& status) = 0;
    virtual void armAll(nKvDiag100::tStatus2& status) = 0;
    virtual void startAll(nKvDiag100::tStatus2& status) = 0;
    virtual void finishRecord(nKvDiag100::tStatus2& status) = 0;
    virtual void disarmAll(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommitAll(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylP100
