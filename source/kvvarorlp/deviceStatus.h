#pragma once

#include "kvbrokerp/broker.h"
#include "kvrtp/deviceDescription.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylR100::nKvUmbrel_1_0 {

// Names the device of an error by its GUID. It stands on the raiser's stack and looks nothing up, neither
// when it is made nor when the error becomes text, so it serves interrupt handlers and tight read loops.
class tDeviceGUIDStatusDescriptionISRSafe : public nKvRt110::tStatus2DescriptionDeviceGUID {
  public:
    // What the base reports goes into the second argument and is dropped with it.
    explicit tDeviceGUIDStatusDescriptionISRSafe(const nKvBroker100::tGUID& device,
                                                 nKvDiag100::tStatus2&& dropped = {})
        : tStatus2DescriptionDeviceGUID(device, dropped) {}

    std::u16string toString(const nKvDiag100::iReportableTranslator& translator,
                            nKvDiag100::tStatus2& status) const override {
        return iStatus2Description::toString(translator, status);
    }
    iStatus2Description* copyInto(void* place, std::size_t size) const noexcept override {
        return nKvDiag100::placeCopy(*this, place, size);
    }
};

}  // namespace nSylR100::nKvUmbrel_1_0

namespace nSylRLP100 {

// ISR-safe. Raises an error or a warning that names its device.
inline void raiseWithDevice(nKvDiag100::tStatus2& status, i32 code, const nKvBroker100::tGUID& device,
                            const tOrigin& origin = std::source_location::current()) {
    raise(status, code, nSylR100::nKvUmbrel_1_0::tDeviceGUIDStatusDescriptionISRSafe(device), origin);
}

}  // namespace nSylRLP100
