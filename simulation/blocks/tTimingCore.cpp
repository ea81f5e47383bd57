/*
 * Decodes accesses to the timing chip's registers and passes them on to analog input, analog
 * output and two counters. Input and counter 0 report to interrupt group A, output and counter 1
 * to group B, and a status read folds a group into one 16-bit word. Signal events reach the four
 * blocks through `onSource`. Timed work goes by `getNext` and `run`: a caller asks for the
 * earliest time and runs one due block per call, until nothing is due.
 */
#include "simulation/blocks/tTimingCore.h"

#include "simulation/registerKeys.h"

namespace nSimulation {
namespace {

constexpr u32 kSummary = 1 << 15;

// clang-format off
constexpr tInterruptSource kGroupA[] = {
    // event             enable   acknowledge
    {kAIRecordEnd,       1 << 0,  0x100 },
    {kAIScanStartEvent,  1 << 3,  0x800 },
    {kAIScanEnd,         1 << 4,  0x1000},
    {kAIOverrunEvent,    1 << 5,  0x2000},
    {kAIOverflowEvent,   1 << 5,  0x2000},
    {kCounterTC,         1 << 6,  0x4000},
    {kAIRequest,         1 << 7,  0     },
    {kPassThrough,       1 << 9,  0     },
    {kCountStored,       0,       0x8000},  // enabled at the counter
};
// The enable bits differ from group A's: a counter's TC has bit 9 here and bit 6 there, while both
// acknowledge it with 0x4000. An acknowledge mask of 0 leaves the event without a bit in the
// acknowledge register.
constexpr tInterruptSource kGroupB[] = {
    {kAOBuffersDone,     1 << 0,  0x100 },
    {kAOUpdateEvent,     1 << 2,  0x400 },
    {kAOUnderflowEvent,  1 << 5,  0x2000},
    {kAORequest,         1 << 8,  0     },
    {kCounterTC,         1 << 9,  0x4000},
    {kPassThrough,       1 << 11, 0     },
    {kCountStored,       0,       0x8000},
};
// clang-format on

u32 getStatus(const tInterruptGroup& group) {
    // The mask keeps 16 bits of events; the summary is bit 15 of the same word.
    return (group.get() & 0xFFFF) | (group.isAnyAsserted() ? kSummary : 0);
}

}  // namespace

// Members are built in the order of their declaration, so the groups must stay declared ahead of
// the blocks, whose constructors are handed them.
tTimingCore::tTimingCore(const tModelRecord& model, tSignals& signals, iConverter& converter,
                         iOutputs& outputs)
    : groupA_(kGroupA),
      groupB_(kGroupB),
      signals_(signals),
      ai_(model.conversionTicks, groupA_, signals, converter),
      ao_(model, groupB_, signals, outputs),
      counters_{tCounter(model, kCounterOutput0, groupA_, signals),
                tCounter(model, kCounterOutput1, groupB_, signals)} {}

// Some offsets mean one thing here and another in a write: 0x136 reads whether input converts but
// sets counter 1's mode, and 0x104 reads status but acknowledges. A key without a case is left to
// analog output, whose answer stands even if it is empty.
std::optional<u32> tTimingCore::read(u32 key, u64 now) {
    switch (key) {
        case r16(0x104): return getStatus(groupA_);
        // Output's FIFO flags share this word with group B's events.
        case r16(0x106): return getStatus(groupB_) | ao_.getFIFOStatus();
        case r16(0x136): return u32{ai_.isConverting()} << 15;
        case r32(0x110): return counters_[0].getCount(now);
        case r32(0x114): return counters_[1].getCount(now);
        case r16(0x1B8): return u32{counters_[0].hasStored()} << 15;
        case r16(0x1BA): return u32{counters_[1].hasStored()} << 15;
        default: return ao_.read(key);
    }
}

// The `||` chain asks input, output and counters in turn and stops at the first that takes the
// register. False means that none did.
bool tTimingCore::write(u32 key, u32 value, u64 now) {
    switch (key) {
        case r16(0x104): groupA_.acknowledge(value); return true;
        case r16(0x106): groupB_.acknowledge(value); return true;
        case r16(0x192): groupA_.enable(value); return true;
        case r16(0x196): groupB_.enable(value); return true;
        // One register holds both master enables, bit 11 for group A and bit 15 for group B, so a
        // write sets the two together.
        case r16(0x176):
            groupA_.setMaster(bit(value, 11));
            groupB_.setMaster(bit(value, 15));
            return true;
        case r16(0x190): reset(value); return true;
        case r16(0x108):
            if (bit(value, 0))
                ai_.startByHand(now);
            // Independent of bit 0: a value of 5 starts first and then scans. The strobe is merely
            // noted here and reaches its users when the signals settle.
            if (bit(value, 2)) {
                ai_.scanByHand(now);
                signals_.pulse(kSoftwareStrobe);
            }
            return true;
        default:
            return ai_.write(key, value, now) || ao_.write(key, value, now) || writeCounter(key, value, now);
    }
}

// The bits are independent: 5 resets input and counter 0 and leaves output and counter 1 as they
// are.
void tTimingCore::reset(u32 value) {
    if (bit(value, 0))
        ai_.reset();
    if (bit(value, 1))
        ao_.reset();
    if (bit(value, 2))
        counters_[0].reset();
    if (bit(value, 3))
        counters_[1].reset();
}

bool tTimingCore::writeCounter(u32 key, u32 value, u64 now) {
    switch (key) {
        case r16(0x10C): counters_[0].command(value, now); return true;
        case r16(0x10E): counters_[1].command(value, now); return true;
        case r16(0x134): counters_[0].setMode(value, now); return true;
        case r16(0x136): counters_[1].setMode(value, now); return true;
        case r16(0x148): counters_[0].setSources(value, now); return true;
        case r16(0x14A): counters_[1].setSources(value, now); return true;
        case r32(0x138): counters_[0].setLoadA(value); return true;
        case r32(0x13C): counters_[0].setLoadB(value); return true;
        case r32(0x140): counters_[1].setLoadA(value); return true;
        case r32(0x144): counters_[1].setLoadB(value); return true;
        case r16(0x1B8): counters_[0].setStoring(value); return true;
        case r16(0x1BA): counters_[1].setStoring(value); return true;
        default: return false;
    }
}

// No `isWatching` test comes before these calls, so each block has to sort out the codes that it
// has selected.
void tTimingCore::onSource(u32 code, tEvent event, u64 now) {
    ai_.onSource(code, event, now);
    ao_.onSource(code, event, now);
    for (tCounter& counter : counters_)
        counter.onSource(code, event, now);
}

bool tTimingCore::isWatching(u32 source) const {
    return ai_.isWatching(source) || ao_.isWatching(source) || counters_[0].isWatching(source) ||
           counters_[1].isWatching(source);
}

// Stricter than `isWatching`: the block must watch the source and its own group must await one of
// its events. If just counter 0's TC is awaited, a source that counter 1 alone watches gives
// false.
bool tTimingCore::isAwaiting(u32 source) const {
    constexpr u32 kAI = kAIScanEnd | kAIScanStartEvent | kAIRecordEnd | kAIOverrunEvent;
    constexpr u32 kAO = kAORequest | kAOUpdateEvent | kAOBuffersDone | kAOUnderflowEvent;
    constexpr u32 kCounter = kCounterTC | kCountStored;
    return (groupA_.isAwaited(kAI) && ai_.isWatching(source)) ||
           (groupB_.isAwaited(kAO) && ao_.isWatching(source)) ||
           (groupA_.isAwaited(kCounter) && counters_[0].isWatching(source)) ||
           (groupB_.isAwaited(kCounter) && counters_[1].isWatching(source));
}

u64 tTimingCore::getNext() const {
    return std::min(std::min(ai_.getNext(), ao_.getNext()),
                    std::min(counters_[0].getNext(), counters_[1].getNext()));
}

// Blocks due at the same time go in the order input, output, counter 0, counter 1, one per call.
// The last branch runs counter 1 without looking at its time, so call this only when `getNext()`
// is not later than `now`.
void tTimingCore::run(u64 now) {
    if (ai_.getNext() <= now)
        ai_.run(now);
    else if (ao_.getNext() <= now)
        ao_.run(now);
    else
        counters_[counters_[0].getNext() <= now ? 0 : 1].run(now);
}

u64 tTimingCore::getNextReport() const {
    return std::min(std::min(ai_.getNextReport(), ao_.getNextReport()),
                    std::min(counters_[0].getNextReport(), counters_[1].getNextReport()));
}

}  // namespace nSimulation
