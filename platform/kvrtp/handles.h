#pragma once

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"

namespace nKvRt100 {

// Numbers for objects that a parameter block hands out. Never 0, never used again.
u32 registerHandle(nKvBroker100::tObject* object, nKvDiag100::tStatus2& status);
// Returns when no other thread uses the object any more.
void unregisterHandle(u32 handle);

// Keeps the object registered while it is used.
class tHandleUse {
  public:
    explicit tHandleUse(u32 handle);
    ~tHandleUse();
    tHandleUse(const tHandleUse&) = delete;
    tHandleUse& operator=(const tHandleUse&) = delete;
    nKvBroker100::tObject* getObject() const;  // null for 0 and for a stale handle

  private:
    u32 handle_;
    nKvBroker100::tObject* object_;
};

}  // namespace nKvRt100
