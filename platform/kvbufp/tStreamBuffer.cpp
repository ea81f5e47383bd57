#include "kvbufp/tStreamBuffer.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <utility>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostMemory.h"
#include "kvhostp/iSync.h"
#include "kvhostp/iThread.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvBufR100 {

namespace {

using nKvBuf100::tBehavior;
using nKvDiag100::tStatus2;

constexpr u64 kUnlimited = ~u64{0};
constexpr u64 kMillisecond = 1'000'000;

u64 getBytes(u64 aggregates, u32 aggregateSize) {
    u64 bytes = 0;
    return __builtin_mul_overflow(aggregates, aggregateSize, &bytes) ? kUnlimited : bytes;
}

// DMA moves units of several bytes, which need not divide an aggregate. With this much in the ring, a full
// one always holds a whole aggregate that can be read.
u64 getRingSize(const tStreamRun& run) {
    if (run.isOutput)  // an output that regenerates repeats after exactly this length
        return getBytes(std::max(run.bufferSize, 1u), run.aggregateSize);
    constexpr u32 kBytes = 64, kAggregates = 2;
    const u64 record = run.isRecordAtEnd ? run.total : 0;
    const u64 least = std::max((kBytes + run.aggregateSize - 1) / run.aggregateSize, kAggregates);
    return getBytes(std::max({u64{run.bufferSize}, record, least}), run.aggregateSize);
}

// The time so many periods later; without a rate they take no time.
tHostTimeAbsolute addPeriods(const tHostTimeAbsolute& time, u64 periods, f64 rate) {
    constexpr long double kFurthest = 0x1p62L;
    const long double seconds = rate > 0 ? std::min(periods / static_cast<long double>(rate), kFurthest) : 0;
    const u64 whole = static_cast<u64>(seconds);
    const u64 fraction = static_cast<u64>((seconds - static_cast<long double>(whole)) * 0x1p64L);
    std::array<u32, 4> words{static_cast<u32>(fraction), static_cast<u32>(fraction >> 32),
                             static_cast<u32>(whole), static_cast<u32>(whole >> 32)};
    u64 sum = 0;
    for (std::size_t i = 0; i < words.size(); ++i) {
        sum = (sum >> 32) + words[i] + time.words[i];
        words[i] = static_cast<u32>(sum);
    }
    return {words};
}

}  // namespace

// ---- The stream's supervisor

void tStreamBuffer::expect(const tStreamRun& run) {
    const std::lock_guard lock(mutex_);
    if (run.aggregateSize != run_.aggregateSize) {
        ++cancels_;  // ends a read under way, which counts in aggregates of the old size
        written_ = read_ = confirmed_ = 0;
    }
    run_ = run;
    run_.aggregateSize = std::max(run.aggregateSize, 1u);  // 0 is refused when the ring is made
    total_ = getBytes(run.total, run.aggregateSize);
}

void tStreamBuffer::prepare(const tStreamRun& run, tStatus2& status) {
    expect(run);
    {
        const std::lock_guard lock(mutex_);
        if (std::exchange(isKept_, false) && getRingSize(run) == size_)
            return;
    }
    allocate(run, status);
    const std::lock_guard lock(mutex_);
    phase_ = kIdle;
}

void tStreamBuffer::begin(const tStreamRun& run, tStatus2& status) {
    expect(run);
    if (run.aggregateSize == 0 || getRingSize(run) != size_)
        allocate(run, status);
    if (status.code < 0)
        return;
    const std::lock_guard lock(mutex_);
    if (!run.isOutput)
        written_ = read_ = confirmed_ = 0;
    ++runs_;
    isOvertaken_ = isChannelRefused_ = isCancelled_ = isRewound_ = isEndPosted_ = false;
    isInUse_ = true;
    finalStatus_.clear();
    phase_ = kRunning;
}

