#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kvdevcfgp/configuration.h"
#include "kvtaskp/values.h"

namespace nKvExpert200 {
class iTaskFacade;
}

// What those who set a board's power-up states need to know of it.
namespace nKvPwrupX000 {

using tName = nKvTaskS100::tCaseInsensitiveWString;

// Ports and lines go by the board's own numbers: several names may share one port.
struct tPortCaps {
    u32 number = 0;
    tName name;
    u32 lineMask = 0;
};
struct tPhysicalChannelWithPort {
    tName name;
    u32 port = 0;
    u32 lineMask = 0;
};

class iPwrupXDeviceCapabilities : public virtual nKvBroker100::tObject {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual void initialize(nKvExpert200::iTaskFacade* taskFacade, IkelmObjectEZPtr device,
                            tStatus2& status) = 0;
    virtual const nKvBroker100::tGUID& getDeviceGUID(tStatus2& status) = 0;
    virtual const std::vector<tPortCaps>& getPortCapsList(tStatus2& status) = 0;  // ascending
    // Every port and line, in the device's order.
    virtual const std::vector<tPhysicalChannelWithPort>& getPhysicalChannelWithPortList(tStatus2& status) = 0;
    // Both answer null without an error.
    virtual const tPhysicalChannelWithPort* findPhysicalChannelWithPortByName(const tName& name,
                                                                              tStatus2& status) = 0;
    virtual const tPortCaps* findPortCapsByNumber(u32 number, tStatus2& status) = 0;
    virtual const tName& getDeviceName(tStatus2& status) = 0;
    virtual void expandPhysicalChannel(const tName& name, std::vector<tName>& lines, tStatus2& status) = 0;
    virtual u32 getCapabilityFlagB(tStatus2& status) = 0;  // 0: the board keeps its states in the EEPROM
    virtual u32 getIsSimulated(tStatus2& status) = 0;
    virtual void getDeviceAttribute(const nKvTaskA100::tAttributeID& id, const tName& channel,
                                    nKvValue100::iValue& value, tStatus2& status) = 0;
    virtual u32 getExpirationTimerSupported(tStatus2& status) = 0;
    virtual u32 getExpirationTimerCount(tStatus2& status) = 0;
    virtual u32 getExpirationLineCount(tStatus2& status) = 0;
    virtual const std::string& getExpirationTerminal(tStatus2& status) = 0;
    virtual f64 getExpirationTimebaseRate(tStatus2& status) = 0;
    virtual f64 getExpirationMinimumTime(tStatus2& status) = 0;
    virtual f64 getExpirationMaximumTime(tStatus2& status) = 0;
    virtual u32 getCapabilityFlagA(tStatus2& status) = 0;  // 1: the states can be programmed
    virtual u32 getStatesAreReadable(tStatus2& status) = 0;
    virtual u32 getTristateLogicLevelSupported(tStatus2& status) = 0;
    virtual u32 getTristateLogicLevelIsPerLineConfigurable(tStatus2& status) = 0;
    virtual u32 getProductNumber(tStatus2& status) = 0;
    virtual u32 getCounterListValue(tStatus2& status) = 0;  // bits of a counter; 0 without counters
    virtual f64 getCounterValue(tStatus2& status) = 0;
};

// The answers that the hardware configuration has for every board. Until initialize has succeeded they are
// empty, and nothing of the store is held.
class tBaseDeviceCapabilities : public iPwrupXDeviceCapabilities {
  public:
    ~tBaseDeviceCapabilities() override;

    void initialize(nKvExpert200::iTaskFacade* taskFacade, IkelmObjectEZPtr device,
                    tStatus2& status) override;
    const nKvBroker100::tGUID& getDeviceGUID(tStatus2& status) override;
    const std::vector<tPortCaps>& getPortCapsList(tStatus2& status) override;
    const std::vector<tPhysicalChannelWithPort>& getPhysicalChannelWithPortList(tStatus2& status) override;
    const tPhysicalChannelWithPort* findPhysicalChannelWithPortByName(const tName& name,
                                                                      tStatus2& status) override;
    const tPortCaps* findPortCapsByNumber(u32 number, tStatus2& status) override;
    const tName& getDeviceName(tStatus2& status) override;
    void expandPhysicalChannel(const tName& name, std::vector<tName>& lines, tStatus2& status) override;
    u32 getIsSimulated(tStatus2& status) override;
    // Asks the device's driver client, which is made for the first query.
    void getDeviceAttribute(const nKvTaskA100::tAttributeID& id, const tName& channel,
                            nKvValue100::iValue& value, tStatus2& status) override;
    u32 getTristateLogicLevelSupported(tStatus2&) override { return 0; }
    u32 getTristateLogicLevelIsPerLineConfigurable(tStatus2&) override { return 0; }

  protected:
    // A derived class calls this when its own initialize fails after this one has succeeded.
    void forgetDevice();

  private:
    struct tDevice {
        std::unique_ptr<nKvDevCfg100::tDevCfgConfiguration> configuration;
        nKvBroker100::tGUID guid;
        tName name;
        u32 isSimulated = 0;
        std::vector<tPortCaps> ports;
        std::vector<tPhysicalChannelWithPort> channels;
    };

    const tDevice& getDevice(const tStatus2& status) const;  // an empty one on an error

    tDevice device_;
    std::unique_ptr<nKvBroker100::tObject> client_;
};

}  // namespace nKvPwrupX000
