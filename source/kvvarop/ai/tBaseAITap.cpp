/*
 * Moves a tap up and down through its states, one step at a time and with no reader active. Each
 * public step names a target state and the hook in which a derived class does its part. A step up
 * also names the step down that takes it back, so a failed step and a normal teardown run the same
 * code.
 */
#include "kvvarop/ai/tBaseAITap.h"

using nKvDiag100::tStatus2;

namespace nSylP100 {

// clang-format off
void tBaseAITap::reserve (tStatus2& status) { stepUp(kReserved,  &tBaseAITap::onReserve, &tBaseAITap::release,  status); }
void tBaseAITap::attach  (tStatus2& status) { stepUp(kAttached,  &tBaseAITap::onAttach,  &tBaseAITap::detach,   status); }
void tBaseAITap::commit  (tStatus2& status) { stepUp(kCommitted, &tBaseAITap::onCommit,  &tBaseAITap::uncommit, status); }
void tBaseAITap::arm     (tStatus2& status) { stepUp(kArmed,     &tBaseAITap::onArm,     &tBaseAITap::disarm,   status); }
void tBaseAITap::disarm  (tStatus2& status) { stepDown(kCommitted, &tBaseAITap::onDisarm,   status); }
void tBaseAITap::uncommit(tStatus2& status) { stepDown(kAttached,  &tBaseAITap::onUncommit, status); }
void tBaseAITap::detach  (tStatus2& status) { stepDown(kReserved,  &tBaseAITap::onDetach,   status); }
void tBaseAITap::release (tStatus2& status) { stepDown(kReleased,  &tBaseAITap::onRelease,  status); }
// clang-format on

class tBaseAITap::tNoReader {
  public:
    explicit tNoReader(tBaseAITap& tap) : reading_(tap.reading_) {
        if (reading_.tryTake())
            return;
        // A reader holds the lock. It is told to stop before the wait, because the wait has no
        // time limit.
        tap.endReading();
        reading_.take(tPlatformClock::kNever);
    }
    ~tNoReader() { reading_.giveBack(); }

  private:
    tRecursiveLock& reading_;
};

void tBaseAITap::stepUp(tState state, tPart part, tPart undo, tStatus2& status) {
    if (status.code < 0)
        return;
    const tNoReader here(*this);
    unwind(state - 1);
    (this->*part)(status);
    // The state goes up even if the part has failed. Otherwise the undo would find state_ at its
    // target already and return before its part could clean up.
    state_ = state;
    nSylRLP100::undoOnError(status, [&](tStatus2& own) { (this->*undo)(own); });
}

void tBaseAITap::stepDown(tState state, tPart part, tStatus2& status) {
    const tNoReader here(*this);
    if (state_ <= state)
        return;
    unwind(state + 1);
    nSylRLP100::runMerged(status, [&](tStatus2& own) { (this->*part)(own); });
    state_ = state;
}

}  // namespace nSylP100
