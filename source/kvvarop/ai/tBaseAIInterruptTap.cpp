#include "kvvarop/ai/tBaseAIInterruptTap.h"

#include <algorithm>

#include "kvvarop/ai/acquisitionStatus.h"

using nKvDiag100::tStatus2;
using nSylRLP100::raise;

namespace nSylP100 {

namespace {

constexpr char kUnit[] = "tBaseAIInterruptTap";

}  // namespace

void tBaseAIInterruptTap::onAttach(tStatus2& status) {
    fifo_.addDataObserver(*this, status);
    tBaseAIRunTap::onAttach(status);
}

void tBaseAIInterruptTap::onDetach(tStatus2& status) {
    tBaseAIRunTap::onDetach(status);
    fifo_.removeDataObserver(*this);
}

void tBaseAIInterruptTap::onArm(tStatus2& status) {
    if (destination_ == nullptr)
        raise(status, nSylRLP100::kStatusObjectMissing, kUnit, __LINE__);
    else
        expectEnd();
}

// An error goes back to the FIFO too, which then switches its data interrupt off.
void tBaseAIInterruptTap::notifyData(tBaseAIDeviceFIFO&, tStatus2& status) {
    const u32 block = std::max(fifo_.settings.transferBlock, 1u) * fifo_.getSampleSize();
    const u32 limit = 2 * fifo_.getSize();
    tStatus2 result;
    for (u32 moved = 0; fifo_.isDataReady(result) && result.code >= 0;) {
        if (destination_->transfer(block, result) < block)
            raise(result, kStatusSamplesRefused, kUnit, __LINE__);
        moved += block;
        if (moved >= limit)  // the converters are faster than this computer
            raise(result, kStatusTooMuchAtOnce, kUnit, __LINE__);
    }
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
    destination_->transfer(fifo_.getSize(), result);  // all that it can hold
    if (!fifo_.isEmpty(result, true))
        raise(result, kStatusSamplesRefused, kUnit, __LINE__);
    endRun(result, status);
    fifo_.enableDataInterrupt(status);
}

void tBaseAIInterruptTap::reportEnd(const tStatus2& result, tStatus2& status) {
    destination_->reportEnd(result, status);
}

}  // namespace nSylP100
