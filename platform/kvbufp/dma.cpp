#include "kvbufp/dma.h"

#include <algorithm>
#include <mutex>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iBus.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/tPermanent.h"

namespace nKvBufD100 {

namespace {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

struct tRegistration {
    tGUID device;
    tHostDMAReservationStrategy* strategy;
};

struct tRegistry {
    std::mutex mutex;
    std::vector<tRegistration> registrations;

    auto find(const tGUID& device) {
        return std::find_if(registrations.begin(), registrations.end(),
                            [&](const tRegistration& registration) { return registration.device == device; });
    }
};

tRegistry& getRegistry() {
    static tPermanent<tRegistry> registry;
    return *registry;
}

}  // namespace

tHostDMAReservationStrategy::tHostDMAReservationStrategy(u32 deviceID, tStatus2& status) {
    if (status.code < 0)
        return;
    iDeviceTree* const tree = iDeviceTree::getDeviceTree();
    device_ = tree != nullptr ? tree->findNode(deviceID, nullptr) : nullptr;
    if (device_ == nullptr) {
        raise(status, kStatusNoSuchDevice);
        return;
    }
    bus_ = device_->getBus(&status.code);
    if (bus_ == nullptr)
        raise(status, kStatusWindowNotFound);
}

tHostDMAReservationStrategy::~tHostDMAReservationStrategy() {
    if (bus_ == nullptr)
        return;
    for (iDMAChannel* channel : lent_)
        bus_->releaseDMAChannel(channel, nullptr);
    device_->releaseBus(bus_, nullptr);
}

iDMAChannel* tHostDMAReservationStrategy::reserveChannel(tStatus2& status) {
    constexpr i32 kAnyEngine = -1, kLowestFree = -2;
    if (status.code < 0)
        return nullptr;
    if (bus_ == nullptr) {
        raise(status, kStatusWindowNotFound);
        return nullptr;
    }
    if (!tryAllocate(&status.code, [this] { lent_.reserve(lent_.size() + 1); }))
        return nullptr;
    iDMAChannel* const channel = bus_->acquireDMAChannel(kAnyEngine, kLowestFree, &status.code);
    if (channel != nullptr)
        lent_.push_back(channel);
    return channel;
}

void tHostDMAReservationStrategy::releaseChannel(iDMAChannel* channel, tStatus2&) {
    if (std::erase(lent_, channel) != 0)
        bus_->releaseDMAChannel(channel, nullptr);
}

void tDeviceRegistrar::registerDevice(const tGUID& device, tHostDMAReservationStrategy* strategy,
                                      tStatus2& status) {
    if (status.code < 0)
        return;
    tRegistry& registry = getRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto known = registry.find(device);
    if (known != registry.registrations.end())
        known->strategy = strategy;
    else
        tryAllocate(&status.code, [&] { registry.registrations.push_back({device, strategy}); });
}

void tDeviceRegistrar::unregisterDevice(const tGUID& device, tStatus2&) {
    tRegistry& registry = getRegistry();
    const std::lock_guard lock(registry.mutex);
    std::erase_if(registry.registrations, [&](const tRegistration& r) { return r.device == device; });
}

iDMAChannel* tDeviceRegistrar::reserveChannel(const tGUID& device, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    tRegistry& registry = getRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto known = registry.find(device);
    if (known != registry.registrations.end())
        return known->strategy->reserveChannel(status);
    raise(status, kStatusObjectMissing);
    return nullptr;
}

void tDeviceRegistrar::releaseChannel(const tGUID& device, iDMAChannel* channel, tStatus2& status) {
    tRegistry& registry = getRegistry();
    const std::lock_guard lock(registry.mutex);
    const auto known = registry.find(device);
    if (known != registry.registrations.end())
        known->strategy->releaseChannel(channel, status);
}

void tDMAConfigParamBlock::set(u32 attribute, u32 value, tStatus2& status) {
    store({0, attribute, value}, status);
}

void tDMAConfigParamBlock::setEnumerated(u32 attribute, u32 value, tStatus2& status) {
    store({1, attribute, value}, status);
}

void tDMAConfigParamBlock::store(const tEntry& entry, tStatus2& status) {
    if (status.code < 0)
        return;
    for (tEntry& known : entries_)
        if (known.isEnumerated == entry.isEnumerated && known.attribute == entry.attribute) {
            known.value = entry.value;
            return;
        }
    tryAllocate(&status.code, [&] { entries_.push_back(entry); });
}

void tDMAConfigParamBlock::applyTo(iDMAChannel& channel, i32* code) const {
    for (const tEntry& entry : entries_)
        if (entry.isEnumerated != 0)
            channel.setEnumeratedAttribute(entry.attribute, entry.value, code);
        else
            channel.setAttribute(entry.attribute, entry.value, code);
}

}  // namespace nKvBufD100
