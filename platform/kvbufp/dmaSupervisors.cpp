/*
 * Lets a task borrow a DMA channel and move samples between that channel and a stream's buffer.
 * The tap reserves the channel at the device registrar, configures it at commit and starts and
 * stops it. The coordinator finds the tap and the stream's buffer owner by the primitive ids in
 * its settings, and joins the two in linkResource. The tap must therefore have reserved its
 * channel before the coordinator links its resources.
 */
#include "kvbufp/dmaSupervisors.h"

#include "kvbufp/streamSupervisors.h"
#include "kvdiagp/statusHelpers.h"
#include "kvrtp/findSupervisor.h"

namespace nKvBufD100 {

using nKvDiag100::tStatus2;

// ---- The DMA tap

// A board that is not registered has been removed. All resources of a task report that with the same code.
void tDMATapPrimitiveSupervisor::reserveResource(tStatus2& status) {
    // The id is copied because releaseResource must name the device that lent the channel.
    device_ = settings_.getDeviceGUID();
    if (status.code < 0)
        return;
    // A separate status shows that the missing object comes from this very call. Only that code is
    // translated, and other results are merged as they are.
    tStatus2 own;
    channel_ = tDeviceRegistrar::reserveChannel(device_, own);
    if (own.code == kStatusObjectMissing)
        raise(status, kStatusResourceGone);
    else
        status.mergeStatus(own);
}

void tDMATapPrimitiveSupervisor::releaseResource(tStatus2& status) {
    tDeviceRegistrar::releaseChannel(device_, channel_, status);
    channel_ = nullptr;
}

iDMAChannel* tDMATapPrimitiveSupervisor::getDMAChannel(tStatus2& status) {
    return status.code >= 0 ? channel_ : nullptr;
}

// Without a channel, or on an earlier error, the answer is 0xFFFFFFFF.
u32 tDMATapPrimitiveSupervisor::getDMAChannelNumber(tStatus2& status) {
    constexpr u32 kNumber = 4, kNoChannel = 0xFFFFFFFF;
    return status.code >= 0 && channel_ != nullptr ? channel_->getAttribute(kNumber, &status.code)
                                                   : kNoChannel;
}

void tDMATapPrimitiveSupervisor::commit(tStatus2& status) {
    if (hasChannel(status))
        settings_.getDMAConfiguration().applyTo(*channel_, &status.code);
}

// Samples that already wait for the channel have moved when this returns.
void tDMATapPrimitiveSupervisor::start(tStatus2& status) {
    if (!hasChannel(status))
        return;
    channel_->control(kDMAStart, &status.code);
    channel_->poll(&status.code);
}

void tDMATapPrimitiveSupervisor::stop() {
    // stop has no status to report to, so the result of the control call is dropped.
    if (channel_ != nullptr)
        channel_->control(kDMAStop, nullptr);
}

bool tDMATapPrimitiveSupervisor::hasChannel(tStatus2& status) const {
    if (channel_ == nullptr)
        raise(status, kStatusObjectMissing);
    // The answer concerns the channel alone. With an earlier error in status and a channel present
    // it is still true, and that code goes on into the channel's calls.
    return channel_ != nullptr;
}

// ---- The transfer coordinator

void tDMATransferCoordinatorPrimitiveSupervisor::link(nKvRt100::iPrimitiveSupervisorMap& map,
                                                      tStatus2& status) {
    stream_ = nKvRt100::findSupervisor<nKvBufR100::tStreamBufferOwner>(
        map, settings_.getKernelModeStreamPrimitiveID(), status);
    tap_ = nKvRt100::findSupervisor<iDMAChannelSupervisor>(map, settings_.getDMATapPrimitiveID(), status);
}

void tDMATransferCoordinatorPrimitiveSupervisor::unlink(tStatus2&) {
    stream_ = nullptr;
    tap_ = nullptr;
}

void tDMATransferCoordinatorPrimitiveSupervisor::linkResource(tStatus2& status) {
    if (status.code < 0)
        return;
    // getDMAChannel also gives null when the tap has not reserved a channel yet, which ends in
    // kStatusObjectMissing here.
    iDMAChannel* const channel = tap_ != nullptr ? tap_->getDMAChannel(status) : nullptr;
    if (stream_ == nullptr || channel == nullptr)
        return raise(status, kStatusObjectMissing);
    coordinator_.connect(stream_->getBuffer(), *channel);
}

void tDMATransferCoordinatorPrimitiveSupervisor::start(tStatus2& status) {
    // A total of 0 stands for a run without an end, so a continuous run ignores the total in the
    // settings. A finite run of 1000 aggregates of 4 bytes gets 4000 bytes.
    const u64 total = settings_.getIsContinuous() != 0 ? 0 : settings_.getTotalSampleAggregatesToTransfer();
    const u32 aggregate = settings_.getSampleAggregateSizeInBytes();
    u64 bytes = 0;
    // The builtin stores the wrapped product on overflow: 2^61 + 1 aggregates of 8 bytes would
    // leave 8, a far too short total.
    if (__builtin_mul_overflow(total, u64{aggregate}, &bytes))
        bytes = 0;  // no run moves so much: without a total
    coordinator_.start(
        {.total = bytes, .aggregate = aggregate, .isRestDropped = settings_.getIsOverTransferAllowed() != 0},
        status);
}

}  // namespace nKvBufD100
