/*
 * Carries a FIFO's life cycle to one interrupt source. Without a source these calls leave the
 * hardware alone. isRunning_ becomes true only where a source exists, so disable and resume use
 * source_ unchecked.
 */
#include "kvvarop/cdio/tCDIOInterrupt.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tCDIOInterrupt::tCDIOInterrupt(iCDIODispatcher& dispatcher, tCDIOInterruptKind kind, tStatus2& status) {
    tryAllocate(&status.code, [&] {
        if (auto source = dispatcher.makeSource(kind))
            source_.emplace(*this, std::move(source), status);
    });
}

void tCDIOInterrupt::attach(tStatus2& status) {
    if (source_ && status.code >= 0)
        source_->attachIf(!observers_.isEmpty(), status);
}

void tCDIOInterrupt::enable(tStatus2& status) {
    if (!source_ || observers_.isEmpty() || status.code < 0)
        return;
    isRunning_ = true;
    source_->enable(status);
}

void tCDIOInterrupt::disable() {
    // A second call finds false here and leaves the source alone.
    if (isRunning_.exchange(false))
        source_->disable();
    observers_.forgetWork();
}

void tCDIOInterrupt::detach() {
    if (source_)
        source_->detach();
}

void tCDIOInterrupt::pause() {
    if (source_)
        source_->pause();
}

void tCDIOInterrupt::resume(tStatus2& status) {
    if (isRunning_)
        source_->resume(status);
}

}  // namespace nSylP100
