/*
 * Carries bytes between a board's DMA and a stream buffer and counts them against the run's total.
 * The board calls put, getRoomFor and get, and each works under `mutex_`. Connect comes before
 * bind and start; disconnect stops and unbinds before it clears the pointers. When the total has
 * moved, a notice is posted, and the notice thread tells the observer and then the buffer. An
 * input that ends early first fetches what is left in the device, with `mutex_` free and
 * `isFetching_` set to hold others off.
 */
#include "kvbufp/tDMATransferCoordinator.h"

#include <algorithm>
#include <array>

#include "kvbufp/tStreamBuffer.h"
#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvBufD100 {

using nKvDiag100::tStatus2;

void tDMATransferCoordinator::connect(nKvBufR100::tStreamBuffer& buffer, iDMAChannel& channel) {
    buffer_ = &buffer;
    channel_ = &channel;
}

void tDMATransferCoordinator::disconnect() {
    // Stopping first also waits for a pending notice; tell() uses `buffer_` without a null test,
    // so the pointer must outlive it.
    stop();
    unbind();
    // A fresh status, so that an earlier failure cannot keep the watchers from being cleared.
    tStatus2 dropped;
    setDeviceFIFOReadable(nullptr, dropped);
    registerDataMovementCompleteObserver(nullptr, dropped);
    setLossWatcher(nullptr, dropped);
    setSpareAggregate(false, dropped);
    buffer_ = nullptr;
    channel_ = nullptr;
}

bool tDMATransferCoordinator::isConnected(tStatus2& status) const {
    if (channel_ == nullptr)
        raise(status, kStatusObjectMissing);
    return channel_ != nullptr;
}

void tDMATransferCoordinator::bind(tStatus2& status) {
    if (!isConnected(status))
        return;
    channel_->setEndpoint(this, &status.code);
    buffer_->setChannel(channel_);
}

void tDMATransferCoordinator::unbind() {
    if (channel_ == nullptr)
        return;
    channel_->setEndpoint(nullptr, nullptr);
    buffer_->setChannel(nullptr);
}

void tDMATransferCoordinator::start(const tTransfer& transfer, tStatus2& status) {
    if (!isConnected(status))
        return;
    // Both waits come before `mutex_` is taken, because reportEnd and tell() need it to finish.
    endMoving();
    waitUntilTold();  // the observer hears of the last run's end before the next run begins
    // Asked for before `mutex_` is taken: the board enters put with its own lock held and then
    // takes `mutex_`, so the opposite order could deadlock.
    const u32 unit = channel_->getAttribute(kDMABytesPerTransfer, &status.code);
    const std::lock_guard lock(mutex_);
    transfer_ = transfer;
    // At least 1, since later steps divide by it.
    unit_ = std::max(unit, 1u);
    moved_ = 0;
    isOutput_ = buffer_->isOutput();
    isComplete_ = false;
    isMoving_ = true;
}

void tDMATransferCoordinator::stop() {
    endMoving();
    if (buffer_ != nullptr)
        buffer_->stop();
    waitUntilTold();  // or the observer would take the notice for one of its next run
}

void tDMATransferCoordinator::endMoving() {
    std::unique_lock lock(mutex_);
    // From here on put and get move nothing. A fetch that reportEnd has begun is still waited for,
    // as it writes into the buffer without holding `mutex_` throughout.
    isMoving_ = false;
    while (isFetching_)
        fetched_.wait(lock, tPlatformClock::kNever);
}

void tDMATransferCoordinator::reportEnd(const tStatus2& finalStatus, tStatus2& status) {
    std::unique_lock lock(mutex_);
    if (!isMoving_)
        return;
    isMoving_ = false;
    if (isOutput_)  // an output still runs after its last byte has left the buffer
        return buffer_->reportEnd(finalStatus, status);
    // The total has moved, so the notice ends this run and a second end must not be reported.
    if (isComplete_)
        return;
    isFetching_ = true;
    nKvSerial100::iReadable<u8>* const readable = readable_;
    // fetchRest locks `mutex_` for each block, and std::mutex cannot be locked twice by one
    // thread. With `isMoving_` already false, DMA cannot slip samples in between.
    lock.unlock();

    tStatus2 result = finalStatus;
    if (result.code >= 0 && readable != nullptr)
        fetchRest(*readable, result);
    // The fetch may have reached the total, and then the notice ends the run instead.
    if (!isComplete_)
        buffer_->reportEnd(result, status);

    lock.lock();
    isFetching_ = false;
    fetched_.notifyAll();
}

