#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvqrt2p/registers.h"

namespace nKvQrt200 {

using nKvDiag100::tStatus2;

// The chip's window is eight 16-bit words: an address port, a data port, and the chip addresses 2 to 7. All
// other registers lie behind the ports.
struct tQRTChip : nKvChip100::tChipDefaults<tRegisterID> {
    using tRow = nKvChip100::tRegisterRow<tRegisterID>;

    static constexpr std::string_view kUnit = "tMemMappedQRT";
    static constexpr auto& kRegisters = nKvQrt200::kRegisters;
    static constexpr auto& kNumberedFields = nKvQrt200::kNumberedFields;
    static constexpr std::array kStops{std::pair(kAICommand, kStopAI.mask()),
                                       std::pair(kAOCommand1, kDisarmAO.mask())};
    static constexpr u32 kGroupCount = 4;
    static constexpr u32 kAddressPort = 0x00;
    static constexpr u32 kDataPort = 0x02;
    static constexpr u32 kFirstBehindPorts = 8;
    static constexpr bool kHasOwnAccess = true;

    [[gnu::always_inline]] static u32 load(const nKvChip100::tRegisterWindow& window, const tRow& row,
                                           tStatus2* status) {
        if (row.offset < kFirstBehindPorts)
            return window.getAddressSpace().read16(row.offset * sizeof(u16), status);
        return loadThroughPorts(window, row, status);
    }
    [[gnu::always_inline]] static void store(const nKvChip100::tRegisterWindow& window, const tRow& row,
                                             u32 value) {
        if (row.offset < kFirstBehindPorts)
            return volatileWrite16(window.getAddressSpace().base + row.offset * sizeof(u16),
                                   static_cast<u16>(value));
        storeThroughPorts(window, row, value);
    }

  private:
    // Each of the two is one atomic sequence: neither the primary stage nor another thread can use the ports
    // between the address and the value.
    static u32 loadThroughPorts(const nKvChip100::tRegisterWindow& window, const tRow& row, tStatus2* status);
    static void storeThroughPorts(const nKvChip100::tRegisterWindow& window, const tRow& row, u32 value);
};

using tMemMappedQRT = nKvChip100::tRegisterMap<tQRTChip>;

}  // namespace nKvQrt200
