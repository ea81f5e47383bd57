#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/volatileAccess.h"

class iBus;

namespace nKvChip100 {

using nKvDiag100::tOrigin;
using nKvDiag100::tStatus2;

// Where a register window lies. Bus and handle are null and 0 for a window that somebody else has mapped.
// An access to a missing window does nothing, reads all ones and reports kStatusWindowMapFailed.
struct tMemMappedAddressSpace {
    iBus* bus = nullptr;
    u32 handle = 0;
    std::uintptr_t base = 0;

    tMemMappedAddressSpace() = default;
    tMemMappedAddressSpace(iBus& bus, u32 selector0, u32 selector1, u64 offset, u64 size, tStatus2* status);
    void unmap();

    u8 read8(u32 offset, tStatus2* status) const {
        return canAccess(status) ? volatileRead8(base + offset) : u8{0xFF};
    }
    u16 read16(u32 offset, tStatus2* status) const {
        return canAccess(status) ? volatileRead16(base + offset) : u16{0xFFFF};
    }
    u32 read32(u32 offset, tStatus2* status) const {
        return canAccess(status) ? volatileRead32(base + offset) : 0xFFFFFFFF;
    }
    void write8(u32 offset, u8 value, tStatus2* status) const {
        if (canAccess(status))
            volatileWrite8(base + offset, value);
    }
    void write16(u32 offset, u16 value, tStatus2* status) const {
        if (canAccess(status))
            volatileWrite16(base + offset, value);
    }
    void write32(u32 offset, u32 value, tStatus2* status) const {
        if (canAccess(status))
            volatileWrite32(base + offset, value);
    }

    bool isMapped(tStatus2* status) const {
        if (base != 0) [[likely]]
            return true;
        reportMissing(status);
        return false;
    }

  private:
    bool canAccess(tStatus2* status) const { return !hasError(status) && isMapped(status); }
    [[gnu::cold]] static void reportMissing(tStatus2* status);
};

// The window that a register map stands on, with the bus behind it: one that the board's device object has
// mapped, or one that the map finds through the device tree and gives back at its end.
class tRegisterWindow {
  public:
    tRegisterWindow(iBus* bus, u32 window, const tOrigin& origin, tStatus2* status);
    tRegisterWindow(u32 deviceID, u64 offset, u64 size, const tOrigin& origin, tStatus2* status);
    ~tRegisterWindow();
    tRegisterWindow(const tRegisterWindow&) = delete;
    tRegisterWindow& operator=(const tRegisterWindow&) = delete;

    iBus* getBus() const { return bus_; }
    const tMemMappedAddressSpace& getAddressSpace() const { return space_; }

  private:
    iBus* bus_ = nullptr;
    iDevice* device_ = nullptr;  // null: the window is borrowed
    tMemMappedAddressSpace space_;
};

}  // namespace nKvChip100
