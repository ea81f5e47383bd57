#pragma once

#include "kvchipp/tRegisterMap.h"
#include "kvvarorlp/registers/tTarselFields.h"
#include "kvvarorlp/statusHelpers.h"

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
