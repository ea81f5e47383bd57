#include "kvvaror/calibration/tarsel/boardCalibrators.h"

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

struct tCalibrationRecipe {
    struct tStep {
        void (tTarselSWCalibrationLib::*procedure)(const tPWMSweep&, tStatus2&);
        tPWMSweep sweep;
    };

    tPWMSweep linearity;
    u32 referenceSamples;  // used to measure the reference
    std::span<const tStep> ranges;
    bool hasOwnLoopbacks;  // each output is read by the input of its number, else all by input 0
    u32 outputPoints;
};

namespace nRecipes {
namespace {

using nSylRLP100::k10V, nSylRLP100::k5V, nSylRLP100::k2V, nSylRLP100::k1V;

constexpr auto kFromReference = &tTarselSWCalibrationLib::calibrateFromReference;
constexpr auto kAmplitude = &tTarselSWCalibrationLib::measureAmplitude;
constexpr auto kRange = &tTarselSWCalibrationLib::calibrateRange;

// clang-format off
constexpr f64 kLinearityDuties[] = {
     3.45,  6.19,  9.02, 11.94, 14.95, 18.05, 21.24, 24.52, 27.89, 31.35, 34.9,  38.54, 42.27, 46.09, 50,
    53.91, 57.73, 61.46, 65.1,  68.65, 72.11, 75.48, 78.76, 81.95, 85.05, 88.06, 90.98, 93.81, 96.55};
constexpr f64 kHalf[]    = {50};
constexpr f64 k10To90[]  = {10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 65, 70, 75, 80, 85, 90};
constexpr f64 k30To70[]  = {30, 40, 50, 60, 70};
constexpr f64 k90And10[] = {90, 10}, k70And30[] = {70, 30}, k67And32[] = {67.5, 32.5},
              k58And42[] = {58, 42}, k54And46[] = {54, 46};

constexpr tCalibrationRecipe::tStep kR754Ranges[] = {
    // procedure     tap              range  hertz   duties    samples  of ground
    {kFromReference, {kPointHighPWM,   &k10V,  4'000, kHalf,    10'000, 10'000}},
    {kAmplitude,     {kPointHighPWM,   &k10V,  4'000, k10To90,  10'000}},
    {kRange,         {kPointHighPWM,   &k5V,  10'000, k30To70,   8'000,  5'000}},
    {kAmplitude,     {kPointMiddlePWM, &k5V,   4'000, k10To90,  10'000}},
    {kRange,         {kPointMiddlePWM, &k2V,  20'000, k90And10, 10'000,  5'000}},
    {kRange,         {kPointMiddlePWM, &k1V,  40'000, k67And32, 20'000,  5'000}},
};
constexpr tCalibrationRecipe::tStep kR784Ranges[] = {
    {kFromReference, {kPointHighPWM,   &k10V, 11'200, kHalf,     3'571,  5'060}},
    {kAmplitude,     {kPointHighPWM,   &k10V,  8'500, k90And10,  4'706}},
    {kRange,         {kPointHighPWM,   &k5V,  22'000, k70And30,  5'093,  5'060}},
    {kRange,         {kPointHighPWM,   &k2V,  30'000, k58And42, 13'333,  5'060}},
    {kRange,         {kPointHighPWM,   &k1V,  35'000, k54And46, 22'857,  5'060}},
};
// clang-format on

constexpr tCalibrationRecipe kR754{.linearity = {kPointHighPWM, &k10V, 4'000, kLinearityDuties, 10'000},
                                   .referenceSamples = 10'000,
                                   .ranges = kR754Ranges,
                                   .hasOwnLoopbacks = false,
                                   .outputPoints = 13};
constexpr tCalibrationRecipe kR784{.linearity = {kPointHighPWM, &k10V, 8'500, kLinearityDuties, 0},
                                   .referenceSamples = 3'571,
                                   .ranges = kR784Ranges,
                                   .hasOwnLoopbacks = true,
                                   .outputPoints = 6};

}  // namespace
}  // namespace nRecipes

tTarselSylvarBoardCalibrator::tTarselSylvarBoardCalibrator() : tTarselBoardCalibrator(&nRecipes::kR754) {}

tIsolatedTarselSylvarBoardCalibrator::tIsolatedTarselSylvarBoardCalibrator()
    : tTarselBoardCalibrator(&nRecipes::kR784) {}

void tTarselBoardCalibrator::run(std::optional<f64> referenceVolts, tStatus2& status) {
    if (recipe_ == nullptr)
        return;
    if (runtimes_ == nullptr)
        raise(status, kStatusCalibrationFailed, {"tTarselBoardCalibrator", tReportID{61}});
    tryAllocate(&status.code, [&] {
        tTarselSWCalibrationLib& library = library_.emplace(*runtimes_);
        library.calibrateLinearity(recipe_->linearity, status);
        if (referenceVolts)
            library.measureReference(*referenceVolts, recipe_->referenceSamples, status);
        else
            library.readReferenceVoltage(status);
        for (const tCalibrationRecipe::tStep& step : recipe_->ranges)
            (library.*step.procedure)(step.sweep, status);
        library.idlePWM(status);
        calibrateOutputs(status);
    });
}

void tTarselBoardCalibrator::calibrateOutputs(tStatus2& status) {
    const nSylRLP100::tAOCapabilityRecord* const outputs = runtimes_->descriptor.aoRecord;
    if (outputs == nullptr)
        return;
    if (recipe_->hasOwnLoopbacks)
        return library_->calibrateAnalogOutputs(recipe_->outputPoints, status);
    for (u32 output = 0; output < outputs->channelCount; ++output)
        library_->calibrateAnalogOutput(output, recipe_->outputPoints, status);
}

f64 tTarselBoardCalibrator::measureTemperature(tStatus2& status) {
    if (!library_)
        raise(status, kStatusCalibrationFailed);
    f64 degrees = 0;
    tryAllocate(&status.code, [&] { degrees = library_->measureBoardTemperature(status); });
    return status.code >= 0 ? degrees : 0;
}

f64 tTarselBoardCalibrator::getLastValue(tStatus2& status) {
    return library_ && status.code >= 0 ? library_->getReferenceVoltage() : 0;
}

}  // namespace nSylR100
