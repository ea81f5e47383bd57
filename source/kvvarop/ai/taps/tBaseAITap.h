#pragma once

#include <optional>

#include "kvbrokerp/broker.h"
#include "kvhostp/threading/tRecursiveLock.h"
#include "kvvarop/tDeadline.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// A data tap takes the samples out of the FIFO for a task: by DMA, at interrupts or when they are read. All
// taps go through the same states, and a derived class adds its part of each step. A step up needs the state
// below it; a step that fails is taken back, and one that is made again first takes the tap back to that
// state. A step down undoes the steps above it too, and works with an error in the status.
class tBaseAITap {
  public:
    enum tState : u32 { kReleased = 1, kReserved, kAttached, kCommitted, kArmed };

    virtual ~tBaseAITap() = default;

    u32 getState() const { return state_; }

    void reserve(nKvDiag100::tStatus2& status) { stepUp(kReserved, status); }
    void attach(nKvDiag100::tStatus2& status) { stepUp(kAttached, status); }
    void commit(nKvDiag100::tStatus2& status) { stepUp(kCommitted, status); }
    void arm(nKvDiag100::tStatus2& status) { stepUp(kArmed, status); }
    void disarm(nKvDiag100::tStatus2& status) { stepDown(kCommitted, status); }
    void uncommit(nKvDiag100::tStatus2& status) { stepDown(kAttached, status); }
    void detach(nKvDiag100::tStatus2& status) { stepDown(kReserved, status); }
    void release(nKvDiag100::tStatus2& status) { stepDown(kReleased, status); }

  protected:
    // The destructor of the most derived class calls this, while its members still exist.
    void unwind();

    // A thread of the application holds this lock while it reads. Whatever changes the tap ends the read
    // first.
    tRecursiveLock reading_;
    virtual void endReading() {}
    class tReadersTurn;
    // For whoever is no reader, but needs the armed tap for some microseconds. Answers what the action does,
    // and false without it when somebody is reading.
    template <class Action>
    bool actBetweenReads(Action action) {
        if (!acting_.tryTake())
            return false;
        bool result = false;
        if (reading_.tryTake()) {
            result = state_ == kArmed && action();
            reading_.giveBack();
        }
        acting_.giveBack();
        return result;
    }

    virtual void onReserve(nKvDiag100::tStatus2&) {}
    virtual void onAttach(nKvDiag100::tStatus2&) {}
    virtual void onCommit(nKvDiag100::tStatus2&) {}
    virtual void onArm(nKvDiag100::tStatus2&) {}
    // The steps down get a clean status, whatever has failed before.
    virtual void onDisarm(nKvDiag100::tStatus2&) {}
    virtual void onUncommit(nKvDiag100::tStatus2&) {}
    virtual void onDetach(nKvDiag100::tStatus2&) {}
    virtual void onRelease(nKvDiag100::tStatus2&) {}

  private:
    struct tStep;
    class tNoReader;
    static const tStep& getStepTo(u32 state);
    void stepUp(tState state, nKvDiag100::tStatus2& status);
    void stepDown(u32 state, nKvDiag100::tStatus2& status);

    u32 state_ = kReleased;
    tRecursiveLock acting_;  // held together with the lock of reading by whoever acts between two reads
};

// Holds the lock of reading for a scope. The reader's time-out also runs while another thread reads, and when
// it is over before the reader's turn comes, the status says so.
class tBaseAITap::tReadersTurn {
  public:
    tReadersTurn(tBaseAITap& tap, u32 timeout, u32 timeUnit, const nKvBroker100::tGUID& device,
                 nKvDiag100::tStatus2& status);

    const tDeadline& getDeadline() const { return deadline_; }

  private:
    tDeadline deadline_;
    std::optional<tTimedLockGuard> reading_;
};

}  // namespace nSylP100
