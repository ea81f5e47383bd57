/*
 * Checks the expressions that turn samples in a frame of bytes into scaled values and scaled
 * values into bytes. They are linked by pointers into chains: an output expression hands its
 * result on to the next, an input expression asks the one before it. A data specification is the
 * end that touches the bytes, and a missing link shows up as an error during evaluation.
 */
#include "kvtaskp/scaling.h"

#include <gtest/gtest.h>

#include <cmath>

namespace nKvScale200 {
namespace {

using nKvDiag100::tStatus2;

TEST(Scaling, EachFormatRoundsSaturatesAndComesBack) {
    // Halves round away from zero, as -2.5 to -3, and what does not fit stops at the nearest end,
    // as 300 at 255.
    struct {
        u32 format;
        f64 written, read;
    } const cases[]{
        {kFormatU8, 300, 255},         {kFormatU8, -3, 0},
        {kFormatI8, -2.5, -3},         {kFormatU16, 40000.5, 40001},
        {kFormatI16, 1e9, 32767},      {kFormatI16, -HUGE_VAL, -32768},
        {kFormatU32, 5e9, 4294967295}, {kFormatI32, -70000.4, -70000},
    };
    for (const auto& [format, written, read] : cases) {
        tStatus2 status;
        tOutputDataSpecification output;
        tInputDataSpecification input;
        for (tDataSpecification* data : std::initializer_list<tDataSpecification*>{&output, &input}) {
            data->setDataFormat(format, status);
            data->setByteOffset(1, status);
        }
        std::array<u8, 6> frame{9, 9, 9, 9, 9, 9};
        output.evaluate(written, frame, status);
        EXPECT_EQ(input.evaluate(frame, status), read);
        // The shift gives the width of the sample, 1, 2 or 4 bytes, so this adds the bytes just
        // before and after it. Both must still be 9; for four bytes the second is frame[5], the
        // last.
        EXPECT_EQ(frame[0] + frame[1 + (1 << (format - 1) / 2)], 18);
        EXPECT_EQ(status.code, 0);
    }
}

TEST(Scaling, ASampleBeyondItsFrameAndAMissingLinkAreErrors) {
    std::array<u8, 3> frame{};
    // The default format takes two bytes, so offset 2 runs one past the frame. The largest offset
    // plus 2 would wrap round to 1 in 32 bits and seem to fit.
    for (const u32 offset : {2u, 0xFFFFFFFFu}) {
        tStatus2 status;
        tInputDataSpecification data;
        data.setByteOffset(offset, status);
        data.evaluate(frame, status);
        EXPECT_EQ(status.code, kStatusInconsistent);
    }
    // Each expression gets its own status, so that the error of the first cannot pass for one of
    // the second.
    tStatus2 input, output;
    tInputLinearScaleExpression().evaluate(frame, input);
    tOutputPolynomialScaleExpression().evaluate(1, frame, output);
    EXPECT_EQ(std::pair(input.code, output.code), std::pair(kStatusObjectMissing, kStatusObjectMissing));
}

TEST(Scaling, PolynomialsOfEveryDegreeTakeBlocksOfFrames) {
    struct tFirstByte : iInputExpression {
        f64 evaluate(std::span<const u8> frame, tStatus2&) const override { return frame[0]; }
    } const firstByte;
    std::vector<u8> frames(2 * 700);
    for (std::size_t index = 0; index < 700; ++index)
        frames[2 * index] = index % 7;

    tStatus2 status;
    std::vector<f64> coefficients;
    // The coefficients grow from none to 1, 2, 3, 4, 5, and none must give 0. With 1, 2, 3 a byte
    // of 2 gives 1 + 4 + 12 = 17; such small integers are exact, so the results can be compared
    // for equality.
    for (u32 degree = 0; degree < 6; coefficients.push_back(++degree)) {
        tInputPolynomialScaleExpression polynomial;
        polynomial.setInputPtr(&firstByte, status);
        polynomial.setScalingValues(coefficients, status);
        // A channel without an expression still has its column in the values, filled with NaN.
        const iInputExpression* const channels[]{nullptr, &polynomial};
        std::vector<f64> values(2 * 700);
        evaluateFrames(channels, {frames.data(), 2, 700}, values.data(), status);
        for (std::size_t index = 0; index < 700; ++index) {
            f64 sum = 0;
            for (u32 power = 0; power < coefficients.size(); ++power)
                sum += coefficients[power] * std::pow(index % 7, power);
            ASSERT_TRUE(std::isnan(values[2 * index]));
            ASSERT_EQ(values[2 * index + 1], sum);
        }
    }
}

TEST(Scaling, AValueBetweenTheTwoLimitsMovesToTheCoercedOne) {
    tStatus2 status;
    tOutputLimitVerifyingExpression limits;
    tOutputDataSpecification data;
    limits.setScaledLimits(0, 100, status);
    limits.setCoercedScaledLimits(10, 90, status);
    limits.setOutputPtr(&data, status);
    std::array<u8, 2> frame{};
    for (const auto& [value, code] : {std::pair(0, 10), {50, 50}, {100, 90}, {101, 90}}) {
        // Looks at the cases before this one: 0 and 100 move to 10 and 90 without an error, and
        // only 101, beyond the outer limits, raises one.
        EXPECT_EQ(status.code, 0);
        limits.evaluate(value, frame, status);
        EXPECT_EQ(frame[0], code);
    }
    EXPECT_EQ(status.code, kStatusValueOutOfRange);
}

TEST(Scaling, AContinuousBufferHoldsOneSecond) {
    // One second of samples, rounded up, but at least 1000 and at most a million; a NaN rate gets
    // the minimum.
    for (const auto& [rate, size] :
         {std::pair(10.0, 1000u), {std::nan(""), 1000u}, {1234.1, 1235u}, {HUGE_VAL, 1'000'000u}})
        EXPECT_EQ(getDefaultContinuousBufferSize(rate), size);
}

}  // namespace
}  // namespace nKvScale200
