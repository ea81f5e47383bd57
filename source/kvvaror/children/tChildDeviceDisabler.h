#pragma once

#include <vector>

#include "kvrtp/drivers.h"

namespace nSylR100 {

// While a newer board's EEPROM is open its bus interface shows nothing else, so the devices behind the board
// are put to rest for that time.
class iChildDeviceDisabler {
  public:
    virtual ~iChildDeviceDisabler() = default;
    // Disables all children, the last one first. After an error none is left disabled.
    virtual void disable(nKvDiag100::tStatus2& status) = 0;
    // Tries to enable each child, and reports the first failure.
    virtual void enable(nKvDiag100::tStatus2& status) = 0;
};

// Works on the board's own host, and asks for the children anew at each call. A child that has no client
// to do it gives kStatusUnavailable.
class tChildDeviceDisabler final : public iChildDeviceDisabler {
  public:
    tChildDeviceDisabler(const nKvRt120::tDriverProxy& proxy, nKvDiag100::tStatus2& status)
        : proxy_(proxy.clone(status)) {}

    void disable(nKvDiag100::tStatus2& status) override;
    void enable(nKvDiag100::tStatus2& status) override;

  private:
    std::vector<nKvBroker100::tGUID> findChildren(nKvDiag100::tStatus2& status);

    const std::unique_ptr<nKvRt120::tDriverProxy> proxy_;
};

}  // namespace nSylR100