void tDMATransferCoordinator::fetchRest(nKvSerial100::iReadable<u8>& readable, tStatus2& status) {
    alignas(u32) std::array<u8, 512> block;
    while (buffer_->isRecordOpen()) {
        const u32 wanted = std::min(readable.getReadableCount(status), u32{block.size()});
        // A block is read when there is room for the whole of it, so nothing taken from the device
        // is left without a place. With 700 bytes waiting and enough room, 512 are read and then
        // 188.
        if (wanted == 0 || buffer_->getRoomFor(wanted) < wanted)
            return;
        const u32 got = readable.read(block.data(), wanted, status);
        if (got == 0)
            return;
        const std::lock_guard lock(mutex_);
        move(block.data(), got);
    }
}

void tDMATransferCoordinator::setDeviceFIFOReadable(nKvSerial100::iReadable<u8>* readable, tStatus2& status) {
    if (readable != nullptr && status.code < 0)
        return;
    std::unique_lock lock(mutex_);
    // reportEnd uses its own copy of the pointer without the lock. Waiting here means the old
    // readable is no longer in use on return.
    while (isFetching_)
        fetched_.wait(lock, tPlatformClock::kNever);
    readable_ = readable;
}

void tDMATransferCoordinator::registerDataMovementCompleteObserver(
    iCoordinatorDataMovementCompleteObserver* observer, tStatus2& status) {
    if (observer != nullptr && status.code < 0)
        return;
    {
        const std::lock_guard lock(mutex_);
        observer_ = observer;
    }
    // tell() may have copied the old observer already. The wait lets that call finish, outside
    // `mutex_` because tell() takes it.
    waitUntilTold();
}

void tDMATransferCoordinator::setLossWatcher(nKvBufR100::iLossWatcher* watcher, tStatus2& status) {
    if (buffer_ != nullptr)
        buffer_->setLossWatcher(watcher, status);
}

void tDMATransferCoordinator::setSpareAggregate(bool isWanted, tStatus2& status) {
    const std::lock_guard lock(mutex_);
    if (status.code >= 0)
        isSpareWanted_ = isWanted;
}

void tDMATransferCoordinator::announceEnd() {
    if (buffer_ != nullptr)
        buffer_->announceEnd();
}

// Takes samples of an input; a transfer unit that reaches beyond the total is cut.
u32 tDMATransferCoordinator::put(const u8* data, u32 bytes) {
    const std::lock_guard lock(mutex_);
    const u32 taken = findRoom(bytes);
    // With a total of 10, units of 4 and 8 bytes moved, the last unit is taken as 4 but 2 bytes
    // are stored.
    const u64 left = transfer_.total != 0 ? transfer_.total - moved_ : taken;
    if (taken != 0 && !isComplete_)
        move(data, static_cast<u32>(std::min<u64>(taken, left)));
    return taken;
}

u32 tDMATransferCoordinator::getRoomFor(u32 bytes) {
    const std::lock_guard lock(mutex_);
    return findRoom(bytes);
}

// The last samples of a record that do not fill a block of the board's FIFO are fetched when its end is
// reported, and then nobody can wait for a reader to make room. So DMA never takes the room that they need.
u32 tDMATransferCoordinator::findRoom(u32 bytes) {
    constexpr u64 kLargestBlock = 32;  // bytes that a board's FIFO gives to DMA only together
    const u32 offered = bytes - bytes % unit_;
    if (!isMoving_ || isOutput_ || offered == 0)
        return 0;
    // After the total, further units are either accepted and dropped or refused, as the transfer
    // asks.
    if (isComplete_)
        return transfer_.isRestDropped ? offered : 0;
    const u64 left = transfer_.total != 0 ? transfer_.total - moved_ : offered;
    const u32 wanted = static_cast<u32>(std::min<u64>(offered, left));
    // For a total of 100 the rest is 4. If 64 bytes are offered at the start, 68 are needed; with
    // room for 40, DMA gets 36 and 4 stay free.
    const u32 rest = static_cast<u32>(transfer_.total % kLargestBlock);
    const u32 needed = static_cast<u32>(std::min<u64>(wanted + rest, left));
    const u32 room = buffer_->getRoomFor(needed);
    if (room < needed) {
        const u32 free = room - std::min(room, rest);
        return free - free % unit_;
    }
    // Rounded up so that a short last unit is accepted whole; put cuts off what lies beyond the
    // total.
    return transfer_.isRestDropped ? offered : (wanted + unit_ - 1) / unit_ * unit_;
}

