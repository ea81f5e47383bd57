#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <span>
#include <string_view>

#include "kvrtkit/linkers.h"
#include "kvrtkit/reservers.h"

namespace nSylR100 {

using nKvDiag100::tReportID;

// The states of a plain supervisor. A supervisor without an arm step runs in kPlainActive; one with an arm
// step is armed in kPlainActive and runs in kPlainRunning.
enum tPlainState : u32 {
    kPlainConstructed,
    kPlainInitialized,
    kPlainLinked,
    kPlainReserved,
    kPlainResourceLinked,
    kPlainCommitted,
    kPlainActive,
    kPlainRunning,
    kPlainUnchanged,  // only in tables: the control code leaves the state as it is
};

// A control code that a supervisor accepts: up to two operations of its primitive, and where they lead.
template <class Primitive>
struct tPlainControl {
    using tOperation = void (Primitive::*)(nKvDiag100::tStatus2&);

    u32 code;
    std::array<tOperation, 2> operations;
    tPlainState next;
};

template <class Primitive>
struct tPlainTraits {
    std::string_view unit;               // that errors name
    tReportID noPrimitive{}, refusal{};  // for a control code that comes without a primitive, or is refused
    std::span<const tPlainControl<Primitive>> controls{};
};

// A supervisor that reserves one primitive, hands it its settings and runs a table of control codes on it, in
// whatever state they come. A step forward counts when it has succeeded, a step back always. Derived classes
// add what else they reserve and link to `reservers_` and `linkers_`, and override the rest of what they do.
template <class Primitive, class Settings, const tPlainTraits<Primitive>& kTraits>
class tPlainSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;
    using iControlParameterBlock = nKvRt100::iControlParameterBlock;

