/*
 * Connects callers to a simulated board, or to plain memory, and calls their interrupt resolvers.
 * The interrupt stage sleeps under the board's lock until the line, a DMA channel or the board
 * needs attention; each board change calls noteBoard, which wakes it or moves its deadline. A
 * round calls the primary resolvers, whose answers queue secondaries for the deferred stage.
 * Resolvers and completion reports run with the board's lock released, so they can access the
 * board. The stages run only between start() and the destructor, and only if there is a board.
 */
#include "kvhostp/simulatedBus/tSimulatedBus.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kvhostp/hostLog.h"
#include "kvhostp/hostMemory.h"
#include "kvhostp/threading/tClock.h"
#include "kvhostp/threading/tInterruptLevel.h"

namespace nKvHostSim {

tSimulatedBus::tSimulatedBus(const tDeviceRecord& record)
    : board_(record.board), memorySize_(record.memorySize) {
    // A deque keeps its elements in place as it grows, so pointers to channels stay valid.
    // Completion is noted as one bit of a u32 for each channel, which allows numbers 0 to 31.
    for (u32 i = 0; i < record.dmaChannels; ++i)
        channels_.emplace_back(*this, i);
}

tSimulatedBus::~tSimulatedBus() {
    if (board_ == nullptr)
        return;
    {
        const std::lock_guard lock(board_->lock_);
        // The flag is set and the stage notified under the lock it waits with, so the stage cannot
        // test the flag, miss the notice and then sleep. The same holds for deferredLock_ below.
        isEnding_ = true;
        board_->bus_ = nullptr;
        interruptWork_.notifyAll();
    }
    {
        const std::lock_guard lock(deferredLock_);
        deferredWork_.notifyAll();
    }
    // Both locks must be free here, because a stage takes its own again before it leaves its loop.
    interruptStage_.waitForEnd();
    deferredStage_.waitForEnd();
}

bool tSimulatedBus::start() {
    if (board_ == nullptr)
        return true;
    {
        const std::lock_guard lock(board_->lock_);
        board_->bus_ = this;
    }
    return interruptStage_.start() && deferredStage_.start();
}

u32 tSimulatedBus::countLeft() {
    const std::scoped_lock lock(windowLock_, deferredLock_);
    const auto taken =
        std::count_if(channels_.begin(), channels_.end(), [](const auto& c) { return c.isTaken; });
    return static_cast<u32>(windows_.size() + attachments_.size() + taken);
}

bool tSimulatedBus::tStage::start() {
    controller_ = tThreadControllerFactory::create(*this, nullptr);
    std::unique_lock lock(lock_);
    // The new thread sets isServing_ and keeps the lock until it first waits or works, so this
    // wait cannot end before then. If no thread could be created, there is nothing to wait for.
    while (controller_ != nullptr && !isServing_)
        serving_.wait(lock, tPlatformClock::kNever);
    return controller_ != nullptr;
}

u32 tSimulatedBus::tStage::run() {
    std::unique_lock lock(lock_);
    isServing_ = true;
    serving_.notifyAll();
    (bus_.*serve_)(lock);
    return 0;
}

u32 tSimulatedBus::getSpaceSize(u32 selector0, u32 selector1) const {
    if (selector0 > 0xF || selector1 > 0xFF)
        return 0;
    return board_ != nullptr ? board_->getSizeOf(busSpace(selector0, selector1)) : memorySize_;
}

u32 tSimulatedBus::mapWindow(u32 selector0, u32 selector1, u64 offset, u64 size, i32* code) {
    // The size is asked for before windowLock_ is taken, because it needs the board's lock, which
    // comes first in the order.
    const u32 spaceSize = hasFailed(code) ? 0 : getSpaceSize(selector0, selector1);
    // Subtracting avoids an overflow of offset + size: in a space of 0x10000, offset 0xFF00 leaves
    // 0x100 bytes, so a size of 0x200 is refused. A refusal leaves `code` as it is.
    if (offset >= spaceSize || size > spaceSize - offset)
        return 0;
    const std::lock_guard lock(windowLock_);
    u32 window = 0;
    tryAllocate(code, [&] {
        // A space is created at its first mapping and outlives its windows, so all windows over it
        // share one address range and plain memory keeps its contents after unmapWindow.
        tSpace& space = spaces_[busSpace(selector0, selector1)];
        if (space.address == 0 && board_ != nullptr) {
            space.window = std::make_unique<tSimulatedWindow>(*board_, busSpace(selector0, selector1), code);
            space.address = space.window->getAddress();
        } else if (space.address == 0) {
            space.memory = std::make_unique<u8[]>(spaceSize);
            space.address = reinterpret_cast<std::uintptr_t>(space.memory.get());
        }
        if (space.address == 0)
            return;
        // Numbers start at 1, which leaves 0 to mean failure. `window` is set last, so a failed
        // allocation also answers 0.
        windows_[++lastWindow_] = space.address + offset;
        window = lastWindow_;
    });
    return window;
}

void tSimulatedBus::unmapWindow(u32 window, i32*) {
    const std::lock_guard lock(windowLock_);
    windows_.erase(window);
}

std::uintptr_t tSimulatedBus::getWindowAddress(u32 window, i32* code) const {
    if (hasFailed(code))
        return 0;
    const std::lock_guard lock(windowLock_);
    const auto found = windows_.find(window);
    if (found != windows_.end())
        return found->second;
    setCode(code, kStatusObjectMissing);
    return 0;
}

u32 tSimulatedBus::getBusAddress(u32 selector0, u32 selector1, i32* code) const {
    if (hasFailed(code))
        return 0;
    if (getSpaceSize(selector0, selector1) == 0) {
        setCode(code, kStatusInconsistent);
        return 0;
    }
    // getSpaceSize has limited the selectors to 4 and 8 bits, so the fields cannot overlap:
    // selectors 2 and 0x10 give 0xE2100000.
    return 0xE0000000 | selector0 << 24 | selector1 << 16;
}

// A locked instruction is a full fence, and one that the thread sanitizer understands.
void tSimulatedBus::synchronize(i32*) {
    std::atomic<u32>(0).exchange(1);
    // Even an empty change makes the delayed stores act.
    if (hasBoard())
        change([] {});
}

void tSimulatedBus::runAtomically(iBusAtomicOperation& operation, i32* code) {
    if (hasFailed(code))
        return;
    // runInterruptRound takes the same lock, so no primary resolver runs during the operation,
    // except one that this thread is already in.
    const tRecursiveLockGuard lock(interruptLock_);
    const tInterruptLevel level;
    setCode(code, operation.execute());
}

u32 tSimulatedBus::attachInterrupt(u32 number, iBusInterruptResolver& primary,
                                   iBusInterruptResolver* secondary, i32* code) {
    if (hasFailed(code))
        return 0;
    if (number != 1) {
        setCode(code, kStatusInconsistent);
        return 0;
    }
    u32 handle = 0;
    {
        const tRecursiveLockGuard noInterrupt(interruptLock_);
        const std::lock_guard lock(deferredLock_);
        handle = ++lastHandle_;
        if (!tryAllocate(code, [&] { attachments_.push_back({handle, &primary, secondary}); }))
            return 0;
        isAttached_ = true;
    }
    // Done after deferredLock_ is released, because the board's lock comes before it. Until
    // something is attached, lookAtLine answers kNever, so a line that rose earlier has woken
    // nobody.
    change([] {});  // the line may be up already
    return handle;
}

void tSimulatedBus::detachInterrupt(u32 handle, i32*) {
    {
        const tRecursiveLockGuard noInterrupt(interruptLock_);
        const std::lock_guard lock(deferredLock_);
        std::erase_if(attachments_, [&](const tAttachment& a) { return a.handle == handle; });
        isAttached_ = !attachments_.empty();
    }
    // The interrupt lock is free again during this wait, since the running secondary may need it
    // to finish. A secondary that detaches itself does not wait, as it would wait for its own end.
    std::unique_lock lock(deferredLock_);
    while (handle != 0 && runningHandle_ == handle && runner_ != std::this_thread::get_id())
        secondaryEnded_.wait(lock, tPlatformClock::kNever);
}

u32 tSimulatedBus::runInterruptRound() {
    const tRecursiveLockGuard noAtomicOperation(interruptLock_);
    const tInterruptLevel level;
    u32 answers = 0;
    // Every primary is asked, even after one has answered, because they share the line. Bit 0 of
    // an answer asks for the secondary.
    for (tAttachment& attachment : attachments_) {
        const u32 answer = attachment.primary->resolve();
        answers |= answer;
        if ((answer & 1) == 0 || attachment.secondary == nullptr)
            continue;
        const std::lock_guard lock(deferredLock_);
        // A request already waiting keeps its place: if A has 5 and B has 6, another demand from A
        // changes nothing, and A's secondary runs once, before B's.
        if (attachment.request == 0)
            attachment.request = ++lastRequest_;
        deferredWork_.notifyOne();
    }
    return answers;
}

u32 tSimulatedBus::runDeferredRound() {
    std::unique_lock lock(deferredLock_);
    u32 count = 0;
    while (runSecondary(lock))
        ++count;
    return count;
}

bool tSimulatedBus::runSecondary(std::unique_lock<std::mutex>& lock) {
    // Secondaries run one at a time, whether the deferred stage or a caller of runDeferredRound
    // runs them.
    while (runningHandle_ != 0)
        secondaryEnded_.wait(lock, tPlatformClock::kNever);
    tAttachment* next = nullptr;
    for (tAttachment& attachment : attachments_) {
        if (attachment.request != 0 && (next == nullptr || attachment.request < next->request))
            next = &attachment;
    }
    if (next == nullptr)
        return false;
    // Cleared before the call, so that a demand raised while the secondary runs gets a new number
    // and leads to another run.
    next->request = 0;
    runningHandle_ = next->handle;
    runner_ = std::this_thread::get_id();
    // `next` must not be used once the lock is released, because attachments_ may change; the
    // resolver itself is kept by runningHandle_, for which detachInterrupt waits.
    iBusInterruptResolver& secondary = *next->secondary;
    lock.unlock();
    secondary.resolve();
    lock.lock();
    runningHandle_ = 0;
    secondaryEnded_.notifyAll();
    return true;
}

void tSimulatedBus::serveDeferred(std::unique_lock<std::mutex>& lock) {
    // Requests still waiting when isEnding_ is set are dropped.
    while (!isEnding_) {
        // `isEnding_` is read again, because runSecondary may have released the lock meanwhile.
        if (!runSecondary(lock) && !isEnding_)
            deferredWork_.wait(lock, tPlatformClock::kNever);
    }
}

// Answers when the resolvers are to be called.
u64 tSimulatedBus::lookAtLine() {
    if (!board_->isLineUp()) {
        rounds_ = 0;
        upSince_.reset();
    } else if (!upSince_) {
        // The delay is drawn once for each rise, so later looks do not shift it. A rise at 1000
        // with a delay of 300 and a latency of 500 is due at 1800. While the line stays up after a
        // round, the time remains past and the next round follows at once.
        upSince_ = board_->present_ + board_->chance_.draw(&tImperfections::interruptDelay);
    }
    // isAttached_ is atomic because it is read here without the locks that guard the attachments.
    if (!isAttached_)
        return tPlatformClock::kNever;
    const bool isAlone = board_->chance_.isExact(&tImperfections::foreignInterval);
    const u64 foreign = isAlone ? tPlatformClock::kNever : getForeignInterrupt();
    return upSince_ ? std::min(*upSince_ + board_->interruptLatency_, foreign) : foreign;
}

// When another device on the line has its next interrupt.
u64 tSimulatedBus::getForeignInterrupt() {
    constexpr u64 kLeast = 20'000;
    const u64 most = board_->chance_.getLimit(&tImperfections::foreignInterval);
    // The time is kept until a round has run, so repeated looks agree. The inner min keeps the
    // subtraction from wrapping: a limit of 50'000 passes 30'000 to drawTime, one of 5'000 passes
    // 0.
    if (foreignInterrupt_ == tPlatformClock::kNever)
        foreignInterrupt_ =
            board_->present_ + kLeast + board_->chance_.drawTime(most - std::min(most, kLeast));
    return foreignInterrupt_;
}

void tSimulatedBus::serveInterrupts(std::unique_lock<std::mutex>& lock) {
    while (!isEnding_) {
        // Marks this thread as the holder, so that a function the board calls while advancing is
        // recognised by tBoardChange.
        board_->holder_.store(std::this_thread::get_id(), std::memory_order_relaxed);
        const u64 nextEvent = board_->advanceTo(tPlatformClock::now());
        board_->holder_.store({}, std::memory_order_relaxed);
        const u64 due = lookAtLine();
        const u32 completed = std::exchange(completed_, 0);
        // Completions come first; since the lock was released for them, the loop then looks at
        // everything afresh.
        if (completed != 0) {
            lock.unlock();
            reportCompleted(completed);
            lock.lock();
        } else if (due <= board_->present_) {
            // With a limit of 3, three rounds run; the fourth attempt finds rounds_ at 3 and ends
            // the program. lookAtLine sets the count back when it sees the line down.
            if (rounds_++ == roundLimit_) {
                _hostLogEvent("kvhostp", "tSimulatedBus", 3, "an interrupt that nobody acknowledges",
                              "the line is still up after %u rounds", rounds_ - 1);
                std::abort();
            }
            foreignInterrupt_ = tPlatformClock::kNever;
            lock.unlock();
            runInterruptRound();
            lock.lock();
        } else {
            awaitedEvent_ = std::min(nextEvent, due);
            interruptWork_.wait(lock, awaitedEvent_);
        }
    }
}

// A round that is due wakes the stage, while a changed time only moves its deadline: if it awaits
// 5000 and the board now has an event at 3000, the deadline becomes 3000. The exchange hands each
// completion to one reporter only, here or in serveInterrupts.
u32 tSimulatedBus::noteBoard(u64 nextEvent) {
    const u64 due = lookAtLine();
    if (due <= board_->present_)
        interruptWork_.notifyOne();
    else if (std::min(nextEvent, due) != awaitedEvent_)
        tClock::get().setDeadline(interruptWork_, awaitedEvent_ = std::min(nextEvent, due));
    return std::exchange(completed_, 0);
}

u64 tSimulatedBus::settleDueChannels(u64 now) {
    // Reset first, because noteSettling can only lower the time.
    settleTime_ = tPlatformClock::kNever;
    for (tDMAChannel& channel : channels_)
        noteSettling(channel.settle(now));
    return settleTime_;
}

void tSimulatedBus::reportCompleted(u32 channels) {
    // Bit n stands for channel n: 0b101 reports channels 0 and 2.
    for (u32 number = 0; channels != 0; ++number, channels >>= 1) {
        if ((channels & 1) != 0)
            channels_[number].reportCompletion();
    }
}

iDMAChannel* tSimulatedBus::acquireDMAChannel(i32 engine, i32 channel, i32* code) {
    constexpr i32 kAnyEngine = -1, kAnyChannel = -2;
    if (hasFailed(code))
        return nullptr;
    const i32 count = static_cast<i32>(channels_.size());
    if ((engine != 0 && engine != kAnyEngine) ||
        (channel != kAnyChannel && (channel < 0 || channel >= count))) {
        setCode(code, kStatusInconsistent);
        return nullptr;
    }
    const std::lock_guard lock(windowLock_);
    // A particular channel makes this a single pass, for example only i = 3 for channel 3; any
    // channel means the first free one.
    for (i32 i = channel == kAnyChannel ? 0 : channel; i < (channel == kAnyChannel ? count : channel + 1);
         ++i) {
        if (!std::exchange(channels_[i].isTaken, true))
            return &channels_[i];
    }
    setCode(code, kStatusHeldByOther);
    return nullptr;
}

void tSimulatedBus::releaseDMAChannel(iDMAChannel* channel, i32*) {
    for (tDMAChannel& candidate : channels_) {
        if (&candidate != channel)
            continue;
        // Released before isTaken is cleared, so that nobody can acquire the channel earlier. A
        // pointer that is not one of this bus's channels matches nothing.
        candidate.control(kDMARelease, nullptr);
        const std::lock_guard lock(windowLock_);
        candidate.isTaken = false;
    }
}

void setInterruptRoundLimit(iBus& bus, u32 rounds) {
    // The cast is unchecked, so `bus` must be a tSimulatedBus, here and in the two functions
    // below.
    static_cast<tSimulatedBus&>(bus).setRoundLimit(rounds);
}

u32 runInterruptRound(iBus& bus) {
    return static_cast<tSimulatedBus&>(bus).runInterruptRound();
}

u32 runDeferredRound(iBus& bus) {
    return static_cast<tSimulatedBus&>(bus).runDeferredRound();
}

}  // namespace nKvHostSim
