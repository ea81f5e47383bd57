#pragma once

#include "kvvarop/ai/iAIDataPath.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

namespace nSylP100 {

class tTarselAIDataPath final : public iAIDataPath {
  public:
    tTarselAIDataPath(nSylRLP100::nTarsel::tTarsel& map, nSylRLP100::tTarselSylvar& boardMap)
        : map_(map), boardMap_(boardMap) {}

    void selectDMAChannel(u32 channel, nKvDiag100::tStatus2& status) override;
    void awaitLastConversion() override;
    void releaseLastWords(nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
    nSylRLP100::tTarselSylvar& boardMap_;
};

}  // namespace nSylP100
