#pragma once

#include "kvvaror/topographies/tTopography.h"

namespace nSylR100 {

// Makes a board's routables known to the routing library; the board's descriptor names the class. The
// generations differ in the routables that they hand over.
class tBaseRoutableRegistrar : public virtual nKvBroker100::tObject {
  public:
    virtual void unregisterRoutables(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status) {
        removeRoutingDevice(getTopography(), device, status);
    }
    virtual void reserveRouting(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status) {
        nKvRoute210::tPoolOfRoutingPools::reserveAll(device, status);
    }
    virtual void releaseRouting(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status) {
        nKvRoute210::tPoolOfRoutingPools::releaseAll(device, status);
    }

  protected:
    virtual nTopographies::tKind getTopography() const = 0;
};

}  // namespace nSylR100
