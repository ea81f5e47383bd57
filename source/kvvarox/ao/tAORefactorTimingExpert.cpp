/*
 * Turns the timing attributes of an analog-output task into signal routes and the timing engine's
 * settings. An analysis takes one snapshot of the attributes, settles timebase, sample clock, rate
 * limits and triggers in that order, and then fills the timing record held in the engine's
 * settings. Each step reads what earlier ones coerced, above all the rate, so their order matters.
 * Committing the settings afterwards decides whether the engine takes part at all: the control
 * operations for commit and uncommit add its steps only while it is committed. Failures travel in
 * the status, and several steps return early on them.
 */
#include "kvvarox/ao/tAORefactorTimingExpert.h"

#include <algorithm>
#include <cmath>

#include "kvvarox/defaults/modelDefaults.h"
#include "kvvarox/rangeDescriptions.h"
#include "kvvarox/waitModes.h"

namespace nSylX100 {

// The base class is initialized first, because the parts set up after it are given its terminals,
// device and board. The analog trigger precedes the two triggers, which are told whether it is
// disabled.
void tAORefactorTimingExpert::initialize(const tAOBoard& device, const IkelmObjectEZPtr& configuration,
                                         tStatus2& status) {
    task_ = device.task;
    tTimingExpert::initialize(task_, device.terminals, device.guid, device.board, status);
    if (!isReady(status))
        return;
    clockExport_.initialize(task_, terminals_, device_, kSampleClockDestinations, &routeParameters_, status);
    analogTrigger_.initialize(task_, configuration, terminals_, device_, &routeParameters_, *board_, status);
    // The kind of trigger is deduced from the pointer passed in, so one lambda makes both. A
    // failed allocation ends up in the status code.
    const auto createTrigger = [&]<class Trigger>(std::unique_ptr<Trigger>& trigger) {
        trigger = tryMake<Trigger>(&status.code, task_, terminals_, device_, &routeParameters_,
                                   !analogTrigger_.isDisabled(), status);
    };
    createTrigger(startTrigger_);
    createTrigger(pauseTrigger_);

    attributes_.setOwner(task_);
    maximumRate_.setDefault(0, status);
    tTimingExpertAttributeProvider provider(*this);
    applyAOTimingDefaults(*board_, provider, status);
    // A board whose minimum divisor is 0 has no sample clock. From here on it answers queries for
    // the timing type only, and its timing reads as on demand.
    showsTimingTypeOnly_ = !hasSampleClock();

    engine_.initialize(task_, getBoardEnvironment(), getLimits().classNames->timing, status);
    tryAllocate(&status.code, [&] { engine_.settings.identifier = {device_, "AOTiming", 0}; });
    engine_.settings.noRuntimeControl = device.isSimulated;
}

// ---- Attributes

iAttribute* tAORefactorTimingExpert::queryAttribute(i32 id, tStatus2& status) {
    // The readiness test also guards the trigger pointers, which are empty until initialization
    // has made them.
    if (!isReady(status) || (showsTimingTypeOnly_ && id != kSampleTimingType))
        return nullptr;
    // All four queries run before the loop begins, and the first hit in this order wins. The base
    // class is asked last, so an attribute kept here hides one of the same ID there.
    for (iAttribute* found :
         {clockExport_.queryAttribute(id, status), startTrigger_->queryAttribute(id, status),
          pauseTrigger_->queryAttribute(id, status), attributes_.getAttributePtr(id, status)}) {
        if (found != nullptr)
            return found;
    }
    return tTimingExpert::queryAttribute(id, status);
}

void tAORefactorTimingExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    if (!isReady(status))
        return;
    tTimingExpert::exportUserDesiredValues(writer, status);
    startTrigger_->propagateToAttributes(writer, status);
    pauseTrigger_->propagateToAttributes(writer, status);
    attributes_.exportAttributes(writer, status);
    clockExport_.exportAttributes(writer, status);
}

// Builds a fresh copy from the coerced values at each call, so a copy taken earlier does not
// follow later coercions.
tAOTiming tAORefactorTimingExpert::getTiming() const {
    return {.timingType = showsTimingTypeOnly_ ? kOnDemand : timingType_.getCoercedValue(),
            .sampleMode = sampleMode_.getCoercedValue(),
            .samplesPerChannel = samplesPerChannel_.getCoercedValue(),
            .transferGranule = transferGranule_.getCoercedValue(),
            .isSoftwareUpdate = isSoftwareUpdate_.getCoercedValue() != 0,
            .rate = rate_.getCoercedValue()};
}

