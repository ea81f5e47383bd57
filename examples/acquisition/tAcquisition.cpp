/*
 * Runs one task on the runtime through configure, commit, start, stop and uncommit. Each step
 * takes the lock steps_, and getSteps picks by the way of transfer which operations go to which
 * part. state_ tells how far the task has come; a forward operation that fails, or a cancel, sets
 * it back to kConfigured, and a start then needs a new commit. read doesn't take the lock, so
 * another thread can stop or cancel while it waits.
 */
#include "acquisition/tAcquisition.h"

#include <span>

#include "kvtaskp/streams.h"
#include "kvvarorlp/statusHelpers.h"

namespace nAcquisition {

using nSylRLP100::runDropped;
using nSylRLP100::runMerged;

namespace {

using tOperation = nKvRt100::tControlOperation;
using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

// What is sent to whom at each step of a task's life.
struct tSteps {
    // uncommit undoes commit in reverse order, and stop undoes start likewise. By DMA the stream
    // starts first and the subsystem is armed last, so the path for the samples is up before the
    // subsystem starts.
    std::span<const tOperation> commit, start, stop, uncommit;
};

// clang-format off
constexpr tOperation
    kDMACommit[]   {{kSubsystem, kControlCommit}, {kDMAChannel, kControlCommit}, {kCoordinator, kControlCommit}, {kStream, kControlCommit}},
    kDMAStart[]    {{kStream, kControlStart}, {kCoordinator, kControlStart}, {kDMAChannel, kControlStart}, {kSubsystem, kControlArm}},
    kDMAStop[]     {{kSubsystem, kControlStop}, {kSubsystem, kControlDisarm}, {kDMAChannel, kControlStop}, {kCoordinator, kControlStop}, {kStream, kControlStop}},
    kDMAUncommit[] {{kStream, kControlUncommit}, {kCoordinator, kControlUncommit}, {kDMAChannel, kControlUncommit}, {kSubsystem, kControlUncommit}};
// The stream has no commit of its own here, and neither DMA channel nor coordinator takes part.
constexpr tOperation
    kInterruptCommit[]   {{kSubsystem, kControlCommit}},
    kInterruptStart[]    {{kStream, kControlStart}, {kSubsystem, kControlArm}},
    kInterruptStop[]     {{kSubsystem, kControlStop}, {kSubsystem, kControlDisarm}, {kStream, kControlStop}},
    kInterruptUncommit[] {{kSubsystem, kControlUncommit}};
constexpr tOperation
    kOnDemandCommit[]   {{kSubsystem, kControlCommit}},
    kOnDemandStart[]    {{kSubsystem, kControlArm}},
    kOnDemandStop[]     {{kSubsystem, kControlStop}, {kSubsystem, kControlDisarm}},
    kOnDemandUncommit[] {{kSubsystem, kControlUncommit}};
constexpr tOperation kStartNow[]{{kSubsystem, kControlStart}};  // unless a trigger or each read does
// clang-format on

const tSteps& getSteps(const tRequest& request) {
    static constexpr tSteps kByDMA{kDMACommit, kDMAStart, kDMAStop, kDMAUncommit};
    static constexpr tSteps kByInterrupt{kInterruptCommit, kInterruptStart, kInterruptStop,
                                         kInterruptUncommit};
    static constexpr tSteps kOnDemand{kOnDemandCommit, kOnDemandStart, kOnDemandStop, kOnDemandUncommit};
    switch (request.transfer) {
        case tTransfer::kDMA: return kByDMA;
        case tTransfer::kInterrupt: return kByInterrupt;
        default: return kOnDemand;
    }
}

}  // namespace

tAcquisition::tAcquisition(const nSylRLP100::tBoardDescriptor& board, const nKvBroker100::tGUID& device,
                           const tRequest& request, tStatus2& status)
    : board_(board), device_(device), runtime_(nKvRt110::tRuntimeFactory::createRuntime("", status)) {
    configure(request, status);
}

void tAcquisition::configure(const tRequest& request, tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    tTaskSettings settings(board_, device_, request, status);
    if (status.code < 0)
        return;
    state_ = kConfigured;
    // From here on this request picks the steps, so a task must be uncommitted before it is
    // configured for another transfer; nothing here undoes the old steps.
    request_ = request;
    rate_ = settings.getRate();
    const auto changes = nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
    settings.file(*changes, status);
    runtime_->applyChangeList(*changes, status);
    runtime_->reserve(status);
    runtime_->link(status);
}

void tAcquisition::commit(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    runForward(getSteps(request_).commit, status);
    if (status.code >= 0)
        state_ = kCommitted;
}

void tAcquisition::start(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    // A cancel from another thread may have taken the commit away while this call waited for the
    // lock; with the error set, runForward sends nothing.
    if (state_ == kConfigured)
        raise(status, kStatusCancelled);
    runForward(getSteps(request_).start, status);
    if (!request_.startTrigger && request_.transfer != tTransfer::kOnDemand)
        runForward(kStartNow, status);
    if (status.code >= 0)
        state_ = kStarted;
}

void tAcquisition::stop(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    runBackward(getSteps(request_).stop, status);
    // After a cancel state_ is kConfigured and has to stay so, or start would take the task for
    // committed.
    if (state_ == kStarted)
        state_ = kCommitted;
}

void tAcquisition::uncommit(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    // The lock is recursive, so stop can take it again.
    if (state_ == kStarted)
        stop(status);
    runBackward(getSteps(request_).uncommit, status);
    state_ = kConfigured;
}

void tAcquisition::cancel(tStatus2& status) {
    // Requested before taking the lock, since a step that is still under way holds it and would
    // keep the request out; commitCancel then waits for that step to end.
    runMerged(status, [this](tStatus2& own) { runtime_->requestCancel(own); });
    const tRecursiveLockGuard step(steps_);
    state_ = kConfigured;
    runMerged(status, [this](tStatus2& own) { runtime_->commitCancel(own); });
}

void tAcquisition::runForward(std::span<const tOperation> operations, tStatus2& status) {
    if (status.code < 0)
        return;
    for (const tOperation& operation : operations) {
        runtime_->control(operation, nullptr, nullptr, status);
        if (status.code < 0) {
            state_ = kConfigured;
            // The caller gets the error of the operation that failed; what the clean-up reports is
            // dropped.
            runDropped([this](tStatus2& own) { runtime_->commitCancel(own); });
            return;
        }
    }
}

void tAcquisition::runBackward(std::span<const tOperation> operations, tStatus2& status) {
    // Each operation gets a status of its own and is sent even after an error, so that one failure
    // doesn't keep the rest from being stopped.
    for (const tOperation& operation : operations)
        runMerged(status, [&](tStatus2& own) { runtime_->control(operation, nullptr, nullptr, own); });
}

u32 tAcquisition::read(i16* samples, u32 scans, u32 timeout, tStatus2& status) {
    const tPrimitive source = request_.transfer == tTransfer::kOnDemand ? kTap : kStream;
    nKvRt100::iPrimitiveSupervisor* const supervisor = runtime_->beginStreamUse(source, status);
    // Without a supervisor there is no use of the stream to end, so endStreamUse is left out.
    if (supervisor == nullptr)
        return 0;
    auto* const stream = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(supervisor);
    const u32 count = stream->getInputStream(status)->read(scans, timeout, samples, nullptr, nullptr, status);
    runtime_->endStreamUse(source, status);
    return count;
}

}  // namespace nAcquisition
