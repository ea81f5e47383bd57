/*
 * Moves a simulated board through time and applies accesses to it. An access or a hook opens a
 * tBoardChange, which locks the board and advances it to the clock's present; the destructor then
 * hands the time of the next event to the bus. Delayed stores wait in stores_, sorted by time, and
 * runStores steps present_ from one to the next, so that each meets the board in the state of its
 * own moment.
 */
#include "kvhostp/simulatedBus/tSimulatedBoard.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kvhostp/hostLog.h"
#include "kvhostp/simulatedBus/tSimulatedBus.h"
#include "kvhostp/threading/tClock.h"

namespace nKvHostSim {

// Relaxed order is enough, because holder_ can equal this thread's id only if this thread stored
// it.
tBoardChange::tBoardChange(tSimulatedBoard& board, tKind kind)
    : board_(board), isInside_(board.holder_.load(std::memory_order_relaxed) == std::this_thread::get_id()) {
    if (isInside_ && kind != kLook) {
        _hostLogEvent(
            "kvhostp", "tSimulatedBoard", 3, "a call that would never return",
            "a function that a board calls may look at the board, but neither change it nor use a task");
        std::abort();
    }
    if (isInside_)
        return;
    board_.lock_.lock();
    board_.holder_.store(std::this_thread::get_id(), std::memory_order_relaxed);
    const u64 now = tPlatformClock::now();
    if (now != board_.present_)  // else the last change has left the board at this very time
        board_.advanceTo(now);
    if (kind != kStore && !board_.stores_.empty())  // a store comes behind the others
        board_.finishStores();
}

tBoardChange::~tBoardChange() {
    if (isInside_)
        return;
    const u64 nextEvent = board_.advanceTo(board_.present_);
    tSimulatedBus* bus = board_.bus_;
    const u32 completed = bus != nullptr ? bus->noteBoard(nextEvent) : 0;
    // Cleared before the unlock; afterwards it could wipe out the id of the next holder.
    board_.holder_.store({}, std::memory_order_relaxed);
    board_.lock_.unlock();
    // Reported without the lock, so that what is called may open a tBoardChange of its own.
    if (completed != 0)
        bus->reportCompleted(completed);
}

tSimulatedBoard::~tSimulatedBoard() {
    if (!chance_.isExact(&tImperfections::holdUp))
        tClock::get().setHoldUps({});
}

void tSimulatedBoard::setLogging(bool on) {
    const auto changing = change();
    isLogging_ = on;
    if (on)
        log_.reserve(1 << 16);  // so that an access at interrupt level need not allocate
}

std::vector<tRegisterAccess> tSimulatedBoard::takeLog() {
    const auto looking = look();
    // Copied rather than moved, so that log_ keeps the capacity that setLogging reserved.
    std::vector<tRegisterAccess> taken = log_;
    log_.clear();
    return taken;
}

void tSimulatedBoard::setInterruptLatency(u64 latency) {
    const auto changing = change();
    interruptLatency_ = latency;
}

void tSimulatedBoard::setImperfections(const tImperfections& limits) {
    const auto changing = change();
    tClock::get().setHoldUps(limits);
    chance_.setLimits(limits);
    stores_.reserve(32);  // as the log
}

void tSimulatedBoard::setReadFault(std::function<u32(const tRegisterAccess& read)> fault) {
    const auto changing = change();
    readFault_ = std::move(fault);
}

void tSimulatedBoard::setPlugged(bool on) {
    const auto changing = change();
    // change() has already let the waiting stores act, and store() drops new ones while the board
    // is out, so stores_ stays empty until it is plugged in again.
    isPlugged_ = on;
}

u32 tSimulatedBoard::getSpaceSize(u32) const {
    return 0x10000;
}

u32 tSimulatedBoard::giveToChannel(u32 channel, const void* data, u32 bytes) {
    tDMAChannel* target = bus_ != nullptr ? bus_->getDMAChannel(channel) : nullptr;
    return target != nullptr ? target->put(static_cast<const u8*>(data), bytes) : 0;
}

u32 tSimulatedBoard::takeFromChannel(u32 channel, void* data, u32 bytes) {
    tDMAChannel* source = bus_ != nullptr ? bus_->getDMAChannel(channel) : nullptr;
    return source != nullptr ? source->get(static_cast<u8*>(data), bytes) : 0;
}

u32 tSimulatedBoard::getSizeOf(u32 space) {
    const std::lock_guard lock(lock_);
    return getSpaceSize(space);
}

u64 tSimulatedBoard::advanceTo(u64 now) {
    // Stores due by `now` go first, because each needs the board at an earlier or equal time.
    if (!stores_.empty())
        runStores(now);
    present_ = now;
    if (!isPlugged_)
        return tPlatformClock::kNever;
    u64 next = advance(now);
    if (bus_ != nullptr)
        next = std::min(next, bus_->settleChannels(now));
    // stores_ is sorted, so its front is the earliest; the bus must wake for it even if the board
    // itself has nothing to do.
    return stores_.empty() ? next : std::min(next, stores_.front().time);
}

u32 tSimulatedBoard::access(tRegisterAccess& access) {
    u64 duration = 0;
    {
        // A read lets all earlier stores act first and so sees their effect; a write only joins
        // the queue behind them.
        const tBoardChange changing(*this, access.isWrite ? tBoardChange::kStore : tBoardChange::kChange);
        // The shift leaves the low `width` bits: 8 gives 0xFF, 32 gives all ones. The width must
        // be 1 to 32.
        if (access.isWrite)
            store(access);
        else
            access.value = load(access) & ~u32{0} >> (32 - access.width);
        log(access);
        duration = chance_.draw(&tImperfections::accessTime);
    }
    // The time passes after the lock is released, so other threads can reach the board meanwhile.
    if (duration != 0)
        tPlatformClock::takeTime(duration);
    return access.value;
}

u32 tSimulatedBoard::load(tRegisterAccess access) {
    if (!isPlugged_)
        return ~u32{0};
    access.value = read(access.space, access.offset, access.width);
    return readFault_ ? readFault_(access) : access.value;
}

void tSimulatedBoard::store(const tRegisterAccess& access) {
    if (!isPlugged_)
        return;
    if (stores_.empty() && chance_.isExact(&tImperfections::storeDelay))
        return write(access.space, access.offset, access.width, access.value);
    // A full queue is emptied rather than grown, so that a store does not allocate.
    if (stores_.size() == stores_.capacity())
        finishStores();
    // A store never overtakes the one before it: at present 1000, with the last store due at 1500,
    // a drawn delay of 200 gives 1500, not 1200.
    const u64 earliest = stores_.empty() ? present_ : stores_.back().time;
    stores_.push_back(access);
    stores_.back().time = std::max(earliest, present_ + chance_.draw(&tImperfections::storeDelay));
}

// Whatever is on its way reaches the board now.
void tSimulatedBoard::finishStores() {
    for (tRegisterAccess& store : stores_)
        store.time = std::min(store.time, present_);
    runStores(present_);
}

void tSimulatedBoard::runStores(u64 now) {
    auto store = stores_.begin();
    for (; store != stores_.end() && store->time <= now; ++store) {
        // With present_ 100, `now` 500 and stores at 200, 200 and 600, the board advances once to
        // 200, takes two writes and leaves the third queued; advanceTo then goes on to 500.
        if (store->time > present_)
            advance(present_ = store->time);
        write(store->space, store->offset, store->width, store->value);
    }
    stores_.erase(stores_.begin(), store);
}

void tSimulatedBoard::log(const tRegisterAccess& access) {
    if (!isLogging_)
        return;
    log_.push_back(access);
    // A delayed store is logged with the time it was issued, not the time it acts.
    log_.back().time = present_;
}

}  // namespace nKvHostSim
