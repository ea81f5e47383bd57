#include "kvroute2p/routing.h"

#include <gtest/gtest.h>

namespace nKvRoute210 {
namespace {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

constexpr tGUID kDevice({1, 2, 3, 4});

template <class F>
i32 codeOf(F&& call) {
    tStatus2 status;
    call(status);
    return status.code;
}

TEST(tPoolOfRoutingPools, HoldsADevicesRoutingForOneUserAndForgetsItWithTheDevice) {
    const auto reserve = [](tStatus2& status) { tPoolOfRoutingPools::reserveAll(kDevice, status); };
    const auto release = [](tStatus2& status) { tPoolOfRoutingPools::releaseAll(kDevice, status); };
    tStatus2 status;
    EXPECT_EQ(codeOf(reserve), -88708);
    EXPECT_EQ(codeOf(release), 0);
    EXPECT_EQ(tPoolOfRoutingPools::removeDevice(kDevice, status), nullptr);

    auto node = std::make_unique<tRoutingDeviceNode>();
    tRoutingDeviceNode* const own = node.get();
    EXPECT_EQ(tPoolOfRoutingPools::addDevice(std::move(node), kDevice, status), own);
    EXPECT_EQ(codeOf([](tStatus2& second) {
                  tPoolOfRoutingPools::addDevice(std::make_unique<tRoutingDeviceNode>(), kDevice, second);
              }),
              -50150);

    EXPECT_EQ(codeOf(reserve), 0);
    EXPECT_EQ(codeOf(reserve), -50103);
    EXPECT_EQ(codeOf(release), 0);
    EXPECT_EQ(codeOf(reserve), 0);

    // Reserved or not, it goes, and comes back free.
    status.code = -1;
    node = tPoolOfRoutingPools::removeDevice(kDevice, status);
    EXPECT_EQ(node.get(), own);
    status.clear();
    tPoolOfRoutingPools::addDevice(std::move(node), kDevice, status);
    EXPECT_EQ(codeOf(reserve), 0);
    tPoolOfRoutingPools::removeDevice(kDevice, status);
    EXPECT_EQ(status.code, 0);
}

TEST(tRoutingDeviceNode, TakesItsGroupsInOrder) {
    tRoutingDeviceNode node;
    tStatus2 status;
    node.addRoutable2(0, nullptr, nullptr, 0, 0, 0, status);
    EXPECT_EQ(status.code, 0);
    node.addRoutable2(2, nullptr, nullptr, 0, 0, 0, status);
    EXPECT_EQ(status.code, -50150);
    EXPECT_EQ(node.getGroups().size(), 1u);
}

}  // namespace
}  // namespace nKvRoute210
