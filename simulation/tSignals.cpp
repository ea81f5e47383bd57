#include "simulation/tSignals.h"

#include <bit>
#include <utility>

namespace nSimulation {
namespace {

constexpr u32 kFirstPFI = 0, kFirstTrigger = 16, kFirstPort = 24;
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
    for (; mask != 0; mask &= mask - 1)
        f(static_cast<u32>(std::countr_zero(mask)));
}

}  // namespace

tSignals::tSignals(iSourceUser& user) : user_(user) {
    signalOf_.fill(kNoSignal);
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
    wired_ |= u32{1} << to;
    hasNewLevels_ = true;
}

void tSignals::carry(u32 line, u32 signal) {
    if (signal >= kRoutableSignals)
        signal = kNoSignal;
    if (signalOf_[line] == signal)
        return;
    if (signalOf_[line] != kNoSignal)
        linesOf_[signalOf_[line]] &= ~(u32{1} << line);
    if (signal != kNoSignal)
        linesOf_[signal] |= u32{1} << line;
    signalOf_[line] = static_cast<u8>(signal);
    carried_ = 1 << kSoftwareStrobe;
    outputs_ = 0;
    for (u32 each = 0; each < kRoutableSignals; ++each) {
        carried_ |= u32{linesOf_[each] != 0} << each;
        outputs_ |= linesOf_[each];
    }
    hasNewLevels_ = true;
}

void tSignals::setStaticLevels(tLines lines, u32 levels) {
    const u32 first = getLine(lines, 0);
    const u32 mask = (lines == tLines::kPFI ? 0xFFFFu : 0xFFu) << first;
    statics_ = (statics_ & ~mask) | (levels << first & mask);
    hasNewLevels_ = true;
}

void tSignals::setSharedPFI(u32 line) {
    sharedPFI_ = kFirstPFI + line % 16;
    hasNewLevels_ = true;
}

void tSignals::setSignal(tSignal signal, bool level) {
    const u32 levels = (levels_ & ~(u32{1} << signal)) | u32{level} << signal;
    hasNewLevels_ |= levels != levels_;
    levels_ = levels;
}

bool tSignals::isHigh(u32 source) const {
    if (source == kComparisonEvent)
        return isComparisonHigh_;
    const u32 line = kLineOfCode[source % 32];
    return line < kLines && getPin(line);
}

bool tSignals::isTrue(const tSelection& selection) const {
    switch (selection.source) {
        case kOwnSource:
        case kSoftwarePulse: return false;
        case k100kHz:
        case k20MHz: return true;  // the next tick is near
        default: return !selection.isEdge && isHigh(selection.source) != selection.isInverted;
    }
}

void tSignals::settleLines() {
    for (u32 round = 0; round < kRounds; ++round) {
        if ((pulses_ & carried_) != 0)
            followPulses();
        else if (hasNewLevels_)
            followLevels();
        else
            return;
    }
}

void tSignals::followPulses() {
    const u32 signals = std::exchange(pulses_, 0) & carried_;
    if ((signals >> kSoftwareStrobe & 1) != 0)
        user_.onSource(kSoftwarePulse, tEvent::kPulse);
    u32 lines = 0;
    forEachBit(signals & ~(u32{1} << kSoftwareStrobe), [&](u32 signal) { lines |= linesOf_[signal]; });
    lines = followWires(lines);
    if ((lines >> sharedPFI_ & 1) != 0)
        lines = followWires(lines | linesOf_[kSharedPFI]);
    forEachBit(lines, [&](u32 line) {
        ++pulseCounts_[line];
        if (line < kCodes.size())
            user_.onSource(kCodes[line], tEvent::kPulse);
    });
}

void tSignals::followLevels() {
    hasNewLevels_ = false;
    const bool isComparisonHigh = (levels_ >> kComparison & 1) != 0;
    if (std::exchange(isComparisonHigh_, isComparisonHigh) != isComparisonHigh)
        user_.onSource(kComparisonEvent, isComparisonHigh ? tEvent::kRise : tEvent::kFall);

    const u32 pins = computePins();
    const u32 changed = std::exchange(pins_, pins) ^ pins;
    forEachBit(changed, [&](u32 line) {
        const bool isHigh = (pins >> line & 1) != 0;
        pulseCounts_[line] += !isHigh;
        if (line < kCodes.size())
            user_.onSource(kCodes[line], isHigh ? tEvent::kRise : tEvent::kFall);
    });
}

u32 tSignals::computePins() const {
    u32 pins = (statics_ & linesOf_[kStaticLevel]) | (external_ & ~outputs_ & ~wired_);
    forEachBit(levels_ & carried_, [&](u32 signal) { pins |= linesOf_[signal]; });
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
