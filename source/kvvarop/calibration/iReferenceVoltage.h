#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// A voltage that the board makes for itself: a calibration source or a trigger threshold. Each source gives
// the value a meaning of its own.
class iReferenceVoltage {
  public:
    virtual ~iReferenceVoltage() = default;
    virtual void setValue(u32 value, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylP100
