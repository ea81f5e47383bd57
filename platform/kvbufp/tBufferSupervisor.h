/*
 * Keeps a copy of a supervisor's settings and translates control codes into the virtual steps
 * commit, start, stop and uncommit. Derived classes override the steps and not the dispatch, which
 * is final. A failed status blocks the steps up but not the steps down, so a run that failed
 * halfway can still be taken apart.
 */
#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostMemory.h"
#include "kvrtp/supervisors.h"

namespace nKvBufR100 {

// What the supervisors of this library have in common: they keep their settings and take the six standard
// controls. Each overrides the steps in which it has something to do. The steps down never fail.
template <class Settings>
class tBufferSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade*,
                    nKvDiag100::tStatus2& status) override {
        // deploy is virtual, so an override of it also takes effect on initialization.
        deploy(settings, status);
    }
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) override {
        if (status.code < 0)
            return;
        // The cast checks the block's real class. Settings of another class raise
        // kStatusWrongClass and leave `settings_` as it was.
        const auto* const block = dynamic_cast<const Settings*>(&settings);
        if (block == nullptr)
            raise(status, kStatusWrongClass);
        else
            tryAllocate(&status.code, [&] { settings_ = *block; });
    }
    void link(nKvRt100::iPrimitiveSupervisorMap&, nKvDiag100::tStatus2&) override {}
    void reserveResource(nKvDiag100::tStatus2&) override {}
    void linkResource(nKvDiag100::tStatus2&) override {}
    void unlinkResource(nKvDiag100::tStatus2&) override {}
    void releaseResource(nKvDiag100::tStatus2&) override {}
    void unlink(nKvDiag100::tStatus2&) override {}
    void control(u32 code, nKvRt100::iControlParameterBlock*, nKvRt100::iControlParameterBlock*,
                 nKvDiag100::tStatus2& status) final {
        // A supervisor that takes no controls refuses even stop and uncommit.
        if (!acceptsControls())
            return raise(status, kStatusNotSupported);
        switch (code) {
            case nKvRt100::kControlCommit:
                if (status.code >= 0)
                    commit(status);
                return;
            case nKvRt100::kControlStart:
                if (status.code >= 0)
                    start(status);
                return;
            // Runs whatever the status says, since a failed start still needs its stop.
            case nKvRt100::kControlStop: return stop();
            case nKvRt100::kControlUncommit: return uncommit();
            case nKvRt100::kControlArm:
            case nKvRt100::kControlDisarm: return;
            default: raise(status, kStatusNotSupported);
        }
    }
    void requestCancel(nKvDiag100::tStatus2&) override {}
    // Goes straight to cancel(), without asking acceptsControls() or looking at the status.
    void commitCancel(nKvDiag100::tStatus2&) final { cancel(); }

  protected:
    virtual bool acceptsControls() const { return true; }
    virtual void commit(nKvDiag100::tStatus2&) {}
    virtual void start(nKvDiag100::tStatus2&) {}
    virtual void stop() {}
    virtual void uncommit() {}
    virtual void cancel() {
        // Stop comes before uncommit, so that nothing still runs on what uncommit gives back.
        stop();
        uncommit();
    }

    Settings settings_;
};

}  // namespace nKvBufR100
