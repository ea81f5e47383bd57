#pragma once

#include "kvhostp/hostTypes.h"

class tMemBlockReferenceBase;

// Called once per start, when the last byte has moved, on the thread that moved it. It only signals an event.
class iDMATransferCompleteObserver {
  public:
    virtual ~iDMATransferCompleteObserver() = default;
    virtual void onTransferComplete() = 0;
};

// The memory side of a stream. It runs under the board's lock, possibly at interrupt level: it copies bytes
// and at most signals a sync object. A mutex of its own is never held around `poll`, `control` or a register
// access.
class iDMAEndpoint {
  public:
    virtual ~iDMAEndpoint() = default;
    virtual u32 put(const u8* data, u32 bytes) = 0;      // board to memory: bytes taken
    virtual u32 getRoomFor(u32 bytes) { return bytes; }  // how many of so many bytes `put` would take now
    virtual u32 get(u8* data, u32 bytes) = 0;            // memory to board: bytes given
    virtual bool isComplete() const = 0;                 // the last byte has moved
};

constexpr u32 kDMAStart = 1;
constexpr u32 kDMAStop = 3;
constexpr u32 kDMARelease = 4;
constexpr u32 kDMATransferComplete = 4;  // the only kind of observer

class iDMAChannel {
  public:
    virtual ~iDMAChannel() = default;

    // Attribute 4 is the number of the channel, read only; attribute 0 the bytes per unit of the transfer
    // count. A simulated board does without the others, but a real one needs them. The two setters number
    // their attributes separately; `getAttribute` answers those of the first.
    virtual u32 getAttribute(u32 attribute, i32* code) const = 0;
    virtual void setAttribute(u32 attribute, u32 value, i32* code) = 0;
    virtual void setEnumeratedAttribute(u32 attribute, u32 value, i32* code) = 0;

    // The block or endpoint that is set here stays the caller's and outlives the run. A block goes to the
    // board once, from start to end.
    virtual void set(tMemBlockReferenceBase& block, i32* code) = 0;
    virtual void setEndpoint(iDMAEndpoint* endpoint, i32* code) = 0;

    virtual void control(u32 operation, i32* code) = 0;  // start, stop or release
    virtual void poll(i32* code) = 0;                    // there is room or data again
    virtual u64 getTransferCount(i32* code) const = 0;

    virtual void registerObserver(u32 kind, iDMATransferCompleteObserver& observer, i32* code) = 0;
    virtual void unregisterObserver(u32 kind, i32* code) = 0;
};
