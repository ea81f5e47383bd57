/*
 * Runs one calibration of a board: it centres the input trims, gets the reference voltage and then
 * hands over to the derived class for inputs and outputs. The other methods are that class's
 * tools. selectInputs aims the shared library_ at some channels and returns the trims that go with
 * them, search finds their codes, store puts the codes in the EEPROM's cache, and loadTrims sets
 * them again from there. initialize must come first, because it supplies the runtimes, the caldacs
 * and library_.
 */
#include "kvvaror/calibration/qrt/tSylvarBoardCalibrator.h"

#include <cmath>
#include <numeric>

#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"

namespace nSylR100 {

using namespace nSylP100;

namespace {
constexpr u32 kEveryTrim[] = {kGainTrim, kFineGainTrim, kOffsetTrim, kFineOffsetTrim};
}

void tSylvarBoardCalibrator::initialize(tCalibrationRuntimes& runtimes, iCaldacRuntimeManager& caldacs) {
    runtimes_ = &runtimes;
    caldacs_ = &caldacs;
    library_.emplace(runtimes.inputs, runtimes.source, burst_);
}

void tSylvarBoardCalibrator::run(std::optional<f64> knownVolts, tStatus2& status) {
    // initialize sets all three members together, so this one test also covers caldacs_ and
    // library_.
    if (runtimes_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    tryAllocate(&status.code, [&] {
        // Four channels give 0, 1, 2, 3. The spans from getInputs point into this vector, so it
        // must not be resized while one is in use.
        inputs_.resize(runtimes_->descriptor.aiRecord->channelCount);
        std::iota(inputs_.begin(), inputs_.end(), 0);
        // The reference is measured with the trims at a known setting, whatever was loaded before.
        // Centring ignores the range, so kNoRange will do.
        centerTrims({kInputSection, inputs_, nSylRLP100::kNoRange}, status);
        const f64 reference = knownVolts ? measureReference(*knownVolts, status) : readReference(status);
        // This also catches NaN, which a plain comparison with 0 would let through.
        if (!std::isfinite(reference) || reference <= 0)
            raise(status, kStatusCalibrationFailed);
        if (knownVolts && status.code >= 0)
            writeReference(reference, status);
        calibrateInputs(reference, status);
        calibrateOutputs(status);
    });
    // Stands outside the lambda, so that a failed step does not skip it.
    finish(status);
}

// ---- Measuring

tSylvarBoardCalibrator::tTrims tSylvarBoardCalibrator::selectInputs(const tScaledRange& range,
                                                                    std::span<const u32> channels) {
    library_->select(range, channels);
    // The result borrows both arguments, so range and the channel list must outlive it.
    return {kInputSection, channels, range};
}

f64 tSylvarBoardCalibrator::getCodesPerVolt(const tScaledRange& range) const {
    const nSylRLP100::tAIRecord& inputs = *runtimes_->descriptor.aiRecord;
    // Left-justified samples fill 16 bits whatever the converter's resolution. From -10 V to 10 V,
    // 12 bits give 4096 / 20 = 204.8 codes per volt, but left-justified 65536 / 20 = 3276.8.
    const u32 bits = inputs.fifo->isLeftJustified ? std::numeric_limits<u16>::digits
                                                  : inputs.converter->parameters->resolution;
    return (u32{1} << bits) / (range.maximum.toDouble() - range.minimum.toDouble());
}

// Fails if no voltage is connected, or if it takes the untrimmed converter to the end of its range: in both
// cases the codes tell nothing.
f64 tSylvarBoardCalibrator::measureCodeWidth(const tScaledRange& range, f64 knownVolts, tStatus2& status) {
    selectInputs(range, getFirstInput());
    const f64 known = library_->measure(kPointConnector, kPointConnectorReturn, status).front();
    const f64 ground = library_->measure(kPointGround, kPointGround, status).front();
    const f64 end = range.maximum.toDouble() * getCodesPerVolt(range);
    // One converter step in sample codes. For 12 bits, left-justified, at 10 V either way, end is
    // 32768 and step 16, so a reading of 32752, the highest code, already fails.
    const f64 step = 2 * end / (u32{1} << runtimes_->descriptor.aiRecord->converter->parameters->resolution);
    if (known <= ground || known >= end - step)
        raise(status, kStatusCalibrationFailed);
    // Subtracting ground removes the offset: 5 V that reads 16400 over a ground of 16 gives 5 /
    // 16384 V per code. Equal readings have failed above and are not divided.
    return status.code >= 0 ? knownVolts / (known - ground) : 0;
}

// ---- Trims

bool tSylvarBoardCalibrator::hasTrim(u32 kind, u32 section) const {
    const nSylRLP100::tCalRecord& record = *runtimes_->descriptor.calRecord;
    // Any section but kInputSection is looked up among the output caldacs. A null map means that
    // the section has no trims.
    const nSylRLP100::tCaldacMap* const map = section == kInputSection ? record.aiCaldacs : record.aoCaldacs;
    return map != nullptr && !(*map)[kind].empty();
}

void tSylvarBoardCalibrator::setTrim(const tTrims& trims, u32 kind, u8 code, tStatus2& status) {
    for (const u32 channel : trims.channels)
        caldacs_->write({kind, trims.section, channel}, code, status);
}

void tSylvarBoardCalibrator::centerTrims(const tTrims& trims, tStatus2& status) {
    for (const u32 kind : kEveryTrim)
        if (hasTrim(kind, trims.section))
            setTrim(trims, kind, tRefactorDacCalibrator::kMiddleCode, status);
}

void tSylvarBoardCalibrator::loadTrims(const tTrims& trims, tStatus2& status) {
    for (const u32 kind : kEveryTrim) {
        if (!hasTrim(kind, trims.section))
            continue;
        for (const u32 channel : trims.channels) {
            u8 code = 0;
            // The EEPROM keeps a code for each range, while the caldac's address has no range. So
            // the trims must be loaded again when the range changes.
            runtimes_->eeprom.readCoefficient(
                tEEPROMPath::kCached, {kind, trims.section, channel, trims.range}, bytesOf(code), status);
            caldacs_->write({kind, trims.section, channel}, code, status);
        }
    }
}

std::vector<u8> tSylvarBoardCalibrator::search(const tTrims& trims, u32 kind, iInputReader& reader,
                                               f64 target, tStatus2& status) {
    return tRefactorDacCalibrator(*caldacs_).calibrateAll(kind, trims.section, trims.channels, reader, target,
                                                          status);
}

void tSylvarBoardCalibrator::store(const tTrims& trims, u32 kind, std::span<const u8> codes,
                                   tStatus2& status) {
    // Code i belongs to channel i, so there may not be more codes than channels. An empty list
    // stores nothing.
    for (std::size_t i = 0; i < codes.size(); ++i)
        runtimes_->eeprom.writeCoefficient(tEEPROMPath::kCached,
                                           {kind, trims.section, trims.channels[i], trims.range},
                                           codes.subspan(i, 1), status);
}

void tSylvarBoardCalibrator::searchAndStore(const tTrims& trims, tTrimPair pair, iInputReader& reader,
                                            f64 target, tStatus2& status) {
    // Coarse goes first, so that the fine trim deals with what remains. If the coarse search
    // fails, the fine trim is left alone.
    for (const u32 kind : {pair.coarse, pair.fine})
        if (hasTrim(kind, trims.section) && status.code >= 0)
            store(trims, kind, search(trims, kind, reader, target, status), status);
}

void tSylvarBoardCalibrator::trimInputOffsets(const tTrims& trims, tStatus2& status) {
    // With both sides at ground the ideal reading is 0. The reader measures what selectInputs
    // chose last, so trims must come from that call.
    tAORefactorInputReader ground(*library_, kPointGround, kPointGround);
    searchAndStore(trims, kOffsetTrims, ground, 0, status);
}

}  // namespace nSylR100
