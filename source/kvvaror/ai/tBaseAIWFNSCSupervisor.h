/*
 * Combines a tracked supervisor with the handling of clock waits: controlOwn sends its codes to
 * controlWait, and the overrides of setTimeout and wait lead to the primitive.
 */
#pragma once

#include "kvvaror/ai/aiSupervisors.h"
#include "kvvaror/supervisors/tSampleClockWaitSupervisor.h"

namespace nSylR100 {

using nSylP100::tBaseAIWFNSCPrimitive;

// The four capabilities match the four entries of the passive table, so a change of one calls for
// a change of the other.
inline constexpr tSupervisorTraits<tBaseAIWFNSCPrimitive> kAIWFNSCTraits{
    .unit = "tBaseAIWFNSCSupervisor",
    .refusal = tReportID{255},
    .capabilities = nKvRtkit100::kSupCanCommit | nKvRtkit100::kSupCanArm | nKvRtkit100::kSupCanDisarm |
                    nKvRtkit100::kSupCanUncommit,
    .operations = kPassiveOperations<tBaseAIWFNSCPrimitive>,
};

// Keeps a loop of the application in step with the sample clock.
class tBaseAIWFNSCSupervisor final
    : public tTrackedSupervisor<tBaseAIWFNSCPrimitive, tAIWFNSCSettings, kAIWFNSCTraits>,
      public tSampleClockWaitSupervisor {
  public:
    // Done here because a base destructor could no longer reach the overrides of this class
    // through virtual calls.
    ~tBaseAIWFNSCSupervisor() override { withdrawHandle(); }

  private:
    void applySettings(tBaseAIWFNSCPrimitive& primitive, tStatus2& status) override;
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override {
        return controlWait(code, in, out, status);
    }
    void wakeWaiting(tBaseAIWFNSCPrimitive& primitive, tStatus2& status) override;

    // Needs runtime_ to be set, since it is dereferenced without a test.
    nKvRt100::iRuntimeFacade& getRuntime() override { return *runtime_; }
    void setTimeout(u32 milliseconds, tStatus2& status) override;
    void wait(tStatus2& status) override;
    bool isWaitWanted(tStatus2& status) const;
};

}  // namespace nSylR100
