/*
 * Works out which terminal feeds the sample clock's timebase route and what rate it has. The base
 * class's resolve drops earlier coercions, lets one of three virtual choose methods settle the
 * attributes, and routes the terminal it gets back. The newer boards' class divides the fixed rate
 * in the board's record. The older boards' class divides a master timebase with a route and rate
 * of its own, so resolveMasterTimebase has to run before its estimate and its resolve.
 */
#include "kvvarox/timing/timebaseSubExperts.h"

#include <algorithm>

namespace nSylX100 {

using nSylRLP100::tTimebaseRecord;

// ---- Both generations

void tTimebaseSubExpert::initialize(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                                    const tTimebaseRecord& record,
                                    const iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status) {
    if (status.code < 0)
        return;
    terminals_ = terminals;
    device_ = device;
    // Only the address is kept, so the record must outlive this object.
    record_ = &record;
    rate_.setOwner(task);
    route_ = tryMake<tEdgeInvertableInputRouteExpert>(
        &status.code, task, terminals, device, kSampleClockTimebaseSource, kSampleClockTimebaseEdge,
        parameters, tInputRouteExpert::kWithPlaceholders, status);
}

iAttribute* tTimebaseSubExpert::queryAttribute(i32 id, tStatus2& status) {
    return id == rate_.getID() && status.code >= 0 ? &rate_ : route_->queryAttribute(id, status);
}

// Goes by the user's settings alone, so it works before resolve. A source that names an internal
// timebase decides, even if a rate is set: a record of 20 MHz with divisor 200 gives 100 kHz.
f64k tTimebaseSubExpert::estimateSampleClockTimebaseRate(tStatus2& status) const {
    if (const u32 divisor = findDivisorOfSource(status))
        return record_->rate / divisor;
    return rate_.isSet(status) ? rate_.getUserValue() : f64k();
}

void tTimebaseSubExpert::resolve(u32 defaultDivisor, const tName& destination, tUse use, tStatus2& status) {
    rate_.forgetCoercion(status);
    route_->forgetCoercions(status);
    if (status.code < 0)
        return;
    // Counts as known for now; the branches below, or the choose method they call, can take it
    // back.
    isRateKnown_ = use != kUnused;
    if (use == kUnused)
        return route_->releaseRoute(status);

    tName source = route_->getSource().getUserValue();
    // The order matters: beside an external clock the user's source is not looked at, and a named
    // timebase is recognised before the driver makes its own choice. In the last branch the user's
    // terminal is routed as it stands, and its rate is known only if the user has set it.
    if (use == kBesideExternalClock)
        source = chooseMasterTimebase(status);
    else if (const u32 divisor = findDivisorOfSource(status))
        source = chooseNamedTimebase(divisor, status);
    else if (route_->resolveSource(status))
        source = chooseOnboardTimebase(defaultDivisor, status);
    else
        isRateKnown_ = rate_.isSet(status);
    route_->specifyRouteFromWithPolarity(source, destination, status);
}

f64k tTimebaseSubExpert::getSampleClockTimebaseRate(tStatus2& status) const {
    return status.code >= 0 && isRateKnown_ ? rate_.getCoercedValue() : f64k();
}

void tTimebaseSubExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    route_->getCommitControlOperation(adder, status);
}

void tTimebaseSubExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    route_->getUncommitControlOperation(adder, status);
}

// Compares the user's source, not the coerced one, with the record's names. Names and divisors are
// parallel lists, so there must be a name for each divisor.
u32 tTimebaseSubExpert::findDivisorOfSource(tStatus2& status) const {
    const tName& source = route_->getSource().getUserValue();
    for (std::size_t i = 0; i < record_->divisors.size(); ++i) {
        if (terminals_->namesSameTerminal(source, record_->names[i], device_, status) != 0)
            return record_->divisors[i];
    }
    return 0;
}

std::u16string_view tTimebaseSubExpert::findName(std::span<const std::u16string_view> names,
                                                 u32 divisor) const {
    // A divisor that is not listed gives the index divisors.size(), so `names` must not be longer
    // than the divisors. With divisors {1, 200}, 200 gives index 1, while 5 gives index 2, which
    // is past two names and so answers an empty name.
    const std::size_t index = std::ranges::find(record_->divisors, divisor) - record_->divisors.begin();
    return index < names.size() ? names[index] : u"";
}

template <class T>
void tTimebaseSubExpert::reportAgainstSource(i32 code, const tAttribute<T>& attribute,
                                             tStatus2& status) const {
    raise(status, code, tConflicts().addConflict(route_->getSource()).addConflict(attribute));
}

