#include "kvvarop/ai/tBaseAIWFNSCPrimitive.h"

#include <algorithm>

#include "kvchipp/runAtomically.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tBaseAIWFNSCPrimitive::tBaseAIWFNSCPrimitive(tBaseAITimingControllerPrimitive& engine, tBaseAIADC& converter)
    : engine_(engine), converter_(converter) {}

tBaseAIWFNSCPrimitive::~tBaseAIWFNSCPrimitive() {
    nSylRLP100::runDropped([this](tStatus2& own) { uncommit(own); });
}

void tBaseAIWFNSCPrimitive::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    uncommit(status);
    setTimeout(timeout_, status);
    if (!settings.polls) {
        if (clockEvent_ == nullptr)  // never deleted: a cancel may be using it
            clockEvent_.reset(syncOpen({.kind = kSyncEvent, .objectType = 44}, &status.code));
        engine_.addSampleStartObserver(*this, status, engine_.kWithoutInterrupt);
    }
    nSylRLP100::undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tBaseAIWFNSCPrimitive::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    waitsDone_ = 0;
    clocks_ = 0;
    consumedClocks_ = 0;
    isStopRequested_ = false;
}

void tBaseAIWFNSCPrimitive::uncommit(tStatus2&) {
    engine_.removeSampleStartObserver(*this);
}

void tBaseAIWFNSCPrimitive::setTimeout(u32 milliseconds, tStatus2& status) {
    if (status.code < 0)
        return;
    timeout_ = milliseconds;
    deadline_.setTimeout(milliseconds, kMilliseconds, &status.code);
}

void tBaseAIWFNSCPrimitive::wait(tStatus2& status) {
    if (status.code < 0)
        return;
    if (settings.polls)
        waitPolling(status);
    else
        waitEvent(status);
}

void tBaseAIWFNSCPrimitive::requestStop() {
    isStopRequested_ = true;
    if (clockEvent_ != nullptr)
        clockEvent_->signal(nullptr);
}

u32 tBaseAIWFNSCPrimitive::notify(tBaseAITimingControllerPrimitive&, tStatus2&) {
    ++clocks_;
    clockEvent_->signal(nullptr);
    return 0;
}

bool tBaseAIWFNSCPrimitive::isChecked() {
    const bool canBeLate = waitsDone_ >= settings.uncheckedWaits;
    if (waitsDone_ <= settings.uncheckedWaits)
        ++waitsDone_;
    return canBeLate;
}

void tBaseAIWFNSCPrimitive::waitPolling(tStatus2& status) {
    const u64 begin = tStopwatch::getNow();
    const bool canBeLate = isChecked();
    const bool hasMissedClock = converter_.isSampleStartPending(status);
    const bool isLate = canBeLate && hasMissedClock;
    if (isLate || !canBeLate)
        converter_.acknowledgeSampleStart(status);
    if (hasMissedClock)
        engine_.sampleClocks.miss();
    const bool mayHaveOldScans = hasMissedClock || !canBeLate;  // the acknowledge can have hidden a clock
    if (!isLate || (settings.waitsWhenLate && timeout_ != 0))
        pollSampleStart(begin, mayHaveOldScans, status);
    if (isLate)
        reportLate(status);
}

