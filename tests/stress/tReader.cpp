/*
 * Reads one run of a task in random portions and judges the codes that came against those that
 * follow from the sample numbers. use drives it: connect, begin, reads until the run ends or a
 * stop is due, the stop, reads of what the buffer still holds, and then checkRecord. Each read
 * passes through drawCall, make and keep; keep appends to codes_, from whose size the delivered
 * count follows. The drawn buffer, the mishap and the count at the fault decide which losses are
 * excused.
 */
#include "stress/tReader.h"

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/streams.h"

namespace nStress {

// Mostly the buffer holds all that can come.
void tReader::drawBuffer() {
    const bool isTight = !isOnDemand_ && isBuffered() && !isRecordAtEnd_ && random_.oneIn(4);
    // A bufferSize_ of 0 means that no tight size was drawn; the checks take it for room enough
    // and excuse fewer losses.
    bufferSize_ = isTight ? random_.spreadCount(1, length_) : 0;
    overwrites_ = isTight && random_.oneIn(3);
}

void tReader::configureBuffer(tTask& task, tStatus2& status) const {
    const bool hasRing = !isOnDemand_ && isBuffered() && !isRecordAtEnd_;
    // Four times the expected run with its delay and stall, and a margin on top, so that a slow
    // host doesn't fill an ample buffer. At 10,000 samples a second and a longest of 0.2 s it gets
    // 2000 samples and two of the longest bursts.
    const f64 longest = 4 * (duration_ + scene_.getDelay() + scene_.round.stall) +
                        (scene_.isRealTime() ? kSecond : 5 * kMillisecond);
    const u32 ample = static_cast<u32>(rate_ * longest / kSecond) + 2 * kLongestBurst;
    setOrReset(task, kInputBufferSize, isDMAUnbuffered_ || (hasRing && (bufferSize_ != 0 || !isFinite())),
               isDMAUnbuffered_   ? 0
               : bufferSize_ != 0 ? bufferSize_
                                  : ample,
               status);
    setOrReset(task, kOverwriteMode, hasRing, overwrites_ ? kOverwrite : kDoNotOverwrite, status);
    setOrReset(task, kReadWaitMode, !isOnDemand_ && (isBuffered() || waitMode_ == kWaitBlocking), waitMode_,
               status);
}

// ---- Reading

void tReader::beginRun() {
    codes_.clear();
    mixtures_.clear();
    endCode_ = 0;
    samplesAtFault_ = 0;
    mayRestart_ = false;
    salt_ = random_.next();
}

void tReader::use() {
    beginRun();
    i32 stopCode = 0;
    {
        // These live only to the end of the block, so the task is stopped while they still exist,
        // and what the buffer has left is read after they are gone.
        tSurroundings surroundings;
        connect(surroundings);
        surroundings.begin();
        if (!readRun())
            return;
        if (isBuffered() && hasBoardEnded())
            checkEndIsHeard();
        stopCode = take("stop", [&](tStatus2& s) { task_->stop(s); });
    }
    mayRestart_ = true;
    // What is left lies in the buffer, so a time-out of 0 will do. Any code other than 0 ends the
    // loop, a time-out too, and checkRecord judges it as the end of the reading.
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
    if (isBuffered() && endsUnread() && random_.oneIn(4)) {
        scene_.journal.count(join("runs of ", kind), "read after the wait");
        awaitEnd();
    }
    // Half of the finite runs may be read on past the record, to meet its end; the others stop at
    // length_ exactly. With 100 samples due and 80 delivered, a wish for 50 is then cut to 20.
    const bool readsBeyond = random_.oneIn(2);
    while (endCode_ == 0 && (readsBeyond || !isFinite() || getDelivered() < length_) && !isStopDue() &&
           !scene_.journal.hasFailed()) {
        u32 wanted = random_.spreadCount(1 + length_ / 30, length_);
        if (!readsBeyond && isFinite())
            wanted = static_cast<u32>(std::min<u64>(wanted, length_ - getDelivered()));
        if (bufferSize_ != 0 && random_.oneIn(10))  // a reader who has something else to do
            sleepFor(duration_ * random_.spread(0.01, 1));
        // Without a buffer, a time-out of DMA's reader ends the run.
        const u32 timeout = isDMAUnbuffered_ ? 60'000 : drawTimeout();
        // The mixture needs the samples of each call in order and without gaps, which an
        // overwriting buffer doesn't grant.
        const bool isShared = wanted > 1 && !overwrites_ && isBuffered() && random_.oneIn(4);
        const i32 code = isShared ? readWithOther(wanted, timeout) : read(wanted, timeout);
        // A time-out doesn't end the loop. After one of 0 the reader sleeps for a tenth of the
        // run, or it would spin while no samples come.
        if (code != kStatusTimeout)
            endCode_ = code;
        else if (timeout == 0)
            sleepFor(duration_ / 10);
    }
    return true;
}

// Whether it has made its record or has failed, as far as one can see.
bool tReader::hasBoardEnded() {
    // An overwritten buffer tells only that the reader was late; the board may well run on.
    return (endCode_ != 0 && endCode_ != kStatusBufferOverwritten) || hasFaultCome_ ||
           (isFinite() &&
            (getDelivered() == length_ || (!isRecordAtEnd_ && endsUnread() && countSamples() >= length_)));
}

i32 tReader::read(u32 samples, u32 timeout) {
    tCall call = drawCall(samples, timeout);
    make(call);
    keep(call);
    // On a host that keeps time, a read that timed out must have taken nearly all that the board
    // has made. keep has run already, so this call's samples count: with 500 delivered, 16 under
    // way and none held up, 517 made is an error.
    if (call.code == kStatusTimeout && !isOnDemand_ && !isRecordAtEnd_ && scene_.isPunctual() &&
        (mechanism_ != kInterrupts || keepsUp()) && bufferSize_ == 0 && !hasMishapBegun_ && !scene_.isUpset &&
        getWarning() == 0) {
        const u64 made = countSamples();
        check(made <= getDelivered() + getMostUnderWay() + getHeldUp(), "the board has ", made,
              " and keeps them");
    }
    return call.code;
}

// Another thread reads at the same time, and each sample goes to one of the two.
i32 tReader::readWithOther(u32 samples, u32 timeout) {
    const u32 others = 1 + random_.below(samples - 1);
    tCall own = drawCall(samples - others, timeout), other = drawCall(others, timeout);
    {
        // The end of the block waits for the other thread, so both counts are final before they
        // are used.
        const tJob thread([&] { make(other); });
        make(own);
    }
    scene_.journal.count("calls side by side", kind);
    // Must come before keep, which moves getDelivered. After 100 delivered, with 30 of its own and
    // 20 of the other's, the parts begin at 100 and 130, just where the two calls of keep put
    // them.
    mixtures_.push_back({{getDelivered(), own.count}, {getDelivered() + own.count, other.count}});
    keep(own);
    keep(other);
    const auto hasEnded = [](const tCall& call) { return call.code != 0 && call.code != kStatusTimeout; };
    check(!hasEnded(own) || !hasEnded(other) || own.code == other.code || mayBeCancelled(),
          "one call ends with ", own.code, ", the other with ", other.code);
    // An end wins over a time-out, and a time-out over a success, so the loop in readRun doesn't
    // miss an end that only one of the calls has seen.
    return hasEnded(own) || other.code == 0 ? own.code : other.code;
}

tReader::tCall tReader::drawCall(u32 samples, u32 timeout) {
    // A scaled read goes through the task, which could start the run again, so it is drawn only
    // while that can't happen.
    return {samples, timeout, !mayRestart_ && random_.oneIn(2)};
}

void tReader::make(tCall& call) {
    const u64 begin = tPlatformClock::now();
    if (call.isScaled)
        call.values.resize(std::size_t{call.samples} * channels_.size());
    else
        call.frames.resize(std::size_t{call.samples} * getFrameSize());
    const std::string name = join("read of ", call.samples, " in ", static_cast<i32>(call.timeout), " ms");
    call.code = take(name, [&](tStatus2& s) {
        if (call.isScaled)
            call.count = task_->read(call.values.data(), call.samples, call.timeout, s);
        else if (mayRestart_)
            call.count = readStream(call, s);
        else
            call.count = task_->readRaw(call.frames.data(), call.samples, call.timeout, s);
    });
    // The driver's clock counts microseconds.
    check(call.code != kStatusTimeout ||
              tPlatformClock::now() + kMicrosecond > begin + call.timeout * kMillisecond,
          "the time-out comes early");
}

// Unlike the task's read it starts nothing, and so finds what a stop has left.
u32 tReader::readStream(tCall& call, tStatus2& status) {
    nKvRt110::iRuntime& runtime = task_->getRuntime();
    for (const nKvRt100::iPrimitiveSettings* block : task_->getFiledSettings()) {
        const u32 id = block->getRuntimePrimitiveID(status);
        // This first look only finds the block that is an input stream; the use begins for that
        // one alone, and endStreamUse follows once the supervisor has been had.
        if (nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
                runtime.getPrimitiveSupervisor(id, status)) == nullptr)
            continue;
        auto* const streams = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(
            runtime.beginStreamUse(id, status));
        if (streams == nullptr)
            return 0;
        auto* const stream = streams->getInputStream(status);
        const u32 count = stream != nullptr ? stream->read(call.samples, call.timeout, call.frames.data(),
                                                           nullptr, nullptr, status)
                                            : 0;
        runtime.endStreamUse(id, status);
        return count;
    }
    raise(status, kStatusObjectMissing);
    return 0;
}

