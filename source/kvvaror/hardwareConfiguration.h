#pragma once

#include "kvdevcfgp/configuration.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace nSylR100 {

// There is one of these in the loaded module.
struct tHardwareConfiguration {
    tRecursiveLock lock;
    std::unique_ptr<nKvDevCfg100::tDevCfgConfiguration> configuration;
};

// The module's one view of the devices, opened at its first use. Null comes with an error; the next call
// tries again.
nKvDevCfg100::tDevCfgConfiguration* getHardwareConfiguration(nKvDiag100::tStatus2& status);

}  // namespace nSylR100
