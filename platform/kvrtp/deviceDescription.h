#pragma once

#include "kvbrokerp/externalFields.h"
#include "kvdiagp/description.h"
#include "kvdiagp/status.h"

namespace nKvRt110 {

// Names the device that an error came from. Allocates nothing and looks nothing up, so it can stand on the
// stack of an interrupt handler.
class tStatus2DescriptionDeviceGUID
    : public nKvBroker100::tListedObject<tStatus2DescriptionDeviceGUID, nKvDiag100::iStatus2Description> {
  public:
    tStatus2DescriptionDeviceGUID() = default;
    tStatus2DescriptionDeviceGUID(const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.deviceGUID_); }

    std::u16string toString(const nKvDiag100::iReportableTranslator& translator,
                            nKvDiag100::tStatus2& status) const override;
    nKvDiag100::iStatus2Description* copyInto(void* place, std::size_t size) const noexcept override;
    const nKvBroker100::tGUID* getDeviceGUID() const noexcept override;

  private:
    nKvBroker100::tGUID deviceGUID_;
};

}  // namespace nKvRt110
