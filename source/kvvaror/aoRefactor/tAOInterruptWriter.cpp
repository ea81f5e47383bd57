#include "kvvaror/aoRefactor/tAOInterruptWriter.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nSylP100::iAO_FIFO;

void tAOInterruptWriter::setSource(nKvBufR100::iBufferReadable<u8>* source) {
    nKvDiag100::runDropped([this](tStatus2& own) { uncommit(own); });
    source_ = source;
}

void tAOInterruptWriter::attach(tStatus2& status) {
    if (source_ == nullptr)
        raise(status, kStatusObjectMissing);
    timing_->getFIFO().attachFIFOHandler(*this, status);
}

// The task's buffer may hold fewer samples than fit into the FIFO. That is no error, so the warning about a
// short transfer is dropped.
void tAOInterruptWriter::arm(tStatus2& status) {
    if (!beginRun(settings_.isContinuous != 0, status))
        return;
    haltRefill();
    run_ = settings_;
    bytesWritten_ = 0;
    transfer(cutToRest(run_.prefillBytes), status);
    // The start takes the first update out of the FIFO at once, and the first clock the second, before an
    // interrupt can refill it.
    if (run_.prefillBytes <= run_.refillBytes && isDataDue())
        transfer(cutToRest(run_.refillBytes), status);
    if (status.code == kWarningShortTransfer)
        status.clear();
}

void tAOInterruptWriter::start(tStatus2& status) {
    if (isCommitted(status) && isDataDue())
        timing_->getFIFO().enableFIFOHandler(status);
}

void tAOInterruptWriter::haltRefill() {
    tStatus2 dropped;
    timing_->getFIFO().disableFIFOHandler(dropped);
}

// ---- ISR-safe

u32 tAOInterruptWriter::onDataRequest() {
    tStatus2 dropped;
    iAO_FIFO& fifo = timing_->getFIFO();
    for (u64 sum = 0; fifo.isDataRequested(dropped);) {
        const u32 wanted = cutToRest(chooseStep(fifo, dropped));
        const u32 moved = transfer(wanted, dropped);
        sum += moved;
        if (isDataDue()) {
            if (moved != wanted || wanted == 0)
                recordError(kStatusNoSamplesToGenerate);
            else if (sum > run_.maxBytesPerInterrupt)
                recordError(kStatusTooMuchAtOnce);
            else
                continue;
        } else if (fifo.hasError(dropped)) {  // samples came too late; after the run nothing would show it
            recordError(fifo.hasUnderflowed(dropped) ? kStatusFIFOUnderflow : kStatusDACOverrun);
        }
        haltRefill();
        break;
    }
    return nSylP100::kHandled;
}

// A FIFO that requests data until it is full gets the samples for its upper half in small steps.
u32 tAOInterruptWriter::chooseStep(iAO_FIFO& fifo, tStatus2& status) const {
    const bool isNearlyFull =
        run_.adaptiveRefill != 0 && fifo.isAboveRequestLevel(status) && !fifo.isFull(status);
    return isNearlyFull ? run_.altRefillBytes : run_.refillBytes;
}

bool tAOInterruptWriter::isDataDue() const {
    return run_.useOnlyOnboardMemory == 0 && (run_.isContinuous != 0 || bytesWritten_ < run_.totalBytes);
}

u32 tAOInterruptWriter::cutToRest(u32 bytes) const {
    if (run_.isContinuous != 0)
        return bytes;
    return static_cast<u32>(std::min<u64>(bytes, run_.totalBytes - std::min(run_.totalBytes, bytesWritten_)));
}

u32 tAOInterruptWriter::transfer(u32 bytes, tStatus2& status) {
    const u32 moved = source_->transfer(this, bytes, status);
    bytesWritten_ += moved;
    return moved;
}

u32 tAOInterruptWriter::write(const u8* samples, u32 bytes, tStatus2& status) {
    return timing_->getFIFO().write(reinterpret_cast<const u16*>(samples), bytes, status);
}

}  // namespace nSylR100
