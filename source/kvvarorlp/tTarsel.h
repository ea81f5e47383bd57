#pragma once

#include "kvvarorlp/tRegisterMap.h"
#include "kvvarorlp/tTarselFields.h"

namespace nSylRLP100::nTarsel {

struct tTarselChip : tChipDefaults<tRegisterID> {
    static constexpr std::string_view kUnit = "tTarsel";
    static constexpr auto& kRegisters = nTarsel::kRegisters;
    static constexpr auto& kNumberedFields = nTarsel::kNumberedFields;
    static constexpr u32 kGroupCount = nTarsel::kGroupCount;
};

// The register map of the newer boards' ASIC, one for each board.
using tTarsel = tRegisterMap<tTarselChip>;

}  // namespace nSylRLP100::nTarsel
