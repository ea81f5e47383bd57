#pragma once

#include "kvdigxp/tDigDeviceCapabilities.h"
#include "kvpwrupp/deviceCapabilities.h"

namespace nSylR100 {

// What the power-up library wants to know of a board beyond its ports. No board has an expiration timer: what
// is asked about one gives kStatusNotSupported, with a value all the same. The second base is never
// initialised.
class tPwrupXDeviceCapabilities final : public nKvPwrupX000::tBaseDeviceCapabilities,
                                        public nKvDigX100::tDigDeviceCapabilities {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    using tBaseDeviceCapabilities::expandPhysicalChannel;
    using tBaseDeviceCapabilities::getDeviceGUID;
    using tDigDeviceCapabilities::initialize;

    void initialize(nKvExpert200::iTaskFacade* taskFacade, IkelmObjectEZPtr device,
                    tStatus2& status) override;

    u32 getCapabilityFlagA(tStatus2&) override { return isProgrammable_; }
    u32 getCapabilityFlagB(tStatus2&) override { return !keepsStatesInEEPROM_; }
    u32 getStatesAreReadable(tStatus2&) override { return 1; }
    u32 getProductNumber(tStatus2&) override { return productNumber_; }
    u32 getCounterListValue(tStatus2&) override { return counterBits_; }
    f64 getCounterValue(tStatus2&) override { return counterValue_; }

    u32 getExpirationTimerSupported(tStatus2&) override { return 0; }
    u32 getExpirationTimerCount(tStatus2& status) override;
    u32 getExpirationLineCount(tStatus2& status) override;
    const std::string& getExpirationTerminal(tStatus2& status) override;
    f64 getExpirationTimebaseRate(tStatus2& status) override;
    f64 getExpirationMinimumTime(tStatus2& status) override;
    f64 getExpirationMaximumTime(tStatus2& status) override;

  private:
    bool isProgrammable_ = false;
    bool keepsStatesInEEPROM_ = false;
    u32 productNumber_ = 0;
    u32 counterBits_ = 0;
    f64 counterValue_ = 0;
};

}  // namespace nSylR100