void tStreamBuffer::allocate(const tStreamRun& run, tStatus2& status) {
    free();
    if (run.aggregateSize == 0)
        return raise(status, kStatusInconsistent);
    const u64 size = getRingSize(run);
    if (!std::in_range<std::ptrdiff_t>(size))  // no object can be larger
        return raise(status, kStatusNoMemory);
    std::unique_ptr<u8[]> ring;  // its bytes are zeroed, so every page is in memory before samples come
    if (!tryAllocate(&status.code, [&] { ring = std::make_unique<u8[]>(size); }))
        return;
    const std::lock_guard lock(mutex_);
    ring_ = std::move(ring);
    size_ = size;
}

void tStreamBuffer::stop() {
    std::unique_lock lock(mutex_);
    isCancelled_ = false;
    confirm(lock);
    while (phase_ == kCompleted)
        changed_.wait(lock, tPlatformClock::kNever);
    if (phase_ != kRunning)
        return;
    tStatus2 result;
    if (run_.isRecordAtEnd)
        raise(result, kWarningStoppedEarly);
    end(result);
}

void tStreamBuffer::free() {
    const std::lock_guard lock(mutex_);
    isCancelled_ = false;
    ring_.reset();
    size_ = written_ = read_ = confirmed_ = refusedBytes_ = 0;
    ++runs_;
    isOvertaken_ = isInUse_ = isRewound_ = isKept_ = false;
}

void tStreamBuffer::cancel() {
    const std::lock_guard lock(mutex_);
    isCancelled_ = true;
    ++cancels_;
    changed_.notifyAll();
}

tStatus2 tStreamBuffer::getFinalStatus() {
    const std::lock_guard lock(mutex_);
    return finalStatus_;
}

void tStreamBuffer::end(const tStatus2& finalStatus) {
    if (watcher_ != nullptr)
        written_ = std::max(confirmed_, read_);
    finalStatus_ = finalStatus;
    if (finalStatus.code == 0 && written_ < total_)
        raise(finalStatus_, kWarningStoppedEarly);
    if (run_.isRecordAtEnd) {  // of a record that was cut off nothing can be read
        const u64 surplus = finalStatus_.code == 0 ? written_ - total_ : written_;
        read_ = std::max(read_, surplus / run_.aggregateSize * run_.aggregateSize);
    }
    phase_ = kEnded;
    changed_.notifyAll();
    postEnd();
}

void tStreamBuffer::postEnd() {
    if (run_.endNotice != nullptr && !std::exchange(isEndPosted_, true))
        run_.endNotice->post();
}

// ---- The application

u32 tStreamBuffer::read(u32 aggregates, u32 timeout, u8* target, const u8* mask, tSampleTimes* times,
                        tStatus2& status) {
    constexpr u64 kRestTime = 1000 * kMillisecond;
    tCallTimeout limit(timeout);
    std::unique_lock lock(mutex_);
    // A reader that has been told of the end expects the whole record. Samples that still wait on the board
    // come as soon as this read makes room, so it gets the time for that.
    if (isEndPosted_ && phase_ != kEnded)
        limit.deadline = std::max(limit.deadline, tPlatformClock::now() + kRestTime);
    const u32 cancels = cancels_;
    u32 done = 0;
    bool isLate = false;
    std::optional<u32> run;  // the run that this call reads; it takes nothing of a later one
    while (true) {
        if (!run && phase_ != kIdle)
            run = runs_;
        const u32 wanted = aggregates - done;
        if (getReadable() < wanted && getArrived() >= getWakeLevel(wanted))
            confirm(lock);
        if (isCancelled_ || cancels != cancels_) {
            raise(status, kStatusCancelled);
            return done;
        }
        const bool isRunGone = run && *run != runs_;
        if (!isRunGone && std::exchange(isOvertaken_, false)) {
            raise(status, kStatusBufferOverwritten);
            return done;
        }
        const u64 position = read_;
        const u32 taken = isRunGone ? 0 : take(target + u64{done} * run_.aggregateSize, wanted, mask);
        if (done == 0 && taken != 0 && times != nullptr)
            *times = getTimes(position);
        done += taken;
        if (taken != 0 && isChannelRefused_)
            pollChannel(lock);
        if (done == aggregates)
            return done;
        if (isRunGone || (phase_ == kEnded && getReadable() == 0)) {
            if (finalStatus_.code == 0)
                raise(status, kStatusRunHasEnded);
            status.mergeStatus(finalStatus_);
            return done;
        }
        if (taken != 0 || awaitBoard(lock, wanted, limit))
            continue;
        if (std::exchange(isLate, true)) {
            raise(status, kStatusTimeout);
            return done;
        }
        if (timeout != 0)
            pollChannel(lock);  // may bring what the board has had in time
        confirm(lock);          // looks for a loss, however little has arrived
    }
}

