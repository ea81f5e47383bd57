#pragma once

#include "kvroute2p/routing.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

namespace nSylR100 {

// The routing registers of the newer boards' ASIC; attribute ids are its composite field ids. Only the commit
// and the uncommit of a route write them, so the pins keep their power-up states when routing comes or goes.
class tTarselRoutable : public nKvRoute210::iRoutableResource {
  public:
    explicit tTarselRoutable(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    // Writes all or, when it does not know one of the ids, none.
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2&) override {}

  private:
    nSylRLP100::nTarsel::tTarsel& map_;
};

// Boards with the 37-pin connector have PFI lines that only put out, and a board register that drives them.
class tTarselRoutableWrapperFor37PinSylvar final : public tTarselRoutable {
  public:
    tTarselRoutableWrapperFor37PinSylvar(nSylRLP100::nTarsel::tTarselSylvar& boardMap,
                                         nSylRLP100::nTarsel::tTarsel& map)
        : tTarselRoutable(map), boardMap_(boardMap) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;

  private:
    nSylRLP100::nTarsel::tTarselSylvar& boardMap_;
};

}  // namespace nSylR100
