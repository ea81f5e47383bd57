/*
 * Finds paths between the terminals of one board, counts who holds the nodes along them and writes
 * the node values to the board's routables. reserve searches and takes, commit writes the values
 * group by group, uncommit writes idle values back, and release gives the reservation up. Holders
 * and writers are counted apart: holders fix the value a node may have, writers decide when it is
 * sent. commit, uncommit and release need a handle that exists, since they look it up with at,
 * which throws otherwise.
 */
#include "kvroute2p/tRoutingPool.h"

#include <algorithm>

#include "kvroute2p/routeReports.h"

namespace nKvRoute210 {

using nKvDiag100::tStatus2;

namespace {

std::u16string widenName(std::string_view name) {
    return {name.begin(), name.end()};
}

// The names of a topography are ASCII.
constexpr i32 toLowerLetter(i32 unit) {
    // Works on i32 so that char and char16_t names compare as plain numbers: 'D' gives 68 - 65 +
    // 97 = 100, which is 'd'.
    return unit >= 'A' && unit <= 'Z' ? unit - 'A' + 'a' : unit;
}

}  // namespace

// ---- Life cycle

tRoutingPool::tRoutingPool(const nKvBroker100::tGUID& device, std::unique_ptr<tRoutingDeviceNode> node,
                           tStatus2& status)
    : device_(device), node_(std::move(node)) {
    openTopography(status);
    tryAllocate(&status.code, [&] {
        // Nodes get consecutive indices across the groups, and connections refer to nodes by these
        // indices. With groups of 3 and 2 nodes, 0 to 2 belong to group 0 and 3 to 4 to group 1. A
        // group without nodes still uses up its number.
        for (u32 group = 0; const tRoutingDeviceNode::tGroup& each : node_->getGroups()) {
            for (u32 i = 0; i < each.nodeCount; ++i)
                nodes_.push_back({each.firstNode + i, group});
            ++group;
        }
        // A node is staged only for its first or its last writer, so one send holds it once at
        // most and stage never has to grow the vector.
        staged_.reserve(nodes_.size());
        // Has to come before the resize, because it also catches a topography that could not be
        // opened, where information_ is null.
        if (!fitsTopography())
            return raise(status, kStatusInconsistent);
        terminals_.resize(information_->terminals.size());
    });
}

tRoutingPool::~tRoutingPool() {
    // topography_ is set only after its reference was added, so this release has its counterpart.
    if (topography_ != nullptr)
        nKvDiag100::runDropped([&](tStatus2& own) { topography_->releaseReference(own); });
}

void tRoutingPool::openTopography(tStatus2& status) {
    auto topography = nKvBroker100::createByName<nKvRoute230::iReferenceCountingTopography>(
        node_->getTopographyClassName(), &status.code);
    if (topography != nullptr)
        topography->addReference(status);
    if (status.code < 0)
        return;
    topography_ = std::move(topography);
    information_ = topography_->getTopography();
}

// Later code indexes nodes_ with the node numbers of the connections and checks no range, so a
// number past the end is refused here. kNoNode passes; it stands for no claim at all.
bool tRoutingPool::fitsTopography() const {
    const auto isKnown = [&](u16 node) { return node == kNoNode || node < nodes_.size(); };
    return information_ != nullptr && node_->getGeneratorVersion() == kGeneratorVersion &&
           node_->getVerticesCount() == information_->terminals.size() &&
           std::ranges::all_of(information_->connections, [&](const tConnection& connection) {
               return isKnown(connection.selectNode) && isKnown(connection.optionNode);
           });
}

// ---- Search

bool tRoutingPool::exists(u16 terminal) const {
    // The mask has one bit per terminal set: set 3 is there with mask 8, as 8 >> 3 & 1 is 1, but
    // not with mask 4.
    const u8 set = information_->terminals[terminal].terminalSet;
    return set == kAlwaysThere || (node_->getTerminalSetsMask() >> set & 1) != 0;
}

template <class Name>
std::optional<u16> tRoutingPool::findTerminal(const Name& name) const {
    // Internal terminals, terminals this board lacks and empty names never match. Case is ignored
    // and the first match wins.
    for (u16 index = 0; const tTerminal& terminal : information_->terminals) {
        if (!name.empty() && !terminal.isInternal && exists(index) &&
            std::ranges::equal(terminal.name, name, {}, toLowerLetter, toLowerLetter))
            return index;
        ++index;
    }
    return std::nullopt;
}

// Paths may share a held node if they want the same value: a node held at 5 admits another claim
// of 5, but not one of 6.
bool tRoutingPool::isFree(const tClaim& claim) const {
    return claim.node == kNoNode || nodes_[claim.node].holders == 0 ||
           nodes_[claim.node].value == claim.value;
}

// Breadth first over (terminal, inverted yet), so the path is a shortest one and inverts once at most.
std::optional<tRoutingPool::tPath> tRoutingPool::search(u16 source, u16 destination, bool isInverted,
                                                        tSearch among) const {
    struct tVisit {
        u16 terminal;
        bool isInverted;
        std::vector<tClaim> claims;
    };
    // In a search for what is free, terminals in static use or kept by a task are closed.
    const auto isOpen = [&](u16 terminal) {
        return exists(terminal) &&
               (among == tSearch::kWholeBoard || terminals_[terminal].use == tTerminalState::kForRoutes);
    };
    // Serves as the queue and as the record of what was reached, each entry with the claims
    // gathered on its way.
    std::vector<tVisit> visits{{source, false, {}}};

    // True when it has arrived.
    const auto follow = [&](std::size_t from, const tConnection& connection, bool inverts) {
        const tClaim select{connection.selectNode, connection.selectValue};
        const tClaim option{connection.optionNode,
                            inverts ? connection.invertedOptionValue : connection.optionValue};
        if (among == tSearch::kWhatIsFree && !(isFree(select) && isFree(option)))
            return false;
        const u16 reached = connection.destination;
        const bool hasInverted = visits[from].isInverted || inverts;
        // Reaching the destination with the wrong polarity is no arrival. Only internal terminals
        // lead on, so a path does not run through a third outside terminal. Each pair of terminal
        // and polarity leads on once, which ends the search even where connections form a loop.
        const bool hasArrived = reached == destination && hasInverted == isInverted;
        const bool leadsOn = information_->terminals[reached].isInternal &&
                             std::ranges::none_of(visits, [&](const tVisit& visit) {
                                 return visit.terminal == reached && visit.isInverted == hasInverted;
                             });
        if (hasArrived || leadsOn) {
            // Copied, because several connections can branch off from one visit. The arrival is
            // pushed too, since the loop below takes the finished path from visits.back().
            std::vector<tClaim> claims = visits[from].claims;
            for (const tClaim& claim : {select, option}) {
                if (claim.node != kNoNode)
                    claims.push_back(claim);
            }
            visits.push_back({reached, hasInverted, std::move(claims)});
        }
        return hasArrived;
    };

    // By index, because follow appends to visits during the loop, which can invalidate iterators
    // and references.
    for (std::size_t from = 0; from < visits.size(); ++from) {
        for (const tConnection& connection : information_->connections) {
            if (connection.source != visits[from].terminal || !isOpen(connection.source) ||
                !isOpen(connection.destination))
                continue;
            const bool mayInvert =
                isInverted && !visits[from].isInverted && connection.invertedOptionValue != kCannotInvert;
            if (follow(from, connection, false) || (mayInvert && follow(from, connection, true)))
                return tPath{source, destination, std::move(visits.back().claims)};
        }
    }
    return std::nullopt;
}

// Nothing after an error. May throw for lack of memory.
std::optional<tRoutingPool::tPath> tRoutingPool::findPath(const tRoute& route, tSearch among,
                                                          tStatus2& status) const {
    const std::optional<u16> source = findTerminal(route.source);
    const std::optional<u16> destination = findTerminal(route.destination);
    const bool isInverted = route.modifiers == kSignalInverted;
    // When the wanted search fails, a second one over the whole board tells the reasons apart: a
    // path found there means that somebody holds part of it, none means that the board has no such
    // path.
    if (!isInverted && route.modifiers != kSignalUnchanged)
        report(kStatusInconsistent, route, status);
    else if (!source || !destination)
        report(kStatusNoSuchTerminal, route, status);
    else if (source == destination)
        report(kStatusRouteToItself, route, status);
    else if (std::optional<tPath> path = search(*source, *destination, isInverted, among))
        return path;
    else if (search(*source, *destination, isInverted, tSearch::kWholeBoard))
        report(kStatusHeldByOther, route, status);
    else
        report(kStatusNoRoute, route, status);
    return std::nullopt;
}

void tRoutingPool::report(i32 code, const tRoute& route, tStatus2& status) const {
    raiseAboutTerminals(status, code, device_, {widenName(route.source), widenName(route.destination)});
}

void tRoutingPool::check(const tRoute& route, tStatus2& status) const {
    tryAllocate(&status.code, [&] { findPath(route, tSearch::kWholeBoard, status); });
}

// ---- Reservations

void tRoutingPool::reserveAll(tStatus2& status) {
    const auto isTaken = [](const tTerminalState& state) { return state.use != tTerminalState::kForRoutes; };
    // Node holders need no test of their own, as they come only from entries in reservations_. A
    // reservation without routes blocks this too.
    if (isReservedWhole_ || !reservations_.empty() || std::ranges::any_of(terminals_, isTaken))
        return raiseAboutTerminals(status, kStatusHeldByOther, device_, {});
    isReservedWhole_ = true;
}

std::optional<u16> tRoutingPool::takeTerminal(std::u16string_view name, tTerminalState::tUse use,
                                              tStatus2& status) {
    const std::optional<u16> terminal = findTerminal(name);
    if (!terminal)
        raiseAboutTerminals(status, kStatusNoSuchTerminal, device_, {name});
    else if (isReservedWhole_ || terminals_[*terminal].use != tTerminalState::kForRoutes ||
             terminals_[*terminal].routes != 0)
        raiseAboutTerminals(status, kStatusHeldByOther, device_, {name});
    // Also true for an error from before the call, so a caller that goes through a list takes
    // nothing more after the first failure.
    if (status.code < 0)
        return std::nullopt;
    terminals_[*terminal].use = use;
    return terminal;
}

void tRoutingPool::reserveTerminal(std::u16string_view name, tStatus2& status) {
    takeTerminal(name, tTerminalState::kStatic, status);
}

void tRoutingPool::releaseTerminal(std::u16string_view name) {
    const std::optional<u16> terminal = findTerminal(name);
    // A terminal kept by a task is not freed here, but by the release of its reservation.
    if (terminal && terminals_[*terminal].use == tTerminalState::kStatic)
        terminals_[*terminal].use = tTerminalState::kForRoutes;
}

void tRoutingPool::takeRoute(const tRoute& route, tReservation& reservation, tStatus2& status) {
    if (isReservedWhole_)
        return report(kStatusHeldByOther, route, status);
    std::optional<tPath> found = findPath(route, tSearch::kWhatIsFree, status);
    if (!found)
        return;
    // Recorded before any counter changes: if this throws, the counters still agree with the paths
    // that release will walk.
    const tPath& path = reservation.paths.emplace_back(std::move(*found));
    ++terminals_[path.source].routes;
    ++terminals_[path.destination].routes;
    // Counted per claim: a node on two paths has 2 holders and becomes free only when both are
    // released.
    for (const tClaim& claim : path.claims) {
        nodes_[claim.node].value = claim.value;
        ++nodes_[claim.node].holders;
    }
}

void tRoutingPool::reserve(u32 handle, const std::vector<tRoute>& routes,
                           const std::vector<std::string>& terminals, tStatus2& status) {
    tryAllocate(&status.code, [&] {
        tReservation& reservation = reservations_[handle];
        // With the room made first, push_back cannot throw after takeTerminal has marked a
        // terminal, which release would then not know of.
        reservation.terminals.reserve(terminals.size());
        // Terminals go before routes, so a route that begins or ends at one of them fails with
        // kStatusHeldByOther.
        for (const std::string& name : terminals) {
            if (const auto terminal = takeTerminal(widenName(name), tTerminalState::kKeptByTask, status))
                reservation.terminals.push_back(*terminal);
        }
        // Each route is searched with the claims of the earlier ones in place, so it has to fit
        // them as well.
        for (auto route = routes.begin(); route != routes.end() && status.code >= 0; ++route)
            takeRoute(*route, reservation, status);
    });
    // Gives back what was taken before the failure. The handle is missing if its map entry could
    // not be created.
    if (status.code < 0 && holds(handle))
        release(handle, status);
}

void tRoutingPool::release(u32 handle, tStatus2& status) {
    // Has to come before the erase, as it walks the paths stored in the reservation.
    uncommit(handle, status);
    const tReservation& reservation = reservations_.at(handle);
    for (const tPath& path : reservation.paths) {
        --terminals_[path.source].routes;
        --terminals_[path.destination].routes;
        for (const tClaim& claim : path.claims)
            --nodes_[claim.node].holders;
    }
    for (const u16 terminal : reservation.terminals)
        terminals_[terminal].use = tTerminalState::kForRoutes;
    reservations_.erase(handle);
}

// ---- Switching

void tRoutingPool::commit(u32 handle, tStatus2& status) {
    tReservation& reservation = reservations_.at(handle);
    // A second pass would count the writers twice, and one uncommit could not bring them back to
    // 0.
    if (status.code < 0 || reservation.isCommitted)
        return;
    u32 group = 0;
    // group moves on past a group that failed, so that takeBack includes it: after a failure in
    // group 1 it is 2, and groups 1 and 0 are undone.
    for (; group < node_->getGroups().size() && status.code >= 0; ++group) {
        for (const tPath& path : reservation.paths) {
            for (const tClaim& claim : path.claims) {
                // Only the first writer stages the value. If two reservations share a node, the
                // second commit raises writers from 1 to 2 and sends nothing for it.
                if (tNodeState& node = nodes_[claim.node]; node.group == group && node.writers++ == 0)
                    stage(node, claim.value);
            }
        }
        sendStaged(group, status);
    }
    reservation.isCommitted = status.code >= 0;
    undoOnError(status, [&](tStatus2& own) { takeBack(reservation, group, own); });
}

void tRoutingPool::uncommit(u32 handle, tStatus2& status) {
    tReservation& reservation = reservations_.at(handle);
    if (std::exchange(reservation.isCommitted, false))
        takeBack(reservation, static_cast<u32>(node_->getGroups().size()), status);
}

// Undoes the commit of the first `groupCount` groups, the last one first.
void tRoutingPool::takeBack(const tReservation& reservation, u32 groupCount, tStatus2& status) {
    // The test comes before the decrement, so the unsigned counter runs from groupCount - 1 to 0,
    // and a count of 0 does nothing.
    for (u32 group = groupCount; group-- > 0;) {
        for (auto path = reservation.paths.rbegin(); path != reservation.paths.rend(); ++path) {
            for (auto claim = path->claims.rbegin(); claim != path->claims.rend(); ++claim) {
                // The idle value goes out with the last writer only: with two writers, the first
                // uncommit leaves 1 and the value stands.
                if (tNodeState& node = nodes_[claim->node]; node.group == group && --node.writers == 0)
                    stage(node, node.configuration->idleValue);
            }
        }
        // The loop goes on after an error, so that the writers of the remaining groups are still
        // counted down.
        runMerged(status, [&](tStatus2& own) { sendStaged(group, own); });
    }
}

void tRoutingPool::stage(const tNodeState& node, u32 value) {
    // A node without an attribute is counted like the others, but nothing is sent for it.
    if (node.configuration->attributeID != kNoAttribute)
        staged_.push_back({node.configuration->attributeID, value});
}

void tRoutingPool::sendStaged(u32 group, tStatus2& status) {
    iRoutableResource* const routable = node_->getGroups()[group].routable;
    if (routable != nullptr && !staged_.empty()) {
        routable->setRoutingAttributes(staged_, status);
        routable->flush(status);
    }
    // Cleared after an error or without a routable too, as leftovers would go to the routable of
    // the next group.
    staged_.clear();
}

}  // namespace nKvRoute210
