/*
 * Connects a board's signals with terminals by handing names to a strategy over the routing
 * library. The strategy has to exist before attributes are adopted, and adopted attributes serve
 * both the lookup by ID and the route's errors. A route is set up as destinations, source and
 * modifiers, then compiled; its commit and uncommit operations are collected afterwards. Input
 * experts replace placeholder names by the default source and can invert the signal. Output
 * experts divide the destinations into those that need a route and the one terminal that has the
 * signal already. One status runs through each sequence and carries the first failure to its end.
 */
#include "kvvarox/routes/routeExperts.h"

namespace nSylX100 {

// ---- Every route

void tRouteExpert::initialize(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                              const iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status) {
    // Both pointers are checked before a member is written, so a rejected call leaves a new expert
    // without a strategy, the state that isReady reports as kStatusObjectMissing.
    if (parameters == nullptr)
        raise(status, kStatusInconsistent);
    if (terminals == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    owner_ = owner;
    terminals_ = terminals;
    device_ = device;
    strategy_ = createRouteSpecifierStrategy(*parameters, status);
    if (strategy_ == nullptr)
        return;
    strategy_->initialize(owner, status);
    strategy_->setDefaultDevice(device, status);
    // A strategy that could not be set up is dropped again. A non-null strategy_ therefore means
    // that its owner and default device have been accepted, and isReady can rely on the pointer
    // alone.
    if (status.code < 0)
        strategy_.reset();
}

// The member pointer selects which end of the route, or its polarity, the attribute's ID is
// attached to. The list keeps a reference to the caller's attribute, which is a member of the
// derived expert here, and nothing is adopted without a strategy.
void tRouteExpert::adopt(tAttributeBase& attribute, tAttach attach, tStatus2& status) {
    if (!isReady(status))
        return;
    attribute.setOwner(owner_);
    (*strategy_.*attach)(attribute.getID(), status);
    attributes_.addFirst(attribute, status);
}

// Answers for two things at once: the strategy exists and the status holds no earlier error.
// Warnings, which are positive codes, still count as ready.
bool tRouteExpert::isReady(tStatus2& status) const {
    if (strategy_ == nullptr)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

iAttribute* tRouteExpert::queryAttribute(i32 id, tStatus2& status) {
    return attributes_.getAttributePtr(id, status);
}

void tRouteExpert::exportAttributes(iObjectWriter& writer, tStatus2& status) {
    attributes_.exportAttributes(writer, status);
}

void tRouteExpert::forgetCoercions(tStatus2& status) {
    attributes_.forgetCoercions(status);
}

void tRouteExpert::specifyRouteToList(const tName& source, const std::vector<tName>& destinations,
                                      u32 modifiers, tStatus2& status) {
    if (!isReady(status))
        return;
    strategy_->setDestinations(destinations, status);
    compileRoute(source, modifiers, status);
}

void tRouteExpert::specifyRoute(const tName& source, const tName& destination, u32 modifiers,
                                tStatus2& status) {
    if (!isReady(status))
        return;
    strategy_->setDestination(destination, status);
    compileRoute(source, modifiers, status);
}

// Callers have checked isReady and set the destinations. Compiling comes last because it works on
// what the setters have stored; source, modifiers and the check for identical terminals are set
// anew each time, so nothing of them is left from the route before.
void tRouteExpert::compileRoute(const tName& source, u32 modifiers, tStatus2& status) {
    strategy_->setSource(source, status);
    strategy_->setSignalModifiers(modifiers, status);
    strategy_->setErrorOnIdenticalTerminals(1, status);
    strategy_->compile(status);
}

void tRouteExpert::releaseRoute(tStatus2& status) {
    // Only the missing strategy is tested, not isReady, so that a route is still released when the
    // status already carries an error.
    if (strategy_ == nullptr)
        return raise(status, kStatusObjectMissing);
    strategy_->release(status);
}

void tRouteExpert::getCommitControlOperation(tControlAdder& adder, tStatus2& status) {
    // The order of the test matters: isReady guards the null strategy, and only a route that
    // expects operations is asked for one.
    if (isReady(status) && strategy_->expectsControlOperations(status) != 0)
        adder.addItem(strategy_->getCommitControlOperation(status), status);
}

void tRouteExpert::getUncommitControlOperation(tControlAdder& adder, tStatus2& status) {
    if (isReady(status) && strategy_->expectsControlOperations(status) != 0)
        adder.addItem(strategy_->getUncommitControlOperation(status), status);
}

// False also stands for a failure, so the status must be consulted to tell a different terminal
// from a comparison that was not made. Names without a device are compared as seen from device_.
bool tRouteExpert::isTerminal(const tName& name, const tName& terminal, tStatus2& status) const {
    return isReady(status) && terminals_->namesSameTerminal(name, terminal, device_, status) != 0;
}

// Gives an empty name if the expert is not ready.
tName tRouteExpert::expand(const tName& name, tStatus2& status) const {
    tName fullName;
    if (isReady(status))
        terminals_->expandTerminalName(name, device_, fullName, status);
    return fullName;
}

// ---- Inputs

tInputRouteExpert::tInputRouteExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                                     i32 sourceID, const iRouteSpecifierStrategyParamBlock* parameters,
                                     tPlaceholders placeholders, tStatus2& status)
    : source_(sourceID), placeholders_(placeholders) {
    // The strategy must be there before the source is adopted. If this fails, adopt returns early
    // and the source is neither found nor exported.
    initialize(owner, terminals, device, parameters, status);
    adopt(source_, &iRouteSpecifierStrategy::attachAttributeToSource, status);
}

// An earlier error also gives true, so callers fall back on the default source without looking
// further at the user's name. With kWithPlaceholders, "" and "OnboardClock" give true and "PFI0"
// false; with kNoPlaceholders all three give false while the status is good.
bool tInputRouteExpert::isPlaceholderSource(const tStatus2& status) const {
    const tName& source = source_.getUserValue();
    return status.code < 0 ||
           (placeholders_ == kWithPlaceholders && (source.empty() || source == nTerminal::kOnboardClock));
}

// A placeholder is the default source by definition and needs no comparison. Other names are
// compared as terminals rather than as text, so a different spelling of the default can match too.
bool tInputRouteExpert::resolveSource(tStatus2& status) const {
    return isPlaceholderSource(status) ||
           isTerminal(source_.getUserValue(), source_.getDefaultValue(), status);
}

// The user's value stays as it is. For an empty source with placeholders, the route starts at the
// default value, and the full name of that default becomes the coerced value.
void tInputRouteExpert::specifyRouteFromSource(const tName& destination, u32 modifiers, tStatus2& status) {
    specifyRouteFrom(isPlaceholderSource(status) ? source_.getDefaultValue() : source_.getUserValue(),
                     destination, modifiers, status);
}

// The route comes first: its error tells more about a bad name than that of the expansion.
void tInputRouteExpert::specifyRouteFrom(const tName& source, const tName& destination, u32 modifiers,
                                         tStatus2& status) {
    // This call is virtual: in an invertable expert it passes through the override that applies
    // the fixed inversion.
    specifyRoute(source, destination, modifiers, status);
    source_.setCoercedValue(expand(source, status), status);
    source_.markVerified(status);
}

// Starts from the coerced value, not the user's, so a source that the owner has already coerced
// keeps its meaning and only gains its full name.
void tInputRouteExpert::expandSource(tStatus2& status) {
    source_.setCoercedValue(expand(source_.getCoercedValue(), status), status);
}

tInvertableInputRouteExpert::tInvertableInputRouteExpert(iTaskFacade* owner, iTerminalUtilities* terminals,
                                                         const tGUID& device, i32 sourceID,
                                                         const tPolarity& polarity,
                                                         const iRouteSpecifierStrategyParamBlock* parameters,
                                                         tPlaceholders placeholders, tStatus2& status)
    : tInputRouteExpert(owner, terminals, device, sourceID, parameters, placeholders, status),
      polarity_(polarity.attributeID),
      rule_(polarity) {
    // The base constructor has created the strategy by now, which adopt needs.
    adopt(polarity_, &iRouteSpecifierStrategy::attachAttributeToPolarity, status);
}

// Decides by the coerced polarity. For an edge expert, whose inverting value is kFalling, a
// falling edge gives kSignalInverted and any other value kSignalUnchanged.
u32 tInvertableInputRouteExpert::getPolarityModifiers() const {
    return polarity_.getCoercedValue() == rule_.invertingValue ? kSignalInverted : kSignalUnchanged;
}

void tInvertableInputRouteExpert::specifyRoute(const tName& source, const tName& destination, u32 modifiers,
                                               tStatus2& status) {
    // Two inversions cancel out. With invertsAll and kLow as the inverting value, a low level
    // arrives here as kSignalInverted and leaves as kSignalUnchanged, while a high level leaves
    // inverted. Routes to a list do not pass through here.
    if (rule_.invertsAll)
        modifiers = modifiers == kSignalInverted ? kSignalUnchanged : kSignalInverted;
    tInputRouteExpert::specifyRoute(source, destination, modifiers, status);
}

void tInvertableInputRouteExpert::specifyRouteWithPolarity(const tName& destination, tStatus2& status) {
    specifyRouteFromSource(destination, getPolarityModifiers(), status);
}

// Unlike specifyRouteFrom, this does not store `source` as the coerced value, since it may be a
// name internal to the board that the user never chose.
void tInvertableInputRouteExpert::specifyRouteFromWithPolarity(const tName& source, const tName& destination,
                                                               tStatus2& status) {
    specifyRoute(source, destination, getPolarityModifiers(), status);
    expandSource(status);
}

// ---- Outputs

void tOutputRouteExpert::initialize(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                                    i32 destinationsID, const iRouteSpecifierStrategyParamBlock* parameters,
                                    tStatus2& status) {
    if (status.code < 0)
        return;
    // The ID must be set before adopt, which hands it to the strategy.
    destinations_.setID(destinationsID);
    tRouteExpert::initialize(owner, terminals, device, parameters, status);
    adopt(destinations_, &iRouteSpecifierStrategy::attachAttributeToDestination, status);
    terminalOperation_.initialize(castToPrimitiveSettingsManagerOrFail(owner, status), status);
    terminalOperation_.setDefaultDevice(device, status);
    terminalOperation_.setWhatToDo(nKvRoute230::tTerminalOperationSpecifier::kKeepTerminal, status);
}

void tOutputRouteExpert::compileExport(const tName& source, u32 modifiers, const tName* ownTerminal,
                                       tStatus2& status) {
    exportTo(destinations_.getUserValue(), source, modifiers, ownTerminal, status);
}

// Splits the list, routes one part and keeps the other. With destinations PFI7 and PFI0 and PFI7
// as own terminal, only PFI0 is routed, PFI7 is kept, and the coerced value holds the full names
// of both.
void tOutputRouteExpert::exportTo(const std::vector<tName>& destinations, const tName& source, u32 modifiers,
                                  const tName* ownTerminal, tStatus2& status) {
    if (!isReady(status))
        return;
    std::vector<tName> routed, fullNames;
    bool isOwnTerminalUsed = false;
    for (const tName& destination : destinations) {
        if (ownTerminal != nullptr && isTerminal(destination, *ownTerminal, status))
            isOwnTerminalUsed = true;
        else
            tryAllocate(&status.code, [&] { routed.push_back(destination); });
    }
    // The list may be empty by now; compiling it still replaces the route of an earlier export.
    // The qualified call goes straight to the base version, past any override.
    tRouteExpert::specifyRouteToList(source, routed, modifiers, status);

    // The own terminal is kept only once the route has compiled. Otherwise a terminal kept by an
    // earlier export is let go, so that it does not stay taken for a list that no longer names it.
    if (isOwnTerminalUsed && status.code >= 0) {
        terminalOperation_.setTerminal(*ownTerminal, status);
        terminalOperation_.compile(status);
    } else {
        terminalOperation_.release(status);
    }

    // Runs over the full list, not `routed`, so the own terminal is reported as well; empty names
    // are left out.
    for (const tName& destination : destinations) {
        if (!destination.empty())
            tryAllocate(&status.code, [&] { fullNames.push_back(expand(destination, status)); });
    }
    destinations_.setCoercedValue(fullNames, status);
}

// Both parts are released, as exportTo may have set up either or both.
void tOutputRouteExpert::releaseRoute(tStatus2& status) {
    terminalOperation_.release(status);
    tRouteExpert::releaseRoute(status);
}

// The kept terminal and the route expect operations independently of each other. An export to the
// own terminal alone can thus still add one here.
void tOutputRouteExpert::getCommitControlOperation(tControlAdder& adder, tStatus2& status) {
    if (terminalOperation_.expectsCommitControlOperation(status) != 0)
        adder.addItem(terminalOperation_.getCommitControlOperation(status), status);
    tRouteExpert::getCommitControlOperation(adder, status);
}

void tOutputRouteExpert::getUncommitControlOperation(tControlAdder& adder, tStatus2& status) {
    if (terminalOperation_.expectsUncommitControlOperation(status) != 0)
        adder.addItem(terminalOperation_.getUncommitControlOperation(status), status);
    tRouteExpert::getUncommitControlOperation(adder, status);
}

}  // namespace nSylX100
