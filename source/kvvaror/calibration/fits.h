#pragma once

#include <span>

#include "kvdiagp/status.h"

// The arithmetic of calibration. A polynomial is its coefficients, the constant one first.
namespace nSylR100 {

// Scans as a converter delivers them: one sample of each channel after the other.
struct tInterleavedSamples {
    std::span<const u8> bytes;
    u32 channelCount = 1;
    u32 width = 2;  // bytes of a sample: 2 or 4
    bool isSigned = true;

    // The mean of a channel's samples or, with a polynomial, of its values at them.
    f64 getMean(u32 channel, std::span<const f64> polynomial = {}) const;
};

struct tFittedLine {
    f64 slope = 0, intercept = 0;
};

// Least-squares fits. If there are fewer different x than coefficients, the coefficients are not finite.
tFittedLine fitLine(std::span<const f64> x, std::span<const f64> y);
void fitPolynomial(std::span<const f64> x, std::span<const f64> y, std::span<f64> coefficients,
                   nKvDiag100::tStatus2& status);

}  // namespace nSylR100
