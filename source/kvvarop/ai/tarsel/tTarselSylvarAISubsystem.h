#pragma once

#include "kvvarop/ai/tBaseAISubsystem.h"
#include "kvvarop/tarsel/tTarselBus.h"

namespace nSylP100 {

// The analog input of a newer board. After an error in its construction it is of no use.
class tTarselSylvarAISubsystem final : public tBaseAISubsystem {
  public:
    tTarselSylvarAISubsystem(const nSylRLP100::tBoardDescriptor& descriptor, const tTarselSylvarBus& bus,
                             nKvDiag100::tStatus2& status);

  private:
    void initializeHardware(const nSylRLP100::tAIRecord& record, nSylRLP100::nTarsel::tTarsel& map,
                            nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
