/*
 * Compares what a capabilities object tells of simulated boards with known numbers: ports, flags,
 * counter width, channel names and the codes for what is refused. A rig runs one board model,
 * opens that device's object in the configuration storage and initializes a new capabilities
 * object from it, and the tests then query through that object. The refusals are asked of an
 * object that was never initialized. The unknown product is added to the simulated devices by
 * hand, without a rig.
 */
#include "kvpwrupp/deviceCapabilities.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

using nKvPwrupX000::iPwrupXDeviceCapabilities;
using tPorts = std::vector<std::tuple<u32, std::u16string, u32>>;

std::unique_ptr<iPwrupXDeviceCapabilities> makeCapabilities() {
    return nKvBroker100::createByName<iPwrupXDeviceCapabilities>("nSylR100::tPwrupXDeviceCapabilities",
                                                                 nullptr);
}

// The raw pointer is adopted at once, so callers hold the storage through the smart pointer alone
// and need no release of their own.
IkelmObjectEZPtr openStorage() {
    IkelmObject* storage = nullptr;
    kelmGetConfiguration(nullptr, 0, &storage);
    return IkelmObjectEZPtr::adopt(storage);
}

// The count is read by changing it: the added reference is given back at once, and what the
// release returns is taken as the number of references held before. An empty pointer must not be
// passed, as it is dereferenced.
u32 countReferences(const IkelmObjectEZPtr& object) {
    object.get()->addReference();
    return object.get()->release();
}

// The base class and the capabilities member are both built before the constructor's body runs, so
// device and capabilities can be used there. The storage is a temporary that lives until
// initialize has returned.
struct tPowerupRig : tTaskRig {
    explicit tPowerupRig(std::string_view model) : tTaskRig(model) {
        capabilities->initialize(nullptr, openStorage().openObject(device.getGUID(), status), status);
    }
    // Flattens the ports into tuples, which gtest can compare with the table's rows as whole
    // lists.
    tPorts listPorts() {
        tPorts ports;
        for (const nKvPwrupX000::tPortCaps& port : capabilities->getPortCapsList(status))
            ports.emplace_back(port.number, port.name.str(), port.lineMask);
        return ports;
    }

    const std::unique_ptr<iPwrupXDeviceCapabilities> capabilities = makeCapabilities();
};

TEST(PowerupCapabilities, TellTheBoard) {
    // The masks give the lines of a port: 0xFF is 8 lines, 0x3F is 6, 0xF is 4. So R754 has 8 + 16
    // lines and R740 has a single port of 8.
    const struct {
        const char* model;
        tPorts ports;
        u32 flagA, flagB, counterBits;
    } boards[] = {{"R754", {{0, u"port0", 0xFF}, {1, u"port1", 0xFFFF}}, 1, 0, 32},
                  {"R784", {{0, u"port0", 0x3F}, {1, u"port1", 0xF}}, 0, 1, 32},
                  {"R740", {{0, u"port0", 0xFF}}, 0, 1, 24}};
    for (const auto& board : boards) {
        SCOPED_TRACE(board.model);
        tPowerupRig rig(board.model);
        iPwrupXDeviceCapabilities& capabilities = *rig.capabilities;
        EXPECT_EQ(rig.listPorts(), board.ports);
        EXPECT_EQ(capabilities.getCapabilityFlagA(rig.status), board.flagA);
        EXPECT_EQ(capabilities.getCapabilityFlagB(rig.status), board.flagB);
        EXPECT_EQ(capabilities.getCounterListValue(rig.status), board.counterBits);
        EXPECT_EQ(capabilities.getCounterValue(rig.status), 900.0);
        EXPECT_EQ(capabilities.getProductNumber(rig.status), rig.device.getDescriptor().productID);
        EXPECT_EQ(capabilities.getDeviceGUID(rig.status), rig.device.getGUID());
        EXPECT_EQ(capabilities.getDeviceName(rig.status).str(), u"Dev1");

        // The attribute reached by number must agree with getCounterListValue above.
        nKvValue100::tValue<u32> bits;
        capabilities.getDeviceAttribute(0x234C, {}, bits, rig.status);
        EXPECT_EQ(bits.value, board.counterBits);
    }
}

