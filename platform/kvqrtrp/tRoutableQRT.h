#pragma once

#include <span>

#include "kvqrt2p/tMemMappedQRT.h"
#include "kvroute2p/routing.h"

namespace nKvQrtR100 {

// The routes that the timing-controller chip switches: PFI outputs, the trigger bus, the sample pulse. An
// attribute is the composite id of a register field, and takes effect at once.
class tRoutableQRT : public nKvRoute210::iRoutableResource {
  public:
    explicit tRoutableQRT(nKvQrt200::tMemMappedQRT& map) : map_(map) {}

    void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) override;
    // One bad pair gives its code, and nothing is written.
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) override;
    void flush(nKvDiag100::tStatus2&) override {}

  protected:
    void writePairs(std::span<const nKvRoute210::tSettingPair> pairs, nKvDiag100::tStatus2& status);

  private:
    void check(const nKvRoute210::tSettingPair& pair, nKvDiag100::tStatus2& status);

    nKvQrt200::tMemMappedQRT& map_;
};

}  // namespace nKvQrtR100