// A rate the user has set must agree with the one the name implies, within the tolerance of
// approximatelyEqual; the coerced value is then the exact quotient.
void tTimebaseSubExpert::settleNamedRate(u32 divisor, tStatus2& status) {
    const f64 rate = record_->rate / divisor;
    if (rate_.isSet(status) && !approximatelyEqual(rate_.getUserValue(), rate))
        reportAgainstSource(kStatusTimebaseRateMismatch, rate_, status);
    rate_.setCoercedValue(rate, status);
}

// ---- Newer boards

void tFixedFreqTimebaseSubExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    rate_.exportUserDesiredValue(writer, status);
    route_->exportAttributes(writer, status);
}

f64k tFixedFreqTimebaseSubExpert::getMasterTimebaseRate(tStatus2& status) const {
    return status.code >= 0 ? record_->rate : f64k();
}

// The undivided rate goes with the first name, so the record must list divisor 1 first.
tName tFixedFreqTimebaseSubExpert::chooseMasterTimebase(tStatus2& status) {
    rate_.setCoercedValue(record_->rate, status);
    route_->getSource().setCoercedValue(record_->names.front(), status);
    return record_->names.front();
}

tName tFixedFreqTimebaseSubExpert::chooseNamedTimebase(u32 divisor, tStatus2& status) {
    settleNamedRate(divisor, status);
    return findName(record_->names, divisor);
}

tName tFixedFreqTimebaseSubExpert::chooseOnboardTimebase(u32 defaultDivisor, tStatus2& status) {
    // A user's rate is rounded to the nearest divisor and then coerced: 30 MHz from 100 MHz gives
    // 3.33, so 3, and a rate of 33.3 MHz if the record lists 3. An unlisted divisor is an error,
    // and that goes for `defaultDivisor` as well.
    const u32 divisor =
        rate_.isSet(status) ? roundToUnsigned32(record_->rate / rate_.getUserValue()) : defaultDivisor;
    const tName name = findName(record_->names, divisor);
    if (name.empty())
        reportAgainstSource(kStatusTimebaseRateMismatch, rate_, status);
    else
        rate_.setCoercedValue(record_->rate / divisor, status);
    route_->getSource().setCoercedValue(name, status);
    return name;
}

// ---- Older boards

void tMasterTimebaseSubExpert::initialize(iTaskFacade* task, iTerminalUtilities* terminals,
                                          const tGUID& device, const tTimebaseRecord& record,
                                          const iRouteSpecifierStrategyParamBlock* parameters,
                                          tStatus2& status) {
    tTimebaseSubExpert::initialize(task, terminals, device, record, parameters, status);
    if (status.code < 0)
        return;
    masterRate_.setOwner(task);
    divisor_.setOwner(task);
    masterRoute_ = tryMake<tInputRouteExpert>(&status.code, task, terminals, device, kMasterTimebaseSource,
                                              parameters, tInputRouteExpert::kWithPlaceholders, status);
}

iAttribute* tMasterTimebaseSubExpert::queryAttribute(i32 id, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (id == masterRate_.getID())
        return &masterRate_;
    if (id == divisor_.getID())
        return &divisor_;
    iAttribute* const found = masterRoute_->queryAttribute(id, status);
    return found != nullptr ? found : tTimebaseSubExpert::queryAttribute(id, status);
}

void tMasterTimebaseSubExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    masterRate_.exportUserDesiredValue(writer, status);
    masterRoute_->exportAttributes(writer, status);
    rate_.exportUserDesiredValue(writer, status);
    divisor_.exportUserDesiredValue(writer, status);
    route_->exportAttributes(writer, status);
}

// An on-board source has the record's rate, and a different rate from the user is a conflict. For
// any other source the user's rate is the only knowledge of it, so without one the master rate
// stays unknown.
void tMasterTimebaseSubExpert::resolveMasterTimebase(tStatus2& status) {
    masterRate_.forgetCoercion(status);
    masterRoute_->specifyRouteFromSource(nTerminal::kMasterTimebase, kSignalUnchanged, status);
    const bool isOnboard = masterRoute_->resolveSource(status);
    isMasterRateKnown_ = isOnboard || masterRate_.isSet(status);
    if (!isOnboard)
        return;
    if (masterRate_.isSet(status) && !approximatelyEqual(masterRate_.getUserValue(), record_->rate))
        raise(status, kStatusMasterRateMismatch,
              tConflicts().addConflict(masterRoute_->getSource()).addConflict(masterRate_));
    masterRate_.setCoercedValue(record_->rate, status);
}

