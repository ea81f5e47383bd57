/*
 * Chooses how a board's children are reached, and carries the calls to another host when needed.
 * There the supervisor makes a local disabler for the board named in the settings and lets it do
 * the work, so both ways end in the same code. The status of that work comes back through the
 * remote call.
 */
#include "kvvaror/children/tRemoteChildDeviceDisabler.h"

#include "kvvaror/localHost.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

tRemoteChildDeviceDisabler::tRemoteChildDeviceDisabler(const nKvRt120::tDriverProxy& proxy,
                                                       tStatus2& status) {
    // The id is set only if the host name could be copied. Otherwise it stays invalid, which
    // `call` takes as the sign of a failed construction.
    if (tryAllocate(&status.code, [&] { hostName_ = proxy.getHostName(); }))
        settings_.deviceGUID = proxy.getDeviceGUID();
}

void tRemoteChildDeviceDisabler::call(tChildDisablerCode code, tStatus2& status) {
    if (!settings_.deviceGUID.isValid())
        raise(status, kStatusObjectMissing);
    // The class name and the code must agree with the supervisor on the other host. Both control
    // blocks are null because the settings already name the board.
    callOnHost(hostName_, settings_, "nSylR100::tRemoteChildDeviceDisablerSupervisor", code, nullptr, nullptr,
               status);
}

tRemoteChildDeviceDisablerSupervisor::tRemoteChildDeviceDisablerSupervisor()
    : tServiceSupervisor({"tRemoteChildDeviceDisablerSupervisor"}, {"tRemoteChildDeviceDisablerSupervisor"}) {
}

std::unique_ptr<tChildDeviceDisabler> tRemoteChildDeviceDisablerSupervisor::makeService(
    nKvRt120::tDriverProxy& proxy, tStatus2& status) {
    // `status` serves both the allocation and the constructor, which clones the proxy.
    return tryMake<tChildDeviceDisabler>(&status.code, proxy, status);
}

void tRemoteChildDeviceDisablerSupervisor::serve(tChildDeviceDisabler& disabler, u32 code,
                                                 iControlParameterBlock*, iControlParameterBlock*,
                                                 tStatus2& status) {
    // The block parameters are unused, as the caller sends none. An unknown code is refused
    // without touching a child.
    switch (code) {
        case kDisableChildDevices: return disabler.disable(status);
        case kEnableChildDevices: return disabler.enable(status);
        default: return raise(status, kStatusNotSupported);
    }
}

std::unique_ptr<iChildDeviceDisabler> createChildDeviceDisabler(const nKvRt120::tDriverProxy& proxy,
                                                                tStatus2& status) {
    std::unique_ptr<iChildDeviceDisabler> disabler;
    tryAllocate(&status.code, [&] {
        if (isLocalHostName(proxy.getHostName().c_str(), status))
            disabler = std::make_unique<tChildDeviceDisabler>(proxy, status);
        else
            disabler = std::make_unique<tRemoteChildDeviceDisabler>(proxy, status);
    });
    // A disabler may exist although its constructor or the host check reported an error. It is
    // destroyed here, so a non-null result is fully constructed.
    return status.code >= 0 ? std::move(disabler) : nullptr;
}

}  // namespace nSylR100
