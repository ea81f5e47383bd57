#pragma once

#include "kvvarop/tInterruptSource.h"

namespace nSylP100 {

enum class tCDIOInterruptKind {
    kCDIOverrun,  // the input's sample clock is too fast
    kCDOOverrun,  // the output's sample clock is too fast
    kCDOFIFOEmpty,
    kCDIBufferError,  // overflow
    kCDIFIFO,         // the input FIFO requests a transfer
    kCDOBufferError,  // underflow
    kCDOFIFO,         // the output FIFO requests a transfer
};

// Where the FIFOs of correlated digital input (CDI) and output (CDO) get their interrupts.
class iCDIODispatcher {
  public:
    virtual ~iCDIODispatcher() = default;
    // Null for a kind that the board does not have: it is accepted everywhere and never comes.
    virtual std::unique_ptr<iInterruptSource> makeSource(tCDIOInterruptKind kind) = 0;
};

}  // namespace nSylP100
