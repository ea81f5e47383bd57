#pragma once

#include "kvvaror/calibration/qrt/tRefactorDacCalibrator.h"
#include "kvvaror/calibration/runtimes/runtimeInterfaces.h"
#include "kvvaror/calibration/runtimes/smallRuntimeManagers.h"

namespace nSylR100 {

// Duties of the PWM in percent, and the tap at which they are read.
struct tDutySweep {
    i32 tap;
    u32 start, step, points;
    u32 wait;  // milliseconds, at each
};

// The measurements with which an older board is calibrated: means of the selected inputs at the selected
// range, in codes as they arrive, also while the board's calibration source steps through its values. They
// allocate small arrays, and throw when memory runs out.
class tAORefactorSoftwareCalibrationLibrary {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    // Of the burst only the divisor and the number of samples are used.
    tAORefactorSoftwareCalibrationLibrary(iAIRuntimeManager& inputs, tCalPWMRuntimeManager& source,
                                          const tAIMeasurement& burst)
        : inputs_(inputs), source_(source), burst_(burst) {}

    // The channels are borrowed.
    void select(const nSylRLP100::tScaledRange& range, std::span<const u32> channels);
    tReadings measure(i32 positive, i32 negative, tStatus2& status, u32 filter = 0);

    // ---- Boards with a reference select: so many 200ths of the reference

    static constexpr u32 kWholeReference = 200;
    void setReference(u32 code, u32 wait, tStatus2& status);
    // How many codes one step of the reference select makes, measured from 0 upward.
    tReadings sweepReference(u32 step, u32 points, tStatus2& status);

    // ---- Boards with a PWM

    void idle(tStatus2& status) { source_.setValue(0, status); }
    // The PWM's volts for each percent, compared with the board's reference through the first channel.
    f64 measureGain(i32 tap, f64 referenceVolts, tStatus2& status);
    // The codes that one percent makes, measured by the first channel.
    f64 measureRawGain(i32 tap, tStatus2& status);
    // The same, measured by every channel.
    tReadings sweep(const tDutySweep& duties, tStatus2& status);

  private:
    struct tDutyPoint {
        u32 percent, wait;
    };

    tReadings measureSettled(i32 positive, tStatus2& status);
    f64 measureSlope(i32 tap, tDutyPoint first, tDutyPoint second, tStatus2& status);
    void setDuty(tDutyPoint point, tStatus2& status);

    iAIRuntimeManager& inputs_;
    tCalPWMRuntimeManager& source_;
    tAIMeasurement burst_;
    std::span<const u32> channels_;
};

}  // namespace nSylR100
