#pragma once

#include <array>

#include "kvpwrupp/powerupStates.h"
#include "kvvarop/eeprom/tEEPROM.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// Keeps the power-up states in the EEPROM of a newer board. While a client holds the EEPROM, reads and writes
// give kStatusHeldByOther.
class tTarselProgPowerupPrim final : public nKvPwrupR000::iProgPowerupPrim {
  public:
    static constexpr u32 kEntryCount = 3;

    // Rewrites the marks beside the states when they are wrong. If the states are erased too, all lines
    // become inputs, because erased states would make every line drive high.
    tTarselProgPowerupPrim(nSylP100::tEEPROM& eeprom, const nSylRLP100::tDIORecord& record,
                           nKvDiag100::tStatus2& status);

    void write(const nKvPwrupR000::tPowerupState* states, u32 count, nKvDiag100::tStatus2& status) override;
    const nKvPwrupR000::tPowerupState* read(u32& count, nKvDiag100::tStatus2& status) override;

  private:
    void writeState(u32 entry, const nKvPwrupR000::tPowerupState& state, nKvDiag100::tStatus2& status);
    bool haveStatesBeenWritten(nKvDiag100::tStatus2& status);
    void writeFirstStates(nKvDiag100::tStatus2& status);
    u32 getLines(u32 entry) const;
    u32 readWord(u32 table, u32 entry, nKvDiag100::tStatus2& status);
    void writeWord(u32 table, u32 entry, u32 word, nKvDiag100::tStatus2& status);

    nSylP100::tEEPROM& eeprom_;
    const u32 portLines_;
    std::array<nKvPwrupR000::tPowerupState, kEntryCount> states_;
};

}  // namespace nSylR100
