#pragma once

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iBus.h"

// A device with plain memory behind its registers, so that only the driver's own share shows.
class tPlainDevice {
  public:
    tPlainDevice() {
        nKvHostSim::addDevice({.id = 1}, nullptr);
        nKvHostSim::startDevice(1, nullptr);
        node = iDeviceTree::getDeviceTree()->findNode(1, nullptr);
        bus = node->getBus(nullptr);
        window = bus->mapWindow(0, 0, 0, 0, nullptr);
        base = bus->getWindowAddress(window, nullptr);
    }
    ~tPlainDevice() {
        bus->unmapWindow(window, nullptr);
        node->releaseBus(bus, nullptr);
        nKvHostSim::removeDevice(1);
    }
    tPlainDevice(const tPlainDevice&) = delete;
    tPlainDevice& operator=(const tPlainDevice&) = delete;

    iDevice* node;
    iBus* bus;
    u32 window;
    std::uintptr_t base;
};
