#include "stress/tWriter.h"

#include <algorithm>

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"

namespace nStress {

// ---- Drawing

void tWriter::drawSource(u32 granularity, bool mayStayOnBoard) {
    const auto roundUp = [&](u32 samples) { return (samples + granularity - 1) / granularity * granularity; };
    length_ = roundUp(length_);
    source_ = random_.choose({kRepeatedBuffer, kFeeding, kFeeding, mayStayOnBoard ? kBoardMemory : kFeeding});
    if (!hasBuffer())
        source_ = kFeeding;
    if (!isBuffered() && mishap_ >= kBufferFault)  // only a write would tell of it
        mishap_ = kNoMishap;
    isLazy_ = source_ == kFeeding && random_.oneIn(3);
    // An interrupt may take a whole FIFO at once, and a writer who waits sleeps for a millisecond.
    const u32 ample = 3 * getDepth() + static_cast<u32>(2 * rate_ * kMillisecond / kSecond);
    if (source_ == kFeeding)
        bufferSize_ = isLazy_            ? random_.spreadCount(2, length_ + 1)
                      : random_.oneIn(4) ? std::min(length_, ample)
                                         : ample;
    else
        bufferSize_ = random_.spreadCount(
            2, std::max(source_ == kBoardMemory ? std::min(length_, getDepth() / 2) : length_, 2u));
    bufferSize_ = roundUp(std::max(bufferSize_, 2u));
    firstWrite_ = source_ == kFeeding ? std::min(bufferSize_, length_) : bufferSize_;
}

std::string tWriter::describeSource() const {
    constexpr const char* kSources[]{", repeated", ", repeated on the board", ", fed"};
    return join(describeTiming(), kSources[source_], isLazy_ ? " lazily" : "");
}

void tWriter::configureBuffer(tTask& task, tStatus2& status) const {
    setOrReset(task, kOutputBufferSize, hasBuffer(), bufferSize_, status);
    setOrReset(task, kRegenerationMode, hasBuffer(), source_ == kFeeding ? kDoNotRegenerate : kRegenerate,
               status);
    setOrReset(task, kWriteWaitMode, hasBuffer(), waitMode_, status);
}

// ---- Writing

void tWriter::use() {
    i32 writeCode = 0, stopCode = 0;
    {
        if (!fill())
            return;
        takeFromPins();
        codes_.clear();
        tSurroundings surroundings;
        connect(surroundings);
        surroundings.begin();
        if (!startFilled())
            return;
        planStop();
        expectMishap();
        meetRival();
        writeCode = isBuffered() ? feed() : feedFIFO();
        if (writeCode == 0 && !mayBeCancelled())  // else he may not have given it all
            awaitEnd();
        if (isBuffered() && (writeCode < 0 || hasFaultCome_))
            checkEndIsHeard();
        wasFaultBeforeStop_ = hasFaultCome_;
        stopCode = take("stop", [&](tStatus2& s) { task_->stop(s); });
    }
    awaitMishap();
    takeFromPins();
    checkRun(writeCode, stopCode);
    hasEndedAlone_ = mishap_ != kAbort && mishap_ != kStop;
}

// A buffer that is repeated serves the next run too. What he has written after another thread's stop would.
bool tWriter::fill() {
    const bool isAsLeft = std::exchange(hasEndedAlone_, false) && isRerun_;
    if (isAsLeft && source_ != kFeeding && random_.oneIn(2)) {
        return true;
    }
    salt_ = random_.next();
    written_ = 0;
    mixtures_.clear();
    warnedAt_.reset();
    if (!isBuffered())
        return succeeds("commit", [&](tStatus2& s) { task_->commit(s); });
    return (isAsLeft || !isRerun_ || succeeds("uncommit", [&](tStatus2& s) { task_->uncommit(s); })) &&
           expect("the first write", write(firstWrite_, 0));
}

// Interrupts begin to refill before the start.
bool tWriter::startFilled() {
    const i32 code = take("start", [&](tStatus2& s) { task_->start(s); });
    mayHaveCommitted_ = mayBeCancelled();
    const bool isDry =
        code == kStatusFIFOUnderflow || code == kStatusNoSamplesToGenerate || code == kStatusSamplesRefused;
    const bool mayBeDropped = scene_.isUpset;  // a reset since the write drops the samples
    return !(isDry && (mayBeDropped || mayFail(code))) && expect("start", code);
}

i32 tWriter::write(u32 samples, u32 timeout) {
    tCall call{written_, samples, timeout};
    make(call);
    written_ += call.count;
    mayHaveCommitted_ = mayBeCancelled();
    return call.code;
}

// Another thread writes at the same time, the samples that follow. Neither gives up before the run ends.
i32 tWriter::writeWithOther(u32 samples) {
    const u32 others = 1 + random_.below(samples - 1);
    tCall own{written_, samples - others, kWaitForever}, other{written_ + own.samples, others, kWaitForever};
    {
        const tJob thread([&] { make(other); });
        make(own);
    }
    scene_.journal.count("calls side by side", kind);
    mixtures_.push_back({{own.first, own.count}, {other.first, other.count}});
    written_ += own.count + other.count;
    mayHaveCommitted_ = mayBeCancelled();
    return own.code != 0 ? own.code : other.code;
}

void tWriter::make(tCall& call) {
    std::vector<f64> values;
    for (u64 sample = call.first; sample < call.first + call.samples; ++sample) {
        for (u32 channel = 0; channel < channels_.size(); ++channel)
            values.push_back(toValue(getCode(channel, sample)));
    }
    call.code = take(
        join("write of ", call.samples, " in ", static_cast<i32>(call.timeout), " ms, after ", call.first),
        [&](tStatus2& s) { call.count = task_->write(values.data(), call.samples, call.timeout, s); });
    check((call.count == call.samples) == (call.code == 0 || call.code == kWarningWriteLate), "it has taken ",
          call.count);
}

// A lazy writer often comes just when the board has put out all that it had.
i32 tWriter::feed() {
    while (source_ == kFeeding && written_ < length_ && !isStopDue() && !mayHaveEnded()) {
        if (isLazy_ && random_.oneIn(3))
            sleepFor(bufferSize_ * kSecond / rate_ * random_.spread(0.5, 2));
        const u32 rest = static_cast<u32>(length_ - written_);
        // A task that has just been ended takes writes for its next run, until the buffer is full.
        const bool mayBeEndless = mishap_ != kAbort && mishap_ != kStop;
        const u32 timeout = drawTimeout(mayBeEndless);
        const u32 samples = std::min(rest, random_.spreadCount(1 + length_ / 30, length_));
        const i32 code = mayBeEndless && endsByItself() && samples > 1 && random_.oneIn(3)
                             ? writeWithOther(samples)
                             : write(samples, isLazy_ ? timeout : std::max(timeout, 1u));
        if (code != 0 && code != kStatusTimeout)
            return code;
        if (code == kStatusTimeout && timeout == 0 && isLazy_)
            sleepFor(duration_ / 20);
    }
    return 0;
}

// Without a buffer a write takes what the FIFO has room for, and warns when that has been empty.
i32 tWriter::feedFIFO() {
    while (written_ < length_ && !isStopDue() && !mayHaveEnded()) {
        takeFromPins();
        const u64 shown = getShown();
        const u32 samples =
            std::min(static_cast<u32>(length_ - written_), random_.spreadCount(1 + length_ / 30, length_));
        const i32 code = write(samples, 60'000);
        if (code == kWarningWriteLate)
            warnedAt_ = warnedAt_.value_or(written_);
        else if (code != 0 && !(code == kStatusFIFOFull && written_ >= shown + getDepth()))
            return code;
        if (code == kStatusFIFOFull || (isLazy_ && written_ < length_))
            sleepFor(samples * kSecond / rate_ * random_.spread(0.5, 2));
    }
    return 0;
}

// ---- What must have come of it

bool tWriter::isAllOnBoard() const {
    return (source_ == kBoardMemory && (isAnalog() || !isFinite())) ||
           (isFinite() && length_ <= std::min(getReserve(), firstWrite_));
}

// DMA keeps the FIFO at least half full while it moves anything.
bool tWriter::isStalled() const {
    const f64 delay =
        scene_.getDMADelay(rate_ * getUpdateSize()) + (scene_.hasStallBegun ? scene_.round.stall : 0);
    return isByDMA_ && !isAllOnBoard() && rate_ * delay >= getDepth() / 2 * f64{kSecond};
}

bool tWriter::mayFail(i32 code) const {
    const bool isByInterrupts = mechanism_ == kInterrupts;
    const bool isTooSlow = isByInterrupts && !scene_.keepsUp(rate_, getReserve()) && !isAllOnBoard();
    // He stops writing after `length_` samples, or when the stop is due.
    const bool mayBeDry =
        source_ == kFeeding && isBuffered() &&
        (isLazy_ || !isFinite() || written_ < length_ || (scene_.isRealTime() && bufferSize_ < length_));
    if (code == getOverrunCode() && mishap_ == kClockFault && hasMishapBegun_)
        return true;
    switch (code) {
        case kStatusFIFOUnderflow:
            return (mishap_ == kBufferFault && hasMishapBegun_) || isTooSlow || mayBeDry || isStalled();
        case kStatusNoSamplesToGenerate:
        case kStatusSamplesRefused: return isByInterrupts && mayBeDry;
        case kStatusTooMuchAtOnce: return isTooSlow;
        default: return false;
    }
}

// Answers how many samples have come out.
u64 tWriter::compare(bool mayRepeat) {
    const u32 channels = static_cast<u32>(channels_.size());
    u64 next = 0;
    for (u64 update = 0, end = getShown(); update < end; ++update) {
        const auto shown = codes_.begin() + update * channels;
        const auto shows = [&](u64 sample) {
            const u64 number = source_ == kFeeding ? sample : sample % bufferSize_;
            for (u32 channel = 0; channel < channels; ++channel) {
                if (shown[channel] != getCode(channel, number))
                    return false;
            }
            return true;
        };
        const bool isLastAgain = update != 0 && std::equal(shown, shown + channels, shown - channels);
        tMixture* const mixture = findMixture(next);
        if (mixture != nullptr ? mixture->take(shows)
                               : shows(next) && (source_ != kFeeding || next < written_)) {
            ++next;
        } else if (!isAnalog() && mayHaveCommitted_ && update + 1 == end) {
            note("the lines have their first levels again");
        } else if (!mayRepeat || !isLastAgain) {
            check(false, "update ", update, " of ", end, " is not sample ", next,
                  isLastAgain ? " but the one before" : "");
            break;
        }
    }
    countCompared(codes_.size());
    return next;
}

// The lines' board counts them. A gap shows when the sample behind it comes out, and whoever hears of one
// that wasn't there has been too late to tell it from the clock behind the last sample. Without a buffer, the
// sample behind it may have been left in the FIFO, or with a write that the end has overtaken.
void tWriter::checkGaps(i32 writeCode, i32 error, i32 stopCode) {
    if (hadGap()) {
        const bool isTold = error != 0 || warnedAt_ || stopCode == kWarningWriteLate || isCancel(stopCode) ||
                            (!isBuffered() && stopCode != 0);
        check(isTold, "clocks have passed without a sample");
        return;
    }
    check(!warnedAt_ || getShown() <= *warnedAt_ || mayBeCancelled(), "a warning without a gap");
    check(error != kStatusFIFOUnderflow || isAnalog() || !isFinite() || getShown() < length_ ||
              mishap_ == kBufferFault || mayBeCancelled(),
          "an error without a gap");
    // A thread that is held up may come too late for the look that would have told.
    const bool isLookLate = isStalled() || !scene_.keepsUp(rate_, getReserve()) ||
                            rate_ * static_cast<f64>(scene_.limits.holdUp) >= getReserve() * f64{kSecond};
    const bool mayDoubt = isBuffered() ? isFinite() && !isAllOnBoard() && isLookLate
                                       : written_ != 0 && (writeCode < 0 || getShown() < written_);
    check(stopCode != kWarningWriteLate || mayDoubt, "the stop doubts a sound run");
}

void tWriter::checkRun(i32 writeCode, i32 ownStopCode) {
    const i32 error = std::min(take("wait", [&](tStatus2& s) { task_->waitUntilDone(0, s); }), 0);
    const u64 samples = compare(error != 0 && isAnalog());
    const bool isComplete = isFinite() && samples == length_;
    // One of the two who have stopped it.
    const i32 stopCode = ownStopCode != 0 ? ownStopCode : otherStopCode_;
    note(samples, " put out in ", getShown(), " updates");
    scene_.journal.count("ends of writing", isCancel(error) ? "cancelled"
                                            : error != 0    ? "loss"
                                            : isComplete    ? "complete"
                                                            : "stopped");
    checkGaps(writeCode, error, stopCode);
    check(!isFinite() || getShown() <= length_, "too many updates");
    check(error == 0 || isCancel(error) || mayFail(error), "the run ends with ", error);
    check(writeCode == 0 || writeCode == error || isCancel(writeCode) ||
              ((mayBeCancelled() || mishap_ == kStop) &&
               (writeCode == kWarningStoppedEarly || writeCode == kStatusGenerationHasEnded ||
                mayFail(writeCode))),
          "the writing ends with ", writeCode);
    if (mayBeCancelled()) {
        check(stopCode >= 0 || isCancel(stopCode) || mayFail(stopCode), "the stop answers ", stopCode);
        return;
    }
    check(error != 0 || isComplete || !wasFaultBeforeStop_, "the fault has not been told");
    checkEnd(error);
    if (error != 0 || stopCode != kWarningWriteLate)
        expect("the stop", stopCode,
               error != 0                  ? error
               : isFinite() && !isComplete ? kWarningStoppedEarly
                                           : 0);
}

}  // namespace nStress
