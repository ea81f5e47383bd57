/*
 * Settles which terminal the PLL is locked to, checks that the rate fits it, and routes both the
 * source and the terminal that selects the rate. resolve does this from the user's values and must
 * run before attach, which only adds the commit operations of the two routes. rate_ carries the
 * result of resolveRate on to findTerminalForRate.
 */
#include "kvvarox/timing/tRefClkSubExpert.h"

namespace nSylX100 {

namespace {

// The sources whose rate is known.
struct tReferenceSource {
    nTerminal::tText name;
    f64 rate;
};
constexpr tReferenceSource kReferenceSources[] = {
    {nTerminal::kPXIClk10, 10.0e6},
    {nTerminal::k10MHzRefClock, 10.0e6},
    {nTerminal::k20MHzRefClock, 20.0e6},
};

}  // namespace

tRefClkSubExpert::tRefClkSubExpert(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                                   const nSylRLP100::tTimebaseRecord& record, tStatus2& status)
    : terminals_(terminals),
      device_(device),
      record_(record),
      sourceRoute_(task, terminals, device, kReferenceClockSource, &routeParameters_,
                   tInputRouteExpert::kNoPlaceholders, status) {
    rate_.setOwner(task);
    rateRoute_.initialize(task, terminals, device, &routeParameters_, status);
}

iAttribute* tRefClkSubExpert::getAttributePtr(i32 id, tStatus2& status) {
    return id == rate_.getID() && status.code >= 0 ? &rate_ : sourceRoute_.queryAttribute(id, status);
}

void tRefClkSubExpert::exportAttributes(iObjectWriter& writer, tStatus2& status) {
    rate_.exportUserDesiredValue(writer, status);
    sourceRoute_.exportAttributes(writer, status);
}

void tRefClkSubExpert::resolve(tStatus2& status) {
    // What an earlier run coerced must go before the user's values are judged again.
    rate_.forgetCoercion(status);
    sourceRoute_.forgetCoercions(status);
    if (status.code < 0)
        return;
    const tName& wanted = sourceRoute_.getSource().getUserValue();
    const bool isOnboard = wanted.empty() || wanted == nTerminal::kOnboardClock;
    const tName source = isOnboard ? nTerminal::k10MHzRefClock : wanted;
    // namesSameTerminal answers 0 for different terminals, so any source but kNone counts as used.
    // With kNone no rate is set, and the rate's route is released below.
    const bool isUsed = terminals_->namesSameTerminal(source, nTerminal::kNone, device_, status) == 0;
    if (isUsed)
        resolveRate(source, status);
    sourceRoute_.specifyRouteFrom(source, nTerminal::kRefClock, kSignalUnchanged, status);

    const std::u16string_view selector = isUsed ? findTerminalForRate(rate_.getCoercedValue(), status) : u"";
    if (selector.empty())
        rateRoute_.releaseRoute(status);
    else
        rateRoute_.specifyRoute(selector, nTerminal::kRefClockRate, kSignalUnchanged, status);
}

void tRefClkSubExpert::resolveRate(const tName& source, tStatus2& status) {
    const auto describe = [&] {
        return tConflicts().addConflict(sourceRoute_.getSource()).addConflict(rate_);
    };
    for (const tReferenceSource& known : kReferenceSources) {
        if (terminals_->namesSameTerminal(source, known.name, device_, status) == 0)
            continue;
        // With the 20 MHz source a user rate of 10.0e6 fails, and the coerced rate is still set to
        // 20.0e6. An unset rate takes 20.0e6 without a failure.
        if (!rate_.isDefault(status) && !approximatelyEqual(rate_.getUserValue(), known.rate))
            raise(status, kStatusReferenceClockRateMismatch, describe());
        rate_.setCoercedValue(known.rate, status);
        return;
    }
    // The rate of a source outside the table cannot be derived, so the user has to give it. The
    // 0.0 only accompanies the failure.
    if (rate_.isDefault(status)) {
        rate_.setCoercedValue(0.0, status);
        raise(status, kStatusReferenceClockRateRequired, describe());
    }
}

std::u16string_view tRefClkSubExpert::findTerminalForRate(f64 rate, const tStatus2& status) const {
    // One index serves both lists of the record, so each rate needs its terminal name at the same
    // position.
    for (std::size_t i = 0; i < record_.referenceClockRates.size() && status.code >= 0; ++i) {
        if (approximatelyEqual(record_.referenceClockRates[i], rate))
            return record_.referenceClockRateNames[i];
    }
    return {};
}

void tRefClkSubExpert::attach(tControlAdder& adder, tStatus2& status) {
    rateRoute_.getCommitControlOperation(adder, status);
    sourceRoute_.getCommitControlOperation(adder, status);
}

void tRefClkSubExpert::detach(tControlAdder& adder, tStatus2& status) {
    // The reverse of attach: the source goes first, and the rate selection stays until after it.
    sourceRoute_.getUncommitControlOperation(adder, status);
    rateRoute_.getUncommitControlOperation(adder, status);
}

}  // namespace nSylX100
