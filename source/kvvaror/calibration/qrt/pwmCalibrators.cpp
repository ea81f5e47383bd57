/*
 * Calibrates the inputs of boards that have a PWM source, range by range as a recipe lists them.
 * For each range calibrateInputs finds the PWM's amplitude or keeps the last one, centers the
 * trims, and then trims gains before offsets. trimGains compares the measured width of a code with
 * the ideal one. The reference voltage that starts the chain is kept in the EEPROM's cache and can
 * be measured anew against known volts.
 */
#include "kvvaror/calibration/qrt/pwmCalibrators.h"

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"
#include "kvvarorlp/values/checkedConversion.h"

namespace nSylR100 {

using namespace nSylP100;

struct tPWMRecipe {
    // How the volts at the PWM's tap are found.
    enum tAmplitude { kByReference, kByRangeBefore, kAsBefore };

    // The first range of a recipe must be kByReference, because until then there is neither an
    // amplitude nor a range before. kAsBefore is right only if the tap stays the same.
    struct tRange {
        const nSylRLP100::tScaledRange* range;
        tAmplitude amplitude;
        tDutySweep duties;
    };

    u32 divisor, samples;
    std::span<const tRange> ranges;  // the widest first
};

namespace nPWMRecipes {
namespace {

using namespace nSylRLP100;
using enum tPWMRecipe::tAmplitude;

// clang-format off
constexpr tPWMRecipe::tRange kR753Ranges[] = {
    // range   amplitude        tap              start step points wait
    {&k10V,    kByReference,   {kPointHighPWM,   10,   10,  9,     300}},
    {&k5V,     kAsBefore,      {kPointHighPWM,   30,    5,  9,     300}},
    {&k2500mV, kByRangeBefore, {kPointMiddlePWM, 10,   10,  9,     300}},
    {&k1250mV, kAsBefore,      {kPointMiddlePWM, 30,    5,  9,     300}},
};
// Five points from 5 in steps of 20 end at 85.
constexpr tPWMRecipe::tRange kR773Ranges[] = {
    {&k5V,     kByReference,   {kPointHighPWM,    5,   20,  5,     100}},
};
// clang-format on

constexpr tPWMRecipe kR753{.divisor = 41, .samples = 20'000, .ranges = kR753Ranges};
constexpr tPWMRecipe kR773{.divisor = 83, .samples = 32'000, .ranges = kR773Ranges};

}  // namespace
}  // namespace nPWMRecipes

tR753_R763BoardCalibrator::tR753_R763BoardCalibrator() : tPWMCalibrator(nPWMRecipes::kR753) {}
tR773Calibrator::tR773Calibrator() : tPWMCalibrator(nPWMRecipes::kR773) {}

tPWMCalibrator::tPWMCalibrator(const tPWMRecipe& recipe)
    : tSylvarBoardCalibrator(recipe.divisor, recipe.samples), recipe_(recipe) {}

// ---- The reference

f64 tPWMCalibrator::readReference(tStatus2& status) {
    f32 stored = 0;
    runtimes_->eeprom.readFixedItem(tEEPROMPath::kCached, kReferenceVoltageItem, bytesOf(stored), status);
    return stored;
}

void tPWMCalibrator::writeReference(f64 volts, tStatus2& status) {
    // Stored as a four-byte float, so about seven significant digits survive.
    const f32 stored = static_cast<f32>(volts);
    runtimes_->eeprom.writeFixedItem(tEEPROMPath::kCached, kReferenceVoltageItem, bytesOf(stored), status);
}

f64 tPWMCalibrator::measureReference(f64 knownVolts, tStatus2& status) {
    library_->idle(status);
    const f64 width = measureCodeWidth(*recipe_.ranges.front().range, knownVolts, status);
    const f64 reference = library_->measure(kPointReference, kPointGround, status).front();
    // Subtracting the ground reading removes the offset in codes: (30,050 - 50) * 0.0001 V gives 3
    // V.
    return (reference - library_->measure(kPointGround, kPointGround, status).front()) * width;
}

// ---- The inputs

void tPWMCalibrator::calibrateInputs(f64 referenceVolts, tStatus2& status) {
    f64 amplitude = 0;
    const tScaledRange* before = nullptr;
    for (const auto& [range, source, duties] : recipe_.ranges) {
        if (source == tPWMRecipe::kByReference) {
            selectInputs(*range, getFirstInput());
            amplitude = library_->measureGain(duties.tap, referenceVolts, status);
        } else if (source == tPWMRecipe::kByRangeBefore) {  // while the trims of that range are still set
            selectInputs(*before, getFirstInput());
            // Codes per percent over codes per volt are volts per percent: 160 / 3,200 = 0.05.
            // This carries the accuracy of the range just trimmed over to a new tap.
            amplitude = library_->measureRawGain(duties.tap, status) / getCodesPerVolt(*before);
        }
        const tTrims inputs = selectInputs(*range, getInputs());
        // trimGains computes the coarse code as a distance from the middle, so the trims must
        // stand there when it measures.
        centerTrims(inputs, status);
        trimGains(inputs, duties, amplitude, status);
        trimInputOffsets(inputs, status);
        before = range;
    }
}

// If the board has a fine gain trim, the coarse one is computed from a single sweep. A code that does not fit
// into a byte wraps around, and then the search of the fine trim fails, because its target is out of reach.
void tPWMCalibrator::trimGains(const tTrims& inputs, const tDutySweep& duties, f64 amplitude,
                               tStatus2& status) {
    constexpr f64 kStepsPerGain = 12'800;
    const f64 idealWidth = 1 / getCodesPerVolt(inputs.range);
    tAORefactorCalPWMGainReader widthError(*library_, duties, amplitude, idealWidth);
    if (!hasTrim(kFineGainTrim, kInputSection))
        return searchAndStore(inputs, kGainTrims, widthError, 0, status);

    const tReadings errors = widthError.readMany(status);
    std::vector<u8> codes;
    for (const u32 channel : inputs.channels) {
        // A code that is 0.5% too wide gives 12,800 * 0.005 = 64 steps below the middle. A reading
        // of 0 makes the error infinite, which no i32 can hold, so the calibration fails.
        const std::optional<i32> code = nSylRLP100::tryToInteger<i32>(
            tRefactorDacCalibrator::kMiddleCode - kStepsPerGain * errors[channel] / idealWidth);
        if (!code)
            return raise(status, kStatusCalibrationFailed);
        codes.push_back(static_cast<u8>(*code));
        caldacs_->write({kGainTrim, kInputSection, channel}, codes.back(), status);
    }
    store(inputs, kGainTrim, codes, status);
    // Searched with the coarse codes already written, because the fine trim only has to remove
    // what they leave. The target is 0, since the reader gives the distance from the ideal width.
    store(inputs, kFineGainTrim, search(inputs, kFineGainTrim, widthError, 0, status), status);
}

}  // namespace nSylR100
