// A task's life from verify to unreserve, and its samples.
#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/streams.h"
#include "kvtaskp_task/task.h"

namespace nKvExpert200 {

using nKvDiag100::runDropped;
using nKvDiag100::runMerged;
using nKvDiag100::tStatus2;
using nKvRt100::tControlOperation;
using nKvStream100::iInputStreamPrimitiveSupervisor;
using nKvStream100::iOutputStreamPrimitiveSupervisor;

// ---- The way up

void tTask::verify(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    if (!isUsable(status))
        return;
    noticeRemoval();
    if (getState() != kEdited)
        return;
    unreserve(status);
    forgetCompile();
    // Experts allocate names while they compile. A compile that runs out of memory counts as one that has
    // failed.
    tryAllocate(&status.code, [&] { experts_.compile(status); });
    const auto waiters = experts_.findOffers<iWaitForNextSampleClockExpert>(status);
    if (status.code >= 0)
        findOutput(status);
    if (status.code < 0)
        return;
    clockWaiter_ = waiters.empty() ? nullptr : waiters.front();
    isEdited_ = false;
}

// Finds out whether the task has an output, because the stop reports an output's error.
void tTask::findOutput(tStatus2& status) {
    tStatus2 own;
    output_.findStream(experts_, own);
    if (own.code == kStatusNoMemory)
        status.mergeStatus(own);
}

void tTask::reserve(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    verify(status);
    if (status.code < 0 || level_ >= kReserved)
        return;
    waitForLateWaiter();
    blocks_.deploy(*runtime_, status);
    runtime_->reserve(status);
    runtime_->link(status);
    if (status.code >= 0)
        level_ = kReserved;
    else
        runDropped([this](tStatus2& own) { runtime_->unreserve(own); });
}

// Lets a thread go that has seen the last run but has not begun to wait for its clock. Now it finds nothing
// reserved and leaves. Once the task is reserved again, it would wait for a clock that only the start brings,
// and the start would wait for it.
void tTask::waitForLateWaiter() {
    const tRecursiveLockGuard turn(clockWaits_);
}

void tTask::commit(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    reserve(status);
    if (status.code >= 0 && level_ < kCommitted)
        goUp(kCommitted, &iControlProviderExpert::addCommitControlOperations, status);
}

void tTask::start(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    commit(status);
    if (status.code < 0 || level_ == kRunning)
        return;
    if (!tryAllocate(&status.code, [&] { run_ = std::make_shared<tRun>(); }))
        return;
    runtime_->getSoftwareActionStream().clear();
    goUp(kRunning, &iControlProviderExpert::addStartControlOperations, status);
    if (status.code < 0)
        *run_ = {true, status};
}

void tTask::goUp(tState level, tControlList list, tStatus2& status) {
    tItemList<tControlOperation> operations;
    for (iControlProviderExpert* provider : experts_.findOffers<iControlProviderExpert>(status))
        (provider->*list)(operations, status);
    for (const tControlOperation& operation : operations.items)
        runtime_->control(operation, nullptr, nullptr, status);
    if (status.code >= 0)
        level_ = level;
    else
        runDropped([this](tStatus2& own) { cancel(own); });
}

// ---- The way down

// An application that reads an input learns from its reads how the run has ended. One that has written an
// output need not call again, so the stop reports an output's error.
void tTask::stop(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    if (level_ != kRunning)
        return;
    goDown(kCommitted, &iControlProviderExpert::addStopControlOperations, status);
    takeEnd();
    endRun(0);
    if (output_.hasStream() && run_->result.code < 0)
        status.mergeStatus(run_->result);
}

void tTask::uncommit(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    stop(status);
    noticeRemoval();
    if (level_ == kCommitted)
        goDown(kReserved, &iControlProviderExpert::addUncommitControlOperations, status);
}

void tTask::unreserve(tStatus2& status) {
    const tRecursiveLockGuard step(steps_);
    uncommit(status);
    if (level_ != kReserved)
        return;
    runtime_->unlink(status);
    runtime_->unreserve(status);
    level_ = kVerified;
}

// Every operation runs. When one has failed, nobody knows what is still active, so all is cancelled. The
// level falls first, because a thread that waits for the sample clock goes by it when the operations end its
// wait.
void tTask::goDown(tState level, tControlList list, tStatus2& status) {
    level_ = level;
    tStatus2 result;
    tItemList<tControlOperation> operations;
    const auto providers = experts_.findOffers<iControlProviderExpert>(result);
    for (auto provider = providers.rbegin(); provider != providers.rend(); ++provider)
        runMerged(result, [&](tStatus2& own) { ((*provider)->*list)(operations, own); });
    for (const tControlOperation& operation : operations.items)
        runMerged(result, [&](tStatus2& own) { runtime_->control(operation, nullptr, nullptr, own); });
    if (result.code < 0)
        cancel(result);
    status.mergeStatus(result);
}

// The cancel needs no lock, and wakes a thread that holds the lock of the steps. One that was only about to
// wait has missed it, so the cancel is repeated until the lock is free.
void tTask::abort(tStatus2& status) {
    constexpr u64 kWakeAgain = 10'000'000;  // nanoseconds
    if (runtime_ == nullptr)
        return;
    do
        runMerged(status, [this](tStatus2& own) { runtime_->requestCancel(own); });
    while (!steps_.take(tPlatformClock::now() + kWakeAgain));
    const tRecursiveLockGuard step(steps_);
    steps_.giveBack();
    takeEnd();
    endRun(kStatusCancelled);
    cancel(status);
}

void tTask::cancel(tStatus2& status) {
    level_ = std::min<tState>(level_, kReserved);
    runMerged(status, [this](tStatus2& own) { runtime_->commitCancel(own); });
    noticeRemoval();
}

// A device that goes away takes the runtime down without telling the task.
void tTask::noticeRemoval() {
    if (level_ < kReserved || !runtime_->isAborted())
        return;
    endRun(kStatusCancelled);
    runDropped([this](tStatus2& own) { runtime_->unreserve(own); });  // waits for a removal under way
    level_ = kVerified;
}

// ---- The end of a run

u32 tTask::waitUntilDone(u32 timeout, tStatus2& status) {
    if (!isUsable(status))
        return 0;
    nKvRt110::tSoftwareActionStream& events = runtime_->getSoftwareActionStream();
    std::shared_ptr<const tRun> run;
    u64 ends = 0;
    const auto look = [&] {
        const tRecursiveLockGuard step(steps_);
        ends = events.countEnds();
        takeEnd();
        if (run == nullptr)
            run = run_;
        if (run != nullptr && run->hasEnded)
            status.mergeStatus(run->result);
        return run == nullptr || run->hasEnded;
    };
    if (look())
        return 1;
    events.waitForEndAfter(ends, timeout);
    if (look())
        return 1;
    tPlatformClock::takeStep();
    return 0;
}

// Takes the events that have come, until one says that the run is done. The end that a removal brings about
// carries no error of its own.
void tTask::takeEnd() {
    nKvRt110::tSoftwareEvent event;
    tStatus2 own;
    while (isRunUnderWay() && runtime_->getSoftwareActionStream().waitForEvent(event, 0, own) != 0) {
        if (event.kind == nKvRt110::kActionDone && !runtime_->isAborted())
            *run_ = {true, event.status};
    }
    if (runtime_->isAborted())
        endRun(kStatusCancelled);
}

// The first end counts. An event of the task's own wakes whoever waits for it.
void tTask::endRun(i32 code) {
    if (!isRunUnderWay())
        return;
    run_->hasEnded = true;
    raise(run_->result, code);
    tStatus2 dropped;
    nKvRt110::tSoftwareActionStream& events = runtime_->getSoftwareActionStream();
    events.registerAction(nKvRt110::kActionDone, dropped);
    nKvRt110::postEnd(&events, run_->result, dropped);
    events.unregisterAction(nKvRt110::kActionDone, dropped);
}

// ---- Samples

namespace {

auto* getStream(iInputStreamPrimitiveSupervisor& supervisor, tStatus2& status) {
    return supervisor.getInputStream(status);
}

auto* getStream(iOutputStreamPrimitiveSupervisor& supervisor, tStatus2& status) {
    return supervisor.getOutputStream(status);
}

}  // namespace

// While the stream is in use, nothing is taken down and so nothing compiled anew. A task that counts as
// running is not started again: after the removal of its device it answers kStatusCancelled.
template <class Supervisor, class Move>
u32 tTask::useStream(tDataPath& path, tState level, tStatus2& status, Move move) {
    nKvRt100::iPrimitiveSupervisor* supervisor = nullptr;
    {
        const tRecursiveLockGuard step(steps_);
        if (level_ != kRunning)
            verify(status);
        path.prepare(experts_, status);
        if (level_ != kRunning && level == kRunning)
            start(status);
        else if (level_ != kRunning)
            commit(status);
        if (status.code >= 0)
            supervisor = runtime_->beginStreamUse(path.getPrimitiveID(), status);
    }
    u32 count = 0;
    if (supervisor == nullptr) {
        raise(status, kStatusObjectMissing);
    } else {
        auto* const streams = nKvBroker100::castTo<Supervisor>(supervisor);
        if (streams == nullptr)
            raise(status, kStatusWrongClass);
        else if (auto* const stream = getStream(*streams, status); path.fits(stream, status))
            count = move(*stream);
        runtime_->endStreamUse(path.getPrimitiveID(), status);
    }
    if (status.code < 0)
        tPlatformClock::takeStep();
    return count;
}

u32 tTask::read(f64* values, u32 samplesPerChannel, u32 timeout, tStatus2& status) {
    return useStream<iInputStreamPrimitiveSupervisor>(input_, kRunning, status, [&](auto& stream) {
        return input_.read(stream, values, samplesPerChannel, timeout, status);
    });
}

u32 tTask::write(const f64* values, u32 samplesPerChannel, u32 timeout, tStatus2& status) {
    return useStream<iOutputStreamPrimitiveSupervisor>(output_, kCommitted, status, [&](auto& stream) {
        return output_.write(experts_, stream, values, samplesPerChannel, timeout, status);
    });
}

u32 tTask::readRaw(void* buffer, u32 samplesPerChannel, u32 timeout, tStatus2& status) {
    return useStream<iInputStreamPrimitiveSupervisor>(input_, kRunning, status, [&](auto& stream) {
        return stream.read(samplesPerChannel, timeout, buffer, nullptr, nullptr, status);
    });
}

u32 tTask::writeRaw(const void* buffer, u32 samplesPerChannel, u32 timeout, tStatus2& status) {
    return useStream<iOutputStreamPrimitiveSupervisor>(output_, kCommitted, status, [&](auto& stream) {
        return stream.write(samplesPerChannel, timeout, buffer, 0, status);
    });
}

// A thread that waits for the clock, or for another thread's wait to end, gets kStatusCancelled when the run
// ends meanwhile.
void tTask::waitForNextSampleClock(f64 seconds, u32& late, tStatus2& status) {
    if (level_ != kRunning)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;
    constexpr f64 kLongest = 1e9;  // seconds; a negative time has no limit, or is refused below
    u64 begin = 0;                 // of the wait for another thread's
    const bool isFinite = seconds >= 0 && seconds < kLongest;
    const tTimedLockGuard turn(clockWaits_, [&] {
        begin = tPlatformClock::now();
        return isFinite ? begin + static_cast<u64>(seconds * 1e9) : tPlatformClock::kNever;
    });
    if (isFinite && begin != 0)
        seconds = std::max(seconds - (tPlatformClock::now() - begin) / 1'000'000 / 1e3, 0.0);
    tStatus2 own;
    if (!turn.isHeld())
        raise(own, kStatusTimeout);
    else if (clockWaiter_ == nullptr)
        raise(own, kStatusNotSupported);
    else if (level_ == kRunning)
        clockWaiter_->waitForNextSampleClock(seconds, late, own);
    if (own.code == kStatusTimeout)
        tPlatformClock::takeStep();
    if (level_ != kRunning) {
        own.clear();
        raise(own, kStatusCancelled);
    }
    status.mergeStatus(own);
}

}  // namespace nKvExpert200
