#pragma once

#include "kvrtp/runtime.h"

namespace nKvExpert200 {

// The settings blocks that a task's experts have filed, and what its runtime has yet to learn of them.
class tFiledBlocks {
  public:
    // Both keep a clone. After an add that found no memory for it, an update files the block.
    void add(const nKvRt100::iPrimitiveSettings& block, std::string_view supervisorClassName,
             const nKvRt100::tEnvironmentID& environment, nKvDiag100::tStatus2& status);
    void update(const nKvRt100::iPrimitiveSettings& block, bool linksChanged, nKvDiag100::tStatus2& status);
    void withdraw(u32 id);
    std::vector<const nKvRt100::iPrimitiveSettings*> list() const;

    // After an error the runtime has no primitive left, and the next call files all blocks anew.
    void deploy(nKvRt110::iRuntime& runtime, nKvDiag100::tStatus2& status);

  private:
    struct tEntry {
        u32 id;
        std::string className;
        nKvRt100::tEnvironmentID environment;
        std::unique_ptr<nKvRt100::iPrimitiveSettings> block{};
        bool isWithdrawn = false;  // then it stays only until the runtime has lost it too
        bool isInRuntime = false;
        bool isChanged = false, linksChanged = false;
    };

    tEntry* find(u32 id);
    void listChanges(nKvRt100::iRuntimeSpecificationChangeList& changes, nKvDiag100::tStatus2& status) const;

    std::vector<tEntry> entries_;  // in the order of filing
};

}  // namespace nKvExpert200