// ---- The analysis

void tAORefactorTimingExpert::analyzeTiming(u32 channelCount, bool hasBuffer, tStatus2& status) {
    if (!isReady(status) || !hasSampleClock())
        return;
    // Forgets all that an earlier compile has left, also one that was refused.
    analogTrigger_.resetClaims();
    // The strategy lives in rateChange_, which a later emplace destroys and rebuilds. Detaching it
    // here also leaves the rate without one if this analysis fails.
    rate_.setCommittalStrategy(nullptr);
    forgetCoercions(status);
    attributes_.forgetCoercions(status);
    getTimingRecord() = {};

    // Taken before the rate is raised or coerced, so its rate may be out of date further down. The
    // steps below therefore read rate_ itself.
    const tAOTiming timing = getTiming();
    raiseLowRate(status);
    if (timing.timingType == kOnDemand && timing.isSinglePoint())
        raise(status, kStatusSinglePointNeedsClock,
              tReport().property(timingType_).newLine().property(sampleMode_));
    resolveReferenceClock(status);
    getTimebase().resolveMasterTimebase(status);
    compileTimebaseExport(status);
    const f64k timebaseRate = selectTimebase(timing, status);
    const tAttribute<tName>* const externalClock = routeSampleClock(timing, status);
    checkUpdateRate(channelCount, timebaseRate, status);
    resolveTriggers(timebaseRate, externalClock, status);
    clockExport_.compileExport(nTerminal::kAOSampleClock, kSignalUnchanged, nullptr, status);
    // Comes after the triggers are resolved, since they are handed the analog trigger in their
    // context and its claims were reset at the start.
    analogTrigger_.commit(status);
    if (timing.isHardwareTimed())
        fillTimingRecord(timing, hasBuffer, status);

    // The rate gets a strategy for later changes only if the analysis succeeded, the clock is the
    // board's own and the timebase rate is known.
    if (status.code >= 0 && timing.timingType == kSampleClock && !isClockExternal() && timebaseRate.isSet())
        rate_.setCommittalStrategy(&rateChange_.emplace(
            *task_, getPrimitiveID(), getTimebase().getRateAttribute(), getDivisorLimits(), divisor_));
}

void tAORefactorTimingExpert::raiseLowRate(tStatus2& status) {
    const nSylRLP100::tTimebaseRecord& timebase = *board_->timingRecord;
    // The slowest rate is the timebase divided by the last listed divisor and the largest clock
    // divisor, rounded down. For example, 20,000,000 / 200 / 65,535 is about 1.53, so the limit is
    // 1 and a requested 0.5 becomes 1. A quotient below 1 gives a limit of 0.
    const f64 lowest = std::floor(timebase.rate / timebase.divisors.back() / getLimits().maximumDivisor);
    if (rate_.getCoercedValue() >= lowest)
        return;
    rate_.setCoercedValue(lowest, status);
    if (getLimits().countLimit != 0)
        raise(status, kWarningRateRaised);
}

// Chooses the timebase with which both the rate and the start delay can be counted, and answers its rate.
f64k tAORefactorTimingExpert::selectTimebase(const tAOTiming& timing, tStatus2& status) {
    // A divisor set by the user takes precedence: the requested rate is then left unset.
    const f64k requested = divisor_.isDefault(status) ? rate_.getCoercedValue() : f64k();
    std::span<const u32> candidates;
    // The result of this call is dropped; it is made for the candidates, which the second call
    // takes on together with the start delay's rate.
    selectDivisorFromList(requested, getDivisorLimits(), candidates, status);
    const u32 divisor =
        selectDivisorFromList(startTrigger_->getDelayRate(requested, status),
                              {getLimits().updateDivisor, getLimits().maximumDivisor}, candidates, status);
    return resolveTimebase(divisor, nTerminal::kAOSampleClockTimebase, kUnlessExternal,
                           !timing.isHardwareTimed() || timing.isSoftwareUpdate, status);
}