// Only without a buffer a call is cut at the record's end, and then all the same a success.
void tReader::keep(const tCall& call) {
    const u32 channels = static_cast<u32>(channels_.size());
    for (std::size_t sample = 0; sample < call.count; ++sample) {
        // Values lie sample by sample: with two channels, channel 1 of sample 3 is values[7]. A
        // frame holds all channels of one sample, and both kinds end as codes in the same order.
        for (u32 channel = 0; channel < channels; ++channel)
            codes_.push_back(call.isScaled ? fromValue(channel, call.values[sample * channels + channel])
                                           : fromFrame(channel, &call.frames[sample * getFrameSize()]));
    }
    const bool isCut =
        !isBuffered() && isFinite() && !isOnDemand_ && call.count != 0 && getDelivered() == length_;
    check((call.count == call.samples) == (call.code == 0) || (isCut && call.code == 0), "a read of ",
          call.samples, " has brought ", call.count, " with ", call.code);
}

// ---- What must have come of it

void tReader::compare(u64 first, u64 stride) {
    const u32 channels = static_cast<u32>(channels_.size());
    for (u64 sample = 0, end = getDelivered(); sample < end; ++sample) {
        const u64 number = first + sample * stride;
        // Where two calls shared the samples, codes_ has first those of the one and then those of
        // the other, say 100, 102, 101, 103. The mixture looks for each number as the next of
        // either.
        if (tMixture* const mixture = findMixture(sample)) {
            if (!check(mixture->take([&](u64 own) { return countEqual(own, number) == channels; }),
                       "two calls have read, and neither got sample ", number))
                return;
        } else if (const u32 channel = countEqual(sample, number); channel != channels) {
            check(false, "sample ", sample, " of ", channels_[channel], " is ",
                  codes_[sample * channels + channel], ", not ", getExpected(channel, number),
                  " (the first was number ", first, ')');
            return;
        }
    }
    countCompared(codes_.size());
}

