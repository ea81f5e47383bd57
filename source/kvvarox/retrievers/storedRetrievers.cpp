/*
 * Turns stored calibration constants into the coefficients that scale samples and trigger levels.
 * Initialization copies the constants into memory once, and later calls look them up by range and
 * channel. For inputs and outputs, constants outside the board's limits give way to nominal ones
 * with a warning instead of an error. Simulated devices answer from the limits or with a fixed
 * line. An output's getCoefficients also notes whether its range is uncalibrated; getOffset and
 * getGain depend on that note and must follow it.
 */
#include "kvvarox/retrievers/storedRetrievers.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "kvvaror/configurationStore.h"
#include "kvvarorlp/boards/boardLookups.h"

namespace nSylX100 {

using nSylR100::findCalibrationData;
using nSylRLP100::tCalLimits;

namespace {

// The positions of offset and gain, both in the limits and in a polynomial.
constexpr u32 kOffsetIndex = 0, kGainIndex = 1;

// The first call, with no buffer, asks for the size; the second must deliver exactly that many
// bytes. An empty store gives kStatusNoStoredCalibration, which the trigger's initialize tells
// apart from other failures.
std::vector<u8> readCalibrationData(const IkelmObjectEZPtr& data, tStatus2& status) {
    const u32 size = data.readBytes(0, nullptr, status);
    if (size == 0)
        raise(status, kStatusNoStoredCalibration);
    std::vector<u8> bytes;
    tryAllocate(&status.code, [&] { bytes.resize(size); });
    if (data.readBytes(size, bytes.data(), status) != size)
        raise(status, kStatusCalibrationFailed);
    return bytes;
}

// The span is empty on failure, so callers test the status before they index it.
template <class Entry>
std::span<const tCalLimits> getLimitsOf(const Entry* entry, tStatus2& status) {
    if (entry == nullptr)
        raise(status, kStatusInconsistent);
    return status.code >= 0 ? entry->limits : std::span<const tCalLimits>();
}

// Replaces an offset or gain that is outside its limits, or is not a number, by the nominal one. Returns
// whether it has replaced one.
bool replaceByNominal(std::span<f64> polynomial, std::span<const tCalLimits> limits) {
    bool isReplaced = false;
    for (const u32 i : {kOffsetIndex, kGainIndex}) {
        // NaN fails both comparisons and so reaches the replacement; a test for "below or above"
        // would let it pass. Each coefficient is judged alone.
        if (polynomial[i] >= limits[i].lower && polynomial[i] <= limits[i].upper)
            continue;
        polynomial[i] = limits[i].nominal;
        isReplaced = true;
    }
    return isReplaced;
}

void appendTo(std::vector<f64>& coefficients, std::span<const f64> polynomial, tStatus2& status) {
    tryAllocate(&status.code,
                [&] { coefficients.insert(coefficients.end(), polynomial.begin(), polynomial.end()); });
}

}  // namespace

// ---- The newer boards' image

void tTarselSylvarCalibrationImage::initialize(const IkelmObjectEZPtr& device, const tBoardDescriptor& board,
                                               tStatus2& status) {
    if (board_ != nullptr)
        raise(status, kStatusNotSupported);
    if (status.code < 0)
        return;
    // Set before anything below can fail, so an image takes one initialize only, and even a failed
    // one cannot be repeated.
    board_ = &board;
    map_.setAreaRelative(false);
    isSimulated_ = device.getU32Property(nKelm100::kIsSimulated, status) != 0;
    if (isSimulated_)
        return;

    std::vector<u8> bytes = readCalibrationData(findCalibrationData(device, status), status);
    const u32 descriptorSize = map_.getLayoutDescriptorSize();
    if (bytes.size() < descriptorSize)
        raise(status, kStatusCalibrationFailed);
    map_.setLayoutDescriptor(bytes, status);
    // The area's size is known only once the map has its layout descriptor, hence a second length
    // check. With a 16-byte descriptor and a 512-byte area at least 528 bytes are needed, and
    // area_ gets bytes 16 to 527.
    const u32 areaSize = map_.getArea(nSylP100::kSelfCalibrationArea).size;
    if (bytes.size() < descriptorSize + areaSize)
        raise(status, kStatusCalibrationFailed);
    tryAllocate(&status.code, [&] {
        area_.assign(bytes.begin() + descriptorSize, bytes.begin() + descriptorSize + areaSize);
    });
}

const nSylRLP100::tCalRanges* tTarselSylvarCalibrationImage::getLimits() const {
    return board_ != nullptr && board_->calRecord != nullptr ? board_->calRecord->ranges : nullptr;
}

f64 tTarselSylvarCalibrationImage::read(const nSylP100::tCalibrationItem& item, tStatus2& status) const {
    const nSylP100::tEEPROMPlace place = map_.getCalibrationItem(item, status);
    f32 value = 0;
    if (place.size != sizeof value || !place.liesWithin(area_.size()))
        raise(status, kStatusCalibrationFailed);
    if (status.code >= 0)
        std::memcpy(&value, &area_[place.address], sizeof value);
    return value;
}

// ---- Their inputs

void tTarselSylvarAICalibrationDataRetriever::initialize(IkelmObjectEZPtr device,
                                                         const tBoardDescriptor& board, tStatus2& status) {
    image_.initialize(device, board, status);
}

void tTarselSylvarAICalibrationDataRetriever::getCoefficients(std::vector<f64>& coefficients,
                                                              const tScaledRange& range, u32,
                                                              const tName& physicalChannel,
                                                              tStatus2& status) {
    using namespace nSylP100;
    const auto limits =
        getLimitsOf(nSylRLP100::findCalRangeEntry(image_.getLimits(), &range, status), status);
    if (status.code < 0)
        return;
    if (image_.isSimulated()) {
        // The middle of the limits stands for the constant, so gain limits of 0.9 and 1.1 give
        // 1.0. This polynomial has two terms, not four.
        const auto middle = [&](u32 i) { return (limits[i].upper + limits[i].lower) / 2; };
        return appendTo(coefficients, std::array{middle(kOffsetIndex), middle(kGainIndex)}, status);
    }

    constexpr u32 kRangeEntry = 0, kLinearityEntry = 1;
    // A name that ends in no digits, or in too many, selects channel 0.
    const u32 channel =
        channelNumberFromName(physicalChannel.str(), status).value_or(tChannelNumber{}).number;
    const auto read = [&](u32 kind, u32 mode) {
        return image_.read({kind, kInputSection, channel, range, mode}, status);
    };
    const f64 offset = read(kCoefficient0, kRangeEntry), gain = read(kCoefficient1, kRangeEntry);
    // The linearity polynomial comes first and the range's line is applied to its result, so gain
    // multiplies all four terms and offset joins only the constant. With offset 0.5, gain 2 and
    // linearity terms 0.1, 1, 0, 0 the result is 0.7, 2, 0, 0.
    std::array polynomial{
        read(kCoefficient0, kLinearityEntry) * gain + offset, read(kCoefficient1, kLinearityEntry) * gain,
        read(kCoefficient2, kLinearityEntry) * gain, read(kCoefficient3, kLinearityEntry) * gain};
    if (isUsersOffset_)
        polynomial[kOffsetIndex] = offset_;

    const std::span<f64> bend = std::span(polynomial).subspan(kGainIndex + 1);
    // replaceByNominal has to stay first: it repairs the line, and after a non-finite bend the ||
    // would skip it. The bend has no limits and need only be finite, but it is dropped as well
    // when the line it was scaled with is replaced.
    if (replaceByNominal(polynomial, limits) ||
        !std::ranges::all_of(bend, [](f64 c) { return std::isfinite(c); })) {
        std::ranges::fill(bend, 0.0);
        raise(status, kWarningInputCalibrationInvalid);
    }
    appendTo(coefficients, polynomial, status);
}

// ---- Their outputs

void tTarselSylvarAOCalibrationDataRetriever::initialize(IkelmObjectEZPtr device,
                                                         const tBoardDescriptor& board, tStatus2& status) {
    image_.initialize(device, board, status);
}

f64 tTarselSylvarAOCalibrationDataRetriever::getOffset(tStatus2& status) {
    // Gain 100, offset 5 and reference 2 give -195, so 3 volts become code 105, which is 100 * (3
    // - 2) + 5. In a calibrated range the polynomial has already converted, and offset 0 with gain
    // 1 changes nothing.
    return status.code >= 0 && isUncalibratedRange_ ? offset_ - reference_ * gain_ : 0;
}

f64 tTarselSylvarAOCalibrationDataRetriever::getGain(tStatus2& status) {
    return status.code < 0 ? 0 : isUncalibratedRange_ ? gain_ : 1;
}

void tTarselSylvarAOCalibrationDataRetriever::getCoefficients(std::vector<f64>& coefficients, i32 rangeID,
                                                              u32 channel, tStatus2& status) {
    constexpr i32 kUncalibratedRanges[]{2, 3, 4, 8, 9, 10, 11};
    if (status.code < 0)
        return;
    isUncalibratedRange_ = std::ranges::count(kUncalibratedRanges, rangeID) != 0;
    appendTo(coefficients, isUncalibratedRange_ ? std::array{0.0, 1.0} : findLine(rangeID, channel, status),
             status);
}

std::array<f64, 2> tTarselSylvarAOCalibrationDataRetriever::findLine(i32 rangeID, u32 channel,
                                                                     tStatus2& status) const {
    using namespace nSylP100;
    using tNamedRange = std::pair<i32, tScaledRange>;
    constexpr tNamedRange kRanges[]{
        {0, nSylRLP100::k10V}, {1, nSylRLP100::k5V}, {5, nSylRLP100::k2V}, {6, nSylRLP100::k1V}};
    const tNamedRange* named = std::ranges::find(kRanges, rangeID, &tNamedRange::first);
    // For a simulated device named may be the end, as that path returns before reading it. On a
    // real device an ID in neither list, such as 7, fails.
    if (named == std::end(kRanges) && !image_.isSimulated())
        raise(status, kStatusCalibrationFailed);
    const auto limits =
        getLimitsOf(nSylRLP100::findCalRangeEntryById(image_.getLimits(), rangeID, status), status);
    if (status.code < 0)
        return {};
    if (image_.isSimulated())
        return {limits[kOffsetIndex].nominal, limits[kGainIndex].nominal};

    std::array line{image_.read({kCoefficient0, kOutputSection, channel, named->second}, status),
                    image_.read({kCoefficient1, kOutputSection, channel, named->second}, status)};
    // The limits apply to the offset as stored, so this check comes before the shift by the
    // reference.
    if (replaceByNominal(line, limits))
        raise(status, kWarningOutputCalibrationInvalid);
    line[kOffsetIndex] -= line[kGainIndex] * reference_;
    return line;
}

// ---- The older boards' analog trigger

namespace {
// The stored table follows this order and findLine uses the position as an index, so a reordered
// list would pick the wrong constants.
constexpr const tScaledRange* kTriggerRanges[]{&nSylRLP100::k10V, &nSylRLP100::k5V, &nSylRLP100::k2500mV,
                                               &nSylRLP100::k1250mV};
constexpr u32 kTriggerDACs = 2;
}  // namespace

void tR753_R763AnalogTriggerCalibrationDataRetriever::initialize(IkelmObjectEZPtr device,
                                                                 const tBoardDescriptor& board,
                                                                 tStatus2& status) {
    const IkelmObjectEZPtr data = findCalibrationData(device, status);
    isSimulated_ = device.getU32Property(nKelm100::kIsSimulated, status) != 0;
    if (status.code < 0 || isSimulated_)
        return;

    const std::size_t count = std::size(kTriggerRanges) * board.aiRecord->channelCount * kTriggerDACs;
    // NaN marks lines that were never filled, which is what callers get when no calibration is
    // stored. 4 ranges, 16 channels and 2 DACs make 128 lines.
    if (!tryAllocate(&status.code, [&] { lines_.assign(count, {NAN, NAN}); }))
        return;
    channelCount_ = board.aiRecord->channelCount;

    // A separate status lets missing constants be dropped here while other read errors still merge
    // into the caller's.
    tStatus2 own;
    const std::vector<u8> bytes = readCalibrationData(data, own);
    // Without constants the start of the board has failed. Its pools tell a task why, so it must reach them.
    if (own.code == kStatusNoStoredCalibration)
        return;
    if (bytes.size() < count * sizeof(tLine))
        raise(own, kStatusCalibrationFailed);
    if (own.code >= 0)
        std::memcpy(lines_.data(), bytes.data(), count * sizeof(tLine));
    status.mergeStatus(own);
}

auto tR753_R763AnalogTriggerCalibrationDataRetriever::findLine(const tScaledRange& range, u32 channel,
                                                               u32 dac, tStatus2& status) const -> tLine {
    if (!isSimulated_ && channel >= channelCount_)
        raise(status, kStatusNoSuchItem);
    if (status.code < 0)
        return {};
    if (isSimulated_)
        return {1, 0};
    // Within a channel the upper DAC's line comes first. With 16 channels, the 5 V range (i = 1)
    // and channel 3, the upper DAC is at (16 + 3) * 2 = 38 and the lower at 39.
    for (u32 i = 0; i < std::size(kTriggerRanges); ++i)
        if (nSylRLP100::rangesEqual(kTriggerRanges[i], &range, status))
            return lines_[(i * channelCount_ + channel) * kTriggerDACs + (dac == kLowerDAC ? 1 : 0)];
    return {};
}

f64 tR753_R763AnalogTriggerCalibrationDataRetriever::getGain(const tScaledRange& range, u32 channel, u32 dac,
                                                             tStatus2& status) {
    return findLine(range, channel, dac, status).gain;
}

f64 tR753_R763AnalogTriggerCalibrationDataRetriever::getOffset(const tScaledRange& range, u32 channel,
                                                               u32 dac, tStatus2& status) {
    return findLine(range, channel, dac, status).offset;
}

}  // namespace nSylX100
