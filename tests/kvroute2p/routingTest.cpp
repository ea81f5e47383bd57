/*
 * Runs the pool of routing pools on a small handmade topography with two recording routables, and
 * checks which values reach them and in which order. Reserving writes nothing; a commit switches
 * the nodes, and an uncommit or release sets them back to idle. Routes, single terminals and the
 * whole device compete for the same things, but routes may share a node that they set to the same
 * value. The shared status has to be 0 at the end, so expected errors are caught in a status of
 * their own.
 */
#include "kvroute2p/routing.h"

#include <gtest/gtest.h>

#include "kvroute2p/tRouteSupervisor.h"
#include "kvroute2p/topography.h"
#include "kvrtp/identifiers.h"
#include "support/tRecordingRoutable.h"

namespace nKvRoute210 {
namespace {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using tPool = tPoolOfRoutingPools;
using tLog = std::vector<std::string>;

constexpr tGUID kDevice({1, 2, 3, 4});

// A and B reach X over one selector with a polarity, and Y through an internal terminal; X leads on to Y, and
// the terminal of set 1 is absent.
enum : u16 { kA, kB, kX, kY, kInside, kAbsent };
// Attribute and idle value of each node. The logs show attributes in hex, so 10, 11, 20 and 21
// appear as a, b, 14 and 15. The first two nodes belong to the first routable, the rest to the
// second.
constexpr tComponentConfigurationNode kNodes[] = {{10, 0}, {11, 0}, {20, 9}, {21, 0}, {kNoAttribute, 0}};
// A connection gives its source, destination, selecting node and inverting node, the selecting
// value, and the inverting node's plain and inverted values. A to X sets node 0 to 1 and node 1 to
// 0, or to 1 if inverted. A to Inside sets node 2 to 1, and Inside to Y sets node 3 to 5. X leads
// to terminal 6, which is Z, without any node.
const tTopographyInformation kSmallBoard{
    {{"A"}, {"B"}, {"X", 0}, {"Y"}, {"Inside", kAlwaysThere, true}, {"Absent", 1}, {"Z"}},
    {{kA, kX, 0, 1, 1, 0, 1, 0},
     {kB, kX, 0, 1, 2, 0, kCannotInvert, 0},
     {kA, kInside, 2, 4, 1, 0, kCannotInvert, 0},
     {kInside, kY, 3, kNoNode, 5, 0, kCannotInvert, 0},
     {kAbsent, kY, 3, kNoNode, 6, 0, kCannotInvert, 0},
     {kX, 6, kNoNode, kNoNode, 0, 0, kCannotInvert, 0},
     {kB, kInside, 2, 1, 2, 0, 1, 0}},
    {}};

// The count is static, so the fixture can check it without access to the object the pool uses.
struct tSmallTopography final
    : nKvBroker100::tListedObject<tSmallTopography, nKvRoute230::iReferenceCountingTopography> {
    static inline i32 references = 0;
    static auto listFields(auto&) { return nKvBroker100::fields(); }
    const tTopographyInformation* getTopography() const override { return &kSmallBoard; }
    void addReference(tStatus2&) override { ++references; }
    void releaseReference(tStatus2&) override { --references; }
};

// Gives the call a fresh status, so an expected error does not reach the fixture's status and fail
// its destructor.
template <class F>
i32 codeOf(F&& call) {
    tStatus2 status;
    call(status);
    return status.code;
}

class tRoutingTest : public testing::Test {
  protected:
    tRoutingTest() { EXPECT_EQ(add(), 0); }
    ~tRoutingTest() override {
        tPool::removeDevice(kDevice, status);
        EXPECT_EQ(status.code, 0);
        EXPECT_EQ(tSmallTopography::references, 0);
    }

