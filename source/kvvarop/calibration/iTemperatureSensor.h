#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// A digital thermometer on the board.
class iTemperatureSensor {
  public:
    virtual ~iTemperatureSensor() = default;
    // The sensor's own bits, two's complement and not extended. True when a value was stored.
    virtual bool readRaw(u32& value, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nSylP100