f64k tMasterTimebaseSubExpert::getMasterTimebaseRate(tStatus2& status) const {
    return status.code >= 0 && isMasterRateKnown_ ? masterRate_.getCoercedValue() : f64k();
}

// With an on-board source that names no timebase, a user's divisor decides: a master of 10 MHz
// over 100 gives 100 kHz. This reads the coerced master rate, hence the need for
// resolveMasterTimebase first.
f64k tMasterTimebaseSubExpert::estimateSampleClockTimebaseRate(tStatus2& status) const {
    if (findDivisorOfSource(status) == 0 && route_->resolveSource(status) && divisor_.isSet(status))
        return masterRate_.getCoercedValue() / divisor_.getUserValue();
    return tTimebaseSubExpert::estimateSampleClockTimebaseRate(status);
}

void tMasterTimebaseSubExpert::resolve(u32 defaultDivisor, const tName& destination, tUse use,
                                       tStatus2& status) {
    // The base class does not know this attribute, so its coercion is dropped here, before a
    // choose method sets it anew.
    divisor_.forgetCoercion(status);
    tTimebaseSubExpert::resolve(defaultDivisor, destination, use, status);
}

tName tMasterTimebaseSubExpert::chooseMasterTimebase(tStatus2& status) {
    // Takes back what resolve assumed: the undivided timebase is known just as far as its master
    // is. The route is made either way.
    isRateKnown_ = isMasterRateKnown_;
    if (isMasterRateKnown_)
        rate_.setCoercedValue(masterRate_.getCoercedValue(), status);
    route_->getSource().setCoercedValue(nTerminal::kMasterTimebase, status);
    return nTerminal::kMasterTimebase;
}

// The named timebases are made from the master timebase, so one of another rate belies their names.
tName tMasterTimebaseSubExpert::chooseNamedTimebase(u32 divisor, tStatus2& status) {
    if (isMasterRateKnown_ && !approximatelyEqual(masterRate_.getCoercedValue(), record_->rate))
        reportAgainstSource(kStatusMasterRateMismatch, masterRate_, status);
    if (divisor_.isSet(status) && divisor_.getUserValue() != divisor)
        reportAgainstSource(kStatusTimebaseDivisorMismatch, divisor_, status);
    divisor_.setCoercedValue(divisor, status);
    settleNamedRate(divisor, status);
    // The user's name was found in `names`, but the terminal routed is the one at the same place
    // in the second list.
    return findName(record_->masterTimebaseNames, divisor);
}

tName tMasterTimebaseSubExpert::chooseOnboardTimebase(u32 defaultDivisor, tStatus2& status) {
    tAttribute<tName>& source = route_->getSource();
    if (route_->isPlaceholderSource(status))
        source.setCoercedValue(source.getDefaultValue(), status);

    // The user's divisor comes before the user's rate, and the rate is then coerced to fit it. A
    // rate alone needs a known master rate to become a divisor: 10 MHz over 100 kHz gives 100.
    // Without one the error lists the divisor as the value that is lacking.
    u32 divisor = defaultDivisor;
    if (divisor_.isSet(status))
        divisor = divisor_.getUserValue();
    else if (rate_.isSet(status) && isMasterRateKnown_)
        divisor = roundToUnsigned32(masterRate_.getCoercedValue() / rate_.getUserValue());
    else if (rate_.isSet(status))
        raise(status, kStatusTimebaseRateUnknown,
              tConflicts()
                  .addConflict(masterRate_)
                  .addConflict(rate_)
                  .addConflict(divisor_.getID(), nTerminal::kNoValue));
    divisor_.setCoercedValue(divisor, status);

    const tName name = findName(record_->masterTimebaseNames, divisor);
    if (name.empty())
        raise(status, kStatusMasterDivisorNotAllowed,
              tConflicts().addConflict(divisor_).addConflict(masterRate_));
    else
        rate_.setCoercedValue(masterRate_.getCoercedValue() / divisor, status);
    return name;
}

void tMasterTimebaseSubExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    // The master timebase's route comes before the route that may draw on it; uncommit takes them
    // in reverse.
    masterRoute_->getCommitControlOperation(adder, status);
    tTimebaseSubExpert::addCommitControlOperations(adder, status);
}

void tMasterTimebaseSubExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    tTimebaseSubExpert::addUncommitControlOperations(adder, status);
    masterRoute_->getUncommitControlOperation(adder, status);
}

}  // namespace nSylX100
