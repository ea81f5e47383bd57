/*
 * Draws the timing of a run at random, turns it into attributes, moves the clock and trigger pins
 * while the run goes on, and bounds every wait for its end. Length and rate are drawn first,
 * because mechanism, wait mode, interrupt load and time limits are derived from them. The round is
 * shared with other users: it holds the clocks that can be borrowed, the common clock for the
 * lines, and the sums of the bus load. planStop must be called before isStopDue and awaitEnd,
 * which compare the time with its result.
 */
#include "stress/tClockedUser.h"

#include <algorithm>

#include "kvhostp/iSync.h"
#include "kvhostp/tPlatformClock.h"
#include "kvvarorlp/boards/terminalNames.h"

namespace nStress {

using nSylRLP100::nTerminal::kPFI;

// ---- Drawing

void tClockedUser::drawLength(u32 least, u32 most, f64 fastest) {
    constexpr f64 kFastestOnRealClock = 50'000;  // the simulation must keep up, also under a sanitizer
    mode_ = random_.oneIn(3) ? kContinuous : kFinite;
    // One run in four is drawn from an eighth of the most upwards, so that long runs are not too
    // rare: with 6000 that is 750.
    length_ = random_.spreadCount(random_.oneIn(4) ? std::max(most / 8, least) : least, most);
    // The samples fill 0.3 to 1.5 of the round: 1000 samples in half of a 10 ms round need 200,000
    // Hz.
    const f64 rate = length_ * kSecond / (scene_.round.duration * random_.spread(0.3, 1.5));
    if (scene_.isRealTime() && rate > kFastestOnRealClock) {
        // Shortens the run in the same proportion as the rate, so that it takes as long as before:
        // 1000 samples at 200,000 Hz become 250 at 50,000 Hz.
        length_ = std::max(static_cast<u32>(length_ * kFastestOnRealClock / rate), least);
        fastest = kFastestOnRealClock;
    }
    // Where the limit cuts the rate, the run lasts longer than was drawn; setRate works out the
    // new duration.
    setRate(std::min(rate, fastest));
    clockPin_ = startPin_ = pausePin_ = std::nullopt;
    borrowedClock_ = nullptr;
}

void tClockedUser::setRate(f64 rate) {
    rate_ = rate;
    // The length must be final by now, as the duration is not updated when only the length
    // changes.
    duration_ = length_ * kSecond / rate;
}

u32 tClockedUser::setDividedRate(f64 least) {
    const f64 timebase = scene_.descriptor.timingRecord->rate;
    // Rounding down makes the rate at least the one asked for: 20,000,000 over 30,000 gives 666,
    // thus about 30,030 Hz. A rate above the timebase would make the divisor 0.
    const u32 divisor = static_cast<u32>(timebase / least);
    setRate(timebase / divisor);
    return divisor;
}

// Who polls makes every step of virtual time, so he gets short runs only.
void tClockedUser::drawMechanism(bool mayBeUnbuffered) {
    constexpr f64 kMostPolls = 3000;
    // On one core a reader who polls would leave the thread that plays his clock one edge for each time
    // slice.
    const bool mayPoll = scene_.isRealTime()
                             ? !clockPin_ || lineClock_ != nullptr
                             : !hasBorrowedClock() && duration_ < kMostPolls * scene_.accessTime;
    // On virtual time, an access time of 1000 ns allows polling only in runs shorter than 3 ms.
    mechanism_ =
        mayBeUnbuffered && mayPoll && random_.oneIn(3) ? kProgrammedIO : random_.choose({kDMA, kInterrupts});
    waitMode_ = mayPoll && random_.oneIn(6) ? random_.choose({kWaitPoll, kWaitYield}) : kWaitSleep;
    isByDMA_ = !isOnDemand_ && mechanism_ == kDMA;
    // On demand there is no clock or buffer to disturb, so an abort is the only mishap. Of the
    // timed runs, half have none.
    mishap_ = isOnDemand_        ? random_.choose({kNoMishap, kNoMishap, kAbort})
              : random_.oneIn(2) ? kNoMishap
                                 : random_.choose({kAbort, kAbort, kStop, kBufferFault, kClockFault});
}

// It ends before the driver begins to tell of lateness, and leaves the bus time for an interrupt at each
// clock.
u32 tClockedUser::drawSinglePoints() {
    constexpr u32 kMostTurns = 40;
    constexpr f64 kAccessesForClock = 30, kMostPolls = 3000;
    mode_ = kHardwareTimedSinglePoint;
    length_ = random_.spreadCount(1, kMostTurns);
    // The clock leaves ten times the bus time that its interrupt takes: at 1000 ns for each access
    // the period is at least about 300 microseconds.
    const f64 period =
        std::max(scene_.round.duration / length_, 10 * kAccessesForClock * scene_.getMeanAccessTime());
    const u32 divisor = setDividedRate(kSecond / period);
    clockPin_ = startPin_ = pausePin_ = std::nullopt;
    waitMode_ = duration_ < kMostPolls * scene_.accessTime && random_.oneIn(2) ? kWaitPoll : kWaitBlocking;
    mishap_ = random_.choose({kNoMishap, kNoMishap, kAbort});
    // The last clock in the round must be this user's own. Its rate was drawn anew, and whoever
    // borrows the clock later relies on it.
    scene_.round.clocks.back().rate = rate_;
    scene_.round.accessRate += rate_ * kAccessesForClock;
    scene_.round.longestTurn += kAccessesForClock;
    return divisor;
}

void tClockedUser::avoidOverrunOnOlderBoard() {
    // This must follow drawMechanism, which draws the mishap.
    if (mishap_ == kClockFault && scene_.isOlder())
        mishap_ = kBufferFault;
}

// Lines have no clock of their own: they take that of another task, or one at a pin.
void tClockedUser::drawLineClock() {
    constexpr u32 kLongest = 6000;
    tRound& round = scene_.round;
    drawLength(1, kLongest, scene_.descriptor.cdioRecord->maximumInputRate);
    // There are three ways: borrow the clock of another task, join the clock that already runs at
    // the pin, or start that one. In each case the rate is the clock's and not the one just drawn.
    if (!round.clocks.empty() && random_.oneIn(2)) {
        const tRound::tClock& clock = round.clocks[random_.below(round.clocks.size())];
        borrowedClock_ = clock.name;
        rate_ = clock.rate;
    } else if (clockPin_ = tPin{kLineClockPFI, random_.oneIn(2)}; (lineClock_ = round.lineClock.lock())) {
        rate_ = round.lineClockRate;
    } else {
        // For 1000 samples a burst would be 25 to 250 edges, and the limit makes that at most 60.
        // The readers' and writers' reserves in the FIFO count on this limit.
        const u32 burst = std::clamp(length_ / random_.spreadCount(4, 40), 1u, kLongestBurst);
        round.lineClockRate = rate_;
        // The round does not keep the clock alive; its users do. It ends when the last of them
        // lets go of it after his run.
        round.lineClock = lineClock_ = std::make_shared<tSurroundings>();
        // The pause between bursts keeps the mean rate: 50 edges at 100,000 Hz come every 0.5 ms.
        lineClock_->add(0, [&board = scene_.board, burst, interval = burst * kSecond / rate_] {
            // Two changes make one period, so each burst has as many rising as falling edges and
            // suits users of either edge.
            for (u32 edge = 0; edge < 2 * burst; ++edge)
                board.setLine(tLines::kPFI, kLineClockPFI, edge % 2 == 0);
            return interval;
        });
        lineClock_->begin();
    }
    // Keeps the drawn duration at the clock's own rate: 1000 samples drawn at 100,000 Hz become
    // 200 at 20,000 Hz. The limits can change the duration again, so setRate follows.
    length_ = std::clamp(static_cast<u32>(rate_ * duration_ / kSecond), 1u, kLongest);
    setRate(rate_);
}

std::optional<tClockedUser::tPin> tClockedUser::drawPin(u32 pfi, u32 chances) {
    return random_.oneIn(chances) ? std::optional(tPin{pfi, random_.oneIn(2)}) : std::nullopt;
}

void tClockedUser::addInterruptLoad(f64 accessesForEach, f64 mostAtOnce) {
    if (isOnDemand_ || mechanism_ != kInterrupts)
        return;
    scene_.round.accessRate += rate_ * accessesForEach;
    // A finite run never has more to move in one turn than its whole length.
    scene_.round.longestTurn +=
        accessesForEach * (isFinite() ? std::min<f64>(length_, mostAtOnce) : mostAtOnce);
}

// ---- Attributes

std::string tClockedUser::describeTiming() const {
    std::string text;
    for (const std::string& channel : channels_)
        text += channel + ' ';
    const char* const way = isOnDemand_    ? "on demand"
                            : isByDMA_     ? "by DMA"
                            : isBuffered() ? "by interrupts"
                                           : "unbuffered";
    const char* const mode = isSinglePoint() ? "single points" : isFinite() ? "finite" : "continuous";
    // Each call adds to the tally, so a run should be described once only.
    scene_.journal.count(join("runs of ", kind), isOnDemand_ ? way : join(mode, ' ', way));
    if (isOnDemand_)
        return text + way;
    text += join(way, ", ", mode, ", ", length_, " at ", rate_, " Hz, buffer ", bufferSize_, ", wait mode ",
                 waitMode_);
    for (const auto& [pin, name] :
         {std::pair{clockPin_, "clock"}, {startPin_, "start"}, {pausePin_, "pause"}}) {
        if (pin)
            text += join(", ", name, " by PFI", pin->pfi, pin->isHigh ? " high" : " low");
    }
    return hasBorrowedClock() ? join(text, ", ", borrowedClock_) : text;
}

void tClockedUser::configureTiming(tTask& task, tStatus2& status) const {
    const bool isTimed = !isOnDemand_;
    setOrReset(task, kSampleTimingType, isTimed, kSampleClock, status);
    setOrReset(task, kSampleClockRate, isTimed, rate_, status);
    setOrReset(task, kSampleMode, isTimed, mode_, status);
    // A continuous run has no exact length, so the attribute is reset.
    setOrReset(task, kSamplesPerChannel, isTimed && isFinite(), length_, status);
    // A pin goes before a borrowed clock.
    setOrReset(
        task, kSampleClockSource, clockPin_ || hasBorrowedClock(),
        clockPin_ ? std::u16string(kPFI[clockPin_->pfi]) : widen(hasBorrowedClock() ? borrowedClock_ : ""),
        status);
    setOrReset(task, kSampleClockActiveEdge, clockPin_ && !clockPin_->isHigh, kFalling, status);
}

void tClockedUser::configureTriggers(tTask& task, tStatus2& status) const {
    setOrReset(task, kStartTriggerType, startPin_.has_value(), kDigitalEdge, status);
    // The value is worked out even when the attribute is only reset, so index 0 stands in where
    // there is no pin to ask.
    setOrReset(task, kStartTriggerDigitalSource, startPin_.has_value(), kPFI[startPin_ ? startPin_->pfi : 0],
               status);
    setOrReset(task, kStartTriggerDigitalEdge, startPin_ && !startPin_->isHigh, kFalling, status);
    setOrReset(task, kNextSampleClockWaitMode, isSinglePoint(), waitMode_, status);
    setOrReset(task, kPauseTriggerType, pausePin_.has_value(), kDigitalLevel, status);
    setOrReset(task, kPauseTriggerDigitalSource, pausePin_.has_value(), kPFI[pausePin_ ? pausePin_->pfi : 0],
               status);
    setOrReset(task, kPauseTriggerDigitalLevel, pausePin_.has_value(),
               pausePin_ && pausePin_->isHigh ? kHigh : kLow, status);
}

// ---- Pins

void tClockedUser::wirePins(tSurroundings& surroundings, std::function<u64()> count) {
    constexpr f64 kSlowestConversion = 4 * kMicrosecond;
    // Active means high for a pin with isHigh and low for one without.
    const auto set = [this](const tPin& pin, bool isActive) {
        scene_.board.setLine(tLines::kPFI, pin.pfi, pin.isHigh == isActive);
    };
    if (startPin_) {
        wire(surroundings, *startPin_, duration_ / 4, false,
             [=, this, isFirst = true](bool isActive) mutable {
                 set(*startPin_, false);
                 // Only the first change is checked: until then the pin has been inactive since
                 // wire set it, so no sample may exist.
                 check(!std::exchange(isFirst, false) || count() == 0, "samples before the start trigger");
                 set(*startPin_, isActive);
             });
    }
    if (pausePin_) {
        wire(surroundings, *pausePin_, duration_ / 6, false,
             [=, this, atPause = u64{0}](bool isActive) mutable {
                 set(*pausePin_, true);
                 // When a pause ends, the count must be the one noted at its start: 120 then, 120
                 // now.
                 check(isActive || count() == atPause || mayBeCancelled(), "samples in a pause");
                 atPause = count();
                 set(*pausePin_, isActive);
             });
    }
    if (clockPin_) {
        // Each call changes the level once, so it comes every half period. With at least 4
        // microseconds for that, the clock stays at or below 125,000 Hz even if the rate is
        // higher.
        wire(surroundings, *clockPin_, std::max(kSecond / rate_ / 2, kSlowestConversion), true,
             [=, this, edges = u64{0}](bool isActive) mutable {
                 set(*clockPin_, isActive);
                 // The edge just made is added before the comparison. Samples may lag behind the
                 // edges, but never lead.
                 check(count() <= (edges += isActive), "samples without a clock");
             });
    }
}

void tClockedUser::wire(tSurroundings& surroundings, const tPin& pin, f64 interval, bool isSteady,
                        std::function<void(bool isActive)> change) {
    // Starts from the inactive level, so that the first change is a real edge.
    scene_.board.setLine(tLines::kPFI, pin.pfi, !pin.isHigh);
    // A forked generator keeps the draws made here from shifting those of the user.
    surroundings.add(interval, [=, random = random_.fork(), isActive = false]() mutable {
        change(isActive = !isActive);
        return isSteady ? interval : interval * random.spread(0.1, 3);
    });
}

// ---- Time

void tClockedUser::planStop() {
    // An endless run must be stopped, and a borrowed clock may end first. Of the other runs one in
    // eight is stopped early; for the rest the stop time is a limit that they must not reach.
    stopsEarly_ = !isFinite() || hasBorrowedClock() || random_.oneIn(8);
    stopTime_ = tPlatformClock::now() +
                static_cast<u64>(stopsEarly_ ? duration_ * random_.spread(0.1, 2) : getOverdueTime());
}

// Who waits for a small buffer looks at it once in a millisecond.
f64 tClockedUser::getOverdueTime() const {
    // 5000 samples through a buffer of 1000 mean 5 looks, which add 10 ms.
    const f64 looks = bufferSize_ != 0 ? length_ / bufferSize_ : 0;
    return 50 * (duration_ + scene_.getDelay()) + 2 * kMillisecond * looks +
           (scene_.isRealTime() ? 60 * kSecond : kSecond / 4);
}

bool tClockedUser::isStopDue() {
    if (tPlatformClock::now() < stopTime_)
        return false;
    check(stopsEarly_, "the run does not end");
    return true;
}

i32 tClockedUser::awaitEnd() {
    u32 isDone = 0;
    i32 code = 0;
    while (isDone == 0 && !isStopDue()) {
        const u32 timeout = drawTimeout();
        code = take(join("wait for ", static_cast<i32>(timeout), " ms"),
                    [&](tStatus2& s) { isDone = task_->waitUntilDone(timeout, s); });
        // A wait of 0 ms does not let time pass, so he sleeps before he asks again.
        if (isDone == 0 && timeout == 0)
            sleepFor(duration_ / 10);
    }
    return code;
}

void tClockedUser::checkEndIsHeard() {
    const u32 timeout = static_cast<u32>(getOverdueTime() / kMillisecond);
    u32 isDone = 0;
    take("wait for the end", [&](tStatus2& s) { isDone = task_->waitUntilDone(timeout, s); });
    check(isDone == 1, "the board has ended the run, and the task does not say so");
}

tMixture* tClockedUser::findMixture(u64 position) {
    const auto mixture =
        std::ranges::find_if(mixtures_, [&](const tMixture& each) { return each.holds(position); });
    // The pointer leads into mixtures_ and holds only until that vector changes.
    return mixture != mixtures_.end() ? &*mixture : nullptr;
}

bool tClockedUser::awaitClock() {
    // A sleep of up to five periods lets some clocks come before the wait begins.
    if (random_.oneIn(4))
        sleepFor(kSecond / rate_ * random_.spread(0.1, 5));
    u32 isLate = 0;
    const f64 seconds = getTimeoutOfPoint(waitMode_ != kWaitPoll) / 1000.0;
    const i32 code =
        take("wait for the clock", [&](tStatus2& s) { task_->waitForNextSampleClock(seconds, isLate, s); });
    // The end of the run finds the wait under way, or not begun.
    const bool hasEnded = code == kStatusCancelled || code == kStatusInconsistent;
    // False ends the loop in two cases: the run was ended from outside, which is no failure, or a
    // check has failed. The two codes are excused only if an end was possible.
    return !(hasEnded && mayHaveEnded()) && expect("the wait", code) && check(isLate == 0, "it is late");
}

// Milliseconds in which the next clock and its sample surely come, however long this thread is held up.
u32 tClockedUser::getTimeoutOfPoint(bool isByInterrupt) const {
    constexpr f64 kAccesses = 200;
    constexpr u32 kLongest = 60'000;
    if (!scene_.isPunctual() || scene_.round.stall != 0)
        return kLongest;
    // Two periods cover a wait that begins just after a clock: at 1000 Hz that is 2 ms, plus the
    // delays.
    const f64 time = 2 * kSecond / rate_ + scene_.getDMADelay(0) +
                     (isByInterrupt ? scene_.getDelay() : scene_.getBusTime(kAccesses));
    return 1 + static_cast<u32>(time / kMillisecond);
}

// Milliseconds.
u32 tClockedUser::drawTimeout(bool mayBeEndless) {
    // Without a limit he may wait only for a run that ends by itself, or he would never come to
    // stop it.
    if (mayBeEndless && endsByItself() && random_.oneIn(3))
        return kWaitForever;
    return random_.oneIn(3) ? 0 : random_.spreadCount(1, 1 + static_cast<u32>(duration_ / kMillisecond));
}

}  // namespace nStress
