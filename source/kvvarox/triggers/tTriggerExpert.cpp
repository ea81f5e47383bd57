/*
 * Compiles one trigger of a task: it turns the trigger's attributes into a route from a source to
 * the given terminal, and exports the signal from there. Digital triggers are routed straight from
 * their source, while level and window triggers first claim the shared comparator through
 * tAnalogTriggerSubExpert and then route its output event. That class calls back into the describe
 * methods, which add to a report the attributes behind a claim. Compiling starts by forgetting
 * earlier coercions, and commit operations are collected separately afterwards.
 */
#include "kvvarox/triggers/tTriggerExpert.h"

namespace nSylX100 {

// ---- Attributes

tTriggerExpert::tTriggerExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                               const iRouteSpecifierStrategyParamBlock* parameters, bool isAnalogAvailable,
                               const tTriggerSensitivity& sensitivity, const tTriggerAttributeIDs& ids,
                               tStatus2& status)
    : type_(ids.type),
      sensitivity_(sensitivity),
      isAnalogAvailable_(isAnalogAvailable),
      inputRoute_(owner, terminals, device, ids.digitalSource,
                  {ids.digitalPolarity, sensitivity.invertingPolarity, sensitivity.invertsAll}, parameters,
                  tInputRouteExpert::kNoPlaceholders, status),
      analogSource_(ids.analogSource),
      condition_(ids.condition),
      level_(ids.level),
      hysteresis_(ids.hysteresis),
      coupling_(ids.coupling),
      windowSource_(ids.windowSource),
      windowCondition_(ids.windowCondition),
      windowTop_(ids.windowTop),
      windowBottom_(ids.windowBottom),
      windowCoupling_(ids.windowCoupling) {
    type_.setOwner(owner);
    analogAttributes_.setOwner(owner);
    exportRoute_.initialize(owner, terminals, device, ids.destinations, parameters, status);
}

// Returns null for an unknown ID. The type is looked at first, but only with a good status.
iAttribute* tTriggerExpert::queryAttribute(i32 id, tStatus2& status) {
    if (id == type_.getID() && status.code >= 0)
        return &type_;
    tAttributeList* const own = getOwnAttributes();
    // The braced list is evaluated in full before the loop starts, so all four lookups run even if
    // the first one succeeds. The order decides which match wins, beginning with the trigger's own
    // attributes, if it has such a list.
    for (iAttribute* const found :
         {own != nullptr ? own->getAttributePtr(id, status) : nullptr,
          analogAttributes_.getAttributePtr(id, status), getOutputRouteExpert().queryAttribute(id, status),
          inputRoute_.queryAttribute(id, status)}) {
        if (found != nullptr)
            return found;
    }
    return nullptr;
}

void tTriggerExpert::propagateToAttributes(iObjectWriter& writer, tStatus2& status) {
    type_.exportUserDesiredValue(writer, status);
    getOutputRouteExpert().exportAttributes(writer, status);
    inputRoute_.exportAttributes(writer, status);
    analogAttributes_.exportAttributes(writer, status);
    if (const tAttributeList* const own = getOwnAttributes())
        own->exportAttributes(writer, status);
}

void tTriggerExpert::forgetCoercions(tStatus2& status) {
    inputRoute_.forgetCoercions(status);
    exportRoute_.forgetCoercions(status);
    analogAttributes_.forgetCoercions(status);
    if (tAttributeList* const own = getOwnAttributes())
        own->forgetCoercions(status);
}

// Tells the caller which attribute names a channel of the task, if any. Null means that the
// trigger is not analog, that the status had failed, or that the source is an external input, for
// which claimSource expects a null channel.
tAttribute<tName>* tTriggerExpert::getAnalogChannelSourceAttribute(
    const tAnalogTriggerSubExpert& analogTrigger, tStatus2& status) {
    if (status.code < 0 || !(isAnalog() || isWindow()))
        return nullptr;
    tAttribute<tName>& source = isWindow() ? windowSource_ : analogSource_;
    return analogTrigger.isSourceAllowed(source.getUserValue()) ? nullptr : &source;
}

// Values that are defaults do not count as asked for; only those set by the user or by an expert
// do.
bool tTriggerExpert::isAskedFor(const tAttributeBase& attribute) {
    return attribute.getState() == kStateUserSet || attribute.getState() == kStateExpertSet;
}

