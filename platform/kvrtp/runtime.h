#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "kvrtp/softwareActions.h"
#include "kvrtp/supervisors.h"

namespace nKvRt100 {

// Where a supervisor runs. Kind 1 is the user-mode half of a buffer, kind 2 every other supervisor. This is
// only stored and compared: all supervisors of a runtime run in this process, on the runtime's host.
struct tEnvironmentID {
    u32 kind = 0, index = 0;
    std::string hostName;
    tEnvironmentID() = default;
    tEnvironmentID(u32 kind, std::string_view hostName, nKvDiag100::tStatus2& status);
    bool operator==(const tEnvironmentID&) const = default;
};

// What is to change in a runtime. Keeps a clone of each settings block; the primitive's id travels in the
// block.
class iRuntimeSpecificationChangeList {
  public:
    virtual ~iRuntimeSpecificationChangeList() = default;
    virtual void addPrimitive(const iPrimitiveSettings& settings, std::string_view supervisorClassName,
                              const tEnvironmentID& environment, nKvDiag100::tStatus2& status) = 0;
    virtual void removePrimitive(u32 primitiveID, const tEnvironmentID& environment,
                                 nKvDiag100::tStatus2& status) = 0;
    virtual void updatePrimitive(const iPrimitiveSettings& settings, const tEnvironmentID& environment,
                                 u32 linksChanged, nKvDiag100::tStatus2& status) = 0;
    virtual void clear(nKvDiag100::tStatus2& status) = 0;
};

class tRuntimeSpecificationChangeListFactory {
  public:
    static std::unique_ptr<iRuntimeSpecificationChangeList> createChangeList(nKvDiag100::tStatus2& status);
    static void destroyChangeList(std::unique_ptr<iRuntimeSpecificationChangeList> list,
                                  nKvDiag100::tStatus2& status);
};

}  // namespace nKvRt100

namespace nKvRt110 {

// Drives the supervisors of a task or of a calibration.
class iRuntime {
  public:
    virtual ~iRuntime() = default;
    virtual nKvRt100::iPrimitiveSupervisor* getPrimitiveSupervisor(u32 primitiveID,
                                                                   nKvDiag100::tStatus2& status) = 0;
    virtual void applyChangeList(const nKvRt100::iRuntimeSpecificationChangeList& list,
                                 nKvDiag100::tStatus2& status) = 0;
    virtual void reserve(nKvDiag100::tStatus2& status) = 0;
    virtual void link(nKvDiag100::tStatus2& status) = 0;
    virtual void unlink(nKvDiag100::tStatus2& status) = 0;
    virtual void unreserve(nKvDiag100::tStatus2& status) = 0;
    virtual void requestCancel(nKvDiag100::tStatus2& status) = 0;
    virtual void commitCancel(nKvDiag100::tStatus2& status) = 0;
    virtual void control(const nKvRt100::tPrimitiveTarget& target, nKvRt100::iControlParameterBlock* in,
                         nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status) = 0;
    // 1: not all reserved, 2: all reserved, 4: all reserved and resource-linked.
    virtual i32 getState(nKvDiag100::tStatus2& status) = 0;
    // True when the removal of a device has ended the run, and nothing has been reserved since.
    virtual bool isAborted() const = 0;
    virtual void synchronize(nKvDiag100::tStatus2& status) = 0;  // waits for the controls that are running
    virtual u32 newPrimitiveID(nKvDiag100::tStatus2& status) = 0;
    virtual void removePrimitive(u32 primitiveID, nKvDiag100::tStatus2& status) = 0;
    // Between beginStreamUse and endStreamUse the primitive is not taken down. Null: unknown id, or cancelled
    // (kStatusCancelled).
    virtual nKvRt100::iPrimitiveSupervisor* beginStreamUse(u32 primitiveID, nKvDiag100::tStatus2& status) = 0;
    virtual void endStreamUse(u32 primitiveID, nKvDiag100::tStatus2& status) = 0;
    virtual tSoftwareActionStream& getSoftwareActionStream() = 0;
};

class tRuntimeFactory {
  public:
    static std::unique_ptr<iRuntime> createRuntime(std::string_view hostName, nKvDiag100::tStatus2& status);
    // Takes everything down; so does the destructor.
    static void destroyRuntime(std::unique_ptr<iRuntime> runtime, nKvDiag100::tStatus2& status);
};

}  // namespace nKvRt110
