#pragma once

#include <string>

#include "kvrtp/runtime.h"

namespace nKvRoute220 {

// What a task offers to its routes. The last five operations are those of nKvExpert200::iTaskFacade: one
// function of the task serves both.
class iPrimitiveSettingsManager : public virtual nKvBroker100::tObject {
  public:
    virtual u32 getHostKind() = 0;                           // 0: the runtime is in this process
    virtual void getHostName(std::u16string& hostName) = 0;  // empty for kind 0
    virtual u32 allocatePrimitiveID(nKvDiag100::tStatus2& status) = 0;
    virtual void releasePrimitiveID(u32 id, nKvDiag100::tStatus2& status) = 0;
    virtual void addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                      std::string_view supervisorClassName,
                                      const nKvRt100::tEnvironmentID& environment,
                                      nKvDiag100::tStatus2& status) = 0;
    virtual void removePrimitiveSettings(u32 id, const nKvRt100::tEnvironmentID& environment,
                                         nKvDiag100::tStatus2& status) = 0;
    virtual void updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                         const nKvRt100::tEnvironmentID& environment, u32 linksChanged,
                                         nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvRoute220
