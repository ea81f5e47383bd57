#pragma once

#include <memory>

#include "kvdiagp/statusHelpers.h"
#include "kvrtkit/tSupStateTracker.h"
#include "kvrtp/drivers.h"

// A service that works only on a board's own host, used from another one.
namespace nSylR100 {

// Sets a supervisor up on the host, sends it one code and removes it again, even if the code has failed.
// Gives the settings their id.
void callOnHost(const std::string& hostName, nKvRt100::iPrimitiveSettings& settings,
                std::string_view supervisorName, u32 code, nKvRt100::iControlParameterBlock* in,
                nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status);

// The supervisor that callOnHost sets up. While it is reserved it has a service, created on a proxy of the
// device that its settings name as `deviceGUID`. The constructor takes the places that errors name: for
// settings of another class, and for a control code without a service.
template <class Service, class Settings>
class tServiceSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;
    using iControlParameterBlock = nKvRt100::iControlParameterBlock;

  public:
    tServiceSupervisor(const nKvDiag100::tOrigin& wrongSettings, const nKvDiag100::tOrigin& noService)
        : wrongSettings_(wrongSettings), noService_(noService) {}

    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade*,
                    tStatus2& status) final {
        deploy(settings, status);
        tracker_.endTransition(nKvRtkit100::kSupTransitionInitialize, status);
    }
    void deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) final {
        const auto* const block = nKvBroker100::castTo<const Settings>(&settings);
        if (block == nullptr)
            raise(status, kStatusInconsistent, wrongSettings_);
        tryAllocate(&status.code, [&] { settings_ = *block; });
    }
    void link(nKvRt100::iPrimitiveSupervisorMap&, tStatus2& status) final {
        tracker_.endTransition(nKvRtkit100::kSupTransitionLink, status);
    }
    void reserveResource(tStatus2& status) final {
        nKvRt120::tDriverProxy proxy(settings_.deviceGUID, status);
        if (status.code < 0)
            return;
        service_ = makeService(proxy, status);
        if (status.code < 0)
            service_.reset();
        tracker_.endTransition(nKvRtkit100::kSupTransitionReserveResource, status);
    }
    void linkResource(tStatus2& status) final {
        tracker_.endTransition(nKvRtkit100::kSupTransitionLinkResource, status);
    }
    void unlinkResource(tStatus2& status) final {
        tracker_.endTransition(nKvRtkit100::kSupTransitionUnlinkResource, status);
    }
    void releaseResource(tStatus2& status) final {
        service_.reset();
        tracker_.endTransition(nKvRtkit100::kSupTransitionReleaseResource, status);
    }
    void unlink(tStatus2& status) final { tracker_.endTransition(nKvRtkit100::kSupTransitionUnlink, status); }
    void control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) final {
        if (service_ == nullptr)
            raise(status, kStatusObjectMissing, noService_);
        if (status.code >= 0)
            serve(*service_, code, in, out, status);
    }
    void requestCancel(tStatus2&) final {}
    void commitCancel(tStatus2&) final {}

  protected:
    // The proxy is valid only during the call.
    virtual std::unique_ptr<Service> makeService(nKvRt120::tDriverProxy& proxy, tStatus2& status) = 0;
    virtual void serve(Service& service, u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                       tStatus2& status) = 0;

    Settings settings_;

  private:
    const nKvDiag100::tOrigin wrongSettings_, noService_;
    nKvRtkit100::tSupStateTracker tracker_;
    std::unique_ptr<Service> service_;
};

}  // namespace nSylR100
