#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kvbrokerp/externalFields.h"
#include "kvdiagp/status.h"

class iDevice;

namespace nKvRt100 {
class tGUIDIdentifier;
}

namespace nKvRoute210 {

struct tComponentConfigurationNode;

struct tSettingPair {
    u32 id;
    u32 value;
    bool operator==(const tSettingPair&) const = default;
};

// A function block of a board that routes are switched through. A commit or an uncommit hands it all its
// pairs in one call and then flushes it. It must not call this library.
class iRoutableResource {
  public:
    virtual ~iRoutableResource() = default;
    virtual void setRoutingAttribute(u32 id, u32 value, nKvDiag100::tStatus2& status) = 0;
    virtual void setRoutingAttributes(const std::vector<tSettingPair>& pairs,
                                      nKvDiag100::tStatus2& status) = 0;
    virtual void flush(nKvDiag100::tStatus2& status) = 0;  // applies attributes that were only stored so far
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

    void setGeneratorVersion(u32 version) { generatorVersion_ = version; }
    void setTopographyClassName(std::string_view name, nKvDiag100::tStatus2& status);
    void setHwdnDevice(iDevice& device) { device_ = &device; }
    void setVerticesCount(u32 count) { verticesCount_ = count; }
    void setTerminalSetsMask(u32 mask) { terminalSetsMask_ = mask; }
    // Groups come in order from 0.
    void addRoutable2(u32 group, iRoutableResource* routable, const tComponentConfigurationNode* firstNode,
                      u32 nodeCount, u32 reserved0, u32 reserved1, nKvDiag100::tStatus2& status);

    u32 getGeneratorVersion() const { return generatorVersion_; }
    const std::string& getTopographyClassName() const { return topographyClassName_; }
    u32 getVerticesCount() const { return verticesCount_; }
    u32 getTerminalSetsMask() const { return terminalSetsMask_; }
    const std::vector<tGroup>& getGroups() const { return groups_; }

  private:
    u32 generatorVersion_ = 0;
    std::string topographyClassName_;
    iDevice* device_ = nullptr;
    u32 verticesCount_ = 0;
    u32 terminalSetsMask_ = 0;
    std::vector<tGroup> groups_;
};

// Signal modifiers.
inline constexpr u32 kSignalUnchanged = 0, kSignalInverted = 2;

// Between two terminals of one device, by their local names.
struct tRoute {
    std::string source, destination;
    u32 modifiers = kSignalUnchanged;

    bool operator==(const tRoute&) const = default;
    static auto listFields(auto& r) { return nKvBroker100::fields(r.source, r.destination, r.modifiers); }
};

// The routing of all devices of the process. kStatusResourceGone: no such device; kStatusNoSuchTerminal: it
// has no such terminal; kStatusHeldByOther: somebody else holds what is asked for.
class tPoolOfRoutingPools {
  public:
    // Takes over the node of a device and answers it. After an error the node is deleted and the answer is
    // null; kStatusInconsistent: the device is there already, or the node does not fit its topography.
    static tRoutingDeviceNode* addDevice(std::unique_ptr<tRoutingDeviceNode> node,
                                         const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    // Gives the node back; null without an error for an unknown device. What was reserved is dead from then
    // on: its commit gives kStatusResourceGone, its uncommit and release do nothing.
    static std::unique_ptr<tRoutingDeviceNode> removeDevice(const nKvBroker100::tGUID& device,
                                                            nKvDiag100::tStatus2& status);

    // Keeps everybody else off the device's routing.
    static void reserveAll(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    static void releaseAll(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);

    // Takes a terminal for static use: no route may begin or end there meanwhile.
    static void reserveTerminal(const nKvRt100::tGUIDIdentifier& device, std::u16string_view name,
                                nKvDiag100::tStatus2& status);
    static void releaseTerminal(const nKvRt100::tGUIDIdentifier& device, std::u16string_view name,
                                nKvDiag100::tStatus2& status);

    // Whether the board has the paths, free or not (kStatusNoRoute).
    static void checkRoutes(const nKvBroker100::tGUID& device, const std::vector<tRoute>& routes,
                            nKvDiag100::tStatus2& status);
    // Takes all routes and terminals, or none and answers 0.
    static u32 reserveRoutes(const nKvBroker100::tGUID& device, const std::vector<tRoute>& routes,
                             const std::vector<std::string>& terminals, nKvDiag100::tStatus2& status);
    // Both repeat harmlessly. A commit that fails takes back what it wrote; the routes stay reserved.
    static void commitRoutes(u32 reservation, nKvDiag100::tStatus2& status);
    static void uncommitRoutes(u32 reservation, nKvDiag100::tStatus2& status);
    static void releaseRoutes(u32 reservation, nKvDiag100::tStatus2& status);  // uncommits first; accepts 0
};

}  // namespace nKvRoute210
