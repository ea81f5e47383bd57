#include "stress/tReader.h"

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/streams.h"

namespace nStress {

// Mostly the buffer holds all that can come.
void tReader::drawBuffer() {
    const bool isTight = !isOnDemand_ && isBuffered() && !isRecordAtEnd_ && random_.oneIn(4);
    bufferSize_ = isTight ? random_.spreadCount(1, length_) : 0;
    overwrites_ = isTight && random_.oneIn(3);
}

void tReader::configureBuffer(tTask& task, tStatus2& status) const {
    const bool hasRing = !isOnDemand_ && isBuffered() && !isRecordAtEnd_;
    const f64 longest = 4 * (duration_ + scene_.getDelay() + scene_.round.stall) +
                        (scene_.isRealTime() ? kSecond : 5 * kMillisecond);
    const u32 ample = static_cast<u32>(rate_ * longest / kSecond) + 2 * kLongestBurst;
    setOrReset(task, kInputBufferSize, hasRing && (bufferSize_ != 0 || !isFinite()),
               bufferSize_ != 0 ? bufferSize_ : ample, status);
    setOrReset(task, kOverwriteMode, hasRing, overwrites_ ? kOverwrite : kDoNotOverwrite, status);
    setOrReset(task, kReadWaitMode, !isOnDemand_ && (isBuffered() || waitMode_ == kWaitBlocking), waitMode_,
               status);
}

// ---- Reading

void tReader::beginRun() {
    codes_.clear();
    endCode_ = 0;
    samplesAtFault_ = 0;
    mayRestart_ = false;
    salt_ = random_.next();
}

void tReader::use() {
    beginRun();
    i32 stopCode = 0;
    {
        tSurroundings surroundings;
        connect(surroundings);
        surroundings.begin();
        if (!readRun())
            return;
        stopCode = take("stop", [&](tStatus2& s) { task_->stop(s); });
    }
    mayRestart_ = true;
    while (endCode_ == 0 && isBuffered() && !mayBeCancelled())
        endCode_ = read(random_.spreadCount(1, 5000), 0);
    awaitMishap();
    checkRecord(stopCode);
}

// False when it has not begun.
bool tReader::readRun() {
    planStop();
    if (mishap_ == kAbort && isFinite() && !hasBorrowedClock() && random_.oneIn(2)) {
        endCode_ = read(length_, kWaitForever);  // which starts the task
        return true;
    }
    if (!start())
        return false;
    mayRestart_ = mishap_ == kAbort || mishap_ == kStop;
    expectMishap();
    meetRival();
    const bool readsBeyond = isBuffered() && random_.oneIn(2);
    while (endCode_ == 0 && (readsBeyond || !isFinite() || getDelivered() < length_) && !isStopDue()) {
        u32 wanted = random_.spreadCount(1 + length_ / 30, length_);
        if (!readsBeyond && isFinite())
            wanted = static_cast<u32>(std::min<u64>(wanted, length_ - getDelivered()));
        if (bufferSize_ != 0 && random_.oneIn(10))  // a reader who has something else to do
            sleepFor(duration_ * random_.spread(0.01, 1));
        const u32 timeout = drawTimeout();
        const i32 code = read(wanted, timeout);
        if (code != kStatusTimeout)
            endCode_ = code;
        else if (timeout == 0)
            sleepFor(duration_ / 10);
    }
    return true;
}

i32 tReader::read(u32 samples, u32 timeout) {
    const u32 channels = static_cast<u32>(channels_.size()), frameSize = getFrameSize();
    const bool isScaled = !mayRestart_ && random_.oneIn(2);
    const u64 begin = tPlatformClock::now();
    u32 count = 0;
    const i32 code =
        take(join("read of ", samples, " in ", static_cast<i32>(timeout), " ms, after ", getDelivered()),
             [&](tStatus2& s) {
                 if (isScaled) {
                     values_.resize(std::size_t{samples} * channels);
                     count = task_->read(values_.data(), samples, timeout, s);
                 } else {
                     frames_.resize(std::size_t{samples} * frameSize);
                     count = mayRestart_ ? readStream(samples, timeout, s)
                                         : task_->readRaw(frames_.data(), samples, timeout, s);
                 }
             });
    for (std::size_t sample = 0; sample < count; ++sample) {
        for (u32 channel = 0; channel < channels; ++channel)
            codes_.push_back(isScaled ? fromValue(channel, values_[sample * channels + channel])
                                      : fromFrame(channel, &frames_[sample * frameSize]));
    }
    check((count == samples) == (code == 0), "it has brought ", count);
    if (code == kStatusTimeout) {
        // The driver's clock counts microseconds.
        check(tPlatformClock::now() + kMicrosecond > begin + timeout * kMillisecond,
              "the time-out comes early");
        const u64 made = countSamples();
        if (isBuffered() && !isRecordAtEnd_ && scene_.isPunctual() && (isByDMA_ || keepsUp()) &&
            bufferSize_ == 0 && !hasMishapBegun_ && !scene_.isUpset && getWarning() == 0)
            check(made <= getDelivered() + getMostUnderWay() + getHeldUp(), "the board has ", made,
                  " and keeps them");
    }
    return code;
}

// Unlike the task's read it starts nothing, and so finds what a stop has left.
u32 tReader::readStream(u32 samples, u32 timeout, tStatus2& status) {
    nKvRt110::iRuntime& runtime = task_->getRuntime();
    for (const nKvRt100::iPrimitiveSettings* block : task_->getFiledSettings()) {
        const u32 id = block->getRuntimePrimitiveID(status);
        if (nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
                runtime.getPrimitiveSupervisor(id, status)) == nullptr)
            continue;
        auto* const streams = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
            runtime.beginStreamUse(id, status));
        if (streams == nullptr)
            return 0;
        auto* const stream = streams->getInputStream(status);
        const u32 count =
            stream != nullptr ? stream->read(samples, timeout, frames_.data(), nullptr, nullptr, status) : 0;
        runtime.endStreamUse(id, status);
        return count;
    }
    raise(status, kStatusObjectMissing);
    return 0;
}

