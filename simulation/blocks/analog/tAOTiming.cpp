#include "simulation/blocks/analog/tAOTiming.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

tAOTiming::tAOTiming(const tModelRecord& model, tInterruptGroup& events, tSignals& signals, iOutputs& outputs)
    : isOlder_(model.isOlder()), events_(events), signals_(signals), outputs_(outputs) {
    updateRequest();
}

std::optional<u32> tAOTiming::read(u32 key) {
    switch (key) {
        case r16(0x10C): return u32{isLoadB_} << 6;
        case r32(0x124): return capturedBC_.value_or(bc_);
        case r32(0x128): return capturedUC_.value_or(isOlder_ ? tally_ & kOlderCounterMask : uc_);
        case r16(0x13A): return u32{fetchBusy_.read()} << 5;
        default: return std::nullopt;
    }
}

bool tAOTiming::write(u32 key, u32 value, u64 now) {
    switch (key) {
        case r16(0x112): command(value, now); return true;
        case r16(0x10A): strobe(value, now); return true;
        case r32(0x150): uiLoadA_ = value; return true;
        case r32(0x154): uiLoadB_ = value; return true;
        case r32(0x160): ucLoad_ = value; return true;
        case r32(0x158): bcLoad_ = value; return true;
        case r16(0x186): start_ = {bits(value, 0, 5), bit(value, 13), true}; return true;
        case r16(0x19C): takesSamples_ = bit(value, 10); return true;
        case r16(0x14C):
            isContinuous_ = bit(value, 1);
            uiClock_ = {.source = bits(value, 6, 5), .isInverted = bit(value, 3)};
            updateSource_ = {.source = bits(value, 11, 5), .isInverted = bit(value, 4)};
            break;
        case r16(0x1AC):
            gate_ = {.source = bits(value, 10, 5), .isInverted = bit(value, 3)};
            isGateOn_ = bit(value, 15);
            channels_ = bits(value, 6, 4) + 1;
            break;
        case r16(0x18C):
            isSoftwareGateClosed_ = bit(value, 1);
            if (bit(value, 2) && !isFetchStrobed_)
                fetch();
            isFetchStrobed_ = bit(value, 2);
            break;
        default: return false;
    }
    if (isRunning_ && clock_.getSource() != getClockSource())
        clock_.start(getClockSource(), getInterval(isLoadB_), now);
    updatePause(now);
    return true;
}

void tAOTiming::reset() {
    stop();
    events_.clear(kAOUpdateEvent | kAOBuffersDone | kAOUnderflowEvent);
}

void tAOTiming::command(u32 value, u64 now) {
    if (bit(value, 13))
        stop();
    if (bit(value, 5))
        bc_ = bcLoad_;
    if (bit(value, 7)) {
        uc_ = isOlder_ ? (ucLoad_ - 1) & kOlderCounterMask : ucLoad_;  // there the load counts as a tick
        tally_ = 0;
    }
    if (bit(value, 9))
        isLoadB_ = isSwitchPending_ = false;
    armed_ |= value & kAll;
    if (bit(value, 0)) {
        if (isRunning_)
            updateInRun(now);
        else
            outputs_.update(now);
    }
}

void tAOTiming::strobe(u32 value, u64 now) {
    isSwitchPending_ |= bit(value, 7);
    capturedBC_ = bit(value, 10) ? std::optional(bc_) : std::nullopt;
    capturedUC_ = bit(value, 12) ? std::optional(uc_) : std::nullopt;
    if (bit(value, 0) && start_.source == kOwnSource)
        start(now);
}

void tAOTiming::start(u64 now) {
    if (armed_ != kAll || isRunning_)
        return;
    isRunning_ = true;
    signals_.pulse(kAOStart);
    clock_.start(getClockSource(), getInterval(isLoadB_), now);
}

void tAOTiming::stop() {
    armed_ = 0;
    isRunning_ = false;
    clock_.stop();
}

void tAOTiming::onSource(u32 code, tEvent event, u64 now) {
    if (code == gate_.source)
        updatePause(now);
    if ((isOwnClock() ? uiClock_ : updateSource_).isMetBy(code, event) && clock_.tick())
        run(now);
    if (start_.source != kOwnSource && start_.isMetBy(code, event))
        start(now);
}

bool tAOTiming::isWatching(u32 source) const {
    return armed_ == kAll &&
           (start_.source == source || getClockSource() == source || (isGateOn_ && gate_.source == source));
}

void tAOTiming::clockByHand(u64 now) {
    if (isRunning_)
        updateInRun(now);
}

void tAOTiming::run(u64 now) {
    isLoadB_ ^= isSwitchPending_;
    isSwitchPending_ = false;
    clock_.restart(getInterval(isLoadB_), now);
    updateInRun(now);
}

void tAOTiming::updateInRun(u64 now) {
    outputs_.update(now);
    events_.set(kAOUpdateEvent);
    signals_.pulse(kAOUpdate);
    countUpdate();
    fetch();
}

void tAOTiming::countUpdate() {
    --tally_;
    if (uc_ > 0) {
        --uc_;
        return;
    }
    uc_ = ucLoad_;
    if (bc_ > 0) {
        --bc_;
        return;
    }
    events_.set(kAOBuffersDone);
    if (isContinuous_)
        bc_ = bcLoad_;
    else
        stop();
}

void tAOTiming::fetch() {
    if (!takesSamples_)
        return;
    fetchBusy_.beginBusy();
    if (!outputs_.fetch(channels_))
        events_.set(kAOUnderflowEvent);
    updateRequest();
}

void tAOTiming::updatePause(u64 now) {
    const bool isGateClosed = isGateOn_ && signals_.isHigh(gate_.source) == gate_.isInverted;
    clock_.setPaused(isSoftwareGateClosed_ || isGateClosed, now);
}

u32 tAOTiming::getClockSource() const {
    if (!isOwnClock())
        return updateSource_.source;
    return uiClock_.source == kOwnSource ? u32{k20MHz} : uiClock_.source;
}

u64 tAOTiming::getTimeOfUpdate(u64 updatesBefore) const {
    return addIntervals(clock_.getDue(), updatesBefore,
                        clock_.getTime(getInterval(isLoadB_ != isSwitchPending_)));
}

u64 tAOTiming::getTimeOfFetch(u32 samples) const {
    return takesSamples_ ? getTimeOfUpdate((std::max(samples, 1u) - 1) / channels_) : tPlatformClock::kNever;
}

u64 tAOTiming::getNextReport() const {
    const u64 next = clock_.getDue();
    if (next == tPlatformClock::kNever || events_.isAwaited(kAOUpdateEvent))
        return next;
    u64 report = getTimeOfUpdate(uc_ + bc_ * (u64{ucLoad_} + 1));
    if (events_.isAwaited(kAOUnderflowEvent))
        report = std::min(report, getTimeOfFetch(outputs_.getSampleCount() + 1));
    if (events_.isAwaited(kAORequest))
        report = std::min(report, getTimeOfFetch(outputs_.getSamplesToRequest()));
    return report;
}

}  // namespace nSimulation
