#include "kvrtp/runtime/tPrimitive.h"

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostInfo.h"
#include "kvrtp/hosts.h"
#include "kvrtp/runtime/tRuntime.h"

namespace nKvRt110 {

namespace {

using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRt100::iPrimitiveSupervisor;

// The control codes that begin and end one activity.
struct tActivity {
    u32 begin, end;
};
constexpr std::array<tActivity, 3> kActivities{{
    {nKvRt100::kControlCommit, nKvRt100::kControlUncommit},
    {nKvRt100::kControlArm, nKvRt100::kControlDisarm},
    {nKvRt100::kControlStart, nKvRt100::kControlStop},
}};

bool endsActivity(u32 code) {
    for (const tActivity& activity : kActivities)
        if (code == activity.end)
            return true;
    return false;
}

void noteActivity(u32 code, u32& activity) {
    for (u32 bit = 0; bit < kActivities.size(); ++bit) {
        if (code == kActivities[bit].begin)
            activity |= 1u << bit;
        if (code == kActivities[bit].end)
            activity &= ~(1u << bit);
    }
}

// Brings a supervisor to a level; `undo` brings it back.
void run(tLevel level, iPrimitiveSupervisor& supervisor, nKvRt100::iPrimitiveSupervisorMap& map,
         tStatus2& status) {
    switch (level) {
        case kLinked: return supervisor.link(map, status);
        case kReserved: return supervisor.reserveResource(status);
        case kResourceLinked: return supervisor.linkResource(status);
    }
}
void undo(tLevel level, iPrimitiveSupervisor& supervisor, tStatus2& status) {
    switch (level) {
        case kLinked: return supervisor.unlink(status);
        case kReserved: return supervisor.releaseResource(status);
        case kResourceLinked: return supervisor.unlinkResource(status);
    }
}

}  // namespace

tPrimitive::tPrimitive(tRuntime& runtime, u32 id, const std::string& className,
                       std::unique_ptr<iPrimitiveSupervisor> supervisor)
    : id(id), className(className), runtime_(runtime), supervisor_(std::move(supervisor)) {}

void tPrimitive::initialize(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    const tOperationGuard operation(lock_);
    const nKvHostSim::tHostScope there(runtime_.getHostName());
    supervisor_->initialize(settings, this, status);
}

void tPrimitive::deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    const tOperationGuard operation(lock_);
    const nKvHostSim::tHostScope there(runtime_.getHostName());
    supervisor_->deploy(settings, status);
}

void tPrimitive::raiseTo(tLevel level, nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) {
    const tOperationGuard operation(lock_);
    const nKvHostSim::tHostScope there(runtime_.getHostName());
    run(level, *supervisor_, map, status);
    levels_[level] = status.code >= 0;
}

// Runs an operation on a fresh status, with no other thread inside or using the stream.
template <class F>
void tPrimitive::runAlone(tStatus2& status, F operation) {
    lock_.enterFirst(tOperationLock::kWithoutUses, [this] { wake(); });
    if (supervisor_ != nullptr) {
        const nKvHostSim::tHostScope there(runtime_.getHostName());
        tStatus2 own;
        operation(*supervisor_, own);
        status.mergeStatus(own);
    }
    lock_.leave();
}

// Another thread's control may have begun something since the last settle. So this settles again, and nothing
// that runs is taken apart.
void tPrimitive::lowerTo(tLevel level, tStatus2& status) {
    runAlone(status, [&](iPrimitiveSupervisor& supervisor, tStatus2& own) {
        settle(status);
        undo(level, supervisor, own);
        levels_[level] = false;
    });
}

void tPrimitive::settle(tStatus2& status) {
    runAlone(status, [&](iPrimitiveSupervisor& supervisor, tStatus2& own) {
        if (activity_ != 0)
            supervisor.commitCancel(own);
        activity_ = 0;
    });
}

void tPrimitive::waitForOthers() {
    lock_.enterFirst(tOperationLock::kWithoutUses, [this] { wake(); });
    lock_.leave();
}

