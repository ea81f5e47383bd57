#include "kvvarop/aoRefactor/tBaseAO_FIFO.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tBaseAO_FIFO::tBaseAO_FIFO(tSources sources, tStatus2& status)
    : request_(*this, std::move(sources.request), status), error_(*this, std::move(sources.error), status) {
    for (std::unique_ptr<iInterruptSource>& source : sources.furtherErrors)
        furtherErrors_.push_back(std::make_unique<tFurtherError>(*this, std::move(source), status));
}

tBaseAO_FIFO::~tBaseAO_FIFO() {
    tStatus2 dropped;
    detachErrorHandler(dropped);
    detachFIFOHandler(dropped);
}

void tBaseAO_FIFO::setDMAChannel(u32 channel, tStatus2& status) {
    if (status.code >= 0)
        dmaChannel_ = channel;
}

void tBaseAO_FIFO::attachFIFOHandler(iAO_FIFOHandler& handler, tStatus2& status) {
    if (status.code < 0)
        return;
    detachFIFOHandler(status);
    fifoHandler_ = &handler;
    request_.attachIf(true, status);
}

void tBaseAO_FIFO::detachFIFOHandler(tStatus2&) {
    request_.pause();
    request_.detach();
    fifoHandler_ = nullptr;
}

void tBaseAO_FIFO::attachErrorHandler(iAOErrorHandler& handler, tStatus2& status) {
    if (status.code < 0)
        return;
    detachErrorHandler(status);
    errorHandler_ = &handler;
    error_.attachIf(true, status);
    for (const auto& source : furtherErrors_)
        source->attachIf(true, status);
}

void tBaseAO_FIFO::detachErrorHandler(tStatus2&) {
    disableErrorInterrupt();
    for (const auto& source : furtherErrors_)
        source->detach();
    error_.detach();
    errorHandler_ = nullptr;
}

void tBaseAO_FIFO::setTimingContext(const tAOTimingRecord& record, iAO_DACWriteSignal& dacWrite, tStatus2&) {
    record_ = &record;
    dacWrite_ = &dacWrite;
}

// Refuses a start with an empty FIFO. Its first update would show old codes, and all samples would come one
// update late, with no error to tell of it.
void tBaseAO_FIFO::startHook(tStatus2& status) {
    if (record_->takesSamplesFromFIFO != 0 && !holdsSamples(status))
        raise(status, kStatusFIFOUnderflow);
}

// Clears the error latches first, because what they hold belongs to the run before.
void tBaseAO_FIFO::enableErrorInterrupt(tStatus2& status) {
    acknowledgeErrors(status);
    error_.resume(status);
    for (const auto& source : furtherErrors_)
        source->resume(status);
}

void tBaseAO_FIFO::disableErrorInterrupt() {
    for (const auto& source : furtherErrors_)
        source->pause();
    error_.pause();
}

}  // namespace nSylP100
