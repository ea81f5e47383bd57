#pragma once

#include <atomic>
#include <thread>

#include "kvroute2p/routing.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

namespace nSylR100 {

class iTarselRoutable : public nKvRoute210::iRoutableResource {
  public:
    virtual void enableOutputRoutes(nKvDiag100::tStatus2& status) = 0;
};

// The routing registers of the newer boards' ASIC; attribute ids are its composite field ids.
//
// The pins keep their power-up states while the board is registered for routing: until enableOutputRoutes,
// what the starting thread sets of their directions and sources is dropped. A task on another thread may
// commit a route as soon as the board is known, and is not held back.
class tTarselRoutable : public iTarselRoutable {
  public:
    explicit tTarselRoutable(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    // Writes all or, when it does not know one of the ids, none.
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2&) override {}
    void enableOutputRoutes(nKvDiag100::tStatus2& status) override;

  private:
    bool isHeldBack(u32 id) const;

    nSylRLP100::nTarsel::tTarsel& map_;
    std::atomic<std::thread::id> starter_ = std::this_thread::get_id();  // none once outputs are enabled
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
