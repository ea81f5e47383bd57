#include "kvhostp/iDeviceTree.h"

#include <atomic>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <utility>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/simulatedBus/tSimulatedBus.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/threading/tRecursiveLock.h"

using nKvHost170::nDeviceEvents::tRegistration, nKvHostSim::tDeviceRecord, nKvHostSim::tSimulatedBus;

namespace {

class tDevice final : public iDevice {
  public:
    explicit tDevice(const tDeviceRecord& itsRecord) : record(itsRecord) {}

    u32 getAttribute(u32 index, i32* code) const override {
        return choose(index, {{0, record.id}, {2, record.productID}}, 0xFFFFFFFF, code);
    }
    u32 getTag(u32 index, i32* code) const override {
        return choose(index, {{1, record.busTag}, {2, record.kindTag}}, 0, code);
    }
    std::vector<u8> getBuffer(u32 property, i32* code) const override;
    iBus* getBus(i32* code) override;
    void releaseBus(iBus* bus, i32* code) override;

    u32 endBus();  // answers what nobody gave back

    const tDeviceRecord record;
    bool isRunning = false;  // guarded by the tree's event lock

  private:
    struct tChoice {
        u32 index, value;
    };
    static u32 choose(u32 index, std::initializer_list<tChoice> choices, u32 otherwise, i32* code);

    tRecursiveLock lock_;
    std::unique_ptr<tSimulatedBus> bus_;
    u32 references_ = 0;
};

u32 tDevice::choose(u32 index, std::initializer_list<tChoice> choices, u32 otherwise, i32* code) {
    if (hasFailed(code))
        return 0;
    for (const tChoice& choice : choices) {
        if (choice.index == index)
            return choice.value;
    }
    setCode(code, kStatusInconsistent);
    return otherwise;
}

std::vector<u8> tDevice::getBuffer(u32 property, i32* code) const {
    constexpr u32 kIdentity = 0x4944;
    if (hasFailed(code) || property != kIdentity)
        return {};
    std::vector<u8> buffer(24);
    std::memcpy(buffer.data() + 8, &record.guid, sizeof record.guid);
    return buffer;
}

iBus* tDevice::getBus(i32* code) {
    if (hasFailed(code) || !record.hasBus)
        return nullptr;
    const tRecursiveLockGuard lock(lock_);
    if (bus_ == nullptr) {
        bus_ = std::make_unique<tSimulatedBus>(record);
        if (!bus_->start()) {
            bus_.reset();
            setCode(code, kStatusNoMemory);
            return nullptr;
        }
    }
    ++references_;
    return bus_.get();
}

void tDevice::releaseBus(iBus* bus, i32*) {
    const tRecursiveLockGuard lock(lock_);
    if (bus != nullptr && bus == bus_.get() && references_ > 0)
        --references_;
}

u32 tDevice::endBus() {
    std::unique_ptr<tSimulatedBus> bus;
    {
        const tRecursiveLockGuard lock(lock_);
        bus = std::move(bus_);
    }
    return references_ + (bus != nullptr ? bus->countLeft() : 0);
}

// The event lock is held while observers run, so events come one at a time, and no observer is called after
// it has been unregistered. The other lock guards only the list of devices.
class tDeviceTree final : public iDeviceTree {
  public:
    static tDeviceTree& get() {
        static tPermanent<tDeviceTree> tree;
        return *tree;
    }

    iDevice* findNode(u32 deviceID, i32* code) override { return find(deviceID, code); }
    std::vector<iDevice*> getNodes(i32* code) override;
    std::vector<iDevice*> getRelatedNodes(u32 relation, const iDevice& node, tDeviceClassFilter filter,
                                          i32* code) override;
    void registerObservers(const std::vector<tRegistration>& registrations, i32* code) override;
    void unregisterObserver(const tRegistration& registration, i32* code) override;

    void add(const tDeviceRecord& record, i32* code);
    void change(u32 id, bool toRunning, i32* code);
    u32 remove(u32 id);

    std::atomic<bool> isPresent = true;

  private:
    tDevice* find(u32 id, i32* code);
    template <class F>
    std::vector<iDevice*> select(F&& accepts);
    void report(tDevice& device, const tRegistration& registration);

    std::mutex lock_;
    std::map<u32, std::unique_ptr<tDevice>> devices_;

