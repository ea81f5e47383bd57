#pragma once

#include "kvrtp/drivers.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// The EEPROMs of the R740 to R750 hold no product ID. What identifies the model is the byte at this address,
// the resolution of its converter in bits.
inline constexpr u32 kIdentificationAddress = 497;
bool hasFixedEEPROMLayout(const nSylRLP100::tBoardDescriptor& descriptor);
u8 getIdentificationByte(const nSylRLP100::tBoardDescriptor& descriptor);

// Brings the EEPROM of an early R740 to R750 up to date when the board starts. An EEPROM that is up to date,
// or belongs to another model, is not written. An upgrade that was cut short is made again at the next start.
void upgradeEEPROMLayout(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                         nKvDiag100::tStatus2& status);

}  // namespace nSylR100
