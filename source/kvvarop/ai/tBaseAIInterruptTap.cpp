#include "kvvarop/ai/tBaseAIInterruptTap.h"

#include <algorithm>

using nKvDiag100::tStatus2;

namespace nSylP100 {

void tBaseAIInterruptTap::onAttach(tStatus2& status) {
    fifo_.addDataObserver(*this, status);
    tBaseAIRunTap::onAttach(status);
}

void tBaseAIInterruptTap::onDetach(tStatus2& status) {
    tBaseAIRunTap::onDetach(status);
    fifo_.removeDataObserver(*this);
}

void tBaseAIInterruptTap::onArm(tStatus2& status) {
    hasLostSamples_ = false;
    if (destination_ == nullptr)
        raise(status, kStatusObjectMissing);
    else
        expectEnd();
}

// An error goes back to the FIFO too, which then switches its data interrupt off.
void tBaseAIInterruptTap::notifyData(tBaseAIDeviceFIFO&, tStatus2& status) {
    const u32 block = std::max(fifo_.settings.transferBlock, 1u) * fifo_.getSampleSize();
    tStatus2 result;
    moveWhile([&] { return fifo_.isDataReady(result) ? fifo_.getReadyCount() * fifo_.getSampleSize() : 0; },
              block, result);
    if (result.code < 0)
        endRun(result, status);
    status.mergeStatus(result);
}

void tBaseAIInterruptTap::onLastConvert() {
    if (!hasEnded())
        fifo_.disableDataInterrupt();
}

// The samples of a last block that is not full raise no data interrupt.
void tBaseAIInterruptTap::onRecordEnd(tStatus2& status) {
    if (hasEnded())
        return;
    path_.awaitLastConversion();
    tStatus2 result;
    moveWhile([&] { return fifo_.isEmpty(result, true) ? 0 : fifo_.getSize(); }, 1, result);
    endRun(result, status);
    fifo_.enableDataInterrupt(status);
}

// Moves as many bytes as may be waiting, again and again. A destination that takes less than the least has
// refused them.
template <class CountWaiting>
void tBaseAIInterruptTap::moveWhile(CountWaiting countWaiting, u32 least, tStatus2& result) {
    const u32 limit = 2 * fifo_.getSize();
    u32 moved = 0;
    while (const u32 waiting = countWaiting()) {
        // What is in the FIFO now has no gap then. The next sample after a loss must not pass for the one
        // that is missing.
        if (hasLostSamples_ || fifo_.hasOverflowed(result))
            raise(result, kStatusFIFOOverflow);
        if (result.code < 0)
            return;
        const u32 taken = destination_->transfer(waiting, result);
        moved += taken;
        if (taken < least)
            raise(result, kStatusSamplesRefused);
        if (moved >= limit)  // the converters are faster than this computer
            raise(result, kStatusTooMuchAtOnce);
    }
}

void tBaseAIInterruptTap::reportEnd(const tStatus2& result, tStatus2& status) {
    destination_->reportEnd(result, status);
}

}  // namespace nSylP100
