#pragma once

#include "kvdiagp/status.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/iSync.h"

namespace nSylP100 {

// What a primitive may have to know about the device that it belongs to. The driver fills it in from the
// device tree.
struct tDeviceInfo {
    u32 simulated = 0;
    u32 busTag = 0;  // kTagPCI, kTagUSB

    void set(u32 isSimulated, u32 tag, nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            *this = {isSimulated, tag};
    }
};

class tDeviceInfoPrimitive {
  public:
    virtual ~tDeviceInfoPrimitive() = 0;

    void setDeviceInfo(const tDeviceInfo& info, nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            info_ = info;
    }
    tDeviceInfo getDeviceInfo() const { return info_; }

  private:
    tDeviceInfo info_;
};

inline tDeviceInfoPrimitive::~tDeviceInfoPrimitive() = default;

// The lock for what a primitive's task shares with the secondary stage. On USB an access to the board waits,
// so there it is a mutex.
inline tSyncPointer openPrimitiveLock(const tDeviceInfo& info, nKvDiag100::tStatus2& status) {
    return tSyncPointer(
        syncOpen({.kind = info.busTag == kTagUSB ? kSyncMutex : kSyncInterruptSafeLock}, &status.code));
}

}  // namespace nSylP100
