#include "kvvaror/clients/tBaseDriverClient.h"

#include "kvdiagp/statusHelpers.h"
#include "kvvaror/driver/driverQueries.h"
#include "kvvaror/version.h"
#include "kvvarorlp/tModuleWide.h"

namespace nSylR100 {

using nKvBroker100::staticGetClass;

void tBaseDriverClient::initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) {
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

nKvBroker100::tObject* tBaseDriverClient::queryInterface(const nKvBroker100::tClass& interfaceClass,
                                                         tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (sameClass(interfaceClass, staticGetClass<iDriverClientCompatibilityAdapter>()))
        return this;
    if (sameClass(interfaceClass, staticGetClass<nKvRpcServer100::iNetworkVersion>()))
        return nSylRLP100::tModuleWide<tNetworkVersion>::get();
    return nullptr;
}

void tBaseDriverClient::tellDriver(tDriverControl code, tStatus2& status) {
    if (proxy_ == nullptr)
        return raise(status, kStatusObjectMissing);
    proxy_->control(code, nullptr, nullptr, status);
}

}  // namespace nSylR100
