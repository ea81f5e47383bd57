#include "simulation/blocks/digital/tCounter.h"

#include "simulation/blocks/tIntervalCounter.h"
#include "simulation/registerKeys.h"

namespace nSimulation {

tCounter::tCounter(const tModelRecord& model, tSignal output, tInterruptGroup& events, tSignals& signals)
    : mask_(model.isOlder() ? kOlderCounterMask : ~u32{0}),
      ownTickTime_(model.isOlder() ? 100 : 25),  // 20 MHz, 80 MHz
      output_(output),
      events_(events),
      signals_(signals),
      tickTime_(ownTickTime_) {}

void tCounter::command(u32 value, u64 now) {
    settle(now);
    if (bit(value, 2)) {
        count_ = loadA_ & mask_;
        isLoadBNext_ = alternatesLoads_;
    }
    if (bit(value, 0)) {
        isArmed_ = true;
        isGateOpen_ = gateMode_ == kNoGate ||
                      (gateMode_ == kWhileActive && signals_.isHigh(gate_.source) != gate_.isInverted);
    }
    if (bit(value, 4))
        isArmed_ = false;
    schedule(now);
}

void tCounter::setMode(u32 value, u64 now) {
    settle(now);
    gateMode_ = static_cast<tGate>(bits(value, 0, 2) % 3);
    isUp_ = bit(value, 2);
    stopsAtEnd_ = bits(value, 5, 2) != 0;
    alternatesLoads_ = bit(value, 7);
    togglesOutput_ = bits(value, 8, 2) == 1;
    schedule(now);
}

void tCounter::setSources(u32 value, u64 now) {
    settle(now);
    source_ = {.source = bits(value, 2, 5), .isInverted = bit(value, 15)};
    gate_ = {.source = bits(value, 7, 5), .isInverted = bit(value, 13)};
    tickTime_ = source_.source == kOwnSource ? ownTickTime_
                                             : static_cast<u32>(2 * signals_.getTickTime(source_.source));
    schedule(now);
}

void tCounter::setStoring(u32 value) {
    events_.enableEvent(kCountStored, bit(value, 0) && bit(value, 2));
    storesByDMA_ = bit(value, 0) && !bit(value, 2);
}

void tCounter::reset() {
    isArmed_ = false;
    due_ = tPlatformClock::kNever;
    events_.clear(kCounterTC | kCountStored);
    signals_.setSignal(output_, isOutputHigh_ = false);
}

u32 tCounter::getCount(u64 now) const {
    if (!isCounting() || tickTime_ == 0)
        return count_;
    const u32 steps = static_cast<u32>((2 * now - lastStepAt_) / tickTime_);
    return isUp_ ? count_ + steps : count_ - steps;
}

void tCounter::settle(u64 now) {
    if (!isCounting() || tickTime_ == 0)
        return;
    count_ = getCount(now);
    lastStepAt_ = 2 * now - (2 * now - lastStepAt_) % tickTime_;
}

void tCounter::schedule(u64 now) {
    const bool wasTimed = due_ != tPlatformClock::kNever;
    due_ = tPlatformClock::kNever;
    if (!isCounting() || tickTime_ == 0)
        return;
    if (!wasTimed)
        lastStepAt_ = 2 * now;
    due_ = (lastStepAt_ + (getStepsToEnd() + 1) * tickTime_ + 1) / 2;
}

void tCounter::onSource(u32 code, tEvent event, u64 now) {
    if (isArmed_ && gateMode_ != kNoGate && code == gate_.source) {
        settle(now);
        const bool isActive = gate_.isMetBy(code, event);
        if (isActive)
            store(now);
        isGateOpen_ = isActive || (isGateOpen_ && gateMode_ == kStartsAtEdge);
        schedule(now);
    }
    if (!isCounting() || tickTime_ != 0 || !source_.isMetBy(code, event))
        return;
    if (getStepsToEnd() == 0)
        finish();
    else
        count_ += isUp_ ? 1 : ~u32{0};
}

bool tCounter::isWatching(u32 source) const {
    return isArmed_ && (source_.source == source || (gateMode_ != kNoGate && gate_.source == source));
}

void tCounter::run(u64 now) {
    lastStepAt_ += (getStepsToEnd() + 1) * tickTime_;
    finish();
    schedule(now);
}

void tCounter::finish() {
    events_.set(kCounterTC);
    if (togglesOutput_)
        signals_.setSignal(output_, isOutputHigh_ = !isOutputHigh_);
    else
        signals_.pulse(output_);
    count_ = (isLoadBNext_ ? loadB_ : loadA_) & mask_;
    isLoadBNext_ = alternatesLoads_ && !isLoadBNext_;
    isArmed_ = !stopsAtEnd_;
}

void tCounter::store(u64 now) {
    if (storesByDMA_)
        stored_.put(getCount(now));
    else
        events_.set(kCountStored);
}

}  // namespace nSimulation
