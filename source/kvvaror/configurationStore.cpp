/*
 * Gives access to a configuration store whose two entry points are looked up in dynamically loaded
 * libraries. One module-wide record keeps these pointers, the flags for search and initialisation,
 * and the lock that guards them. openStore initialises the store, fetches the root for a host and
 * turns a bad result into a status; findCalibrationData goes from a device in the store to its
 * calibration value. Two helpers append fixed system directories to a path.
 */
#include "kvvaror/configurationStore.h"

#include "kvdevcfgp/configuration.h"
#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostMemory.h"
#include "kvhostp/win32.h"
#include "kvvaror/localHost.h"
#include "kvvarorlp/tModuleWide.h"

namespace nSylR100 {

namespace {

using tStore = nSylRLP100::tModuleWide<tConfigurationStoreLibraries>;

// The store is used only if both of its libraries load.
void searchConfigurationStore(tConfigurationStoreLibraries& libraries) {
    void* const store = LoadLibraryA("c:\\kv-rt\\system\\kelm.dll");
    // The second library only has to load: no entry point is taken from it. If it is absent, both
    // pointers stay null although the first library remains loaded.
    if (store == nullptr || LoadLibraryA("c:\\kv-rt\\system\\kelmutils.dll") == nullptr)
        return;
    const auto find = [store](auto& entry, const char* name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(GetProcAddress(store, name));
    };
    find(libraries.initialize, "kelmInitialize");
    find(libraries.getConfiguration, "kelmGetConfiguration");
}

// Searches once. False when memory was short, and the next call searches again.
bool loadConfigurationStore(tConfigurationStoreLibraries& libraries) {
    // isSearched means that the search ran to its end, not that it found anything. Missing
    // libraries are not looked for again, so callers must test the entry pointers themselves. They
    // must also hold the lock.
    if (!libraries.isSearched)
        libraries.isSearched = tryAllocate(nullptr, [&] { searchConfigurationStore(libraries); });
    return libraries.isSearched;
}

}  // namespace

i32 initializeConfigurationStore() {
    tConfigurationStoreLibraries* const libraries = tStore::get();
    if (libraries == nullptr)
        return 0;
    const tRecursiveLockGuard guard(libraries->lock);
    if (libraries->isInitialized)
        return 0;
    if (!loadConfigurationStore(*libraries))
        return nKelm100::kResultNoMemory;
    // Without the entry point the result is 0, which counts as initialised. The absence shows
    // later, when getConfigurationStore gives kResultFailure.
    const i32 result = libraries->initialize != nullptr ? libraries->initialize(0) : 0;
    libraries->isInitialized = result >= 0;
    return result;
}

IkelmObjectEZPtr getConfigurationStore(u32 flags, const char16_t* hostName, i32* result) {
    tConfigurationStoreLibraries* const libraries = tStore::get();
    bool isSearched = false;
    if (libraries != nullptr) {
        // The lock covers just the search. The pointers no longer change once isSearched is set,
        // so the call into the library below is made without it.
        const tRecursiveLockGuard guard(libraries->lock);
        isSearched = loadConfigurationStore(*libraries);
    }
    IkelmObject* delivered = nullptr;
    i32 own = libraries != nullptr && !isSearched ? nKelm100::kResultNoMemory : nKelm100::kResultFailure;
    if (isSearched && libraries->getConfiguration != nullptr)
        own = libraries->getConfiguration(hostName, flags, &delivered);
    // Success without an object would leave the caller with an empty pointer and no error, so it
    // becomes a failure.
    if (delivered == nullptr && own >= 0)
        own = nKelm100::kResultFailure;
    if (result != nullptr)
        *result = own;
    return IkelmObjectEZPtr::adopt(delivered);
}

IkelmObjectEZPtr openStore(const char16_t* hostName, u32 flags, nKvDiag100::tStatus2& status) {
    constexpr u32 kModuleOpenFlag = 64;
    // Only a lack of memory stops here. Another initialisation failure is passed over, and the
    // result of getConfigurationStore decides.
    if (initializeConfigurationStore() == nKelm100::kResultNoMemory)
        setCode(&status.code, kStatusNoMemory);
    if (status.code < 0)
        return {};
    i32 result = 0;
    const IkelmObjectEZPtr store = getConfigurationStore(
        flags | kModuleOpenFlag, isLocalHostNameWide(hostName, status) ? nullptr : hostName, &result);
    if (result >= 0)
        return store;
    status.code = result == nKelm100::kResultNoMemory ? kStatusNoMemory : result;
    return {};
}

IkelmObjectEZPtr findCalibrationData(const IkelmObjectEZPtr& device, nKvDiag100::tStatus2& status) {
    const IkelmObjectEZPtr section = nKvDevCfg100::tDevCfgConfiguration::getCapabilityByCLSID(
        device, nKelm100::kCalibrationSectionClass, status);
    // Without the section, data takes over its empty pointer, so a missing section and a missing
    // property meet in the same test below.
    IkelmObjectEZPtr data = section ? section.getObjectProperty(nKelm100::kCalibrationData, status) : section;
    if (!data)
        raise(status, kStatusNoStoredCalibration);
    return data;
}

void appendSharedSystemPath(std::string& path, nKvDiag100::tStatus2& status) {
    tryAllocate(&status.code, [&] { path += "C:\\KV-RT\\SYSTEM\\Shared\\"; });
}

void appendDriverSystemPath(std::string& path, nKvDiag100::tStatus2& status) {
    tryAllocate(&status.code, [&] { path += "C:\\KV-RT\\SYSTEM\\KV-ACQ\\"; });
}

}  // namespace nSylR100
