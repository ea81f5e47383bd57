#pragma once

#include <optional>

#include "kvvarop/cdio/iCDIODispatcher.h"
#include "kvvarop/tObserverList.h"

namespace nSylP100 {

// One kind of a FIFO's interrupts and those who observe it. Observers come and go while the FIFO is
// uncommitted; without one the source stays detached.
class tCDIOInterrupt {
  public:
    class iObserver {
      public:
        virtual ~iObserver() = default;
        // Called at interrupt level. Nonzero asks for the second call, in the secondary stage.
        virtual u32 notify(tCDIOInterrupt& interrupt, nKvDiag100::tStatus2& status) = 0;
        virtual void deferredNotify(tCDIOInterrupt& interrupt, nKvDiag100::tStatus2& status) = 0;
    };

    tCDIOInterrupt(iCDIODispatcher& dispatcher, tCDIOInterruptKind kind, nKvDiag100::tStatus2& status);

    void addObserver(iObserver& observer, nKvDiag100::tStatus2& status) { observers_.add(observer, status); }
    void removeObserver(iObserver& observer) { observers_.remove(observer); }

    // The FIFO calls these in its commit, arm, disarm and uncommit.
    void attach(nKvDiag100::tStatus2& status);
    void enable(nKvDiag100::tStatus2& status);
    void disable();
    void detach();
    bool isRunning() const { return isRunning_; }

    // ISR-safe. For the time between enable and disable.
    void pause();
    void resume(nKvDiag100::tStatus2& status);

  private:
    bool onInterrupt(nKvDiag100::tStatus2& status) { return observers_.notify(*this, status); }
    void onDeferred(nKvDiag100::tStatus2& status) { observers_.deferredNotify(*this, status); }

    tObserverList<iObserver> observers_;
    std::atomic<bool> isRunning_ = false;
    std::optional<tInterruptSource<tCDIOInterrupt, &tCDIOInterrupt::onInterrupt, &tCDIOInterrupt::onDeferred>>
        source_;
};

}  // namespace nSylP100
