/*
 * Averages raw converter samples and fits lines and polynomials to points. getMean() chooses the
 * sample type by width and sign, then averages the samples or a polynomial's values at them.
 * fitLine() works from sums, while fitPolynomial() makes a matrix of powers triangular by
 * rotations and solves it from the last row up.
 */
#include "kvvaror/calibration/fits.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostMemory.h"

namespace nSylR100 {

namespace {

template <class Sample>
f64 getMeanAs(const tInterleavedSamples& samples, u32 channel, std::span<const f64> polynomial) {
    const std::size_t scanSize = samples.channelCount * sizeof(Sample);
    // An incomplete scan at the end is left out. Without one complete scan the mean is 0 / 0,
    // which is not a number.
    const std::size_t scans = samples.bytes.size() / scanSize;
    const u8* const bytes = samples.bytes.data();
    const f64* const coefficients = polynomial.data();
    const std::size_t order = polynomial.size();
    f64 sum = 0;
    for (std::size_t scan = 0; scan < scans; ++scan) {
        Sample sample;
        // Copied, because the bytes need not be aligned for Sample.
        std::memcpy(&sample, bytes + scan * scanSize + channel * sizeof sample, sizeof sample);
        f64 value = order == 0 ? sample : 0;
        // Horner's scheme, highest power first: coefficients {1, 2, 3} and a sample of 2 give 3, 8
        // and then 17. Without coefficients the loop is skipped and the sample itself counts.
        for (std::size_t power = order; power-- > 0;)
            value = value * sample + coefficients[power];
        sum += value;
    }
    return sum / static_cast<f64>(scans);
}

// A Givens rotation of two rows that makes the lower one 0 in the given column.
void rotate(std::span<f64> upper, std::span<f64> lower, std::size_t column) {
    // This also keeps two zeros from giving a length of 0 as divisor.
    if (lower[column] == 0)
        return;
    const f64 length = std::hypot(upper[column], lower[column]);
    const f64 cosine = upper[column] / length, sine = lower[column] / length;
    for (; column < upper.size(); ++column) {
        const f64 above = upper[column];
        upper[column] = cosine * above + sine * lower[column];
        lower[column] = cosine * lower[column] - sine * above;
    }
}

}  // namespace

f64 tInterleavedSamples::getMean(u32 channel, std::span<const f64> polynomial) const {
    // Any width other than 2 is read as 4.
    if (width == sizeof(u16))
        return (isSigned ? getMeanAs<i16> : getMeanAs<u16>)(*this, channel, polynomial);
    return (isSigned ? getMeanAs<i32> : getMeanAs<u32>)(*this, channel, polynomial);
}

tFittedLine fitLine(std::span<const f64> x, std::span<const f64> y) {
    f64 sumX = 0, sumXX = 0, sumY = 0, sumXY = 0;
    for (std::size_t i = 0; i < x.size(); ++i) {
        sumX += x[i];
        sumXX += x[i] * x[i];
        sumY += y[i];
        sumXY += x[i] * y[i];
    }
    const f64 count = static_cast<f64>(x.size());
    // For the points (0, 1) and (1, 3) scale is 1 / (1 - 2) = -1, the slope (4 - 6) * -1 = 2 and
    // the intercept (3 - 4) * -1 = 1.
    const f64 scale = 1 / (sumX * sumX - count * sumXX);
    return {.slope = (sumY * sumX - count * sumXY) * scale,
            .intercept = (sumXY * sumX - sumY * sumXX) * scale};
}

// Uses rotations: normal equations would square the cubes of 16-bit codes, and rounding would spoil the fit.
void fitPolynomial(std::span<const f64> x, std::span<const f64> y, std::span<f64> coefficients,
                   nKvDiag100::tStatus2& status) {
    const std::size_t order = coefficients.size();
    if (x.size() < order)
        raise(status, kStatusInconsistent);
    std::vector<f64> matrix;  // a row for each point: the powers of x, then y
    if (!tryAllocate(&status.code, [&] { matrix.resize(x.size() * (order + 1)); }))
        return;
    const auto row = [&](std::size_t point) {
        return std::span(matrix).subspan(point * (order + 1), order + 1);
    };
    for (std::size_t point = 0; point < x.size(); ++point) {
        f64 power = 1;
        for (f64& element : row(point).first(order)) {
            element = power;
            power *= x[point];
        }
        row(point)[order] = y[point];
    }
    // Clears what is below the diagonal. A rotation takes y along as the last element of the row.
    for (std::size_t column = 0; column < order; ++column)
        for (std::size_t point = column + 1; point < x.size(); ++point)
            rotate(row(column), row(point), column);
    // Row k now holds only coefficients from k on, so the later ones must be known first.
    for (std::size_t k = order; k-- > 0;) {
        f64 rest = row(k)[order];
        for (std::size_t later = k + 1; later < order; ++later)
            rest -= row(k)[later] * coefficients[later];
        coefficients[k] = rest / row(k)[k];
    }
}

}  // namespace nSylR100
