/*
 * Passes each call on to the real task while keeping a copy of the blocks now filed and a count of
 * the controls. A test can thus look at what an expert produced without asking the task. The
 * member task must be set before the first call, as nothing here checks it for null.
 */
#pragma once

#include <map>

#include "kvroute2p/iPrimitiveSettingsManager.h"
#include "kvtaskp/taskFacade.h"

namespace nTest {

// Stands between an expert and its task, and knows what is filed and how many controls were sent.
class tWitnessedTask final : public nKvExpert200::iTaskFacade, public nKvRoute220::iPrimitiveSettingsManager {
  public:
    using tStatus2 = nKvDiag100::tStatus2;
    using tEnvironment = nKvRt100::tEnvironmentID;

    // Not owned; has to outlive the use of this object.
    nKvExpert200::iTaskFacade* task = nullptr;
    // The key is the id of the original block. The copy's own id is set to 0, so that blocks from
    // different tasks can be compared by content.
    std::map<u32, std::unique_ptr<nKvRt100::iPrimitiveSettings>> blocks;  // copies without their ids
    u32 controlCount = 0;

    u32 getHostKind() override { return getManager().getHostKind(); }
    void getHostName(std::u16string& hostName) override { getManager().getHostName(hostName); }
    u32 allocatePrimitiveID(tStatus2& status) override { return task->allocatePrimitiveID(status); }
    void releasePrimitiveID(u32 id, tStatus2& status) override {
        // An id that was never filed is no error here: erase then does nothing.
        blocks.erase(id);
        task->releasePrimitiveID(id, status);
    }
    void addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, std::string_view className,
                              const tEnvironment& environment, tStatus2& status) override {
        task->addPrimitiveSettings(block, className, environment, status);
        keep(block, status);
    }
    void removePrimitiveSettings(u32 id, const tEnvironment& environment, tStatus2& status) override {
        blocks.erase(id);
        task->removePrimitiveSettings(id, environment, status);
    }
    void updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, const tEnvironment& environment,
                                 u32 linksChanged, tStatus2& status) override {
        task->updatePrimitiveSettings(block, environment, linksChanged, status);
        // Replaces the earlier copy under the same id, so the map has the latest state and no
        // history.
        keep(block, status);
    }
    void controlPrimitive(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock* in,
                          nKvRt100::iControlParameterBlock* out, tStatus2& status) override {
        // Counted before the task is asked, so a control that fails is included.
        ++controlCount;
        task->controlPrimitive(operation, in, out, status);
    }
    u32 isControlAllowed(tStatus2& status) override { return task->isControlAllowed(status); }
    u32 acceptsAttributeChanges(tStatus2& status) override { return task->acceptsAttributeChanges(status); }

  private:
    // The task's second interface is not related to iTaskFacade, hence the dynamic cast; a task
    // without it makes the cast throw std::bad_cast.
    iPrimitiveSettingsManager& getManager() { return dynamic_cast<iPrimitiveSettingsManager&>(*task); }
    // The id is read from the original, because the copy has lost its own by then.
    void keep(const nKvRt100::iPrimitiveSettings& block, tStatus2& status) {
        auto copy =
            nKvBroker100::takeAs<nKvRt100::iPrimitiveSettings>(block.clone(&status.code), &status.code);
        tryAllocate(&status.code, [&] {
            copy->setRuntimePrimitiveID(0, status);
            blocks[block.getRuntimePrimitiveID(status)] = std::move(copy);
        });
    }
};

}  // namespace nTest
