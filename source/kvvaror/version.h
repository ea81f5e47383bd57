#pragma once

#include "kvrtp/drivers.h"

namespace nSylR100 {

inline constexpr tHostVersion kCurrentVersion{0x0240C000};  // 2.4.0, final
inline constexpr tHostVersion kOldestCompatibleVersion{0x02004000};
static_assert(kCurrentVersion.packed >= kOldestCompatibleVersion.packed);

// The framework asks these before it uses the module. The last one raises an error, and traces why, when the
// versions that a component can work with lie outside the module's; its name may be null.
tHostVersion getCurrentVersion(nKvDiag100::tStatus2& status);
tHostVersion getOldestCompatibleVersion(nKvDiag100::tStatus2& status);
void compareVersion(tHostVersion newest, tHostVersion oldest, nKvDiag100::tStatus2& status,
                    const char* component);

// Tells other hosts which driver runs on a target.
class tNetworkVersion : public nKvRpcServer100::iNetworkVersion {
  public:
    void getVersion(tHostVersion& version, nKvDiag100::tStatus2& status) override;
    void getInstalledVersion(tHostVersion& version, nKvDiag100::tStatus2& status) override;
    void getProductName(std::string& name, nKvDiag100::tStatus2& status) override;
};

}  // namespace nSylR100