// The channels up to the first with another code.
u32 tReader::countEqual(u64 sample, u64 number) const {
    const u32 channels = static_cast<u32>(channels_.size());
    u32 channel = 0;
    while (channel < channels &&
           std::abs(codes_[sample * channels + channel] - getExpected(channel, number)) <= getNoise())
        ++channel;
    return channel;
}

bool tReader::mayLose(i32 code) const {
    const bool isTight = bufferSize_ != 0 || scene_.isRealTime();
    const bool isByInterrupts = mechanism_ == kInterrupts;
    constexpr f64 kAccessesForScan = 8;
    if (code == getOverrunCode())
        return mishap_ == kClockFault && hasMishapBegun_;
    switch (code) {
        case kStatusFIFOOverflow:
            return (mishap_ == kBufferFault && hasMishapBegun_) ||
                   (isByDMA_ ? isTight || getHeldUp() >= getDepth() / 2 : !isByInterrupts || !keepsUp());
        case kStatusOverwritten:
            // The reader needs some accesses for each sample. At a mean of 500 ns, eight take 4
            // us, so above 250,000 samples a second it may lose some.
            return isDMAUnbuffered_ &&
                   (rate_ * kAccessesForScan * scene_.getMeanAccessTime() > kSecond || mayBeAwayTooLong());
        case kStatusSamplesRefused:
            return isByInterrupts && !overwrites_ && (isTight || (!isFinite() && !keepsUp()));
        case kStatusTooMuchAtOnce: return isByInterrupts && !keepsUp();
        case kStatusBufferOverwritten: return overwrites_;
        default: return false;
    }
}

// Between two reads the board's FIFO, or a ring of its size, can run over.
bool tReader::mayBeAwayTooLong() const {
    const f64 longest = scene_.getDelay() + static_cast<f64>(scene_.limits.holdUp);
    return rate_ * longest >= getDepth() * f64{kSecond};
}

