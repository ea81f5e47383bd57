/*
 * Keeps one number for how far a supervisor has come and uses it to take a run back. endTransition
 * moves the number: forward when the step's status holds no error, back whatever the status says.
 * The capability bits decide which control codes are accepted and where a stop or a disarm lands.
 * unwindOnCommitCancel reads the number and sends the matching control codes to the supervisor.
 */
#include "kvrtkit/tSupStateTracker.h"

#include <algorithm>

#include "kvvarorlp/statusHelpers.h"

namespace nKvRtkit100 {

using namespace nKvRt100;
using nKvDiag100::tStatus2;

bool tSupStateTracker::canControl(u32 code) const {
    switch (code) {
        case kControlCommit: return can(kSupCanCommit);
        case kControlArm: return can(kSupCanArm);
        case kControlStart: return can(kSupCanStart);
        case kControlStop: return can(kSupCanStop);
        case kControlDisarm: return can(kSupCanDisarm);
        case kControlUncommit: return can(kSupCanUncommit);
        default: return false;
    }
}

void tSupStateTracker::endTransition(u32 code, const tStatus2& status) {
    // A step back leads to the nearest state that the supervisor can leave again.
    const i32 stateWithoutArm =
        can(kSupCanCommit) || can(kSupCanUncommit) ? kSupStateCommitted : kSupStateResourceLinked;
    // With only start and stop accepted, a stop leads from 70 to 40; with arm or disarm accepted
    // too, from 70 to 60.
    const i32 stateWithoutStart = can(kSupCanArm) || can(kSupCanDisarm) ? kSupStateArmed : stateWithoutArm;

    const auto goForward = [&](i32 state) {
        if (status.code >= 0)
            state_ = state;
    };
    switch (code) {
        case kSupTransitionInitialize: return goForward(kSupStateInitialized);
        case kSupTransitionLink: return goForward(kSupStateLinked);
        case kSupTransitionReserveResource: return goForward(kSupStateReserved);
        case kSupTransitionLinkResource: return goForward(kSupStateResourceLinked);
        case kControlCommit: return goForward(kSupStateCommitted);
        case kControlArm: return goForward(kSupStateArmed);
        case kControlStart: return goForward(kSupStateRunning);

        case kControlStop: state_ = stateWithoutStart; return;
        case kControlDisarm: state_ = stateWithoutArm; return;
        case kControlUncommit: state_ = kSupStateResourceLinked; return;
        case kSupTransitionUnlinkResource: state_ = kSupStateReserved; return;
        case kSupTransitionReleaseResource: state_ = kSupStateLinked; return;
        case kSupTransitionUnlink: state_ = kSupStateInitialized; return;
        // The minimum never lifts a state: 70 becomes 40, but 20 stays 20.
        case kSupTransitionCommitCancel: state_ = std::min<i32>(state_, kSupStateResourceLinked); return;
    }
}

void unwindOnCommitCancel(tSupStateTracker& tracker, iPrimitiveSupervisor& supervisor, tStatus2& status) {
    // All three checks below use the state as it was on entry. With every capability, 70 sends
    // stop, disarm and uncommit in this order, and 50 sends uncommit alone.
    const i32 state = tracker.getState();
    const auto takeBack = [&](i32 from, tSupCapability capability, u32 code) {
        if (state >= from && tracker.can(capability))
            nSylRLP100::runMerged(status,
                                  [&](tStatus2& own) { supervisor.control(code, nullptr, nullptr, own); });
    };
    takeBack(kSupStateRunning, kSupCanStop, kControlStop);
    takeBack(kSupStateArmed, kSupCanDisarm, kControlDisarm);
    takeBack(kSupStateCommitted, kSupCanUncommit, kControlUncommit);
}

}  // namespace nKvRtkit100