u32 tStreamBuffer::getAggregateSize() {
    const std::lock_guard lock(mutex_);
    return run_.aggregateSize;
}

u32 tStreamBuffer::getReadableAggregates() {
    std::unique_lock lock(mutex_);
    confirm(lock);
    return static_cast<u32>(std::min<u64>(getReadable(), ~u32{0}));
}

// The last aggregate of a finite run becomes readable only when the run has ended, so whoever has read
// everything finds the run ended.
u64 tStreamBuffer::getReadableUpTo(u64 end) const {
    if (phase_ != kEnded && run_.isRecordAtEnd)
        return 0;
    if (phase_ != kEnded && total_ != 0)
        end = std::min(end, total_ - run_.aggregateSize);
    return end > read_ ? (end - read_) / run_.aggregateSize : 0;
}

u32 tStreamBuffer::take(u8* target, u32 aggregates, const u8* mask) {
    const u32 taken = static_cast<u32>(std::min<u64>(aggregates, getReadable()));
    if (taken == 0)
        return 0;
    const u64 bytes = u64{taken} * run_.aggregateSize;
    const u64 from = read_ % size_;
    const u64 first = std::min(bytes, size_ - from);
    std::memcpy(target, &ring_[from], first);
    std::memcpy(target + first, &ring_[0], bytes - first);
    if (mask != nullptr)
        for (u64 i = 0; i < bytes; ++i)
            target[i] &= mask[i % run_.aggregateSize];
    read_ += bytes;
    return taken;
}

void tStreamBuffer::pollChannel(std::unique_lock<std::mutex>& lock) {
    isChannelRefused_ = false;
    iDMAChannel* const channel = channel_;
    lock.unlock();
    if (channel != nullptr)
        channel->poll(nullptr);
    lock.lock();
}

// How many aggregates must be there before a waiting reader or writer is woken: all that it still wants, but
// at most half the ring, so that the board does not find the ring full, or empty.
u32 tStreamBuffer::getWakeLevel(u32 aggregates) const {
    return static_cast<u32>(std::max<u64>(std::min<u64>(size_ / run_.aggregateSize / 2, aggregates), 1));
}

// False when the time is over.
bool tStreamBuffer::awaitBoard(std::unique_lock<std::mutex>& lock, u32 aggregates, tCallTimeout& limit) {
    const u64 now = tPlatformClock::now();
    if (limit.isReached(now))
        return false;
    if (watcher_ != nullptr && getArrived() >= getWakeLevel(aggregates))  // arrived during the last look
        return true;
    const bool isSleeping = run_.behavior == tBehavior::sleep && run_.sleepTime != 0;
    if (!isSleeping && run_.behavior != tBehavior::wait) {
        const bool isYielding = run_.behavior != tBehavior::poll;
        lock.unlock();
        if (isYielding)
            tThreadUtility::yield();
        else
            tPlatformClock::takeStep();
        lock.lock();
        return true;
    }
    u32 wakeAt = ~u32{0};
    u64 deadline = limit.deadline;
    if (isSleeping)
        deadline = std::min(deadline, now + run_.sleepTime * kMillisecond);
    else
        wakeAt = getWakeLevel(aggregates);
    wakeAt_ = changed_.isEmpty() ? wakeAt : std::min(wakeAt_, wakeAt);
    changed_.wait(lock, deadline);
    return true;
}

tSampleTimes tStreamBuffer::getTimes(u64 position) const {
    const f64 rate = run_.aggregatesPerSecond;
    return {addPeriods(startTime_, position / run_.aggregateSize, rate), addPeriods({}, 1, rate)};
}

