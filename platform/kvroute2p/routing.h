#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"

class iDevice;

namespace nKvRoute210 {

struct tComponentConfigurationNode;

struct tSettingPair {
    u32 id;
    u32 value;
};

// A function block of a board that routes are switched through. It must not call this library.
class iRoutableResource {
  public:
    virtual ~iRoutableResource() = default;
    virtual void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) = 0;
    virtual void setRoutingAttributes(const std::vector<tSettingPair>& pairs,
                                      nKvDiag100::tStatus2& status) = 0;
    virtual void flush(nKvDiag100::tStatus2& status) = 0;  // applies what was only kept so far
};

// What a driver says of its board: the topography, which of its terminals there are, and the routable behind
// each group of the topography's nodes. Nodes are borrowed. A null routable takes every setting silently.
class tRoutingDeviceNode {
  public:
    struct tGroup {
        iRoutableResource* routable = nullptr;
        const tComponentConfigurationNode* firstNode = nullptr;
        u32 nodeCount = 0;
    };

    void setTopographyClassName(std::string_view name, nKvDiag100::tStatus2& status);
    void setHwdnDevice(iDevice& device) { device_ = &device; }
    void setTerminalSetsMask(u32 mask) { terminalSetsMask_ = mask; }
    // Groups come in order from 0.
    void addRoutable2(u32 group, iRoutableResource* routable, const tComponentConfigurationNode* firstNode,
                      u32 nodeCount, u32 reserved0, u32 reserved1, nKvDiag100::tStatus2& status);

    const std::string& getTopographyClassName() const { return topographyClassName_; }
    iDevice* getHwdnDevice() const { return device_; }
    u32 getTerminalSetsMask() const { return terminalSetsMask_; }
    const std::vector<tGroup>& getGroups() const { return groups_; }

  private:
    std::string topographyClassName_;
    iDevice* device_ = nullptr;
    u32 terminalSetsMask_ = 0;
    std::vector<tGroup> groups_;
};

// The routing of all devices of the process.
class tPoolOfRoutingPools {
  public:
    // The node, now the pool's. Null with the node deleted after an error; -50150: the device is there
    // already.
    static tRoutingDeviceNode* addDevice(std::unique_ptr<tRoutingDeviceNode> node,
                                         const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    // Gives the node back, also while routing is reserved. Null without an error for an unknown device.
    static std::unique_ptr<tRoutingDeviceNode> removeDevice(const nKvBroker100::tGUID& device,
                                                            nKvDiag100::tStatus2& status);

    // Keeps everybody else off the device's routing. -50103: held already; -88708: no such device.
    static void reserveAll(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    static void releaseAll(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
};

}  // namespace nKvRoute210
