/*
 * Converts between frames of raw integer samples and f64 values, block by block, through chains of
 * expressions. On input, a scale has its input fill the values and then applies its polynomial to
 * them in place; on output, a step changes the values in place and hands them on until a data
 * specification writes the codes. The evaluateFrames functions run one chain per channel over
 * small pieces of the frames, with the values of all channels interleaved. A failed status stops
 * the work between pieces, and chains are linked by borrowed pointers that must outlive their use.
 */
#include "kvtaskp/scaling.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

#include "kvtaskp/tReport.h"

namespace nKvScale200 {

using nKvDiag100::tStatus2;

namespace {

static_assert(std::endian::native == std::endian::little, "samples are copied as they stand in memory");

// Calls `use` with a sample of the format's type, if it has its place in a frame of this width.
template <class Use>
void withSampleType(const tDataSpecification& data, u32 width, tStatus2& status, Use use) {
    const auto useIfInside = [&](auto sample) {
        // The sum is taken in 64 bits so that a large offset cannot wrap round. In a frame of 4
        // bytes, a 2-byte sample fits at offset 2 (4 > 4 is false) but not at offset 3.
        if (u64{data.getByteOffset()} + sizeof sample > width)
            return raise(status, kStatusInconsistent);
        use(sample);
    };
    if (status.code < 0)
        return;
    switch (data.getDataFormat()) {
        case kFormatU8: return useIfInside(u8{});
        case kFormatI8: return useIfInside(i8{});
        case kFormatU16: return useIfInside(u16{});
        case kFormatI16: return useIfInside(i16{});
        case kFormatU32: return useIfInside(u32{});
        case kFormatI32: return useIfInside(i32{});
        default: return raise(status, kStatusInconsistent);
    }
}

template <class Function>
void transformValues(f64* values, u32 count, u32 stride, Function function) {
    // The index is a std::size_t so that its product with the stride is not cut to 32 bits.
    for (std::size_t index = 0; index < count; ++index)
        values[index * stride] = function(values[index * stride]);
}

// Lines and cubics, which the boards' calibrations are, keep their coefficients in registers.
void applyPolynomial(std::span<const f64> c, f64* values, u32 count, u32 stride) {
    if (c.size() == 2)
        return transformValues(values, count, stride, [c0 = c[0], c1 = c[1]](f64 x) { return c0 + x * c1; });
    if (c.size() == 4)
        return transformValues(values, count, stride, [c0 = c[0], c1 = c[1], c2 = c[2], c3 = c[3]](f64 x) {
            return c0 + x * (c1 + x * (c2 + x * c3));
        });
    // Horner's rule from the highest coefficient down: {1, 2, 3} at x = 2 goes 3, 8, 17. An empty
    // list turns each value into 0.
    transformValues(values, count, stride, [c](f64 x) {
        f64 sum = 0;
        for (auto coefficient = c.rbegin(); coefficient != c.rend(); ++coefficient)
            sum = sum * x + *coefficient;
        return sum;
    });
}

void scaleInput(const iInputExpression* input, std::span<const f64> coefficients, tFrames<const u8> frames,
                f64* values, u32 stride, tStatus2& status) {
    if (input == nullptr)
        return raise(status, kStatusObjectMissing);
    // The values array serves as the buffer between the two steps, so after a failure it may hold
    // unscaled values.
    input->evaluateBlock(frames, values, stride, status);
    if (status.code >= 0)
        applyPolynomial(coefficients, values, frames.count, stride);
}

// To the nearest code as std::round does it, but without a call for each sample. Each step is exact, so the
// width of the registers does not matter.
i64 roundToCode(f64 value) {
    // The cast cuts towards zero, and the shift rounds down. 2.5 gives 5, then 6 >> 1 = 3; -2.5
    // gives -5, and -5 >> 1 = -3; 2.4 gives 4, then 5 >> 1 = 2. Twice the value must fit an i64,
    // which the caller ensures by clamping first.
    const i64 halves = static_cast<i64>(2 * value);
    return (halves + (halves >= 0)) >> 1;
}

// So many frames at a time stay in the processor's cache while each channel and step passes over them.
constexpr u32 kFramesAtOnce = 256;

template <class Byte, class Use>
void forEachPiece(tFrames<Byte> frames, const tStatus2& status, Use use) {
    // 600 frames are passed on as 256, 256 and 88. With no frames or a failed status `use` is not
    // called at all.
    for (u32 done = 0, count = 0; done < frames.count && status.code >= 0; done += count) {
        count = std::min(frames.count - done, kFramesAtOnce);
        use(std::size_t{done}, tFrames<Byte>{frames[done].data(), frames.width, count});
    }
}

}  // namespace

// Fallback that goes frame by frame through evaluate; the values after a failure are not written.
void iInputExpression::evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                                     tStatus2& status) const {
    for (u32 index = 0; index < frames.count && status.code >= 0; ++index)
        values[std::size_t{index} * stride] = evaluate(frames[index], status);
}