  public:
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    tStatus2& status) override {
        if (status.code < 0)
            return;
        runtime_ = runtime;
        deploy(settings, status);
        advance(kPlainInitialized, status);
    }
    void deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) final {
        if (status.code < 0)
            return;
        const auto* const block = nKvBroker100::castTo<const Settings>(&settings);
        if (block == nullptr)
            return setCode(&status.code, kStatusWrongClass);
        if (tryAllocate(&status.code, [&] { settings_ = *block; }))
            acceptSettings(status);
        if (getPrimitive() != nullptr && status.code >= 0)
            applySettings(*getPrimitive(), status);
    }
    void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) final {
        linkers_.link(map, status);
        advance(kPlainLinked, status);
    }
    void reserveResource(tStatus2& status) final {
        reservers_.reserve(status);
        if (status.code < 0)
            return;
        attach(*getPrimitive(), status);
        if (status.code >= 0)
            applySettings(*getPrimitive(), status);
        undoOnError(status, [this](tStatus2& own) { giveBack(own); });
        advance(kPlainReserved, status);
    }
    void linkResource(tStatus2& status) final {
        linkers_.linkResource(status);
        advance(kPlainResourceLinked, status);
    }
    void unlinkResource(tStatus2& status) final {
        linkers_.unlinkResource(status);
        state_ = kPlainReserved;
    }
    void releaseResource(tStatus2& status) final {
        giveBack(status);
        state_ = kPlainLinked;
    }
    void unlink(tStatus2& status) final {
        linkers_.unlink(status);
        state_ = kPlainInitialized;
    }
    void control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) final {
        if (status.code < 0)
            return;
        if (getPrimitive() == nullptr)
            return raise(status, kStatusObjectMissing, {kTraits.unit, kTraits.noPrimitive});
        if (const tControl* const row = findControl(code))
            runControl(*row, status);
        else if (!controlOwn(code, in, out, status))
            raise(status, kStatusNotSupported, {kTraits.unit, kTraits.refusal});
    }
    void requestCancel(tStatus2& status) final {
        if (status.code >= 0)
            primitive_.whileHeld([&](Primitive& primitive) { wakeWaiting(primitive, status); });
    }
    // Undoes the steps that the supervisor has reached according to its state, the last one first.
    void commitCancel(tStatus2& status) final {
        const tPlainState reached = state_;
        if (reached < kPlainCommitted || getPrimitive() == nullptr)
            return;
        for (const auto& [forward, back] : kOpposites) {
            const tControl* const step = findControl(forward);
            if (step != nullptr && step->next <= reached && findControl(back) != nullptr)
                runControl(*findControl(back), status);
        }
        state_ = kPlainResourceLinked;
    }

    tPlainState getState() const { return state_; }  // from any thread

    // For supervisors that are linked to this one. Null, with an error, while nothing is reserved.
    Primitive* getPrimitive(tStatus2& status) const {
        if (getPrimitive() == nullptr)
            raise(status, kStatusObjectMissing, {kTraits.unit});
        return getPrimitive();
    }

  protected:
    Primitive* const& getPrimitive() const { return primitive_.get(); }

    // New settings have come; there may be no primitive yet. An identifier that is appended to
    // `settings_.primitiveId` here is part of the next reservation.
    virtual void acceptSettings(tStatus2&) {}
    // attach follows the reservation of the primitive, detach comes before its release, also after an attach
    // that has failed.
    virtual void attach(Primitive&, tStatus2&) {}
    virtual void detach(Primitive&, tStatus2&) {}
    // The primitive gets its settings: when it has been attached, and when there are new ones.
    virtual void applySettings(Primitive&, tStatus2&) {}
    // What the supervisor itself does at a code of the table, before the primitive.
    virtual void beginControl(u32, tStatus2&) {}
    // Handles control codes that need more than a row of the table. Returns false for any other code.
    virtual bool controlOwn(u32, iControlParameterBlock*, iControlParameterBlock*, tStatus2&) {
        return false;
    }
    // Called from another thread: ends a call that waits in the primitive.
    virtual void wakeWaiting(Primitive&, tStatus2&) {}

    Settings settings_;
    nKvRt100::iRuntimeFacade* runtime_ = nullptr;
    nKvRtkit100::tSingularReserver<Primitive> primitive_{settings_.primitiveId, runtime_};
    nKvRtkit100::tMultiReserver reservers_{{&primitive_}};
    nKvRtkit100::tMultiLinker linkers_;

  private:
    using tControl = tPlainControl<Primitive>;

    struct tOpposite {
        u32 forward, back;
    };
    static constexpr tOpposite kOpposites[] = {{nKvRt100::kControlStart, nKvRt100::kControlStop},
                                               {nKvRt100::kControlArm, nKvRt100::kControlDisarm},
                                               {nKvRt100::kControlCommit, nKvRt100::kControlUncommit}};

    static const tControl* findControl(u32 code) {
        for (const tControl& row : kTraits.controls)
            if (row.code == code)
                return &row;
        return nullptr;
    }
    void runControl(const tControl& row, tStatus2& status) {
        if (std::ranges::find(kOpposites, row.code, &tOpposite::back) == std::end(kOpposites))
            return goForward(row, status);
        runMerged(status, [&](tStatus2& own) { beginControl(row.code, own); });
        runEach(row, status);
        advance(row.next, {});
    }
    // An operation that fails undoes itself. If the second one fails, the operations of the opposite control
    // code undo the first.
    void goForward(const tControl& row, tStatus2& status) {
        beginControl(row.code, status);
        run(row.operations[0], status);
        if (status.code < 0)
            return;
        run(row.operations[1], status);
        for (const auto& [forward, back] : kOpposites)
            if (status.code < 0 && forward == row.code && findControl(back) != nullptr)
                nKvDiag100::runDropped([&](tStatus2& own) { runEach(*findControl(back), own); });
        advance(row.next, status);
    }
    void runEach(const tControl& row, tStatus2& status) {
        for (const typename tControl::tOperation operation : row.operations)
            runMerged(status, [&](tStatus2& own) { run(operation, own); });
    }
    void run(typename tControl::tOperation operation, tStatus2& status) {
        if (operation != nullptr && status.code >= 0)
            (getPrimitive()->*operation)(status);
    }
    void advance(tPlainState next, const tStatus2& status) {
        if (status.code >= 0 && next != kPlainUnchanged)
            state_ = next;
    }
    void giveBack(tStatus2& status) {
        if (getPrimitive() != nullptr)
            runMerged(status, [this](tStatus2& own) { detach(*getPrimitive(), own); });
        reservers_.release(status);
    }

    std::atomic<tPlainState> state_ = kPlainConstructed;
};

}  // namespace nSylR100
