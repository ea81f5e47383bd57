/*
 * Gives a data path its DMA selection and its wait for a running conversion, over a register map
 * that it borrows and that must outlive it.
 */
#pragma once

#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

class tTarselAIDataPath final : public iAIDataPath {
  public:
    explicit tTarselAIDataPath(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    void selectDMAChannel(u32 channel, nKvDiag100::tStatus2& status) override;

  private:
    void awaitConversion(u32 microseconds) override;

    nSylRLP100::nTarsel::tTarsel& map_;
};

}  // namespace nSylP100
