/*
 * Keeps one routing pool for each device in a list shared by the whole process, and forwards
 * reservations and commits to the right pool. Each call on the pools builds a tLockedPools, which
 * holds the process-wide lock until the call returns. Calls by device look the pool up by its
 * GUID; commit, uncommit and release search for the pool that holds the reservation handle. Calls
 * that need a device report a missing one, while those that undo something pass over it in
 * silence.
 */
#include "kvroute2p/routing.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iSync.h"
#include "kvhostp/tPermanent.h"
#include "kvroute2p/routeReports.h"
#include "kvroute2p/tRoutingPool.h"
#include "kvrtp/identifiers.h"

namespace nKvRoute210 {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using nKvRt100::tGUIDIdentifier;

namespace {

// The pools of the process, locked for as long as this lives.
class tLockedPools {
  public:
    std::vector<std::unique_ptr<tRoutingPool>>& getAll() { return shared_.pools; }

    tRoutingPool* find(const tGUID& device) {
        return findIf([&](const tRoutingPool& pool) { return pool.getDevice() == device; });
    }
    tRoutingPool* findHolder(u32 reservation) {
        return findIf([&](const tRoutingPool& pool) { return pool.holds(reservation); });
    }
    // Null after an error.
    tRoutingPool* need(const tGUID& device, tStatus2& status) {
        // With an error already in the status the search is skipped, and raiseAboutTerminals below
        // leaves that first error as it is.
        tRoutingPool* const pool = status.code >= 0 ? find(device) : nullptr;
        if (pool == nullptr)
            raiseAboutTerminals(status, kStatusResourceGone, device, {});
        return pool;
    }

    // Handles outlive their devices, so none is given twice.
    u32 makeHandle() { return ++shared_.lastHandle != 0 ? shared_.lastHandle : ++shared_.lastHandle; }

  private:
    struct tShared {
        const tSyncPointer lock{syncOpen({.kind = kSyncLock}, nullptr)};  // held while routables wait
        std::vector<std::unique_ptr<tRoutingPool>> pools;
        // The last handle given. After 0xFFFFFFFF the increment wraps to 0, and makeHandle steps
        // on to 1, because reserveRoutes returns 0 for a failure.
        u32 lastHandle = 0;
    };

    // Never destroyed: drivers withdraw their devices as late as the end of the process.
    static tShared& getShared() {
        static tPermanent<tShared> shared;
        return *shared;
    }
    // Created when the library is loaded, so that no start of a device has to find memory for it.
    static inline const tShared& sharedFromLoad_ = getShared();

    template <class Predicate>
    tRoutingPool* findIf(Predicate isWanted) {
        // The pointer found is good only while the lock is held, since removeDevice may erase the
        // pool afterwards.
        const auto found = std::ranges::find_if(shared_.pools, [&](auto& pool) { return isWanted(*pool); });
        return found != shared_.pools.end() ? found->get() : nullptr;
    }

    // Must stay declared before guard_, which is initialized from its lock.
    tShared& shared_ = getShared();
    const tSyncGuard guard_{shared_.lock.get(), kWaitForever, nullptr};
};

}  // namespace

void tRoutingDeviceNode::setTopographyClassName(std::string_view name, tStatus2& status) {
    // A lack of memory ends up in the status instead of leaving as an exception.
    tryAllocate(&status.code, [&] { topographyClassName_ = name; });
}

void tRoutingDeviceNode::addRoutable2(u32 group, iRoutableResource* routable,
                                      const tComponentConfigurationNode* firstNode, u32 nodeCount, u32, u32,
                                      tStatus2& status) {
    // Groups must come in order without gaps, because a group's number is its index: with two
    // stored, only group 2 is accepted.
    if (group != groups_.size())
        raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] { groups_.push_back({routable, firstNode, nodeCount}); });
}