// Looks until the next clock comes; the caller has looked once, after `begin`. What begins before that clock
// is old, and the reader may pass over it meanwhile, again and again, because a scan reaches the FIFO later
// than its clock. But the clock is usually about to come, so the first looks follow each other without that.
void tBaseAIWFNSCPrimitive::pollSampleStart(u64 begin, bool mayHaveOldScans, tStatus2& status) {
    constexpr u32 kQuickLooks = 5;
    u64 lastLook = begin, nextLook = begin;  // each time is asked for just before the look
    bool hasPassed = false;
    deadline_.reset();
    for (u32 looks = 0; !isStopRequested_ && status.code >= 0; ++looks) {
        const bool isQuick = looks < kQuickLooks;
        hasPassed = (!isQuick || (looks == 0 && mayHaveOldScans)) && engine_.sampleClocks.passOldScans();
        if (const i32 failure = engine_.getFailure())
            raise(status, failure);
        else if (!isQuick && deadline_.endsLooking(&status.code))
            raise(status, kStatusTimeout);
        lastLook = nextLook;
        nextLook = deadline_.isRunning() ? deadline_.getLastLook() : tStopwatch::getNow();
        if (converter_.isSampleStartPending(status))
            break;
    }
    converter_.acknowledgeSampleStart(status);
    if (status.code < 0)
        return;
    // After a hold-up, the clock that ends the wait may be the second since the last look that found none. If
    // the reader has passed over scans in the last moment, that of this clock may be among them.
    const u64 period =
        nSylRLP100::convertTimeUnits(engine_.getLeastPeriod(), kNanoseconds, tStopwatch::getUnit(), nullptr);
    if (hasPassed || tStopwatch::getNow() - lastLook >= std::max<u64>(period, 1))
        engine_.sampleClocks.miss();
    else
        engine_.sampleClocks.count();
}

// A clock may have come whose interrupt is still on its way. It ends this wait, unless the loop has read its
// scan already.
void tBaseAIWFNSCPrimitive::waitEvent(tStatus2& status) {
    if (waitsDone_ == 0)
        engine_.enableSampleStartInterrupt(status);
    u32 clocks = 0;
    const bool isInterruptDue = isClockPending(clocks, status);
    const bool isLate = isChecked() && consumedClocks_ != clocks;
    consumedClocks_ = clocks;
    if (!isLate || settings.waitsWhenLate) {
        if (isLate)
            engine_.sampleClocks.passOldScans();
        deadline_.reset();
        deadline_.startIfFinite(&status.code);
        clocks = awaitInterrupt(status);
        if (clocks != consumedClocks_ && isInterruptDue && engine_.sampleClocks.hasReadAll()) {
            consumedClocks_ = clocks;
            awaitInterrupt(status);
        }
        if (clocks_ != consumedClocks_)
            ++consumedClocks_;
        engine_.sampleClocks.miss();  // an interrupt can stand for several clocks
    }
    if (isLate)
        reportLate(status);
}

// Waits until interrupts have told of more clocks than the waits have used, and answers of how many. The
// failure of a run signals no event, so it is looked for now and then. When the time is over, the clock may
// have come, and only its interrupt be late.
u32 tBaseAIWFNSCPrimitive::awaitInterrupt(tStatus2& status) {
    constexpr u32 kLongestSleep = 100;  // milliseconds
    const auto comesWithin = [&](u32 time) { return clockEvent_->wait(time, nullptr) != 0; };
    while (clocks_ == consumedClocks_ && !isStopRequested_ && status.code >= 0) {
        const u32 left = deadline_.waitTimeout(&status.code);
        u32 clocks = 0;
        if (const i32 failure = engine_.getFailure())
            raise(status, failure);
        else if (!comesWithin(std::min(left, kLongestSleep)) && left <= kLongestSleep &&
                 !((isClockPending(clocks, status) || clocks != consumedClocks_) &&
                   comesWithin(kLongestSleep)))
            raise(status, kStatusTimeout);
    }
    return clocks_;
}

// Whether a clock has come whose interrupt is still on its way, and how many the interrupts have told of.
bool tBaseAIWFNSCPrimitive::isClockPending(u32& clocks, tStatus2& status) {
    bool isPending = false;
    nKvChip100::runAtomically(&engine_.getBus(), status, [&] {
        isPending = converter_.isSampleStartPending(status);
        clocks = clocks_;
    });
    return isPending;
}

void tBaseAIWFNSCPrimitive::reportLate(tStatus2& status) {
    raise(status, settings.lateIsWarning ? kWarningClockMissed : kStatusClockMissed);
}

}  // namespace nSylP100
