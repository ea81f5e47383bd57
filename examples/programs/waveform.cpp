// A sine wave on an analog output, and what a voltmeter at the pin sees of it.
#include <cmath>
#include <cstdio>
#include <numbers>

#include "acquisition/tBench.h"
#include "kvhostp/iThread.h"
#include "kvtaskp_task/task.h"

using namespace nKvAttributes;

int main() {
    nKvDiag100::tStatus2 status;
    nAcquisition::tBench bench("PXIe-R754", status);

    constexpr u32 kSamples = 1000, kTimeout = 1000;  // one period; milliseconds
    constexpr f64 kAmplitude = 5, kRate = 1000;      // volts; samples a second
    f64 volts[kSamples];
    for (u32 sample = 0; sample < kSamples; ++sample)
        volts[sample] = kAmplitude * std::sin(2 * std::numbers::pi * sample / kSamples);

    nKvExpert200::tTask task(u"", status);
    task.createChannel(u"wave", u"Dev1/ao0", status);
    task.setAttribute(kAOMinimum, -kAmplitude, status);
    task.setAttribute(kAOMaximum, kAmplitude, status);
    task.setAttribute(kSampleTimingType, kSampleClock, status);
    task.setAttribute(kSampleClockRate, kRate, status);
    task.setAttribute(kSampleMode, kContinuous, status);  // the buffer goes round until the stop
    task.setAttribute(kOutputBufferSize, kSamples, status);
    task.write(volts, kSamples, kTimeout, status);
    task.start(status);

    constexpr u32 kLooks = 16, kPause = 125;  // milliseconds
    for (u32 look = 0; look < kLooks && status.code >= 0; ++look) {
        std::printf("%6.2f V\n", bench.getBoard().getOutput(0));
        tThreadUtility::sleep(kPause);
    }
    task.stop(status);
    return nAcquisition::toExitStatus(status);
}
