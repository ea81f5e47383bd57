/*
 * Plays the task's side for an expert under test and turns its filings, removals, updates, control
 * operations and ID releases into one journal string, in the order of the calls. A test compares
 * that string with the sequence it expects.
 */
#pragma once

#include <string>

#include "kvtaskp/taskFacade.h"

namespace nTest {

// A task without a runtime, which writes down what its experts file.
class tRecordingTask : public nKvExpert200::iTaskFacade {
  public:
    using tStatus2 = nKvDiag100::tStatus2;

    // Numbers start at 1 and a released one does not come back, so the IDs in the journal are
    // predictable.
    u32 allocatePrimitiveID(tStatus2&) override { return ++lastID_; }
    void releasePrimitiveID(u32 id, tStatus2&) override { note("release", id); }
    void addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, std::string_view className,
                              const nKvRt100::tEnvironmentID&, tStatus2& status) override {
        note("add " + std::string(className), block.getRuntimePrimitiveID(status));
    }
    void removePrimitiveSettings(u32 id, const nKvRt100::tEnvironmentID&, tStatus2&) override {
        note("remove", id);
    }
    void updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, const nKvRt100::tEnvironmentID&,
                                 u32 linksChanged, tStatus2& status) override {
        // For primitive 2 the entry is "relink 2, " when linksChanged is 1 and "update 2, " when
        // it is 0.
        note(linksChanged != 0 ? "relink" : "update", block.getRuntimePrimitiveID(status));
    }
    void controlPrimitive(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock*,
                          nKvRt100::iControlParameterBlock*, tStatus2&) override {
        note("control " + std::to_string(operation.controlCode), operation.primitiveID);
    }
    // The test's flag drives this answer and the next in opposite directions.
    u32 isControlAllowed(tStatus2&) override { return isRunning; }
    u32 acceptsAttributeChanges(tStatus2&) override { return !isRunning; }

    bool isRunning = false;
    std::string journal;

  private:
    void note(const std::string& what, u32 id) { journal += what + " " + std::to_string(id) + ", "; }

    u32 lastID_ = 0;
};

}  // namespace nTest
