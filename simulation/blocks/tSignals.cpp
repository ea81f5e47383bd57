/*
 * Works out the levels and pulses on all lines and reports them to the user as events. Each line
 * is one bit in the masks, so routing, wires and changes are mask operations. Setters only store
 * their value and mark it as new; settleLines() then computes the pins and sends the events. A
 * change on a filtered line waits in dueOf_ until run() finds its time over. pins_ is what is on
 * the lines, seen_ is what the board sees behind the filters.
 */
#include "simulation/blocks/tSignals.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace nSimulation {
namespace {

// Bit positions in the line masks: 0 to 15, 16 to 23 and 24 to 31.
constexpr u32 kFirstPFI = 0, kFirstTrigger = 16, kFirstPort = 24;
constexpr u64 kFilterTimes[] = {0, 125, 6'425, 2'560'000};  // nanoseconds
// Signals that come with time: all but the levels.
constexpr u32 kPulsing =
    0xFFFF & ~(u32{1} << kComparison | u32{1} << kChassisLink | u32{1} << kMasterTimebase);
constexpr u32 kRounds = 16;  // a signal that drives its own source ends here

// Source codes of PFI0 to PFI15 and trigger lines 0 to 7.
constexpr std::array<u8, 24> kCodes = {1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 21, 22,
                                       23, 24, 25, 26, 11, 12, 13, 14, 15, 16, 17, 27};

constexpr std::array<u8, 32> kLineOfCode = [] {
    std::array<u8, 32> lines{};
    lines.fill(0xFF);
    for (u32 line = 0; line < kCodes.size(); ++line)
        lines[kCodes[line]] = static_cast<u8>(line);
    return lines;
}();

template <class F>
void forEachBit(u32 mask, F&& f) {
    // Each round clears the lowest bit that is set, so f gets the lines in rising order.
    for (; mask != 0; mask &= mask - 1)
        f(static_cast<u32>(std::countr_zero(mask)));
}

}  // namespace

tSignals::tSignals(iSourceUser& user, const u64& now) : user_(user), now_(now) {
    signalOf_.fill(kNoSignal);
    // With 0 here, every line would count as due in the first run().
    dueOf_.fill(tPlatformClock::kNever);
}

u32 tSignals::getLine(tLines lines, u32 line) {
    switch (lines) {
        case tLines::kPFI: return kFirstPFI + line % 16;
        case tLines::kTrigger: return kFirstTrigger + line % 8;
        case tLines::kPort: break;
    }
    return kFirstPort + line % 8;
}

void tSignals::setLevel(u32 line, bool level) {
    // The outside level is kept even while the board or a wire drives the line; computePins()
    // leaves it out for that time.
    external_ = (external_ & ~(u32{1} << line)) | u32{level} << line;
    hasNewLevels_ = true;
}

u32 tSignals::getPins(tLines lines) const {
    switch (lines) {
        case tLines::kPFI: return pins_ >> kFirstPFI & 0xFFFF;
        case tLines::kTrigger: return pins_ >> kFirstTrigger & 0xFF;
        case tLines::kPort: break;
    }
    return pins_ >> kFirstPort;
}

u64 tSignals::takePulses(u32 line) {
    return std::exchange(pulseCounts_[line], 0);
}

void tSignals::connect(u32 from, u32 to) {
    wires_[from] |= u32{1} << to;
    // A line at the end of a wire no longer takes its level from outside.
    wired_ |= u32{1} << to;
    updateFollowed();
    hasNewLevels_ = true;
}

// The period of a steady clock on the line, or 0 if there is none to tell. The shared PFI is
// looked up one step deep, and only if that line carries no signal itself.
u64 tSignals::getClock(u32 line) const {
    switch (signalOf_[line]) {
        case kNoSignal: return clockPeriods_[line];
        case kSharedPFI: return signalOf_[sharedPFI_] == kNoSignal ? clockPeriods_[sharedPFI_] : 0;
        case k10MHzClock: return 2 * kTick;
        case kMasterTimebase: return kTick;
        default: return 0;
    }
}

u64 tSignals::getClockOfSource(u32 source) const {
    // The source must be below 32, because the table is read without a check.
    return kLineOfCode[source] < kLines ? getClock(kLineOfCode[source]) : 0;
}

u64 tSignals::getTickTime(u32 source) const {
    constexpr u64 kSlowDivisor = 200;
    // 0 tells a counter to count events instead of time. With a tick of 50 ns the 100 kHz source
    // has 200 * 50 = 10'000 ns.
    return source == k20MHz ? tick_ : source == k100kHz ? kSlowDivisor * tick_ : 0;
}

void tSignals::carry(u32 line, u32 signal) {
    if (signal >= kRoutableSignals)
        signal = kNoSignal;
    if (signalOf_[line] == signal)
        return;
    // linesOf_ is the reverse of signalOf_, so the line has to leave the mask of its old signal
    // before it enters the new one.
    if (signalOf_[line] != kNoSignal)
        linesOf_[signalOf_[line]] &= ~(u32{1} << line);
    if (signal != kNoSignal)
        linesOf_[signal] |= u32{1} << line;
    signalOf_[line] = static_cast<u8>(signal);
    updateFollowed();
    hasNewLevels_ = true;
}

void tSignals::watch(tSignal signal, bool on) {
    watched_ = (watched_ & ~(u32{1} << signal)) | u32{on} << signal;
    updateFollowed();
}

// Has to run after each change of the routing, the wires or the watched signals, as it derives its
// masks from these.
void tSignals::updateFollowed() {
    followed_ = watched_;
    outputs_ = 0;
    for (u32 signal = 0; signal < kRoutableSignals; ++signal) {
        followed_ |= u32{linesOf_[signal] != 0} << signal;
        outputs_ |= linesOf_[signal];
    }
    u32 moving = 0;
    forEachBit(kPulsing, [&](u32 signal) { moving |= linesOf_[signal]; });
    movingSources_ = 0;
    // outputs_ must be complete by now, since followWires() uses it. The mask drops the port
    // lines, which have no source code.
    forEachBit(followWires(moving) & ((u32{1} << kCodes.size()) - 1),
               [&](u32 line) { movingSources_ |= u32{1} << kCodes[line]; });
}

void tSignals::setStaticLevels(tLines lines, u32 levels) {
    const u32 first = getLine(lines, 0);
    // Replaces the levels of this group only. They reach a pin only where the line carries
    // kStaticLevel.
    const u32 mask = (lines == tLines::kPFI ? 0xFFFFu : 0xFFu) << first;
    statics_ = (statics_ & ~mask) | (levels << first & mask);
    hasNewLevels_ = true;
}

void tSignals::setSharedPFI(u32 line) {
    sharedPFI_ = kFirstPFI + line % 16;
    hasNewLevels_ = true;
}

void tSignals::setFilter(u32 line, u32 code) {
    // Counts from the next change of the line; a change that already waits keeps its due time.
    filters_[line] = static_cast<u8>(code);
}

void tSignals::setSignal(tSignal signal, bool level) {
    const u32 levels = (levels_ & ~(u32{1} << signal)) | u32{level} << signal;
    hasNewLevels_ |= levels != levels_;
    levels_ = levels;
}

bool tSignals::isHigh(u32 source) const {
    // The comparison takes precedence over a line with the same code.
    if (source == comparisonSource_)
        return isComparisonHigh_;
    const u32 line = source < kLineOfCode.size() ? kLineOfCode[source] : 0xFF;
    return line < kLines && (seen_ >> line & 1) != 0;
}

bool tSignals::isTrue(const tSelection& selection) const {
    switch (selection.source) {
        case kOwnSource:
        case kSoftwarePulse: return false;
        case k100kHz:
        case k20MHz: return true;  // the next tick is near
        // An edge is an event and has no lasting state, so it is never true here.
        default: return !selection.isEdge && isHigh(selection.source) != selection.isInverted;
    }
}

void tSignals::settleLines() {
    // Events can make the user raise new pulses or levels, hence the rounds. What is left after
    // the last one stays marked for the next call.
    for (u32 round = 0; round < kRounds; ++round) {
        if ((pulses_ & followed_) != 0)
            followPulses();
        else if (hasNewLevels_)
            followLevels();
        else
            return;
    }
}

void tSignals::followPulses() {
    struct tInternal {
        tSignal signal;
        tSource source;
    };
    constexpr tInternal kInternals[] = {{kSoftwareStrobe, kSoftwarePulse},
                                        {kAIScanStart, kAIScanStartSource},
                                        {kAOUpdate, kAOUpdateSource},
                                        {kFrequencyOutput, kFrequencyOutputSource}};
    // Taken out before the calls below, so that pulses raised during them wait for the next round.
    const u32 signals = std::exchange(pulses_, 0) & followed_;
    for (const tInternal& internal : kInternals) {
        if ((signals & watched_ & u32{1} << internal.signal) != 0)
            user_.onSource(internal.source, tEvent::kPulse);
    }
    u32 lines = 0;
    forEachBit(signals & ~(u32{1} << kSoftwareStrobe), [&](u32 signal) { lines |= linesOf_[signal]; });
    lines = followWires(lines);
    // A pulse on the shared PFI goes on to the lines that carry it, and from there along their
    // wires.
    if ((lines >> sharedPFI_ & 1) != 0)
        lines = followWires(lines | linesOf_[kSharedPFI]);
    forEachBit(lines, [&](u32 line) {
        ++pulseCounts_[line];
        emit(line, tEvent::kPulse);
    });
}

void tSignals::followLevels() {
    // Cleared first, so that a level changed from within an event brings another round.
    hasNewLevels_ = false;
    const bool isComparisonHigh = (levels_ >> kComparison & 1) != 0;
    if (std::exchange(isComparisonHigh_, isComparisonHigh) != isComparisonHigh)
        user_.onSource(comparisonSource_, isComparisonHigh ? tEvent::kRise : tEvent::kFall);

    const u32 pins = computePins();
    u32 passing = 0;
    forEachBit(std::exchange(pins_, pins) ^ pins, [&](u32 line) {
        // Counts falls, so low, high, low is one pulse, whether or not a filter lets it through.
        pulseCounts_[line] += (pins >> line & 1) == 0;
        // The pin is back at the level that the board still sees, so the waiting change is
        // dropped. With code 1, a pulse of 100 ns ends before its 125 ns are over and is never
        // seen.
        const bool isBack = ((pins ^ seen_) >> line & 1) == 0;
        dueOf_[line] =
            isBack || filters_[line] == 0 ? tPlatformClock::kNever : now_ + kFilterTimes[filters_[line]];
        passing |= u32{filters_[line] == 0} << line;
    });
    filterDue_ = *std::min_element(dueOf_.begin(), dueOf_.end());
    // Comes after the loop, so that all due times are up to date when the user gets the events.
    pass(passing);
}

void tSignals::run(u64 now) {
    u32 passing = 0;
    for (u32 line = 0; line < kLines; ++line) {
        if (dueOf_[line] > now)
            continue;
        passing |= u32{1} << line;
        dueOf_[line] = tPlatformClock::kNever;
    }
    filterDue_ = *std::min_element(dueOf_.begin(), dueOf_.end());
    pass(passing);
}

void tSignals::pass(u32 lines) {
    const u32 changed = (seen_ ^ pins_) & lines;
    seen_ ^= changed;
    forEachBit(changed,
               [&](u32 line) { emit(line, (seen_ >> line & 1) != 0 ? tEvent::kRise : tEvent::kFall); });
}

void tSignals::emit(u32 line, tEvent event) {
    // Port lines have no source code. A line whose code now means the comparison is silent as a
    // source, because followLevels() reports that one.
    if (line < kCodes.size() && kCodes[line] != comparisonSource_)
        user_.onSource(kCodes[line], event);
    user_.onLine(line, event);
}

u32 tSignals::computePins() const {
    // Outside levels count only where neither the board nor a wire drives the line.
    u32 pins = (statics_ & linesOf_[kStaticLevel]) | (external_ & ~outputs_ & ~wired_);
    forEachBit(levels_, [&](u32 signal) { pins |= linesOf_[signal]; });
    pins = followWires(pins);
    if ((pins >> sharedPFI_ & 1) != 0)
        pins = followWires(pins | linesOf_[kSharedPFI]);
    return pins;
}

u32 tSignals::followWires(u32 lines) const {
    if (wired_ == 0)
        return lines;
    for (u32 before = 0; before != lines;) {
        before = lines;
        forEachBit(before, [&](u32 line) { lines |= wires_[line] & ~outputs_; });
    }
    return lines;
}

}  // namespace nSimulation
