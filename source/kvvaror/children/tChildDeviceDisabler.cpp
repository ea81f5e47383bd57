/*
 * Switches the devices behind a board off and on again. Each call first asks the board's driver
 * for the ids of its children, then opens a client for one child after the other, calls the
 * adapter through it and destroys the client. Disabling goes from the last child to the first and
 * is undone on failure, while enabling goes forward and carries on past failures.
 */
#include "kvvaror/children/tChildDeviceDisabler.h"

#include "kvdiagp/steps.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvarorlp/values/checkedConversion.h"

namespace nSylR100 {

using nKvBroker100::castTo;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

using tAdapter = nKvRt100::iDriverClientCompatibilityAdapter;

// An older client is its own adapter, a newer one is asked for it.
tAdapter* findAdapter(nKvBroker100::tObject* client, tStatus2& status) {
    // An older client without the adapter interface gives null here, and is not tried as a newer
    // one.
    if (castTo<nKvRt100::iDriverClient>(client) != nullptr)
        return castTo<tAdapter>(client);
    if (auto* const newer = castTo<nKvRt120::iDriverClient>(client))
        return castTo<tAdapter>(newer->queryInterface(nKvBroker100::staticGetClass<tAdapter>(), status));
    return nullptr;
}

// Errors in finding the client or adapter stay in `search` and reach the caller as
// kStatusUnavailable, while errors of the operation itself go to `status` directly.
void switchChild(const tGUID& child, void (tAdapter::*operation)(tStatus2&), tStatus2& status) {
    tStatus2 search;
    auto client = nKvRt120::tDriverBroker::createDriverClient(child, search);
    tAdapter* const adapter = findAdapter(client.get(), search);
    if (adapter != nullptr && search.code >= 0)
        (adapter->*operation)(status);
    else
        raise(status, kStatusUnavailable);
    // Done on both paths, and only after the operation, since the adapter was obtained from this
    // client.
    if (client != nullptr)
        nKvRt120::tDriverBroker::destroyDriverClient(std::move(client), status);
}

}  // namespace

void tChildDeviceDisabler::disable(tStatus2& status) {
    const std::vector<tGUID> children = findChildren(status);
    // Index 0 is the last child. With children A, B and C the steps are C, B, A, and if B fails, C
    // is enabled again. After a failed search the list is empty and nothing is switched.
    const auto fromLast = children.rbegin();
    nKvDiag100::runInOrder(
        children.size(), status,
        [&](std::size_t index, tStatus2& own) { switchChild(fromLast[index], &tAdapter::disable, own); },
        [&](std::size_t index, tStatus2& own) { switchChild(fromLast[index], &tAdapter::enable, own); });
}

void tChildDeviceDisabler::enable(tStatus2& status) {
    // Each child gets a status of its own, so a failure does not keep the later ones from being
    // tried.
    for (const tGUID& child : findChildren(status))
        runMerged(status, [&](tStatus2& own) { switchChild(child, &tAdapter::enable, own); });
}

std::vector<tGUID> tChildDeviceDisabler::findChildren(tStatus2& status) {
    constexpr f64 kRoomPerChild = 48;
    // The proxy is null if cloning it failed. The error raised here also keeps the next line from
    // using it.
    if (proxy_ == nullptr)
        raise(status, kStatusObjectMissing);
    const u32 count = status.code >= 0 ? askDriver(*proxy_, kDriverCountChildDevices, status) : 0;
    if (count == 0)
        return {};
    // The product is formed in floating point, where it cannot wrap, and checked on conversion. 3
    // children give 144 bytes, while 89478486 would exceed a u32.
    nKvRt100::tFixedSizeControlParameterBlock out(nSylRLP100::toInteger<u32>(count * kRoomPerChild, status),
                                                  status);
    proxy_->control(kDriverGetChildDevices, nullptr, &out, status);
    std::vector<tGUID> children;
    tryAllocate(&status.code, [&] { children.resize(count); });
    nKvBroker100::tBufferObjectReader reader({out.getBufferPtr(), out.getSize()});
    for (tGUID& child : children)
        child.readExternal(reader, &status.code);
    // All or nothing: if one id cannot be read, the caller gets none rather than a list with
    // invalid ids.
    if (status.code < 0)
        children.clear();
    return children;
}

}  // namespace nSylR100
