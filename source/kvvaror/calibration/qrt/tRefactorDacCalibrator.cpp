/*
 * Searches one 8-bit code for each channel, all in step, since every trial writes all trims, waits
 * once and reads all channels. The two ends are tried first, to see whether the target lies
 * between them and in which direction the readings run.
 */
#include "kvvaror/calibration/qrt/tRefactorDacCalibrator.h"

#include <cmath>

namespace nSylR100 {

std::vector<u8> tRefactorDacCalibrator::calibrateAll(u32 kind, u32 section, std::span<const u32> channels,
                                                     iInputReader& reader, f64 target, tStatus2& status) {
    constexpr u32 kSettleTime = 50;  // milliseconds
    const std::size_t count = channels.size();
    const auto write = [&](const std::vector<u8>& codes) {
        for (std::size_t i = 0; i < count; ++i)
            caldacs_.write({kind, section, channels[i]}, codes[i], status);
        waitMilliseconds(kSettleTime, status);
    };
    const auto readAt = [&](const std::vector<u8>& codes) {
        write(codes);
        return reader.readMany(status);
    };

    const tReadings first = readAt(std::vector<u8>(count, 0));
    const tReadings last = readAt(std::vector<u8>(count, kLastCode));
    for (std::size_t i = 0; i < count; ++i) {
        // Readings of 40 and 180 around a target of 100 give -60 * 80, which is negative and
        // passes. A positive product means that both ends lie on the same side.
        const f64 product = (first[i] - target) * (last[i] - target);
        if (!std::isfinite(product) || product > 0)
            raise(status, kStatusCalibrationFailed);
    }

    std::vector<u8> codes(count, kMiddleCode), best = codes;
    tReadings bestDistances(count, HUGE_VAL);
    for (u8 bit = kMiddleCode; bit != 0 && status.code >= 0; bit >>= 1) {
        const tReadings readings = readAt(codes);
        for (std::size_t i = 0; i < count; ++i) {
            const f64 error = readings[i] - target;
            if (std::abs(error) < bestDistances[i]) {
                bestDistances[i] = std::abs(error);
                best[i] = codes[i];
            }
            // From 0x80 a reading too far leads to 0x40, otherwise to 0xC0.
            const bool isTooFar = last[i] > first[i] ? error > 0 : error < 0;
            codes[i] = static_cast<u8>((isTooFar ? codes[i] & ~bit : codes[i]) | bit >> 1);
        }
    }
    // The last code tried may be worse than an earlier one, so the closest is written back.
    write(best);
    return best;
}

}  // namespace nSylR100
