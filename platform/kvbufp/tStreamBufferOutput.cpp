/*
 * Carries samples from the application's writes through the ring to the board. `write` and
 * `continueWrite` both run `fill`, which stores what fits and waits for the board when nothing
 * does; `get` and `transfer` drain the ring through `give`. Both sides move the positions under
 * the one lock. Where a call has let go of that lock, it compares `rewinds_` afterwards to learn
 * whether the positions were reset meanwhile.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "kvbufp/tStreamBuffer.h"
#include "kvtaskp/tReport.h"

// The stream buffer from the application to the board. Its content is the newest aggregates that the ring
// holds; a write takes the place of those that lie before the board's position.
namespace nKvBufR100 {

using nKvDiag100::tStatus2;

void tStreamBuffer::rewind() {
    const std::lock_guard lock(mutex_);
    // Without this test a second rewind would end a write under way and let the next one replace
    // samples that were never put out.
    if (isInUse_)
        goToOldest();
}

void tStreamBuffer::keep() {
    const std::lock_guard lock(mutex_);
    goToOldest();
    isKept_ = written_ != 0;
}

void tStreamBuffer::goToOldest() {
    // With 1000 bytes written to a ring of 400, the output restarts at 600; with 300 written, at
    // 0.
    read_ = getOldest();
    refusedBytes_ = 0;
    isInUse_ = false;
    isRewound_ = true;
    ++rewinds_;
    phase_ = kIdle;
    changed_.notifyAll();
}

bool tStreamBuffer::holdsWholeRounds() {
    const std::lock_guard lock(mutex_);
    // 400 bytes in a ring of 1200 repeat three times; 500 would leave 200 over. The first test
    // also prevents a division by zero.
    return written_ != 0 && size_ % std::min(written_, size_) == 0;
}

// ---- The application

u32 tStreamBuffer::write(u32 aggregates, u32 timeout, const u8* source, tStatus2& status) {
    std::unique_lock lock(mutex_);
    // `continueWrite` leaves this value alone, so a rewind since the last `write` ends the
    // continuation too.
    rewindsAtWrite_ = rewinds_;
    return fill(lock, aggregates, tCallTimeout(timeout), source, status);
}

u32 tStreamBuffer::continueWrite(u32 aggregates, u32 timeout, const u8* source, tStatus2& status) {
    std::unique_lock lock(mutex_);
    return fill(lock, aggregates, tCallTimeout(timeout), source, status);
}

u32 tStreamBuffer::fill(std::unique_lock<std::mutex>& lock, u32 aggregates, tCallTimeout limit,
                        const u8* source, tStatus2& status) {
    const u32 cancels = cancels_, rewinds = rewindsAtWrite_;
    u32 done = 0;
    while (done < aggregates) {
        if (isCancelled_ || cancels != cancels_) {
            raise(status, kStatusCancelled);
            break;
        }
        if (phase_ == kEnded || rewinds != rewinds_) {
            if (finalStatus_.code == 0)
                raise(status, kStatusGenerationHasEnded);
            status.mergeStatus(finalStatus_);
            break;
        }
        // Only the first pass after a rewind empties the ring; later ones append.
        if (std::exchange(isRewound_, false))
            written_ = read_ = 0;
        const u32 fitting = static_cast<u32>(std::min<u64>(aggregates - done, getWriteable()));
        if (fitting != 0) {
            store(source + u64{done} * run_.aggregateSize, u64{fitting} * run_.aggregateSize);
            done += fitting;
            pollChannel(lock);
        } else if (!awaitBoard(lock, run_.isRegenerating ? 1 : aggregates - done, limit)) {
            // Read before the lock is released, since the ring may be replaced after that.
            // Aggregates already stored stay there and are counted in the result.
            const u64 size = size_ / run_.aggregateSize;
            lock.unlock();  // the report allocates
            raise(status, kStatusTimeout, nKvExpert200::tReport().add(nKvDiag100::kItemBufferSize, size));
            break;
        }
    }
    return done;
}

u32 tStreamBuffer::getWriteableAggregates() {
    const std::lock_guard lock(mutex_);
    return static_cast<u32>(getWriteable());
}

u64 tStreamBuffer::getWriteable() const {
    // The board may stop inside an aggregate: with 503 of 1200 bytes waiting and aggregates of 4,
    // 697 bytes are free, which makes 174.
    return (isRewound_ ? size_ : size_ - (written_ - read_)) / run_.aggregateSize;
}

// ---- The board

bool tStreamBuffer::isOutput() {
    const std::lock_guard lock(mutex_);
    return run_.isOutput;
}

u32 tStreamBuffer::get(u8* data, u32 bytes) {
    const std::lock_guard lock(mutex_);
    return give(data, bytes);
}

u32 tStreamBuffer::transfer(nKvSerial100::iWriteable<u8>* target, u32 bytes, tStatus2& status) {
    alignas(u32) std::array<u8, kBlockSize> block;  // aligned, because a target reads whole samples
    u32 moved = 0;
    while (target != nullptr && moved < bytes && status.code >= 0) {
        std::unique_lock lock(mutex_);
        const u32 offered = give(block.data(), std::min(bytes - moved, kBlockSize));
        // Taken under the same lock as the bytes, so that `keepRefused` notices any rewind during
        // the target's write.
        const u32 rewinds = rewinds_;
        lock.unlock();
        if (offered == 0)
            break;
        const u32 taken = std::min(target->write(block.data(), offered, status), offered);
        moved += taken;
        if (taken < offered) {
            keepRefused(&block[taken], offered - taken, rewinds);
            break;
        }
    }
    if (moved < bytes)
        raise(status, kWarningShortTransfer);
    return moved;
}

u64 tStreamBuffer::getWaiting() const {
    if (!run_.isOutput || phase_ == kEnded)
        return 0;
    return run_.isRegenerating && written_ != 0 ? ~u64{0} : refusedBytes_ + (written_ - read_);
}

// A regenerating output returns to its oldest aggregate only when the board wants more. Until then a write
// finds the whole ring free.
u32 tStreamBuffer::give(u8* data, u32 bytes) {
    const u32 given = static_cast<u32>(std::min<u64>(bytes, getWaiting()));
    if (given == 0)
        return 0;
    u32 done = std::min(given, refusedBytes_);
    // Refused bytes lie at the array's end: 100 of them start at 412, and after 60 are given the
    // other 40 start at 472.
    std::memcpy(data, refused_.data() + (kBlockSize - refusedBytes_), done);
    refusedBytes_ -= done;
    while (done < given) {
        // Only a regenerating output gets here with nothing left, because otherwise `given` is
        // limited to what waits.
        if (read_ == written_)
            read_ = getOldest();
        const u64 from = read_ % size_;
        const u32 run = static_cast<u32>(std::min<u64>({given - done, written_ - read_, size_ - from}));
        std::memcpy(data + done, &ring_[from], run);
        read_ += run;
        done += run;
    }
    isInUse_ = true;
    // Samples have left again, so the next write appends instead of replacing.
    isRewound_ = false;
    if (!changed_.isEmpty() && getWriteable() >= wakeAt_)
        changed_.notifyAll();
    return given;
}

// Keeps the bytes that a target did not take. The application may have written over their place in the ring
// meanwhile, so they wait beside it.
void tStreamBuffer::keepRefused(const u8* data, u32 bytes, u32 rewinds) {
    const std::lock_guard lock(mutex_);
    // After a rewind the output starts from its oldest aggregate, and these bytes would wrongly go
    // out ahead of it.
    if (rewinds != rewinds_)
        return;
    // Growing downwards puts the bytes before older refused ones: with 40 waiting at 472, 10 more
    // go to 462, which keeps the order.
    refusedBytes_ += bytes;
    std::memcpy(refused_.data() + (kBlockSize - refusedBytes_), data, bytes);
}

}  // namespace nKvBufR100