void iOutputExpression::evaluateBlock(f64* values, tFrames<u8> frames, tStatus2& status) const {
    for (u32 index = 0; index < frames.count && status.code >= 0; ++index)
        evaluate(values[index], frames[index], status);
}

// The reverse of iInputExpression::evaluateBlock: a single frame is treated as a block of one. The
// result is 0 if the block fails before it writes a value.
f64 tInputBlockExpression::evaluate(std::span<const u8> frame, tStatus2& status) const {
    f64 value = 0;
    evaluateBlock({frame.data(), static_cast<u32>(frame.size()), 1}, &value, 1, status);
    return value;
}

void tOutputBlockExpression::evaluate(f64 value, std::span<u8> frame, tStatus2& status) const {
    // The block may change the value in place, which touches only this function's own copy.
    evaluateBlock(&value, {frame.data(), static_cast<u32>(frame.size()), 1}, status);
}

// This setter and the next two keep the former setting under a failed status. Offset and format
// are not checked until a block is evaluated, when the width of the frame is known.
void tDataSpecification::setStreamPrimitiveID(u32 id, tStatus2& status) {
    if (status.code >= 0)
        streamPrimitiveID_ = id;
}

void tDataSpecification::setByteOffset(u32 offset, tStatus2& status) {
    if (status.code >= 0)
        byteOffset_ = offset;
}

void tDataSpecification::setDataFormat(u32 format, tStatus2& status) {
    if (status.code >= 0)
        dataFormat_ = format;
}

void tInputDataSpecification::evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                                            tStatus2& status) const {
    withSampleType(*this, frames.width, status, [=, offset = getByteOffset()](auto sample) {
        for (std::size_t index = 0; index < frames.count; ++index) {
            // Copied byte by byte because a sample may stand at an address that is not aligned for
            // its type.
            std::memcpy(&sample, frames.first + offset + index * frames.width, sizeof sample);
            values[index * stride] = sample;
        }
    });
}

// The input is borrowed, and a null one is reported only when a block is evaluated.
void tInputPolynomialScaleExpression::setInputPtr(const iInputExpression* input, tStatus2& status) {
    if (status.code >= 0)
        input_ = input;
}

void tInputPolynomialScaleExpression::setScalingValues(const std::vector<f64>& coefficients,
                                                       tStatus2& status) {
    tryAllocate(&status.code, [&] { coefficients_ = coefficients; });
}

void tInputPolynomialScaleExpression::evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                                                    tStatus2& status) const {
    scaleInput(input_, coefficients_, frames, values, stride, status);
}

void tInputLinearScaleExpression::setInputPtr(const iInputExpression* input, tStatus2& status) {
    if (status.code >= 0)
        input_ = input;
}

void tInputLinearScaleExpression::setScalingValues(f64 slope, f64 intercept, tStatus2& status) {
    if (status.code >= 0)
        coefficients_ = {intercept, slope};
}

void tInputLinearScaleExpression::evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                                                tStatus2& status) const {
    scaleInput(input_, coefficients_, frames, values, stride, status);
}

void tOutputDataSpecification::evaluateBlock(f64* values, tFrames<u8> frames, tStatus2& status) const {
    // The status is captured by reference; with the copy that `=` would make, the caller would not
    // see the error.
    withSampleType(*this, frames.width, status, [=, &status, offset = getByteOffset()](auto sample) {
        using tLimits = std::numeric_limits<decltype(sample)>;
        for (std::size_t index = 0; index < frames.count; ++index) {
            // A NaN would pass through the clamp, and its conversion to an integer is undefined.
            // Frames before it have already been written.
            if (std::isnan(values[index]))
                return raise(status, kStatusValueOutOfRange);
            // Values beyond the format's range move to its end: for kFormatU8, 300 becomes 255 and
            // -4 becomes 0. This also keeps both conversions below within their range.
            const f64 code = std::clamp<f64>(values[index], tLimits::min(), tLimits::max());
            sample = static_cast<decltype(sample)>(roundToCode(code));
            std::memcpy(frames.first + offset + index * frames.width, &sample, sizeof sample);
        }
    });
}

void tOutputStepExpression::setOutputPtr(const iOutputExpression* output, tStatus2& status) {
    if (status.code >= 0)
        output_ = output;
}

// The closing move of the output steps below, made once their values are ready.
void tOutputStepExpression::handOn(f64* values, tFrames<u8> frames, tStatus2& status) const {
    if (output_ == nullptr)
        return raise(status, kStatusObjectMissing);
    output_->evaluateBlock(values, frames, status);
}

void tOutputPolynomialScaleExpression::setScalingValues(const std::vector<f64>& coefficients,
                                                        tStatus2& status) {
    tryAllocate(&status.code, [&] { coefficients_ = coefficients; });
}

