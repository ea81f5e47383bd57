#pragma once

#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvrtp/parameterBlocks.h"

namespace nKvRt100 {

inline constexpr u32 kNoPrimitiveID = 0xFFFFFFFF;

// clang-format off
inline constexpr u32 kControlCommit = 1, kControlStart = 2, kControlStop = 3, kControlUncommit = 4,
                     kControlArm = 4100, kControlDisarm = 4101;
// clang-format on

struct tControlOperation {
    u32 primitiveID = kNoPrimitiveID, controlCode = 0;
};
using tPrimitiveTarget = tControlOperation;

class iPrimitiveSettings : public virtual nKvBroker100::iCloneableExternalizable {
  public:
    virtual void setRuntimePrimitiveID(u32 primitiveID, nKvDiag100::tStatus2& status) = 0;
    virtual u32 getRuntimePrimitiveID(nKvDiag100::tStatus2& status) const = 0;
};

// Base of every settings block. A derived block calls its writeExternal and readExternal first or last, as it
// is laid out, and implements clone.
class tPrimitiveSettings : public virtual iPrimitiveSettings {
  public:
    void setRuntimePrimitiveID(u32 primitiveID, nKvDiag100::tStatus2& status) override;
    u32 getRuntimePrimitiveID(nKvDiag100::tStatus2& status) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    u32 primitiveID_ = kNoPrimitiveID;
};

// What a runtime offers to its supervisors. Every supervisor has a facade of its own, which lives as long as
// the supervisor; its address is the holder of the supervisor's reservations.
class iRuntimeFacade {
  public:
    virtual ~iRuntimeFacade() = default;
    virtual u32 beginBlockingCall(nKvDiag100::tStatus2& status) = 0;
    virtual void endBlockingCall(nKvDiag100::tStatus2& status) = 0;
    virtual nKvBroker100::tObject* getService(const nKvBroker100::tClass& serviceClass,
                                              nKvDiag100::tStatus2& status) = 0;
    virtual void control(const tControlOperation& operation, iControlParameterBlock* in,
                         iControlParameterBlock* out, nKvDiag100::tStatus2& status) = 0;
    virtual void abortRun(nKvDiag100::tStatus2& status) = 0;
};

class iPrimitiveSupervisorMap;

// Always a virtual base: one object may offer several interfaces that derive from it or stand beside it.
class iPrimitiveSupervisor : public virtual nKvBroker100::tObject {
  public:
    // Once. Keeps the runtime and copies the settings.
    virtual void initialize(const iPrimitiveSettings& settings, iRuntimeFacade* runtime,
                            nKvDiag100::tStatus2& status) = 0;
    // New settings at any time; a held primitive gets them at once.
    virtual void deploy(const iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) = 0;
    // Looks up the supervisors that the settings name by id.
    virtual void link(iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) = 0;
    virtual void reserveResource(nKvDiag100::tStatus2& status) = 0;
    // Wires the reserved primitives of linked supervisors.
    virtual void linkResource(nKvDiag100::tStatus2& status) = 0;
    virtual void unlinkResource(nKvDiag100::tStatus2& status) = 0;
    virtual void releaseResource(nKvDiag100::tStatus2& status) = 0;
    virtual void unlink(nKvDiag100::tStatus2& status) = 0;
    virtual void control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                         nKvDiag100::tStatus2& status) = 0;
    // Wakes a blocked call; comes from another thread at any time.
    virtual void requestCancel(nKvDiag100::tStatus2& status) = 0;
    // Brings the primitive from any state to resource-linked.
    virtual void commitCancel(nKvDiag100::tStatus2& status) = 0;
};

class iPrimitiveSupervisorMap {
  public:
    virtual ~iPrimitiveSupervisorMap() = default;
    // Null for an unknown id, with the status left alone.
    virtual iPrimitiveSupervisor* getPrimitiveSupervisor(u32 primitiveID, nKvDiag100::tStatus2& status) = 0;
};

// A map to fill by hand, for supervisors that run without a runtime.
class tPrimitiveSupervisorMap : public iPrimitiveSupervisorMap {
  public:
    void add(u32 primitiveID, iPrimitiveSupervisor* supervisor);
    iPrimitiveSupervisor* getPrimitiveSupervisor(u32 primitiveID, nKvDiag100::tStatus2& status) override;

  private:
    struct tEntry {
        u32 primitiveID;
        iPrimitiveSupervisor* supervisor;
    };
    std::vector<tEntry> entries_;
};

}  // namespace nKvRt100
