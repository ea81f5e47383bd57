/*
 * Works out the sample timing of an analog input task and files it in the settings of the timing
 * controller. It joins the start, reference and pause triggers, which share one analog trigger,
 * with the routes for the convert clock, its timebase, the sample stop and the exported sample
 * clock. During a compile, analyzeTiming comes first and estimates the rates, getTriggerExperts
 * then names the analog sources, and commitSettings files the result. What is common to timing
 * experts is left to the base class, which is called first or last as the order of steps demands.
 */
#include "kvvarox/ai/tAISampleLevelTimingExpert.h"

#include "kvhostp/hostInfo.h"
#include "kvvarox/defaults/modelDefaults.h"

namespace nSylX100 {

void tAISampleLevelTimingExpert::initialize(iTaskFacade* task, const IkelmObjectEZPtr& configuration,
                                            iTerminalUtilities* terminals, const tGUID& device,
                                            const tBoardDescriptor& board, tStatus2& status) {
    tTimingExpert::initialize(task, terminals, device, &board, status);
    if (!isReady(status))
        return;
    const nSylRLP100::tAIPrimitiveClassNames& classNames = *board.aiRecord->classNames;
    engine_.initialize(task, getBoardEnvironment(), {device, "AITimingController", 0},
                       classNames.timingController, status);

    // Initialized ahead of the three triggers, because each of them is told at construction
    // whether the analog trigger is usable.
    analogTrigger_.initialize(task, configuration, terminals, device_, &routeParameters_, board, status);
    // The type of the pointer passed in selects the trigger class to create, so one lambda serves
    // all three members.
    const auto createTrigger = [&]<class Trigger>(std::unique_ptr<Trigger>& trigger) {
        trigger = tryMake<Trigger>(&status.code, task, terminals, device_, &routeParameters_,
                                   !analogTrigger_.isDisabled(), status);
    };
    createTrigger(startTrigger_);
    createTrigger(referenceTrigger_);
    createTrigger(pauseTrigger_);

    for (tRouteExpert* route : {&sampleStop_, &convertClock_, &convertTimebase_})
        route->initialize(task, terminals, device_, &routeParameters_, status);
    sampleOutput_ =
        nKvBroker100::createByName<tOutputRouteExpert>(classNames.sampleOutputExpert, &status.code);
    // The sample output and the triggers may be null after a failure, so they are not used before
    // this test.
    if (status.code < 0)
        return;
    sampleOutput_->initialize(task, terminals, device_, kSampleClockDestinations, &routeParameters_, status);

    sampleAttributes_.setOwner(task);
    otherAttributes_.setOwner(task);
    // The provider works on this object, so the model's defaults are applied last, when the
    // triggers and the sample output exist.
    tTimingExpertAttributeProvider provider(*this);
    if (const tExpertDefaultsGroup* defaults = findAIDefaultsGroup(board))
        defaults->timing(provider, status);
}

// ---- Attributes

iAttribute* tAISampleLevelTimingExpert::queryAttribute(i32 id, tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    // All six lookups run in this order before the loop begins, and the first that is not null
    // wins. The base class is asked last, for ids that none of them knows.
    for (iAttribute* found :
         {startTrigger_->queryAttribute(id, status), referenceTrigger_->queryAttribute(id, status),
          pauseTrigger_->queryAttribute(id, status), sampleOutput_->queryAttribute(id, status),
          sampleAttributes_.getAttributePtr(id, status), otherAttributes_.getAttributePtr(id, status)}) {
        if (found != nullptr)
            return found;
    }
    return tTimingExpert::queryAttribute(id, status);
}

void tAISampleLevelTimingExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    if (!isReady(status))
        return;
    startTrigger_->propagateToAttributes(writer, status);
    referenceTrigger_->propagateToAttributes(writer, status);
    pauseTrigger_->propagateToAttributes(writer, status);
    sampleAttributes_.exportAttributes(writer, status);
    sampleOutput_->exportAttributes(writer, status);
    otherAttributes_.exportAttributes(writer, status);
    tTimingExpert::exportUserDesiredValues(writer, status);
}

void tAISampleLevelTimingExpert::getSupportedSyncStrategies(nKvExpert200::iItemAdder<std::string>& names,
                                                            tStatus2& status) {
    if (!isReady(status))
        return;
    // Boards of this generation synchronize through a reference clock, the others through a master
    // timebase; the mixed strategy is offered for both. The names are strings that may need
    // memory, hence tryAllocate.
    const bool isNewer = board_->generationTag == nSylRLP100::tGenerationTag::kTarsel;
    tryAllocate(&status.code, [&] {
        names.addItem(
            isNewer ? "nKvSync100::tReferenceClockSyncStrategy" : "nKvSync100::tMasterTimebaseSyncStrategy",
            status);
        names.addItem("nKvSync100::tMixedSyncStrategy", status);
    });
}

// ---- Before and after the compile

