#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kvrtp/runtime.h"

namespace nKvRt110 {

struct tChange {
    enum tKind { kAdd, kUpdate, kRemove };

    tKind kind;
    u32 primitiveID;
    std::unique_ptr<nKvRt100::iPrimitiveSettings> settings;  // none in a removal
    std::string className;                                   // of the supervisor that is added
    u32 linksChanged = 0;
};

class tChangeList : public nKvRt100::iRuntimeSpecificationChangeList {
  public:
    void addPrimitive(const nKvRt100::iPrimitiveSettings& settings, std::string_view supervisorClassName,
                      const nKvRt100::tEnvironmentID& environment, nKvDiag100::tStatus2& status) override;
    void removePrimitive(u32 primitiveID, const nKvRt100::tEnvironmentID& environment,
                         nKvDiag100::tStatus2& status) override;
    void updatePrimitive(const nKvRt100::iPrimitiveSettings& settings,
                         const nKvRt100::tEnvironmentID& environment, u32 linksChanged,
                         nKvDiag100::tStatus2& status) override;
    void clear(nKvDiag100::tStatus2& status) override;

    const std::vector<tChange>& getChanges() const { return changes_; }

  private:
    void append(tChange::tKind kind, const nKvRt100::iPrimitiveSettings& settings, std::string_view className,
                u32 linksChanged, nKvDiag100::tStatus2& status);

    std::vector<tChange> changes_;
};

}  // namespace nKvRt110
