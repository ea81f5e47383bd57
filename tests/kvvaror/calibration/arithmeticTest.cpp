/*
 * Checks the arithmetic under the calibration against values worked out by hand, without a
 * simulated board. It covers means of raw samples, line and polynomial fits, the linearity table,
 * PWM ticks, the bounds for coefficients and the conversion of raw temperatures.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "kvvaror/calibration/runtimes/thermometers.h"
#include "kvvaror/calibration/tarsel/tTarselCalibrationRangeChecker.h"
#include "kvvaror/calibration/tarsel/tTarselSWCalibrationLib.h"
#include "kvvarorlp/boards/productIDs.h"

namespace nSylR100 {
namespace {

using nKvDiag100::tStatus2;

TEST(Means, TakeEachChannelInItsWidthAndSign) {
    // As 16-bit words in two channels, channel 0 holds 0xFFFF and 0xFFFD, which are -1 and -3 or
    // 65535 and 65533, and channel 1 holds 2 and 4. As 32-bit words, channel 1 is 0x0004FFFD.
    const u8 bytes[] = {0xFF, 0xFF, 0x02, 0x00, 0xFD, 0xFF, 0x04, 0x00};
    EXPECT_EQ((tInterleavedSamples{bytes, 2, 2, true}.getMean(0)), -2);
    EXPECT_EQ((tInterleavedSamples{bytes, 2, 2, false}.getMean(0)), 65534);
    EXPECT_EQ((tInterleavedSamples{bytes, 2, 4, true}.getMean(1)), 0x4FFFD);
    // The polynomial 1 + x * x applies to each sample: 2 and 4 give 5 and 17, whose mean is 11.
    // Applied to their mean of 3 it would give 10.
    const f64 onePlusSquare[] = {1, 0, 1};
    EXPECT_EQ((tInterleavedSamples{bytes, 2, 2, true}.getMean(1, onePlusSquare)), 11)
        << "not that of the mean";
}

TEST(Fits, FindTheLeastSquares) {
    // Around the means 1.5 and 4 the products sum to 9 and the squares of x to 5, so the slope is
    // 1.8 and the intercept 4 - 1.5 * 1.8 = 1.3.
    const f64 x[] = {0, 1, 2, 3}, y[] = {1, 4, 4, 7};
    EXPECT_NEAR(fitLine(x, y).slope, 1.8, 1e-12);
    EXPECT_NEAR(fitLine(x, y).intercept, 1.3, 1e-12);

    const f64 cubic[] = {3, 0.999, 7e-9, -2e-13};
    std::vector<f64> codes, values;
    for (f64 code = -30'000; code <= 30'000; code += 2'500) {
        codes.push_back(code);
        values.push_back(((cubic[3] * code + cubic[2]) * code + cubic[1]) * code + cubic[0]);
    }
    tStatus2 status;
    f64 found[4];
    fitPolynomial(codes, values, found, status);
    // Compared as ratios, since the coefficients range from 3 down to 2e-13.
    for (u32 power = 0; power < 4; ++power)
        EXPECT_NEAR(found[power] / cubic[power], 1, 1e-9);
}

TEST(LinearityTable, InterpolatesAndCarriesTheErrorOfItsEndsOn) {
    tStatus2 status;
    // Code 0 stands for 1 and code 10 for 12. Between them 5 gives 1 + 11 / 2 = 6.5; outside, the
    // error of the nearer end is added: -2 + 1 and 13 + 2.
    const tLinearityTable table{{0, 10}, {1, 12}};
    for (const auto& [code, ideal] : {std::pair{-2, -1.0}, {5, 6.5}, {10, 12}, {13, 15}})
        EXPECT_EQ(table.linearize(code, status), ideal);
    EXPECT_EQ(status.code, 0);
    table.linearize(NAN, status);
    EXPECT_EQ(status.code, kStatusCalibrationFailed);
}

TEST(PWMSetting, IsInWholeTicks) {
    // A period of 10,000 ticks: 345 of them high in the lower half, the other 9655 in the upper.
    EXPECT_EQ(tPWMSetting(3.45, 4000).getRegisterValue(), 9655u << 16 | 345);
    EXPECT_EQ(tPWMSetting(34.9, 4000).high, 3489u);  // in doubles the product is just below 3490
    // 40,000,000 / 8500 is 4705.9 and rounds to 4706. Of these 4235.4 would be high, cut to 4235,
    // so the duty to calculate with is not quite 90 percent.
    EXPECT_EQ(tPWMSetting(90, 8500).period, 4706u);
    EXPECT_EQ(tPWMSetting(90, 8500).getDuty(), 4235.0 / 4706);
}

TEST(Bounds, ExcludeThemselvesAndWhatIsNoNumber) {
    using tChecker = tTarselCalibrationRangeChecker;
    tStatus2 status;
    const auto& board = *nSylRLP100::findBoardDescriptor(nSylRLP100::nProductID::kPXIe_R754, status);
    const auto accepts = [&](f64 value, u32 index) {
        return tChecker::checkAICoefficient(value, nSylRLP100::k10V, index, board, status);
    };
    EXPECT_TRUE(accepts(0.000457, 1) && accepts(-0.39, 0));
    // The limit is 15 / 32768, which a double holds exactly, so this tests the bound itself.
    EXPECT_FALSE(accepts(0.000457763671875, 1) || accepts(-0.4, 0) || accepts(NAN, 0));
    EXPECT_TRUE(tChecker::checkAOFullScale({3276.7, 0}, 0, true, board, status));
    EXPECT_FALSE(tChecker::checkAOFullScale({3276.8, 0}, 0, true, board, status));
    EXPECT_FALSE(tChecker::checkAOFullScale({3276.7, -2}, 0, true, board, status));
    // A refused value is told by the result alone; the status stays clear.
    EXPECT_EQ(status.code, 0);
}

TEST(DigitalThermometers, ReadTwosComplement) {
    // All ones are -1 in either width: a quarter of a degree per step in ten bits, half a degree
    // in nine. 0x032 is 50 half degrees.
    EXPECT_EQ(tAD7814CalibrationTemperature().convertRaw(0x3FF), -0.25);
    EXPECT_EQ(tDS1620CalibrationTemperature().convertRaw(0x1FF), -0.5);
    EXPECT_EQ(tDS1620CalibrationTemperature().convertRaw(0x032), 25);
}

}  // namespace
}  // namespace nSylR100
