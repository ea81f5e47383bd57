/*
 * Declares the supervisors for a task's output timing engine and for the wait on its sample clock.
 * Each pairs a primitive with a traits constant that names the operations to run on it, and takes
 * further control codes in controlOwn. The wait supervisor gets its engine from the timing
 * supervisor through a linker, and getTiming has one to give only while the engine is reserved.
 */
#pragma once

#include "kvrtkit/creators.h"
#include "kvvarop/aoRefactor/tAOWaitForNextSampleClock.h"
#include "kvvaror/settings/aoSettings.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"
#include "kvvaror/supervisors/tTrackedSupervisor.h"

// The supervisors of an output task's sample clock.
namespace nSylR100 {

using nSylP100::iAOTiming;
using nSylP100::tAOWaitForNextSampleClock;

// ---- The timing engine

class iAOTimingSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    // These numbers hold for this supervisor only: the DAC supervisor uses 257 and 258 to ground
    // and release outputs.
    static constexpr u32 kControlChangeInterval = 257;  // in: u32 ticks; out: u32, 1 when it was changed
    static constexpr u32 kControlCountUpdates = 258;    // out: u64 updates, i32 status code

    virtual iAOTiming* getTiming(nKvDiag100::tStatus2& status) = 0;  // null unless reserved
};

// Links a Client to the engine: it is given a getter of the supervisor and a setter of the Client,
// as timing_ below does with getTiming and setTiming.
template <class Client>
using tAOTimingLinker = nKvRtkit100::tSingularLinker<Client, iAOTimingSupervisor, iAOTiming*>;

// The supervisor's own codes come first because controlOwn must be able to refuse a commit before
// iAOTiming::commit runs for it.
inline constexpr tSupervisorTraits<iAOTiming> kAOTimingTraits{
    .unit = "tAOTimingSupervisor",
    .capabilities = nKvRtkit100::kSupCanAll,
    .operations = {.commit = &iAOTiming::commit,
                   .arm = &iAOTiming::arm,
                   .start = &iAOTiming::start,
                   .stop = &iAOTiming::stop,
                   .disarm = &iAOTiming::disarm,
                   .uncommit = &iAOTiming::uncommit},
    .order = tControlOrder::kOwnCodesFirst,
};

class tAOTimingSupervisor final
    : public tTrackedSupervisor<iAOTiming, tAORefactorTimingSettings, kAOTimingTraits,
                                tPooledPrimitive<iAOTiming, &tAORefactorTimingSettings::identifier>>,
      public iAOTimingSupervisor {
  public:
    // A status that has already failed yields null, even when an engine is reserved.
    iAOTiming* getTiming(tStatus2& status) override { return status.code >= 0 ? getPrimitive() : nullptr; }

  private:
    void applySettings(iAOTiming& timing, tStatus2& status) override {
        timing.setSettings(settings_.timingRecord, status);
    }
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;

    void changeInterval(iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status);
    void countUpdates(iControlParameterBlock* out, tStatus2& status);
};

// ---- The wait for the next update

inline constexpr tSupervisorTraits<tAOWaitForNextSampleClock> kAOWFNSCTraits{
    .unit = "tAOWaitForNextSampleClockSupervisor",
    .capabilities = nKvRtkit100::kSupCanCommit | nKvRtkit100::kSupCanArm | nKvRtkit100::kSupCanDisarm |
                    nKvRtkit100::kSupCanUncommit,
    .operations = {.commit = &tAOWaitForNextSampleClock::commit,
                   .arm = &tAOWaitForNextSampleClock::arm,
                   .disarm = &tAOWaitForNextSampleClock::disarm,
                   .uncommit = &tAOWaitForNextSampleClock::uncommit},
};

class tAOWaitForNextSampleClockSupervisor final
    : public tTrackedSupervisor<tAOWaitForNextSampleClock, tAOWaitForNextSampleClockSettings, kAOWFNSCTraits,
                                nKvRtkit100::tSingularCreator<tAOWaitForNextSampleClock>>,
      public tSampleClockWaitSupervisor {
  public:
    tAOWaitForNextSampleClockSupervisor() { linkers_.members = {&timing_}; }
    // The handle is withdrawn here, while the members and the override of wait still exist. Once a
    // base destructor runs, a call through the handle could no longer reach them.
    ~tAOWaitForNextSampleClockSupervisor() override { withdrawHandle(); }

  private:
    void applySettings(tAOWaitForNextSampleClock& primitive, tStatus2&) override {
        primitive.setSettings(settings_.wfnscRecord);
    }
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override {
        return controlWait(code, in, out, status);
    }
    void wakeWaiting(tAOWaitForNextSampleClock& primitive, tStatus2&) override { primitive.cancel(); }

    nKvRt100::iRuntimeFacade& getRuntime() override { return *runtime_; }
    // Without a primitive the call does nothing and reports no error; the timeout is not kept here
    // for a later primitive.
    void setTimeout(u32 milliseconds, tStatus2& status) override {
        if (getPrimitive() != nullptr)
            getPrimitive()->setTimeout(milliseconds, status);
    }
    void wait(tStatus2& status) override;

    tAOTimingLinker<tAOWaitForNextSampleClock> timing_{settings_.timingSupervisorID, getPrimitive(),
                                                       &iAOTimingSupervisor::getTiming,
                                                       &tAOWaitForNextSampleClock::setTiming};
};

}  // namespace nSylR100
