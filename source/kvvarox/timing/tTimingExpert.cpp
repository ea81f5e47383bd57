/*
 * Works out the sample clock of a task: its source, divisor and rate, and the routes for the
 * clock, its timebase and the exports. resolveTimebase decides whether the clock is external and
 * settles the timebase; resolveSampleClockRate relies on both when it divides the timebase or
 * checks the external rate, so it must run second. forgetCoercions clears rate and divisor results
 * of an earlier compile. isReady guards these steps, which do no work on a failed status or before
 * a successful initialize.
 */
#include "kvvarox/timing/tTimingExpert.h"

#include <algorithm>

namespace nSylX100 {

namespace {

// An external sample clock whose name holds one of these has that rate.
struct tNamedClock {
    nTerminal::tText name;
    f64 rate;
};
constexpr tNamedClock kNamedClocks[] = {
    {nTerminal::k100kHzTimebase, 100.0e3},
    {nTerminal::k10MHzRefClock, 10.0e6},
    {nTerminal::k20MHzTimebase, 20.0e6},
    {nTerminal::k80MHzTimebase, 80.0e6},
};

}  // namespace

// ---- Life cycle

void tTimingExpert::initialize(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                               const nSylRLP100::tBoardDescriptor* board, tStatus2& status) {
    if (board == nullptr)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;
    board_ = board;
    terminals_ = terminals;
    device_ = device;
    // An invalid device is no failure here, but isInitialized_ stays false, so later calls that go
    // through isReady raise kStatusObjectMissing.
    if (!device.isValid())
        return;

    const nSylRLP100::tTimebaseRecord& record = *board->timingRecord;
    if (record.hasReferenceClock)
        referenceClock_ = tryMake<tRefClkSubExpert>(&status.code, task, terminals, device, record, status);
    timebase_ = nKvBroker100::createByName<tTimebaseSubExpert>(record.subExpertName, &status.code);
    if (timebase_ != nullptr)
        timebase_->initialize(task, terminals, device, record, &routeParameters_, status);
    rate_.setOwner(task);
    divisor_.setOwner(task);
    sampleClockRoute_ = tryMake<tEdgeInvertableInputRouteExpert>(
        &status.code, task, terminals, device, kSampleClockSource, kSampleClockActiveEdge, &routeParameters_,
        tInputRouteExpert::kWithPlaceholders, status);
    createExportRoute(task, status);
    // Set last and only without a failure, because later methods follow timebase_ and
    // sampleClockRoute_ without testing them for null.
    isInitialized_ = status.code >= 0;
}

void tTimingExpert::createExportRoute(iTaskFacade* task, tStatus2& status) {
    const nSylRLP100::tTimebaseRecord& record = *board_->timingRecord;
    if (!record.hasExportRoute || !(record.exportsMasterTimebase || record.hasReferenceClock))
        return;
    // The master timebase has preference on a board that could export both. Terminal and attribute
    // must be chosen alike, as compileTimebaseExport later sends exportTerminal_ to the
    // destinations that this attribute holds.
    exportTerminal_ = record.exportsMasterTimebase ? nTerminal::k20MHzTimebase : nTerminal::k10MHzRefClock;
    const i32 id = record.exportsMasterTimebase ? kMasterTimebaseDestinations : kReferenceClockDestinations;
    exportRoute_ = tryMake<tOutputRouteExpert>(&status.code);
    if (exportRoute_ != nullptr)
        exportRoute_->initialize(task, terminals_, device_, id, &routeParameters_, status);
}

bool tTimingExpert::isReady(tStatus2& status) const {
    // A status that had failed before also gives false, so callers skip their work even on an
    // initialised expert.
    if (!isInitialized_)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

iAttribute* tTimingExpert::queryAttribute(i32 id, tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    if (id == rate_.getID())
        return &rate_;
    if (id == divisor_.getID())
        return &divisor_;
    // The list is complete before the loop starts, so all parts are asked, and the first in this
    // order that knows the ID wins.
    for (iAttribute* const found :
         {referenceClock_ ? referenceClock_->getAttributePtr(id, status) : nullptr,
          timebase_->queryAttribute(id, status), sampleClockRoute_->queryAttribute(id, status),
          exportRoute_ ? exportRoute_->queryAttribute(id, status) : nullptr}) {
        if (found != nullptr)
            return found;
    }
    return nullptr;
}

void tTimingExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    if (!isReady(status))
        return;
    if (referenceClock_ != nullptr)
        referenceClock_->exportAttributes(writer, status);
    timebase_->exportUserDesiredValues(writer, status);
    rate_.exportUserDesiredValue(writer, status);
    divisor_.exportUserDesiredValue(writer, status);
    sampleClockRoute_->exportAttributes(writer, status);
    if (exportRoute_ != nullptr)
        exportRoute_->exportAttributes(writer, status);
}

void tTimingExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    if (!isReady(status))
        return;
    if (referenceClock_ != nullptr)
        referenceClock_->attach(adder, status);
    timebase_->addCommitControlOperations(adder, status);
    sampleClockRoute_->getCommitControlOperation(adder, status);
    if (exportRoute_ != nullptr)
        exportRoute_->getCommitControlOperation(adder, status);
}

void tTimingExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    if (!isReady(status))
        return;
    // Takes the routes down in the reverse order of addCommitControlOperations, with the reference
    // clock last.
    if (exportRoute_ != nullptr)
        exportRoute_->getUncommitControlOperation(adder, status);
    sampleClockRoute_->getUncommitControlOperation(adder, status);
    timebase_->addUncommitControlOperations(adder, status);
    if (referenceClock_ != nullptr)
        referenceClock_->detach(adder, status);
}

// ---- Analysis

void tTimingExpert::forgetCoercions(tStatus2& status) {
    if (!isReady(status))
        return;
    // The reference clock is left out because its resolve forgets its own coercions.
    rate_.forgetCoercion(status);
    divisor_.forgetCoercion(status);
    sampleClockRoute_->forgetCoercions(status);
}

void tTimingExpert::resolveReferenceClock(tStatus2& status) {
    if (isReady(status) && referenceClock_ != nullptr)
        referenceClock_->resolve(status);
}

void tTimingExpert::compileTimebaseExport(tStatus2& status) {
    if (isReady(status) && exportRoute_ != nullptr)
        exportRoute_->compileExport(exportTerminal_, kSignalUnchanged, nullptr, status);
}

u32 tTimingExpert::selectDivisorFromList(f64k rate, tDivisorLimits limits, std::span<const u32>& candidates,
                                         tStatus2& status) {
    if (!isReady(status))
        return 0;
    // candidates is both input and output. An empty span stands for the board's list, and what
    // comes back is a narrower view of the same numbers, not a copy. The list must hold at least
    // one divisor and be in ascending order, because the tests below judge it by its two ends.
    if (candidates.empty())
        candidates = board_->timingRecord->divisors;
    if (!rate.isSet())
        return candidates.front();

    const f64k masterRate = timebase_->getMasterTimebaseRate(status);
    const f64 wanted = rate.get(status), master = masterRate.getOr(0.0);
    // The limits bound the second division, from timebase to sample clock. A timebase is too fast
    // if even the largest second divisor leaves it above the wanted rate.
    const auto isTooFast = [&](f64 divisor) {
        return definitelyLess(wanted, master / (divisor * limits.maximum));
    };
    const auto isTooSlow = [&](f64 divisor) {
        return definitelyLess(master / (divisor * limits.minimum), wanted);
    };
    const auto fits = [&](f64 divisor) { return !isTooFast(divisor) && !isTooSlow(divisor); };
    // Example: master rate 20.0e6, candidates 1 and 200, limits 2 to 65535. A wanted 100 Hz is too
    // slow for 1, which reaches down to about 305 Hz, but fits 200, which covers about 1.5 to
    // 50000 Hz, so only 200 remains. For 1 Hz even 200 is too fast, and it is kept as the nearest.
    // A rate in a gap between candidates leaves the span whole.
    if (masterRate.isSet() && isTooFast(candidates.back())) {
        candidates = candidates.last(1);
    } else if (!masterRate.isSet() || isTooSlow(candidates.front())) {
        candidates = candidates.first(1);
    } else if (const auto first = std::ranges::find_if(candidates, fits); first != candidates.end()) {
        candidates = {first, std::find_if_not(first, candidates.end(), fits)};
    }
    return candidates.front();
}

