#pragma once

#include "kvhostp/hostTypes.h"

// PCI product IDs of the boards: the first digit is the bus, the others the model.
namespace nSylRLP100::nProductID {

inline constexpr u32 kPCI_R740 = 0x5740;
inline constexpr u32 kPCI_R741 = 0x5741;
inline constexpr u32 kPCI_R745 = 0x5745;
inline constexpr u32 kPCI_R750 = 0x5750;
inline constexpr u32 kPCI_R752 = 0x5752;
inline constexpr u32 kPCI_R753 = 0x5753;
inline constexpr u32 kPCI_R762 = 0x5762;
inline constexpr u32 kPCI_R763 = 0x5763;
inline constexpr u32 kPCI_R773 = 0x5773;
inline constexpr u32 kPCI_R784 = 0x5784;
inline constexpr u32 kPXI_R745 = 0x6745;
inline constexpr u32 kPXI_R750 = 0x6750;
inline constexpr u32 kPXI_R752 = 0x6752;
inline constexpr u32 kPXI_R753 = 0x6753;
inline constexpr u32 kPXI_R762 = 0x6762;
inline constexpr u32 kPXI_R763 = 0x6763;
inline constexpr u32 kPXI_R773 = 0x6773;
inline constexpr u32 kPXIe_R754 = 0x7754;

// Boards with the same counters that other driver modules serve.
inline constexpr u32 kPXI_R784 = 0x6784;
inline constexpr u32 kPCIe_R754 = 0x8754;

}  // namespace nSylRLP100::nProductID
