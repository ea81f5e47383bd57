#include "kelm/kelm.h"

#include <algorithm>

#include "kelm/tStoredObject.h"
#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostInfo.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/win32.h"

namespace nKelm100 {

namespace {

using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

// The root objects of the stores, by host name. The mutex is held while devices are added or removed, and is
// taken before the one that guards a store.
struct tStores {
    std::mutex mutex;
    std::map<std::u16string, IkelmObjectEZPtr> roots{{u"", tStoredObject::create({}, {})}};
};

// Never destroyed: handles may outlive everything.
tStores& getStores() {
    static tPermanent<tStores> stores;
    return *stores;
}

IkelmObjectEZPtr findInAnyStore(const tGUID& guid) {
    for (const auto& [host, root] : getStores().roots) {
        tStatus2 absent;
        if (IkelmObjectEZPtr found = root.openObject(guid, absent))
            return found;
    }
    return {};
}

// Of all objects with a GUID only devices have a name.
IkelmObjectEZPtr findDevice(const tGUID& guid, tStatus2& status) {
    const IkelmObjectEZPtr found = findInAnyStore(guid);
    if (!found)
        raise(status, kStatusNotInStore);
    found.getTextProperty(kDeviceName, status);
    return status.code < 0 ? IkelmObjectEZPtr() : found;
}

// Devices are looked up without regard to letter case.
bool hasDeviceNamed(const IkelmObjectEZPtr& root, const std::u16string& name, tStatus2& status) {
    const auto fold = [](char16_t unit) { return unit >= u'A' && unit <= u'Z' ? unit - u'A' + u'a' : unit; };
    return std::ranges::any_of(root.getObjectList(kDevices, status), [&](const IkelmObjectEZPtr& device) {
        return std::ranges::equal(device.getTextProperty(kDeviceName, status), name, {}, fold, fold);
    });
}

// A board and its accessory entries hold each other, so the entries are taken out first.
void takeOut(const IkelmObjectEZPtr& root, const IkelmObjectEZPtr& device) {
    tStoredObject::of(device).removeFrom(kAccessoryEntries, [](const IkelmObjectEZPtr&) { return true; });
    tStoredObject::of(root).removeFrom(
        kDevices, [&](const IkelmObjectEZPtr& listed) { return listed.get() == device.get(); });
}

IkelmObjectEZPtr makeDevice(const IkelmObjectEZPtr& root, const tDeviceRecord& record) {
    const auto data = tStoredObject::create(root, {.bytes = std::vector<u8>()});
    const auto calibration = tStoredObject::create(
        root, {.classID = kCalibrationSectionClass, .objects = {{kCalibrationData, data}}});
    return tStoredObject::create(root, {.guid = record.guid,
                                        .numbers = {{kProductID, record.productID},
                                                    {kIsSimulated, record.simulated},
                                                    {kAIMemoryBytes, record.aiMemoryBytes},
                                                    {kAOMemoryBytes, record.aoMemoryBytes}},
                                        .texts = {{kDeviceName, record.name},
                                                  {kChannelSupplier, record.channelSupplier},
                                                  {kChannelMapper, record.channelMapper}},
                                        .lists = {{kSections, {calibration}}}});
}

IkelmObjectEZPtr makeAccessoryEntry(const IkelmObjectEZPtr& root, const IkelmObjectEZPtr& board,
                                    const tAccessoryRecord& record) {
    const auto accessory =
        tStoredObject::create(root, {.guid = record.accessory, .numbers = {{kProductID, record.productID}}});
    std::vector<IkelmObjectEZPtr> sections;
    if (record.sensorSwitchedOff != 0)
        sections.push_back(
            tStoredObject::create(root, {.classID = kSensorSectionClass, .numbers = {{kSensorEnabled, 0}}}));
    return tStoredObject::create(root, {.guid = record.entry,
                                        .numbers = {{kConnectorNumber, record.connector}},
                                        .objects = {{kParentBoard, board}, {kAccessory, accessory}},
                                        .lists = {{kSections, sections}}});
}

}  // namespace

void installLibraries() {
    nKvHostSim::installLibrary("c:\\kv-rt\\system\\kelm.dll",
                               {{"kelmInitialize", reinterpret_cast<void*>(&kelmInitialize)},
                                {"kelmGetConfiguration", reinterpret_cast<void*>(&kelmGetConfiguration)}});
    nKvHostSim::installLibrary("c:\\kv-rt\\system\\kelmutils.dll", {});
}

void addDevice(const tDeviceRecord& record, tStatus2& status) {
    const std::lock_guard lock(getStores().mutex);
    auto& roots = getStores().roots;
    const auto known = roots.find(record.hostName);
    if (findInAnyStore(record.guid) ||
        (known != roots.end() && hasDeviceNamed(known->second, record.name, status)))
        raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] {
        const IkelmObjectEZPtr root = known != roots.end() ? known->second : tStoredObject::create({}, {});
        roots.emplace(record.hostName, root);
        tStoredObject::of(root).append(kDevices, makeDevice(root, record));
    });
}

void addAccessory(const tAccessoryRecord& record, tStatus2& status) {
    const std::lock_guard lock(getStores().mutex);
    const IkelmObjectEZPtr board = findDevice(record.board, status);
    const IkelmObjectEZPtr root = board.queryObject(status);
    if (record.accessory == record.entry || findInAnyStore(record.accessory) || findInAnyStore(record.entry))
        raise(status, kStatusInconsistent);
    tryAllocate(&status.code, [&] {
        tStoredObject::of(board).append(kAccessoryEntries, makeAccessoryEntry(root, board, record));
    });
}

void removeDevice(const tGUID& guid, tStatus2& status) {
    const std::lock_guard lock(getStores().mutex);
    runMerged(status, [&](tStatus2& own) {
        if (const IkelmObjectEZPtr device = findDevice(guid, own))
            takeOut(device.queryObject(own), device);
    });
}

void clearStores() {
    const std::lock_guard lock(getStores().mutex);
    auto& roots = getStores().roots;
    for (const auto& [host, root] : roots) {
        tStatus2 dropped;
        for (const IkelmObjectEZPtr& device : root.getObjectList(kDevices, dropped))
            takeOut(root, device);
    }
    std::erase_if(roots, [](const auto& store) { return !store.first.empty(); });
}

}  // namespace nKelm100

i32 kelmInitialize(u32) {
    return 0;
}

i32 kelmGetConfiguration(const char16_t* hostName, u32, IkelmObject** configuration) {
    using namespace nKelm100;
    *configuration = nullptr;
    std::u16string host;
    i32 code = 0;
    tryAllocate(&code, [&] {
        host = hostName != nullptr ? hostName : u"";
        if (host.empty())
            for (const char letter : nKvHostSim::tHostScope::getCurrentHost())
                host += static_cast<u8>(letter);
    });
    if (code < 0)
        return kResultNoMemory;

    const std::lock_guard lock(getStores().mutex);
    const auto found = getStores().roots.find(host);
    return found != getStores().roots.end() ? found->second.get()->getStorage(configuration)
                                            : kResultNotFound;
}
