/*
 * Converts thresholds from user units to volts and on to DAC codes, then back again, so that the
 * attributes show what the hardware achieves. The constructor works out which volts the codes can
 * reach, and both compute methods check requests against these limits. Direction is followed all
 * the way, since a scale with a negative slope or an inverted comparator swaps above with below
 * and top with bottom. The object keeps references to its record, signal and source name, so it
 * must not outlive them.
 */
#include "kvvarox/triggers/tThresholdConverter.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "kvvarorlp/values/checkedConversion.h"

namespace nSylX100 {

using nSylRLP100::tAnalogTriggerRecord;

namespace {

// Adding a half before the conversion to an integer rounds to the nearest code: 2252.8 becomes
// 2253.3 and then 2253.
u16 toThresholdCode(f64 value) {
    return nSylRLP100::clampToInteger<u16>(value + 0.5);
}

}  // namespace

// codeRange_ is computed from codeCount_, so codeCount_ must stay declared before it in the class.
// Inverted codes are expressed by a range that runs downwards, which spares the later mappings a
// special case.
tThresholdConverter::tThresholdConverter(const tAnalogTriggerRecord& record,
                                         iAnalogTriggerCalibrationDataRetriever* retriever,
                                         const tAnalogTriggerSourceInfo& source, const tName& sourceName,
                                         tStatus2& status)
    : record_(record),
      retriever_(retriever),
      source_(source),
      sourceName_(sourceName),
      codeCount_(1u << record.resolution),
      codeRange_(record.hasInvertedCodes ? tRange(codeCount_, 0) : tRange(0, codeCount_)) {
    // The last code is one less than the count, so one end of the range is out of reach. With 12
    // bits on -10 to 10 V, code 4095 stands for 9.9951 V; with inverted codes it is the low end
    // that is missed, at -9.9951 V.
    const f64 first = mapBetweenRanges(0, codeRange_, source.range, status);
    const f64 last = mapBetweenRanges(codeCount_ - 1, codeRange_, source.range, status);
    lowest_ = std::min(first, last);
    highest_ = std::max(first, last);
    // Written as a negation so that a NaN limit is refused as well as an empty or reversed range.
    if (!(source.range.getLow(status) < source.range.getHigh(status)))
        raise(status, kStatusInconsistent);
}

tThresholdConverter::tLevelCodes tThresholdConverter::computeLevelCodes(bool isAbove, tAttribute<f64>& level,
                                                                        tAttribute<f64>& hysteresis,
                                                                        tStatus2& status) const {
    constexpr f64 kHysteresisTolerance = 1e-6;
    const f64 high = source_.range.getHigh(status);
    const tRange span = record_.hasSymmetricRange ? source_.range : tRange(-high, high);

    // Each reversal flips the direction once. If the user's value is -2 times the volts, above 4
    // means below -2 V; a comparator that starts inverted turns this into above again, in codes.
    u32 isScaleReversed = 0;
    const f64 levelVolts = toUsableVolts(level, &isScaleReversed, status);
    const bool isAboveInVolts = isAbove != (isScaleReversed != 0);
    const bool isAboveInCodes = isAboveInVolts != record_.startsInverted;
    const tThreshold fires = toDacCode(levelVolts, span, isAboveInCodes, status);
    const f64 achievedLevel = source_.fromVolts(fires.volts, nullptr, status);
    level.setCoercedValue(achievedLevel, status);

    // The signal must come back to this point before the trigger can fire again.
    const f64 wanted = level.getUserValue(), distance = std::max(hysteresis.getUserValue(), 0.0);
    const f64 pointVolts = toVolts(isAbove ? wanted - distance : wanted + distance, nullptr, status);
    // toVolts returns 0 for a failed status, and that must not be judged as a rearming point.
    if (status.code < 0)
        return {};
    // Only the end towards which the hysteresis reaches needs a check, as the level itself has
    // been checked already.
    if (!(isAboveInVolts ? lessOrApproxEqualTol(lowest_, pointVolts, kHysteresisTolerance)
                         : lessOrApproxEqualTol(pointVolts, highest_, kHysteresisTolerance))) {
        // The limit is reported as a distance, as the user entered it: for above 2 with a usable
        // low end of -10, the hysteresis may be 0 to 12.
        const tRange usable = getUsableInUserUnits(nullptr, status);
        const f64 room = isAbove ? wanted - usable.getLow(status) : usable.getHigh(status) - wanted;
        reportLevelOutOfRange(hysteresis, {0.0, room}, status);
    }
    const tThreshold rearms = toDacCode(pointVolts, span, !isAboveInCodes, status);

    // Positive if the rearming point lies on the proper side of the level. Less than one code step
    // counts as no hysteresis: with 12 bits on -10 to 10 V a step is 4.88 mV, so 1 mV below a
    // level of 0 V rounds to the same code 2048, and 0 is written back.
    const f64 achievedVolts = isAboveInVolts ? fires.volts - rearms.volts : rearms.volts - fires.volts;
    const bool hasHysteresis = lessOrApproxEqualTol(span.getSpan(status) / codeCount_, achievedVolts);
    hysteresis.setCoercedValue(
        hasHysteresis ? std::abs(achievedLevel - source_.fromVolts(rearms.volts, nullptr, status)) : 0.0,
        status);
    return {isAboveInCodes, fires.code, rearms.code, hasHysteresis};
}

tThresholdConverter::tWindowCodes tThresholdConverter::computeWindowCodes(tAttribute<f64>& top,
                                                                          tAttribute<f64>& bottom,
                                                                          tStatus2& status) const {
    if (!(top.getUserValue() > bottom.getUserValue()))
        raise(status, kStatusMaximumNotAboveMinimum, tReport().attribute(top).attribute(bottom));
    u32 isScaleReversed = 0;
    const f64 topVolts = toUsableVolts(top, &isScaleReversed, status);
    const f64 bottomVolts = toUsableVolts(bottom, nullptr, status);
    // When exchanged, the top of the window is the lower threshold for the comparator, so it is
    // converted for the lower DAC and returned as the lower code.
    const bool isExchanged = (isScaleReversed != 0) != record_.startsInverted;

    const tThreshold ofTop = toDacCode(topVolts, source_.range, !isExchanged, status);
    const tThreshold ofBottom = toDacCode(bottomVolts, source_.range, isExchanged, status);
    top.setCoercedValue(source_.fromVolts(ofTop.volts, nullptr, status), status);
    bottom.setCoercedValue(source_.fromVolts(ofBottom.volts, nullptr, status), status);
    return isExchanged ? tWindowCodes{true, ofBottom.code, ofTop.code}
                       : tWindowCodes{false, ofTop.code, ofBottom.code};
}

// Returns NaN for a value that the channel's scale refuses, because the caller can say more about it.
f64 tThresholdConverter::toVolts(f64 value, u32* reversed, tStatus2& status) const {
    if (status.code < 0)
        return 0;
    // A separate status keeps the scale's refusal out of the caller's; other errors and warnings
    // are merged below.
    tStatus2 own;
    const f64 volts = source_.toVolts(value, reversed, own);
    if (own.code == kStatusValueOutOfRange)
        return std::numeric_limits<f64>::quiet_NaN();
    status.mergeStatus(own);
    return volts;
}

f64 tThresholdConverter::toUsableVolts(const tAttribute<f64>& level, u32* reversed, tStatus2& status) const {
    const f64 volts = toVolts(level.getUserValue(), reversed, status);
    // The negated test also catches the NaN from toVolts. The volts are returned even when
    // refused, so callers must go by the status.
    if (status.code >= 0 && !(volts >= lowest_ && volts <= highest_))
        reportLevelOutOfRange(level, getUsableInUserUnits(nullptr, status), status);
    return volts;
}

tThresholdConverter::tThreshold tThresholdConverter::toDacCode(f64 volts, const tRange& span, bool isUpper,
                                                               tStatus2& status) const {
    // The volts of the rounded code are kept with it: 1 V with 12 bits on -10 to 10 V gives code
    // 2253, which stands for 1.00098 V.
    const u16 code = toThresholdCode(mapBetweenRanges(volts, span, codeRange_, status));
    const tThreshold nearest{code, mapBetweenRanges(code, codeRange_, span, status)};
    return record_.kind == tAnalogTriggerRecord::kCoarseFineDACs
               ? twoDacCode(nearest, volts, span, isUpper, status)
               : nearest;
}

// The fine DAC makes up for the coarse one's step and for the errors that calibration has found. It rests in
// the middle of its range, and a higher code raises the threshold. Errors beyond its range come of damaged
// constants, and count as none.
tThresholdConverter::tThreshold tThresholdConverter::twoDacCode(const tThreshold& coarse, f64 volts,
                                                                const tRange& span, bool isUpper,
                                                                tStatus2& status) const {
    using tRetriever = iAnalogTriggerCalibrationDataRetriever;
    constexpr f64 kRestCode = 128, kFineSpanPerVolt = 0.8, kVoltsPerCodeAndSpan = 0.001171775;
    if (retriever_ == nullptr || source_.inputRange == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return {};
    const u32 dac = isUpper ? tRetriever::kUpperDAC : tRetriever::kLowerDAC;
    const f64 gain = retriever_->getGain(*source_.inputRange, source_.channelIndex, dac, status);
    const f64 offset = retriever_->getOffset(*source_.inputRange, source_.channelIndex, dac, status);
    const f64 high = span.getHigh(status);
    const f64 step = toThresholdCode(high * kFineSpanPerVolt) * kVoltsPerCodeAndSpan;
    // The worst error, at full scale, must fit into half the fine DAC's range. A NaN gain or
    // offset fails the comparison too, and the conversion goes on uncorrected with a warning.
    const bool isPlausible = std::abs(gain - 1.0) * high + std::abs(offset) <= kRestCode * step;
    if (!isPlausible)  // or not even numbers
        raise(status, kWarningInputCalibrationInvalid);
    const f64 error = isPlausible ? (gain - 1.0) * volts + offset : 0;
    // For 1 V with 8 coarse bits on -10 to 10 V and no error, the coarse code is 141, or 1.015625
    // V. The step is 8 * 0.001171775 = 0.0093742 V, so the fine code is 126, the combined code 141
    // * 256 + 126 = 36222, and the volts achieved are 0.99688.
    const u8 fine = nSylRLP100::clampToInteger<u8>(kRestCode - (error - (volts - coarse.volts)) / step + 0.5);
    return {static_cast<u16>(coarse.code << 8 | fine), error - (kRestCode - fine) * step + coarse.volts};
}

// A reversed scale maps the lowest volts to the highest user value, hence the sorting.
tRange tThresholdConverter::getUsableInUserUnits(u32* reversed, tStatus2& status) const {
    const f64 one = source_.fromVolts(lowest_, reversed, status);
    const f64 other = source_.fromVolts(highest_, nullptr, status);
    return {std::min(one, other), std::max(one, other)};
}

void tThresholdConverter::reportLevelOutOfRange(const tAttribute<f64>& attribute, const tRange& allowed,
                                                tStatus2& status) const {
    const f64 requested = attribute.getUserValue();
    // For a channel, the limits are first verified against its scaling. `allowed` comes from the
    // caller because it may be a distance, as for hysteresis, so the usable range is computed here
    // just for the reversal flag.
    if (source_.channel != nullptr) {
        u32 isScaleReversed = 0;
        getUsableInUserUnits(&isScaleReversed, status);
        tScalingChannelExpert::verifyScaledLimits(
            attribute, requested, allowed, source_.channel->findTaskChannel(status), {lowest_, highest_},
            isScaleReversed != 0, tScalingChannelExpert::tDirection::kInput, status);
    }
    raise(status, kStatusValueOutOfRange,
          tReport()
              .outsideRange(attribute.getID(), requested, allowed.getLow(status), allowed.getHigh(status))
              .channel(sourceName_));
}

}  // namespace nSylX100
