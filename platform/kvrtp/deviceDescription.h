#pragma once

#include "kvbrokerp/broker.h"
#include "kvdiagp/description.h"
#include "kvdiagp/status.h"

namespace nKvRt110 {

// Names the device that an error came from. Allocates nothing and looks nothing up, so it can stand on the
// stack of an interrupt handler.
class tStatus2DescriptionDeviceGUID : public virtual nKvDiag100::iStatus2Description {
  public:
    tStatus2DescriptionDeviceGUID() = default;
    tStatus2DescriptionDeviceGUID(const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status);

    std::u16string toString(const nKvDiag100::iReportableTranslator& translator,
                            nKvDiag100::tStatus2& status) const override;
    nKvDiag100::iStatus2Description* copyInto(void* place, std::size_t size) const noexcept override;
    const nKvBroker100::tGUID* getDeviceGUID() const noexcept override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    nKvBroker100::tGUID deviceGUID_;
};

}  // namespace nKvRt110
