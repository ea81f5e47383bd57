#pragma once

#include "kvvarop/ai/aiModes.h"
#include "kvvarop/aoRefactor/aoRecords.h"
#include "kvvaror/calibration/calibrationBasics.h"
#include "kvvaror/calibration/fits.h"

// How calibration drives a board outside a task. Each manager reserves what it needs when it first needs it
// and keeps it until its release, which works whatever the status holds; then it may be used again.
namespace nSylR100 {

// One burst of scans, the same for all its channels.
struct tAIMeasurement {
    i32 positiveInput = kPointGround, negativeInput = kPointGround;
    nSylRLP100::tScaledRange range = nSylRLP100::k10V;
    u32 divisor = 0;  // of the sample clock; 16 bits count
    u32 samples = 0;  // of each channel
    u32 interval = 0;
    nSylP100::tAICoupling coupling = nSylP100::kAICoupledDC;
    u32 filter = 0;
};

class iAIRuntimeManager {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual ~iAIRuntimeManager() = default;
    virtual void reserve(tStatus2& status) = 0;
    virtual void configure(const tAIMeasurement& measurement, std::span<const u32> channels,
                           tStatus2& status) = 0;
    void configureChannel(const tAIMeasurement& measurement, u32 channel, tStatus2& status) {
        configure(measurement, {&channel, 1}, status);
    }
    // Acquires the burst, all of it or kStatusCalibrationSamplesLost. The samples stay until the next
    // configure or read.
    virtual tInterleavedSamples read(tStatus2& status) = 0;
    // Acquires the burst and finds the mean of each channel. An error leaves the averages alone.
    void readAverages(std::span<f64> averages, tStatus2& status);
    virtual void release(tStatus2& status) = 0;
};

class iAORuntimeManager {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual ~iAORuntimeManager() = default;
    virtual void configureChannel(const nSylP100::tAODACChannelRecord& record, tStatus2& status) = 0;
    // Only the low 16 bits of the code count. An output that has not been configured gives
    // kStatusInconsistent.
    virtual void writeCode(u32 channel, i32 code, tStatus2& status) = 0;
    virtual void release(tStatus2& status) = 0;
};

}  // namespace nSylR100