    i32 add(u32 vertices = 7, u32 lastGroupNodes = 3) {
        tStatus2 own;
        auto node = std::make_unique<tRoutingDeviceNode>();
        node->setGeneratorVersion(0x01004012);
        node->setTopographyClassName("tSmallTopography", own);
        node->setVerticesCount(vertices);
        // Mask 1 has only the bit of set 0, to which X belongs. Absent is in set 1 and so is
        // missing.
        node->setTerminalSetsMask(1);
        node->addRoutable2(0, &first, kNodes, 2, 0, 0, own);
        node->addRoutable2(1, &second, kNodes + 2, lastGroupNodes, 0, 0, own);
        tPool::addDevice(std::move(node), kDevice, own);
        return own.code;
    }
    u32 reserve(const std::vector<tRoute>& routes, const std::vector<std::string>& terminals = {}) {
        return tPool::reserveRoutes(kDevice, routes, terminals, status);
    }
    // Only asks whether the routes can be had, and gives them back at once. After a failure the
    // release still runs with the error in own and has to leave that code as it is.
    i32 tryReserve(const std::vector<tRoute>& routes, const std::vector<std::string>& terminals = {}) {
        return codeOf([&](tStatus2& own) {
            tPool::releaseRoutes(tPool::reserveRoutes(kDevice, routes, terminals, own), own);
        });
    }
    i32 reserveTerminal(std::u16string_view name) {
        return codeOf([&](tStatus2& own) { tPool::reserveTerminal(identifier, name, own); });
    }
    i32 reserveAll() {
        return codeOf([](tStatus2& own) { tPool::reserveAll(kDevice, own); });
    }
    tLog takeLog() { return std::exchange(log, {}); }

