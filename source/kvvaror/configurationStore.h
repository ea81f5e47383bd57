#pragma once

#include <string>

#include "kelm/kelm.h"
#include "kvdiagp/status.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace nSylR100 {

// The configuration store lives in libraries of the target that are looked for once, at its first use. There
// is one such record in the loaded module.
struct tConfigurationStoreLibraries {
    tRecursiveLock lock;
    bool isSearched = false, isInitialized = false;
    decltype(&kelmInitialize) initialize = nullptr;
    decltype(&kelmGetConfiguration) getConfiguration = nullptr;
};

// Initialises the store at the first call. A failure is returned, and the next call tries again.
i32 initializeConfigurationStore();

// The root of a host's store; a null name means this machine. Without a root, `result` gets a negative code.
// `result` may be null.
IkelmObjectEZPtr getConfigurationStore(u32 flags, const char16_t* hostName, i32* result);

// Initialises the store and returns its root. Any local name means this machine. A negative result of the
// store becomes the status code.
IkelmObjectEZPtr openStore(const char16_t* hostName, u32 flags, nKvDiag100::tStatus2& status);

// The value into which the loaders copy a device's constants for the experts, or kStatusNoStoredCalibration.
IkelmObjectEZPtr findCalibrationData(const IkelmObjectEZPtr& device, nKvDiag100::tStatus2& status);

void appendSharedSystemPath(std::string& path, nKvDiag100::tStatus2& status);
void appendDriverSystemPath(std::string& path, nKvDiag100::tStatus2& status);

}  // namespace nSylR100
