#pragma once

#include "kvqrtrp/tRoutableQRT.h"
#include "kvvarorlp/registers/tCDIO.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

// The routables that only the older boards have.
namespace nSylR100 {

// The clocks of correlated digital I/O. An attribute is the composite id of a register field.
class tRoutableQRTCDIO final : public nKvRoute210::iRoutableResource {
  public:
    explicit tRoutableQRTCDIO(nSylRLP100::tCDIO& map) : map_(map) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2&) override {}

  private:
    nSylRLP100::tCDIO& map_;
};

// On the " leg" boards PFI7 has a driver outside the chip, which is on before the chip drives the line and
// until it has stopped.
class tRoutableQRTWrapperForSyLegacy final : public nKvQrtR100::tRoutableQRT {
  public:
    tRoutableQRTWrapperForSyLegacy(nSylRLP100::tQRT_Sylvar& board, nKvQrt200::tMemMappedQRT& chip)
        : tRoutableQRT(chip), board_(board) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;

  private:
    void switchDriver(bool on, nKvDiag100::tStatus2& status);

    nSylRLP100::tQRT_Sylvar& board_;
};

}  // namespace nSylR100
