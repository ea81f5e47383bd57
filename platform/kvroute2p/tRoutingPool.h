#pragma once

#include <map>
#include <optional>

#include "kvroute2p/routing.h"
#include "kvroute2p/topography.h"

namespace nKvRoute210 {

// The routing of one device: finds paths in its topography, keeps who holds what, and switches the routables.
// Used under the lock of tPoolOfRoutingPools, whose operations these are. Giving back allocates nothing.
class tRoutingPool {
  public:
    tRoutingPool(const nKvBroker100::tGUID& device, std::unique_ptr<tRoutingDeviceNode> node,
                 nKvDiag100::tStatus2& status);
    ~tRoutingPool();

    const nKvBroker100::tGUID& getDevice() const { return device_; }
    std::unique_ptr<tRoutingDeviceNode> takeNode() { return std::move(node_); }

    void reserveAll(nKvDiag100::tStatus2& status);
    void releaseAll() { isReservedWhole_ = false; }
    void reserveTerminal(std::u16string_view name, nKvDiag100::tStatus2& status);
    void releaseTerminal(std::u16string_view name);

    void check(const tRoute& route, nKvDiag100::tStatus2& status) const;
    void reserve(u32 handle, const std::vector<tRoute>& routes, const std::vector<std::string>& terminals,
                 nKvDiag100::tStatus2& status);
    bool holds(u32 handle) const { return reservations_.contains(handle); }
    void commit(u32 handle, nKvDiag100::tStatus2& status);
    void uncommit(u32 handle, nKvDiag100::tStatus2& status);
    void release(u32 handle, nKvDiag100::tStatus2& status);

  private:
    struct tClaim {
        u16 node;
        u32 value;
    };
    struct tPath {
        u16 source, destination;
        std::vector<tClaim> claims;  // along the path, select before option
    };
    struct tReservation {
        std::vector<tPath> paths;
        std::vector<u16> terminals;
        bool isCommitted = false;
    };
    struct tNodeState {
        const tComponentConfigurationNode* configuration;
        u32 group;
        u32 value = 0;    // while it has holders
        u32 holders = 0;  // claims that are reserved
        u32 writers = 0;  // claims that are committed
    };
    struct tTerminalState {
        enum tUse : u8 { kForRoutes, kStatic, kKeptByTask };
        tUse use = kForRoutes;
        u32 routes = 0;  // that begin or end here
    };
    enum class tSearch { kWholeBoard, kWhatIsFree };

    void openTopography(nKvDiag100::tStatus2& status);
    bool fitsTopography() const;

    bool exists(u16 terminal) const;
    template <class Name>
    std::optional<u16> findTerminal(const Name& name) const;
    bool isFree(const tClaim& claim) const;
    std::optional<tPath> search(u16 source, u16 destination, bool isInverted, tSearch among) const;
    std::optional<tPath> findPath(const tRoute& route, tSearch among, nKvDiag100::tStatus2& status) const;
    void report(i32 code, const tRoute& route, nKvDiag100::tStatus2& status) const;

    std::optional<u16> takeTerminal(std::u16string_view name, tTerminalState::tUse use,
                                    nKvDiag100::tStatus2& status);
    void takeRoute(const tRoute& route, tReservation& reservation, nKvDiag100::tStatus2& status);
    void takeBack(const tReservation& reservation, u32 groupCount, nKvDiag100::tStatus2& status);
    void stage(const tNodeState& node, u32 value);
    void sendStaged(u32 group, nKvDiag100::tStatus2& status);

    const nKvBroker100::tGUID device_;
    std::unique_ptr<tRoutingDeviceNode> node_;
    std::unique_ptr<nKvRoute230::iReferenceCountingTopography> topography_;  // set while a reference is held
    const tTopographyInformation* information_ = nullptr;

    std::vector<tNodeState> nodes_;
    std::vector<tTerminalState> terminals_;
    std::map<u32, tReservation> reservations_;
    bool isReservedWhole_ = false;
    std::vector<tSettingPair> staged_;  // has room for all nodes
};

}  // namespace nKvRoute210