void tPrimitive::commitCancel(tStatus2& status) {
    runAlone(status, [&](iPrimitiveSupervisor& supervisor, tStatus2& own) {
        supervisor.commitCancel(own);
        activity_ = 0;
    });
}

void tPrimitive::deleteSupervisor(tStatus2& status) {
    std::unique_ptr<iPrimitiveSupervisor> supervisor;
    lock_.enterFirst(tOperationLock::kWithoutUses, [this] { wake(); });
    {
        const std::lock_guard cancelling(cancelMutex_);
        supervisor = std::move(supervisor_);
    }
    lock_.leave();
    const nKvHostSim::tHostScope there(runtime_.getHostName());
    tStatus2 own;
    nKvBroker100::deleteBrokerObject(supervisor.release(), &own.code);
    status.mergeStatus(own);
}

void tPrimitive::runControl(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                            tStatus2& status) {
    // A stop, disarm or uncommit wakes a thread that waits in the supervisor, so that it never hangs behind a
    // wait without limit.
    if (endsActivity(code))
        lock_.enterFirst(tOperationLock::kBesideUses, [this] { wake(); });
    else
        lock_.enter();
    if (supervisor_ == nullptr) {
        raise(status, kStatusObjectMissing);
    } else if (!runtime_.isControlRefused(status)) {
        tReceivedBlocks blocks(runtime_.getHostName(), in, out, status);
        const nKvHostSim::tHostScope there(runtime_.getHostName());
        if (status.code >= 0)
            supervisor_->control(code, blocks.getIn(), blocks.getOut(), status);
        if (status.code >= 0)
            noteActivity(code, activity_);
    }
    lock_.leave();
}

void tPrimitive::waitForOperation() {
    const tOperationGuard operation(lock_);
}

void tPrimitive::requestCancel(tStatus2& status) {
    const std::lock_guard cancelling(cancelMutex_);
    if (supervisor_ == nullptr)
        return;
    const nKvHostSim::tHostScope there(runtime_.getHostName());
    tStatus2 own;
    supervisor_->requestCancel(own);
    status.mergeStatus(own);
}

void tPrimitive::wake() {
    tStatus2 dropped;
    requestCancel(dropped);
}

bool tPrimitive::isRefused(tStatus2& status) const {
    if (supervisor_ != nullptr && !isCancelled_ && !runtime_.isAborted())
        return false;
    raise(status, kStatusCancelled);
    return true;
}

iPrimitiveSupervisor* tPrimitive::beginStreamUse(tStatus2& status) {
    if (!tryAllocate(&status.code, [this] { lock_.beginUse(); }))
        return nullptr;
    if (!isRefused(status))
        return supervisor_.get();
    lock_.endUse();
    return nullptr;
}

bool tPrimitive::endStreamUse() {
    return lock_.endUse();
}

u32 tPrimitive::beginBlockingCall(tStatus2& status) {
    if (status.code < 0)
        return 0;
    lock_.enter();
    if (!isRefused(status))
        return 1;
    lock_.leave();
    return 0;
}

void tPrimitive::endBlockingCall(tStatus2&) {
    const auto kept = shared_from_this();  // a thread that waits for the lock may then delete this
    lock_.leave();
}

nKvBroker100::tObject* tPrimitive::getService(const nKvBroker100::tClass& serviceClass, tStatus2& status) {
    const bool isOffered =
        status.code >= 0 &&
        sameClass(serviceClass, nKvBroker100::staticGetClass<iSoftwareActionStreamWritable>());
    return isOffered ? &runtime_.getSoftwareActionStream() : nullptr;
}

void tPrimitive::control(const nKvRt100::tControlOperation& operation, iControlParameterBlock* in,
                         iControlParameterBlock* out, tStatus2& status) {
    runtime_.control(operation, in, out, status);
}

void tPrimitive::abortRun(tStatus2& status) {
    runtime_.abort(status);
}

}  // namespace nKvRt110
