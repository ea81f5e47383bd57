/*
 * Finds the board's input range for a channel and the limits that the channel has with it. verify
 * converts the user's request into the board's units, chooseRange picks among the candidates for
 * the channel's keys, and takeRange writes the result back in the channel's units. commit makes
 * the same choice again in a running task and passes on a range only if it is another one. The
 * keys and the scaling stored by verify steer these steps, so verify has to come first.
 */
#include "kvvarox/ai/channel/tAIIntervalSubExpert.h"

#include <algorithm>
#include <limits>

#include "kvvarorlp/boards/tAIFrontEndIntervalConstraintAlgorithm.h"
#include "kvvarox/rangeDescriptions.h"

namespace nSylX100 {

using nSylRLP100::tVoltageSpan;

namespace {

constexpr f64 kEpsilon = std::numeric_limits<f64>::epsilon();

tVoltageSpan spanOf(const tScaledRange& range) {
    return {.high = range.maximum.toDouble(), .low = range.minimum.toDouble()};
}

// Sorts the ends, because a negative factor swaps them: -1 to 5 times -2 gives 2 and -10, which
// becomes -10 to 2.
tVoltageSpan spanBetween(f64 one, f64 other) {
    return {.high = std::max(one, other), .low = std::min(one, other)};
}

// If the spans have nothing in common, the low end of the result lies above its high end.
tVoltageSpan overlap(const tVoltageSpan& a, const tVoltageSpan& b) {
    return {.high = std::min(a.high, b.high), .low = std::max(a.low, b.low)};
}

// `end` selects the side to report, and the message lists that side of each candidate.
void reportRangeEnd(const tAttribute<f64>& attribute, std::span<const tScaledRange* const> candidates,
                    nSylRLP100::tScaledNumber tScaledRange::* end, tStatus2& status) {
    std::vector<f64> ends;
    for (const tScaledRange* candidate : candidates)
        tryAllocate(&status.code, [&] { ends.push_back((candidate->*end).toDouble()); });
    raise(status, kStatusValueOutOfRange,
          tDiscreteRangeErrorDescription<f64>(attribute.getUserValue(), attribute.getID(), ends));
}

}  // namespace

void tAIIntervalSubExpert::initialize(tVaroAttributeMap& attributes, tStatus2& status) {
    attributes.registerAttributes({&minimum_, &maximum_, &units_, &limitLow_, &limitHigh_, &rangeLow_,
                                   &rangeHigh_, &resolutionType_, &resolution_},
                                  status);
}

void tAIIntervalSubExpert::verify(const tAIChannelKeys& keys, const tRatiometricScaling& scaling,
                                  tScalingChannelExpert& owner, tStatus2& status) {
    if (status.code < 0)
        return;
    // Stored before the request is formed, since getRequest, unitsCode and getLimits read them.
    // commit relies on them again later, without a new verify.
    keys_ = keys;
    scaling_ = scaling;
    const tChoice choice = chooseRange(getRequest(status), status);
    if (status.code < 0)
        return;

    // The widest range may reach beyond what the front end can measure: ±10.5 V with limits of ±10
    // V leaves ±10 V.
    const tSpan limits = overlap(choice.widest, getLimits());
    const tSpan actual = toChannelUnits(limits, scaling_.actual);
    limitLow_.setCoercedValue(actual.low, status);
    limitHigh_.setCoercedValue(actual.high, status);

    constexpr auto kInput = tScalingChannelExpert::tDirection::kInput;
    // The device limits above use the actual factor, but what the user may enter is scaled by the
    // requested one, because getRequest divides by that. For ±0.025 with 3 V requested and 2.5 V
    // supplied, the device limits are ±0.0625 and the allowed entries ±0.075.
    const tSpan allowed = toChannelUnits(limits, scaling_.requested);
    owner.coerceScaledLimits(minimum_, {allowed.low, allowed.high}, kAIMaximum, kInput, status);
    owner.coerceScaledLimits(maximum_, {allowed.low, allowed.high}, kAIMinimum, kInput, status);
    // Tested only after the owner has judged the minimum and maximum, so that its error about the
    // user's values comes first.
    if (choice.range == nullptr)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;

    takeRange(*choice.range, status);
    // commit calls the change handler without a test for null, so the strategy is set only where
    // there is one and the board allows changes at run time.
    if (context_.board->aiRecord->allowsRuntimeChanges && context_.changeHandler != nullptr) {
        rangeLow_.setCommittalStrategy(this);
        rangeHigh_.setCommittalStrategy(this);
    }
}

// Writes coerced values only, so the user's request survives for the next choice. A request of ±3
// V that lands in a ±5 V range makes minimum and maximum ±5 V, cut to the front end's limits.
void tAIIntervalSubExpert::takeRange(const tScaledRange& range, tStatus2& status) {
    chosen_ = &range;
    const tSpan ends = spanOf(range);
    rangeLow_.setCoercedValue(ends.low, status);
    rangeHigh_.setCoercedValue(ends.high, status);
    const tSpan measurable = toChannelUnits(overlap(ends, getLimits()), scaling_.actual);
    minimum_.setCoercedValue(measurable.low, status);
    maximum_.setCoercedValue(measurable.high, status);
}

u32 tAIIntervalSubExpert::commit(iAttribute& attribute, tStatus2& status) {
    if (status.code >= 0 && context_.task->isControlAllowed(status) == 0)
        nKvExpert200::reportRefusedChange(attribute.getID(status), status);
    const tScaledRange* const range = chooseRange(getRequest(status), status).range;
    if (range == nullptr)
        raise(status, kStatusInconsistent);
    // The handler runs before the attributes are written: if it fails, chosen_ and the coerced
    // values still describe the range in use. An unchanged range or a simulated device skips the
    // handler but still goes through the steps below.
    if (status.code >= 0 && range != chosen_ && !context_.isSimulated)
        context_.changeHandler->handleRangeChange(*context_.channelName, *range, status);
    if (status.code >= 0) {
        takeRange(*range, status);
        context_.afterRuntimeChange(status);
    }
    return status.code < 0;
}

// Compares what the users asked for, not the ranges chosen. The state of the range ends counts as
// well, because getRequest treats an end that is set differently from an unset one of the same
// value.
bool tAIIntervalSubExpert::equals(const tAIIntervalSubExpert& other) const {
    const auto same = [&](auto member) {
        return (this->*member).getUserValue() == (other.*member).getUserValue();
    };
    using tSelf = tAIIntervalSubExpert;
    return same(&tSelf::minimum_) && same(&tSelf::maximum_) && same(&tSelf::units_) &&
           same(&tSelf::rangeLow_) && same(&tSelf::rangeHigh_) &&
           rangeLow_.getState() == other.rangeLow_.getState() &&
           rangeHigh_.getState() == other.rangeHigh_.getState();
}

f64 tAIIntervalSubExpert::getLSB() const {
    // What a simulated device makes up reaches both ends of the range with the same magnitude.
    const f64 codes =
        std::ldexp(1.0, static_cast<int>(context_.board->aiRecord->converter->parameters->resolution));
    const tSpan ends = spanOf(*chosen_);
    // With a resolution of 16 over ±10 V this is 20 / 65536, about 305 µV. A simulated device
    // divides by 65534, the number of steps from code -32767 to 32767.
    return (ends.high - ends.low) / (context_.isSimulated ? codes - 2 : codes);
}

// The limits of what the board can measure, whatever its ranges.
tVoltageSpan tAIIntervalSubExpert::getLimits() const {
    constexpr f64 kLargest = std::numeric_limits<f64>::max();
    const tAIFrontEndCaps& frontEnd = context_.getFrontEnd();
    // The cases must match those of unitsCode, or limits in one unit would cut ranges in another.
    // An unlimited quarter bridge has its ranges in the resistance unit, so the bridge limits do
    // not fit, and the largest possible span leaves its ranges uncut.
    if (keys_.mode == tMeasurementMode::kBridge && frontEnd.bridge != nullptr)
        return frontEnd.bridge->isQuarterBridgeUnlimited && keys_.isQuarterBridge
                   ? spanBetween(-kLargest, kLargest)
                   : frontEnd.bridge->limits;
    if (keys_.mode == tMeasurementMode::kCurrent && frontEnd.current != nullptr &&
        !frontEnd.current->usesVoltRanges)
        return frontEnd.current->limits;
    if (keys_.mode == tMeasurementMode::kResistance && frontEnd.resistance != nullptr)
        return frontEnd.resistance->limits;
    return frontEnd.limits;
}

// The unit of the ranges that come into question.
i16 tAIIntervalSubExpert::unitsCode() const {
    using nSylRLP100::kBridgeUnit, nSylRLP100::kResistanceUnit;
    const tAIFrontEndCaps& frontEnd = context_.getFrontEnd();
    // listCandidates drops each range that is not in this unit. A current channel that uses volt
    // ranges falls through to volts, as it falls through to the front end's general limits in
    // getLimits.
    if (keys_.mode == tMeasurementMode::kBridge && frontEnd.bridge != nullptr)
        return frontEnd.bridge->isQuarterBridgeUnlimited && keys_.isQuarterBridge ? kResistanceUnit
                                                                                  : kBridgeUnit;
    if (keys_.mode == tMeasurementMode::kCurrent && frontEnd.current != nullptr &&
        !frontEnd.current->usesVoltRanges)
        return nSylRLP100::kAmperes;
    if (keys_.mode == tMeasurementMode::kResistance && frontEnd.resistance != nullptr)
        return kResistanceUnit;
    return nSylRLP100::kVolts;
}

// The range that the user asks for, in the board's units. An end of the range that has been set counts more
// than the channel's limit on its side.
tVoltageSpan tAIIntervalSubExpert::getRequest(tStatus2& status) const {
    const tAttribute<f64>& low = rangeLow_.isSet(status) ? rangeLow_ : minimum_;
    const tAttribute<f64>& high = rangeHigh_.isSet(status) ? rangeHigh_ : maximum_;
    // Negated rather than written as >=, so that a NaN at either end is refused too.
    if (!(low.getUserValue() < high.getUserValue()))
        raise(status, kStatusMaximumNotAboveMinimum,
              tReport()
                  .attribute(low.getID(), low.getUserValue())
                  .newLine()
                  .attribute(high.getID(), high.getUserValue()));
    const f64 factor = scaling_.isOn ? scaling_.requested : 1;
    // Minimum and maximum are in the channel's unit and are divided by the factor; the range ends
    // are already in the board's. With a factor of 2.5, a maximum of 0.05 becomes 0.02, while a
    // high range end of 0.05 stays. Comparing addresses tells which attribute was picked above.
    return spanBetween(low.getUserValue() / (&low == &minimum_ ? factor : 1),
                       high.getUserValue() / (&high == &maximum_ ? factor : 1));
}

tVoltageSpan tAIIntervalSubExpert::toChannelUnits(const tSpan& span, f64 factor) const {
    return scaling_.isOn ? spanBetween(span.low * factor, span.high * factor) : span;
}

// The ranges in the channel's unit that its configuration allows: bipolar before unipolar, wide before
// narrow.
std::vector<const tScaledRange*> tAIIntervalSubExpert::listCandidates(tStatus2& status) const {
    if (status.code < 0)
        return {};
    nSylRLP100::tAIFrontEndIntervalConstraintAlgorithm algorithm(*context_.getFrontEnd().ranges);
    algorithm.setBridgeIndex(keys_.bridge, status);
    algorithm.setKeys(*keys_.input, status);
    algorithm.setTerminalIndex(keys_.terminalConfiguration, status);
    algorithm.setUsageIndex(keys_.measurement, status);
    algorithm.compute(status);

    std::vector<const tScaledRange*> candidates;
    tryAllocate(&status.code, [&] { candidates = algorithm.getAllowedRanges(); });
    const nSylRLP100::tRangeProbe probe{0, kEpsilon, unitsCode()};
    std::erase_if(candidates, [&](const tScaledRange* range) { return range->maximum.unit != probe.unit; });
    // Sorted by insertion, which keeps equals in their order and needs no memory.
    const auto comesFirst = [&](const tScaledRange* a, const tScaledRange* b) {
        return probe.orderByFit(a, b);
    };
    // The part before `next` is already sorted. If 10 and 1 are in place and 5 follows,
    // upper_bound points at the 1 and the rotation gives 10, 5, 1.
    for (auto next = candidates.begin(); next != candidates.end(); ++next)
        std::rotate(std::upper_bound(candidates.begin(), next, *next, comesFirst), next, next + 1);
    // chooseRange takes the front and the maximum of this list without a test, so an empty one has
    // to be an error.
    if (candidates.empty())
        raise(status, kStatusInconsistent);
    return candidates;
}

tAIIntervalSubExpert::tChoice tAIIntervalSubExpert::chooseRange(const tSpan& request,
                                                                tStatus2& status) const {
    const std::vector<const tScaledRange*> candidates = listCandidates(status);
    if (status.code < 0)
        return {};
    const nSylRLP100::tRangeProbe probe{request.low, request.high, unitsCode()};
    // Of ranges that fit equally well max_element keeps the first, so the order made by
    // listCandidates settles ties.
    const tScaledRange* best = *std::ranges::max_element(
        candidates, [&](const tScaledRange* a, const tScaledRange* b) { return probe.fitsTighter(a, b); });
    const tSpan widest = spanOf(*candidates.front());
    // max_element answers a range even if none holds the request; a fraction that is not above 0
    // reveals that.
    if (probe.spanFraction(*best, status) > 0)
        return {best, widest};

    // Only an end that the user has set is reported here. For a minimum or maximum that is too
    // large, the null range and the widest span go back to verify, where the owner checks the
    // limits.
    if (rangeHigh_.isUserSet(status) && widest.high < request.high)
        reportRangeEnd(rangeHigh_, candidates, &tScaledRange::maximum, status);
    if (rangeLow_.isUserSet(status) && widest.low > request.low)
        reportRangeEnd(rangeLow_, candidates, &tScaledRange::minimum, status);
    return {nullptr, widest};
}

}  // namespace nSylX100
