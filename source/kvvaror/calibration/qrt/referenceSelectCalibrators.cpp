/*
 * Calibrates boards whose source puts so many 200ths of the reference on the inputs, each board
 * following its own recipe. The reference is either measured against known volts or read back from
 * the EEPROM, and then gives the number of codes that one step should make in each range. The gain
 * trims of the inputs are searched for that number, then the offset trims, and last the offsets
 * under a filter. The outputs depend on this, because input 0 reads them with its new trims.
 */
#include "kvvaror/calibration/qrt/referenceSelectCalibrators.h"

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"
#include "kvvarorlp/values/checkedConversion.h"

namespace nSylR100 {

using namespace nSylP100;
using nSylRLP100::k10V, nSylRLP100::k200mV;

struct tReferenceSelectRecipe {
    // Where the offset trim stands while a gain is read. At its lowest, the converter reaches beyond the
    // upper end of its range.
    enum tOffset { kCentered, kLowest, kNulled };
    enum tChannels { kAllAtOnce, kOneByOne };

    // How the gain of a range is read: with `points`, by a sweep in steps of `code`; without, at `code` and
    // at 0.
    struct tRange {
        const nSylRLP100::tScaledRange* range;
        u32 code, points;
        u32 wait;  // milliseconds before each of the two
        tChannels channels;
        tOffset offset = kCentered;

        // The sweep reader is given no `wait`, so rows with `points` hold 0 there. Both readers
        // have to report codes for one step of the source, because calibrateInputs() holds either
        // of them against the same target.
        std::unique_ptr<iInputReader> makeReader(tAORefactorSoftwareCalibrationLibrary& library) const {
            if (points != 0)
                return std::make_unique<tR745GainReader>(library, code, points);
            return std::make_unique<tR745_50GainReader>(library, code, wait);
        }
    };

