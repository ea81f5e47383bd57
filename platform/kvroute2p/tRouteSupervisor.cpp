/*
 * Turns the runtime's calls for one task's routing settings into calls on tPoolOfRoutingPools.
 * deploy keeps a private copy of the settings, reserveResource exchanges them for a reservation
 * number, and control switches the routes of that reservation on or off. The number and the
 * committed flag are all that ties the object to the pool, and releaseResource resets both. The
 * order is deploy, reserve, commit; a commit without a reservation is refused.
 */
#include "kvroute2p/tRouteSupervisor.h"

#include <utility>

#include "kvdiagp/statusHelpers.h"

namespace nKvRoute210 {

using nKvDiag100::tStatus2;

tRouteSupervisor::~tRouteSupervisor() {
    nKvDiag100::runDropped([&](tStatus2& own) { releaseResource(own); });
}

void tRouteSupervisor::initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade*,
                                  tStatus2& status) {
    deploy(settings, status);
}

void tRouteSupervisor::deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    const auto* const block = nKvBroker100::castTo<const tRouteSettings>(&settings);
    if (block == nullptr)
        return raise(status, kStatusWrongClass);
    if (settings_ != nullptr && nKvBroker100::haveEqualFields(*settings_, *block))
        return;
    // Copied before anything is released, so that a failed copy leaves the old settings,
    // reservation and switching as they were.
    std::unique_ptr<tRouteSettings> copy = nKvBroker100::copyObject(*block, &status.code);
    if (copy == nullptr)
        return;
    // Read before releaseResource clears both, to bring the new settings to the same stage as the
    // old ones.
    const bool wasReserved = reservation_ != 0, wasCommitted = isCommitted_;
    releaseResource(status);
    settings_ = std::move(copy);
    if (wasReserved)
        reserveResource(status);
    if (wasCommitted)
        commit(status);
}

void tRouteSupervisor::reserveResource(tStatus2& status) {
    if (settings_ == nullptr)
        raise(status, kStatusObjectMissing);
    else if (reservation_ == 0)
        reservation_ = tPoolOfRoutingPools::reserveRoutes(settings_->device, settings_->routes,
                                                          settings_->terminals, status);
}

void tRouteSupervisor::releaseResource(tStatus2& status) {
    isCommitted_ = false;
    // A second release passes 0, which the pool accepts.
    tPoolOfRoutingPools::releaseRoutes(std::exchange(reservation_, 0), status);
}

void tRouteSupervisor::control(u32 code, nKvRt100::iControlParameterBlock*, nKvRt100::iControlParameterBlock*,
                               tStatus2& status) {
    switch (code) {
        case nKvRt100::kControlCommit: return commit(status);
        case nKvRt100::kControlUncommit: return uncommit(status);
        default: return raise(status, kStatusNotSupported);
    }
}

void tRouteSupervisor::commit(tStatus2& status) {
    if (reservation_ == 0)
        return raise(status, kStatusInconsistent);
    tPoolOfRoutingPools::commitRoutes(reservation_, status);
    // A repeated commit that fails does not clear the flag.
    isCommitted_ = isCommitted_ || status.code >= 0;
}

void tRouteSupervisor::uncommit(tStatus2& status) {
    isCommitted_ = false;
    tPoolOfRoutingPools::uncommitRoutes(reservation_, status);
}

}  // namespace nKvRoute210
