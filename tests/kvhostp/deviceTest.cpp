/*
 * Drives the simulated device tree and physical memory. Devices are added by number, found through
 * the one tree of the process and removed again before a test ends, since other tests use the same
 * numbers. Observers hear of starts and stops, and removeDevice returns how much was still held.
 * The memory test checks which physical addresses lead back to a block.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <string>
#include <vector>

#include "busCallbacks.h"
#include "kvhostp/deviceRecord.h"
#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvhostp/tMemBlockReferenceBase.h"
#include "support/tWorker.h"

namespace {

using namespace nKvHost170::nDeviceEvents;
using nKvHostSim::addDevice, nKvHostSim::removeDevice, nKvHostSim::startDevice, nKvHostSim::stopDevice;

TEST(Device, TellsWhatItIs) {
    const tHostGUID guid = generateGUID(nullptr);
    i32 code = 0;
    addDevice({.id = 1, .productID = 0x7123, .kindTag = kTagSimulated, .guid = guid, .hasBus = false}, &code);
    addDevice({.id = 2, .parentID = 1, .deviceClass = tDeviceClassFilter("qad ")}, &code);
    addDevice({.id = 3, .parentID = 1, .deviceClass = tDeviceClassFilter("chas")}, &code);
    EXPECT_EQ(code, 0);
    // The number 3 is taken, so this is refused and the tree stays at three devices.
    addDevice({.id = 3}, &code);
    EXPECT_EQ(code, kStatusInconsistent);

    code = 0;
    iDeviceTree& tree = *iDeviceTree::getDeviceTree();
    iDevice& device = *tree.findNode(1, &code);
    EXPECT_EQ(device.getAttribute(0, &code), 1u);
    EXPECT_EQ(device.getAttribute(2, &code), 0x7123u);
    EXPECT_EQ(device.getTag(1, &code), kTagPCI);
    EXPECT_EQ(device.getTag(2, &code), kTagSimulated);
    EXPECT_EQ(device.getBus(&code), nullptr);
    const std::vector<u8> identity = device.getBuffer(0x4944, &code);
    ASSERT_EQ(identity.size(), 24u);
    // The GUID sits behind the first 8 of the 24 bytes.
    EXPECT_EQ(std::memcmp(identity.data() + 8, &guid, sizeof guid), 0);

    EXPECT_EQ(tree.getNodes(&code).size(), 3u);
    EXPECT_EQ(tree.getRelatedNodes(4, device, {}, &code).size(), 2u);
    // The empty filter above lets both children of device 1 through; this one leaves device 2.
    const auto related = tree.getRelatedNodes(4, device, tDeviceClassFilter("qad "), &code);
    EXPECT_EQ(related, std::vector<iDevice*>{tree.findNode(2, &code)});
    EXPECT_EQ(code, 0);
    // An unknown attribute answers with all bits set, so a caller needs the code to tell this from
    // a value.
    EXPECT_EQ(device.getAttribute(7, &code), 0xFFFFFFFFu);
    EXPECT_EQ(code, kStatusInconsistent);

    // 4 was never added; removing it gives 0 like a device that held nothing.
    for (const u32 id : {1, 2, 3, 4})
        EXPECT_EQ(removeDevice(id), 0u);
    code = 0;
    EXPECT_EQ(tree.findNode(1, &code), nullptr);
    EXPECT_EQ(code, kStatusNoSuchDevice);
    nKvHostSim::setDeviceTreePresent(false);
    EXPECT_EQ(iDeviceTree::getDeviceTree(), nullptr);
    nKvHostSim::setDeviceTreePresent(true);
}

struct tLogbook : iObserverDeviceStarted, iObserverDeviceStopped {
    u32 handleDeviceStarted(iDevice& device, i32*) override {
        text += " +" + std::to_string(device.getAttribute(0, nullptr));
        // Leaves from inside its own callback, so the tree has to bear a change of its observers
        // while it is reporting.
        if (leaves)
            iDeviceTree::getDeviceTree()->unregisterObserver({.started = this}, nullptr);
        return 0;
    }
    void handleDeviceStopped(iDevice& device, i32*) override {
        text += " -" + std::to_string(device.getAttribute(0, nullptr));
    }
    std::string text;
    bool leaves = false;
};

TEST(Device, StartsAndStopsAreReported) {
    iDeviceTree& tree = *iDeviceTree::getDeviceTree();
    addDevice({.id = 1}, nullptr);
    addDevice({.id = 2, .deviceClass = tDeviceClassFilter("qad ")}, nullptr);
    startDevice(1, nullptr);
    startDevice(1, nullptr);

    tLogbook all, some, once;
    once.leaves = true;
    const std::vector<tRegistration> registrations = {
        {.started = &all},
        {.stopped = &all},
        {.filter = tDeviceClassFilter("qad "), .started = &some},
        {.started = &once}};
    // Device 1 runs already, so registering reports it at once, and a single time although it was
    // started twice.
    tree.registerObservers(registrations, nullptr);
    startDevice(2, nullptr);
    stopDevice(1, nullptr);
    stopDevice(1, nullptr);
    removeDevice(2);
    for (const tRegistration& registration : registrations)
        tree.unregisterObserver(registration, nullptr);
    removeDevice(1);
    // The -2 comes from removing device 2 while it runs; the second stop of device 1 adds nothing.
    // once left after +1 and so misses +2.
    EXPECT_EQ(all.text, " +1 +2 -1 -2");
    EXPECT_EQ(some.text, " +2");
    EXPECT_EQ(once.text, " +1");

    i32 code = 0;
    // A registration may name started or stopped, not both.
    tree.registerObservers({{.started = &all}, {.started = &all, .stopped = &all}}, &code);
    EXPECT_EQ(code, kStatusInconsistent);
    code = 0;
    startDevice(9, &code);
    EXPECT_EQ(code, kStatusNoSuchDevice);
}

// The one removes what the other is starting.
TEST(Device, ADeviceGoesOnlyWhenItsEventsAreReported) {
    struct tReader : iObserverDeviceStarted {
        u32 handleDeviceStarted(iDevice& device, i32*) override {
            // Reads the device during the report, so removeDevice in the other thread has to wait
            // until this returns.
            return started += device.getAttribute(0, nullptr);
        }
        u32 started = 0;
    } reader;
    iDeviceTree& tree = *iDeviceTree::getDeviceTree();
    tree.registerObservers({{.started = &reader}}, nullptr);
    {
        std::atomic<bool> isOver = false;
        tWorker starter([&] {
            while (!isOver)
                startDevice(1, nullptr);
        });
        for (u32 round = 0; round < 20000; ++round) {
            addDevice({.id = 1}, nullptr);
            removeDevice(1);
        }
        // Must be set before the block closes, or starter would never leave its loop.
        isOver = true;
    }
    tree.unregisterObserver({.started = &reader}, nullptr);
}

TEST(Device, RemovalCountsWhatWasLeft) {
    nKvHostSim::tRegisterFile board;
    for (nKvHostSim::tSimulatedBoard* behind : {static_cast<nKvHostSim::tSimulatedBoard*>(&board), {}}) {
        addDevice({.id = 1, .board = behind}, nullptr);
        iBus& bus = *iDeviceTree::getDeviceTree()->findNode(1, nullptr)->getBus(nullptr);
        // Outlives the removal below, which finds the interrupt still attached.
        tResolver primary([] { return 0; });
        bus.attachInterrupt(1, primary, nullptr, nullptr);
        bus.acquireDMAChannel(0, 0, nullptr);
        bus.mapWindow(0, 0, 0, 0, nullptr);
        bus.mapWindow(0, 0, 0, 0, nullptr);
        // Nothing is given back first. The count is 5 with a board behind the bus and also with a
        // null one.
        EXPECT_EQ(removeDevice(1), 5u);
    }
}

TEST(MemoryBlock, PhysicalAddressesResolveOnlyInsideALiveBlock) {
    struct tProbe : nKvHostSim::tRegisterFile {
        using tSimulatedBoard::getPhysicalMemory;
    };
    tMemBlockReferenceBase first, second, unreachable;
    first.allocate(5000, 0x20, 4096, nullptr);
    second.allocate(100, 0x20, 0, nullptr);
    unreachable.allocate(100, 0, 0, nullptr);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(first.getPointer()) % 4096, 0u);
    // Allocated without 0x20, the block has no physical address, which shows as 0.
    EXPECT_EQ(unreachable.getPhysicalAddress(0), 0u);
    const u32 address = first.getPhysicalAddress(0);
    u8* const memory = static_cast<u8*>(first.getPointer());
    EXPECT_GE(address, 0x10000000u);
    EXPECT_EQ(first.getPhysicalAddress(4999), address + 4999);
    EXPECT_EQ(tProbe::getPhysicalMemory(address + 10, 4990), memory + 10);
    // The range has to fit whole: 10 + 4990 = 5000 ends with the block, 10 + 4991 is one byte too
    // far.
    EXPECT_EQ(tProbe::getPhysicalMemory(address + 10, 4991), nullptr);
    EXPECT_EQ(tProbe::getPhysicalMemory(address - 1, 1), nullptr);
    EXPECT_EQ(tProbe::getPhysicalMemory(address + 5000, 1), nullptr);
    EXPECT_EQ(tProbe::getPhysicalMemory(second.getPhysicalAddress(0), 100), second.getPointer());

    i32 code = 0;
    const std::vector<u8> text(101, 'x');
    second.copy(text.data(), 101, &code);
    EXPECT_EQ(code, kStatusInconsistent);
    // A copy that is 1 byte too long writes nothing at all, and the 0 shows that the block started
    // zeroed.
    EXPECT_EQ(*static_cast<u8*>(second.getPointer()), 0u);
    second.copy(text.data(), 100, nullptr);
    EXPECT_EQ(std::memcmp(second.getPointer(), text.data(), 100), 0);

    first.free(nullptr);
    // A second free changes nothing, and the old address no longer resolves.
    first.free(nullptr);
    EXPECT_EQ(first.getPointer(), nullptr);
    EXPECT_EQ(tProbe::getPhysicalMemory(address, 1), nullptr);
}

}  // namespace
