#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/runtime.h"
#include "kvrtp/runtime/tChangeList.h"
#include "kvrtp/runtime/tPrimitive.h"

namespace nKvRt110 {

// Three kinds of locks, taken in this order: the lock of the levels, which serialises whatever brings
// supervisors up or takes them down; the operation lock of a supervisor; the list lock, held for a look at
// the list only. Controls, cancels and waits do without the first, so a tear-down can end them. The list
// changes under the first and the last together, so either is enough to read it. No tear-down needs memory.
class tRuntime : public iRuntime, public nKvRt100::iPrimitiveSupervisorMap {
  public:
    explicit tRuntime(std::string hostName);
    ~tRuntime() override;

    nKvRt100::iPrimitiveSupervisor* getPrimitiveSupervisor(u32 primitiveID,
                                                           nKvDiag100::tStatus2& status) override;
    void applyChangeList(const nKvRt100::iRuntimeSpecificationChangeList& list,
                         nKvDiag100::tStatus2& status) override;
    void reserve(nKvDiag100::tStatus2& status) override;
    void link(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2& status) override;
    void unreserve(nKvDiag100::tStatus2& status) override;
    void requestCancel(nKvDiag100::tStatus2& status) override;
    void commitCancel(nKvDiag100::tStatus2& status) override;
    void control(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock* in,
                 nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status) override;
    i32 getState(nKvDiag100::tStatus2& status) override;
    void synchronize(nKvDiag100::tStatus2& status) override;
    u32 newPrimitiveID(nKvDiag100::tStatus2& status) override;
    void removePrimitive(u32 primitiveID, nKvDiag100::tStatus2& status) override;
    nKvRt100::iPrimitiveSupervisor* beginStreamUse(u32 primitiveID, nKvDiag100::tStatus2& status) override;
    void endStreamUse(u32 primitiveID, nKvDiag100::tStatus2& status) override;
    tSoftwareActionStream& getSoftwareActionStream() override { return events_; }

    // The supervisors' facades call these.
    void abort(nKvDiag100::tStatus2& status);
    bool isAborted() const override { return isAborted_; }
    bool isControlRefused(nKvDiag100::tStatus2& status);
    const std::string& getHostName() const { return hostName_; }

  private:
    using tPrimitivePointer = std::shared_ptr<tPrimitive>;
    using tPrimitives = std::vector<tPrimitivePointer>;  // in order of addition

    tPrimitivePointer find(u32 primitiveID);
    tPrimitivePointer getNext(const tPrimitivePointer& previous);
    tPrimitives getPrimitivesAt(tLevel level) const;
    void raiseTo(tLevel level, tPrimitives& raised, nKvDiag100::tStatus2& status);
    static void lowerTo(tLevel level, const tPrimitives& primitives, nKvDiag100::tStatus2& status);

    void apply(std::span<const tChange> changes, nKvDiag100::tStatus2& status);
    bool rewires(const tChange& change);
    void work(std::span<const tChange> changes, tPrimitives& added, nKvDiag100::tStatus2& status);
    void addOrUpdate(const tChange& change, tPrimitives& added, nKvDiag100::tStatus2& status);
    void add(const tChange& change, const nKvRt100::iPrimitiveSettings& settings, tPrimitives& added,
             nKvDiag100::tStatus2& status);
    static void remove(tPrimitive& primitive, nKvDiag100::tStatus2& status);
    void deleteRemoved(nKvDiag100::tStatus2& status);
    static void waitForRemovals(const tPrimitives& removed, nKvDiag100::tStatus2& status);
    void raiseAgain(tLevel level, const tPrimitives& primitives, nKvDiag100::tStatus2& status);

    const std::string hostName_;
    tOperationLock levelLock_;
    std::mutex listMutex_;
    tPrimitives primitives_;
    u32 lastPrimitiveID_ = 0;
    std::atomic<bool> isAborted_ = false;
    tSoftwareActionStream events_;
};

}  // namespace nKvRt110