tAITiming tAISampleLevelTimingExpert::analyzeTiming(tStatus2& status) {
    if (!isReady(status))
        return {};
    analogTrigger_.resetClaims();  // a refused compile leaves its claims behind
    forgetCoercions(status);
    sampleAttributes_.forgetCoercions(status);
    otherAttributes_.forgetCoercions(status);
    // A single point timed by hardware needs a sample clock, which on-demand timing does not have.
    // The report names both attributes, since changing either resolves the conflict.
    if (isOnDemand() && sampleMode_.getCoercedValue() == kHardwareTimedSinglePoint)
        raise(status, kStatusSinglePointNeedsClock,
              tReport().property(timingType_).newLine().property(sampleMode_));

    // The clocks are resolved from the reference clock on, ahead of estimateRate, which may ask
    // the timebase for its rate.
    resolveReferenceClock(status);
    getTimebase().resolveMasterTimebase(status);
    compileTimebaseExport(status);

    tAITiming timing;
    timing.timingType = timingType_.getCoercedValue();
    // The fastest rate is the board's timing rate over the converter's smallest divisor:
    // 20,000,000 and 80 give 250,000. It also stands in for the rate on demand and where
    // estimateRate gives none.
    timing.maximumRate = board_->timingRecord->rate / getConverter().minimumDivisor;
    timing.rate = isOnDemand() ? timing.maximumRate : estimateRate(status).getOr(timing.maximumRate);
    return timing;
}

// With an internal source and a divisor set, the rate follows from the timebase: 100,000 and a
// divisor of 4 give 25,000. The result is unset if the timebase's rate is unknown.
f64k tAISampleLevelTimingExpert::estimateRate(tStatus2& status) {
    const bool isInternal = getSampleClockRoute().resolveSource(status);
    if (isInternal && divisor_.isSet(status)) {
        const f64k timebaseRate = getTimebase().estimateSampleClockTimebaseRate(status);
        return timebaseRate.isSet() ? timebaseRate.get(status) / divisor_.getCoercedValue() : f64k();
    }
    // An internal clock uses the rate attribute even if the user left it alone. For an external
    // clock it counts when the user has set it; otherwise the rate is unknown.
    return isInternal || rate_.isSet(status) ? rate_.getCoercedValue() : f64k();
}

// All three triggers are handed the same analog trigger, in the order start, reference, pause.
// Call this after analyzeTiming, which resets that trigger's claims.
tAnalogTriggerSources tAISampleLevelTimingExpert::getTriggerExperts(tStatus2& status) {
    if (!isReady(status))
        return {};
    return {.start = startTrigger_->getAnalogChannelSourceAttribute(analogTrigger_, status),
            .reference = referenceTrigger_->getAnalogChannelSourceAttribute(analogTrigger_, status),
            .pause = pauseTrigger_->getAnalogChannelSourceAttribute(analogTrigger_, status)};
}

void tAISampleLevelTimingExpert::commitSettings(bool isOwnedByProcess, bool isLoopElsewhere,
                                                tStatus2& status) {
    if (!isReady(status))
        return;
    nSylR100::tAITimingControllerSettings& settings = engine_.settings;
    settings.processID = isOwnedByProcess ? tHostSysInfo::getProcessID() : 0;
    // When the loop is driven from elsewhere, the controller's block must not name a scheduler
    // action or attach to a loop signal as well.
    if (isLoopElsewhere) {
        settings.schedulerActionID = nKvRt100::kNoPrimitiveID;
        settings.timedLoopAttachKind = tTimedLoopKind::kNone;
    }
    // The flag tells the commit whether the scheduler action differs from the one last filed. The
    // id is remembered on success alone: if 7 was filed and a change to 9 fails, the next attempt
    // still counts as a change.
    engine_.commit(settings.schedulerActionID != filedSchedulerActionID_, status);
    if (status.code >= 0)
        filedSchedulerActionID_ = settings.schedulerActionID;
    sampleAttributes_.markAllVerified(status);
    otherAttributes_.markAllVerified(status);
}

// ---- Control operations

bool tAISampleLevelTimingExpert::isImmediateStart() const {
    // False for on-demand timing and whenever a start trigger is set. The device expert copies
    // this into the subsystem's settings and adds the software start step accordingly.
    return timingType_.getCoercedValue() == kSampleClock && startTrigger_->getType() == kNoTrigger;
}

// Commits the convert timebase before the convert clock, then the remaining routes, the triggers
// and the analog trigger; the base class adds its steps last.
void tAISampleLevelTimingExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    constexpr auto kRoute = &tRouteExpert::getCommitControlOperation;
    constexpr auto kTrigger = &tTriggerExpert::addCommitControlOperations;
    addControlSteps(
        {stepsOf<kRoute>(&convertTimebase_), stepsOf<kRoute>(&convertClock_), stepsOf<kRoute>(&sampleStop_),
         stepsOf<kRoute>(sampleOutput_.get()), stepsOf<kTrigger>(startTrigger_.get()),
         stepsOf<kTrigger>(referenceTrigger_.get()), stepsOf<kTrigger>(pauseTrigger_.get()),
         stepsOf<&tAnalogTriggerSubExpert::getCommitControlOperations>(&analogTrigger_)},
        adder, status);
    tTimingExpert::addCommitControlOperations(adder, status);
}

// Mirrors addCommitControlOperations exactly, starting with the base class. A step added to one of
// the two methods belongs at the mirrored place in the other.
void tAISampleLevelTimingExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    constexpr auto kRoute = &tRouteExpert::getUncommitControlOperation;
    constexpr auto kTrigger = &tTriggerExpert::addUncommitControlOperations;
    tTimingExpert::addUncommitControlOperations(adder, status);
    addControlSteps(
        {stepsOf<&tAnalogTriggerSubExpert::getUncommitControlOperations>(&analogTrigger_),
         stepsOf<kTrigger>(pauseTrigger_.get()), stepsOf<kTrigger>(referenceTrigger_.get()),
         stepsOf<kTrigger>(startTrigger_.get()), stepsOf<kRoute>(sampleOutput_.get()),
         stepsOf<kRoute>(&sampleStop_), stepsOf<kRoute>(&convertClock_), stepsOf<kRoute>(&convertTimebase_)},
        adder, status);
}

}  // namespace nSylX100
