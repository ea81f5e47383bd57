/*
 * Turns the timing attributes of an analog-input task into signal routes and into the counts of
 * the timing controller. initialize must come first, since it fills the optional triggers that
 * nearly everything else dereferences. compile then resolves the clocks, the triggers and the
 * counts in that order, because each step uses results of the one before. Afterwards the routes
 * and triggers contribute their control operations, at uncommit in the opposite order of groups.
 */
#include "support/tTestTimingExpert.h"

#include "kvvarox/defaults/modelDefaults.h"

namespace nTest {

using namespace nSylX100;

void tTestTimingExpert::initialize(iTaskFacade* task, const IkelmObjectEZPtr& device,
                                   const nSylRLP100::tBoardDescriptor& board, tStatus2& status) {
    // Owned here, while the base class gets the bare pointer.
    ownTerminals_ = createTerminalUtilities(task, status);
    tTimingExpert::initialize(task, ownTerminals_.get(), device.getGUID(status), &board, status);
    // terminals_ and device_ are members of the base class, so its initialize has to run before
    // they are passed on.
    analogTrigger_.initialize(task, device, terminals_, device_, &routeParameters_, board, status);
    // The three triggers are told at construction whether an analog trigger exists, so
    // analogTrigger_ must be initialized by now.
    start_.emplace(task, terminals_, device_, &routeParameters_, !analogTrigger_.isDisabled(), status);
    reference_.emplace(task, terminals_, device_, &routeParameters_, !analogTrigger_.isDisabled(), status);
    pause_.emplace(task, terminals_, device_, &routeParameters_, !analogTrigger_.isDisabled(), status);
    for (tRouteExpert* const route : {&convertTimebase_, &convertClock_, &sampleStop_})
        route->initialize(task, terminals_, device_, &routeParameters_, status);
    // The board's record names the class of the export route, so creation can fail at run time and
    // leave the pointer null.
    sampleOutput_ = nKvBroker100::createByName<tOutputRouteExpert>(
        board.aiRecord->classNames->sampleOutputExpert, &status.code);
    // Leaves before the pointer is used. An error from an earlier step ends here too, since all
    // steps share the status.
    if (status.code < 0)
        return;
    sampleOutput_->initialize(task, terminals_, device_, kSampleClockDestinations, &routeParameters_, status);
    attributes_.setOwner(task);

    tTimingExpertAttributeProvider provider(*this);
    findAIDefaultsGroup(board)->timing(provider, status);
    // Has to follow the defaults of the board's group, which would otherwise have the last word on
    // the timing type.
    timingType_.setDefault(kSampleClock, status);
    // Also after the group's defaults, so that a range attached there does not limit the pause
    // trigger. The cast gives null if the attribute is missing or of another type.
    if (auto* const pauseType = castToAttribute<i32>(queryAttribute(kPauseTriggerType, status)))
        pauseType->attachRange(nullptr, nullptr);
}

// The first owner that knows the id wins: the triggers, then the export route for its single
// attribute, then the list of this class, and the base class last. An attribute found early thus
// hides one with the same id further on.
iAttribute* tTestTimingExpert::queryAttribute(i32 id, tStatus2& status) {
    for (tTriggerExpert* const trigger : getTriggers()) {
        if (iAttribute* const found = trigger->queryAttribute(id, status))
            return found;
    }
    if (id == kSampleClockDestinations)
        return sampleOutput_->queryAttribute(id, status);
    iAttribute* const own = attributes_.getAttributePtr(id, status);
    return own != nullptr ? own : tTimingExpert::queryAttribute(id, status);
}

// Covers the same four groups that queryAttribute searches; an attribute owner added to one
// belongs in the other as well.
void tTestTimingExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    for (tTriggerExpert* const trigger : getTriggers())
        trigger->propagateToAttributes(writer, status);
    attributes_.exportAttributes(writer, status);
    sampleOutput_->exportAttributes(writer, status);
    tTimingExpert::exportUserDesiredValues(writer, status);
}

void tTestTimingExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    for (tRouteExpert* const route : {&convertTimebase_, &convertClock_, &sampleStop_})
        route->getCommitControlOperation(adder, status);
    sampleOutput_->getCommitControlOperation(adder, status);
    for (tTriggerExpert* const trigger : getTriggers())
        trigger->addCommitControlOperations(adder, status);
    analogTrigger_.getCommitControlOperations(adder, status);
    tTimingExpert::addCommitControlOperations(adder, status);
}

// Takes the groups of the commit from last to first, and the three plain routes in reverse as
// well. Only the triggers keep the order of getTriggers in both directions.
void tTestTimingExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    tTimingExpert::addUncommitControlOperations(adder, status);
    analogTrigger_.getUncommitControlOperations(adder, status);
    for (tTriggerExpert* const trigger : getTriggers())
        trigger->addUncommitControlOperations(adder, status);
    sampleOutput_->getUncommitControlOperation(adder, status);
    for (tRouteExpert* const route : {&sampleStop_, &convertClock_, &convertTimebase_})
        route->getUncommitControlOperation(adder, status);
}

// Compares with the value the user set, not a coerced one, so the answer does not depend on an
// earlier compile. A trigger that gives no analog source attribute is passed over.
bool tTestTimingExpert::watches(const tName& channel, tStatus2& status) {
    return std::ranges::any_of(getTriggers(), [&](tTriggerExpert* trigger) {
        const tAttribute<tName>* const source =
            trigger->getAnalogChannelSourceAttribute(analogTrigger_, status);
        return source != nullptr && source->getUserValue() == channel;
    });
}

