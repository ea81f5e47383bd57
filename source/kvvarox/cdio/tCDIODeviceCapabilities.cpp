/*
 * Looks up the board's record and its group of defaults, on which the getters in the header rely.
 */
#include "kvvarox/cdio/tCDIODeviceCapabilities.h"

namespace nSylX100 {

void tCDIODeviceCapabilities::initialize(IkelmObjectEZPtr device, tStatus2& status) {
    tVaroDigDeviceCapabilities::initialize(std::move(device), status);
    const nSylRLP100::tBoardDescriptor* const board = getBoardDescriptor(status);
    if (board == nullptr)
        return;
    record_ = board->cdioRecord;
    defaults_ = findCDIODefaultsGroup(*board);
    // Both are needed, since the getters dereference them without a test.
    if (record_ == nullptr || defaults_ == nullptr)
        raise(status, kStatusObjectMissing);
}

bool tCDIODeviceCapabilities::isHardwareTimedPort(u32 port, tStatus2& status) const {
    // An unknown port counts as not hardware-timed.
    const nSylRLP100::tDigitalPort* const record = findPort(port, status);
    return record != nullptr && record->isHardwareTimed;
}

}  // namespace nSylX100