    // Members are built before the constructor's body calls add, so the class is registered by the
    // time the node needs its topography by name. The log likewise comes before the routables that
    // write to it.
    const nKvBroker100::tClassImplementation registration = KV_CLASS(tSmallTopography);
    const nKvRt100::tGUIDIdentifier identifier{kDevice};
    tLog log;
    tRecordingRoutable first{"first", log}, second{"second", log};
    tStatus2 status;
};

TEST_F(tRoutingTest, TakesOnlyANodeThatFitsItsTopography) {
    // The constructor has already added kDevice, so a second node for it is refused. Removing it
    // twice is no error; the second call just returns null.
    EXPECT_EQ(add(), kStatusInconsistent);
    EXPECT_NE(tPool::removeDevice(kDevice, status), nullptr);
    EXPECT_EQ(tPool::removeDevice(kDevice, status), nullptr);
    // The topography has 7 terminals, not 8. A last group of 2 makes 2 + 2 = 4 nodes, 0 to 3, but
    // a connection uses node 4.
    EXPECT_EQ(add(8), kStatusInconsistent);
    EXPECT_EQ(add(7, 2), kStatusInconsistent);
    EXPECT_EQ(reserveAll(), kStatusResourceGone);
    EXPECT_EQ(
        codeOf([](tStatus2& own) { tRoutingDeviceNode().addRoutable2(1, nullptr, nullptr, 0, 0, 0, own); }),
        kStatusInconsistent);
}

TEST_F(tRoutingTest, SaysWhyThereIsNoPath) {
    // Names match in any case. B to Y can be inverted on the way to Inside, which has an inverting
    // node, while B to X cannot. Inside may carry a path but not be named as an end. X is not
    // internal, so nothing passes through it.
    const std::pair<tRoute, i32> cases[] = {
        {{"a", "x", 2}, 0},
        {{"B", "Y", 2}, 0},
        {{"B", "X", 2}, kStatusNoRoute},
        {{"A", "Z"}, kStatusNoRoute},  // not through X
        {{"X", "A"}, kStatusNoRoute},
        {{"A", "a"}, kStatusRouteToItself},
        {{"A", "Inside"}, kStatusNoSuchTerminal},
        {{"Absent", "Y"}, kStatusNoSuchTerminal},
        {{"", "Y"}, kStatusNoSuchTerminal},
        {{"A", "X", 1}, kStatusInconsistent},
    };
    for (const auto& each : cases)
        EXPECT_EQ(codeOf([&](tStatus2& own) { tPool::checkRoutes(kDevice, {each.first}, own); }), each.second)
            << each.first.source << " to " << each.first.destination;
}

TEST_F(tRoutingTest, SwitchesGroupByGroupAndBackInReverse) {
    // A to Y is listed first but needs nodes of the second group, while A to X needs the first.
    // The log shows that the group number, not the list, sets the order.
    const u32 routes = reserve({{"A", "Y"}, {"A", "X", 2}});
    EXPECT_EQ(takeLog(), tLog());
    tPool::commitRoutes(routes, status);
    // Committing the same routes again writes nothing.
    tPool::commitRoutes(routes, status);
    EXPECT_EQ(takeLog(), (tLog{"first a=1 b=1", "second 14=1 15=5"}));
    // The release has to switch back even if the status already holds an error. Attribute 14
    // returns to its idle value 9, not to 0.
    status.code = -1;
    tPool::releaseRoutes(routes, status);
    EXPECT_EQ(takeLog(), (tLog{"second 15=0 14=9", "first b=0 a=0"}));
    status.clear();
}

TEST_F(tRoutingTest, RoutesShareNodesOfOneValueAndAreTakenAllOrNone) {
    // Both set a to 1 and b to 0 and can share them; the inverted route needs b = 1 and is
    // refused.
    const u32 one = reserve({{"A", "X"}}), other = reserve({{"A", "X"}});
    tPool::commitRoutes(one, status);
    tPool::commitRoutes(other, status);
    EXPECT_EQ(tryReserve({{"A", "X", 2}}), kStatusHeldByOther);
    // B to X needs a = 2 and fails, so A to Y and Z must not stay reserved. The next line shows
    // it: B to Y needs 2 on node 2, where A to Y would hold 1, and it also takes Z.
    EXPECT_EQ(tryReserve({{"A", "Y"}, {"B", "X"}}, {"Z"}), kStatusHeldByOther);
    EXPECT_EQ(tryReserve({{"B", "Y"}}, {"Z"}), 0);
    tPool::releaseRoutes(one, status);
    // One entry for two commits and a release: the second commit found the values in place, and
    // the nodes stay switched while the other route is committed.
    EXPECT_EQ(takeLog(), (tLog{"first a=1 b=0"}));
    tPool::uncommitRoutes(other, status);
    EXPECT_EQ(takeLog(), (tLog{"first b=0 a=0"}));
    // An uncommit sets the nodes idle but keeps the reservation, so B to X has to wait for the
    // release.
    EXPECT_EQ(tryReserve({{"B", "X"}}), kStatusHeldByOther);
    tPool::releaseRoutes(other, status);
    EXPECT_EQ(tryReserve({{"B", "X"}}), 0);
}

TEST_F(tRoutingTest, RoutesTerminalsAndTheWholeDeviceExcludeEachOther) {
    const u32 routes = reserve({{"A", "X"}}, {"Z"});
    // Releasing a terminal that a route holds neither frees it nor reports an error.
    for (const auto name : {u"a", u"X", u"Z"}) {
        tPool::releaseTerminal(identifier, name, status);
        EXPECT_EQ(reserveTerminal(name), kStatusHeldByOther);
    }
    EXPECT_EQ(reserveAll(), kStatusHeldByOther);
    tPool::releaseRoutes(routes, status);

    EXPECT_EQ(reserveTerminal(u"Q"), kStatusNoSuchTerminal);
    EXPECT_EQ(reserveTerminal(u"A"), 0);
    EXPECT_EQ(reserveTerminal(u"A"), kStatusHeldByOther);
    EXPECT_EQ(tryReserve({{"A", "X"}}), kStatusHeldByOther);
    EXPECT_EQ(reserveAll(), kStatusHeldByOther);
    // checkRoutes only looks for a path, so it succeeds although A is held.
    tPool::checkRoutes(kDevice, {{"A", "X"}}, status);
    tPool::releaseTerminal(identifier, u"a", status);

    EXPECT_EQ(reserveAll(), 0);
    EXPECT_EQ(reserveAll(), kStatusHeldByOther);
    EXPECT_EQ(reserveTerminal(u"A"), kStatusHeldByOther);
    EXPECT_EQ(tryReserve({{"A", "X"}}), kStatusHeldByOther);
    tPool::releaseAll(kDevice, status);
    EXPECT_EQ(tryReserve({{"A", "X"}}), 0);
}

TEST_F(tRoutingTest, ACommitThatFailsTakesBackWhatItWrote) {
    const u32 routes = reserve({{"A", "X"}, {"A", "Y"}});
    // The group that fails is set back as well, followed by the one before it. The reservation
    // survives: B to X is still refused, and the same handle can be committed once the failure is
    // gone.
    second.failure = kStatusPLLNotLocked;
    EXPECT_EQ(codeOf([&](tStatus2& own) { tPool::commitRoutes(routes, own); }), kStatusPLLNotLocked);
    EXPECT_EQ(takeLog(), (tLog{"first a=1 b=0", "second 14=1 15=5", "second 15=0 14=9", "first b=0 a=0"}));
    EXPECT_EQ(tryReserve({{"B", "X"}}), kStatusHeldByOther);
    second.failure = 0;
    tPool::commitRoutes(routes, status);
    EXPECT_EQ(takeLog(), (tLog{"first a=1 b=0", "second 14=1 15=5"}));
}

TEST_F(tRoutingTest, ALackOfMemoryLeavesNothingHeld) {
    const std::vector<tRoute> routes{{"A", "X"}, {"A", "Y"}};
    {
        // The limit covers only this block, and the routes are built before it. The later
        // reserveAll would be refused if the failed attempt had kept anything.
        const nKvHostSim::tAllocationLimit none(0);
        EXPECT_EQ(tryReserve(routes), kStatusNoMemory);
    }
    EXPECT_EQ(reserveAll(), 0);
}

TEST_F(tRoutingTest, WhatWasReservedDiesWithItsDevice) {
    const u32 routes = reserve({{"A", "X"}});
    tPool::commitRoutes(routes, status);
    takeLog();
    tPool::removeDevice(kDevice, status);
    EXPECT_EQ(add(), 0);
    const u32 later = reserve({{"B", "X"}});
    // The new reservation has to get another handle, or the old one would act on it. With the old
    // handle a commit reports kStatusResourceGone, while uncommit and release do nothing, so B to
    // X stays held.
    EXPECT_NE(later, routes);
    EXPECT_EQ(codeOf([&](tStatus2& own) { tPool::commitRoutes(routes, own); }), kStatusResourceGone);
    tPool::uncommitRoutes(routes, status);
    tPool::releaseRoutes(routes, status);
    EXPECT_EQ(takeLog(), tLog());
    EXPECT_EQ(tryReserve({{"A", "X"}}), kStatusHeldByOther);
}

TEST_F(tRoutingTest, TheSupervisorFollowsItsBlock) {
    tRouteSettings block;
    block.device = kDevice;
    block.routes = {{"A", "X"}};
    {
        tRouteSupervisor supervisor;
        supervisor.initialize(block, nullptr, status);
        supervisor.reserveResource(status);
        supervisor.control(1, nullptr, nullptr, status);
        EXPECT_EQ(codeOf([&](tStatus2& own) { supervisor.control(2, nullptr, nullptr, own); }),
                  kStatusNotSupported);
        supervisor.deploy(block, status);
        EXPECT_EQ(takeLog(), (tLog{"first a=1 b=0"}));
        // A changed block first sets the old route idle, then switches the new one, so a goes from
        // 1 over 0 to 2. commitCancel sets the nodes idle but keeps the reservation, which ends
        // with the supervisor.
        block.routes = {{"B", "X"}};
        supervisor.deploy(block, status);
        EXPECT_EQ(takeLog(), (tLog{"first b=0 a=0", "first a=2 b=0"}));
        supervisor.commitCancel(status);
        EXPECT_EQ(takeLog(), (tLog{"first b=0 a=0"}));
        EXPECT_EQ(reserveAll(), kStatusHeldByOther);
    }
    EXPECT_EQ(reserveAll(), 0);
}

}  // namespace
}  // namespace nKvRoute210
