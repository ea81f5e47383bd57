#include "kvroute2p/routing.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iSync.h"

namespace nKvRoute210 {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

struct tRoutingPool {
    tGUID device;
    std::unique_ptr<tRoutingDeviceNode> node;
    bool isReserved = false;
};

struct tPools {
    // Routables wait under it.
    const tSyncPointer lock{syncOpen({.kind = kSyncLock}, nullptr)};
    std::vector<tRoutingPool> pools;

    tRoutingPool* find(const tGUID& device) {
        const auto found = std::ranges::find(pools, device, &tRoutingPool::device);
        return found != pools.end() ? &*found : nullptr;
    }
};

// Never destroyed: drivers withdraw their devices as late as the end of the process.
tPools& getPools() {
    static tPools* const pools = new tPools;
    return *pools;
}

}  // namespace

void tRoutingDeviceNode::setTopographyClassName(std::string_view name, tStatus2& status) {
    tryAllocate(&status.code, [&] { topographyClassName_ = name; });
}

void tRoutingDeviceNode::addRoutable2(u32 group, iRoutableResource* routable,
                                      const tComponentConfigurationNode* firstNode, u32 nodeCount, u32, u32,
                                      tStatus2& status) {
    if (status.code < 0)
        return;
    if (group != groups_.size())
        return raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] { groups_.push_back({routable, firstNode, nodeCount}); });
}

tRoutingDeviceNode* tPoolOfRoutingPools::addDevice(std::unique_ptr<tRoutingDeviceNode> node,
                                                   const tGUID& device, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    tPools& all = getPools();
    const tSyncGuard lock(all.lock.get(), kWaitForever, nullptr);
    if (node == nullptr || all.find(device) != nullptr) {
        raise(status, kStatusInconsistent);
        return nullptr;
    }
    tRoutingDeviceNode* const added = node.get();
    return tryAllocate(&status.code,
                       [&] {
                           all.pools.push_back({device, std::move(node)});
                       })
               ? added
               : nullptr;
}

std::unique_ptr<tRoutingDeviceNode> tPoolOfRoutingPools::removeDevice(const tGUID& device, tStatus2&) {
    tPools& all = getPools();
    const tSyncGuard lock(all.lock.get(), kWaitForever, nullptr);
    tRoutingPool* const pool = all.find(device);
    if (pool == nullptr)
        return nullptr;
    std::unique_ptr<tRoutingDeviceNode> node = std::move(pool->node);
    all.pools.erase(all.pools.begin() + (pool - all.pools.data()));
    return node;
}

void tPoolOfRoutingPools::reserveAll(const tGUID& device, tStatus2& status) {
    if (status.code < 0)
        return;
    tPools& all = getPools();
    const tSyncGuard lock(all.lock.get(), kWaitForever, nullptr);
    tRoutingPool* const pool = all.find(device);
    if (pool == nullptr)
        return raise(status, kStatusResourceGone);
    if (pool->isReserved)
        return raise(status, kStatusHeldByOther);
    pool->isReserved = true;
}

void tPoolOfRoutingPools::releaseAll(const tGUID& device, tStatus2&) {
    tPools& all = getPools();
    const tSyncGuard lock(all.lock.get(), kWaitForever, nullptr);
    if (tRoutingPool* const pool = all.find(device))
        pool->isReserved = false;
}

}  // namespace nKvRoute210
