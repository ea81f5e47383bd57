#include "kvvaror/dio/tChangeDetectionPrim.h"

#include "kvchipp/runAtomically.h"
#include "kvvarop/tDeadline.h"
#include "kvvarorlp/deviceStatus.h"

namespace nSylR100 {

using nKvChip100::runAtomically;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;

void tChangeDetectionPrim::initialize(iBus* bus, const nKvBroker100::tGUID& device,
                                      std::span<const std::unique_ptr<nSylP100::tImmedDigLatchingPrim>> ports,
                                      const nSylP100::tDeviceInfo& info, tStatus2& status) {
    bus_ = bus;
    device_ = device;
    ports_ = ports;
    setDeviceInfo(info, status);
    setEdges(0, 0, status);
    changed_.reset(syncOpen({.kind = kSyncEvent}, &status.code));
    readLock_.reset(syncOpen({.kind = kSyncMutex}, &status.code));
}

// ---- Life cycle

void tChangeDetectionPrim::link(const tLinks& links, tStatus2& status) {
    if (status.code < 0)
        return;
    links_ = links;
    committed_ = {};
    changeCount_ = takenCount_ = 0;
    isCancelled_ = hasMissedChange_ = false;
    setEdges(words.risingLines, words.fallingLines, status);
    attach(status);
    isLinked_ = true;
    undoOnError(status, [this](tStatus2& own) { unlink(own); });
}

void tChangeDetectionPrim::commit(tStatus2& status) {
    if (!isLinked_ || isRunning_)
        raise(status, kStatusWrongState);
    if (words.isStream && words.sampleWidth == 0)
        raise(status, kStatusInconsistent);
    std::vector<u8> sample;
    if (!tryAllocate(&status.code, [&] { sample.resize(words.isStream ? words.sampleWidth : 0); }))
        return;
    committed_ = words;
    setEdges(words.risingLines, words.fallingLines, status);
    exchangeSample(sample);
}

void tChangeDetectionPrim::start(tStatus2& status) {
    if (!isLinked_ || isRunning_)
        raise(status, kStatusWrongState);
    if (status.code < 0)
        return;
    runAtomically(bus_, status, [this] { takenCount_ = changeCount_; });
    isCancelled_ = false;
    isRunning_ = true;
    if (links_.action != nullptr)
        links_.action->arm(status);
    if (links_.reader != nullptr || links_.action != nullptr)
        enable(committed_.risingLines | committed_.fallingLines, status);
    if (status.code < 0)
        stop(status);
}

void tChangeDetectionPrim::stop(tStatus2& status) {
    if (!isRunning_)
        return;
    runMerged(status, [this](tStatus2& own) { disable(own); });
    isRunning_ = false;
    wakeReader();
    if (links_.action != nullptr)
        runMerged(status, [this](tStatus2& own) { links_.action->disarm(own); });
    if (!committed_.isStream)
        return;
    const tStatus2 result = status;
    runMerged(status, [&](tStatus2& own) {
        if (links_.dmaTap != nullptr)
            links_.dmaTap->stopTransfer(result, own);
        else
            nKvRt110::postEnd(links_.events, result, own);
    });
}

void tChangeDetectionPrim::uncommit(tStatus2& status) {
    stop(status);
    committed_ = {};
    std::vector<u8> none;
    exchangeSample(none);
}

void tChangeDetectionPrim::unlink(tStatus2& status) {
    if (!std::exchange(isLinked_, false))
        return;
    uncommit(status);
    runMerged(status, [this](tStatus2& own) { detach(own); });
    runMerged(status, [this](tStatus2& own) { setEdges(0, 0, own); });
    links_ = {};
}

// The caller allocates and frees the memory, which an atomic sequence must not do.
void tChangeDetectionPrim::exchangeSample(std::vector<u8>& sample) {
    runAtomically(bus_, nullptr, [&] {
        sample_.swap(sample);
        takenCount_ = changeCount_;
    });
}

// ---- Samples

bool tChangeDetectionPrim::onChange(bool wasLostByHardware) {
    if (links_.reader != nullptr) {
        sampleStatus_.clear();
        for (const auto& port : ports_)
            port->latch(sampleStatus_);
        if (wasLostByHardware)
            hasMissedChange_ = true;
        if (!sample_.empty())
            links_.reader->read(nKvDigP100::kAllLines, static_cast<u32>(sample_.size()), sample_.data(),
                                sampleStatus_);
    }
    if (links_.action != nullptr)
        links_.action->fire(changeCount_, 0);
    ++changeCount_;
    return links_.reader != nullptr;
}

u32 tChangeDetectionPrim::read(u32 samples, u32 timeout, void* buffer, const u8* mask,
                               nKvStream100::iTimingListener* listener, tStatus2& status) {
    if (buffer == nullptr)
        raise(status, kStatusNoLinePrimitive, {"tChangeDetectionPrim", tReportID{265}});
    const tSyncGuard alone(readLock_.get(), kWaitForever, &status.code);
    nSylP100::tDeadline deadline;
    deadline.setTimeout(timeout, kMilliseconds, &status.code);
    deadline.startIfFinite(&status.code);
    const tHostTimeAbsolute time = listener != nullptr ? tHostSysInfo::getTime() : tHostTimeAbsolute();

    u8* next = static_cast<u8*>(buffer);
    u32 done = 0;
    while (done < samples && status.code >= 0) {
        const bool wasRunning = isRunning_;  // read first: the last change and the stop may come now
        if (isCancelled_) {
            raise(status, kStatusCancelled);
        } else if (const u32 bytes = takeSample(next, mask, status)) {
            next += bytes;
            if (++done < samples && deadline.endsLooking(&status.code))
                raise(status, kStatusTimeout, {"tChangeDetectionPrim", tReportID{288}});
        } else if (!wasRunning) {
            raise(status, kStatusRunHasEnded);
        } else if (deadline.endsLooking(&status.code)) {
            nSylRLP100::raiseWithDevice(status, kStatusTimeout, device_,
                                        {"tChangeDetectionPrim", tReportID{299}});
        } else if (status.code >= 0) {
            changed_->wait(std::max(deadline.waitTimeout(&status.code), 1u), nullptr);
        }
    }
    if (done != 0)
        nKvStream100::tellTiming(listener, time, {}, status);
    return done;
}

// Copies the last sample and returns its size in bytes, or 0 when no line has changed since the last call.
u32 tChangeDetectionPrim::takeSample(u8* target, const u8* mask, tStatus2& status) {
    u32 bytes = 0;
    runAtomically(bus_, status, [&] {
        if (sample_.empty() || links_.reader == nullptr)
            return raise(status, kStatusNoLinePrimitive);
        const u64 changes = changeCount_ - std::exchange(takenCount_, changeCount_);
        if (changes == 0)
            return;
        if (changes > 1)
            hasMissedChange_ = true;
        status.mergeStatus(sampleStatus_);
        for (; status.code >= 0 && bytes < sample_.size(); ++bytes)
            target[bytes] = mask != nullptr ? sample_[bytes] & mask[bytes] : sample_[bytes];
    });
    return bytes;
}

void tChangeDetectionPrim::cancel() {
    isCancelled_ = true;
    wakeReader();
}

}  // namespace nSylR100
