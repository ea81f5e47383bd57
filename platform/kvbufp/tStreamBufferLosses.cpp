#include <algorithm>

#include "kvbufp/tStreamBuffer.h"
#include "kvhostp/tPlatformClock.h"

// Samples that DMA has brought are held back until a look at the board, made after they arrived, has found no
// loss. Readers look when they need samples; the library's thread looks in between, so that a loss takes few
// sound samples with it.
namespace nKvBufR100 {

void tStreamBuffer::setLossWatcher(iLossWatcher* watcher, nKvDiag100::tStatus2& status) {
    if (watcher != nullptr)
        open(status);
    if (watcher != nullptr && status.code < 0)
        return;
    std::unique_lock lock(mutex_);
    confirm(lock);
    if (watcher_ == nullptr)
        confirmed_ = written_;
    watcher_ = watcher;
    while (lookers_ != 0)
        looked_.wait(lock, tPlatformClock::kNever);
}

// Called when samples have arrived: has the library's thread look for a loss, at once or a period after its
// last look. A look that is still to come sees these samples too.
void tStreamBuffer::askForLook() {
    constexpr u64 kPeriod = 500'000;  // nanoseconds
    if (watcher_ == nullptr || (isLookAsked_ && !isChannelRefused_))
        return;
    isLookAsked_ = true;
    postAt(isChannelRefused_ ? 0 : lastLook_ + kPeriod);
}

void tStreamBuffer::tell() {
    std::unique_lock lock(mutex_);
    isLookAsked_ = false;
    lastLook_ = tPlatformClock::now();
    confirm(lock);
}

void tStreamBuffer::confirm(std::unique_lock<std::mutex>& lock, bool mayLookAgain) {
    iLossWatcher* const watcher = watcher_;
    if (watcher == nullptr || confirmed_ >= written_ || phase_ == kEnded)
        return;
    const u64 arrived = written_;
    const u32 run = runs_;
    nKvDiag100::tStatus2 loss;
    ++lookers_;
    lock.unlock();
    const u32 margin = watcher->lookForLoss(loss);
    lock.lock();
    if (--lookers_ == 0 && !looked_.isEmpty())
        looked_.notifyAll();
    if (run != runs_ || phase_ == kEnded || watcher_ == nullptr)
        return;
    if (loss.code < 0 && written_ > arrived && mayLookAgain)  // what came during the look may be sound too
        return confirm(lock, false);

    confirmed_ = std::max(confirmed_, loss.code >= 0 ? arrived : std::min(arrived, confirmed_ + margin));
    const bool isRecordWhole = total_ != 0 && !run_.isRecordAtEnd && confirmed_ >= total_;
    if (loss.code < 0 && !isRecordWhole)
        end(loss);
}

}  // namespace nKvBufR100
