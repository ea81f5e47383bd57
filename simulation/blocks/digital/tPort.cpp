#include "simulation/blocks/digital/tPort.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

tPort::tPort(const tModelRecord& model, tSignals& signals)
    : lines_((u32{1} << model.portLines) - 1), isOlder_(model.isOlder()), signals_(signals) {}

std::optional<u32> tPort::read(u32 key) const {
    switch (key) {
        case r32(0x024): return getPins();
        case r32(0x240): return changed_;
        case r32(0x244): return changedAgain_;
        default: return std::nullopt;
    }
}

bool tPort::write(u32 key, u32 value) {
    switch (key) {
        case r32(0x024): setLevels(value); return true;
        case r32(0x028): setOutputs(value); return true;
        case r32(0x234): setCorrelatedLines(value); return true;
        case r32(0x240): rising_ = value; return true;
        case r32(0x244): falling_ = value; return true;
        case r32(0x248): enabled_ |= value; return true;
        case r32(0x24C): enabled_ &= ~value; return true;
        case r32(0x250): changed_ &= ~value; return true;
        case r32(0x254): changedAgain_ &= ~value; return true;
        default: return false;
    }
}

void tPort::setLevels(u32 levels) {
    levels_ = levels;
    drive();
}

void tPort::setOutputs(u32 lines) {
    outputs_ = lines & lines_;
    drive();
}

void tPort::setCorrelatedLines(u32 lines) {
    correlatedLines_ = lines;
    drive();
}

void tPort::setCorrelatedOutput(u8 levels) {
    correlatedLevels_ = levels;
    drive();
}

// On the older boards correlated output has drivers of its own.
void tPort::drive() {
    const u32 driven = isOlder_ ? outputs_ | correlatedLines_ : outputs_;
    signals_.setStaticLevels(tLines::kPort,
                             (levels_ & ~correlatedLines_) | (correlatedLevels_ & correlatedLines_));
    for (u32 line = 0; line < 8; ++line)
        signals_.carry(tSignals::getLine(tLines::kPort, line),
                       bit(driven, line) ? u32{kStaticLevel} : u32{kNoSignal});
}

void tPort::onLine(u32 line, tEvent event) {
    const u32 firstPort = tSignals::getLine(tLines::kPort, 0),
              firstTrigger = tSignals::getLine(tLines::kTrigger, 0);
    if (line >= firstTrigger && line < firstPort)
        return;
    const u32 mask = u32{1} << (line >= firstPort ? line - firstPort : line + 8);
    if (event != tEvent::kFall)
        note(mask & rising_);
    if (event != tEvent::kRise)
        note(mask & falling_);
}

void tPort::note(u32 mask) {
    changedAgain_ |= changed_ & mask;
    changed_ |= mask;
}

}  // namespace nSimulation
