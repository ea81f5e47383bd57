#pragma once

#include <span>
#include <vector>

#include "kvvaror/calibration/qrt/tRefVoltageManager.h"

namespace nSylR100 {

using tReadings = std::vector<f64>;  // one for each channel that is measured

// A measurement that tells how good the code of a trim is. After an error it returns as many readings all the
// same, which mean nothing.
class iInputReader {
  public:
    virtual ~iInputReader() = default;
    virtual tReadings readMany(nKvDiag100::tStatus2& status) = 0;
};

// Finds, bit by bit, the codes of trims at which a reader comes closest to a target. It allocates small
// arrays, and throws when memory runs out.
class tRefactorDacCalibrator {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    static constexpr u8 kMiddleCode = 0x80, kLastCode = 0xFF;

    explicit tRefactorDacCalibrator(iCaldacRuntimeManager& caldacs) : caldacs_(caldacs) {}

    // Searches one kind of trim on all these channels at once; the reader returns its readings in their
    // order. The codes are left in the trims. If one of them cannot reach the target, this gives
    // kStatusCalibrationFailed.
    std::vector<u8> calibrateAll(u32 kind, u32 section, std::span<const u32> channels, iInputReader& reader,
                                 f64 target, tStatus2& status);

  private:
    iCaldacRuntimeManager& caldacs_;
};

}  // namespace nSylR100
