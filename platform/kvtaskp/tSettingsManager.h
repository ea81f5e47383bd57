#pragma once

#include "kvrtp/identifiers.h"
#include "kvtaskp/experts.h"
#include "kvtaskp/terminals.h"

namespace nKvExpert200 {

// Where a supervisor runs: a buffer's user-mode half beside the application, every other beside the board.
nKvRt100::tEnvironmentID getUserModeEnvironment();
nKvRt100::tEnvironmentID getBoardEnvironment();

// Binds a settings block to its primitive in the task. An expert has one for each primitive that it may use,
// and each compile commits those that it does use and uncommits the others. The primitive's id is held from
// initialize to the end, which also withdraws the block.
class tSettingsManagerBase {
  public:
    tSettingsManagerBase(const tSettingsManagerBase&) = delete;
    tSettingsManagerBase& operator=(const tSettingsManagerBase&) = delete;

    void initialize(iTaskFacade* task, const nKvRt100::tEnvironmentID& environment,
                    std::string_view supervisorClassName, nKvDiag100::tStatus2& status);

    // Files the block as it is now. `linksChanged` counts when it is filed already.
    void commit(u32 linksChanged, nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);
    // Adds nothing unless the block is committed.
    void addToChangeList(u32 controlCode, iControlProviderExpert::tAdder& adder,
                         nKvDiag100::tStatus2& status) const;
    // Makes the primitive the one through which a task's samples pass, in frames of so many bytes.
    void updateDataTerminal(nKvScale200::tTerminal& terminal, u32 frameSize,
                            nKvScale200::iStreamFlavor* flavor, nKvDiag100::tStatus2& status) const;

    bool isCommitted() const { return isCommitted_; }
    u32 getPrimitiveID() const { return primitiveID_; }

  protected:
    tSettingsManagerBase() = default;
    virtual ~tSettingsManagerBase();

  private:
    virtual nKvRt100::iPrimitiveSettings& getBlock() = 0;

    iTaskFacade* task_ = nullptr;
    nKvRt100::tEnvironmentID environment_;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    std::string className_;
    bool isCommitted_ = false;
};

template <class Block>
class tSettingsManager final : public tSettingsManagerBase {
  public:
    using tSettingsManagerBase::initialize;
    // For a block that names a resource of the board.
    void initialize(iTaskFacade* task, const nKvRt100::tEnvironmentID& environment,
                    const nKvRt100::tGeneralIdentifier& resource, std::string_view supervisorClassName,
                    nKvDiag100::tStatus2& status) {
        initialize(task, environment, supervisorClassName, status);
        settings.setPrimitiveIdentifier(resource, status);
    }

    Block settings;

  private:
    nKvRt100::iPrimitiveSettings& getBlock() override { return settings; }
};

}  // namespace nKvExpert200
