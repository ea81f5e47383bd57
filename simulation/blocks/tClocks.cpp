/*
 * Keeps the clocks of a board that are not sample clocks and pulses the signals that run by time.
 * Stores change the reference, the PLL or the frequency output. follow() then passes the resulting
 * tick to the signals and arms the two tickers, and run() pulses those that are due. getNext()
 * tells when run() has work again, so follow() has to come after a change in who follows.
 */
#include "simulation/blocks/tClocks.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

std::optional<u32> tClocks::read(u32 key) {
    if (key == r16(0x1C8))
        return u32{isLocked_.read()};
    return std::nullopt;
}

bool tClocks::write(u32 key, u32 value, u64 now) {
    switch (key) {
        case r16(0x170): {
            // Four bits hold 1 to 15 as they are, and 0 stands for 16. So 0xC003 gives 3 * 10'000
            // = 30'000 ns.
            const u64 divisor = bits(value, 0, 4) == 0 ? 16 : bits(value, 0, 4);
            frequencyOutput_.period = bit(value, 15) ? divisor * (bit(value, 14) ? 10'000 : 100) : 0;
            // An armed ticker keeps its due time in follow(), so without this the old period would
            // run out first.
            frequencyOutput_.due = tPlatformClock::kNever;
            frequencyOutput_.follow(signals_, now);
            return true;
        }
        case r16(0x1C4):
            reference_ = bits(value, 0, 5);
            isReferenceSelected_ = bit(value, 5) && bit(value, 6);
            break;
        case r16(0x1C6):
            multiplier_ = bits(value, 0, 8);
            isPLLRunning_ = bit(value, 12);
            break;
        default: return false;
    }
    isLocked_.follow(canLock());
    return true;
}

// The lock bit changes at once here, also while nobody reads it. Only after a store does it take some reads
// to settle.
void tClocks::setReferenceClock(bool present) {
    isReferencePresent_ = present;
    isLocked_.set(canLock());
}

bool tClocks::canLock() const {
    return isReferenceSelected_ && isPLLRunning_ && isReferencePresent_;
}

u64 tClocks::findTick() const {
    constexpr u64 kPLLTicksPerTick = 4;  // it multiplies its reference up to 80 MHz
    if (isTimebaseFromLine_) {
        const u64 period = signals_.getClockOfSource(kTrigger7Source);
        return !isReferencePresent_ ? 0 : period != 0 ? period : kTick;
    }
    if (!isReferenceSelected_ || !isPLLRunning_ || multiplier_ == 0)
        return kTick;
    // A reference of 100 ns and a multiplier of 8 give 100 * 4 / 8 = 50 ns.
    const u64 period = signals_.getClockOfSource(reference_);
    return period != 0 ? period * kPLLTicksPerTick / multiplier_ : kTick;
}

void tClocks::follow(u64 now) {
    signals_.setTick(findTick());
    frequencyOutput_.follow(signals_, now);
    clock_.follow(signals_, now);
}

void tClocks::run(u64 now) {
    frequencyOutput_.run(signals_, now);
    clock_.run(signals_, now);
}

void tClocks::tTicker::follow(const tSignals& signals, u64 now) {
    if (period == 0 || !signals.isFollowed(signal))
        due = tPlatformClock::kNever;
    else if (due == tPlatformClock::kNever)
        due = now + period;
}

void tClocks::tTicker::run(tSignals& signals, u64 now) {
    if (due > now)
        return;
    // Counts from the due time and not from now, so a late call does not shift the later pulses.
    due += period;
    signals.pulse(signal);
}

}  // namespace nSimulation
