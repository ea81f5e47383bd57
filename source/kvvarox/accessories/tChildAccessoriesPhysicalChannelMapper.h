#pragma once

#include "kvdevcfgp/configuration.h"

namespace nSylX100 {

// Says which experts an analog input needs: the board's own, then that of a connection diagram, then one for
// each accessory with a cold-junction sensor. Other channels need only their own.
class tChildAccessoriesPhysicalChannelMapper final : public nKvDevCfg100::iParentPhysicalChannelMapper {
  public:
    void mapPhysicalChannel(nKvDevCfg100::tDevCfgConfiguration& configuration,
                            const nKvExpert200::tPhysicalChannelConfiguration& channel,
                            nKvDevCfg100::tChannelConfigurationList& configurations,
                            nKvDiag100::tStatus2& status) override;
};

}  // namespace nSylX100
