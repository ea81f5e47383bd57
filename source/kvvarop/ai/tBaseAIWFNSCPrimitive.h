#pragma once

#include <atomic>

#include "kvvarop/ai/tBaseAIADC.h"
#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// Waits for the next sample clock, for loops that keep step with the acquisition.
class tBaseAIWFNSCPrimitive final : public tBaseAITimingControllerPrimitive::iSampleStartObserver {
  public:
    struct tSettings {
        bool waitsWhenLate = true;  // a wait that is late still waits for the next clock
        u32 uncheckedWaits = 100;   // this many waits after arm are never late
        bool lateIsWarning = false;
        bool polls = true;  // the converter's status; else an interrupt wakes the waiter
    };

    tBaseAIWFNSCPrimitive(tBaseAITimingControllerPrimitive& engine, tBaseAIADC& converter);
    ~tBaseAIWFNSCPrimitive() override;

    void commit(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2&) { requestStop(); }
    void uncommit(nKvDiag100::tStatus2& status);

    void setTimeout(u32 milliseconds, nKvDiag100::tStatus2& status);
    void wait(nKvDiag100::tStatus2& status);
    void requestStop();  // ends every wait until the next arm, from any thread
    bool isStopRequested() const { return isStopRequested_; }

    tSettings settings;

  private:
    u32 notify(tBaseAITimingControllerPrimitive& engine, nKvDiag100::tStatus2& status) override;
    bool isChecked();  // whether this wait can be late
    void waitPolling(nKvDiag100::tStatus2& status);
    void waitEvent(nKvDiag100::tStatus2& status);
    void pollSampleStart(u64 begin, bool mayHaveOldScans, nKvDiag100::tStatus2& status);
    u32 awaitInterrupt(nKvDiag100::tStatus2& status);
    bool isClockPending(u32& clocks, nKvDiag100::tStatus2& status);
    void reportLate(nKvDiag100::tStatus2& status);

    tBaseAITimingControllerPrimitive& engine_;
    tBaseAIADC& converter_;
    tDeadline deadline_;
    u32 timeout_ = 10000;
    u32 waitsDone_ = 0;            // up to the first that can be late
    std::atomic<u32> clocks_ = 0;  // seen by the interrupt
    u32 consumedClocks_ = 0;
    std::atomic<bool> isStopRequested_ = false;
    tSyncPointer clockEvent_;
};

}  // namespace nSylP100
