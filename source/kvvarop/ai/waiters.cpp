/*
 * Makes the waiter for a mode and lets a reader sleep on one event. The blocking waiter observes
 * the timing engine: notify from the engine and wake from another thread signal the same event, on
 * which wait sleeps up to the deadline. onScanComplete takes a leftover signal away, so that the
 * next wait does not end at once.
 */
#include "kvvarop/ai/waiters.h"

#include "kvhostp/iThread.h"

using nKvDiag100::tStatus2;

namespace nSylP100 {

bool tYieldWaiter::wait(tStatus2&) {
    tThreadUtility::yield();
    return false;
}

tBlockingWaiter::tBlockingWaiter(tBaseAITimingControllerPrimitive& engine, const tDeadline& deadline,
                                 tStatus2& status)
    : engine_(engine), deadline_(deadline) {
    scanEnd_.reset(syncOpen({.kind = kSyncEvent, .objectType = 44}, &status.code));
    engine_.addSampleEndObserver(*this, status);
}

// Runs before the members are destroyed, so scanEnd_ still exists while the engine can call
// notify.
tBlockingWaiter::~tBlockingWaiter() {
    engine_.removeSampleEndObserver(*this);
}

bool tBlockingWaiter::wait(tStatus2& status) {
    if (status.code < 0)
        return true;
    // A time-out leaves no status and returns false as a signal does, so the caller has to check
    // the deadline itself.
    scanEnd_->wait(deadline_.waitTimeout(nullptr), nullptr);
    return false;
}

// Clears the scan's signal, which may come after its samples.
void tBlockingWaiter::onScanComplete() {
    scanEnd_->wait(0, nullptr);
}

void tBlockingWaiter::wake() {
    scanEnd_->signal(nullptr);
}

u32 tBlockingWaiter::notify(tBaseAITimingControllerPrimitive&, tStatus2&) {
    scanEnd_->signal(nullptr);
    return 0;
}

std::unique_ptr<iWaiter> createWaiter(tWaiterMode mode, tBaseAITimingControllerPrimitive& engine,
                                      const tDeadline& deadline, tStatus2& status) {
    std::unique_ptr<iWaiter> waiter;
    tryAllocate(&status.code, [&] {
        switch (mode) {
            case tWaiterMode::kNone: waiter = std::make_unique<tNoneWaiter>(); return;
            case tWaiterMode::kPoll: waiter = std::make_unique<tNopWaiter>(); return;
            case tWaiterMode::kYield: waiter = std::make_unique<tYieldWaiter>(); return;
            case tWaiterMode::kBlocking:
                waiter = std::make_unique<tBlockingWaiter>(engine, deadline, status);
                return;
        }
        // Reached only by a value outside the four modes; the caller then gets a null pointer.
        raise(status, kStatusInconsistent);
    });
    return waiter;
}

}  // namespace nSylP100
