#pragma once

#include "kvdevcfgp/configuration.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// Tells the hardware configuration the physical channels of a board: inputs, outputs, ports and lines,
// counters. kStatusProductNotSupported for a product that has no descriptor.
class tPhysicalChannelSupplier : public nKvDevCfg100::iPhysicalChannelSupplier {
  public:
    void supplyPhysicalChannels(const tGUID& device, nKvDevCfg100::tPhysicalChannelList& channels,
                                nKvDevCfg100::tDevCfgConfiguration& configuration, tStatus2& status) override;

  protected:
    // The other names of a port or line: none here. Asked in the order of the board's table.
    virtual std::vector<std::u16string> makeAliases(const nSylRLP100::tPhysicalChannelEntry& entry,
                                                    tStatus2& status);

  private:
    void appendPortInfo(const tGUID& device, const nSylRLP100::tPhysicalChannelEntry& entry,
                        nKvDevCfg100::tPhysicalChannelList& channels, tStatus2& status);
};

// Also numbers the lines through all ports ("line8") and gives them their names as terminals ("PFI0").
class tVaroPhysicalChannelSupplier : public tPhysicalChannelSupplier {
  public:
    void supplyPhysicalChannels(const tGUID& device, nKvDevCfg100::tPhysicalChannelList& channels,
                                nKvDevCfg100::tDevCfgConfiguration& configuration, tStatus2& status) override;

  protected:
    std::vector<std::u16string> makeAliases(const nSylRLP100::tPhysicalChannelEntry& entry,
                                            tStatus2& status) override;

  private:
    u32 lineCount_ = 0;
};

}  // namespace nSylX100
