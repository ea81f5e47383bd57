/*
 * Checks the arithmetic on numbers stored as a mantissa and a power of ten, and on the ranges and
 * probes made from them. The first tests compare and convert such values, the tolerance test pins
 * down how much error a comparison forgives, and the last two use both ideas to judge how well a
 * range fits a signal. Failures are reported through a status, while the returned value falls back
 * to false or 0.
 */
#include "kvvarorlp/values/scaledNumber.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "kvvarorlp/statusHelpers.h"
#include "kvvarorlp/values/tolerance.h"

using namespace nSylRLP100;

TEST(scaledNumber, rangesAreEqualByValue) {
    constexpr tScaledRange kHalf{{-500, -3}, {500, -3}}, kHalfInMicrovolts{{-500'000, -6}, {500'000, -6}};
    constexpr tScaledRange kHalfAmpere{{-500, -3, kAmperes}, {500, -3, kAmperes}};
    constexpr tScaledRange kTenths{{-5, -1}, {5, -1}}, kHuge{{-5, 30'000}, {5, 30'000}};
    tStatus2 status;
    EXPECT_TRUE(rangesEqual(&k500mV, &kHalf, status));
    EXPECT_TRUE(rangesEqual(&kHalfInMicrovolts, &kHalf, status));
    // Equal numbers in different units are different ranges. That, like a null range against a
    // real one, is a plain "no" and leaves the status at 0.
    EXPECT_FALSE(rangesEqual(&kHalfAmpere, &kHalf, status));
    EXPECT_FALSE(rangesEqual(&k5V, &k10V, status));
    EXPECT_FALSE(rangesEqual(nullptr, &k10V, status));
    EXPECT_EQ(status.code, 0);
    // Exponents such as -1 and 30000 can't be compared and give an error, even though 5 times
    // 10^-1 would be 0.5.
    for (const tScaledRange* range : {&kTenths, &kHuge}) {
        tStatus2 misfit;
        EXPECT_FALSE(rangesEqual(range, &kHalf, misfit));
        EXPECT_EQ(misfit.code, kStatusInconsistent);
    }
}

TEST(scaledNumber, becomesADouble) {
    EXPECT_DOUBLE_EQ((tScaledNumber{7, -3}).toDouble(), 0.007);
    EXPECT_DOUBLE_EQ((tScaledNumber{-25, 6}).toDouble(), -25e6);
    // The exponent -1 is not applied here: the result is 7, not 0.7.
    EXPECT_EQ((tScaledNumber{7, -1}).toDouble(), 7.0);

    tStatus2 status;
    EXPECT_EQ(k10V.width(status), 20.0);
    EXPECT_EQ(status.code, 0);
    // A range whose end lies below its start has width 0 and sets the error. That error then makes
    // the next call return 0 too, although k10V measured 20 before.
    EXPECT_EQ((tScaledRange{{1}, {0}}).width(status), 0);
    EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_EQ(k10V.width(status), 0);

    constexpr tScaledRange kPositive{{0}, {10}};
    // The limits give way by a small tolerance: 5e-8 outside still counts as inside, 1e-4 does
    // not.
    EXPECT_TRUE(kPositive.contains(10.00000005));
    EXPECT_TRUE(kPositive.contains(-0.00000005));
    EXPECT_FALSE(kPositive.contains(10.0001));
    EXPECT_FALSE(kPositive.contains(std::numeric_limits<f64>::quiet_NaN()));
}

TEST(scaledNumber, kindedValuesAreEqualByKindAndValue) {
    tStatus2 status;
    EXPECT_TRUE(equalKindedValue({2, {1}}, {2, {1000, -3}}, status));
    EXPECT_FALSE(equalKindedValue({2, {1}}, {1, {1}}, status));
    EXPECT_FALSE(equalKindedValue({2, {1}}, {2, {2}}, status));
}

TEST(tolerance, anErrorBelowItIsForgiven) {
    constexpr f64 kInfinity = std::numeric_limits<f64>::infinity();
    EXPECT_TRUE(approximatelyEqual(1.0, 1.0 + 5e-8));
    EXPECT_FALSE(approximatelyEqual(0.0, 1e-7));
    // Infinity minus infinity is NaN, so a test on the difference alone would fail here.
    EXPECT_TRUE(approximatelyEqual(kInfinity, kInfinity, 0));
    EXPECT_TRUE(lessOrApproxEqualTol(1.0005, 1.0, 1e-3));
    EXPECT_FALSE(lessOrApproxEqualTol(1.0005, 1.0, 1e-4));
    // Mirror image of the check above: 0.9995 is 0.0005 below 1, which counts as less at tolerance
    // 1e-4 but not at 1e-3.
    EXPECT_FALSE(definitelyLess(0.9995, 1.0, 1e-3));
    EXPECT_TRUE(definitelyLess(0.9995, 1.0, 1e-4));
    const f64 nan = std::nan("");
    EXPECT_FALSE(approximatelyEqual(nan, nan) || lessOrApproxEqualTol(nan, 1) || definitelyLess(1, nan));
}

TEST(rangeProbe, measuresHowMuchOfARangeIsUsed) {
    tStatus2 status;
    // k5V spans 10, so 1e-15 uses 1e-16 of it and the probe from -1 to 1 uses 2 / 10 = 0.2.
    EXPECT_DOUBLE_EQ((tRangeProbe{0, 1e-15}).spanFraction(k5V, status), 1e-16);
    EXPECT_EQ((tRangeProbe{-1, 1}).spanFraction(k5V, status), 0.2);
    EXPECT_EQ((tRangeProbe{-1, 1, kAmperes}).spanFraction(k5V, status), 0);
    // A probe reaching past the range scores 0 without an error; a reversed probe, further down,
    // is an error.
    EXPECT_EQ((tRangeProbe{-1, 6}).spanFraction(k5V, status), 0);
    EXPECT_EQ((tRangeProbe{0, 0}).spanFraction(kNoRange, status), 0);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ((tRangeProbe{1, 0}).spanFraction(k5V, status), 0);
    EXPECT_EQ(status.code, kStatusInconsistent);
}

TEST(rangeProbe, sortsRangesByFit) {
    constexpr tScaledRange kPositive{{0}, {1}}, kWidePositive{{0}, {10}};
    std::vector<const tScaledRange*> ranges{&kPositive, &k1V, &kWidePositive, &k10V, &k200mV};
    std::ranges::sort(ranges, [](auto* a, auto* b) { return tRangeProbe{0, 1e-15}.orderByFit(a, b); });
    // Ranges reaching below zero come before the purely positive ones, and within each kind the
    // wide come before the narrow, so the best fit for this tiny positive probe stands last.
    EXPECT_EQ(ranges, (std::vector<const tScaledRange*>{&k10V, &k1V, &k200mV, &kWidePositive, &kPositive}));

    constexpr tRangeProbe kHalf{-0.5, 0.5};  // what is too narrow comes first
    EXPECT_TRUE(kHalf.fitsTighter(&k200mV, &k10V));
    // True means that the second range is the tighter fit: the probe uses 1/20 of k10V but 1/2 of
    // k1V.
    EXPECT_TRUE(kHalf.fitsTighter(&k10V, &k1V));
    EXPECT_FALSE(kHalf.fitsTighter(&k1V, &k10V));
    EXPECT_FALSE(kHalf.fitsTighter(nullptr, &k1V));
    EXPECT_FALSE(kHalf.orderByFit(&k1V, nullptr));
}
