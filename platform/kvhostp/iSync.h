#pragma once

#include <memory>

#include "kvhostp/hostTypes.h"

constexpr u32 kSyncMutex = 0;
constexpr u32 kSyncLock = 1;
constexpr u32 kSyncEvent = 2;         // a signal releases one wait; signals before a wait do not add up
constexpr u32 kSyncLatchedEvent = 3;  // stays set, for every wait, until `reset`
constexpr u32 kSyncInterruptSafeLock = 4;

constexpr u32 kWaitForever = 0xFFFFFFFF;

// A lock (recursive, given back only by its holder) or an event (ISR-safe, and usable from every thread).
class iSync {
  public:
    struct tParam {
        u32 version = 1, kind = 0, objectType = 0, value3 = 0, value4 = 0, value5 = 0, value6 = 0;
    };

    virtual ~iSync() = default;

    // Milliseconds; 0 looks without waiting. Answers 1 when taken or signalled, else 0 with
    // kStatusWaitTimedOut. At interrupt level it never waits: what is not free at once gives 0, with
    // kStatusWrongMoment unless the time-out is 0.
    virtual u32 wait(u32 timeout, i32* code) = 0;
    virtual void signal(i32* code) = 0;  // gives a lock back, sets an event
    virtual void reset(i32* code) = 0;   // clears an event
};

iSync* syncOpen(const iSync::tParam& param, i32* code);
void syncClose(iSync* sync, i32* code);  // accepts null; nobody may still wait

struct tSyncCloser {
    void operator()(iSync* sync) const { syncClose(sync, nullptr); }
};
using tSyncPointer = std::unique_ptr<iSync, tSyncCloser>;

// Holds a lock for a scope and gives back only what it took. A null lock is never held.
class tSyncGuard {
  public:
    tSyncGuard(iSync* sync, u32 timeout, i32* code)
        : sync_(sync != nullptr && sync->wait(timeout, code) == 1 ? sync : nullptr) {}
    ~tSyncGuard() {
        if (sync_ != nullptr)
            sync_->signal(nullptr);
    }
    tSyncGuard(const tSyncGuard&) = delete;
    tSyncGuard& operator=(const tSyncGuard&) = delete;

    bool isHeld() const { return sync_ != nullptr; }

  private:
    iSync* const sync_;
};
