#pragma once

#include <memory>
#include <string_view>

#include "kvdevcfgp/configuration.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvctrp/tAttributeReflector.h"

namespace nSylR100 {

// Tells what a board can do, from its descriptor and, for ports, from the hardware configuration. It never
// touches the board, and after initialize any number of threads may ask. Before, nothing is supported.
class tAttributeReflector final : public virtual nKvDevCaps100::iDeviceAttributes {
  public:
    // Where the host's configuration does not open, queries about ports give kStatusObjectMissing; the others
    // work.
    void initialize(std::string_view hostName, const nKvBroker100::tGUID& device,
                    const nSylRLP100::tBoardDescriptor* board, nKvDiag100::tStatus2& status);
    void getDeviceAttribute(const nKvTaskA100::tAttributeID& id,
                            const nKvTaskS100::tCaseInsensitiveWString& channel, nKvValue100::iValue& value,
                            nKvDiag100::tStatus2& status) override;

  private:
    const nSylRLP100::tBoardDescriptor* board_ = nullptr;
    nKvVctR100::tAttributeReflector counters_;  // initialised on newer boards
    std::unique_ptr<nKvDevCfg100::tDevCfgConfiguration> configuration_;
    nKvBroker100::tGUID device_;
};

}  // namespace nSylR100