// ---- What must have come of it

void tReader::compare(u64 first, u64 stride) {
    const u32 channels = static_cast<u32>(channels_.size());
    const i32* code = codes_.data();
    for (u64 sample = 0, end = getDelivered(); sample < end; ++sample) {
        for (u32 channel = 0; channel < channels; ++channel, ++code) {
            const i32 expected = getExpected(channel, first + sample * stride);
            if (*code != expected) {
                check(false, "sample ", sample, " of ", channels_[channel], " is ", *code, ", not ", expected,
                      " (the first was number ", first, ')');
                return;
            }
        }
    }
    countCompared(codes_.size());
}

bool tReader::mayLose(i32 code) const {
    const bool isTight = bufferSize_ != 0 || scene_.isRealTime();
    const bool isByInterrupts = mechanism_ == kInterrupts;
    if (code == getOverrunCode())
        return mishap_ == kClockFault && hasMishapBegun_;
    switch (code) {
        case kStatusFIFOOverflow:
            return (mishap_ == kBufferFault && hasMishapBegun_) ||
                   (isByDMA_ ? isTight || getHeldUp() >= getDepth() / 2 : !isByInterrupts || !keepsUp());
        case kStatusSamplesRefused:
            return isByInterrupts && !overwrites_ && (isTight || (!isFinite() && !keepsUp()));
        case kStatusTooMuchAtOnce: return isByInterrupts && !keepsUp();
        case kStatusBufferOverwritten: return overwrites_;
        default: return false;
    }
}

// The samples that come while DMA stands still.
u64 tReader::getHeldUp() const {
    return isByDMA_ && scene_.hasStallBegun
               ? static_cast<u64>(rate_ * scene_.round.stall / kSecond) + kLongestBurst
               : 0;
}

void tReader::checkRecord(i32 stopCode) {
    const u64 made = countSamples(), delivered = getDelivered();
    const bool isComplete = isFinite() && delivered == length_, isLost = mayLose(endCode_);
    const bool isWhole = isComplete && stopCode == 0 && otherStopCode_ == 0 && !isLost && !mayBeCancelled();
    // Nothing from behind an overrun counts, and from behind an overflow only what a full FIFO would have
    // held.
    const bool wasForced = mishap_ >= kBufferFault;
    const u64 end =
        wasForced ? std::min(made, samplesAtFault_ + (mishap_ == kBufferFault ? getDepth() + 1 : 0)) : made;
    const u64 first = delivered == 0 ? 0 : findFirst(isWhole, end);
    note(delivered, " read of ", made);
    compare(first);
    check(first + delivered <= end && (!isFinite() || delivered <= length_), "too many samples; only ", end,
          " were sound");
    if (stopCode != kWarningStoppedEarly)
        expect("the stop", stopCode);

    scene_.journal.count("ends of reading", isComplete           ? "complete"
                                            : isLost             ? "loss"
                                            : isCancel(endCode_) ? "cancelled"
                                                                 : "stopped");

    if (mayBeCancelled()) {
        check(endCode_ == 0 || isLost || isCancel(endCode_) || endCode_ == kStatusRunHasEnded ||
                  endCode_ == kWarningStoppedEarly,
              "the reading ends with ", endCode_);
    } else if (!isBuffered()) {
        check(endCode_ == 0 || isLost || (mishap_ == kStop && endCode_ == kStatusRunHasEnded),
              "the reading ends with ", endCode_);
    } else if (isLost) {
        // A record that waits on the board, or whose rest does, has told of its end before its transfer, and
        // a forced fault may come between.
        const bool waitsForRoom = countsItsRecord() && isFinite() && bufferSize_ != 0 && made >= length_;
        if (endCode_ != kStatusBufferOverwritten &&
            !((staysOnBoard() || waitsForRoom) && samplesAtFault_ == made))
            checkEnd(endCode_);
        if (isByDMA_ && bufferSize_ == 0 && !isRecordAtEnd_ && scene_.isPunctual() && getWarning() == 0)
            check(delivered + getMostUnderWay() + getHeldUp() >=
                      std::min<u64>(samplesAtFault_, isFinite() ? length_ : ~u64{0}),
                  "samples from before the fault at ", samplesAtFault_, " are missing");
    } else {
        const bool isCutOff = isFinite() && !isComplete;
        check(!wasForced || isComplete || first + delivered <= samplesAtFault_,
              "the fault has not been told");
        checkEnd(0);
        expect("the last read", endCode_, isCutOff ? kWarningStoppedEarly : kStatusRunHasEnded);
        if (!isRecordAtEnd_ && getWarning() == 0)
            expect("the stop", std::max(stopCode, otherStopCode_),
                   isCutOff && !(countsItsRecord() && made >= length_) ? kWarningStoppedEarly : 0);
        if (!isComplete && bufferSize_ == 0 &&
            !(isRecordAtEnd_ && delivered == 0))  // a stop may find a small buffer full
            check(first + delivered + getMostDroppedByStop() >= made, "samples are missing at the end");
    }
}

}  // namespace nStress