// ---- Compile

void tTriggerExpert::compileTrigger(const tTriggerContext& context, const tName& terminal, tStatus2& status) {
    const i32 type = getType();
    if (!isDigital() && !isWindow() && type != kAnalogEdge && type != kAnalogLevel && type != kNoTrigger)
        raise(status, kStatusInconsistent);
    // Must precede the routing, which writes new coerced values; those of an earlier compile would
    // otherwise linger, for example after a change of type.
    forgetCoercions(status);
    // This applies to digital triggers and to no trigger as well: an analog attribute that was set
    // is refused even if the present type would ignore it.
    if (!isAnalogAvailable_)
        refuseAnalogAttributes(status);
    if (status.code < 0)
        return;

    // Without a trigger the terminal is still driven, by the idle source. The last branch takes an
    // analog type that passed the check at the top although isAnalog() is false for it, and gives
    // the route back.
    if (type == kNoTrigger)
        inputRoute_.specifyRoute(sensitivity_.idleSource, terminal, kSignalUnchanged, status);
    else if (isDigital())
        routeDigitalSource(context, terminal, status);
    else if (isAnalog())
        routeLevel(context, terminal, status);
    else if (isWindow())
        routeWindow(context, terminal, status);
    else
        inputRoute_.releaseRoute(status);

    // Checked after routing, so that errors in the trigger's own attributes come up first.
    // On-demand timing remains allowed if there is no trigger.
    if (context.timingType.getCoercedValue() == kOnDemand)
        refuseWithoutClock(context.timingType, status);
    // The export starts at the terminal where the input route ends and leaves the signal
    // unchanged, since polarity or window inversion has been dealt with on the way in.
    getOutputRouteExpert().compileExport(terminal, kSignalUnchanged, nullptr, status);
}

// Gives up both routes before the type is checked, so that they are released even when the trigger
// is then refused for lack of a clock.
void tTriggerExpert::release(const tAttribute<i32>& timingType, tStatus2& status) {
    forgetCoercions(status);
    inputRoute_.releaseRoute(status);
    exportRoute_.releaseRoute(status);
    refuseWithoutClock(timingType, status);
}

void tTriggerExpert::refuseWithoutClock(const tAttribute<i32>& timingType, tStatus2& status) const {
    if (getType() != kNoTrigger)
        raise(status, kStatusTriggerNeedsClock, tReport().attribute(type_).attribute(timingType));
}

// Gathers every offending attribute into one report, so the user sees them together and not one
// per attempt.
void tTriggerExpert::refuseAnalogAttributes(tStatus2& status) const {
    tReport report;
    bool isRefused = false;
    const auto check = [&](const tAttributeBase& attribute, const auto& value) {
        if (!isAskedFor(attribute))
            return;
        report.attribute(attribute.getID(), value);
        isRefused = true;
    };
    const auto checkEach = [&](const auto&... attribute) {
        (check(attribute, attribute.getUserValue()), ...);
    };
    checkEach(analogSource_);
    check(condition_, static_cast<f64>(condition_.getUserValue()));
    checkEach(level_, hysteresis_, coupling_, windowSource_);
    check(windowCondition_, static_cast<f64>(windowCondition_.getUserValue()));
    checkEach(windowTop_, windowBottom_, windowCoupling_);
    if (isRefused)
        raise(status, kStatusNoAnalogTrigger, report);
}

void tTriggerExpert::routeDigitalSource(const tTriggerContext& context, const tName& terminal,
                                        tStatus2& status) {
    const tAttribute<tName>& source = inputRoute_.getSource();
    // An empty name is refused here, before the comparator's helper or the route gets to see it.
    if (source.getUserValue().empty())
        return raise(status, kStatusTriggerSourceMissing, tReport().attribute(source.getID()));
    // The chip helper is told of digital sources too; on a board without an analog trigger this
    // call does nothing. The polarity is applied by the route and not by the comparator.
    context.analogTrigger.claimDigitalSource(source.getUserValue(), *this, status);
    inputRoute_.specifyRouteWithPolarity(terminal, status);
}

