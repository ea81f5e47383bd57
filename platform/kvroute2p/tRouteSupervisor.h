/*
 * Defines the settings block for the routes and terminals of one device, and the supervisor that
 * carries it out. tRouteFiler files the block under kClassName; the supervisor then turns reserve,
 * commit, uncommit and release into operations on one reservation of tPoolOfRoutingPools. The link
 * steps do nothing here.
 */
#pragma once

#include "kvroute2p/routing.h"
#include "kvrtp/tListedSettings.h"

namespace nKvRoute210 {

// Routes and terminals of one device that a task takes together.
struct tRouteSettings : nKvRt100::tListedSettings<tRouteSettings> {
    // One device for the whole block: the names below are local to it.
    nKvBroker100::tGUID device;
    std::vector<tRoute> routes;
    // Kept free of routes, including those of this block.
    std::vector<std::string> terminals;

    static auto listFields(auto& r) { return nKvBroker100::fields(r.device, r.routes, r.terminals); }
};

// Holds the routes and terminals while it is reserved. The routes are switched from commit to uncommit.
class tRouteSupervisor final : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    static constexpr std::string_view kClassName = "nKvRoute210::tRouteSupervisor";

    ~tRouteSupervisor() override;

    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    nKvDiag100::tStatus2& status) override;
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) override;
    void link(nKvRt100::iPrimitiveSupervisorMap&, nKvDiag100::tStatus2&) override {}
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2&) override {}
    void unlinkResource(nKvDiag100::tStatus2&) override {}
    void releaseResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2&) override {}
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) override;
    void requestCancel(nKvDiag100::tStatus2&) override {}
    // Switches the routes off but keeps the reservation.
    void commitCancel(nKvDiag100::tStatus2& status) override { uncommit(status); }

  private:
    void commit(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);

    // Null until a deploy has succeeded.
    std::unique_ptr<tRouteSettings> settings_;
    // 0 while nothing is reserved.
    u32 reservation_ = 0;
    // Tells deploy whether to switch the new routes on.
    bool isCommitted_ = false;
};

}  // namespace nKvRoute210
