#include "kvchipp/tMemMappedAddressSpace.h"

#include "kvhostp/iBus.h"

namespace nKvChip100 {

tMemMappedAddressSpace::tMemMappedAddressSpace(iBus& bus, u32 selector0, u32 selector1, u64 offset, u64 size,
                                               tStatus2* status) {
    if (hasError(status))
        return;
    const u32 window = bus.mapWindow(selector0, selector1, offset, size, codeOf(status));
    if (window == 0) {
        raise(status, kStatusWindowMapFailed);
        return;
    }
    this->bus = &bus;
    handle = window;
    base = bus.getWindowAddress(window, codeOf(status));
}

void tMemMappedAddressSpace::unmap() {
    if (bus != nullptr)
        bus->unmapWindow(handle, nullptr);
    *this = {};
}

void tMemMappedAddressSpace::reportMissing(tStatus2* status) {
    raise(status, kStatusWindowMapFailed);
}

tRegisterWindow::tRegisterWindow(iBus* bus, u32 window, const tOrigin& origin, tStatus2* status) : bus_(bus) {
    if (hasError(status))
        return;
    if (bus != nullptr && window != 0)
        space_.base = bus->getWindowAddress(window, codeOf(status));
    if (space_.base == 0)
        raise(status, kStatusWindowMapFailed, origin);
}

tRegisterWindow::tRegisterWindow(u32 deviceID, u64 offset, u64 size, const tOrigin& origin,
                                 tStatus2* status) {
    if (hasError(status))
        return;
    iDeviceTree* const tree = iDeviceTree::getDeviceTree();
    device_ = tree != nullptr ? tree->findNode(deviceID, codeOf(status)) : nullptr;
    bus_ = device_ != nullptr ? device_->getBus(codeOf(status)) : nullptr;
    if (bus_ == nullptr) {
        raise(status, kStatusWindowNotFound, origin);
        return;
    }
    space_ = tMemMappedAddressSpace(*bus_, 0, 0, offset, size, status);
}

tRegisterWindow::~tRegisterWindow() {
    if (device_ == nullptr || bus_ == nullptr)
        return;
    space_.unmap();
    device_->releaseBus(bus_, nullptr);
}

}  // namespace nKvChip100
