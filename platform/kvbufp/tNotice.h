#pragma once

#include <memory>

#include "kvdiagp/status.h"

namespace nKvBufR100 {

class tNoticeThread;

// Something that others are to be told by the library's own thread, because the place where it happens may be
// at interrupt level or under their locks. The thread lives while any notice is open.
class tNotice {
  public:
    virtual ~tNotice() = default;

    void open(nKvDiag100::tStatus2& status);
    void close();  // waits as waitUntilTold

    void post();           // ISR-safe; before it is told, a second post adds nothing
    void waitUntilTold();  // until what was posted has been told; at once on the notice thread itself

  private:
    friend class tNoticeThread;
    virtual void tell() = 0;

    std::shared_ptr<tNoticeThread> thread_;
    bool isPosted_ = false;  // until it has been told; guarded, like the next, by the notice thread's lock
    tNotice* next_ = nullptr;
};

}  // namespace nKvBufR100
