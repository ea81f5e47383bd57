/*
 * Keeps the converter's commit and arm states in step with its overrun interrupt. An overrun goes
 * to the observers in `handleOverrun`; if they ask for more work the source is paused, and
 * `finishOverrun` does that work and resumes it.
 */
#include "kvvarop/ai/tBaseAIADC.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tBaseAIADC::tBaseAIADC(std::unique_ptr<iInterruptSource> overrun, tStatus2& status)
    : overrun_(*this, std::move(overrun), status) {}

tBaseAIADC::~tBaseAIADC() {
    tStatus2 status;
    // Not an `else` chain: `disarm` leaves the state at `kCommitted`, so an armed converter passes
    // through both steps.
    if (state_ == tState::kArmed)
        disarm(status);
    if (state_ == tState::kCommitted)
        uncommit(status);
}

void tBaseAIADC::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    overrun_.attachIf(!observers_.isEmpty(), status);
    state_ = tState::kCommitted;
    nSylRLP100::undoOnError(status, [this](tStatus2& undo) { uncommit(undo); });
}

void tBaseAIADC::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    state_ = tState::kArmed;
    overrun_.enable(status);
    nSylRLP100::undoOnError(status, [this](tStatus2& undo) { disarm(undo); });
}

void tBaseAIADC::disarm(tStatus2&) {
    // Changed before the source is disabled, so that a `finishOverrun` still to come does not
    // resume it.
    state_ = tState::kCommitted;
    overrun_.disable();
    observers_.forgetWork();
}

void tBaseAIADC::uncommit(tStatus2&) {
    overrun_.detach();
    state_ = tState::kUncommitted;
}

bool tBaseAIADC::handleOverrun(tStatus2& status) {
    if (!observers_.notify(*this, status))
        return false;
    overrun_.pause();
    return true;
}

void tBaseAIADC::finishOverrun(tStatus2& status) {
    observers_.deferredNotify(*this, status);
    if (isRunning())
        overrun_.resume(status);
}

}  // namespace nSylP100
