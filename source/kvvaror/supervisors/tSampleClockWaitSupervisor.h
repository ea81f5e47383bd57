#pragma once

#include <atomic>

#include "kvrtp/supervisors.h"
#include "kvvaror/supervisors/iWaitForNextSampleClockPrimitiveSupervisor.h"

namespace nSylR100 {

// The ways in which an application waits for a sample clock, of input or output: by control codes, or through
// the handle that one of them gives.
class tSampleClockWaitSupervisor : public iWaitForNextSampleClockPrimitiveSupervisor {
  public:
    static constexpr u32 kControlWait = 400, kControlWaitWithTimeout = 401, kControlOpenWait = 402;

    void waitForNextSampleClock(nKvDiag100::tStatus2& status) final;

  protected:
    // Returns false when the code is none of these.
    bool controlWait(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                     nKvDiag100::tStatus2& status);
    // Called by the destructor of the final class. Returns when nobody waits through the handle any more.
    void withdrawHandle();

  private:
    virtual nKvRt100::iRuntimeFacade& getRuntime() = 0;
    virtual void setTimeout(u32 milliseconds, nKvDiag100::tStatus2& status) = 0;
    virtual void wait(nKvDiag100::tStatus2& status) = 0;

    void takeTimeout(nKvRt100::iControlParameterBlock* in, nKvDiag100::tStatus2& status);
    void handOutHandle(nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status);

    u32 handle_ = 0;                // 0: nobody has asked for it
    std::atomic<u32> timeout_ = 0;  // milliseconds; the last time-out that a control code has brought
};

}  // namespace nSylR100
