#pragma once

#include <atomic>
#include <optional>

#include "kvvarop/tInterruptSource.h"
#include "kvvarop/tObserverList.h"

namespace nSylP100 {

// The converter. Its observers learn of overruns: a conversion was asked for while another was under way.
class tBaseAIADC {
  public:
    class iObserver {
      public:
        virtual ~iObserver() = default;
        virtual u32 notify(tBaseAIADC& converter, nKvDiag100::tStatus2& status) = 0;
        virtual void deferredNotify(tBaseAIADC&, nKvDiag100::tStatus2&) {}
    };

    virtual ~tBaseAIADC();

    void commit(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);
    bool isRunning() const { return state_ == tState::kArmed; }

    void addObserver(iObserver& observer, nKvDiag100::tStatus2& status) { observers_.add(observer, status); }
    void removeObserver(iObserver& observer) { observers_.remove(observer); }

    // What has happened since it was last acknowledged. One access tells all.
    struct tEvents {
        bool hasOverrun = false;
        bool hasSampleStart = false;                 // a scan has begun
        std::optional<bool> hasFIFOOverflowed = {};  // where the same register tells it
    };
    virtual tEvents getEvents(nKvDiag100::tStatus2& status) = 0;
    bool isOverrunPending(nKvDiag100::tStatus2& status) { return getEvents(status).hasOverrun; }
    bool isSampleStartPending(nKvDiag100::tStatus2& status) { return getEvents(status).hasSampleStart; }
    virtual void acknowledgeSampleStart(nKvDiag100::tStatus2& status) = 0;

  protected:
    tBaseAIADC(std::unique_ptr<iInterruptSource> overrun, nKvDiag100::tStatus2& status);

  private:
    enum class tState { kUncommitted, kCommitted, kArmed };

    bool handleOverrun(nKvDiag100::tStatus2& status);
    void finishOverrun(nKvDiag100::tStatus2& status);

    std::atomic<tState> state_ = tState::kUncommitted;
    tObserverList<iObserver> observers_;
    tInterruptSource<tBaseAIADC, &tBaseAIADC::handleOverrun, &tBaseAIADC::finishOverrun> overrun_;
};

}  // namespace nSylP100
