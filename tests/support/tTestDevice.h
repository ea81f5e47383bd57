#pragma once

#include <gtest/gtest.h>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iBus.h"
#include "kvhostp/iDeviceTree.h"

// A running device with its bus and the window over its registers. Behind it stands a simulated board or,
// without one, plain memory. At the end nothing that a test took may be left.
class tTestDevice {
  public:
    static constexpr u32 kID = 7;

    explicit tTestDevice(nKvHostSim::tSimulatedBoard* board = nullptr) {
        i32 code = 0;
        nKvHostSim::addDevice({.id = kID, .board = board}, &code);
        nKvHostSim::startDevice(kID, &code);
        node_ = iDeviceTree::getDeviceTree()->findNode(kID, &code);
        bus_ = node_->getBus(&code);
        window_ = bus_->mapWindow(0, 0, 0, 0, &code);
        EXPECT_EQ(code, 0);
    }
    ~tTestDevice() {
        bus_->unmapWindow(window_, nullptr);
        node_->releaseBus(bus_, nullptr);
        EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u) << "left behind";
    }
    tTestDevice(const tTestDevice&) = delete;
    tTestDevice& operator=(const tTestDevice&) = delete;

    iDevice* getNode() const { return node_; }
    iBus* getBus() const { return bus_; }
    u32 getWindow() const { return window_; }
    std::uintptr_t getAddress() const { return bus_->getWindowAddress(window_, nullptr); }

  private:
    iDevice* node_ = nullptr;
    iBus* bus_ = nullptr;
    u32 window_ = 0;
};
