/*
 * Moves 16-bit and 32-bit registers through the address and data ports, one half at a time. Each
 * transfer runs inside runAtomically, because the address port is shared by all such accesses.
 */
#include "kvqrt2p/tMemMappedQRT.h"

#include "kvchipp/runAtomically.h"

// A 32-bit register has its high half at its address and its low half at the next.
namespace nKvQrt200 {

u32 tQRTChip::loadThroughPorts(const nKvChip100::tRegisterWindow& window, const tRow& row, tStatus2* status) {
    const nKvChip100::tMemMappedAddressSpace& space = window.getAddressSpace();
    const auto readHalf = [&](u32 address) -> u32 {
        space.write16(kAddressPort, static_cast<u16>(address), status);
        return space.read16(kDataPort, status);
    };
    u32 value = nKvChip100::widthMask(row.width);
    nKvChip100::runAtomically(window.getBus(), status, [&] {
        value = readHalf(row.offset);
        if (row.width == 16)
            return;
        u32 high, low;
        // Going from 0x0001FFFF to 0x00020000, the reads may give high 1, low 0, then high 2. The
        // mismatch repeats the loop, which avoids returning 0x00010000.
        do {  // a counter may carry between the two halves
            high = value;
            low = readHalf(row.offset + 1u);
            value = readHalf(row.offset);
        } while (value != high);
        value = high << 16 | low;
    });
    return value;
}

void tQRTChip::storeThroughPorts(const nKvChip100::tRegisterWindow& window, const tRow& row, u32 value) {
    const std::uintptr_t base = window.getAddressSpace().base;
    nKvChip100::runAtomically(window.getBus(), nullptr, [&] {
        u16 address = row.offset;
        // Width 32 shifts by 16, then by 0, so the high half goes to the lower address; width 16
        // takes one pass.
        for (u32 left = row.width; left > 0; left -= 16) {
            volatileWrite16(base + kAddressPort, address++);
            volatileWrite16(base + kDataPort, static_cast<u16>(value >> (left - 16)));
        }
    });
}

}  // namespace nKvQrt200
