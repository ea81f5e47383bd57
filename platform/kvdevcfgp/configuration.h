#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "kelm/kelm.h"
#include "kvdevcfgp/physicalChannelInfo.h"
#include "kvtaskp/caseInsensitiveString.h"
#include "kvtaskp/physicalChannel.h"

// The hardware configuration: a view on the store of one host that names devices, lists their physical
// channels and accessories, and says which experts a channel needs. For any thread; no lock is held while a
// supplier or mapper runs. kStatusNotInStore: no such host, device or accessory; kStatusNoSuchChannel: no
// such channel; kStatusObjectMissing: the configuration has been finalised.
namespace nKvDevCfg100 {

class tDevCfgConfiguration;

using tName = nKvTaskS100::tCaseInsensitiveWString;
using tPhysicalChannelList = std::vector<tPhysicalChannelInfo>;
using tChannelConfigurationList = std::vector<nKvExpert200::tPhysicalChannelConfiguration>;

// Lists the physical channels of a device. The store names such a class for each device. It must give the
// same list every time.
class iPhysicalChannelSupplier : public virtual nKvBroker100::tObject {
  public:
    virtual void supplyPhysicalChannels(const nKvBroker100::tGUID& device, tPhysicalChannelList& channels,
                                        tDevCfgConfiguration& configuration,
                                        nKvDiag100::tStatus2& status) = 0;
};

// Lists the channel itself, then what accessories put on top of it.
class iParentPhysicalChannelMapper : public virtual nKvBroker100::tObject {
  public:
    virtual void mapPhysicalChannel(tDevCfgConfiguration& configuration,
                                    const nKvExpert200::tPhysicalChannelConfiguration& channel,
                                    tChannelConfigurationList& configurations,
                                    nKvDiag100::tStatus2& status) = 0;
};

class tDeviceConfiguration {
  public:
    u32 getProductNumber(const nKvBroker100::tGUID& device,
                         nKvDiag100::tStatus2& status);  // an accessory has one too
    tName getDeviceIdentifier(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);  // "Dev1"
    nKvBroker100::tGUID getDeviceGuidByDeviceIdentifier(const tName& name, nKvDiag100::tStatus2& status);
    std::vector<nKvBroker100::tGUID> getDevices(nKvDiag100::tStatus2& status);  // in order of adding
    // Lists the accessories on a device; `entries` holds, at the same position, the accessory's entry on this
    // device. Only the accessory itself has a product number.
    void getConnectedAccessoriesForDevice(const nKvBroker100::tGUID& device,
                                          std::vector<nKvBroker100::tGUID>& accessories,
                                          std::vector<nKvBroker100::tGUID>& entries,
                                          nKvDiag100::tStatus2& status);

    // Null on an error.
    std::shared_ptr<const tPhysicalChannelList> getPhysicalChannels(const nKvBroker100::tGUID& device,
                                                                    nKvDiag100::tStatus2& status);
    // Appends the lines of a port, of a range such as "port0/line2:5", or the line of a name or alias.
    void expandPortPhysicalChannel(const nKvBroker100::tGUID& device, const tName& name,
                                   std::vector<tName>& lines, nKvDiag100::tStatus2& status);
    // 1 for a line, 0 without an error for anything else.
    u32 getNumLinesInPort(const nKvBroker100::tGUID& device, const tName& name, nKvDiag100::tStatus2& status);
    // Appends full names; with `withPorts` each port stands before its first line.
    void getFilteredDevicePhysicalChannelsFromUsageType(const tName& deviceName,
                                                        const std::vector<i32>& usageTypes, u32 withPorts,
                                                        std::vector<tName>& channels,
                                                        nKvDiag100::tStatus2& status);
    // Turns a name such as "Dev1/ai0" into the entries from which a task creates its experts, the board's own
    // first.
    void getPhysicalChannelConfigurations(const tName& fullName, tChannelConfigurationList& configurations,
                                          nKvDiag100::tStatus2& status);

  private:
    friend class tDevCfgConfiguration;

    struct tKeptChannels {
        nKvBroker100::tGUID device;
        u32 changeCount;  // how often the store had changed when these channels were looked up
        std::shared_ptr<const tPhysicalChannelList> channels;
    };

    tDeviceConfiguration(tDevCfgConfiguration& owner, IkelmObjectEZPtr storage);
    IkelmObjectEZPtr getStorage(nKvDiag100::tStatus2& status);
    IkelmObjectEZPtr open(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    std::shared_ptr<const tPhysicalChannelList> findKept(const nKvBroker100::tGUID& device, u32 changeCount);
    void keep(const tKeptChannels& kept, nKvDiag100::tStatus2& status);

    tDevCfgConfiguration& owner_;
    std::mutex mutex_;  // guards what follows
    IkelmObjectEZPtr storage_;
    bool detectsChanges_ = false;
    std::vector<tKeptChannels> kept_;
};

class tDevCfgConfiguration {
  public:
    // An empty name is the current host. Both answer null on an error.
    static std::unique_ptr<tDevCfgConfiguration> initialize(const std::u16string& hostName, u32 flags,
                                                            nKvDiag100::tStatus2& status);
    static std::unique_ptr<tDevCfgConfiguration> initialize2(const IkelmObjectEZPtr& storage,
                                                             nKvDiag100::tStatus2& status);
    // The device's first data section of this class; empty without an error when it has none.
    static IkelmObjectEZPtr getCapabilityByCLSID(const IkelmObjectEZPtr& device,
                                                 const nKvBroker100::tGUID& classID,
                                                 nKvDiag100::tStatus2& status);

    tDeviceConfiguration& getDeviceConfiguration() { return devices_; }
    IkelmObjectEZPtr getStorage(nKvDiag100::tStatus2& status) { return devices_.getStorage(status); }
    // From now on the lists of physical channels are fetched anew after any write to the store.
    void enableChangeDetection(nKvDiag100::tStatus2& status);
    // Gives the storage back, whatever the status holds.
    void finalize(nKvDiag100::tStatus2& status);

  private:
    explicit tDevCfgConfiguration(const IkelmObjectEZPtr& storage) : devices_(*this, storage) {}

    tDeviceConfiguration devices_;
};

// Splits an analog channel's name at its last "/": "/Dev1/ai0" gives "Dev1" and "ai0", "ai0" no device.
void splitPhysicalChannelName(const tName& name, tName& deviceName, tName& channelName,
                              nKvDiag100::tStatus2& status);

}  // namespace nKvDevCfg100
