#pragma once

#include "kvdiagp/status.h"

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
    virtual ~tDeviceInfoPrimitive() = default;

    void setDeviceInfo(const tDeviceInfo& info, nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            info_ = info;
    }
    tDeviceInfo getDeviceInfo() const { return info_; }

  private:
    tDeviceInfo info_;
};

}  // namespace nSylP100
