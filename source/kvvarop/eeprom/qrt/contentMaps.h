#pragma once

#include <memory>

#include "kvvarop/eeprom/iEEPROMContentMap.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylP100 {

// The map of an older board, as it leaves the factory; null for a descriptor that names none of them.
std::unique_ptr<iEEPROMContentMap> createQRTContentMap(const nSylRLP100::tBoardDescriptor& descriptor,
                                                       nKvDiag100::tStatus2& status);

}  // namespace nSylP100
