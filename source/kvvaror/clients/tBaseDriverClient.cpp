/*
 * Connects an application to one board through a driver proxy and hands out the board's service
 * objects. initialize must come first: it stores the proxy, the simulation flag and the board
 * descriptor, on which the other methods depend. Reset, disable and enable go to the driver as
 * bare control codes, while the calibration manager, the thermometer and the attribute reflector
 * are built or started at their first request. The client keeps ownership of these three, so
 * callers get plain pointers that must not outlive it.
 */
#include "kvvaror/clients/tBaseDriverClient.h"

#include "kvdiagp/statusHelpers.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvaror/calibration/managers/remoting.h"
#include "kvvaror/calibration/managers/tSimulatedCalibrationManager.h"
#include "kvvaror/localHost.h"
#include "kvvaror/version.h"
#include "kvvarorlp/tModuleWide.h"

namespace nSylR100 {

using nKvBroker100::staticGetClass;

void tBaseDriverClient::initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) {
    // The proxy stays in a local until the status is known, so a failed creation leaves the
    // members as they were.
    auto proxy = context.createDriverProxy(status);
    if (status.code < 0)
        return;
    proxy_ = std::move(proxy);
    isSimulated_ = askDriver(*proxy_, kDriverIsSimulated, status) != 0;
    descriptor_ = askBoardDescriptor(*proxy_, status);
}

void tBaseDriverClient::verifyDevice(tStatus2& status) {
    if (descriptor_ == nullptr)
        raise(status, kStatusObjectMissing);
    // isIdentified reads through the descriptor and the proxy, so it runs only after the test
    // above. A simulated device passes without being asked.
    if (status.code >= 0 && !isSimulated_ && !isIdentified(status))
        raise(status, kStatusWrongIdentification);
}

void tBaseDriverClient::reset(tStatus2& status) {
    tellDriver(kDriverRebuild, status);
}

void tBaseDriverClient::disable(tStatus2& status) {
    tellDriver(kDriverRelease, status);
}

void tBaseDriverClient::enable(tStatus2& status) {
    tellDriver(kDriverReclaim, status);
}

// An interface that is not offered here gives null and leaves the status alone, so the caller must
// test the pointer as well as the status.
nKvBroker100::tObject* tBaseDriverClient::queryInterface(const nKvBroker100::tClass& interfaceClass,
                                                         tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (sameClass(interfaceClass, staticGetClass<iDriverClientCompatibilityAdapter>()) ||
        sameClass(interfaceClass, staticGetClass<iCalibrationManagerBroker>()))
        return this;
    if (sameClass(interfaceClass, staticGetClass<nKvCalMgr100::iCalibrationTemperature>()))
        return getThermometer(status);
    if (sameClass(interfaceClass, staticGetClass<nKvRpcServer100::iNetworkVersion>()))
        return nSylRLP100::tModuleWide<tNetworkVersion>::get();
    if (sameClass(interfaceClass, staticGetClass<nKvDevCaps100::iDeviceAttributes>()))
        return getReflector(status);
    return nullptr;
}

nKvCalMgr100::iCalibrationManager* tBaseDriverClient::getCalibrationManager(tStatus2& status) {
    if (descriptor_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return nullptr;
    if (calibrationManager_ != nullptr)
        return calibrationManager_.get();

    const std::string_view className = descriptor_->calRecord->managerName;
    std::string hostName;
    if (!tryAllocate(&status.code, [&] { hostName = proxy_->getHostName(); }))
        return nullptr;
    std::unique_ptr<nKvCalMgr110::iCalibrationManager> manager;
    // Simulation is tested first, so the host of a simulated device does not matter. A real board
    // on this host gets the class named in its calibration record; one on another host gets a
    // remoting manager that is told that name.
    if (isSimulated_) {
        manager = tryMake<tSimulatedCalibrationManager>(&status.code);
    } else if (isLocalHostName(hostName.c_str(), status)) {
        manager = nKvBroker100::createByName<nKvCalMgr110::iCalibrationManager>(className, &status.code);
    } else if (auto remoting = tryMake<tRemotingCalibrationManager>(&status.code)) {
        remoting->setLocalManagerClassName(className, status);
        manager = std::move(remoting);
    }
    // The manager is stored only after it has attached. If a step fails, it is destroyed on
    // return, the member stays null and the next request builds a new one.
    if (manager != nullptr)
        manager->attachToDriver(*proxy_, status);
    if (status.code >= 0)
        calibrationManager_ = std::move(manager);
    return calibrationManager_.get();
}

nKvCalMgr100::iCalibrationTemperature* tBaseDriverClient::getThermometer(tStatus2& status) {
    using enum nSylRLP100::tTemperatureSensorKind;
    if (descriptor_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (thermometer_ != nullptr)
        return thermometer_.get();
    tryAllocate(&status.code, [&] {
        const tCalibrationTarget target{proxy_->getHostName(), proxy_->getDeviceGUID(), descriptor_};
        const nSylRLP100::tTemperatureSensorKind sensor = descriptor_->calRecord->temperatureSensor;
        // A sensor kind that is neither kAD7814 nor kDS1620 falls through to the LM50 class, the
        // only one that is given temperatureScalar_. It gets a plain pointer, and the client
        // remains the owner of the scalar.
        if (sensor == kAD7814)
            thermometer_ = std::make_unique<tAD7814CalibrationTemperature>(target, isSimulated_);
        else if (sensor == kDS1620)
            thermometer_ = std::make_unique<tDS1620CalibrationTemperature>(target, isSimulated_);
        else
            thermometer_ =
                std::make_unique<tLM50CalibrationTemperature>(target, temperatureScalar_.get(), isSimulated_);
    });
    return thermometer_.get();
}

// If the hardware configuration does not open, only the first request gets the error.
tAttributeReflector* tBaseDriverClient::getReflector(tStatus2& status) {
    if (descriptor_ == nullptr)
        raise(status, kStatusObjectMissing);
    std::string hostName;
    // The host name is fetched outside call_once, so running short of memory here does not use up
    // the single start, and a later request can still make it.
    if (tryAllocate(&status.code, [&] { hostName = proxy_->getHostName(); }))
        std::call_once(reflectorStart_, [&] {
            reflector_.initialize(hostName, proxy_->getDeviceGUID(), descriptor_, status);
        });
    return status.code >= 0 ? &reflector_ : nullptr;
}

void tBaseDriverClient::tellDriver(tDriverControl code, tStatus2& status) {
    if (proxy_ == nullptr)
        return raise(status, kStatusObjectMissing);
    proxy_->control(code, nullptr, nullptr, status);
}

}  // namespace nSylR100
