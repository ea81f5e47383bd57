#pragma once

#include "kvvarop/aoRefactor/tBaseAOSubsystem.h"
#include "kvvarop/tarsel/tTarselBus.h"

namespace nSylP100 {

// The analog output of a newer board, with all outputs at 0 V. Empty for a board that has none.
class tTarselAORefactorSubsystem final : public tBaseAOSubsystem {
  public:
    tTarselAORefactorSubsystem(const nSylRLP100::tBoardDescriptor& descriptor, const tTarselSylvarBus& bus,
                               nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
