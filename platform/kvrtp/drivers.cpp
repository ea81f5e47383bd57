/*
 * Connects clients with running devices by GUID. The broker starts, stops and controls devices,
 * and creates clients by the class name that a device's drivers give. A client gets a context
 * during its initialization, from which it can obtain a proxy of its own. Proxy and broker look
 * the device up again for each control call instead of keeping it, so a device restarted under the
 * same GUID is reached by existing proxies.
 */
#include "kvrtp/drivers.h"

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/hosts.h"
#include "kvrtp/tRunningDevice.h"

namespace nKvRt120 {

namespace {

using nKvBroker100::tGUID;
using nKvBroker100::tObject;
using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;

class tDriverClientContext : public iDriverClientContext {
  public:
    explicit tDriverClientContext(const tGUID& deviceGUID) : deviceGUID_(deviceGUID) {}
    const tGUID& getDeviceGUID() const override { return deviceGUID_; }
    std::unique_ptr<tDriverProxy> createDriverProxy(tStatus2& status) override {
        return tDriverProxy(deviceGUID_, status).clone(status);
    }

  private:
    const tGUID deviceGUID_;
};

}  // namespace

tDriverProxy::tDriverProxy(const tGUID& deviceGUID, tStatus2& status) : deviceGUID_(deviceGUID) {
    // The host is recorded when the proxy is constructed, as getHostName later compares the
    // device's host with it.
    tryAllocate(&status.code, [&] { homeHost_ = nKvHostSim::tHostScope::getCurrentHost(); });
}

std::unique_ptr<tDriverProxy> tDriverProxy::clone(tStatus2& status) const {
    std::unique_ptr<tDriverProxy> copy;
    tryAllocate(&status.code, [&] { copy = std::make_unique<tDriverProxy>(*this); });
    return copy;
}

void tDriverProxy::control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                           tStatus2& status) {
    if (const auto device = tRunningDevice::find(deviceGUID_, status))
        device->control(code, in, out, status);
}

const tGUID& tDriverProxy::getDeviceGUID() const {
    return deviceGUID_;
}

std::string tDriverProxy::getHostName() const {
    tStatus2 dropped;
    const auto device = tRunningDevice::find(deviceGUID_, dropped);
    // An empty name means either that the device is on the home host or that it was not found; the
    // look-up error is dropped.
    return device == nullptr || device->getHostName() == homeHost_ ? std::string() : device->getHostName();
}

void tDriverBroker::startDevice(const tDeviceDrivers& drivers, tStatus2& status) {
    // An earlier error must not stop a device that is already running.
    if (status.code < 0)
        return;
    // A device with the same GUID gives way first. If creating the new one then fails, the old one
    // is not brought back.
    stopDevice(drivers.guid, status);
    std::shared_ptr<tRunningDevice> device;
    if (tryAllocate(&status.code, [&] { device = std::make_shared<tRunningDevice>(drivers); }))
        tRunningDevice::start(std::move(device), status);
}

void tDriverBroker::stopDevice(const tGUID& deviceGUID, tStatus2& status) {
    // With nothing to withdraw this does nothing and reports no error, which a first start relies
    // on.
    if (const auto device = tRunningDevice::withdraw(deviceGUID))
        device->stop(status);
}

std::unique_ptr<tObject> tDriverBroker::createDriverClient(const tGUID& deviceGUID, tStatus2& status) {
    const auto device = tRunningDevice::find(deviceGUID, status);
    if (device == nullptr)
        return nullptr;
    auto client = nKvBroker100::createByName<tObject>(device->getDrivers().clientClassName, &status.code);
    // An object that does not implement iDriverClient is returned without initialization.
    if (auto* const initialized = nKvBroker100::castTo<iDriverClient>(client.get())) {
        // The context ends with this block, so a client must not keep a reference to it.
        tDriverClientContext context(deviceGUID);
        initialized->initialize(context, status);
        if (status.code < 0)
            client.reset();
    }
    return client;
}

void tDriverBroker::destroyDriverClient(std::unique_ptr<tObject> client, tStatus2& status) {
    // The deletion gets a fresh status, so that an earlier error of the caller does not affect it;
    // the results are merged afterwards.
    tStatus2 own;
    nKvBroker100::deleteBrokerObject(client.release(), &own.code);
    status.mergeStatus(own);
}

void tDriverBroker::controlDriver(const tGUID& deviceGUID, std::string_view hostName, u32 code,
                                  iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) {
    const auto device = tRunningDevice::find(deviceGUID, status);
    if (device == nullptr)
        return;
    // An empty host name accepts the device on any host. Otherwise the name is resolved before the
    // comparison, and a device on another host counts as missing.
    if (!hostName.empty() && nKvRt110::resolveHost(hostName) != device->getHostName()) {
        raise(status, kStatusObjectMissing);
        return;
    }
    device->control(code, in, out, status);
}

}  // namespace nKvRt120
