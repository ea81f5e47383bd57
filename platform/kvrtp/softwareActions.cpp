/*
 * Carries the end of a run and its errors from the thread that posts them to those that wait.
 * postEnd posts an error first and then the end, and the stream attaches the last posted status to
 * the end. Only kinds with a registration are queued. Waiters either take events from the queue or
 * watch the counter of ends, which needs no event to be left.
 */
#include "kvrtp/softwareActions.h"

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tCallTimeout.h"

namespace nKvRt110 {

namespace {

using nKvDiag100::tStatus2;

constexpr std::size_t kEventsKept = 64;

}  // namespace

tSoftwareActionForIsDoneEvent::tSoftwareActionForIsDoneEvent(tStatus2&) {}

u32 tSoftwareActionForIsDoneEvent::getKind() const {
    return kActionDone;
}

const tStatus2& tSoftwareActionForIsDoneEvent::getStatus() const {
    return status_;
}

tSoftwareActionForStatusEvent::tSoftwareActionForStatusEvent(const tStatus2& reported, tStatus2&)
    : reported_(reported) {}

u32 tSoftwareActionForStatusEvent::getKind() const {
    return kActionStatus;
}

const tStatus2& tSoftwareActionForStatusEvent::getStatus() const {
    return reported_;
}

void postEnd(iSoftwareActionStreamWritable* stream, const tStatus2& result, tStatus2& status) {
    if (stream == nullptr)
        return;
    // Two statuses, because post does nothing when it is handed an error: if posting the error
    // fails, the end still goes out.
    tStatus2 error, done;
    if (result.code < 0)
        stream->post(tSoftwareActionForStatusEvent(result, error), error);
    stream->post(tSoftwareActionForIsDoneEvent(done), done);
    status.mergeStatus(error);
    status.mergeStatus(done);
}

void tSoftwareActionStream::post(const iSoftwareAction& action, tStatus2& status) {
    if (status.code < 0)
        return;
    const u32 kind = action.getKind();
    const std::lock_guard lock(mutex_);
    // Remembered even when nobody has registered for this kind, so that the end still carries the
    // error.
    if (kind == kActionStatus)
        lastStatus_ = action.getStatus();
    const tStatus2& carried = kind == kActionDone ? lastStatus_ : action.getStatus();
    if (kind < registrations_.size() && registrations_[kind] != 0) {
        tryAllocate(&status.code, [&] { events_.push_back({kind, carried}); });
        // The 65th event pushes out the oldest, so a stream that nobody reads stays bounded.
        if (events_.size() > kEventsKept)
            events_.pop_front();
        // Counted even if the event could not be stored, so waitForEndAfter still returns.
        ends_ += kind == kActionDone;
        arrived_.notifyAll();
    }
    // Comes after the event was stored, since carried may refer to lastStatus_. The next run then
    // starts without the old error.
    if (kind == kActionDone)
        lastStatus_.clear();
}

void tSoftwareActionStream::registerAction(u32 kind, tStatus2& status) {
    if (status.code < 0)
        return;
    const std::lock_guard lock(mutex_);
    // Registrations are counted, so after two of them one unregisterAction still leaves the kind
    // active.
    if (kind < registrations_.size())
        ++registrations_[kind];
    else
        raise(status, kStatusInconsistent);
}

void tSoftwareActionStream::unregisterAction(u32 kind, tStatus2&) {
    const std::lock_guard lock(mutex_);
    if (kind < registrations_.size() && registrations_[kind] != 0)
        --registrations_[kind];
}

u32 tSoftwareActionStream::waitForEvent(tSoftwareEvent& event, u32 timeout, tStatus2& status) {
    if (status.code < 0)
        return 0;
    tCallTimeout limit(timeout);
    std::unique_lock lock(mutex_);
    // Another waiter may have taken the event first, so a wake-up alone is not enough and the
    // queue is looked at again.
    while (events_.empty())
        if (!arrived_.wait(lock, limit.deadline) && events_.empty() && limit.isReached())
            return 0;
    event = std::move(events_.front());
    events_.pop_front();
    return 1;
}

u64 tSoftwareActionStream::countEnds() {
    const std::lock_guard lock(mutex_);
    return ends_;
}

// The caller takes count from countEnds before the run starts. If that gave 3 and the run ends
// before this call, ends_ is 4 and there is no wait. A time-out returns in the same way as an end.
void tSoftwareActionStream::waitForEndAfter(u64 count, u32 timeout) {
    tCallTimeout limit(timeout);
    std::unique_lock lock(mutex_);
    while (ends_ == count && (arrived_.wait(lock, limit.deadline) || !limit.isReached())) {
    }
}

// Adds no event, so only waitForEndAfter returns; a thread in waitForEvent finds the queue empty
// and waits on.
void tSoftwareActionStream::endWaits() {
    const std::lock_guard lock(mutex_);
    ++ends_;
    arrived_.notifyAll();
}

// Leaves ends_ and the registrations alone, so a count taken earlier stays valid.
void tSoftwareActionStream::clear() {
    const std::lock_guard lock(mutex_);
    events_.clear();
    lastStatus_.clear();
}

}  // namespace nKvRt110
