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
    tStatus2 result;
    moveBlocks(result);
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
    moveBlocks(result);
    while (!fifo_.isEmpty(result, true) && moveBlock(1, result)) {
    }
    endRun(result, status);
    fifo_.enableDataInterrupt(status);
}

void tBaseAIInterruptTap::reportEnd(const tStatus2& result, tStatus2& status) {
    destination_->reportEnd(result, status);
}

void tBaseAIInterruptTap::moveBlocks(tStatus2& result) {
    const u32 block = std::max(fifo_.settings.transferBlock, 1u);
    const u32 limit = 2 * fifo_.getSize() / fifo_.getSampleSize();
    u32 moved = 0;
    while (fifo_.isDataReady(result) && moveBlock(block, result)) {
        moved += block;
        if (moved >= limit) {  // the converters are faster than this computer
            raise(result, kStatusTooMuchAtOnce, kUnit, __LINE__);
            return;
        }
    }
}

bool tBaseAIInterruptTap::moveBlock(u32 samples, tStatus2& result) {
    const u32 bytes = samples * fifo_.getSampleSize();
    if (destination_->transfer(bytes, result) < bytes)
        raise(result, kStatusSamplesRefused, kUnit, __LINE__);
    return result.code >= 0;
}

}  // namespace nSylP100
