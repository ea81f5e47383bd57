#include "kvvarop/aoRefactor/tAOWaitForNextSampleClock.h"

#include <utility>

namespace nSylP100 {

using nKvDiag100::tStatus2;

tAOWaitForNextSampleClock::tAOWaitForNextSampleClock(tStatus2& status)
    : event_(syncOpen({.kind = kSyncEvent, .objectType = 44}, &status.code)) {}

void tAOWaitForNextSampleClock::setTiming(iAOTiming* timing) {
    nKvDiag100::runDropped([this](tStatus2& own) { uncommit(own); });
    timing_ = timing;
}

void tAOWaitForNextSampleClock::setTimeout(u32 milliseconds, tStatus2& status) {
    if (status.code >= 0)
        timeout_ = milliseconds;
}

void tAOWaitForNextSampleClock::commit(tStatus2& status) {
    if (timing_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    if (settings_.pollingMode != tClockWaitMode::kByInterrupt)
        return uncommit(status);
    timing_->attachUpdateHandler(*this, status);
    isAttached_ = status.code >= 0;
    reloadValue_ = timing_->getUpdateCounterReload(status);
}

void tAOWaitForNextSampleClock::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    waitCount_ = 0;
    hasCounted_ = false;
    isCancelled_ = false;
}

void tAOWaitForNextSampleClock::uncommit(tStatus2& status) {
    if (std::exchange(isAttached_, false))
        timing_->detachUpdateHandler(status);
}

void tAOWaitForNextSampleClock::cancel() {
    isCancelled_ = true;
    event_->signal(nullptr);
}

u32 tAOWaitForNextSampleClock::onUpdate() {
    event_->signal(nullptr);
    return kHandled;
}

void tAOWaitForNextSampleClock::wait(tStatus2& status) {
    if (timing_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return;
    ++waitCount_;
    if (isAttached_)
        waitForEvent(status);
    else
        poll(status);
}

// The update counter falls by one with each update. When it has fallen by more since the last wait, an update
// was missed. Its interrupt may come later, and does not end a wait. When the time is over, the update may
// have come, and only its interrupt be late or served just now.
void tAOWaitForNextSampleClock::waitForEvent(tStatus2& status) {
    constexpr u32 kLongestLatency = 100;  // milliseconds
    if (waitCount_ == 1)
        timing_->enableUpdateInterrupt(status);
    const auto comesWithin = [&](u32 time) { return event_->wait(time, nullptr) != 0; };
    const auto comesLate = [&] {
        return timeout_ != 0 && timing_->isUpdatePending(status) && comesWithin(kLongestLatency);
    };
    const u32 lastCount = lastCount_;
    const bool hadCounted = hasCounted_;
    do {
        event_->reset(nullptr);  // may clear the signal of a cancel, so its flag is read afterwards
        checkOutcome(
            status.code >= 0 && !isCancelled_ && (comesWithin(timeout_) || comesLate() || comesWithin(0)),
            status);
        if (status.code < 0)
            return;
        lastCount_ = timing_->readUpdateCounter(status);
    } while (hadCounted && lastCount_ == lastCount && reloadValue_ != 0);
    hasCounted_ = true;
    if (hadCounted && waitCount_ > settings_.exemptWaits &&
        lastCount != (lastCount_ != reloadValue_ ? lastCount_ + 1 : 0))
        reportLate(status);
}

// An update that is pending at the call was missed. The wait is for the next one all the same, so that the
// loop is in step again.
void tAOWaitForNextSampleClock::poll(tStatus2& status) {
    const bool isLate = waitCount_ > settings_.exemptWaits && timing_->isUpdatePending(status);
    timing_->acknowledgeUpdate(status);
    deadline_.reset();
    deadline_.setTimeout(timeout_, kMilliseconds, &status.code);
    deadline_.startIfFinite(&status.code);
    // The last look comes after the time is over: a thread that was held up sees no time-out that never was.
    bool hasCome = false;
    for (bool isOver = false; !hasCome && !isOver && !isCancelled_ && status.code >= 0;) {
        isOver = deadline_.isExpired(&status.code);
        hasCome = timing_->isUpdatePending(status);
    }
    timing_->acknowledgeUpdate(status);
    checkOutcome(hasCome, status);
    if (isLate)
        reportLate(status);
}

void tAOWaitForNextSampleClock::checkOutcome(bool hasCome, tStatus2& status) const {
    if (isCancelled_)
        raise(status, kStatusWaitCancelled);
    else if (!hasCome)
        raise(status, kStatusTimeout);
}

void tAOWaitForNextSampleClock::reportLate(tStatus2& status) const {
    status.code = nKvDiag100::mergeStatusCode(
        status.code, settings_.lateIsWarning != 0 ? i32{kWarningClockMissed} : i32{kStatusClockMissed});
}

}  // namespace nSylP100
