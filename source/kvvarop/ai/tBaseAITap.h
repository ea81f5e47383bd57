#pragma once

#include "kvhostp/tRecursiveLock.h"
#include "kvvarop/ai/iAITap.h"

namespace nSylP100 {

// The steps of a tap's life and their states. A derived class adds its part of each step. A step up that
// fails is taken back, and one that is taken again begins where it did before. A step down takes those above
// it too, and works with an error in the status.
class tBaseAITap : public iAITap {
  public:
    u32 getState() const override { return state_; }

    void reserve(nKvDiag100::tStatus2& status) override;
    void attach(nKvDiag100::tStatus2& status) override;
    void commit(nKvDiag100::tStatus2& status) override;
    void arm(nKvDiag100::tStatus2& status) override;
    void disarm(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;
    void detach(nKvDiag100::tStatus2& status) override;
    void release(nKvDiag100::tStatus2& status) override;

  protected:
    // A thread of the application holds it as long as it reads. Whatever changes the tap ends that first.
    tRecursiveLock reading_;
    virtual void endReading() {}

    virtual void onReserve(nKvDiag100::tStatus2&) {}
    virtual void onAttach(nKvDiag100::tStatus2&) {}
    virtual void onCommit(nKvDiag100::tStatus2&) {}
    virtual void onArm(nKvDiag100::tStatus2&) {}
    // Each of these gets a clean status.
    virtual void onDisarm(nKvDiag100::tStatus2&) {}
    virtual void onUncommit(nKvDiag100::tStatus2&) {}
    virtual void onDetach(nKvDiag100::tStatus2&) {}
    virtual void onRelease(nKvDiag100::tStatus2&) {}

  private:
    class tNoReader;
    using tPart = void (tBaseAITap::*)(nKvDiag100::tStatus2&);
    void stepUp(tState state, tPart part, tPart undo, nKvDiag100::tStatus2& status);
    void stepDown(tState state, tPart part, nKvDiag100::tStatus2& status);

    tState state_ = kReleased;
};

}  // namespace nSylP100
