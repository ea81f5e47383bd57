/*
 * Adds a blocking wait to a tracked supervisor and offers it both as control codes and, through a
 * second interface, as a direct call.
 */
#pragma once

#include "kvvaror/supervisors/aiSupervisors.h"
#include "kvvaror/supervisors/iWaitForNextSampleClockPrimitiveSupervisor.h"

namespace nSylR100 {

using nSylP100::tBaseAIWFNSCPrimitive;

// Commit and arm are listed with their opposites but no start: the wait is no step of the life
// cycle and goes through controlOwn.
inline constexpr tSupervisorTraits<tBaseAIWFNSCPrimitive> kAIWFNSCTraits{
    .unit = "tBaseAIWFNSCSupervisor",
    .refusalLine = 255,
    .capabilities = nKvRtkit100::kSupCanCommit | nKvRtkit100::kSupCanArm | nKvRtkit100::kSupCanDisarm |
                    nKvRtkit100::kSupCanUncommit,
    .operations = kPassiveOperations<tBaseAIWFNSCPrimitive>,
};

// Keeps a loop of the application in step with the sample clock.
class tBaseAIWFNSCSupervisor final
    : public tTrackedSupervisor<tBaseAIWFNSCPrimitive, tAIWFNSCSettings, kAIWFNSCTraits>,
      public iWaitForNextSampleClockPrimitiveSupervisor {
  public:
    ~tBaseAIWFNSCSupervisor() override;

    void waitForNextSampleClock(tStatus2& status) override;

  private:
    void applySettings(tBaseAIWFNSCPrimitive& primitive, tStatus2& status) override;
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
    // Comes while another thread may be inside wait.
    void wakeWaiting(tBaseAIWFNSCPrimitive& primitive, tStatus2& status) override;

    // Raises an error below the committed state; callers go on to wait, which then returns at
    // once.
    void checkWait(tStatus2& status) const;
    void wait(tStatus2& status);
    void handOutHandle(iControlParameterBlock* out, tStatus2& status);

    u32 handle_ = 0;  // 0: nobody has asked for it
};

}  // namespace nSylR100
