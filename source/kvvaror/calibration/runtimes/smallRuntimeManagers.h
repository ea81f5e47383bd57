#pragma once

#include "kvvaror/access/tPrivateRuntime.h"
#include "kvvaror/calibration/calibrationBasics.h"

// The managers of one primitive that knows one control code. As the others they reserve it on demand.
namespace nSylR100 {

inline constexpr u32 kControlSetReference = 256;  // in: the value
inline constexpr u32 kControlReadSensor = 256;    // in: readings wanted; out: their count, then each

// The board's calibration source. What a value means is the source's own; 0 is its rest.
class tCalPWMRuntimeManager {
  public:
    explicit tCalPWMRuntimeManager(const tCalibrationTarget& target)
        : target_(target), runtime_(target.hostName) {}
    ~tCalPWMRuntimeManager();

    void setValue(u32 value, nKvDiag100::tStatus2& status);
    void release(nKvDiag100::tStatus2& status);  // leaves the source at rest

  private:
    const tCalibrationTarget target_;
    tPrivateRuntime runtime_;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
};

class tTemperatureSensorRuntimeManager {
  public:
    explicit tTemperatureSensorRuntimeManager(const tCalibrationTarget& target)
        : target_(target), runtime_(target.hostName) {}

    u32 read(nKvDiag100::tStatus2& status);  // the sensor's own bits
    void release(nKvDiag100::tStatus2& status) { runtime_.release(status); }

  private:
    const tCalibrationTarget target_;
    tPrivateRuntime runtime_;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
};

}  // namespace nSylR100
