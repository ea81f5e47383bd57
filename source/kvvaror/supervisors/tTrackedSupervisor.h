#pragma once

#include <string_view>

#include "kvrtkit/linkers.h"
#include "kvrtkit/reservers.h"
#include "kvrtkit/tAutoController.h"

namespace nSylR100 {

using nKvDiag100::tReportID;

// What a supervisor does with a control code.
enum class tControlOrder {
    kOperationFirst,  // the primitive's operation, then the supervisor's own codes, then the refusal of
                      // others
    kOwnCodesFirst,   // its own codes, then the refusal, and only then the operation
    kOperationOnly,   // other codes do nothing
};

// The primitive that an identifier in the settings names.
template <class Primitive, auto kIdentifier>
struct tPooledPrimitive : nKvRtkit100::tSingularReserver<Primitive> {
    template <class Settings>
    tPooledPrimitive(const Settings& settings, nKvRt100::iRuntimeFacade* const& runtime)
        : nKvRtkit100::tSingularReserver<Primitive>(settings.*kIdentifier, runtime) {}
};

// What tells one supervisor from another besides its primitive and its settings.
template <class Primitive>
struct tSupervisorTraits {
    std::string_view unit;  // that errors name
    tReportID refusal{};    // for a control code that is refused
    // The standard control codes that are accepted, and the primitive's operation for each of them. With
    // kOperationFirst the operation runs even if the code is then refused.
    u32 capabilities = 0;
    nKvRtkit100::tControlOperations<Primitive> operations{};
    tControlOrder order = tControlOrder::kOperationFirst;
};

// A supervisor that reserves one primitive, hands it its settings and runs control codes on it. Derived
// classes add what else they reserve and link to `reservers_` and `linkers_`, and override the rest of what
// they do. The holder, which is made from the settings and the runtime, says where the primitive comes from.
template <class Primitive, class Settings, const tSupervisorTraits<Primitive>& kTraits,
          class Holder = tPooledPrimitive<Primitive, &Settings::primitiveId>>
class tTrackedSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;
    using iControlParameterBlock = nKvRt100::iControlParameterBlock;

  public:
    tTrackedSupervisor() { tracker_.setCapabilities(kTraits.capabilities); }

    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    tStatus2& status) final {
        if (status.code < 0)
            return;
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionInitialize, status);
        runtime_ = runtime;
        findServices(status);
        deploy(settings, status);
    }
    void deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) final {
        if (status.code < 0)
            return;
        const auto* const block = nKvBroker100::castTo<const Settings>(&settings);
        if (block == nullptr)
            return setCode(&status.code, kStatusWrongClass);
        checkSettings(*block, status);
        if (status.code >= 0 && tryAllocate(&status.code, [&] { settings_ = *block; }))
            acceptSettings();
        if (getPrimitive() != nullptr && status.code >= 0)
            applySettings(*getPrimitive(), status);
    }
    void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) final {
        if (status.code < 0)
            return;
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionLink, status);
        linkers_.link(map, status);
    }
    void reserveResource(tStatus2& status) final {
        if (status.code < 0)
            return;
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionReserveResource, status);
        reservers_.reserve(status);
        if (status.code < 0)
            return;
        applySettings(*getPrimitive(), status);
        nSylRLP100::undoOnError(status, [this](tStatus2& own) { reservers_.release(own); });
    }
    void linkResource(tStatus2& status) final {
        if (status.code < 0)
            return;
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionLinkResource, status);
        isCancelled_ = false;
        linkers_.linkResource(status);
    }
    void unlinkResource(tStatus2& status) final {
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionUnlinkResource, status);
        linkers_.unlinkResource(status);
    }
    void releaseResource(tStatus2& status) final {
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionReleaseResource, status);
        reservers_.release(status);
    }
    void unlink(tStatus2& status) final {
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionUnlink, status);
        linkers_.unlink(status);
    }
    void control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) final {
        if (status.code < 0)
            return;
        const tGuard guard(tracker_, code, status);
        if (tracker_.canControl(code))
            isCancelled_ = false;
        if (kTraits.order == tControlOrder::kOwnCodesFirst && controlOwnOrRefuse(code, in, out, status))
            return;
        nKvRtkit100::tAutoController<Primitive>(kTraits.operations, code, getPrimitive(), tracker_, status);
        if (kTraits.order == tControlOrder::kOperationFirst && status.code >= 0)
            controlOwnOrRefuse(code, in, out, status);
    }
    void requestCancel(tStatus2& status) final {
        if (status.code < 0)
            return;
        isCancelled_ = true;
        primitive_.whileHeld([&](Primitive& primitive) { wakeWaiting(primitive, status); });
    }
    void commitCancel(tStatus2& status) final {
        const tGuard guard(tracker_, nKvRtkit100::kSupTransitionCommitCancel, status);
        nKvRtkit100::unwindOnCommitCancel(tracker_, *this, status);
        isCancelled_ = false;
    }

    // For supervisors that are linked to this one. Null, with an error, while nothing is reserved.
    Primitive* getPrimitive(tStatus2& status) const {
        if (getPrimitive() == nullptr)
            raise(status, kStatusObjectMissing, {kTraits.unit});
        return getPrimitive();
    }

  protected:
    Primitive* const& getPrimitive() const { return primitive_.get(); }

    // Called once, before the first settings come: finds what the supervisor needs of its runtime.
    virtual void findServices(tStatus2&) {}
    // An error status refuses the new settings, and the old ones stay.
    virtual void checkSettings(const Settings&, tStatus2&) {}
    // New settings have come; there may be no primitive yet.
    virtual void acceptSettings() {}
    // The primitive gets its settings: when it has been reserved, and when there are new ones.
    virtual void applySettings(Primitive&, tStatus2&) {}
    // Handles the control codes that only this kind of supervisor has. Returns false for any other code.
    virtual bool controlOwn(u32, iControlParameterBlock*, iControlParameterBlock*, tStatus2&) {
        return false;
    }
    // Called from another thread: ends a call that waits in the primitive.
    virtual void wakeWaiting(Primitive&, tStatus2&) {}
    // Called by an operation that has ended early: gives kStatusCancelled if a cancel has woken it.
    void checkCancelled(tStatus2& status) const {
        if (isCancelled_)
            raise(status, kStatusCancelled, {kTraits.unit});
    }

    Settings settings_;
    nKvRt100::iRuntimeFacade* runtime_ = nullptr;
    nKvRtkit100::tSupStateTracker tracker_;
    Holder primitive_{settings_, runtime_};
    nKvRtkit100::tMultiReserver reservers_{{&primitive_}};
    nKvRtkit100::tMultiLinker linkers_;

  private:
    using tGuard = nKvRtkit100::tSupStateGuard;

    // Returns false for a standard code that the supervisor accepts.
    bool controlOwnOrRefuse(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                            tStatus2& status) {
        if (controlOwn(code, in, out, status))
            return true;
        if (!tracker_.canControl(code))
            raise(status, kStatusNotSupported, {kTraits.unit, kTraits.refusal});
        return status.code < 0;
    }

    std::atomic<bool> isCancelled_ = false;
};

}  // namespace nSylR100
