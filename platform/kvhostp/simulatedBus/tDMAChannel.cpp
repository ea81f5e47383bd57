/*
 * Moves bytes between a simulated board and an endpoint, which is either a memory block or an
 * object of the caller. Input passes through a small chip buffer that may hold back its last
 * bytes, and the visible count may lag behind what has moved; settle makes up for both later.
 * Every move ends in noteCompletion, which only marks a report as due and tells the bus, while
 * reportCompletion calls the observer. Changes made from outside go through the bus's change,
 * whereas attributes, observer and the due report are under lock_.
 */
#include "kvhostp/simulatedBus/tDMAChannel.h"

#include "kvhostp/hostMemory.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "kvhostp/simulatedBus/tSimulatedBus.h"

namespace nKvHostSim {

namespace {

constexpr u32 kBytesPerUnit = 0;
constexpr u32 kNumber = 4;

void tellWitness(bool isEnumerated, u32 attribute, u32 value) {
    if (const tDMAChannel::tWitness tell = tDMAChannel::witness)
        tell(isEnumerated, attribute, value);
}

}  // namespace

u32 tDMAChannel::tBlockEndpoint::get(u8* data, u32 bytes) {
    // The position never passes the size, so the subtraction cannot wrap. At the end of the block
    // this gives 0 bytes.
    const u32 given = std::min(bytes, block->getSize() - position);
    if (given > 0)
        std::memcpy(data, static_cast<const u8*>(block->getPointer()) + position, given);
    position += given;
    return given;
}

u32 tDMAChannel::getAttribute(u32 attribute, i32* code) const {
    if (hasFailed(code))
        return 0;
    if (attribute == kNumber)
        return number_;
    const std::lock_guard lock(lock_);
    if (attribute == kBytesPerUnit)
        return bytesPerUnit_;
    const auto found = attributes_.find(attribute);
    return found != attributes_.end() ? found->second : 0;
}

void tDMAChannel::setAttribute(u32 attribute, u32 value, i32* code) {
    if (hasFailed(code))
        return;
    // The witness hears of the value before it is checked, so also of one that is then refused.
    tellWitness(false, attribute, value);
    const std::lock_guard lock(lock_);
    // The number is fixed, and a unit of 0 bytes would make getTransferCount divide by zero.
    if (attribute == kNumber || (attribute == kBytesPerUnit && value == 0))
        setCode(code, kStatusInconsistent);
    else if (attribute == kBytesPerUnit)
        bytesPerUnit_ = value;
    else
        tryAllocate(code, [&] { attributes_[attribute] = value; });
}

// These choose how the hardware moves the bytes. A simulated board needs none of them, but a real one does.
void tDMAChannel::setEnumeratedAttribute(u32 attribute, u32 value, i32* code) {
    if (!hasFailed(code))
        tellWitness(true, attribute, value);
}

void tDMAChannel::set(tMemBlockReferenceBase& block, i32* code) {
    if (hasFailed(code))
        return;
    bus_.change([&] {
        // The block is borrowed, not copied, so it has to stay alive while it is the endpoint.
        blockEndpoint_.block = &block;
        blockEndpoint_.position = 0;
        endpoint_ = &blockEndpoint_;
    });
}

void tDMAChannel::setEndpoint(iDMAEndpoint* endpoint, i32* code) {
    // Null gets through even with a failed code, so that an owner can still detach its endpoint
    // while cleaning up after an error.
    if (endpoint != nullptr && hasFailed(code))
        return;
    bus_.change([&] {
        endpoint_ = endpoint;
        // Bytes meant for the old endpoint must not reach the new one.
        chip_.forget();
    });
}

void tDMAChannel::control(u32 operation, i32* code) {
    if (operation == kDMAStart) {
        if (hasFailed(code))
            return;
        bus_.change([&] {
            if (endpoint_ == nullptr) {
                setCode(code, kStatusObjectMissing);
                return;
            }
            {
                const std::lock_guard lock(lock_);
                // A report still due from an earlier run would otherwise be taken for one of this
                // run.
                isReportDue_ = false;
            }
            blockEndpoint_.position = 0;
            moved_ = counted_ = 0;
            chip_.forget();
            isComplete_ = false;
            isRunning_ = true;
            delayOutput();
            // Needs isRunning_ to be set already. It catches an endpoint that is complete from the
            // start, such as a block of size 0.
            noteCompletion();
            swallow();
        });
    } else if (operation == kDMAStop) {
        // Stopping and releasing ignore a failed code, so they work during clean-up too.
        bus_.change([&] { stop(); });
    } else if (operation == kDMARelease) {
        bus_.change([&] {
            stop();
            endpoint_ = nullptr;
        });
        const std::lock_guard lock(lock_);
        bytesPerUnit_ = 1;
        attributes_.clear();
        observer_ = nullptr;
        isReportDue_ = false;
    } else {
        setCode(code, kStatusInconsistent);
    }
}

void tDMAChannel::delayOutput() {
    tSimulatedBoard* const board = bus_.getBoard();
    if (board == nullptr || board->chance_.isExact(&tImperfections::outage))
        return;
    outputBegin_ = board->present_ + board->chance_.draw(&tImperfections::outage);
    // Until this time get gives the board nothing.
    bus_.noteSettling(settleTime_ = outputBegin_);
}

// What is still in the chip gets lost.
void tDMAChannel::stop() {
    isRunning_ = false;
    chip_.forget();
}

void tDMAChannel::poll(i32* code) {
    if (hasFailed(code))
        return;
    bus_.change([&] {
        // Without a settling time, bytes left in the chip are ones that memory could not take
        // earlier, so they are tried again. With one set, they wait for it.
        if (settleTime_ == tPlatformClock::kNever)  // there was no room
            emptyChip();
        noteCompletion();
        swallow();
    });
}

u64 tDMAChannel::getTransferCount(i32* code) const {
    // Only whole units count: 10 bytes at 4 bytes per unit give 2.
    return hasFailed(code) ? 0 : counted_ / bytesPerUnit_;
}

void tDMAChannel::registerObserver(u32 kind, iDMATransferCompleteObserver& observer, i32* code) {
    if (hasFailed(code))
        return;
    if (kind != kDMATransferComplete) {
        setCode(code, kStatusInconsistent);
        return;
    }
    const std::lock_guard lock(lock_);
    observer_ = &observer;
}

void tDMAChannel::unregisterObserver(u32 kind, i32* code) {
    if (kind != kDMATransferComplete) {
        setCode(code, kStatusInconsistent);
        return;
    }
    const std::lock_guard lock(lock_);
    observer_ = nullptr;
}

u32 tDMAChannel::put(const u8* data, u32 bytes) {
    if (!isRunning_ || endpoint_ == nullptr)
        return 0;
    const u32 before = chip_.getCount();
    const u32 kept = bus_.getBoard()->chance_.draw(&tImperfections::bytesInChip);
    const u32 taken = chip_.put(*endpoint_, data, bytes, kept);
    if (taken != 0 && chip_.getCount() != 0)
        settleLater();
    // What reached memory is the old content plus the bytes taken, less what is in the chip now.
    // With 8 before, 100 taken and 32 left, that is 76. It also holds when nothing new was taken
    // but old bytes moved on.
    noteMoved(before + taken - chip_.getCount());
    return taken;
}

void tDMAChannel::emptyChip() {
    const u32 before = chip_.getCount();
    if (before == 0)
        return;
    // Memory may take only a part; the rest stays in the chip and is not counted as moved.
    chip_.move(*endpoint_, before);
    noteMoved(before - chip_.getCount());
}

u32 tDMAChannel::get(u8* data, u32 bytes) {
    if (!isRunning_ || endpoint_ == nullptr)
        return 0;
    if (bus_.hasBoard() && bus_.getBoard()->present_ < outputBegin_)
        return 0;
    const u32 given = endpoint_->get(data, bytes);
    noteMoved(given);
    return given;
}

void tDMAChannel::noteMoved(u32 bytes) {
    moved_ += bytes;
    const u64 uncounted =
        bus_.hasBoard() ? bus_.getBoard()->chance_.draw(&tImperfections::uncountedBytes) : 0;
    // The count never goes back during a run. With 100 moved and 4 uncounted it is 96; with 110
    // moved and 32 uncounted it would be 78, so it stays at 96. The inner minimum keeps the
    // difference from falling below zero.
    counted_ = std::max(counted_.load(), moved_ - std::min(moved_, uncounted));
    // Without a board nothing is uncounted, so settleLater, which needs a board, is not reached
    // from here.
    if (counted_ != moved_)
        settleLater();
    noteCompletion();
}

void tDMAChannel::settleLater() {
    constexpr u64 kLeast = 1'000, kMost = 50'000;
    tSimulatedBoard& board = *bus_.getBoard();
    // From 1 to 50 microseconds ahead. An earlier time that is already set stays.
    settleTime_ = std::min(settleTime_, board.present_ + kLeast + board.chance_.drawTime(kMost - kLeast));
    bus_.noteSettling(settleTime_);
}

u64 tDMAChannel::settle(u64 now) {
    if (now < settleTime_)
        return settleTime_;
    // Cleared before the chip is emptied, because that can set a new time, which is then the
    // answer.
    settleTime_ = tPlatformClock::kNever;
    counted_ = moved_;
    emptyChip();
    return settleTime_;
}

void tDMAChannel::noteCompletion() {
    // isComplete_ is cleared only by a start, so each run gives at most one report.
    if (isComplete_ || !isRunning_ || endpoint_ == nullptr || !endpoint_->isComplete())
        return;
    isComplete_ = true;
    const std::lock_guard lock(lock_);
    isReportDue_ = true;
    bus_.noteCompleted(number_);
}

// Takes the bytes of an output when there is no board that would ask for them.
void tDMAChannel::swallow() {
    if (bus_.hasBoard())
        return;
    std::array<u8, 4096> buffer;
    // A block comes to an end by itself and is read whole. Another endpoint might supply bytes
    // forever, so it gets 0x10000 bytes per call, which is 16 full buffers.
    const bool isBlock = endpoint_ == &blockEndpoint_;
    u32 left = 0x10000;
    while (left > 0) {
        const u32 bytes = get(buffer.data(), buffer.size());
        if (bytes == 0)
            return;
        left -= isBlock ? 0 : std::min(left, bytes);
    }
}

void tDMAChannel::reportCompletion() {
    const std::lock_guard lock(lock_);
    // The due mark is used up even when there is no observer. The observer runs under lock_, so
    // unregisterObserver returns only after a call in progress has ended, and the observer must
    // not itself call a method that takes this lock.
    if (std::exchange(isReportDue_, false) && observer_ != nullptr)
        observer_->onTransferComplete();
}

}  // namespace nKvHostSim
