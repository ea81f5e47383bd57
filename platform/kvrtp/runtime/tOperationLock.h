#pragma once

#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "kvhostp/tWaitPoint.h"

namespace nKvRt110 {

// Lets one operation at a time into a supervisor; recursive for its thread. Stream uses run beside the
// operations, unless an operation enters with kWithoutUses: it waits for their end.
class tOperationLock {
  public:
    enum tUses { kBesideUses, kWithoutUses };

    void enter();
    // Gets in before everybody else who waits. `wake` ends the waits of the threads that are in the way.
    void enterFirst(tUses uses, const std::function<void()>& wake);
    void leave();
    bool isHeldHere();

    void beginUse();
    bool endUse();  // false: the calling thread has no use

  private:
    bool isOccupied(tUses uses) const;

    std::mutex mutex_;
    tWaitPoint changed_;
    std::thread::id owner_;
    u32 depth_ = 0;
    bool isWithoutUses_ = false;  // the owner has entered with kWithoutUses
    u32 first_ = 0;               // threads that wait in enterFirst
    u32 firstWithoutUses_ = 0;    // those of them that let no use begin
    std::vector<std::thread::id> users_;
};

// One operation for a scope.
class tOperationGuard {
  public:
    explicit tOperationGuard(tOperationLock& lock) : lock_(lock) { lock_.enter(); }
    ~tOperationGuard() { lock_.leave(); }
    tOperationGuard(const tOperationGuard&) = delete;
    tOperationGuard& operator=(const tOperationGuard&) = delete;

  private:
    tOperationLock& lock_;
};

}  // namespace nKvRt110
