#pragma once

#include "kvbufp/serial.h"
#include "kvrtp/supervisors.h"

namespace nKvBufR100 {

// Knows whether the board has lost samples. After a gap DMA goes on as if nothing were missing.
class iLossWatcher {
  public:
    virtual ~iLossWatcher() = default;
    // Looks at the board now; callable from any thread. After a loss it sets the error, and answers how many
    // more bytes are certainly sound behind those that had arrived when a look last found no loss.
    virtual u32 lookForLoss(nKvDiag100::tStatus2& loss) = 0;
};

// The buffer of an input stream, as the board's side sees it. `transfer` and `reportEnd` are ISR-safe and may
// be called under any lock of the caller: they allocate nothing and wait for nothing.
class iBufferWriteable {
  public:
    virtual ~iBufferWriteable() = default;
    virtual u32 getTransferableBytes(nKvDiag100::tStatus2& status) = 0;  // the free room
    // The first end of a run counts; outside a run there is nothing to end.
    virtual void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) = 0;
    // Takes up to so many bytes, whole samples, out of the source and answers how many it took. Outside a run
    // it takes nothing.
    virtual u32 transfer(nKvSerial100::iReadable<u8>* source, u32 bytes, nKvDiag100::tStatus2& status) = 0;
};

class iBufferWriteablePrimitiveSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    // Answers the same object from initialize to the supervisor's destruction.
    virtual iBufferWriteable* getBufferWriteable(nKvDiag100::tStatus2& status) = 0;
};

// The buffer of an output stream, as the board's side sees it. `transfer` is ISR-safe here too.
template <class T>
class iBufferReadable {
  public:
    virtual ~iBufferReadable() = default;
    virtual u32 getTransferableBytes(nKvDiag100::tStatus2& status) = 0;  // bytes that wait for the board
    virtual void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) = 0;
    // Offers the target up to so many bytes and answers how many it took; the rest stays. Fewer than asked
    // for give warning kWarningShortTransfer. Works before the run too, so that a FIFO can be filled for it.
    virtual u32 transfer(nKvSerial100::iWriteable<T>* target, u32 bytes, nKvDiag100::tStatus2& status) = 0;
};

template <class T>
class iBufferReadablePrimitiveSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    // Answers the same object from initialize to the supervisor's destruction.
    virtual iBufferReadable<T>* getBufferReadable(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvBufR100

namespace nKvBuf100 {

// How a read or write waits: looking all the time, giving way between two looks, sleeping between them, or
// until the buffer signals.
enum class tBehavior : u32 { poll = 1, yield = 2, sleep = 3, wait = 4 };

}  // namespace nKvBuf100
