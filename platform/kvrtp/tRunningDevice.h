#pragma once

#include <memory>
#include <string>

#include "kvrtp/drivers.h"
#include "kvrtp/runtime/tOperationLock.h"

namespace nKvRt120 {

// A device between its start and its stop, as proxies find it. One lock serialises the driver's controls.
class tRunningDevice {
  public:
    explicit tRunningDevice(const tDeviceDrivers& drivers);

    static std::shared_ptr<tRunningDevice> find(const nKvBroker100::tGUID& deviceGUID,
                                                nKvDiag100::tStatus2& status);  // kStatusObjectMissing
    static std::shared_ptr<tRunningDevice> withdraw(const nKvBroker100::tGUID& deviceGUID);
    static bool standsOnHost(const std::string& hostName);

    const tDeviceDrivers& getDrivers() const { return drivers_; }
    const std::string& getHostName() const { return drivers_.hostName; }

    static void start(std::shared_ptr<tRunningDevice> device, nKvDiag100::tStatus2& status);
    void stop(nKvDiag100::tStatus2& status);
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 nKvDiag100::tStatus2& status);

  private:
    tDeviceDrivers drivers_;
    nKvRt110::tOperationLock lock_;
    std::unique_ptr<nKvRt100::iDriver> driver_;
};

}  // namespace nKvRt120
