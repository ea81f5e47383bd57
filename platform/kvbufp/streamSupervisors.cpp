#include "kvbufp/streamSupervisors.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvBufR100 {

namespace {

using nKvDiag100::tStatus2;

}  // namespace

void tBufferInputStreamUserModeSupervisor::initialize(const nKvRt100::iPrimitiveSettings& settings,
                                                      nKvRt100::iRuntimeFacade* runtime, tStatus2& status) {
    deploy(settings, status);
    using tEvents = nKvRt110::iSoftwareActionStreamWritable;
    if (status.code >= 0)
        events_ = nKvBroker100::castTo<tEvents>(
            runtime->getService(nKvBroker100::staticGetClass<tEvents>(), status));
}

void tBufferInputStreamUserModeSupervisor::link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) {
    boardSide_ = find<tBufferInputStreamKernelModeSupervisor>(settings_.getKernelPrimitiveID(), map, status);
}

void tBufferInputStreamUserModeSupervisor::unlink(tStatus2&) {
    boardSide_ = nullptr;
}

void tBufferInputStreamUserModeSupervisor::reserveResource(tStatus2& status) {
    open(status);
    if (status.code < 0 || events_ == nullptr || settings_.getIsEventMessagingEnabled() == 0)
        return;
    events_->registerAction(nKvRt110::kActionDone, status);
    events_->registerAction(nKvRt110::kActionStatus, status);
    areEventsRegistered_ = true;
}

void tBufferInputStreamUserModeSupervisor::releaseResource(tStatus2& status) {
    close();
    if (!areEventsRegistered_)
        return;
    events_->unregisterAction(nKvRt110::kActionDone, status);
    events_->unregisterAction(nKvRt110::kActionStatus, status);
    areEventsRegistered_ = false;
}

void tBufferInputStreamUserModeSupervisor::linkResource(tStatus2& status) {
    if (status.code < 0)
        return;
    if (boardSide_ == nullptr) {
        raise(status, kStatusObjectMissing);
        return;
    }
    boardSide_->getBuffer().expect(getRun());
    const std::lock_guard lock(bufferMutex_);
    buffer_ = &boardSide_->getBuffer();
}

void tBufferInputStreamUserModeSupervisor::unlinkResource(tStatus2&) {
    stop();
    waitUntilTold();
    const std::lock_guard lock(bufferMutex_);
    buffer_ = nullptr;
}

void tBufferInputStreamUserModeSupervisor::requestCancel(tStatus2&) {
    const std::lock_guard lock(bufferMutex_);
    if (buffer_ != nullptr)
        buffer_->cancel();
}

void tBufferInputStreamUserModeSupervisor::commit(tStatus2& status) {
    stop();
    if (isLinked(status))
        buffer_->prepare(getRun(), status);
}

void tBufferInputStreamUserModeSupervisor::start(tStatus2& status) {
    stop();
    waitUntilTold();  // of the run before
    if (isLinked(status))
        buffer_->begin(getRun(), status);
}

void tBufferInputStreamUserModeSupervisor::stop() {
    if (buffer_ != nullptr)
        buffer_->stop();
}

void tBufferInputStreamUserModeSupervisor::uncommit() {
    stop();
    if (buffer_ != nullptr)
        buffer_->free();
}

bool tBufferInputStreamUserModeSupervisor::isLinked(tStatus2& status) const {
    if (buffer_ == nullptr)
        raise(status, kStatusObjectMissing);
    return buffer_ != nullptr;
}

tInputRun tBufferInputStreamUserModeSupervisor::getRun() {
    const u64 total = settings_.getIsContinuous() != 0 ? 0 : settings_.getTotalSampleAggregatesToAcquire();
    return {
        .aggregateSize = settings_.getSampleAggregateSizeInBytes(),
        .bufferSize = settings_.getMainBufferSizeInSampleAggregates(),
        .total = total,
        .isOverwritingAllowed = settings_.getIsOverwritingInMainBufferAllowed() != 0,
        .isRecordAtEnd = total != 0 && settings_.getPreReferenceTriggerSampleAggregates() != 0,
        .aggregatesPerSecond = settings_.getSampleAggregatesPerSecond(),
        .behavior = settings_.getBehavior(),
        .sleepTime = settings_.getSleepTime(),
        .endNotice = settings_.getIsEventMessagingEnabled() != 0 ? this : nullptr,
    };
}

void tBufferInputStreamUserModeSupervisor::tell() {
    tStatus2 dropped;
    nKvRt110::postEnd(events_, buffer_->getFinalStatus(), dropped);
}

nKvStream100::iInputStream* tBufferInputStreamUserModeSupervisor::getInputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

u32 tBufferInputStreamUserModeSupervisor::read(u32 samples, u32 timeout, void* buffer, const u8* mask,
                                               nKvStream100::iTimingListener* listener, tStatus2& status) {
    if (status.code < 0 || !isLinked(status))
        return 0;
    tSampleTimes times;
    const u32 count = buffer_->read(samples, timeout, static_cast<u8*>(buffer), mask,
                                    listener != nullptr ? &times : nullptr, status);
    if (count == 0 || listener == nullptr)
        return count;
    tStatus2 told;
    listener->setFirstSampleTime(times.first, told);
    listener->setSamplePeriod(times.period, told);
    status.mergeStatus(told);
    return count;
}

u32 tBufferInputStreamUserModeSupervisor::getAvailableSamples(tStatus2& status) {
    return status.code >= 0 && isLinked(status) ? buffer_->getReadableAggregates() : 0;
}

}  // namespace nKvBufR100
