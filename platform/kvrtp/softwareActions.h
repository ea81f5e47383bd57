#pragma once

#include <array>
#include <deque>
#include <mutex>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvhostp/tWaitPoint.h"

namespace nKvRt110 {

inline constexpr u32 kActionDone = 1, kActionStatus = 2;

// Something that the application hears of. Lives on the poster's stack.
class iSoftwareAction {
  public:
    virtual ~iSoftwareAction() = default;
    virtual u32 getKind() const = 0;
    virtual const nKvDiag100::tStatus2& getStatus() const = 0;
};

// The `status` of the constructors tells only whether they have failed themselves.
class tSoftwareActionForIsDoneEvent : public iSoftwareAction {
  public:
    explicit tSoftwareActionForIsDoneEvent(nKvDiag100::tStatus2& status);
    u32 getKind() const override;
    const nKvDiag100::tStatus2& getStatus() const override;

  private:
    nKvDiag100::tStatus2 status_;
};

class tSoftwareActionForStatusEvent : public iSoftwareAction {
  public:
    tSoftwareActionForStatusEvent(const nKvDiag100::tStatus2& reported, nKvDiag100::tStatus2& status);
    u32 getKind() const override;
    const nKvDiag100::tStatus2& getStatus() const override;

  private:
    nKvDiag100::tStatus2 reported_;
};

// A post is delivered while its kind is registered and dropped silently otherwise. It may come from any
// thread and from the secondary stage, also under locks of the poster: it never waits and never calls back.
class iSoftwareActionStreamWritable : public virtual nKvBroker100::tObject {
  public:
    virtual void post(const iSoftwareAction& action, nKvDiag100::tStatus2& status) = 0;
    virtual void registerAction(u32 kind, nKvDiag100::tStatus2& status) = 0;
    virtual void unregisterAction(u32 kind, nKvDiag100::tStatus2& status) = 0;
};

// Posts the end of a run: its error, if it has one, then that it is done. `stream` may be null.
void postEnd(iSoftwareActionStreamWritable* stream, const nKvDiag100::tStatus2& result,
             nKvDiag100::tStatus2& status);

struct tSoftwareEvent {
    u32 kind = 0;
    nKvDiag100::tStatus2 status;
};

class tSoftwareActionStream : public iSoftwareActionStreamWritable {
  public:
    void post(const iSoftwareAction& action, nKvDiag100::tStatus2& status) override;
    void registerAction(u32 kind, nKvDiag100::tStatus2& status) override;
    void unregisterAction(u32 kind, nKvDiag100::tStatus2& status) override;

    // 1: got one, 0: time-out (ms).
    u32 waitForEvent(tSoftwareEvent& event, u32 timeout, nKvDiag100::tStatus2& status);
    // For several threads that wait at once. They take no event: each remembers the count, and all wake when
    // another is-done event has come.
    u64 countEnds();
    void waitForEndAfter(u64 count, u32 timeout);
    void endWaits();  // wakes them without an event
    // The owner of a run calls it before it starts one.
    void clear();

  private:
    std::mutex mutex_;
    tWaitPoint arrived_;
    std::array<u32, 3> registrations_{};  // by kind
    std::deque<tSoftwareEvent> events_;
    u64 ends_ = 0;
    nKvDiag100::tStatus2 lastStatus_;  // posted since the last is-done event, delivered or not
};

}  // namespace nKvRt110