void tDMATransferCoordinator::move(const u8* data, u32 bytes) {
    buffer_->put(data, bytes);
    moved_ += bytes;
    if (transfer_.total == 0 || moved_ < transfer_.total)
        return;
    buffer_->complete();
    isComplete_ = true;
    // Posted rather than told here, because the caller holds `mutex_` and tell() needs it.
    post();
}

u32 tDMATransferCoordinator::get(u8* data, u32 bytes) {
    const std::lock_guard lock(mutex_);
    if (!isMoving_ || !isOutput_)
        return 0;
    // giveFromBuffer may complete the total, so `isComplete_` is read again below and the same
    // request can go on with spare bytes.
    const u32 given = isComplete_ ? 0 : giveFromBuffer(data, bytes);
    return isComplete_ ? given + giveSpare(data + given, bytes - given) : given;
}

u64 tDMATransferCoordinator::countMissing() {
    const std::lock_guard lock(mutex_);
    // Without a total the answer is the largest u64. The minimum keeps the difference from
    // wrapping when `moved_` has gone past the total.
    return transfer_.total != 0 ? transfer_.total - std::min(transfer_.total, moved_) : ~u64{0};
}

u64 tDMATransferCoordinator::countSupplied() {
    const std::lock_guard lock(mutex_);
    if (!isMoving_ || !isOutput_)
        return 0;
    tStatus2 dropped;
    const u64 waiting = isComplete_ ? 0 : cutToTransfer(buffer_->getTransferableBytes(dropped));
    // Counts bytes still waiting as well as those given. With 96 moved, 22 waiting, units of 4,
    // aggregates of 8 and a distant total, this is (96 + 20) / 8 = 14.
    return (moved_ + waiting) / transfer_.aggregate;
}

// Only whole transfer units are given, but the last one of a total may be short.
u32 tDMATransferCoordinator::cutToTransfer(u32 bytes) const {
    // Wraps when there is no total, so it is used below only after that test.
    const u64 left = transfer_.total - moved_;
    return transfer_.total != 0 && left <= bytes ? static_cast<u32>(left) : bytes - bytes % unit_;
}

u32 tDMATransferCoordinator::giveFromBuffer(u8* data, u32 bytes) {
    tStatus2 dropped;
    const u64 left = transfer_.total - moved_;
    const u32 given =
        buffer_->get(data, cutToTransfer(std::min(bytes, buffer_->getTransferableBytes(dropped))));
    if (transfer_.total != 0 && transfer_.aggregate <= last_.size())
        for (u64 i = left - std::min<u64>(left, transfer_.aggregate); i < given; ++i)
            last_[(moved_ + i) % transfer_.aggregate] = data[i];
    moved_ += given;
    if (transfer_.total != 0 && given == left) {
        isComplete_ = true;
        post();
    }
    return given;
}

u32 tDMATransferCoordinator::giveSpare(u8* data, u32 bytes) {
    if (!isSpareWanted_ || transfer_.aggregate > last_.size())
        return 0;
    // Ends at the total plus one aggregate, rounded up to a unit. With a total of 10, an aggregate
    // of 2 and units of 4, a request for 6 bytes is capped at 15 and cut to 12, so 2 bytes are
    // given. Later calls give nothing, as `moved_` has reached the end.
    const u64 wanted = std::min(transfer_.total + transfer_.aggregate + unit_ - 1, moved_ + bytes);
    u32 given = 0;
    for (const u64 end = wanted - wanted % unit_; moved_ < end; ++moved_)
        data[given++] = last_[moved_ % transfer_.aggregate];
    return given;
}

// Runs on the notice thread when the total has moved. The observer is told first; then an input's run ends.
void tDMATransferCoordinator::tell() {
    iCoordinatorDataMovementCompleteObserver* observer = nullptr;
    {
        const std::lock_guard lock(mutex_);
        // Copied so that the observer is called without `mutex_` and may itself ask for the
        // counts.
        observer = observer_;
    }
    tStatus2 dropped;
    if (observer != nullptr)
        observer->onDataMovementComplete(dropped);
    buffer_->finishCompletion();
}

}  // namespace nKvBufD100
