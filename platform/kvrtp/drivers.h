#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvhostp/hostInfo.h"
#include "kvrtp/parameterBlocks.h"

namespace nKvRt120 {

// Reaches the driver of a device. A value that may outlive the driver.
class tDriverProxy {
  public:
    tDriverProxy(const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status);
    virtual ~tDriverProxy() = default;
    virtual std::unique_ptr<tDriverProxy> clone(nKvDiag100::tStatus2& status) const;
    virtual void control(u32 code, nKvRt100::iControlParameterBlock* in,
                         nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status);
    const nKvBroker100::tGUID& getDeviceGUID() const;
    std::string getHostName() const;  // empty: the host on which the proxy was made

  private:
    nKvBroker100::tGUID deviceGUID_;
    std::string homeHost_;
};

}  // namespace nKvRt120

namespace nKvRt100 {

using tDriverProxy = nKvRt120::tDriverProxy;

class iDriver : public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID,
                            nKvDiag100::tStatus2& status) = 0;
    virtual void control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                         nKvDiag100::tStatus2& status) = 0;
};

// Runs once after the driver's start.
class iDriverInitializer : public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(nKvRt120::tDriverProxy& proxy, nKvDiag100::tStatus2& status) = 0;
};

// Marks the older clients; a cast target.
class iDriverClient : public virtual nKvBroker100::tObject {};

class iDriverClientCompatibilityAdapter : public virtual nKvBroker100::tObject {
  public:
    virtual void disable(nKvDiag100::tStatus2& status) = 0;
    virtual void enable(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvRt100

namespace nKvRt120 {

class iDriverClientContext {
  public:
    virtual ~iDriverClientContext() = default;
    virtual const nKvBroker100::tGUID& getDeviceGUID() const = 0;
    virtual std::unique_ptr<tDriverProxy> createDriverProxy(nKvDiag100::tStatus2& status) = 0;
};

class iDriverClient : public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(iDriverClientContext& context, nKvDiag100::tStatus2& status) = 0;
    virtual void verifyDevice(nKvDiag100::tStatus2& status) = 0;
    virtual void reset(nKvDiag100::tStatus2& status) = 0;
    // Null: not offered.
    virtual nKvBroker100::tObject* queryInterface(const nKvBroker100::tClass& interfaceClass,
                                                  nKvDiag100::tStatus2& status) = 0;
};

// The classes that serve a device; an empty name: none.
struct tDeviceDrivers {
    nKvBroker100::tGUID guid;
    u32 deviceID = 0xFFFFFFFF;
    std::string hostName;
    std::string driverClassName, initializerClassName, clientClassName;
};

// Starts and stops the drivers, and leads to them.
class tDriverBroker {
  public:
    // The device must stand in the device tree already. If it runs, it is stopped first.
    static void startDevice(const tDeviceDrivers& device, nKvDiag100::tStatus2& status);
    static void stopDevice(const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status);
    static std::unique_ptr<nKvBroker100::tObject> createDriverClient(const nKvBroker100::tGUID& deviceGUID,
                                                                     nKvDiag100::tStatus2& status);
    static void destroyDriverClient(std::unique_ptr<nKvBroker100::tObject> client,
                                    nKvDiag100::tStatus2& status);
    // An empty host name finds the device on its own host.
    static void controlDriver(const nKvBroker100::tGUID& deviceGUID, std::string_view hostName, u32 code,
                              nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                              nKvDiag100::tStatus2& status);
};

}  // namespace nKvRt120

namespace nKvRpcServer100 {

class iNetworkVersion : public virtual nKvBroker100::tObject {
  public:
    virtual void getVersion(tHostVersion& version, nKvDiag100::tStatus2& status) = 0;
    virtual void getInstalledVersion(tHostVersion& version, nKvDiag100::tStatus2& status) = 0;
    virtual void getProductName(std::string& name, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvRpcServer100