TEST(PowerupCapabilities, GoByTheBoardsOwnNumbers) {
    tPowerupRig rig("R754");
    iPwrupXDeviceCapabilities& capabilities = *rig.capabilities;
    // R754 has 24 lines, and three names for whole ports bring the list to 27.
    EXPECT_EQ(capabilities.getPhysicalChannelWithPortList(rig.status).size(), 27u);
    for (const auto& [name, mask] : {std::pair{u"PORT2", 0xFF00u}, {u"port2/line1", 0x200u}}) {
        const auto* const channel = capabilities.findPhysicalChannelWithPortByName(name, rig.status);
        ASSERT_NE(channel, nullptr);
        EXPECT_EQ(channel->port, 1u);
        EXPECT_EQ(channel->lineMask, mask);
    }
    EXPECT_EQ(capabilities.findPhysicalChannelWithPortByName(u"ai0", rig.status), nullptr);
    // Port numbers are the board's own, 0 and 1, so 2 finds nothing although a channel is named
    // port2.
    EXPECT_EQ(capabilities.findPortCapsByNumber(2, rig.status), nullptr);
    std::vector<tName> lines;
    capabilities.expandPhysicalChannel(u"port2/line1:2", lines, rig.status);
    EXPECT_EQ(lines, (std::vector<tName>{u"port2/line1", u"port2/line2"}));
}

TEST(PowerupCapabilities, HaveNoExpirationTimer) {
    const auto capabilities = makeCapabilities();
    // Takes a pointer to a member function, so one lambda serves getters of different return
    // types. Each call gets a new status, so that an earlier refusal cannot pass for a later one.
    // The value is checked too, because a refused getter still returns a fixed one.
    const auto expectRefused = [&](auto operation, const auto& value) {
        tStatus2 status;
        EXPECT_EQ((*capabilities.*operation)(status), value);
        EXPECT_EQ(status.code, kStatusNotSupported);
    };
    expectRefused(&iPwrupXDeviceCapabilities::getExpirationTimerCount, 0u);
    expectRefused(&iPwrupXDeviceCapabilities::getExpirationLineCount, 0u);
    expectRefused(&iPwrupXDeviceCapabilities::getExpirationTerminal, "");
    expectRefused(&iPwrupXDeviceCapabilities::getExpirationTimebaseRate, 10e6);
    expectRefused(&iPwrupXDeviceCapabilities::getExpirationMinimumTime, 0.001);
    // 429.4967295 times the rate of 10e6 above is 4294967295, the largest u32.
    expectRefused(&iPwrupXDeviceCapabilities::getExpirationMaximumTime, 429.4967295);
}

TEST(PowerupCapabilities, KeepNothingOfAnUnknownProduct) {
    const nKvBroker100::tGUID guid({7, 7, 7, 7});
    tStatus2 status;
    nKelm100::addDevice({.hostName = u"", .guid = guid, .name = u"Stranger", .productID = 1}, status);
    const IkelmObjectEZPtr storage = openStorage(), device = storage.openObject(guid, status);
    // Counted before initialize, so that a reference kept by the refused object would show as a
    // difference afterwards.
    const std::pair before{countReferences(storage), countReferences(device)};

    const auto capabilities = makeCapabilities();
    capabilities->initialize(nullptr, device, status);
    // The exchange takes the error out of status, so the queries below start with a clean one.
    EXPECT_EQ(std::exchange(status, {}).code, kStatusProductNotSupported);
    EXPECT_EQ(std::pair(countReferences(storage), countReferences(device)), before);
    EXPECT_TRUE(capabilities->getDeviceName(status).empty());
    EXPECT_EQ(capabilities->getCapabilityFlagB(status), 1u);

    // No object at all is told apart from an object with an unknown product.
    capabilities->initialize(nullptr, {}, status);
    EXPECT_EQ(status.code, kStatusObjectMissing);
    nKelm100::removeDevice(guid, status);
}

}  // namespace
}  // namespace nTest
