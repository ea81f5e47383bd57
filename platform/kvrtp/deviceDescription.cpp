/*
 * Carries a device's GUID inside an error description and turns it into text only when a
 * translator asks, so creating the description needs no look-up.
 */
#include "kvrtp/deviceDescription.h"

namespace nKvRt110 {

tStatus2DescriptionDeviceGUID::tStatus2DescriptionDeviceGUID(const nKvBroker100::tGUID& deviceGUID,
                                                             nKvDiag100::tStatus2&)
    : deviceGUID_(deviceGUID) {}

std::u16string tStatus2DescriptionDeviceGUID::toString(const nKvDiag100::iReportableTranslator& translator,
                                                       nKvDiag100::tStatus2&) const {
    return translator.translateDevice(deviceGUID_);
}

nKvDiag100::iStatus2Description* tStatus2DescriptionDeviceGUID::copyInto(void* place,
                                                                         std::size_t size) const noexcept {
    return nKvDiag100::placeCopy(*this, place, size);
}

// The pointer leads into this description and is valid no longer than the description itself.
const nKvBroker100::tGUID* tStatus2DescriptionDeviceGUID::getDeviceGUID() const noexcept {
    return &deviceGUID_;
}

}  // namespace nKvRt110
