/*
 * Builds the two sorts of waitable object behind one interface: a recursive lock and an event that
 * is latched or releases one wait. The base class holds the whole course of a wait and leaves only
 * the taking to its subclasses: first an attempt that does not block, then rounds that may block
 * up to a deadline. An event guards its flag with a mutex of its own.
 */
#include "kvhostp/iSync.h"

#include <new>

#include "kvhostp/kernel.h"
#include "kvhostp/tCallTimeout.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace {

class tSync : public iSync {
  public:
    u32 wait(u32 timeout, i32* code) final {
        if (hasFailed(code))
            return 0;
        // Comes before the test of the interrupt level, so that even there a free lock or a set
        // event can be taken.
        if (tryTake())
            return 1;
        if (timeout != 0) {
            if (isInterruptLevel()) {
                setCode(code, kStatusWrongMoment);
                return 0;
            }
            if (takeInTime(timeout))
                return 1;
        }
        setCode(code, kStatusWaitTimedOut);
        return 0;
    }

  protected:
    virtual bool tryTake() = 0;
    virtual bool take(u64 deadline) = 0;

  private:
    bool takeInTime(u32 timeout) {
        // One limit spans all rounds, so a round that ends early does not start the time-out
        // afresh.
        tCallTimeout limit(timeout);
        while (!take(limit.deadline)) {
            if (limit.isReached())
                return false;
        }
        return true;
    }
};

class tLock final : public tSync {
  public:
    void signal(i32*) override { lock_.giveBack(); }
    void reset(i32*) override {}

  private:
    bool tryTake() override { return lock_.tryTake(); }
    bool take(u64 deadline) override { return lock_.take(deadline); }

    tRecursiveLock lock_;
};

class tEvent final : public tSync {
  public:
    explicit tEvent(bool isLatched) : isLatched_(isLatched) {}

    void signal(i32*) override {
        const std::lock_guard lock(lock_);
        if (isLatched_) {
            isSet_ = true;
            changed_.notifyAll();
        } else if (changed_.isEmpty()) {
            isSet_ = true;
        } else {
            // Hands the signal straight to a waiter and leaves isSet_ clear. Setting it as well
            // would let one signal release two waits.
            changed_.notifyOne();
        }
    }

    void reset(i32*) override {
        const std::lock_guard lock(lock_);
        isSet_ = false;
    }

  private:
    bool tryTake() override {
        const std::lock_guard lock(lock_);
        return look();
    }

    bool take(u64 deadline) override {
        std::unique_lock lock(lock_);
        return look() || changed_.wait(lock, deadline);
    }

    // Looking uses up the signal unless the event is latched. The caller holds lock_.
    bool look() {
        const bool wasSet = isSet_;
        isSet_ = wasSet && isLatched_;
        return wasSet;
    }

    const bool isLatched_;
    bool isSet_ = false;
    std::mutex lock_;
    tWaitPoint changed_;
};

}  // namespace

iSync* syncOpen(const iSync::tParam& param, i32* code) {
    if (hasFailed(code))
        return nullptr;
    // Kinds 0, 1 and 4 all end up as the same recursive lock; 5 and above are refused.
    if (param.version != 1 || param.kind > kSyncInterruptSafeLock) {
        setCode(code, kStatusInconsistent);
        return nullptr;
    }
    iSync* sync = nullptr;
    if (param.kind == kSyncEvent || param.kind == kSyncLatchedEvent)
        sync = new (std::nothrow) tEvent(param.kind == kSyncLatchedEvent);
    else
        sync = new (std::nothrow) tLock;
    if (sync == nullptr)
        setCode(code, kStatusNoMemory);
    return sync;
}

void syncClose(iSync* sync, i32*) {
    delete sync;
}
