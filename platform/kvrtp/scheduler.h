#pragma once

#include <atomic>

#include "kvhostp/iSync.h"
#include "kvrtp/supervisors.h"

namespace nKvSync100 {

// Links a timed loop to a board's sample clock or change detection.
class iSchedulerAction {
  public:
    virtual ~iSchedulerAction() = default;
    virtual void disarm(nKvDiag100::tStatus2& status) = 0;  // after the hardware has stopped
    virtual void arm(nKvDiag100::tStatus2& status) = 0;     // before the hardware starts
    // Called at interrupt level, with the number of events seen before and a period in ticks (0 without one).
    virtual void fire(u64 count, u32 period) = 0;
};

class iSchedulerActionSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    // The same object from initialize to the supervisor's end.
    virtual iSchedulerAction* getSchedulerAction(nKvDiag100::tStatus2& status) = 0;
};

class tSchedulerActionSettings : public nKvRt100::tPrimitiveSettings {
  public:
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
};

// Reserves nothing and accepts no control code.
class tSchedulerActionSupervisor : public iSchedulerActionSupervisor, private iSchedulerAction {
  public:
    tSchedulerActionSupervisor();

    // 1 with the count, 0 after the time-out (ms) or a requestCancel.
    u32 waitForFire(u32 timeout, u64& count, nKvDiag100::tStatus2& status);

    iSchedulerAction* getSchedulerAction(nKvDiag100::tStatus2& status) override;
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    nKvDiag100::tStatus2& status) override;
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) override;
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2& status) override;
    void releaseResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2& status) override;
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status) override;
    void requestCancel(nKvDiag100::tStatus2& status) override;
    void commitCancel(nKvDiag100::tStatus2& status) override;

  private:
    void disarm(nKvDiag100::tStatus2& status) override;
    void arm(nKvDiag100::tStatus2& status) override;
    void fire(u64 count, u32 period) override;

    nKvRt100::iRuntimeFacade* runtime_ = nullptr;
    tSyncPointer fired_;
    std::atomic<u64> count_ = 0;
    std::atomic<bool> isArmed_ = false;
    std::atomic<bool> isCancelled_ = false;
};

}  // namespace nKvSync100