void tTriggerExpert::routeLevel(const tTriggerContext& context, const tName& terminal, tStatus2& status) {
    // The value that means upward comes from sensitivity_, so the same code serves triggers whose
    // conditions use different constants.
    const bool isUpward = condition_.getCoercedValue() == sensitivity_.upwardCondition;
    const auto& signal =
        context.analogTrigger.claimSource(analogSource_, coupling_, context.channel, *this, status);
    // Needs the signal from claimSource, and so must follow it. The direction becomes part of the
    // comparator's mode, which is why the route below leaves the signal unchanged and why two
    // level triggers of opposite direction cannot share the comparator.
    context.analogTrigger.claimLevel(isUpward ? kAboveLevel : kBelowLevel, level_, hysteresis_, signal, *this,
                                     status);
    inputRoute_.specifyRoute(nTerminal::kAnalogComparisonEvent, terminal, kSignalUnchanged, status);
}

// Leaving and being outside are the comparator's signal inverted, so triggers may differ in that.
void tTriggerExpert::routeWindow(const tTriggerContext& context, const tName& terminal, tStatus2& status) {
    // Only the route depends on this. The window is claimed without it, so one trigger may use the
    // plain signal and another the inverted one, provided their thresholds agree.
    const bool isPlain = windowCondition_.getCoercedValue() == sensitivity_.plainWindowCondition;
    const auto& signal =
        context.analogTrigger.claimSource(windowSource_, windowCoupling_, context.channel, *this, status);
    context.analogTrigger.claimWindow(windowTop_, windowBottom_, signal, *this, status);
    inputRoute_.specifyRoute(nTerminal::kAnalogComparisonEvent, terminal,
                             isPlain ? kSignalUnchanged : kSignalInverted, status);
}

// The input route is committed before the output route; addUncommitControlOperations withdraws
// them in the opposite order.
void tTriggerExpert::addCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    inputRoute_.getCommitControlOperation(adder, status);
    getOutputRouteExpert().getCommitControlOperation(adder, status);
}

void tTriggerExpert::addUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    getOutputRouteExpert().getUncommitControlOperation(adder, status);
    inputRoute_.getUncommitControlOperation(adder, status);
}

// ---- Descriptions

namespace {

// Adds an attribute only if the present trigger type uses it, so that a report does not show
// values that have no effect.
template <class T>
void describeIf(bool isInUse, const tAttribute<T>& attribute, tReport& report) {
    if (isInUse)
        report.attribute(attribute);
}

}  // namespace

void tTriggerExpert::describeTriggerType(tReport& report) {
    report.attribute(type_);
}

// Three attributes can hold the source, depending on the type, and the one in use is reported.
void tTriggerExpert::describeSource(tReport& report) {
    describeIf(isAnalog(), analogSource_, report);
    describeIf(isWindow(), windowSource_, report);
    if (!isDigital())
        return;
    // The expansion is there to get a full name for the report. Its errors are dropped, because
    // the report already belongs to another error.
    nKvDiag100::runDropped([&](tStatus2& own) { inputRoute_.expandSource(own); });
    const tAttribute<tName>& source = inputRoute_.getSource();
    // Without a coerced name just the attribute's ID is reported, so that no empty value is shown.
    if (source.getCoercedValue().empty())
        report.attribute(source.getID());
    else
        report.attribute(source);
}

// A digital trigger's counterpart to the condition is the polarity of its input route.
void tTriggerExpert::describeCondition(tReport& report) {
    describeIf(isDigital(), inputRoute_.getPolarity(), report);
    describeIf(isAnalog(), condition_, report);
}

void tTriggerExpert::describeLevel(tReport& report) {
    describeIf(isAnalog(), level_, report);
}

void tTriggerExpert::describeHysteresis(tReport& report) {
    describeIf(isAnalog(), hysteresis_, report);
}

void tTriggerExpert::describeWindowCondition(tReport& report) {
    describeIf(isWindow(), windowCondition_, report);
}

// May be called for the lower code as well: claimWindow swaps this method with
// describeWindowBottom when the window is exchanged.
void tTriggerExpert::describeWindowTop(tReport& report) {
    describeIf(isWindow(), windowTop_, report);
}

void tTriggerExpert::describeWindowBottom(tReport& report) {
    describeIf(isWindow(), windowBottom_, report);
}

// Level and window triggers keep separate coupling attributes, though both are claimed as the same
// comparator setting.
void tTriggerExpert::describeCoupling(tReport& report) {
    describeIf(isAnalog(), coupling_, report);
    describeIf(isWindow(), windowCoupling_, report);
}

}  // namespace nSylX100
