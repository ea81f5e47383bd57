#pragma once

#include "kvvarop/tBasePLLPrimitive.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

// Locks the clock of the newer boards' ASIC to a reference, or sets it free again.
class tTarselPLLPrimitive final : public tBasePLLPrimitive {
  public:
    explicit tTarselPLLPrimitive(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    void commit(nKvDiag100::tStatus2& status) override;

  private:
    void lock(nKvDiag100::tStatus2& status);
    void unlock(nKvDiag100::tStatus2& status);

    nSylRLP100::nTarsel::tTarsel& map_;
};

}  // namespace nSylP100
