#pragma once

#include <string>

#include "kelm/kelm.h"
#include "kvdiagp/status.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace nSylR100 {

// The configuration store lives in libraries of the target that are looked for at its first use, once. What
// was found stands in the loaded module.
struct tConfigurationStoreLibraries {
    tRecursiveLock lock;
    bool isSearched = false, isInitialized = false;
    decltype(&kelmInitialize) initialize = nullptr;
    decltype(&kelmGetConfiguration) getConfiguration = nullptr;
};

// Once is enough; after a failure, which is answered, the next call tries again.
i32 initializeConfigurationStore();

// The root of a host's store; null is this machine. Without it the result, which may be null, is negative.
IkelmObjectEZPtr getConfigurationStore(u32 flags, const char16_t* hostName, i32* result);

// Both in one, as the module's users want it. Any local name is this machine; the store's result is the code.
IkelmObjectEZPtr openStore(const char16_t* hostName, u32 flags, nKvDiag100::tStatus2& status);

// The value into which the loaders copy a device's constants for the experts, or kStatusNoStoredCalibration.
IkelmObjectEZPtr findCalibrationData(const IkelmObjectEZPtr& device, nKvDiag100::tStatus2& status);

void appendSharedSystemPath(std::string& path, nKvDiag100::tStatus2& status);
void appendDriverSystemPath(std::string& path, nKvDiag100::tStatus2& status);

}  // namespace nSylR100
