#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// Hears that a primitive has come to its end.
class iDoneObserver {
  public:
    virtual ~iDoneObserver() = default;
    virtual void done(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) = 0;
    virtual void done() = 0;
};

}  // namespace nSylP100
