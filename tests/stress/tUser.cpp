/*
 * Takes a task through its life in a round and judges the code of nearly every step. A run
 * configures and reserves the task, hands it to the derived class for use, waits for the thread
 * that makes the mishap, then repeats the run or gives some of the task back. The flags that this
 * thread raises tell the checks which codes are excused. A task may outlive its round, so the next
 * one starts from whatever it still holds.
 */
#include "stress/tUser.h"

#include <algorithm>

namespace nStress {

// ---- Any user

std::string tUser::sign(const std::string& line) const {
    return scene_.device.getName() + ' ' + kind + ": " + line;
}

i32 tUser::take(const std::string& name, const std::function<void(tStatus2&)>& step) {
    tStatus2 status;
    step(status);
    if (status.code == 0) {
        scene_.journal.note(sign(name));
    } else {
        note(name, ": ", status.code, " of ", status.getFile(), ':', status.getLine());
        scene_.journal.count("codes", std::to_string(status.code));
    }
    return status.code;
}

bool tUser::expect(const char* name, i32 code, i32 expected) {
    // A code that a cancel explains is no failure, yet the answer is false, so the caller still
    // breaks off.
    check(code == expected || isCancel(code), name, " answers ", code, ", not ", expected);
    return code == expected;
}

bool tUser::isCancel(i32 code) const {
    return (code == kStatusCancelled && mayBeCancelled()) || (code == kStatusResourceGone && scene_.isUpset);
}

// ---- One with a task

void tTaskUser::draw() {
    // Read before `drawTask` can overwrite `isByDMA_`: a task kept from an earlier round may hold
    // its channel until it is configured anew. Held and drawn together still add 1, not 2.
    const bool heldDMA = task_ != nullptr && isByDMA_;
    drawTask();
    scene_.round.dmaChannels += heldDMA || isByDMA_;
}

void tTaskUser::rest() {
    scene_.round.dmaChannels += task_ != nullptr && isByDMA_;
}

// Now and then he starts the task again as it is.
void tTaskUser::run() {
    constexpr const char* kMishaps[]{"none", "abort", "stop", "overflow or underflow", "overrun"};
    if (task_ == nullptr)
        succeeds("create", [&](tStatus2& s) { task_ = std::make_unique<tTask>(u"", s); });
    for (isRerun_ = false;; isRerun_ = true) {
        note(describe(), "; mishap: ", kMishaps[mishap_]);
        scene_.journal.count("mishaps", kMishaps[mishap_]);
        isAborted_ = hasMishapBegun_ = hasFaultCome_ = false;
        otherStopCode_ = 0;
        // An abort may strike as early as the reservation. The later call from `use` then finds
        // `other_` set and does nothing.
        if (mishap_ == kAbort)
            expectMishap();
        const bool isReserved = isRerun_ || reserve();
        if (isReserved)
            use();
        // The other thread uses `task_` and writes `otherStopCode_`, so it must have ended before
        // the task is given back or the flags are cleared for a rerun.
        awaitMishap();
        if (!isReserved || scene_.isUpset || !random_.oneIn(3))
            return giveBack();
        scene_.journal.count("runs without a change", kind);
        if (random_.oneIn(2))
            mishap_ = kNoMishap;
    }
}

bool tTaskUser::reserve() {
    const bool isConfigured = succeeds("configure", [&](tStatus2& s) {
        changeChannels(s);
        configure(*task_, s);
    });
    if (!isConfigured)
        return false;
    const i32 code = take("reserve", [&](tStatus2& s) { task_->reserve(s); });
    // A refusal for want of DMA channels ends the run without a failure.
    return !(code == kStatusHeldByOther && mayBeRefused()) && expect("reserve", code, getWarning());
}

// Those at the front stay where they can.
void tTaskUser::changeChannels(tStatus2& status) {
    // With a, b, c created and a, c wanted, c and b are removed and c is created again behind a.
    // The size is compared first, so that `std::equal` can't read past the end of `channels_`.
    while (created_.size() > channels_.size() ||
           !std::equal(created_.begin(), created_.end(), channels_.begin())) {
        task_->removeChannel(widen(created_.back()), status);
        if (status.code < 0)
            return;
        created_.pop_back();
    }
    while (created_.size() < channels_.size()) {
        const std::string& name = channels_[created_.size()];
        task_->createChannel(widen(name), widen(scene_.device.getName() + '/' + name), status);
        if (status.code < 0)
            return;
        created_.push_back(name);
    }
}

bool tTaskUser::mayBeRefused() const {
    return isByDMA_ && scene_.round.dmaChannels > scene_.descriptor.busRecord->dmaChannelCount;
}

bool tTaskUser::start() {
    return succeeds("start", [&](tStatus2& s) { task_->start(s); });
}

// A second task that wants the same gets nothing, and the first does not notice it.
void tTaskUser::meetRival() {
    if (!random_.oneIn(8))
        return;
    const i32 code = take("a rival", [&](tStatus2& s) {
        tTask rival(u"", s);
        for (const std::string& name : channels_)
            rival.createChannel(widen(name), widen(scene_.device.getName() + '/' + name), s);
        configure(rival, s);
        rival.reserve(s);
    });
    if (!scene_.isUpset)
        expect("a rival", code, kStatusHeldByOther);
}

void tTaskUser::expectMishap() {
    if (mishap_ == kNoMishap || other_)
        return;
    // The delay is drawn here, before the thread starts, so `random_` is not used from two threads
    // at once.
    other_.emplace([this, delay = duration_ * random_.spread(random_.oneIn(4) ? 1e-4 : 0.05, 1.5)] {
        sleepFor(delay);
        // Raised before the call, so that whoever sees its effect finds it excused.
        // `hasFaultCome_` follows the call, as an error may be demanded only from then on.
        hasMishapBegun_ = true;
        if (mishap_ == kAbort) {
            isAborted_ = true;
            otherStopCode_ = take("another thread aborts", [&](tStatus2& s) { task_->abort(s); });
            expect("the abort", std::min(otherStopCode_, 0));  // it warns as a stop does
        } else if (mishap_ == kStop) {
            otherStopCode_ = take("another thread stops", [&](tStatus2& s) { task_->stop(s); });
        } else {
            force(mishap_);
            hasFaultCome_ = true;
            note("the fault has come");
        }
    });
}

// After the stop the task knows how its run has ended, and no second end is left.
void tTaskUser::checkEnd(i32 error) {
    u32 isDone = 0;
    const i32 code = take("wait", [&](tStatus2& s) { isDone = task_->waitUntilDone(0, s); });
    check(isDone == 1, "the run has not ended");
    expect("the wait", std::min(code, 0), error);
    tStatus2 status;
    nKvRt110::tSoftwareEvent event;
    // Each event still waiting is a failure, unless a cancel comes in the meantime.
    while (!mayBeCancelled() &&
           task_->getRuntime().getSoftwareActionStream().waitForEvent(event, 0, status) != 0)
        check(mayBeCancelled(), "an event of kind ", event.kind, " is left");
}

void tTaskUser::giveBack() {
    // 3 to 5 leave the task as it is, with all it has reserved, for the next round to find.
    switch (random_.below(6)) {
        case 0: succeeds("uncommit", [&](tStatus2& s) { task_->uncommit(s); }); break;
        case 1: succeeds("unreserve", [&](tStatus2& s) { task_->unreserve(s); }); break;
        case 2:
            note("the task goes");
            task_.reset();
            // A new task has no channels, and old names here would keep `changeChannels` from
            // creating them.
            created_.clear();
    }
}

void tTaskUser::leaveRunning() {
    if (task_ != nullptr)
        take("a last start", [&](tStatus2& s) { task_->start(s); });
    if (random_.oneIn(3))
        task_.reset();
}

void tTaskUser::findBoardGone() {
    if (task_ == nullptr)
        return;
    take("stop", [&](tStatus2& s) { task_->stop(s); });
    const i32 code = take("start without a board", [&](tStatus2& s) { task_->start(s); });
    // Compared directly, since `expect` would let a cancel pass as well.
    check(code == kStatusResourceGone, "it answers ", code);
}

}  // namespace nStress