    tRecursiveLock eventLock_;
    std::vector<tRegistration> registrations_;
};

tDevice* tDeviceTree::find(u32 id, i32* code) {
    if (hasFailed(code))
        return nullptr;
    const std::lock_guard lock(lock_);
    const auto found = devices_.find(id);
    if (found != devices_.end())
        return found->second.get();
    setCode(code, kStatusNoSuchDevice);
    return nullptr;
}

template <class F>
std::vector<iDevice*> tDeviceTree::select(F&& accepts) {
    const std::lock_guard lock(lock_);
    std::vector<iDevice*> nodes;
    for (const auto& [id, device] : devices_) {
        if (accepts(*device))
            nodes.push_back(device.get());
    }
    return nodes;
}

std::vector<iDevice*> tDeviceTree::getNodes(i32* code) {
    return select([&](const tDevice&) { return !hasFailed(code); });
}

std::vector<iDevice*> tDeviceTree::getRelatedNodes(u32 relation, const iDevice& node,
                                                   tDeviceClassFilter filter, i32* code) {
    constexpr u32 kChildren = 4;
    if (relation != kChildren)
        setCode(code, kStatusInconsistent);
    if (relation != kChildren || hasFailed(code))
        return {};
    const u32 parent = node.getAttribute(0, nullptr);
    return select([&](const tDevice& device) {
        return device.record.parentID == parent && filter.matches(device.record.deviceClass);
    });
}

void tDeviceTree::registerObservers(const std::vector<tRegistration>& registrations, i32* code) {
    if (hasFailed(code))
        return;
    for (const tRegistration& registration : registrations) {
        if ((registration.started != nullptr) == (registration.stopped != nullptr)) {
            setCode(code, kStatusInconsistent);
            return;
        }
    }
    const tRecursiveLockGuard events(eventLock_);
    try {
        registrations_.insert(registrations_.end(), registrations.begin(), registrations.end());
    } catch (const std::bad_alloc&) {
        setCode(code, kStatusNoMemory);
        return;
    }
    for (iDevice* node : getNodes(nullptr)) {
        tDevice& device = static_cast<tDevice&>(*node);
        for (const tRegistration& registration : registrations) {
            if (device.isRunning && registration.started != nullptr)
                report(device, registration);
        }
    }
}

void tDeviceTree::unregisterObserver(const tRegistration& registration, i32*) {
    const tRecursiveLockGuard events(eventLock_);
    const auto found = std::find(registrations_.begin(), registrations_.end(), registration);
    if (found != registrations_.end())
        registrations_.erase(found);
}

void tDeviceTree::report(tDevice& device, const tRegistration& registration) {
    const bool isCurrent =
        std::find(registrations_.begin(), registrations_.end(), registration) != registrations_.end();
    if (!isCurrent || !registration.filter.matches(device.record.deviceClass))
        return;
    i32 code = 0;
    if (registration.started != nullptr)
        registration.started->handleDeviceStarted(device, &code);
    else
        registration.stopped->handleDeviceStopped(device, &code);
}

void tDeviceTree::add(const tDeviceRecord& record, i32* code) {
    constexpr u32 kMostChannels = 32;
    if (hasFailed(code))
        return;
    const std::lock_guard lock(lock_);
    if (record.dmaChannels > kMostChannels || devices_.contains(record.id))
        setCode(code, kStatusInconsistent);
    else
        devices_.emplace(record.id, std::make_unique<tDevice>(record));
}

void tDeviceTree::change(u32 id, bool toRunning, i32* code) {
    const tRecursiveLockGuard events(eventLock_);
    tDevice* device = find(id, code);
    if (device == nullptr || std::exchange(device->isRunning, toRunning) == toRunning)
        return;
    for (const tRegistration& registration : std::vector(registrations_)) {
        if ((registration.started != nullptr) == toRunning)
            report(*device, registration);
    }
}

u32 tDeviceTree::remove(u32 id) {
    std::unique_ptr<tDevice> device;
    {
        // A thread that reports an event of the device still uses it, and holds this lock until it is
        // through.
        const tRecursiveLockGuard events(eventLock_);
        change(id, false, nullptr);
        const std::lock_guard lock(lock_);
        const auto found = devices_.find(id);
        if (found == devices_.end())
            return 0;
        device = std::move(found->second);
        devices_.erase(found);
    }
    return device->endBus();
}

}  // namespace

iDeviceTree* iDeviceTree::getDeviceTree() {
    tDeviceTree& tree = tDeviceTree::get();
    return tree.isPresent ? &tree : nullptr;
}

namespace nKvHostSim {

void addDevice(const tDeviceRecord& record, i32* code) {
    tDeviceTree::get().add(record, code);
}

void startDevice(u32 id, i32* code) {
    tDeviceTree::get().change(id, true, code);
}

void stopDevice(u32 id, i32* code) {
    i32 own = 0;  // a stop always acts
    tDeviceTree::get().change(id, false, &own);
    setCode(code, own);
}

u32 removeDevice(u32 id) {
    return tDeviceTree::get().remove(id);
}

void setDeviceTreePresent(bool present) {
    tDeviceTree::get().isPresent = present;
}

}  // namespace nKvHostSim