void tTestTimingExpert::compile(const tAnalogTriggerSourceInfo* channel,
                                nSylR100::tAITimingControllerSettings& settings, tStatus2& status) {
    // A compile can follow another, so coercions and analog trigger claims of the last one are
    // dropped before new ones are made.
    forgetCoercions(status);
    analogTrigger_.resetClaims();
    const tStartTriggerExpert::tDelayCounter delayCounter = compileClocks(status);
    // A low level inverted is a constant high, so this signal needs no source of its own.
    sampleStop_.specifyRoute(nTerminal::kLow, nTerminal::kAISampleStop, kSignalInverted, status);
    sampleOutput_->compileExport(nTerminal::kAISampleStart, kSignalUnchanged, nullptr, status);

    const tTriggerContext context{timingType_, analogTrigger_, channel};
    // The start delay is counted with the clocks that compileClocks has just chosen, which is why
    // the triggers come after it.
    settings.siLoadA = start_->resolveDelay(context, nTerminal::kAIStartTrigger, delayCounter, status);
    settings.preTriggerScans =
        reference_->resolvePretriggerSamples(context, nTerminal::kAIReferenceTrigger, sampleMode_, status);
    pause_->commit(context, nTerminal::kAIPauseTrigger, status);
    // Comes after all three triggers, since each of them got analogTrigger_ through the context
    // and may have made demands on it.
    analogTrigger_.commit(status);

    const bool isFinite = getSampleMode() == kFinite;
    if (isFinite && getSamples() < board_->aiRecord->timing->scanCount.minimum)
        raise(status, kStatusValueOutOfRange, tReport().attribute(samples_).device(device_));
    const u32 lag = board_->aiRecord->converter->parameters->scanCountOffset;
    settings.timingMode = 3;
    // The coerced divisor is a result of compileClocks and would be stale or missing before it.
    settings.siLoadB = divisor_.getCoercedValue();
    settings.acquisitionKind = isFinite ? 2 : 1;
    // With 1000 samples, 100 of them before the reference trigger, and an offset of 3 the engine
    // counts 1000 - 100 + 3 = 903 scans. A task that is not finite has no count and gets 0.
    // preTriggerScans must be set by now.
    settings.scanCount = isFinite ? getSamples() - settings.preTriggerScans + lag : 0;
}

// Works from the source to the converter: reference clock, master timebase, sample clock timebase,
// sample clock, convert clock. What the start trigger needs to count its delay is gathered on the
// way and returned.
tStartTriggerExpert::tDelayCounter tTestTimingExpert::compileClocks(tStatus2& status) {
    const nSylRLP100::tAITimingRecord& limits = *board_->aiRecord->timing;
    resolveReferenceClock(status);
    getTimebase().resolveMasterTimebase(status);
    compileTimebaseExport(status);

    tStartTriggerExpert::tDelayCounter counter{{}, {}, nullptr, limits.startDelay};
    // A divisor set by the user takes the place of the rate; then no rate goes into the choice of
    // a timebase.
    const f64k wanted = divisor_.isDefault(status) ? rate_.getUserValue() : f64k();
    std::span<const u32> candidates;
    // The divisor returned here is dropped: the call is made for the candidates, from which the
    // next call picks one that suits the start delay too.
    selectDivisorFromList(wanted, limits.sampleClockDivisor, candidates, status);
    const u32 divisor =
        selectDivisorFromList(start_->getDelayRate(wanted, status), limits.startDelay, candidates, status);
    counter.timebaseRate = resolveTimebase(divisor, nTerminal::kAISampleClockTimebase, false, false, status);

    tEdgeInvertableInputRouteExpert& clock = getSampleClockRoute();
    // On demand the timebase itself is the sample clock and externalClock stays null. Otherwise
    // the ratio is rounded down to a divisor, with 1e-7 added first so that a ratio of
    // 1999.99999999, meant to be 2000, does not become 1999.
    if (timingType_.getCoercedValue() == kOnDemand)
        clock.specifyRoute(nTerminal::kAISampleClockTimebase, nTerminal::kAISampleClock, kSignalUnchanged,
                           status);
    else
        counter.externalClock = resolveSampleClockRate(
            limits.sampleClockDivisor, nTerminal::kAISampleClock,
            [](f64 ratio) { return roundToUnsigned32(std::floor(ratio + 1e-7)); }, false,
            &counter.sampleClockRate, status);

    // An external sample clock also drives the converter, with the same terminal and polarity, so
    // both act on the same edge. Without one the convert clock runs from its own timebase.
    if (counter.externalClock != nullptr)
        convertClock_.specifyRoute(counter.externalClock->getCoercedValue(), nTerminal::kAIConvertClock,
                                   clock.getPolarityModifiers(), status);
    else
        convertClock_.specifyRoute(nTerminal::kAIConvertClockTimebase, nTerminal::kAIConvertClock,
                                   kSignalUnchanged, status);
    convertTimebase_.specifyRoute(nTerminal::kAISampleClockTimebase, nTerminal::kAIConvertClockTimebase,
                                  kSignalUnchanged, status);
    return counter;
}

}  // namespace nTest
