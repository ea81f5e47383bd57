#pragma once

#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

namespace nSylP100 {

// The newer boards' dispatcher. Their analog-input FIFO stands outside the ASIC, so its two sources are
// recognised, switched and acknowledged by a register of the board.
class tTarselSylvarInterruptDispatcher final : public nSylRLP100::tTarselInterruptDispatcher {
  public:
    tTarselSylvarInterruptDispatcher(nSylRLP100::nTarsel::tTarsel& asicMap,
                                     nSylRLP100::tTarselSylvar& boardMap, u32 interruptNumber,
                                     nKvDiag100::tStatus2& status);
    ~tTarselSylvarInterruptDispatcher() override;

    void acknowledge(u32 source, nKvDiag100::tStatus2& status) override;

    nSylRLP100::tTarselSylvar& getBoardMap() const { return boardMap_; }

  private:
    const tRow* findRow(u32 source, nKvDiag100::tStatus2* status) const override;
    u32 readStatusWord(const tRow& row, nKvDiag100::tStatus2* status) override;
    u32 serviceGroupA() override;
    void enableInterrupts(nKvDiag100::tStatus2& status) override;
    void disableInterrupts(nKvDiag100::tStatus2& status) override;

    nSylRLP100::tTarselSylvar& boardMap_;
};

}  // namespace nSylP100
