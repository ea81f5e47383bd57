#pragma once

#include "kvroute2p/routing.h"

namespace nSylR100 {

// A routable that keeps its settings until the flush. Ids that it does not know are ignored.
class tStagingRoutable : public nKvRoute210::iRoutableResource {
  public:
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2& status) final {
        for (const nKvRoute210::tSettingPair& pair : pairs)
            setRoutingAttribute(pair.id, pair.value, status);
    }
};

// Stands for a function block that the board lacks.
class tDummyRoutable final : public tStagingRoutable {
  public:
    void setRoutingAttribute(u32, u32, nKvDiag100::tStatus2&) override {}
    void flush(nKvDiag100::tStatus2&) override {}
};

}  // namespace nSylR100