    tRange reference;  // used to measure the reference
    std::span<const tRange> ranges;
    i32 outputCode;   // this and its negative...
    f64 outputSwing;  // ...lie so many codes of an input apart
    bool trimsOutputOffsetFirst = false;
    u32 lastWait = 0;  // milliseconds
};

namespace nSelectRecipes {
namespace {

using namespace nSylRLP100;
using tRecipe = tReferenceSelectRecipe;
using enum tRecipe::tChannels;
using enum tRecipe::tOffset;

// clang-format off
constexpr tRecipe::tRange kR74xRanges[] = {
    // range  code  points wait
    {&k10V,   200,  0,     250,  kOneByOne},
    {&k5V,    160,  0,     250,  kOneByOne},
    {&k2V,     64,  0,     250,  kOneByOne},
    {&k1V,     32,  0,     250,  kOneByOne},
    {&k500mV,  16,  0,     250,  kOneByOne},
    {&k200mV,   6,  0,     250,  kOneByOne},
};
// A sweep ends at (points - 1) * code, and 200 is the whole reference. At +-2 V it ends at 18 * 4
// = 72, or 1.8 V of a 5 V reference; at +-200 mV it ends at 7, or 0.175 V. At +-5 V it ends at 20
// * 10 = 200, the very end of the range, which is why that row needs kLowest.
constexpr tRecipe::tRange kR745Ranges[] = {
    {&k10V,    10,  21,    0,    kAllAtOnce},
    {&k5V,     10,  21,    0,    kAllAtOnce, kLowest},
    {&k2V,      4,  19,    0,    kAllAtOnce},
    {&k1V,      2,  20,    0,    kAllAtOnce},
    {&k500mV,   2,  10,    0,    kAllAtOnce},
    {&k200mV,   1,  8,     0,    kAllAtOnce},
    {&k50V,   200,  0,     100,  kOneByOne},
    {&k20V,   200,  0,     100,  kOneByOne},
};
// Of a 5 V reference, code 160 is 4 V and code 64 is 1.6 V, four fifths of their ranges. For +-20
// V and +-50 V even the whole reference covers only a small part.
constexpr tRecipe::tRange kR750Ranges[] = {
    {&k10V,   200,  0,     300,  kAllAtOnce},
    {&k5V,    160,  0,     300,  kAllAtOnce},
    {&k2V,     64,  0,     300,  kAllAtOnce},
    {&k1V,     32,  0,     300,  kAllAtOnce},
    {&k500mV,  16,  0,     300,  kAllAtOnce},
    {&k200mV,   6,  0,     300,  kAllAtOnce},
    {&k50V,   200,  0,     100,  kOneByOne},
    {&k20V,   200,  0,     100,  kOneByOne},
};
// clang-format on

constexpr tRecipe kR74x{.reference = {&k10V, 200, 0, 250, kOneByOne, kNulled},
                        .ranges = kR74xRanges,
                        .outputCode = 32112,
                        .outputSwing = 4014,
                        .trimsOutputOffsetFirst = true};
constexpr tRecipe kR745{.reference = {&k5V, 10, 21, 0, kOneByOne, kLowest},
                        .ranges = kR745Ranges,
                        .outputCode = 1995,
                        .outputSwing = 3990,
                        .lastWait = 500};
// The outputs swing over 2 * 32112 = 64224 of their codes. Here the input is to see the same
// number, while kR74x expects 64224 / 16 = 4014, so there one input code spans 16 output codes.
constexpr tRecipe kR750{.reference = {&k10V, 200, 0, 250, kOneByOne},
                        .ranges = kR750Ranges,
                        .outputCode = 32112,
                        .outputSwing = 64224,
                        .lastWait = 500};

constexpr u32 kDivisor = 41, kSamples = 20'000;

// The reference is stored as how far it is from its nominal volts, in parts of a code at +-10 V.
constexpr f64 kNominalVolts = 5, kPartsOfCode = 256;

}  // namespace
}  // namespace nSelectRecipes

tR7xxNoPellumBoardCalibrator::tR7xxNoPellumBoardCalibrator()
    : tReferenceSelectCalibrator(nSelectRecipes::kR74x) {}
tR745BoardCalibrator::tR745BoardCalibrator() : tReferenceSelectCalibrator(nSelectRecipes::kR745) {}
tR750BoardCalibrator::tR750BoardCalibrator() : tReferenceSelectCalibrator(nSelectRecipes::kR750) {}

// Only a reference to the recipe is kept, so a recipe must outlive its calibrator. Those above are
// constants at namespace scope and do.
tReferenceSelectCalibrator::tReferenceSelectCalibrator(const tReferenceSelectRecipe& recipe)
    : tSylvarBoardCalibrator(nSelectRecipes::kDivisor, nSelectRecipes::kSamples), recipe_(recipe) {}

// ---- The reference

f64 tReferenceSelectCalibrator::readReference(tStatus2& status) {
    using namespace nSelectRecipes;
    // 0 stands for exactly 5 V, and the sign tells on which side of it the reference lies.
    i16 stored = 0;
    runtimes_->eeprom.readFixedItem(tEEPROMPath::kCached, kReferenceVoltageItem, bytesOf(stored), status);
    return kNominalVolts + stored / kPartsOfCode / getCodesPerVolt(k10V);
}

void tReferenceSelectCalibrator::writeReference(f64 volts, tStatus2& status) {
    using namespace nSelectRecipes;
    // At 3276.8 codes per volt, 5.001 V becomes 0.001 * 3276.8 * 256, about 839. An i16 holds up
    // to 128 codes to either side, here about 39 mV; a reference further off is an error and
    // leaves the stored item alone.
    std::optional<i16> stored =
        nSylRLP100::tryToInteger<i16>((volts - kNominalVolts) * getCodesPerVolt(k10V) * kPartsOfCode);
    if (!stored)
        return raise(status, kStatusCalibrationFailed);
    runtimes_->eeprom.writeFixedItem(tEEPROMPath::kCached, kReferenceVoltageItem, bytesOf(*stored), status);
}

f64 tReferenceSelectCalibrator::measureReference(f64 knownVolts, tStatus2& status) {
    constexpr u32 kTrimsWait = 500;
    const tReferenceSelectRecipe::tRange& row = recipe_.reference;
    const tTrims input = selectInputs(*row.range, getFirstInput());
    waitMilliseconds(kTrimsWait, status);
    tAORefactorInputReader ground(*library_, kPointGround, kPointGround);
    // The offset trim is placed before the code width is measured, so that width and gain are read
    // with the trim in the same position. For kCentered neither branch runs.
    if (row.offset == tReferenceSelectRecipe::kNulled)
        search(input, kOffsetTrim, ground, 0, status);
    else if (row.offset == tReferenceSelectRecipe::kLowest)
        setTrim(input, kOffsetTrim, 0, status);
    const f64 width = measureCodeWidth(*row.range, knownVolts, status);
    return row.makeReader(*library_)->readMany(status).front() * library_->kWholeReference * width;
}

// ---- The inputs

void tReferenceSelectCalibrator::calibrateInputs(f64 referenceVolts, tStatus2& status) {
    for (const tReferenceSelectRecipe::tRange& row : recipe_.ranges) {
        const std::unique_ptr<iInputReader> gain = row.makeReader(*library_);
        // The codes that one step must make once the gain is right: 5 V / 200 * 3276.8 codes per
        // volt = 81.92.
        const f64 target = referenceVolts / library_->kWholeReference * getCodesPerVolt(*row.range);
        // With kOneByOne each search handles a single channel, otherwise one search handles them
        // all. If there are no inputs, the loop below ends before its step of 0 could matter.
        const std::size_t atOnce = row.channels == tReferenceSelectRecipe::kOneByOne ? 1 : getInputs().size();
        for (std::size_t first = 0; first < getInputs().size() && status.code >= 0; first += atOnce) {
            const tTrims inputs = selectInputs(*row.range, getInputs().subspan(first, atOnce));
            centerTrims(inputs, status);
            if (row.offset == tReferenceSelectRecipe::kLowest)
                setTrim(inputs, kOffsetTrim, 0, status);
            // The gain is a slope or a difference, in which a constant offset cancels, so it can
            // be searched while the offset is still wrong. The offsets follow, since kLowest has
            // moved them away on purpose.
            searchAndStore(inputs, kGainTrims, *gain, target, status);
            trimInputOffsets(inputs, status);
        }
    }
    trimFilterOffsets(status);
}

// The driver uses only the difference between this trim and the coarse offset trim without a filter. So all
// other trims are set as they were when the latter was searched.
void tReferenceSelectCalibrator::trimFilterOffsets(tStatus2& status) {
    // Entry 0 belongs to filter 1 and entry 1 to filter 2, because filter 0 means none. A board
    // with fewer filters gets fewer trims, and filters beyond the second get none.
    constexpr u32 kKinds[] = {kMode1OffsetTrim, kMode2OffsetTrim};
    const std::size_t filters = runtimes_->descriptor.aiRecord->converter->frontEnd->filterCutoffs.size();
    const tTrims inputs = selectInputs(k10V, getInputs());
    loadTrims(inputs, status);
    for (u32 index = 0; index < std::min(filters, std::size(kKinds)); ++index) {
        tAORefactorInputReader ground(*library_, kPointGround, kPointGround, index + 1);
        // The search moves the coarse offset trim, but its result is stored under the kind that
        // belongs to the filter. The stored coarse offset therefore stays as it was.
        store(inputs, kKinds[index], search(inputs, kOffsetTrim, ground, 0, status), status);
    }
}

// ---- The outputs. Input 0 reads them with the trims just found, which no task would load yet

void tReferenceSelectCalibrator::calibrateOutputs(tStatus2& status) {
    for (u32 channel = 0; channel < runtimes_->descriptor.aoRecord->channelCount; ++channel) {
        // The span points at the loop variable, so `output` must not be kept beyond this pass.
        const tTrims output{kOutputSection, {&channel, 1}, k10V};
        centerTrims(output, status);
        // Both trims start from the middle, and the recipe decides which is searched first. The
        // second search then runs with the first result in place.
        if (recipe_.trimsOutputOffsetFirst)
            trimOutputOffset(output, status);
        trimOutputGain(output, status);
        if (!recipe_.trimsOutputOffsetFirst)
            trimOutputOffset(output, status);
    }
}

void tReferenceSelectCalibrator::trimOutputGain(const tTrims& output, tStatus2& status) {
    // Each of the two output searches loads the trims of input 0 for its own range. They use
    // different ranges, so neither can rely on what the other has loaded.
    loadTrims(selectInputs(k10V, getFirstInput()), status);
    tAORefactorAOGainReader swing(*library_, runtimes_->outputs, output.channels.front(), recipe_.outputCode);
    searchAndStore(output, kGainTrims, swing, recipe_.outputSwing, status);
}

void tReferenceSelectCalibrator::trimOutputOffset(const tTrims& output, tStatus2& status) {
    const u32 channel = output.channels.front();
    // The output must stand at code 0 before the search, which looks for the trim at which its
    // level against the output ground reads 0. The +-200 mV range is 50 times narrower than +-10 V
    // and shows a much smaller remainder.
    runtimes_->outputs.writeCode(channel, 0, status);
    loadTrims(selectInputs(k200mV, getFirstInput()), status);
    tAORefactorInputReader level(*library_, kPointOutput0 + static_cast<i32>(channel), kPointOutputGround);
    searchAndStore(output, kOffsetTrims, level, 0, status);
}

void tReferenceSelectCalibrator::finish(tStatus2& status) {
    // Each output has a status of its own, so that a failure at one does not keep the others from
    // being set to 0.
    for (u32 channel = 0; channel < runtimes_->descriptor.aoRecord->channelCount; ++channel)
        runMerged(status, [&](tStatus2& own) { runtimes_->outputs.writeCode(channel, 0, own); });
    if (recipe_.lastWait != 0)
        waitMilliseconds(recipe_.lastWait, status);
}

}  // namespace nSylR100
