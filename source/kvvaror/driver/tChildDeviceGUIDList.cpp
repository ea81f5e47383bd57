#include "kvvaror/driver/tChildDeviceGUIDList.h"

#include <algorithm>
#include <cstring>

#include "kvhostp/hostInfo.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylR100 {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

constexpr tDeviceClassFilter kChildClasses[] = {tDeviceClassFilter("qad "), tDeviceClassFilter("dxev")};

tGUID getGUID(const iDevice& device, i32* code) {
    constexpr u32 kIdentity = 0x4944;
    constexpr std::size_t kOffset = 8;
    tHostGUID guid;
    const std::vector<u8> buffer = device.getBuffer(kIdentity, code);
    if (buffer.size() >= kOffset + sizeof guid)
        std::memcpy(&guid, buffer.data() + kOffset, sizeof guid);
    else
        setCode(code, kStatusNotInitialized);
    return guid;
}

}  // namespace

tChildDeviceGUIDList::tChildDeviceGUIDList(iDevice& parent, tStatus2& status)
    : parent_(parent), tree_(iDeviceTree::getDeviceTree()) {
    if (status.code < 0)
        return;
    if (tree_ == nullptr) {
        raise(status, kStatusInconsistent);
        return;
    }
    lock_.reset(syncOpen({.kind = kSyncLock}, &status.code));
    tryAllocate(&status.code, [&] {
        for (const tDeviceClassFilter& filter : kChildClasses) {
            registrations_.push_back({.filter = filter, .started = this});
            registrations_.push_back({.filter = filter, .stopped = this});
        }
        tree_->registerObservers(registrations_, &status.code);
    });
}

// Until an observer is unregistered, an event may still use the lists.
tChildDeviceGUIDList::~tChildDeviceGUIDList() {
    for (const auto& registration : registrations_)
        tree_->unregisterObserver(registration, nullptr);
}

bool tChildDeviceGUIDList::isChild(const iDevice& device, i32* code) const {
    constexpr u32 kChildren = 4;
    return std::ranges::any_of(kChildClasses, [&](const tDeviceClassFilter& filter) {
        const std::vector<iDevice*> children = tree_->getRelatedNodes(kChildren, parent_, filter, code);
        return std::ranges::find(children, &device) != children.end();
    });
}

u32 tChildDeviceGUIDList::handleDeviceStarted(iDevice& device, i32* code) {
    if (!isChild(device, code))
        return 1;
    const tGUID guid = getGUID(device, code);
    const tSyncGuard lock(lock_.get(), kWaitForever, code);
    return lock.isHeld() && tryAllocate(code, [&] { running_.push_back(guid); });
}

void tChildDeviceGUIDList::handleDeviceStopped(iDevice& device, i32* code) {
    const tGUID guid = getGUID(device, code);
    const tSyncGuard lock(lock_.get(), kWaitForever, code);
    if (lock.isHeld())
        std::erase(running_, guid);
}

u32 tChildDeviceGUIDList::snapshot(tStatus2& status) {
    const tSyncGuard lock(lock_.get(), kWaitForever, &status.code);
    if (!lock.isHeld() || !tryAllocate(&status.code, [&] { reported_ = running_; }))
        return 0;
    return static_cast<u32>(reported_.size());
}

void tChildDeviceGUIDList::writeGUIDs(nKvBroker100::iObjectWriter& writer, tStatus2& status) {
    tGUIDs reported;
    {
        const tSyncGuard lock(lock_.get(), kWaitForever, &status.code);
        tryAllocate(&status.code, [&] { reported = reported_; });
    }
    for (const tGUID& guid : reported)
        guid.writeExternal(writer, &status.code);
}

}  // namespace nSylR100
