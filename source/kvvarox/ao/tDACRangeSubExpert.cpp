/*
 * Finds a reference voltage, an offset and a polarity for one DAC channel so that its range holds
 * the limits the user wants. Starting at verify, old coercions are dropped, then resolveDACRange
 * applies what the user has said about the DAC, and one of four functions chooses what is still
 * open. The limits are then fitted to the voltages reached and checked against the user's
 * settings. The steps pass their results on through isBipolar_ and the coerced values of the
 * attributes, so their order matters.
 */
#include "kvvarox/ao/tDACRangeSubExpert.h"

#include <algorithm>
#include <cmath>

#include "kvvarox/rangeDescriptions.h"

namespace nSylX100 {

namespace {

// The first of these references or offsets whose range, as `rangeOf` tells it, holds what is wanted.
template <class RangeOf>
std::optional<f64> findFirstFit(std::span<const f64> voltages, const tRange& wanted, RangeOf rangeOf) {
    // The order of the list decides, not the width of the range: with ±5 and ±10 to choose from,
    // limits of -4 and 4 get whichever comes first. The tolerance keeps rounding errors in the
    // limits from ruling out a range that fits.
    for (const f64 volts : voltages)
        if (rangeOf(volts).containsWithin(wanted, nSylRLP100::kUsualTolerance))
            return volts;
    return std::nullopt;
}

bool isGiven(const tAttributeBase& attribute) {
    // Tells the user's own values from derived ones. The choices and checks below depend on this
    // difference even after values have been coerced.
    return attribute.getState() == kStateUserSet;
}

tConflicts& addRequested(tConflicts& report, const tAttribute<f64>& attribute) {
    // Names the value as the user wrote it, since the coerced one may already differ. The report
    // is returned so that calls can be nested.
    return report.addConflict(attribute.getID(), attribute.getUserValue());
}

void refuseTogether(const tAttribute<f64>& first, const tAttribute<f64>& second, tStatus2& status) {
    tConflicts report;
    raise(status, kStatusValueOutOfRange, addRequested(addRequested(report, first), second));
}

// Taking a span lets callers pass a single voltage as a pointer and a length of 1.
void refuseAllBut(std::span<const f64> allowed, const tAttribute<f64>& attribute, tStatus2& status) {
    raise(status, kStatusValueOutOfRange,
          tDiscreteRangeErrorDescription(attribute.getUserValue(), attribute.getID(), allowed));
}

}  // namespace

tDACRangeSubExpert::tDACRangeSubExpert(const tAOBoard* device, u32 channel)
    : reference(tDACSourceSubExpert::kReference, device, channel),
      offset(tDACSourceSubExpert::kOffset, device, channel),
      device_(device) {}

void tDACRangeSubExpert::verify(tScalingChannelExpert& channel, tStatus2& status) {
    if (status.code < 0)
        return;
    // Values derived by an earlier run must not influence this one, which has to start from what
    // the user has set.
    for (tAttribute<f64>* attribute : {&minimum, &maximum, &rangeLow, &rangeHigh})
        attribute->forgetCoercion(status);
    isBipolar_ = true;
    // Both ranges stay empty if verifyOutputRange leaves early, so no result of an earlier run
    // remains.
    dacRange_ = outputRange_ = {};
    reference.resolveTerminal(status);
    offset.resolveTerminal(status);
    verifyOutputRange(channel, status);
}

// ---- What the user has said about the DAC itself

// Applies what the user has said about the DAC's reference and range. Returns whether that settles the
// reference.
bool tDACRangeSubExpert::resolveDACRange(tStatus2& status) {
    // Read before it is known whether the user has given them. Each branch below uses just the
    // ends that its condition has found to be given.
    const f64 low = rangeLow.getUserValue(), high = rangeHigh.getUserValue();
    const nSylRLP100::tAOFixedRangeRecord* const fixed = getFixedRange();
    const nSylRLP100::tVoltageSpan& unipolar = getRecord().unipolarRange;
    // The low end mirrors the reference: wanting -4 to 4 with references of 5 and 10 gives a
    // reference of 5 and a low end of -5. It is set after chooseReferenceFor, which sets the low
    // end too.
    const auto chooseBipolar = [&](const tRange& wanted) {
        chooseReferenceFor(wanted, status);
        rangeLow.setCoercedValue(-reference.value.getCoercedValue(), status);
    };
    // Must be set before the branches, because chooseReferenceFor passes it on to setRange.
    isBipolar_ = !asksForUnipolar();

    // A given reference comes first, and the given ends of the range have to fit it. Without one,
    // the reference is derived from the ends.
    if (isGiven(reference.value)) {
        const f64 volts = reference.coerceValue(status);
        fitHighEndToReference(volts, status);
        if (isGiven(rangeLow))
            fitLowEndToReference(volts, status);
    } else if (isGiven(rangeHigh) && asksForUnipolar()) {
        if (fixed != nullptr)
            takeFixedRange({fixed->low, fixed->high}, {low, high}, status);
        else
            chooseReferenceFor({low, high}, status);
    } else if (isGiven(rangeHigh) && isGiven(rangeLow)) {
        // The user wants a low end other than the unipolar one, which a fixed range does not
        // offer, so the error names the unipolar low end as the only choice.
        if (fixed != nullptr)
            refuseAllBut({&unipolar.low, 1}, rangeLow, status);
        else
            chooseBipolar({low, high});
    } else if (isGiven(rangeHigh)) {
        if (fixed != nullptr)
            takeFixedRange({unipolar.low, unipolar.high}, {unipolar.low, high}, status);
        else
            chooseReferenceFor({unipolar.low, high}, status);
    } else if (isGiven(rangeLow) && !asksForUnipolar()) {
        // With just the low end given, the range is taken as symmetric: -5 asks for -5 to 5.
        chooseBipolar({low, -low});
    } else {
        // Also reached when the user has given nothing but a unipolar low end. That leaves the
        // reference open, but isBipolar_ is already false and limits the later choice.
        return false;
    }
    return true;
}

void tDACRangeSubExpert::fitHighEndToReference(f64 volts, tStatus2& status) {
    const nSylRLP100::tAOFixedRangeRecord* const fixed = getFixedRange();
    const f64 high = rangeHigh.getUserValue();
    // Without a fixed range and with a reference of 10, a high end of 12 is refused and one of 5
    // becomes 10. A fixed range sets its own high end whatever the reference is.
    if (isGiven(rangeHigh) && fixed != nullptr && high > fixed->high)
        refuseAllBut({&fixed->high, 1}, rangeHigh, status);
    else if (isGiven(rangeHigh) && fixed == nullptr && definitelyLess(volts, high))
        refuseTogether(rangeHigh, reference.value, status);
    else if (!isGiven(rangeHigh) || fixed != nullptr || definitelyLess(high, volts))
        rangeHigh.setCoercedValue(getFixedHighOr(volts), status);
}

void tDACRangeSubExpert::fitLowEndToReference(f64 volts, tStatus2& status) {
    const nSylRLP100::tAOFixedRangeRecord* const fixed = getFixedRange();
    const f64 low = rangeLow.getUserValue();
    // With a reference of 10 and no fixed range, a low end of -12 is out of reach and refused,
    // while one of -5 is moved out to -10.
    const bool isReached = fixed != nullptr ? fixed->low <= low : lessOrApproxEqualTol(-volts, low);
    if (!isReached && !asksForUnipolar())
        refuseTogether(rangeLow, reference.value, status);
    else if (definitelyLess(-volts, low))
        rangeLow.setCoercedValue(getFixedLowOr(-volts), status);
}

// The high end is the one refused, since callers take the low end from the unipolar range or have
// checked it against that. On success the range takes the fixed high end, together with the
// board's first internal reference.
void tDACRangeSubExpert::takeFixedRange(const tRange& available, const tRange& wanted, tStatus2& status) {
    if (!available.contains(wanted))
        return refuseAllBut({&getFixedRange()->high, 1}, rangeHigh, status);
    setRange(kUnipolar, rangeLow.getCoercedValue(), getFixedRange()->high,
             reference.getInternalVoltages().front(), status);
}

void tDACRangeSubExpert::chooseReferenceFor(const tRange& wanted, tStatus2& status) {
    const std::span<const f64> references = reference.getInternalVoltages();
    // Tests the symmetric range of each reference, for unipolar wishes too. Wanting 0 to 7 with
    // references of 5 and 10 gives 10, which becomes the high end as well. The low end and the
    // polarity stay as they are.
    if (const auto volts = findFirstFit(references, wanted, [](f64 v) { return tRange(-v, v); }))
        setRange(isBipolar_, rangeLow.getCoercedValue(), *volts, *volts, status);
    else
        refuseAllBut(references, reference.value, status);
}

// ---- What follows from the limits

void tDACRangeSubExpert::verifyOutputRange(tScalingChannelExpert& channel, tStatus2& status) {
    // Called for more than its answer: it also sets the polarity and the ends of the range that
    // the choices below read.
    const bool hasReference = resolveDACRange(status), hasOffset = isGiven(offset.value);
    if (hasOffset)
        offset.coerceValue(status);

    const nSylRLP100::tAOCapabilityRecord& record = getRecord();
    // The outermost voltages allowed for the limits. An external reference has its own range;
    // otherwise an enabled fixed range goes before the general one.
    const f64 lowest = reference.isExternal() ? record.externalRange.low : getFixedLowOr(record.range.low);
    const f64 highest =
        reference.isExternal() ? record.externalRange.high : getFixedHighOr(record.range.high);
    constexpr auto kOutput = tScalingChannelExpert::tDirection::kOutput;
    channel.coerceScaledLimits(maximum, {lowest, highest}, kAOMinimum, kOutput, status);
    channel.coerceScaledLimits(minimum, {lowest, highest}, kAOMaximum, kOutput, status);
    if (status.code < 0)
        return;

    // Which function runs depends on which of reference and offset is settled already; each one
    // fills in just what is missing.
    const std::optional<tRange> reach = hasReference && hasOffset ? choosePolarity(status)
                                        : hasOffset               ? chooseReference(status)
                                        : hasReference            ? chooseOffset(status)
                                                                  : chooseReferenceAndOffset(status);
    // Of the four, chooseReference alone can answer with nothing. The DAC's and the output range
    // then stay empty, as verify has left them.
    if (!reach)
        return;
    offset.resolveVoltage(status);
    reference.resolveVoltage(status);

    const f64 low = reach->getLow(status), high = reach->getHigh(status);
    // If the reach starts at 0 and the user wants -1, the minimum becomes 0. If the reach goes
    // below the board's lowest voltage, that voltage is used. The maximum is treated in the same
    // way below.
    if (low > minimum.getUserValue() || low < lowest)
        minimum.setCoercedValue(std::max(low, lowest), status);
    if (high < maximum.getUserValue() || high > highest)
        maximum.setCoercedValue(std::min(high, highest), status);
    checkAgainstReference(status);
    checkAgainstRange(status);
    // Fitting can turn the limits round: wanting 6 to 8 with a reach of 0 to 5 lowers the maximum
    // to 5, below the minimum of 6. Equal limits pass. The report shows the values as requested,
    // not these.
    if (maximum.getCoercedValue() < minimum.getCoercedValue()) {
        tConflicts report;
        addRequested(addRequested(addRequested(report, maximum), minimum), offset.value);
        return raise(status, kStatusMaximumNotAboveMinimum, report);
    }
    const nSylRLP100::tAOFixedRangeRecord* const fixed = getFixedRange();
    // The DAC's range is what the hardware spans with its offset, and the output range is the part
    // that the limits leave.
    dacRange_ = fixed != nullptr ? tRange(fixed->low, fixed->high) : getOffsetRange();
    outputRange_ = {minimum.getCoercedValue(), maximum.getCoercedValue()};
}

// Each of these four answers the voltages that the DAC reaches with its choice.

tRange tDACRangeSubExpert::choosePolarity(tStatus2& status) {
    const f64 shift = offset.value.getCoercedValue(), volts = reference.value.getCoercedValue();
    const tRange unipolar(shift + getUnipolarLow(), shift + volts);
    // A low end from the user has already settled the polarity in resolveDACRange. Otherwise
    // unipolar is preferred: with a reference of 10 and no offset, limits of 2 and 8 give 0 to 10,
    // while -3 and 3 give -10 to 10.
    if (!isGiven(rangeLow)) {
        isBipolar_ = !(getRecord().isUnipolarCapable &&
                       unipolar.containsWithin(getRequest(), nSylRLP100::kUsualTolerance));
        rangeLow.setCoercedValue(isBipolar_ ? -volts : getUnipolarLow(), status);
    }
    return isBipolar_ ? tRange(shift - volts, shift + volts) : unipolar;
}

// None when a unipolar range was asked for and none holds the limits.
std::optional<tRange> tDACRangeSubExpert::chooseReference(tStatus2& status) {
    const f64 shift = offset.value.getCoercedValue(), unipolarLow = getUnipolarLow();
    const nSylRLP100::tVoltageSpan& bounds = getRecord().offsetBounds;
    const tRange possible(isBipolar_ ? bounds.low : shift + unipolarLow, getFixedHighOr(bounds.high));
    if (possible.excludes(minimum.getUserValue() - offset.value.getUserValue()) ||
        possible.excludes(maximum.getUserValue() - offset.value.getUserValue())) {
        // Another reference is suggested only where an external one can be connected.
        raise(status,
              reference.getExternalSources().empty() ? kStatusLimitsNeedOtherOffset
                                                     : kStatusLimitsNeedOtherOffsetOrReference,
              addRequested(addLimits(tConflicts()), offset.value));
        return std::nullopt;
    }

    const std::span<const f64> references = reference.getInternalVoltages();
    // The range is laid around the offset. With an offset of 5, references of 5 and 10 and limits
    // of 2 and 8, no unipolar range starts low enough, but 5 - 5 to 5 + 5 holds them, so the
    // bipolar search finds 5.
    const auto unipolar =
        findFirstFit(references, getRequest(), [&](f64 v) { return tRange(shift + unipolarLow, shift + v); });
    const auto bipolar =
        findFirstFit(references, getRequest(), [&](f64 v) { return tRange(shift - v, shift + v); });
    const f64 last = references.back();
    // A unipolar fit wins even if a bipolar one exists, because the same reference spans half the
    // voltage and so gives finer steps.
    if (getRecord().isUnipolarCapable && unipolar) {
        setRange(kUnipolar, unipolarLow, *unipolar, *unipolar, status);
    } else if (!isBipolar_) {
        setRange(kUnipolar, unipolarLow, last, last, status);
        return std::nullopt;
    } else if (bipolar) {
        setRange(kBipolar, -*bipolar, *bipolar, *bipolar, status);
    } else {
        // Nothing holds the limits, so the last reference is taken without an error here.
        // verifyOutputRange then narrows the limits to what is reached.
        setRange(kBipolar, getFixedLowOr(-last), getFixedHighOr(last), last, status);
    }
    return getOffsetRange();
}

// An offset that the user has not asked for is never applied: needing one is an error.
tRange tDACRangeSubExpert::chooseOffset(tStatus2& status) {
    const std::span<const f64> offsets = offset.getInternalVoltages();
    // Already coerced, since this function runs only after resolveDACRange has settled the
    // reference and with it the high end.
    const f64 high = rangeHigh.getCoercedValue();
    const auto findOffset = [&](f64 low) {
        return findFirstFit(offsets, getRequest(), [&](f64 o) { return tRange(low + o, high + o); });
    };
    // The polarity is open only if the user has not given a low end and the board can do both. A
    // board without unipolar output becomes bipolar right below.
    const bool mayBeUnipolar = !isGiven(rangeLow) && getRecord().isUnipolarCapable;
    if (!isGiven(rangeLow) && !mayBeUnipolar) {
        rangeLow.setCoercedValue(getFixedLowOr(-reference.value.getCoercedValue()), status);
        isBipolar_ = true;
    }

    // Unipolar is tried first; if no offset makes it fit, the bipolar range gets its turn.
    std::optional<f64> needed = mayBeUnipolar || !isBipolar_ ? findOffset(getUnipolarLow()) : std::nullopt;
    if (needed) {
        isBipolar_ = false;
        rangeLow.setCoercedValue(getFixedLowOr(getUnipolarLow()), status);
    } else if (isBipolar_) {
        if (mayBeUnipolar)
            rangeLow.setCoercedValue(getFixedLowOr(-high), status);
        needed = findOffset(rangeLow.getCoercedValue());
    }
    offset.value.setCoercedValue(needed.value_or(offsets.front()), status);

    // Finding no offset counts as 0 here, and the limits are narrowed later. With a reference of
    // 5, offsets of 0 and 5 and limits of 6 and 9, the offset 5 would be needed, and that leads to
    // the error below.
    if (approximatelyEqual(needed.value_or(0), 0))
        return getOffsetRange();
    // The error names what the user has given: the reference, or else the ends of the range from
    // which it was derived.
    if (isGiven(reference.value))
        raise(status, kStatusLimitsNeedOtherReferenceOrOffset,
              addRequested(addLimits(tConflicts()), reference.value));
    else
        raise(status, kStatusLimitsNeedOtherRangeOrOffset, addGivenEnds(addLimits(tConflicts())));
    return {};
}

// Takes the board's first offset, and the first unipolar range that fits with it, unless a bipolar one is
// narrower.
tRange tDACRangeSubExpert::chooseReferenceAndOffset(tStatus2& status) {
    const std::span<const f64> references = reference.getInternalVoltages();
    const f64 shift = offset.getInternalVoltages().front(), unipolarLow = getUnipolarLow();
    std::optional<f64> chosen;
    if (getRecord().isUnipolarCapable)
        chosen = findFirstFit(references, getRequest(),
                              [&](f64 v) { return tRange(shift + unipolarLow, shift + v); });
    bool isBipolar = !chosen && !isGiven(rangeLow);
    // The reference is still open here, so a given low end can only be the unipolar one. Bipolar
    // ranges are then not considered, and the last reference serves if none fits.
    if (isGiven(rangeLow)) {
        chosen = chosen.value_or(references.back());
    } else {
        // Rounding down to whole volts keeps small differences from deciding: a unipolar span of
        // 10.5 counts as 10, so a bipolar one of 10.2 does not replace it. Without a unipolar fit
        // any bipolar range that holds the limits is accepted at first, and narrower ones then
        // replace it.
        f64 narrowest = chosen ? std::floor(*chosen - unipolarLow) : HUGE_VAL;  // whole volts
        for (const f64 v : references) {
            if (2 * v >= narrowest ||
                !tRange(shift - v, shift + v).containsWithin(getRequest(), nSylRLP100::kUsualTolerance))
                continue;
            chosen = v;
            isBipolar = true;
            narrowest = std::floor(2 * v);
        }
    }
    const f64 volts = chosen.value_or(0);
    setRange(isBipolar, getFixedLowOr(isBipolar ? -volts : unipolarLow), getFixedHighOr(volts), volts,
             status);
    offset.value.setCoercedValue(chosen ? shift : 0, status);
    return getOffsetRange();
}

// ---- Limits that lie wholly outside what the user has asked of the DAC

void tDACRangeSubExpert::checkAgainstReference(tStatus2& status) const {
    if (!isGiven(reference.value))
        return;
    const f64 volts = reference.value.getCoercedValue();
    if (isGiven(offset.value)) {
        // Even the highest voltage does not rise above the requested minimum: an offset of 0 and a
        // reference of 5 cannot serve limits that start at 6.
        if (offset.value.getCoercedValue() + volts <= minimum.getUserValue())
            raise(status, kStatusLimitsAgainstReferenceAndOffset,
                  addLimits(tConflicts()).addConflict(reference.value).addConflict(offset.value));
    } else if (minimum.getUserValue() >= volts || maximum.getUserValue() <= -volts) {
        // A different offset is suggested only if the board can take one from outside.
        if (offset.getExternalSources().empty())
            raise(status, kStatusLimitsNeedOtherReference,
                  addLimits(tConflicts()).addConflict(reference.value));
        else
            raise(status, kStatusLimitsNeedOtherReferenceOrOffset,
                  addRequested(addLimits(tConflicts()), reference.value));
    }
}

void tDACRangeSubExpert::checkAgainstRange(tStatus2& status) const {
    const f64 volts = reference.value.getCoercedValue();
    // An offset that the user has not given is left out, so that the check judges the user's own
    // settings.
    const f64 shift = isGiven(offset.value) ? offset.value.getCoercedValue() : 0;
    const bool isOutside =
        shift + volts <= minimum.getUserValue() || maximum.getUserValue() <= -volts - shift;
    // Without a given end there is no range setting to blame, and checkAgainstReference covers a
    // given reference.
    if (!isOutside || !(isGiven(rangeHigh) || isGiven(rangeLow)))
        return;
    if (isGiven(offset.value))
        raise(status, kStatusLimitsAgainstRangeAndOffset,
              addLimits(tConflicts()).addConflict(rangeLow).addConflict(rangeHigh).addConflict(offset.value));
    else
        raise(status,
              offset.getExternalSources().empty() ? kStatusLimitsNeedOtherRange
                                                  : kStatusLimitsNeedOtherRangeOrOffset,
              addGivenEnds(addLimits(tConflicts())));
}

// Returns a reference to the temporary it was given, which lives until the end of the full
// expression. Use the result within the same statement, as the calls of raise do, and do not store
// it.
tConflicts& tDACRangeSubExpert::addLimits(tConflicts&& report) const {
    return addRequested(addRequested(report, minimum), maximum);
}

tConflicts& tDACRangeSubExpert::addGivenEnds(tConflicts& report) const {
    // An end that was derived is left out, so the user is not told of a value they never set.
    for (const tAttribute<f64>* end : {&rangeHigh, &rangeLow})
        if (isGiven(*end))
            addRequested(report, *end);
    return report;
}

// ---- Small things

void tDACRangeSubExpert::setRange(bool isBipolar, f64 low, f64 high, f64 referenceVolts, tStatus2& status) {
    // Polarity, both ends and the reference are set together so that they cannot contradict each
    // other. The offset is not touched and has to be set separately.
    isBipolar_ = isBipolar;
    rangeLow.setCoercedValue(low, status);
    rangeHigh.setCoercedValue(high, status);
    reference.value.setCoercedValue(referenceVolts, status);
}

tRange tDACRangeSubExpert::getOffsetRange() const {
    // Works on coerced values, so the ends and the offset must be set before. An offset of 5 with
    // ends of -5 and 5 gives 0 to 10.
    const f64 shift = offset.value.getCoercedValue();
    return {shift + rangeLow.getCoercedValue(), shift + rangeHigh.getCoercedValue()};
}

bool tDACRangeSubExpert::asksForUnipolar() const {
    // The comparison is approximate, because the user's value may carry a rounding error.
    return getRecord().isUnipolarCapable && isGiven(rangeLow) &&
           approximatelyEqual(rangeLow.getUserValue(), getUnipolarLow());
}

const nSylRLP100::tAOFixedRangeRecord* tDACRangeSubExpert::getFixedRange() const {
    const nSylRLP100::tAOFixedRangeRecord* const fixed = getRecord().fixedRange;
    // A fixed range that is not enabled counts as none, so callers need to test only for null.
    return fixed != nullptr && fixed->isEnabled ? fixed : nullptr;
}

f64 tDACRangeSubExpert::getFixedLowOr(f64 otherwise) const {
    return getFixedRange() != nullptr ? getFixedRange()->low : otherwise;
}

f64 tDACRangeSubExpert::getFixedHighOr(f64 otherwise) const {
    return getFixedRange() != nullptr ? getFixedRange()->high : otherwise;
}

}  // namespace nSylX100
