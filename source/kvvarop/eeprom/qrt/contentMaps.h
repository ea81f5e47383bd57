#pragma once

#include <memory>

#include "kvvarop/eeprom/iEEPROMContentMap.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylP100 {

// Creates the content map that an older board's descriptor names. Null without an error when it names none of
// them.
std::unique_ptr<iEEPROMContentMap> createQRTContentMap(const nSylRLP100::tBoardDescriptor& descriptor,
                                                       nKvDiag100::tStatus2& status);

}  // namespace nSylP100
