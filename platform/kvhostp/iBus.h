#pragma once

#include "kvhostp/hostTypes.h"

class iDMAChannel;

// A sequence that neither a primary resolver nor another atomic operation of the bus can interrupt. `execute`
// runs at interrupt level and answers the code of the status that it worked on, or 0.
class iBusAtomicOperation {
  public:
    virtual ~iBusAtomicOperation() = default;
    virtual i32 execute() = 0;
};

// One stage of an interrupt. A primary resolver answers 0 (not mine), 2 (handled) or, with bit 0 set,
// "handled, and run my secondary"; the answer of a secondary one is not used.
class iBusInterruptResolver {
  public:
    virtual ~iBusInterruptResolver() = default;
    virtual u32 resolve() = 0;
};

// The bus of one device, which is also its address space. Lives as long as the device.
//
// Primary resolvers and atomic operations run at interrupt level: register accesses, `runAtomically`,
// signals, atomic words and short polling, but no allocation and no waiting. Secondary resolvers run one at a
// time on a thread of the bus and may block for milliseconds. Whoever needs a sync object takes it before an
// atomic operation, never inside.
class iBus {
  public:
    virtual ~iBus() = default;

    // Answers a handle, or 0 when the space does not exist or the range leaves it. Size 0: to the end of the
    // space.
    virtual u32 mapWindow(u32 selector0, u32 selector1, u64 offset, u64 size, i32* code) = 0;
    virtual void unmapWindow(u32 window, i32* code) = 0;
    virtual std::uintptr_t getWindowAddress(u32 window, i32* code) const = 0;
    virtual u32 getBusAddress(u32 selector0, u32 selector1, i32* code) const = 0;

    virtual void synchronize(i32* code) = 0;  // when it returns, every store so far has reached the board

    // ISR-safe. Calls `operation.execute()` once, on this thread and under the interrupt lock. That lock is
    // recursive, so a primary resolver or another operation may call this too. Does nothing on an error in
    // the code.
    virtual void runAtomically(iBusAtomicOperation& operation, i32* code) = 0;

    // Number 1 is the board's only line. The primary resolver may be called before this has returned;
    // `secondary` may be null.
    virtual u32 attachInterrupt(u32 number, iBusInterruptResolver& primary, iBusInterruptResolver* secondary,
                                i32* code) = 0;
    // When it returns, neither resolver is running or will be called again. Only when the attachment's own
    // secondary resolver calls it, it does not wait; then the resolvers may be deleted once that one has
    // returned.
    virtual void detachInterrupt(u32 handle, i32* code) = 0;

    // Engine 0, or -1 for any; a channel number, or -2 for the lowest free one. Null always comes with an
    // error.
    virtual iDMAChannel* acquireDMAChannel(i32 engine, i32 channel, i32* code) = 0;
    virtual void releaseDMAChannel(iDMAChannel* channel, i32* code) = 0;
};

namespace nKvHostSim {

// How often in a row the primary stage may run and leave the interrupt line up, before the bus ends the
// program; 1,000 at first.
void setInterruptRoundLimit(iBus& bus, u32 rounds);

// These run one of the two stages by hand, on the calling thread and at the right level, with or without a
// board.
u32 runInterruptRound(iBus& bus);  // calls every primary resolver once and answers all results or-ed
u32 runDeferredRound(iBus& bus);   // runs the requested secondary resolvers and answers how many

}  // namespace nKvHostSim
