/*
 * Turns the route or terminal settings of a task into one tRouteSettings block and keeps it filed
 * with the settings manager. The setters of a route only store values; compile fills a new block
 * through compileWith, which files it, or withdraws the filed one if the new block is empty or
 * something fails on the way. initialize has to come first, as compileWith refuses to work without
 * a manager. Switching is left to the control operations, which name the block by its primitive
 * id.
 */
#include "kvroute2p/taskRoutes.h"

#include <utility>

#include "kvroute2p/routeReports.h"
#include "kvtaskp/tSettingsManager.h"

namespace nKvRoute220 {

using namespace nKvRoute210;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using nKvExpert200::getBoardEnvironment;
using nKvRt100::tControlOperation;

namespace {

template <class Setting, class Value>
void keepSetting(Setting& setting, const Value& value, tStatus2& status) {
    // The assignment may allocate, so a failure has to end up in the status instead of leaving the
    // setter as an exception.
    tryAllocate(&status.code, [&] { setting = value; });
}

}  // namespace

// ---- The filed block

tRouteFiler::~tRouteFiler() {
    nKvDiag100::runDropped([&](tStatus2& own) { release(own); });
}

void tRouteFiler::initialize(iPrimitiveSettingsManager* manager, tStatus2& status) {
    if (manager == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    // The old manager has to get its block and id back before manager_ is replaced. utilities_ was
    // made from the old one as well, so the next compile makes it anew.
    release(status);
    manager_ = manager;
    utilities_.reset();
}

void tRouteFiler::setDefaultDevice(const tGUID& device, tStatus2& status) {
    keepSetting(defaultDevice_, device, status);
}

template <class Fill>
void tRouteFiler::compileWith(tStatus2& status, Fill fill) {
    if (manager_ == nullptr)
        raise(status, kStatusObjectMissing);
    // An error from before the call leaves the filed block alone; one that arises below withdraws
    // it.
    if (status.code < 0)
        return;
    if (utilities_ == nullptr)
        utilities_ = tTerminalUtilitiesFactory::createTerminalUtilities(*manager_, status);
    tRouteSettings block;
    tryAllocate(&status.code, [&] { fill(*utilities_, block); });
    // An empty block is no error: a route whose destinations are all empty names just withdraws
    // what it filed before.
    const bool isEmpty = block.routes.empty() && block.terminals.empty();
    if (status.code >= 0 && !isEmpty)
        file(block, status);
    if (status.code < 0 || isEmpty)
        release(status);
}

void tRouteFiler::file(tRouteSettings& block, tStatus2& status) {
    if (filed_ && nKvBroker100::haveEqualFields(*filed_, block))
        return;
    // The id stays the same over updates, so control operations handed out earlier still name this
    // block. It is stored before the block is added, so that release can return it if adding
    // fails.
    if (!filed_)
        primitiveID_ = manager_->allocatePrimitiveID(status);
    block.setRuntimePrimitiveID(primitiveID_, status);
    if (filed_)
        manager_->updatePrimitiveSettings(block, getBoardEnvironment(), nKvExpert200::kLinksKept, status);
    else
        manager_->addPrimitiveSettings(block, tRouteSupervisor::kClassName, getBoardEnvironment(), status);
    keepSetting(filed_, block, status);
}

void tRouteFiler::release(tStatus2& status) {
    filed_.reset();
    // Taking the id out first makes a second release do nothing. Without an id the return comes
    // before manager_ is used, which may still be null.
    const u32 id = std::exchange(primitiveID_, nKvRt100::kNoPrimitiveID);
    if (id == nKvRt100::kNoPrimitiveID)
        return;
    // The block goes before its id. Each step has a status of its own, so a failed removal does
    // not keep the id from being given back.
    runMerged(status,
              [&](tStatus2& own) { manager_->removePrimitiveSettings(id, getBoardEnvironment(), own); });
    runMerged(status, [&](tStatus2& own) { manager_->releasePrimitiveID(id, own); });
}

tControlOperation tRouteFiler::getCommitControlOperation(tStatus2& status) const {
    return status.code >= 0 ? tControlOperation{primitiveID_, nKvRt100::kControlCommit} : tControlOperation();
}

tControlOperation tRouteFiler::getUncommitControlOperation(tStatus2& status) const {
    return status.code >= 0 ? tControlOperation{primitiveID_, nKvRt100::kControlUncommit}
                            : tControlOperation();
}

// ---- Routes

void tRouteSpecifier::setSource(const tName& source, tStatus2& status) {
    keepSetting(source_, source, status);
}

void tRouteSpecifier::setDestination(const tName& destination, tStatus2& status) {
    // Replaces the whole list, including one from setDestinations.
    tryAllocate(&status.code, [&] { destinations_ = {destination}; });
}

void tRouteSpecifier::setDestinations(const std::vector<tName>& destinations, tStatus2& status) {
    keepSetting(destinations_, destinations, status);
}

void tRouteSpecifier::setSignalModifiers(u32 modifiers, tStatus2& status) {
    keepSetting(modifiers_, modifiers, status);
}

void tRouteSpecifier::attachAttributeToPolarity(i32 attributeID, tStatus2& status) {
    // The id has no influence on the route; compile lists it in the error report.
    keepSetting(polarityAttribute_, attributeID, status);
}

void tRouteSpecifier::attachAttributeToSource(i32 attributeID, tStatus2& status) {
    keepSetting(sourceAttribute_, attributeID, status);
}

void tRouteSpecifier::attachAttributeToDestination(i32 attributeID, tStatus2& status) {
    keepSetting(destinationAttribute_, attributeID, status);
}

void tRouteSpecifier::setErrorOnIdenticalTerminals(u32 enabled, tStatus2& status) {
    keepSetting(refusesIdentical_, enabled != 0, status);
}

void tRouteSpecifier::compile(tStatus2& status) {
    compileWith(status, [&](iTerminalUtilities& utilities, tRouteSettings& block) {
        for (const tName& destination : destinations_) {
            // The destinations "a", "" and "b" give two routes.
            if (destination.empty())
                continue;
            // Kept apart so that the error can be raised again with both names. The first failure
            // ends the loop, and the routes gathered so far are dropped, as compileWith files
            // nothing after an error.
            tStatus2 own;
            addRoute(destination, utilities, block, own);
            if (own.code >= 0)
                continue;
            // The report holds the names as the user gave them.
            std::vector<i32> attributes;
            // In the order source, destination, polarity; an id that was not attached is left out.
            for (const std::optional<i32>& id :
                 {sourceAttribute_, destinationAttribute_, polarityAttribute_}) {
                if (id)
                    attributes.push_back(*id);
            }
            return raiseAboutTerminals(status, own.code, defaultDevice_, {source_.str(), destination.str()},
                                       attributes);
        }
    });
}

void tRouteSpecifier::addRoute(const tName& destination, iTerminalUtilities& utilities, tRouteSettings& block,
                               tStatus2& status) const {
    // Unless identical terminals count as an error, such a pair adds no route. If all pairs are
    // like this, the block stays empty and nothing is filed.
    if (!refusesIdentical_ && utilities.namesSameTerminal(source_, destination, defaultDevice_, status) != 0)
        return;
    tRoute route;
    route.modifiers = modifiers_;
    tGUID destinationDevice;
    // Written again for each destination, but from the same source and default device, so the
    // routes of a block share one device.
    utilities.parseTerminalName(source_, defaultDevice_, block.device, route.source, status);
    utilities.parseTerminalName(destination, defaultDevice_, destinationDevice, route.destination, status);
    if (destinationDevice != block.device)
        raise(status, kStatusNoRoute);
    // Asks only whether the board has the path, which somebody else may hold at the moment. Taking
    // it is left to the supervisor.
    tPoolOfRoutingPools::checkRoutes(block.device, {route}, status);
    block.routes.push_back(std::move(route));
}

}  // namespace nKvRoute220

// ---- Terminals

namespace nKvRoute230 {

void tTerminalOperationSpecifier::setWhatToDo(u32 flavour, nKvDiag100::tStatus2& status) {
    // Nothing is stored, since the one flavour accepted is what compile carries out.
    if (flavour != kKeepTerminal)
        raise(status, kStatusNotSupported);
}

void tTerminalOperationSpecifier::setTerminal(const nKvRoute220::tName& terminal,
                                              nKvDiag100::tStatus2& status) {
    nKvRoute220::keepSetting(terminal_, terminal, status);
}

void tTerminalOperationSpecifier::compile(nKvDiag100::tStatus2& status) {
    compileWith(status, [&](nKvRoute220::iTerminalUtilities& utilities, nKvRoute210::tRouteSettings& block) {
        // The parser writes the local name straight into the new entry of the block. Without a
        // terminal the block stays empty, and compileWith withdraws the one filed before.
        if (!terminal_.empty())
            utilities.parseTerminalName(terminal_, defaultDevice_, block.device,
                                        block.terminals.emplace_back(), status);
    });
}

}  // namespace nKvRoute230
