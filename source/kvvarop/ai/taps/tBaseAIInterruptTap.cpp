#include "kvvarop/ai/taps/tBaseAIInterruptTap.h"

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
    takenSinceLook_ = 0;
    if (destination_ == nullptr)
        raise(status, kStatusObjectMissing);
    else
        expectEnd();
}

// An error goes back to the FIFO too, which then switches its data interrupt off.
void tBaseAIInterruptTap::notifyData(tBaseAIDeviceFIFO&, tStatus2& status) {
    tStatus2 result;
    move(kInRun, result);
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
    fifo_.beginRest();
    move(kAtEnd, result);
    endRun(result, status);
    fifo_.enableDataInterrupt(status);
}

// Counts what is waiting, looks for a loss, and takes no more than it has counted; again and again while data
// is ready, or until the FIFO is empty.
void tBaseAIInterruptTap::move(bool isAtEnd, tStatus2& result) {
    constexpr u32 kLargestTransfer = 1 << 17;  // a broken FPGA may claim to have its whole memory full
    const u32 sampleSize = fifo_.getSampleSize();
    bool takesAll = isAtEnd;
    const u32 most = takesAll ? 2 * fifo_.getCapacity() : fifo_.getMostPerInterrupt();
    for (u32 moved = 0; result.code >= 0;) {
        const bool isReady = takesAll ? !fifo_.isEmpty(result, isAtEnd) : fifo_.isDataReady(result);
        if (!isReady && !takesAll)
            return;
        u32 waiting = isReady ? std::min(fifo_.countReady(result), kLargestTransfer) : 0;
        const tLossWatch::tLoss loss = watch_.look();
        if (loss.code == 0) {
            takenSinceLook_ = 0;
        } else {  // takes all that came before the gap, and nothing from behind it
            waiting = std::min(waiting, loss.getMarginAfter(takenSinceLook_));
            takesAll = true;
        }
        if (waiting == 0 && loss.code != 0)
            raise(result, loss.code);
        if (waiting == 0)
            return;

        const u32 taken = destination_->transfer(waiting * sampleSize, result) / sampleSize;
        takenSinceLook_ += taken;
        moved += taken;
        if (taken >= waiting && moved < most)
            continue;
        if (loss.code != 0)
            raise(result, loss.code);
        else if (taken < waiting)
            raise(result, kStatusSamplesRefused, {isAtEnd ? lastSamplesUnit_ : kUnit});
        else if (isAtEnd)  // more than the FIFO holds, though nothing came any more
            raise(result, kStatusFIFONotEmptied);
        else  // the converters are faster than this computer
            raise(result, kStatusTooMuchAtOnce);
    }
}

void tBaseAIInterruptTap::reportEnd(const tStatus2& result, tStatus2& status) {
    destination_->reportEnd(result, status);
}

}  // namespace nSylP100