// ---- The board

u32 tStreamBuffer::getTransferableBytes(tStatus2& status) {
    if (status.code < 0)
        return 0;
    const std::lock_guard lock(mutex_);
    return static_cast<u32>(std::min<u64>(run_.isOutput ? getWaiting() : getRoom(), ~u32{0}));
}

void tStreamBuffer::reportEnd(const tStatus2& finalStatus, tStatus2&) {
    std::unique_lock lock(mutex_);
    confirm(lock);
    if (phase_ == kRunning)
        end(finalStatus);
}

u32 tStreamBuffer::transfer(nKvSerial100::iReadable<u8>* source, u32 bytes, tStatus2& status) {
    alignas(u32) std::array<u8, kBlockSize> block;  // aligned, because a source writes whole samples
    u32 moved = 0;
    while (source != nullptr && moved < bytes && status.code >= 0) {
        const u32 wanted = std::min({bytes - moved, u32{block.size()}, getTransferableBytes(status)});
        const u32 got = wanted != 0 ? source->read(block.data(), wanted, status) : 0;
        moved += put(block.data(), got);
        if (got == 0 || got < wanted)
            break;
    }
    return moved;
}

void tStreamBuffer::setChannel(iDMAChannel* channel) {
    const std::lock_guard lock(mutex_);
    channel_ = channel;
}

u32 tStreamBuffer::getRoomFor(u32 bytes) {
    const std::lock_guard lock(mutex_);
    const u64 room = getRoom();
    isChannelRefused_ |= room < bytes;
    return static_cast<u32>(std::min<u64>(room, bytes));
}

u32 tStreamBuffer::put(const u8* data, u32 bytes) {
    const std::lock_guard lock(mutex_);
    const u64 taken = std::min<u64>(bytes, getRoom());
    if (taken == 0)
        return 0;
    if (written_ == 0)
        startTime_ = tHostSysInfo::getTime();
    store(data, total_ == 0 || run_.isRecordAtEnd ? taken : std::min(taken, total_ - written_));
    if (!changed_.isEmpty() && getArrived() >= wakeAt_)
        changed_.notifyAll();
    askForLook();
    return static_cast<u32>(taken);
}

void tStreamBuffer::announceEnd() {
    const std::lock_guard lock(mutex_);
    if (phase_ == kRunning && isChannelRefused_)
        postEnd();
}

bool tStreamBuffer::isRecordOpen() {
    const std::lock_guard lock(mutex_);
    return phase_ == kRunning && (total_ == 0 || run_.isRecordAtEnd || written_ < total_);
}

void tStreamBuffer::complete() {
    const std::lock_guard lock(mutex_);
    if (phase_ == kRunning)
        phase_ = kCompleted;
}

void tStreamBuffer::finishCompletion() {
    std::unique_lock lock(mutex_);
    confirm(lock);
    if (phase_ == kCompleted)
        end(tStatus2());
}

// What comes behind the total of a finite run needs no room: it is dropped.
u64 tStreamBuffer::getRoom() const {
    if (phase_ != kRunning || run_.isOutput)
        return 0;
    if (run_.isOverwritingAllowed || run_.isRecordAtEnd)
        return kUnlimited;
    const u64 room = size_ - (written_ - read_);
    return total_ != 0 && total_ - written_ <= room ? kUnlimited : room;
}

void tStreamBuffer::store(const u8* data, u64 bytes) {
    while (bytes != 0) {
        const u64 run = std::min(bytes, size_);
        const u64 end = written_ + run;
        if (end - read_ > size_) {  // the oldest aggregates go
            const u64 dropped = end - read_ - size_ + run_.aggregateSize - 1;
            read_ += dropped - dropped % run_.aggregateSize;
            isOvertaken_ = !run_.isRecordAtEnd;
        }
        const u64 to = written_ % size_;
        const u64 first = std::min(run, size_ - to);
        std::memcpy(&ring_[to], data, first);
        std::memcpy(&ring_[0], data + first, run - first);
        written_ = end;
        data += run;
        bytes -= run;
    }
}

}  // namespace nKvBufR100
