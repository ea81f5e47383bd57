#pragma once

#include <memory>

#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/tDeadline.h"

namespace nSylP100 {

// What a reader does while the samples that it wants have not arrived.
class iWaiter {
  public:
    virtual ~iWaiter() = default;
    virtual bool wait(nKvDiag100::tStatus2& status) = 0;  // true: give up
    virtual void onScanComplete() {}
    // False when a wait ends only with the scan on its way, or with the time. Then the reader does not wait
    // again until it has that scan.
    virtual bool isPolling() const { return true; }
    virtual void wake() {}  // ends a wait, from any thread
};

// Looks once.
class tNoneWaiter final : public iWaiter {
  public:
    bool wait(nKvDiag100::tStatus2&) override { return true; }
};

// Looks all the time.
class tNopWaiter final : public iWaiter {
  public:
    bool wait(nKvDiag100::tStatus2&) override { return false; }
};

// Lets other threads run between two looks.
class tYieldWaiter final : public iWaiter {
  public:
    bool wait(nKvDiag100::tStatus2& status) override;
};

// Sleeps until the interrupt at the end of a scan, or until the time is over.
class tBlockingWaiter final : public iWaiter, private tBaseAITimingControllerPrimitive::iSampleEndObserver {
  public:
    tBlockingWaiter(tBaseAITimingControllerPrimitive& engine, const tDeadline& deadline,
                    nKvDiag100::tStatus2& status);
    ~tBlockingWaiter() override;

    bool wait(nKvDiag100::tStatus2& status) override;
    void onScanComplete() override;
    bool isPolling() const override { return false; }
    void wake() override;

  private:
    u32 notify(tBaseAITimingControllerPrimitive& engine, nKvDiag100::tStatus2& status) override;

    tBaseAITimingControllerPrimitive& engine_;
    const tDeadline& deadline_;
    tSyncPointer scanEnd_;
};

// kStatusInconsistent for a mode that does not exist.
std::unique_ptr<iWaiter> createWaiter(tWaiterMode mode, tBaseAITimingControllerPrimitive& engine,
                                      const tDeadline& deadline, nKvDiag100::tStatus2& status);

}  // namespace nSylP100
