#include "kvvaror/hardwareConfiguration.h"

#include "kvdiagp/statusHelpers.h"
#include "kvvarorlp/tModuleWide.h"

namespace nSylR100 {

nKvDevCfg100::tDevCfgConfiguration* getHardwareConfiguration(nKvDiag100::tStatus2& status) {
    tHardwareConfiguration* const kept = nSylRLP100::tModuleWide<tHardwareConfiguration>::get();
    if (kept == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0)
        return nullptr;
    const tRecursiveLockGuard guard(kept->lock);
    if (kept->configuration == nullptr) {
        auto opened = nKvDevCfg100::tDevCfgConfiguration::initialize(u"", 0, status);
        if (opened != nullptr)
            opened->enableChangeDetection(status);
        if (status.code >= 0)
            kept->configuration = std::move(opened);
    }
    return kept->configuration.get();
}

}  // namespace nSylR100
