#pragma once

#include "kvvaror/access/remoteCall.h"
#include "kvvaror/children/tChildDeviceDisabler.h"
#include "kvvaror/settings/tSettingsBlock.h"

// The children of a board on another host. Each call is a control code to a supervisor that stands there for
// that call, with a disabler of its own.
namespace nSylR100 {

enum tChildDisablerCode : u32 { kDisableChildDevices = 430, kEnableChildDevices = 431 };

struct tRemoteChildDeviceDisablerSettings : tSettingsBlock<tRemoteChildDeviceDisablerSettings> {
    nKvBroker100::tGUID deviceGUID;  // of the parent

    static auto listFields(auto& r) { return fields(r.deviceGUID); }
};

// If its constructor gets an error status, its calls give kStatusObjectMissing.
class tRemoteChildDeviceDisabler final : public iChildDeviceDisabler {
  public:
    tRemoteChildDeviceDisabler(const nKvRt120::tDriverProxy& proxy, nKvDiag100::tStatus2& status);

    void disable(nKvDiag100::tStatus2& status) override { call(kDisableChildDevices, status); }
    void enable(nKvDiag100::tStatus2& status) override { call(kEnableChildDevices, status); }

  private:
    void call(tChildDisablerCode code, nKvDiag100::tStatus2& status);

    std::string hostName_;
    tRemoteChildDeviceDisablerSettings settings_;
};

class tRemoteChildDeviceDisablerSupervisor
    : public tServiceSupervisor<tChildDeviceDisabler, tRemoteChildDeviceDisablerSettings> {
  public:
    tRemoteChildDeviceDisablerSupervisor();

  private:
    std::unique_ptr<tChildDeviceDisabler> makeService(nKvRt120::tDriverProxy& proxy,
                                                      tStatus2& status) override;
    void serve(tChildDeviceDisabler& disabler, u32 code, iControlParameterBlock* in,
               iControlParameterBlock* out, tStatus2& status) override;
};

// Creates the local or the remote disabler, by the board's host. Null after an error.
std::unique_ptr<iChildDeviceDisabler> createChildDeviceDisabler(const nKvRt120::tDriverProxy& proxy,
                                                                nKvDiag100::tStatus2& status);

}  // namespace nSylR100
