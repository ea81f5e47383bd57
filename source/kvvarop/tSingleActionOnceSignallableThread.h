#pragma once

#include <atomic>
#include <memory>

#include "kvdiagp/status.h"
#include "kvhostp/iSync.h"
#include "kvhostp/iThread.h"

namespace nSylP100 {

// A worker thread that sleeps until it is triggered, runs its action once and sleeps again; the action runs
// anew only after a reset. One run: reset, trigger, then requestStop and waitForDone. stop and join end the
// thread; a start after stop waits for its end too.
//
// The action is a virtual operation of the derived class, so the derived class ends the thread (stop, join)
// before its own part is gone.
class tSingleActionOnceSignallableThread : public iThread {
  public:
    explicit tSingleActionOnceSignallableThread(nKvDiag100::tStatus2& status);
    ~tSingleActionOnceSignallableThread() override;

    void start(nKvDiag100::tStatus2& status);
    void trigger(nKvDiag100::tStatus2& status);
    void requestStop(nKvDiag100::tStatus2& status);
    u32 waitForDone(u32 timeout, nKvDiag100::tStatus2& status);  // milliseconds; 1: the action did its work
    void reset(nKvDiag100::tStatus2& status);
    void stop(nKvDiag100::tStatus2& status);
    void join(nKvDiag100::tStatus2& status);

    // True from stop until the next start: the thread takes no trigger any more.
    bool isEnding() const { return isEnding_; }

  protected:
    // Nonzero when the work is complete. A long action looks at isStopRequested between its steps.
    virtual u32 action(nKvDiag100::tStatus2& status) = 0;
    bool isStopRequested() const { return isStopRequested_ || isEnding_; }

  private:
    u32 run() override;
    void end();
    void wake();
    void clear();

    std::atomic<bool> isEnding_ = false;
    std::atomic<bool> isStopRequested_ = false;
    // Under the lock.
    enum class tStage { kWaiting, kTriggered, kWorking, kDone } stage_ = tStage::kWaiting;
    u32 result_ = 0;
    tSyncPointer startEvent_;
    tSyncPointer doneEvent_;
    tSyncPointer lock_;
    std::unique_ptr<iThreadController> controller_;
};

}  // namespace nSylP100
