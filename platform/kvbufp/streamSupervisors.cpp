/*
 * Runs the application's side of buffered streams. A user-mode supervisor borrows the buffer of
 * the kernel-mode supervisor named in its settings, prepares it at commit and begins a run at
 * start, and reads and writes go straight to that buffer. The shared template handles linking,
 * runs and the notice of a run's end, while the input and output classes add their own part of the
 * run's description in describe. The buffer pointer is valid only between linkResource and
 * unlinkResource.
 */
#include "kvbufp/streamSupervisors.h"

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/findSupervisor.h"

namespace nKvBufR100 {

namespace {

using nKvDiag100::tStatus2;

}  // namespace

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::initialize(const nKvRt100::iPrimitiveSettings& settings,
                                                          nKvRt100::iRuntimeFacade* runtime,
                                                          tStatus2& status) {
    this->deploy(settings, status);
    // Kept beyond this call, since getSampleAggregatesProduced sends its control through it.
    runtime_ = runtime;
    using tEvents = nKvRt110::iSoftwareActionStreamWritable;
    if (status.code >= 0)
        events_ = nKvBroker100::castTo<tEvents>(
            runtime->getService(nKvBroker100::staticGetClass<tEvents>(), status));
}

// Only finds the owner of the buffer. The buffer itself is taken in linkResource.
template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::link(nKvRt100::iPrimitiveSupervisorMap& map,
                                                    tStatus2& status) {
    boardSide_ = nKvRt100::findSupervisor<BoardSide>(map, settings_.getKernelPrimitiveID(), status);
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::unlink(tStatus2&) {
    boardSide_ = nullptr;
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::reserveResource(tStatus2& status) {
    open(status);
    if (status.code < 0 || events_ == nullptr || settings_.getIsEventMessagingEnabled() == 0)
        return;
    events_->registerAction(nKvRt110::kActionDone, status);
    events_->registerAction(nKvRt110::kActionStatus, status);
    // Remembers what was really registered, so that releaseResource undoes just that, and nothing
    // after a reservation that ended early.
    areEventsRegistered_ = true;
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::releaseResource(tStatus2& status) {
    close();
    if (!areEventsRegistered_)
        return;
    events_->unregisterAction(nKvRt110::kActionDone, status);
    events_->unregisterAction(nKvRt110::kActionStatus, status);
    areEventsRegistered_ = false;
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::linkResource(tStatus2& status) {
    if (status.code < 0)
        return;
    if (boardSide_ == nullptr) {
        raise(status, kStatusObjectMissing);
        return;
    }
    // The buffer learns of the run before buffer_ is set, so requestCancel cannot reach it any
    // earlier.
    boardSide_->getBuffer().expect(getRun());
    const std::lock_guard lock(bufferMutex_);
    buffer_ = &boardSide_->getBuffer();
}

// The order matters: the run is stopped and the memory freed, then a pending end notice is
// awaited, because tell still reads the final status through buffer_. Only then is the pointer
// cleared.
template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::unlinkResource(tStatus2&) {
    uncommit();
    waitUntilTold();
    const std::lock_guard lock(bufferMutex_);
    buffer_ = nullptr;
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::requestCancel(tStatus2&) {
    // The lock keeps linkResource and unlinkResource from changing the pointer between the test
    // and the call. Without a linked buffer there is nothing to cancel.
    const std::lock_guard lock(bufferMutex_);
    if (buffer_ != nullptr)
        buffer_->cancel();
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::commit(tStatus2& status) {
    // A run that is still going must end before the buffer is prepared anew.
    endRun();
    if (isLinked(status))
        buffer_->prepare(getRun(), status);
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::start(tStatus2& status) {
    endRun();
    waitUntilTold();  // the task hears of the last run's end before the next run begins
    // The run is described afresh from the settings at each start, not kept from commit.
    if (isLinked(status))
        buffer_->begin(getRun(), status);
}

// Does nothing without a buffer, so stopping and uncommitting also work on a task that was never
// linked.
template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::endRun() {
    if (buffer_ != nullptr)
        buffer_->stop();
}

// Stops before freeing, so that no run goes on in memory that is given back.
template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::uncommit() {
    endRun();
    if (buffer_ != nullptr)
        buffer_->free();
}

// Looks at the pointer alone and ignores an earlier error in status. Callers that must do nothing
// after an error test the code themselves, as read and write do.
template <class Settings, class BoardSide>
bool tUserModeSupervisor<Settings, BoardSide>::isLinked(tStatus2& status) const {
    if (buffer_ == nullptr)
        raise(status, kStatusObjectMissing);
    return buffer_ != nullptr;
}

// Fills in what both directions share, then lets describe add the rest. A null endNotice means
// that nobody is told of the end.
template <class Settings, class BoardSide>
tStreamRun tUserModeSupervisor<Settings, BoardSide>::getRun() {
    tStreamRun run{
        .aggregateSize = settings_.getSampleAggregateSizeInBytes(),
        .bufferSize = settings_.getMainBufferSizeInSampleAggregates(),
        .behavior = settings_.getBehavior(),
        .sleepTime = settings_.getSleepTime(),
        .endNotice = settings_.getIsEventMessagingEnabled() != 0 ? this : nullptr,
    };
    describe(run);
    return run;
}

template <class Settings, class BoardSide>
void tUserModeSupervisor<Settings, BoardSide>::tell() {
    // Nobody waits for the result of this post, so its status is dropped.
    tStatus2 dropped;
    nKvRt110::postEnd(events_, buffer_->getFinalStatus(), dropped);
}

// The template's members are defined in this source file, so both directions are instantiated here
// for the other files to link against. A further pair of settings and board side needs its own
// line.
template class tUserModeSupervisor<tBufferInputStreamUserModeSettings,
                                   tBufferInputStreamKernelModeSupervisor>;
template class tUserModeSupervisor<tBufferOutputStreamUserModeSettings,
                                   tBufferOutputStreamKernelModeSupervisor>;

// ---- Input

void tBufferInputStreamUserModeSupervisor::describe(tStreamRun& run) const {
    // Must come first, as isRecordAtEnd below depends on run.total. With a total of 1000 and 200
    // pre-trigger aggregates the record lies at the end. With IsContinuous set the total becomes
    // 0, and the 200 no longer count.
    run.total = settings_.getIsContinuous() != 0 ? 0 : settings_.getTotalSampleAggregatesToAcquire();
    run.isOverwritingAllowed = settings_.getIsOverwritingInMainBufferAllowed() != 0;
    run.isRecordAtEnd = run.total != 0 && settings_.getPreReferenceTriggerSampleAggregates() != 0;
    run.aggregatesPerSecond = settings_.getSampleAggregatesPerSecond();
}

nKvStream100::iInputStream* tBufferInputStreamUserModeSupervisor::getInputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

u32 tBufferInputStreamUserModeSupervisor::read(u32 samples, u32 timeout, void* buffer, const u8* mask,
                                               nKvStream100::iTimingListener* listener, tStatus2& status) {
    if (status.code < 0 || !isLinked(status))
        return 0;
    tSampleTimes times;
    // Times are asked for only if somebody listens, and are passed on only if samples were read,
    // since an empty read has no first sample to date.
    const u32 count = buffer_->read(samples, timeout, static_cast<u8*>(buffer), mask,
                                    listener != nullptr ? &times : nullptr, status);
    if (count != 0)
        nKvStream100::tellTiming(listener, times.first, times.period, status);
    return count;
}

// Answers 0 on an earlier error, and also without a buffer, where status then tells the difference
// from an empty one.
u32 tBufferInputStreamUserModeSupervisor::getAvailableSamples(tStatus2& status) {
    return status.code >= 0 && isLinked(status) ? buffer_->getReadableAggregates() : 0;
}

// ---- Output

void tBufferOutputStreamUserModeSupervisor::describe(tStreamRun& run) const {
    run.isOutput = true;
    run.isRegenerating = settings_.getIsRegenerationFromMainBufferAllowed() != 0;
}

// A board that generates from its own memory repeats the whole buffer. If the application's samples do not
// fill it in whole rounds, the last round would be cut off each time.
void tBufferOutputStreamUserModeSupervisor::start(tStatus2& status) {
    // With a buffer of 1000 aggregates, 250 written ones fit four times, while 300 would leave 100
    // over and the start is refused. The check comes before the common start, so a refusal does
    // not touch the buffer's current run.
    if (isLinked(status) && settings_.getUseOnlyOnboardMemory() != 0 && !buffer_->holdsWholeRounds())
        return raise(status, kStatusNoSamplesToGenerate);
    tUserModeSupervisor::start(status);
}

void tBufferOutputStreamUserModeSupervisor::stop() {
    tUserModeSupervisor::stop();
    // Rewinds only after the run has been stopped.
    if (buffer_ != nullptr)
        buffer_->rewind();
}

// A task is also cancelled when its start has failed. It keeps the samples that it has written for the next
// start.
void tBufferOutputStreamUserModeSupervisor::cancel() {
    // This also rewinds the buffer, so keep must follow it.
    stop();
    if (buffer_ != nullptr)
        buffer_->keep();
}

nKvStream100::iOutputStream* tBufferOutputStreamUserModeSupervisor::getOutputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

// The unnamed argument has no effect on the write. The result is the buffer's own count, or 0 if
// the call is turned away.
u32 tBufferOutputStreamUserModeSupervisor::write(u32 samples, u32 timeout, const void* buffer, u32,
                                                 tStatus2& status) {
    if (status.code < 0 || !isLinked(status))
        return 0;
    return buffer_->write(samples, timeout, static_cast<const u8*>(buffer), status);
}

u32 tBufferOutputStreamUserModeSupervisor::continueWrite(u32 samples, u32 timeout, const void* buffer,
                                                         tStatus2& status) {
    if (status.code < 0 || !isLinked(status))
        return 0;
    return buffer_->continueWrite(samples, timeout, static_cast<const u8*>(buffer), status);
}

u32 tBufferOutputStreamUserModeSupervisor::getAvailableSpace(tStatus2& status) {
    return status.code >= 0 && isLinked(status) ? buffer_->getWriteableAggregates() : 0;
}

// The primitive answers the count, then the status code of reading it.
u64 tBufferOutputStreamUserModeSupervisor::getSampleAggregatesProduced(tStatus2& status) {
    // Room for 12 bytes: 8 for the count and 4 for the code. The reads below must follow the same
    // order.
    nKvRt100::tFixedSizeControlParameterBlock answer(sizeof(u64) + sizeof(i32), status);
    runtime_->control({settings_.getSampleAggregatesProducedPrimitiveID(),
                       settings_.getSampleAggregatesProducedControlCode()},
                      nullptr, &answer, status);
    // After a failed control call the block holds no answer to read.
    if (status.code < 0)
        return 0;
    nKvRt100::tDelegatingControlParameterBlock reader(answer);
    const u64 count = reader.readU64(&status.code);
    // control reports on the call, this code on the counting itself, so status is tested once more
    // before the count is returned.
    raise(status, reader.readI32(&status.code));
    return status.code >= 0 ? count : 0;
}

}  // namespace nKvBufR100