// The samples that come while DMA stands still, and those that are still in its chip.
u64 tReader::getHeldUp() const {
    // A stall counts only once it has begun. At 100,000 samples a second, a delay of 2 ms holds up
    // 200 samples and one longest burst; without a delay it is the bytes in the chip, divided into
    // frames.
    const f64 delay =
        scene_.getDMADelay(rate_ * getFrameSize()) + (scene_.hasStallBegun ? scene_.round.stall : 0);
    return isByDMA_ && delay != 0 ? static_cast<u64>(rate_ * delay / kSecond) + kLongestBurst
           : isByDMA_             ? scene_.limits.bytesInChip / getFrameSize()
                                  : 0;
}

void tReader::checkRecord(i32 stopCode) {
    const u64 made = countSamples(), delivered = getDelivered();
    const bool isComplete = isFinite() && delivered == length_, isLost = mayLose(endCode_);
    // Nothing from behind an overrun counts, and from behind an overflow only what a full FIFO would have
    // held.
    const bool wasForced = mishap_ >= kBufferFault;
    // This relies on the order of the mishaps, with the forced faults from kBufferFault on. For a
    // buffer fault at 300 and a depth of 512, at most 813 samples are sound.
    const u64 end =
        wasForced ? std::min(made, samplesAtFault_ + (mishap_ == kBufferFault ? getDepth() + 1 : 0)) : made;
    note(delivered, " read of ", made);
    const u64 first = delivered == 0 ? 0 : findFirst();
    // Only a cancel keeps a reader from the rest of a whole record.
    const bool isWhole = isComplete || (mayBeCancelled() && made >= first + length_);
    if (isRecordAtEnd_ && !check(delivered == 0 || isWhole, "a part of a record that was cut off"))
        return;
    compare(first);
    checkClock(first);
    check(first + delivered <= end && (!isFinite() || delivered <= length_), "too many samples; only ", end,
          " were sound");
    for (const i32 code : {stopCode, otherStopCode_}) {
        if (code != kWarningStoppedEarly)
            expect("the stop", code);
    }

    scene_.journal.count("ends of reading", isComplete           ? "complete"
                                            : isLost             ? "loss"
                                            : isCancel(endCode_) ? "cancelled"
                                                                 : "stopped");

    // The order of the branches matters: a cancel can fall together with a loss, so it is asked
    // first and lets several kinds of end pass.
    if (mayBeCancelled()) {
        check(endCode_ == 0 || isLost || isCancel(endCode_) || endCode_ == kStatusRunHasEnded ||
                  endCode_ == kWarningStoppedEarly,
              "the reading ends with ", endCode_);
    } else if (!isBuffered()) {
        check(endCode_ == 0 || isLost ||
                  (endCode_ == kStatusRunHasEnded && (isComplete || (mishap_ == kStop && hasMishapBegun_))),
              "the reading ends with ", endCode_);
    } else if (isLost) {
        // A record that waits on the board, or whose rest does, has told of its end before its transfer, and
        // a forced fault may come between.
        const bool waitsForRoom = countsItsRecord() && isFinite() && bufferSize_ != 0 && made >= length_;
        if (endCode_ != kStatusBufferOverwritten &&
            !((staysOnBoard() || waitsForRoom) && samplesAtFault_ == made))
            checkEnd(endCode_);
        // What was made before the fault has to arrive, but for what was under way or held up:
        // with the fault at 1000 and 30 of these, at least 970 must have been delivered.
        if (isByDMA_ && bufferSize_ == 0 && !isRecordAtEnd_ && scene_.isPunctual() && !scene_.sharesHost &&
            getWarning() == 0)
            check(delivered + getMostUnderWay() + getHeldUp() >=
                      std::min<u64>(samplesAtFault_, isFinite() ? length_ : ~u64{0}),
                  "samples from before the fault at ", samplesAtFault_, " are missing");
    } else {
        const bool isCutOff = isFinite() && !isComplete;
        check(!wasForced || isComplete || first + delivered <= samplesAtFault_,
              "the fault has not been told");
        checkEnd(0);
        expect("the last read", endCode_, isCutOff ? kWarningStoppedEarly : kStatusRunHasEnded);
        // It is enough that one of the two stops has found the run still going, so the greater
        // code is compared.
        if (!isRecordAtEnd_ && getWarning() == 0)
            expect("the stop", std::max(stopCode, otherStopCode_),
                   isCutOff && !(countsItsRecord() && made >= length_) ? kWarningStoppedEarly : 0);
        // A stop may find a small buffer full, and any buffer where interrupts leave the reader no time.
        if (!isComplete && bufferSize_ == 0 && scene_.isPunctual() && !(isRecordAtEnd_ && delivered == 0))
            check(first + delivered + getMostDroppedByStop() >= made, "samples are missing at the end");
    }
}

}  // namespace nStress
