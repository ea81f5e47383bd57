#pragma once

#include <atomic>

#include "kvrtp/supervisors.h"

namespace nKvRtkit100 {

// How far a supervisor has come.
enum tSupState : i32 {
    kSupStateNone = 0,
    kSupStateInitialized = 10,
    kSupStateLinked = 20,
    kSupStateReserved = 30,
    kSupStateResourceLinked = 40,
    kSupStateCommitted = 50,
    kSupStateArmed = 60,
    kSupStateRunning = 70,
};

// What takes a supervisor from state to state, beside the control codes. No number is used by both.
enum tSupTransition : u32 {
    kSupTransitionInitialize = 4096,
    kSupTransitionLink = 4097,
    kSupTransitionReserveResource = 4098,
    kSupTransitionLinkResource = 4099,
    kSupTransitionUnlinkResource = 4102,
    kSupTransitionReleaseResource = 4103,
    kSupTransitionUnlink = 4104,
    kSupTransitionCommitCancel = 4105,
};

// The standard control codes that a supervisor accepts.
enum tSupCapability : u32 {
    kSupCanCommit = 0x01,
    kSupCanArm = 0x02,
    kSupCanStart = 0x04,
    kSupCanStop = 0x08,
    kSupCanDisarm = 0x10,
    kSupCanUncommit = 0x20,
    kSupCanAll = 0x3F,
};

// Records how far the framework has brought a supervisor. It admits every operation in every state; which
// control codes are accepted is the supervisor's own profile.
class tSupStateTracker {
  public:
    void setCapabilities(u32 capabilities) { capabilities_ = capabilities; }
    bool can(tSupCapability capability) const { return (capabilities_ & capability) != 0; }
    bool canControl(u32 code) const;

    // A step forward counts when it has succeeded, a step back always.
    void endTransition(u32 code, const nKvDiag100::tStatus2& status);
    i32 getState() const { return state_; }  // from any thread

  private:
    std::atomic<i32> state_ = kSupStateNone;
    u32 capabilities_ = 0;
};

// Stands around the work of an operation and records how it ended.
class tSupStateGuard {
  public:
    tSupStateGuard(tSupStateTracker& tracker, u32 code, const nKvDiag100::tStatus2& status)
        : tracker_(tracker), code_(code), status_(status) {}
    ~tSupStateGuard() { tracker_.endTransition(code_, status_); }
    tSupStateGuard(const tSupStateGuard&) = delete;
    tSupStateGuard& operator=(const tSupStateGuard&) = delete;

  private:
    tSupStateTracker& tracker_;
    const u32 code_;
    const nKvDiag100::tStatus2& status_;
};

// The body of every commitCancel: takes a run back through the supervisor's own control codes, as far as it
// has come.
void unwindOnCommitCancel(tSupStateTracker& tracker, nKvRt100::iPrimitiveSupervisor& supervisor,
                          nKvDiag100::tStatus2& status);

}  // namespace nKvRtkit100
