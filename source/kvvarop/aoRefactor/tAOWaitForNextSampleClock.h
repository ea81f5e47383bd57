#pragma once

#include <atomic>

#include "kvhostp/iSync.h"
#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// Keeps a loop of the application in step with the updates of the outputs, and tells it when it has missed
// one. It polls the timing engine or waits for its interrupt, as the settings said at the commit.
class tAOWaitForNextSampleClock final : private iAOUpdateHandler {
  public:
    explicit tAOWaitForNextSampleClock(nKvDiag100::tStatus2& status);

    void setSettings(const tAOWFNSCRecord& record) { settings_ = record; }
    void setTiming(iAOTiming* timing);
    void setTimeout(u32 milliseconds, nKvDiag100::tStatus2& status);

    void commit(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2&) { cancel(); }
    void uncommit(nKvDiag100::tStatus2& status);

    void wait(nKvDiag100::tStatus2& status);
    void cancel();  // from any thread; ends every wait until the next arm

  private:
    u32 onUpdate() override;

    void waitForEvent(nKvDiag100::tStatus2& status);
    void poll(nKvDiag100::tStatus2& status);
    void checkOutcome(bool hasCome, nKvDiag100::tStatus2& status) const;
    void reportLate(nKvDiag100::tStatus2& status) const;

    tAOWFNSCRecord settings_;
    iAOTiming* timing_ = nullptr;
    bool isAttached_ = false;
    u32 timeout_ = 10'000;  // milliseconds
    tDeadline deadline_;
    u64 waitCount_ = 0;        // since the arm
    u32 lastCount_ = 0;        // of the update counter at the wait before
    bool hasCounted_ = false;  // there was such a wait in this run
    u32 reloadValue_ = 0;
    tSyncPointer event_;
    std::atomic<bool> isCancelled_ = false;
};

}  // namespace nSylP100