// Answers the source of an external clock.
const tAttribute<tName>* tAORefactorTimingExpert::routeSampleClock(const tAOTiming& timing,
                                                                   tStatus2& status) {
    if (!timing.isSoftwareUpdate)
        return resolveSampleClockRate(getDivisorLimits(), nTerminal::kAOSampleClock, roundToUnsigned32,
                                      !timing.isHardwareTimed(), nullptr, status);
    if (timing.timingType != kOnDemand)
        raise(status, kStatusSoftwareUpdateNeedsOnDemand);
    // For software updates the timebase goes to the sample clock undivided, and there is no
    // external clock to answer.
    getSampleClockRoute().specifyRoute(nTerminal::kAOSampleClockTimebase, nTerminal::kAOSampleClock,
                                       kSignalUnchanged, status);
    return nullptr;
}

// A rate above the DACs' own limit gives a warning, because they only settle less well. A rate that leaves
// the timing engine too few ticks to load them is an error.
void tAORefactorTimingExpert::checkUpdateRate(u32 channelCount, f64k timebaseRate, tStatus2& status) {
    constexpr u32 kTicksPerChannel = 3, kTicksPerUpdate = 2;
    constexpr f64 kNoise = 1e-12;
    if (status.code < 0)
        return;
    const f64 rate = rate_.getCoercedValue();
    const f64 dacLimit = board_->timingRecord->rate / getLimits().updateDivisor;
    const f64 masterRate = getTimebase().getMasterTimebaseRate(status).getOr(board_->timingRecord->rate);
    // Four channels need 3 * 4 + 2 = 14 ticks, so a master timebase of 20,000,000 allows about
    // 1,428,571 updates per second.
    const u32 ticks = kTicksPerChannel * channelCount + kTicksPerUpdate;
    const f64 engineLimit = masterRate / ticks;
    // The lower of the two limits becomes readable as the maximum rate, even when the rate is
    // refused below.
    maximumRate_.setCoercedValue(std::min(dacLimit, engineLimit), status);
    if (rate > dacLimit)
        raise(status, kWarningUpdateRateTooHigh);
    if (!definitelyLess(engineLimit, rate))
        return;

    tReport report;
    // The error names what the user set. For a divisor it adds the smallest one that would do: a
    // timebase of 10 MHz, a master of 20 MHz and 14 ticks give 7. The noise term keeps a rounding
    // error just above 7 from becoming 8.
    if (!divisor_.isUserSet(status))
        report.attribute(rate_.getID(), rate_.getUserValue());
    else if (timebaseRate.isSet())
        report.attribute(divisor_.getID(), divisor_.getUserValue())
            .add(kItemMinimum, ceilToUnsigned32(timebaseRate.get(status) * ticks / masterRate - kNoise));
    else
        return;
    raise(status, kStatusRateTooHigh,
          report.add(kItemMaximumRate, engineLimit).add(kItemTaskChannelCount, channelCount));
}

// The triggers come by routes; of the record they need the delay only.
void tAORefactorTimingExpert::resolveTriggers(f64k timebaseRate, const tAttribute<tName>* externalClock,
                                              tStatus2& status) {
    if (status.code < 0)
        return;
    // Software updates count as hardware timed, so only plain on-demand tasks release their
    // triggers.
    if (!getTiming().isHardwareTimed()) {
        startTrigger_->release(timingType_, status);
        return pauseTrigger_->release(timingType_, status);
    }
    const tTriggerContext context{timingType_, analogTrigger_};
    // Writes into the record that the analysis cleared earlier, and uses the rate as coerced by
    // now.
    getTimingRecord().startDelay = startTrigger_->resolveDelay(
        context, nTerminal::kAOStartTrigger,
        {rate_.getCoercedValue(), timebaseRate, externalClock, getLimits().startDelay}, status);
    pauseTrigger_->commit(context, nTerminal::kAOPauseTrigger, status);
}

