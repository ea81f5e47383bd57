#include "kvrtp/tRunningDevice.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPermanent.h"
#include "kvrtp/hosts.h"

namespace nKvRt120 {

namespace {

using nKvBroker100::createByName;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;
using nKvHostSim::tHostScope;
using nKvRt110::tOperationGuard;

struct tRunningDevices {
    std::mutex mutex;
    std::vector<std::shared_ptr<tRunningDevice>> devices;
};

// Never destroyed: proxies may outlive everything.
tRunningDevices& getRunning() {
    static tPermanent<tRunningDevices> running;
    return *running;
}

}  // namespace

tRunningDevice::tRunningDevice(const tDeviceDrivers& drivers) : drivers_(drivers) {
    drivers_.hostName = nKvRt110::resolveHost(drivers.hostName);
}

std::shared_ptr<tRunningDevice> tRunningDevice::find(const tGUID& deviceGUID, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    tRunningDevices& running = getRunning();
    const std::lock_guard lock(running.mutex);
    for (const auto& device : running.devices)
        if (device->drivers_.guid == deviceGUID)
            return device;
    raise(status, kStatusObjectMissing);
    return nullptr;
}

std::shared_ptr<tRunningDevice> tRunningDevice::withdraw(const tGUID& deviceGUID) {
    tRunningDevices& running = getRunning();
    const std::lock_guard lock(running.mutex);
    const auto found = std::find_if(running.devices.begin(), running.devices.end(),
                                    [&](const auto& device) { return device->drivers_.guid == deviceGUID; });
    if (found == running.devices.end())
        return nullptr;
    auto device = std::move(*found);
    running.devices.erase(found);
    return device;
}

bool tRunningDevice::standsOnHost(const std::string& hostName) {
    tRunningDevices& running = getRunning();
    const std::lock_guard lock(running.mutex);
    return std::any_of(running.devices.begin(), running.devices.end(),
                       [&](const auto& device) { return device->drivers_.hostName == hostName; });
}

// Proxies find the device at once and wait until it is initialized.
void tRunningDevice::start(std::shared_ptr<tRunningDevice> device, tStatus2& status) {
    const tDeviceDrivers& drivers = device->drivers_;
    const tHostScope there(drivers.hostName);
    std::unique_ptr<nKvRt100::iDriverInitializer> initializer;
    if (!drivers.driverClassName.empty())
        device->driver_ = createByName<nKvRt100::iDriver>(drivers.driverClassName, &status.code);
    if (!drivers.initializerClassName.empty())
        initializer = createByName<nKvRt100::iDriverInitializer>(drivers.initializerClassName, &status.code);
    if (status.code < 0)
        return;

    const tOperationGuard operation(device->lock_);
    {
        tRunningDevices& running = getRunning();
        const std::lock_guard lock(running.mutex);
        if (!tryAllocate(&status.code, [&] { running.devices.push_back(device); }))
            return;
    }
    if (device->driver_ != nullptr)
        device->driver_->initialize(drivers.guid, drivers.deviceID, status);
    if (initializer != nullptr && status.code >= 0) {
        tDriverProxy proxy(drivers.guid, status);
        initializer->initialize(proxy, status);
    }
}

// The driver's destructor ends the tasks on the device; it runs without the lock, which their threads may
// want.
void tRunningDevice::stop(tStatus2& status) {
    std::unique_ptr<nKvRt100::iDriver> driver;
    {
        const tOperationGuard operation(lock_);
        driver = std::move(driver_);
    }
    const tHostScope there(drivers_.hostName);
    tStatus2 own;
    nKvBroker100::deleteBrokerObject(driver.release(), &own.code);
    status.mergeStatus(own);
}

void tRunningDevice::control(u32 code, nKvRt100::iControlParameterBlock* in,
                             nKvRt100::iControlParameterBlock* out, tStatus2& status) {
    const tOperationGuard operation(lock_);
    if (driver_ == nullptr) {
        raise(status, kStatusObjectMissing);
        return;
    }
    nKvRt110::tReceivedBlocks blocks(drivers_.hostName, in, out, status);
    const tHostScope there(drivers_.hostName);
    if (status.code >= 0)
        driver_->control(code, blocks.getIn(), blocks.getOut(), status);
}

}  // namespace nKvRt120
