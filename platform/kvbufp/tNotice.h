#pragma once

#include <memory>

#include "kvdiagp/status.h"

namespace nKvBufR100 {

class tNoticeThread;

// A message that `tell` delivers on the library's own thread, because it may be posted at interrupt level, or
// under a lock of the receiver. That thread lives while any notice is open.
class tNotice {
  public:
    virtual ~tNotice() = default;

    void open(nKvDiag100::tStatus2& status);
    void close();  // waits like waitUntilTold

    void post();           // ISR-safe; a second post before the delivery adds nothing
    void waitUntilTold();  // returns when what was posted is delivered; on the notice thread itself at once

  private:
    friend class tNoticeThread;
    virtual void tell() = 0;

    std::shared_ptr<tNoticeThread> thread_;
    bool isPosted_ = false;  // true until the delivery; guarded, like the next, by the notice thread's lock
    tNotice* next_ = nullptr;
};

}  // namespace nKvBufR100