// The engine counts the updates of a buffer, and the buffers. What is left over goes into the first one.
void tAORefactorTimingExpert::fillTimingRecord(const tAOTiming& timing, bool hasBuffer, tStatus2& status) {
    nSylP100::tAOTimingRecord& record = getTimingRecord();
    const u32 perBuffer = getLimits().countsPerBuffer;
    // An external clock is not divided by the engine, hence the interval of 0.
    record.updateInterval = isClockExternal() ? 0 : divisor_.getCoercedValue();
    record.stopMode = timing.sampleMode != kFinite ? nSylP100::kAORunsOn : nSylP100::kAOEndsWithLastBuffer;
    record.stopOption3 = hasBuffer;
    // Without a fixed number of buffered samples there is nothing to count down, so the counts are
    // set from the limits alone.
    if (timing.sampleMode != kFinite || timing.isSoftwareUpdate || !hasBuffer) {
        record.firstBufferUpdates = record.laterBufferUpdates = perBuffer - 1;
        record.buffers = getLimits().countLimit - 1;
        return;
    }

    const u64 samples = timing.samplesPerChannel;
    // The product is formed in 64 bits, as it can exceed 32. The arithmetic below relies on a
    // minimum of at least one sample, because it subtracts 1.
    const u64 least = getLimits().minimumSamples, most = u64{getLimits().countLimit} * perBuffer - 1;
    if (samples < least || samples > most)
        return raise(status, kStatusValueOutOfRange,
                     tContinuousRangeErrorDescription(samples, kSamplesPerChannel, least, most));
    // With 1,000 updates per buffer, 2,500 samples give 2 later buffers, a first one of 500 and 3
    // buffers in all. Subtracting 1 keeps the first buffer from being empty: 2,000 samples give
    // 1,000 in the first and one later buffer.
    const u64 laterBuffers = (samples - 1) / perBuffer;
    record.firstBufferUpdates = static_cast<u32>(samples - laterBuffers * perBuffer);
    record.laterBufferUpdates = laterBuffers != 0 ? perBuffer : 0;
    record.buffers = static_cast<u32>(laterBuffers + 1);
}

nSylP100::tAOWFNSCRecord tAORefactorTimingExpert::fillWaitForNextSampleClockRecord(tStatus2& status) {
    // The raised value is stored in the attribute, so that it reads back as what the record holds.
    uncheckedClocks_.setCoercedValue(std::max(uncheckedClocks_.getCoercedValue(), kLeastUncheckedClocks),
                                     status);
    return {.exemptWaits = uncheckedClocks_.getCoercedValue(),
            .lateIsWarning = isLatenessAWarning_.getCoercedValue(),
            .pollingMode = getClockWaitMode(clockWaitMode_.getCoercedValue())};
}

// Must follow the analysis and whatever the device expert adds to the record. An on-demand task
// uncommits the engine, which makes the control operations below pass over it.
void tAORefactorTimingExpert::commitTimingSettings(tStatus2& status) {
    if (getTiming().isHardwareTimed())
        engine_.commit(kLinksKept, status);
    else
        engine_.uncommit(status);
    attributes_.markAllVerified(status);
}

// ---- Control operations. The engine is committed when all its signals are routed.

void tAORefactorTimingExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    constexpr auto kTrigger = &tTriggerExpert::addCommitControlOperations;
    // The base class's operations are added in any case, also for a task that does not use the
    // engine.
    tTimingExpert::addCommitControlOperations(adder, status);
    if (engine_.isCommitted())
        addControlSteps({stepsOf<kTrigger>(startTrigger_.get()),
                         stepsOf<kTrigger>(pauseTrigger_.get()),
                         stepsOf<&tAnalogTriggerSubExpert::getCommitControlOperations>(&analogTrigger_),
                         stepsOf<&tOutputRouteExpert::getCommitControlOperation>(&clockExport_),
                         {engine_, nKvRt100::kControlCommit}},
                        adder, status);
}

void tAORefactorTimingExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    constexpr auto kTrigger = &tTriggerExpert::addUncommitControlOperations;
    // The engine lets go before its signals are taken away, and the base class comes last, the
    // reverse of their places in the commit.
    if (engine_.isCommitted())
        addControlSteps({{engine_, nKvRt100::kControlUncommit},
                         stepsOf<kTrigger>(startTrigger_.get()),
                         stepsOf<kTrigger>(pauseTrigger_.get()),
                         stepsOf<&tOutputRouteExpert::getUncommitControlOperation>(&clockExport_),
                         stepsOf<&tAnalogTriggerSubExpert::getUncommitControlOperations>(&analogTrigger_)},
                        adder, status);
    tTimingExpert::addUncommitControlOperations(adder, status);
}

tControlStep tAORefactorTimingExpert::getRunStep(u32 controlCode) const {
    return tControlStep(engine_, controlCode).onlyIf(!getTiming().isSoftwareUpdate);
}

}  // namespace nSylX100
