#pragma once

#include "kvtaskp/values.h"

namespace nKvVctR100 {

// What the counters can do. They are all alike, so the channel's name is not looked at.
class tAttributeReflector : public virtual nKvDevCaps100::iDeviceAttributes {
  public:
    // Nothing is supported before. Product 0 gives kStatusInconsistent.
    void initialize(u32 productID, nKvDiag100::tStatus2& status);
    void getDeviceAttribute(const nKvTaskA100::tAttributeID& id,
                            const nKvTaskS100::tCaseInsensitiveWString& channel, nKvValue100::iValue& value,
                            nKvDiag100::tStatus2& status) override;

  private:
    bool isInitialized_ = false;
};

}  // namespace nKvVctR100
