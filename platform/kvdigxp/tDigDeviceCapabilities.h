#pragma once

#include "kvdevcfgp/configuration.h"
#include "kvdigxp/tLineTree.h"

namespace nKvDigX100 {

using nKvExpert200::tName;

// What the digital experts know of their device. Until it is initialised the GUID is zero and every name
// unknown.
class tDigDeviceCapabilities : public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(IkelmObjectEZPtr device, tStatus2& status);

    const nKvBroker100::tGUID& getDeviceGUID() const { return guid_; }
    // The lines of a port, of a range or of a line's name; kStatusNoSuchChannel for any other.
    std::vector<tDigLine> expandPhysicalChannel(const tName& name, tStatus2& status);

  private:
    nKvBroker100::tGUID guid_{};
    std::unique_ptr<nKvDevCfg100::tDevCfgConfiguration> configuration_;
};

}  // namespace nKvDigX100
