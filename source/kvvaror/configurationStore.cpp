#include "kvvaror/configurationStore.h"

#include "kvhostp/hostMemory.h"
#include "kvhostp/win32.h"
#include "kvvarorlp/tModuleWide.h"

namespace nSylR100 {

namespace {

using tStore = nSylRLP100::tModuleWide<tConfigurationStoreLibraries>;

// Only a complete store is used.
void loadConfigurationStore(tConfigurationStoreLibraries& libraries) {
    if (std::exchange(libraries.isSearched, true))
        return;
    void* const store = LoadLibraryA("c:\\kv-rt\\system\\kelm.dll");
    if (store == nullptr || LoadLibraryA("c:\\kv-rt\\system\\kelmutils.dll") == nullptr)
        return;
    const auto find = [store](auto& entry, const char* name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(GetProcAddress(store, name));
    };
    find(libraries.initialize, "kelmInitialize");
    find(libraries.getConfiguration, "kelmGetConfiguration");
}

}  // namespace

i32 initializeConfigurationStore() {
    tConfigurationStoreLibraries* const libraries = tStore::get();
    if (libraries == nullptr)
        return 0;
    const tRecursiveLockGuard guard(libraries->lock);
    if (libraries->isInitialized)
        return 0;
    loadConfigurationStore(*libraries);
    const i32 result = libraries->initialize != nullptr ? libraries->initialize(0) : 0;
    libraries->isInitialized = result >= 0;
    return result;
}

IkelmObjectEZPtr getConfigurationStore(u32 flags, const char16_t* hostName, i32* result) {
    constexpr i32 kFailure = static_cast<i32>(0x80004005);
    tConfigurationStoreLibraries* const libraries = tStore::get();
    if (libraries != nullptr) {
        const tRecursiveLockGuard guard(libraries->lock);
        loadConfigurationStore(*libraries);
    }
    IkelmObject* delivered = nullptr;
    i32 own = kFailure;
    if (libraries != nullptr && libraries->getConfiguration != nullptr)
        own = libraries->getConfiguration(hostName, flags, &delivered);
    const IkelmObjectEZPtr configuration(delivered);
    if (delivered != nullptr)
        delivered->release();
    else if (own >= 0)
        own = kFailure;
    if (result != nullptr)
        *result = own;
    return configuration;
}

void appendSharedSystemPath(std::string& path, nKvDiag100::tStatus2& status) {
    tryAllocate(&status.code, [&] { path += "C:\\KV-RT\\SYSTEM\\Shared\\"; });
}

void appendDriverSystemPath(std::string& path, nKvDiag100::tStatus2& status) {
    tryAllocate(&status.code, [&] { path += "C:\\KV-RT\\SYSTEM\\KV-ACQ\\"; });
}

}  // namespace nSylR100
