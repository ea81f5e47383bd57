#include "kvvarop/ai/tBaseAIDeviceFIFO.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

tBaseAIDeviceFIFO::tBaseAIDeviceFIFO(const tGeometry& geometry, std::unique_ptr<iInterruptSource> overflow,
                                     std::unique_ptr<iInterruptSource> data, tStatus2& status)
    : geometry_(geometry),
      overflow_(*this, std::move(overflow), status),
      data_(*this, std::move(data), status) {}

tBaseAIDeviceFIFO::~tBaseAIDeviceFIFO() {
    tStatus2 status;
    if (state_ == tState::kArmed)
        disarm(status);
    if (state_ == tState::kCommitted)
        uncommit(status);
}

void tBaseAIDeviceFIFO::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    overflow_.attachIf(!overflowObservers_.isEmpty() && !overwrites(), status);
    data_.attachIf(!dataObservers_.isEmpty(), status);
    program(status);
    state_ = tState::kCommitted;
    nSylRLP100::undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tBaseAIDeviceFIFO::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    rest_.reset();
    state_ = tState::kArmed;
    overflow_.enable(status);
    data_.enable(status);
    setRunning(true, status);
    nSylRLP100::undoOnError(status, [this](tStatus2& own) { disarm(own); });
}

void tBaseAIDeviceFIFO::disarm(tStatus2& status) {
    state_ = tState::kCommitted;
    runMerged(status, [this](tStatus2& own) { setRunning(false, own); });
    overflow_.disable();
    data_.disable();
    overflowObservers_.forgetWork();
}

void tBaseAIDeviceFIFO::uncommit(tStatus2&) {
    overflow_.detach();
    data_.detach();
    state_ = tState::kUncommitted;
}

void tBaseAIDeviceFIFO::addOverflowObserver(iAIOverflowObserver& observer, tStatus2& status) {
    overflowObservers_.add(observer, status);
}

void tBaseAIDeviceFIFO::addDataObserver(iAIFIFOObserver& observer, tStatus2& status) {
    dataObservers_.add(observer, status);
}

void tBaseAIDeviceFIFO::removeOverflowObserver(iAIOverflowObserver& observer) {
    overflowObservers_.remove(observer);
}

void tBaseAIDeviceFIFO::removeDataObserver(iAIFIFOObserver& observer) {
    dataObservers_.remove(observer);
}

void tBaseAIDeviceFIFO::setWaitThreshold(u32 threshold, tStatus2& status, bool flushesNow) {
    if (status.code < 0)
        return;
    waitThreshold_ = threshold;
    // Where the condition is a full FIFO, a reader goes on until it is empty. What was left would make it
    // full again in the middle of a scan, and it would overflow.
    isReadyAtHalf_ = threshold != 0 && getDataInterruptCondition(status) == tAIFIFOCondition::kHalfFull;
    stageRequest(status);
    if (flushesNow)
        flushLevels(status);
}

void tBaseAIDeviceFIFO::setWaitThresholdKind(tAIFIFOThreshold kind, tStatus2& status, bool flushesNow) {
    u32 threshold = 0xFFFFFFFF;
    switch (kind) {
        case tAIFIFOThreshold::kNone: threshold = 0; break;
        case tAIFIFOThreshold::kHalf: threshold = geometry_.size / 2; break;
        case tAIFIFOThreshold::kWhole: threshold = geometry_.size; break;
    }
    setWaitThreshold(threshold, status, flushesNow);
}

bool tBaseAIDeviceFIFO::isDataReady(tStatus2& status) {
    return isReadyAtHalf_ ? isHalfFull(status) : !isEmpty(status);
}

void tBaseAIDeviceFIFO::beginRest() {
    constexpr u32 kLongest = 3;  // the disarm of a tap waits for 5 s
    restTaken_ = 0;
    restLimit_ = countRest();
    rest_.reset();
    rest_.arm(kLongest, kSeconds, nullptr);
    rest_.start(nullptr);
}

// Nothing comes any more, so more than there was at the beginning is enough to tell. What a large memory may
// hold takes too long for that. There the time tells, but not alone: the thread may have been held up.
bool tBaseAIDeviceFIFO::isRestOverdue(u32 samples, tStatus2& status) {
    constexpr u64 kQuicklyRead = 1 << 15;
    if (!rest_.isRunning())
        return false;
    restTaken_ += samples;
    if (restTaken_ <= restLimit_ && (restTaken_ <= kQuicklyRead || !rest_.isLimitReached(&status.code)))
        return false;
    raise(status, kStatusFIFONotEmptied);
    return true;
}

bool tBaseAIDeviceFIFO::handleOverflow(tStatus2& status) {
    if (!overflowObservers_.notify(*this, status))
        return false;
    overflow_.pause();
    return true;
}

void tBaseAIDeviceFIFO::finishOverflow(tStatus2& status) {
    overflowObservers_.deferredNotify(*this, status);
    if (isRunning())
        overflow_.resume(status);
}

bool tBaseAIDeviceFIFO::handleData(tStatus2& status) {
    dataObservers_.forEach([&](iAIFIFOObserver& observer) { observer.notifyData(*this, status); });
    if (status.code < 0)
        data_.pause();
    return false;
}

}  // namespace nSylP100
