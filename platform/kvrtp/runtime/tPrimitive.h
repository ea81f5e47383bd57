#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/runtime/tOperationLock.h"
#include "kvrtp/supervisors.h"

namespace nKvRt110 {

class tRuntime;

// What a supervisor has been brought to, and what brings it there and back:
// link and unlink, reserveResource and releaseResource, linkResource and unlinkResource.
enum tLevel { kLinked, kReserved, kResourceLinked };

// A supervisor in its runtime, and the facade through which it sees the runtime.
class tPrimitive : public nKvRt100::iRuntimeFacade, public std::enable_shared_from_this<tPrimitive> {
  public:
    tPrimitive(tRuntime& runtime, u32 id, const std::string& className,
               std::unique_ptr<nKvRt100::iPrimitiveSupervisor> supervisor);

    const u32 id;
    const std::string className;
    std::atomic<bool> isRemoved = false;  // its id is free

    nKvRt100::iPrimitiveSupervisor* getSupervisor() const { return supervisor_.get(); }
    bool isAt(tLevel level) const { return levels_[level]; }

    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status);
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status);
    void raiseTo(tLevel level, nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status);
    void runControl(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                    nKvDiag100::tStatus2& status);

    // These wake the threads that are in the way and wait for them.
    void lowerTo(tLevel level, nKvDiag100::tStatus2& status);
    void settle(nKvDiag100::tStatus2& status);  // ends what is committed, armed or started
    void waitForOthers();
    void commitCancel(nKvDiag100::tStatus2& status);
    void deleteSupervisor(nKvDiag100::tStatus2& status);

    void waitForOperation();
    void markCancelled(bool isCancelled) { isCancelled_ = isCancelled; }
    void requestCancel(nKvDiag100::tStatus2& status);
    // Null after an error: kStatusCancelled when the run is cancelled or the supervisor is gone.
    nKvRt100::iPrimitiveSupervisor* beginStreamUse(nKvDiag100::tStatus2& status);
    bool endStreamUse();  // false: the calling thread has none

    u32 beginBlockingCall(nKvDiag100::tStatus2& status) override;
    void endBlockingCall(nKvDiag100::tStatus2& status) override;
    nKvBroker100::tObject* getService(const nKvBroker100::tClass& serviceClass,
                                      nKvDiag100::tStatus2& status) override;
    void control(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock* in,
                 nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status) override;
    void abortRun(nKvDiag100::tStatus2& status) override;

  private:
    bool isRefused(nKvDiag100::tStatus2& status) const;
    void wake();
    template <class F>
    void runAlone(nKvDiag100::tStatus2& status, F operation);

    tRuntime& runtime_;
    tOperationLock lock_;
    std::mutex cancelMutex_;  // keeps the supervisor while its requestCancel runs beside an operation
    std::unique_ptr<nKvRt100::iPrimitiveSupervisor> supervisor_;  // changes under both locks
    std::array<std::atomic<bool>, 3> levels_{};
    std::atomic<bool> isCancelled_ = false;
    u32 activity_ = 0;  // what is committed, armed, started; guarded by the operation lock
};

}  // namespace nKvRt110
