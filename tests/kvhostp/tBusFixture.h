/*
 * Gives bus tests a simulated device that is added, started and looked up before its bus is
 * fetched, and two adapters that let a lambda serve as interrupt resolver or atomic operation.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <utility>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iBus.h"

// A running device with its bus; at its end nothing may be left over.
class tTestDevice {
  public:
    explicit tTestDevice(nKvHostSim::tSimulatedBoard* board) {
        nKvHostSim::addDevice({.id = kID, .board = board}, nullptr);
        nKvHostSim::startDevice(kID, nullptr);
        node = iDeviceTree::getDeviceTree()->findNode(kID, nullptr);
        bus = node->getBus(nullptr);
    }
    ~tTestDevice() {
        // The bus goes back before the removal, since removeDevice has to return 0; anything still
        // held makes the test that used the device fail.
        node->releaseBus(bus, nullptr);
        EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u);
    }

    static constexpr u32 kID = 5;
    iDevice* node = nullptr;
    iBus* bus = nullptr;
};

class tResolver : public iBusInterruptResolver {
  public:
    explicit tResolver(std::function<u32()> work) : work_(std::move(work)) {}
    u32 resolve() override { return work_(); }

  private:
    const std::function<u32()> work_;
};

class tOperation : public iBusAtomicOperation {
  public:
    explicit tOperation(std::function<i32()> work) : work_(std::move(work)) {}
    i32 execute() override { return work_(); }

  private:
    const std::function<i32()> work_;
};
