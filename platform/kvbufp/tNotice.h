#pragma once

#include <memory>

#include "kvdiagp/status.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvBufR100 {

class tNoticeThread;

// A message that `tell` delivers on the library's own thread, because it may be posted at interrupt level, or
// under a lock of the receiver. That thread lives while any notice is open.
class tNotice {
  public:
    virtual ~tNotice() = default;

    void open(nKvDiag100::tStatus2& status);
    void close();  // waits like waitUntilTold

    // ISR-safe. A second post before the delivery adds nothing, but may hasten it.
    void post() { postAt(0); }
    void postAt(u64 time);  // by tPlatformClock
    // Has what was posted delivered now, and returns after it; on the notice thread itself at once.
    void waitUntilTold();

  private:
    friend class tNoticeThread;
    virtual void tell() = 0;

    std::shared_ptr<tNoticeThread> thread_;
    // Guarded by the notice thread's lock.
    u64 time_ = tPlatformClock::kNever;  // of the delivery
    tNotice* next_ = nullptr;
};

}  // namespace nKvBufR100
