#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// A voltage that the board makes for itself: a calibration source or a trigger threshold. What the value
// means is the source's own.
class iReferenceVoltage {
  public:
    virtual ~iReferenceVoltage() = default;
    virtual void setValue(u32 value, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylP100