f64k tTimingExpert::resolveTimebase(u32 defaultDivisor, const tName& destination, bool forceInternal,
                                    bool release, tStatus2& status) {
    if (!isReady(status))
        return {};
    // resolveSource gives true for an internal source. resolveSampleClockRate reads this member
    // and does not ask again.
    isExternal_ = !sampleClockRoute_->resolveSource(status);
    // release goes before all else. forceInternal has the timebase divided even when the sample
    // clock is external.
    const auto use = release                         ? tTimebaseSubExpert::kUnused
                     : isExternal_ && !forceInternal ? tTimebaseSubExpert::kBesideExternalClock
                                                     : tTimebaseSubExpert::kDividedForSampleClock;
    timebase_->resolve(defaultDivisor, destination, use, status);
    return timebase_->getSampleClockTimebaseRate(status);
}

const tAttribute<tName>* tTimingExpert::resolveSampleClockRate(tDivisorLimits limits,
                                                               const tName& destination, u32 (*round)(f64),
                                                               bool release, f64k* rate, tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    if (release) {
        sampleClockRoute_->releaseRoute(status);
        return nullptr;
    }
    sampleClockRoute_->specifyRouteWithPolarity(destination, status);
    if (status.code < 0)
        return nullptr;
    if (!isExternal_)
        divideTimebase(limits, round, status);
    else if (rate != nullptr)
        checkExternalRate(status);
    // After a release or a failure the caller's variable keeps its old value.
    if (rate != nullptr && status.code >= 0)
        *rate = rate_.getCoercedValue();
    // Null stands for an internal clock, but also for a release or an early failure, so the caller
    // needs the status to tell them apart.
    return isExternal_ ? &sampleClockRoute_->getSource() : nullptr;
}

// A divisor that the user set wins over the rate.
void tTimingExpert::divideTimebase(tDivisorLimits limits, u32 (*round)(f64), tStatus2& status) {
    const f64k knownRate = timebase_->getSampleClockTimebaseRate(status);
    const f64 timebaseRate = knownRate.getOr(0.0);
    // A timebase of 20.0e6 with a user divisor of 100 gives 200.0e3. An unknown timebase rate is
    // no failure on this path; the coerced rate is then 0.0.
    if (!divisor_.isDefault(status)) {
        rate_.setCoercedValue(timebaseRate / divisor_.getUserValue(), status);
        return;
    }
    if (!knownRate.isSet())
        return raise(status, kStatusTimebaseRateUnknown,
                     tConflicts()
                         .addConflict(timebase_->getRateAttribute())
                         .addConflict(rate_)
                         .addConflict(divisor_.getID(), nTerminal::kNoValue));

    // For a timebase of 20.0e6 and a wanted 3.0e6 the ratio is about 6.67. The caller's round
    // decides between 6 and 7, and so between a coerced rate of about 3.33e6 and 2.86e6.
    const f64 ratio = asDouble(timebaseRate / rate_.getUserValue());
    const u32 wanted = round(ratio);
    const u32 divisor = std::clamp(wanted, limits.minimum, limits.maximum);
    divisor_.setCoercedValue(divisor, status);
    rate_.setCoercedValue(timebaseRate / divisor, status);
    // With 20.0e6, a minimum of 2 and a wanted 15.0e6, the ratio 1.33 rounded down gives 1 and is
    // clamped to 2, so the report names 10.0e6 as the maximum. Too low a rate only raises the
    // warning. The ratio is tested there as well, since wanted cannot exceed a limit of
    // 4294967295.
    if (wanted < limits.minimum)
        raise(status, kStatusRateTooHigh,
              tReport()
                  .attribute(rate_.getID(), rate_.getUserValue())
                  .add(kItemMaximum, timebaseRate / divisor));
    else if (wanted > limits.maximum || ratio >= limits.maximum + 1.0)  // rounding stops at the largest u32
        raise(status, kWarningDivisorClamped);
}

void tTimingExpert::checkExternalRate(tStatus2& status) {
    // Without a rate from the user an external clock goes unchecked, and 0.0 is handed on as its
    // rate.
    if (rate_.isDefault(status)) {
        rate_.setCoercedValue(0.0, status);
        return;
    }
    const tName& source = sampleClockRoute_->getSource().getUserValue();
    const f64 rate = rate_.getCoercedValue();
    for (const tNamedClock& clock : kNamedClocks) {
        // The name may stand anywhere in the source, so a device prefix does not hide it. A source
        // that contains none of the names passes with any rate.
        if (nKvTaskS100::findIgnoreCase(source.str(), 0, clock.name) >= 0 &&
            !approximatelyEqual(clock.rate, rate))
            raise(status, kStatusClockRateMismatch, tReport().add(kItemRate, rate).add(kItemSource, source));
    }
}

}  // namespace nSylX100
