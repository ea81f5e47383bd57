/*
 * Takes the readings for trim searches that need more than one library call, and turns them into
 * slopes, width errors or swings.
 */
#include "kvvaror/calibration/qrt/inputReaders.h"

namespace nSylR100 {

tReadings tR745_50GainReader::readMany(tStatus2& status) {
    const auto readAt = [&](u32 code) {
        library_.setReference(code, wait_, status);
        return library_.measure(kPointReference, kPointGround, status);
    };
    tReadings slopes = readAt(code_);
    const tReadings zeros = readAt(0);
    // Subtracting the reading at 0 removes the offset: 5,050 at code 100 and 50 at 0 give 50 for
    // each step. code_ must not be 0.
    for (std::size_t channel = 0; channel < slopes.size(); ++channel)
        slopes[channel] = (slopes[channel] - zeros[channel]) / code_;
    return slopes;
}

tReadings tAORefactorCalPWMGainReader::readMany(tStatus2& status) {
    tReadings readings = library_.sweep(duties_, status);
    // Volts per percent over codes per percent are volts per code: 0.05 / 200 = 0.00025.
    for (f64& reading : readings)
        reading = amplitude_ / reading - idealWidth_;
    return readings;
}

tReadings tAORefactorAOGainReader::readMany(tStatus2& status) {
    constexpr u32 kWait = 150;
    const auto readAt = [&](i32 code) {
        outputs_.writeCode(output_, code, status);
        waitMilliseconds(kWait, status);
        return library_.measure(kPointOutput0 + static_cast<i32>(output_), kPointOutputGround, status)
            .front();
    };
    const f64 high = readAt(code_);
    // An offset is in both readings and cancels.
    return {high - readAt(-code_)};
}

}  // namespace nSylR100