void tOutputPolynomialScaleExpression::evaluateBlock(f64* values, tFrames<u8> frames,
                                                     tStatus2& status) const {
    // Output scales before it hands on, the opposite order to scaleInput, and it overwrites the
    // caller's values.
    applyPolynomial(coefficients_, values, frames.count, 1);
    handOn(values, frames, status);
}

void tOutputLinearScaleExpression::setScalingValues(f64 slope, f64 intercept, tStatus2& status) {
    if (status.code >= 0)
        coefficients_ = {intercept, slope};
}

void tOutputLinearScaleExpression::evaluateBlock(f64* values, tFrames<u8> frames, tStatus2& status) const {
    applyPolynomial(coefficients_, values, frames.count, 1);
    handOn(values, frames, status);
}

// Infinite limits let any number through until others are set. The coerced pair is copied from
// low_ and high_, so those two must be declared before it in the class.
tOutputLimitVerifyingExpression::tOutputLimitVerifyingExpression()
    : low_(-HUGE_VAL), high_(HUGE_VAL), coercedLow_(low_), coercedHigh_(high_) {}

void tOutputLimitVerifyingExpression::setScaledLimits(f64 low, f64 high, tStatus2& status) {
    if (status.code < 0)
        return;
    low_ = low;
    high_ = high;
}

void tOutputLimitVerifyingExpression::setCoercedScaledLimits(f64 low, f64 high, tStatus2& status) {
    if (status.code < 0)
        return;
    coercedLow_ = low;
    coercedHigh_ = high;
}

// Two pairs of limits act in turn: the first refuses, the second moves silently. With limits of
// -10 and 10 and coerced ones of -9.9 and 9.9, 10.5 fails but 10 goes on as 9.9. The whole block
// is checked before any of it is handed on.
void tOutputLimitVerifyingExpression::evaluateBlock(f64* values, tFrames<u8> frames, tStatus2& status) const {
    using namespace nKvExpert200;
    for (f64& value : std::span(values, frames.count)) {
        // The negated test refuses a NaN as well.
        if (!(low_ <= value && value <= high_))
            return raise(
                status, kStatusValueOutOfRange,
                tReport().add(kItemRequestedValue, value).add(kItemMaximum, high_).add(kItemMinimum, low_));
        value = std::min(std::max(value, coercedLow_), coercedHigh_);
    }
    handOn(values, frames, status);
}

void evaluateFrames(std::span<const iInputExpression* const> channels, tFrames<const u8> frames, f64* values,
                    tStatus2& status) {
    const auto stride = static_cast<u32>(channels.size());
    forEachPiece(frames, status, [&](std::size_t first, tFrames<const u8> piece) {
        // Values lie frame by frame, one for each channel: with 3 channels, channel 1 of frame 2
        // is at index 7. Each channel starts one place further and advances by the stride.
        f64* place = values + first * stride;
        for (const iInputExpression* channel : channels) {
            // A null channel still keeps its column, filled with NaN, so the places of the others
            // do not shift.
            if (channel != nullptr)
                channel->evaluateBlock(piece, place, stride, status);
            else
                for (std::size_t index = 0; index < piece.count; ++index)
                    place[index * stride] = std::numeric_limits<f64>::quiet_NaN();
            ++place;
        }
    });
}

// Returns the index of the channel that failed, or the number of channels after success. Without
// frames, or with a status that had failed before, it returns 0.
std::size_t evaluateFrames(std::span<const iOutputExpression* const> channels, const f64* values,
                           tFrames<u8> frames, tStatus2& status) {
    const std::size_t stride = channels.size();
    std::size_t channel = 0;
    // Output steps overwrite their values, while the caller's are constant and interleaved, so
    // each channel's are gathered here first. A piece never exceeds this array, as both are bound
    // to kFramesAtOnce.
    std::array<f64, kFramesAtOnce> own;
    forEachPiece(frames, status, [&](std::size_t first, tFrames<u8> piece) {
        // Clears the piece before any channel writes, so bytes that no channel covers, or whose
        // channel is null, are 0 and not leftovers.
        std::fill_n(piece.first, std::size_t{piece.count} * piece.width, u8{0});
        for (channel = 0; channel < stride; ++channel) {
            if (channels[channel] == nullptr)
                continue;
            for (std::size_t index = 0; index < piece.count; ++index)
                own[index] = values[(first + index) * stride + channel];
            channels[channel]->evaluateBlock(own.data(), piece, status);
            if (status.code < 0)
                return;
        }
    });
    return channel;
}

u32 getDefaultContinuousBufferSize(f64 rate) {
    constexpr u32 kLeast = 1000, kMost = 1'000'000;
    // 2500.2 gives 2501, 5'000'000 gives 1'000'000, and 1000 or less gives 1000, as does a NaN,
    // for which the comparison is false. The upper bound is applied before the cast, which could
    // not represent a huge rate.
    return rate > kLeast ? static_cast<u32>(std::min<f64>(std::ceil(rate), kMost)) : kLeast;
}

}  // namespace nKvScale200