tRoutingDeviceNode* tPoolOfRoutingPools::addDevice(std::unique_ptr<tRoutingDeviceNode> node,
                                                   const tGUID& device, tStatus2& status) {
    if (node == nullptr)
        raise(status, kStatusInconsistent);
    // Taken before the move below, which leaves node empty; the pool owns the object from then on.
    tRoutingDeviceNode* const added = node.get();
    // Built before the lock is taken, so other devices don't wait for it. As it is declared before
    // the lock holder, a pool that is turned down is also destroyed after the lock is released.
    auto pool = tryMake<tRoutingPool>(&status.code, device, std::move(node), status);
    tLockedPools pools;
    // A device can have only one pool, since find returns the first match and would never reach a
    // second.
    if (pools.find(device) != nullptr)
        raise(status, kStatusInconsistent);
    return tryAllocate(&status.code, [&] { pools.getAll().push_back(std::move(pool)); }) ? added : nullptr;
}

std::unique_ptr<tRoutingDeviceNode> tPoolOfRoutingPools::removeDevice(const tGUID& device, tStatus2&) {
    tLockedPools pools;
    tRoutingPool* const pool = pools.find(device);
    if (pool == nullptr)
        return nullptr;
    // The node has to leave the pool before the pool is erased, so that it survives and goes back
    // to the caller. An unknown device gives null and no error.
    std::unique_ptr<tRoutingDeviceNode> node = pool->takeNode();
    std::erase_if(pools.getAll(), [&](const auto& each) { return each.get() == pool; });
    return node;
}

void tPoolOfRoutingPools::reserveAll(const tGUID& device, tStatus2& status) {
    tLockedPools pools;
    if (tRoutingPool* const pool = pools.need(device, status))
        pool->reserveAll(status);
}

void tPoolOfRoutingPools::releaseAll(const tGUID& device, tStatus2&) {
    tLockedPools pools;
    // Uses find and not need: with the device gone there is nothing left to release, so this is no
    // error.
    if (tRoutingPool* const pool = pools.find(device))
        pool->releaseAll();
}

void tPoolOfRoutingPools::reserveTerminal(const tGUIDIdentifier& device, std::u16string_view name,
                                          tStatus2& status) {
    tLockedPools pools;
    if (tRoutingPool* const pool = pools.need(device.getGUID(), status))
        pool->reserveTerminal(name, status);
}

void tPoolOfRoutingPools::releaseTerminal(const tGUIDIdentifier& device, std::u16string_view name,
                                          tStatus2&) {
    tLockedPools pools;
    if (tRoutingPool* const pool = pools.find(device.getGUID()))
        pool->releaseTerminal(name);
}

void tPoolOfRoutingPools::checkRoutes(const tGUID& device, const std::vector<tRoute>& routes,
                                      tStatus2& status) {
    tLockedPools pools;
    if (const tRoutingPool* const pool = pools.need(device, status)) {
        for (const tRoute& route : routes)
            pool->check(route, status);
    }
}

u32 tPoolOfRoutingPools::reserveRoutes(const tGUID& device, const std::vector<tRoute>& routes,
                                       const std::vector<std::string>& terminals, tStatus2& status) {
    tLockedPools pools;
    // Made before the pool is looked up, so a failed call uses up a number as well. That does no
    // harm, as handles need only be distinct.
    const u32 reservation = pools.makeHandle();
    if (tRoutingPool* const pool = pools.need(device, status))
        pool->reserve(reservation, routes, terminals, status);
    // The caller sees 0 on any failure, including an error it passed in.
    return status.code >= 0 ? reservation : 0;
}

void tPoolOfRoutingPools::commitRoutes(u32 reservation, tStatus2& status) {
    tLockedPools pools;
    // The handle alone leads to the pool. If the device has been removed, no pool holds it, and a
    // commit must say so because the routes can't be made.
    if (tRoutingPool* const pool = pools.findHolder(reservation))
        pool->commit(reservation, status);
    else
        raise(status, kStatusResourceGone);
}

void tPoolOfRoutingPools::uncommitRoutes(u32 reservation, tStatus2& status) {
    tLockedPools pools;
    // Unlike commitRoutes, a handle that no pool holds is passed over, so a task can still clean
    // up after its device has gone.
    if (tRoutingPool* const pool = pools.findHolder(reservation))
        pool->uncommit(reservation, status);
}

void tPoolOfRoutingPools::releaseRoutes(u32 reservation, tStatus2& status) {
    tLockedPools pools;
    if (tRoutingPool* const pool = pools.findHolder(reservation))
        pool->release(reservation, status);
}

}  // namespace nKvRoute210
