/*
 * Decides which excitation of the board a channel gets and by what factor its readings scale with
 * it. verify drops the records that the board's exclusions rule out for the channel's keys, then
 * picks one by source, kind and value, keeps it in chosen_ and writes the matching coerced value.
 * A choice that is not on offer ends in one of the report methods, which list what would have been
 * allowed. checkShared compares chosen_ between channels, so it needs a verify before it.
 */
#include "kvvarox/ai/channel/tAIExcitationSubExpert.h"

#include <algorithm>
#include <set>

#include "kvvarox/rangeDescriptions.h"

namespace nSylX100 {

using nSylRLP100::kAmperes;
using nSylRLP100::kVolts;

namespace {

constexpr f64 kExcitationTolerance = 1e-9;

bool offers(const std::vector<tExcitationRecord>& records, tExcitationRecord::tKind kind) {
    return std::ranges::count(records, kind, &tExcitationRecord::kind) != 0;
}

bool isInternalIn(const tExcitationRecord& record, i16 unit) {
    return record.kind == tExcitationRecord::kInternal && record.value.unit == unit;
}

// The rule's kind is an index into the channel's three keys: with kind 1 the rule's key is
// compared with keyB. A kind of 3 or more matches nothing, so such a rule excludes nothing.
bool applies(const nSylRLP100::tExcitationRule& rule, const tAIChannelKeys& keys) {
    const i32 byKind[]{keys.input->keyA, keys.input->keyB, static_cast<i32>(keys.measurement)};
    return rule.kind < std::size(byKind) && rule.key == byKind[rule.kind];
}

// `list` fills the values that would have been allowed.
template <class T, class List>
void refuseExcitation(const tAttribute<T>& attribute, tStatus2& status, List list) {
    tryAllocate(&status.code, [&] {
        // The set sorts the values and drops duplicates, so two records with the same value show
        // up once in the message.
        std::set<T> allowed;
        list(allowed);
        raise(status, kStatusValueOutOfRange,
              tDiscreteRangeErrorDescription<T>(attribute.getUserValue(), attribute.getID(),
                                                std::vector<T>(allowed.begin(), allowed.end())));
    });
}

}  // namespace

void tAIExcitationSubExpert::initialize(tVaroAttributeMap& attributes, tStatus2& status) {
    attributes.registerAttributes({&source_, &value_, &valueForScaling_, &kind_, &dcOrAC_, &attribute6140_},
                                  status);
}

tRatiometricScaling tAIExcitationSubExpert::verify(const tAIChannelKeys& keys, tStatus2& status) {
    if (status.code < 0)
        return {};
    const tAIFrontEndCaps& frontEnd = context_.getFrontEnd();
    const nSylRLP100::tAICurrentMode* current =
        keys.mode == tMeasurementMode::kCurrent ? frontEnd.current : nullptr;
    if (current != nullptr || frontEnd.excitation == nullptr) {
        // The board's records are not looked at here: a front end with current caps gives a
        // channel in current mode no excitation, even if it has some for other modes.
        chosen_ = {tExcitationRecord::kNone, {}};
        value_.setCoercedValue(0, status);
        // The resistance takes the place of the excitation as the factor between the board's
        // amperes and the channel's unit: with 250 ohms, 0.02 A become 5 V.
        if (current != nullptr && !current->usesVoltRanges)
            return {true, current->resistance, current->resistance};
        return {};
    }

    // Cleared first, so that a refused choice does not leave the record of an earlier verify
    // behind.
    chosen_ = {};
    value_.setCoercedValue(choose(collectAllowedRecords(keys, status), status), status);
    if (keys.mode == tMeasurementMode::kBridge && attribute6140_.isSet(status) &&
        attribute6140_.getCoercedValue() == 0)
        raise(status, kStatusExcitationFlagRequired);

    // The two factors differ when the board supplies less than was asked for. With 3 V requested
    // and 2.5 V chosen, the interval code divides the user's limits by 3 but multiplies the range
    // it finds by 2.5.
    tRatiometricScaling scaling{false, value_.getUserValue(), value_.getCoercedValue()};
    // A value set for scaling replaces both factors, while the excitation that the board supplies
    // stays as chosen.
    if (valueForScaling_.isSet(status))
        scaling.requested = scaling.actual = valueForScaling_.getCoercedValue();
    // The request is later divided by the requested factor, and an actual factor of 0 would
    // flatten each range to nothing, so a 0 in either one turns scaling off.
    scaling.isOn = (keys.mode == tMeasurementMode::kResistance || keys.mode == tMeasurementMode::kBridge) &&
                   scaling.requested != 0 && scaling.actual != 0;
    return scaling;
}

auto tAIExcitationSubExpert::collectAllowedRecords(const tAIChannelKeys& keys, tStatus2& status) const
    -> tRecords {
    const nSylRLP100::tAIExcitation& excitation = *context_.getFrontEnd().excitation;
    tRecords allowed;
    for (const tExcitationRecord* record : excitation.records)
        if (std::ranges::none_of(excitation.exclusions, [&](const auto& rule) {
                // An exclusion names its record by address, so the test uses the table's pointer,
                // and only then is the record copied.
                return rule.record == record && applies(rule, keys);
            }))
            tryAllocate(&status.code, [&] { allowed.push_back(*record); });
    return allowed;
}

// Answers the value that the channel gets.
f64 tAIExcitationSubExpert::choose(const tRecords& allowed, tStatus2& status) {
    const i32 kind = kind_.getCoercedValue(), source = source_.getCoercedValue();
    if (kind != kVoltageExcitation && kind != kCurrentExcitation)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return 0;
    // With a single record left and the value at its default, the record's own value is taken. A
    // default that the board does not offer would otherwise be coerced or refused although the
    // user never chose it.
    const bool hasNoChoice = allowed.size() == 1 && value_.isDefault(status);
    const f64 value = hasNoChoice ? allowed.front().value.toDouble() : value_.getUserValue();

    if (source == kInternalExcitation)
        return chooseInternal(allowed, value, kind == kVoltageExcitation ? kVolts : kAmperes, status);
    // The user states what an external source supplies, so the value goes through without a
    // comparison with the records, and chosen_ carries only the kind.
    if (source == kExternalExcitation && offers(allowed, tExcitationRecord::kExternal)) {
        chosen_ = {tExcitationRecord::kExternal, {}};
        return value;
    }
    if (source == kNoExcitation && offers(allowed, tExcitationRecord::kNone))
        chosen_ = {tExcitationRecord::kNone, {}};
    else
        reportAllowedSources(allowed, status);
    return 0;
}

// The largest value of the board that does not exceed the one asked for.
f64 tAIExcitationSubExpert::chooseInternal(const tRecords& allowed, f64 value, i16 unit, tStatus2& status) {
    const bool offersNone = offers(allowed, tExcitationRecord::kNone);
    // The kind is refused when no internal record has this unit. A channel that is offered nothing
    // but kNone passes, because a value of 0 can still be met for it below.
    if (std::ranges::none_of(allowed, [&](const auto& record) { return isInternalIn(record, unit); }) &&
        !(offersNone && allowed.size() == 1)) {
        reportAllowedKinds(allowed, status);
        return 0;
    }
    // An internal source of 0 means no excitation where the board offers that, which is why
    // reportAllowedSources lists kInternalExcitation for a kNone record too.
    if (approximatelyEqual(value, 0, kExcitationTolerance) && offersNone) {
        chosen_ = {tExcitationRecord::kNone, {}};
        return 0;
    }

    const tExcitationRecord* best = nullptr;
    f64 largest = 0;
    // With 2.5, 3.3 and 5 V on offer, a request for 4 V gives 3.3 V. The tolerance lets a request
    // that is a rounding error below 3.3 still match it.
    for (const tExcitationRecord& record : allowed) {
        const f64 offered = record.value.toDouble();
        largest = std::max(largest, offered);
        if (isInternalIn(record, unit) && lessOrApproxEqualTol(offered, value, kExcitationTolerance) &&
            (best == nullptr || offered > best->value.toDouble()))
            best = &record;
    }
    const nSylRLP100::tAIExcitation& excitation = *context_.getFrontEnd().excitation;
    const tExcitationRecord& maximum = unit == kVolts ? excitation.maximumVoltage : excitation.maximumCurrent;
    // A maximum stated by the board replaces the largest record. With records up to 5 V and a
    // maximum of 10 V, a request for 7 V is accepted and becomes 5 V; without that maximum it
    // would be refused.
    if (maximum.kind != tExcitationRecord::kUnset)
        largest = maximum.value.toDouble();

    // Refused are a value below the smallest record, one above the largest, and one that is not
    // above 0. A 0 gets this far only where kNone is not offered.
    if (best == nullptr || !definitelyLess(0, value, kExcitationTolerance) ||
        definitelyLess(largest, value, kExcitationTolerance)) {
        reportAllowedValues(allowed, unit, status);
        return 0;
    }
    chosen_ = *best;
    return chosen_.value.toDouble();
}

void tAIExcitationSubExpert::reportAllowedSources(const tRecords& allowed, tStatus2& status) const {
    refuseExcitation(source_, status, [&](std::set<i32>& sources) {
        for (const tExcitationRecord& record : allowed) {
            switch (record.kind) {
                case tExcitationRecord::kInternal: sources.insert(kInternalExcitation); break;
                case tExcitationRecord::kExternal: sources.insert(kExternalExcitation); break;
                case tExcitationRecord::kNone: sources.insert({kInternalExcitation, kNoExcitation}); break;
                default: raise(status, kStatusInconsistent);
            }
        }
    });
}

void tAIExcitationSubExpert::reportAllowedKinds(const tRecords& allowed, tStatus2& status) const {
    // External and kNone records say nothing about voltage or current and are passed over. An
    // internal record must be in volts or amperes.
    refuseExcitation(kind_, status, [&](std::set<i32>& kinds) {
        for (const tExcitationRecord& record : allowed) {
            if (isInternalIn(record, kVolts))
                kinds.insert(kVoltageExcitation);
            else if (isInternalIn(record, kAmperes))
                kinds.insert(kCurrentExcitation);
            else if (record.kind == tExcitationRecord::kInternal)
                raise(status, kStatusInconsistent);
        }
    });
}

void tAIExcitationSubExpert::reportAllowedValues(const tRecords& allowed, i16 unit, tStatus2& status) const {
    refuseExcitation(value_, status, [&](std::set<f64>& values) {
        for (const tExcitationRecord& record : allowed)
            if (isInternalIn(record, unit) || record.kind == tExcitationRecord::kNone)
                values.insert(record.value.toDouble());
    });
}

void tAIExcitationSubExpert::checkShared(std::optional<tExcitationRecord>& first, tStatus2& status) const {
    constexpr u32 kSharedExcitationHeader = 86;
    const nSylRLP100::tAIExcitation* excitation = context_.getFrontEnd().excitation;
    // Stored before the early return, so the first channel is compared with its own choice and
    // passes.
    if (!first)
        first = chosen_;
    if (status.code < 0 || excitation == nullptr || excitation->hasIndependentChannels)
        return;

    // The report names only what differs: 2.5 V against 3.3 V names source and value, 2.5 V
    // against 2.5 A only the kind.
    const bool isOtherValue =
        first->kind != chosen_.kind || !approximatelyEqual(first->value.toDouble(), chosen_.value.toDouble());
    const bool isOtherUnit = first->value.unit != chosen_.value.unit;
    if (!isOtherValue && !isOtherUnit)
        return;
    tReport report(kSharedExcitationHeader);
    if (isOtherValue)
        report.property(source_).property(value_);
    if (isOtherUnit)
        report.property(kind_);
    raise(status, kStatusExcitationsDisagree, report);
}

}  // namespace nSylX100
