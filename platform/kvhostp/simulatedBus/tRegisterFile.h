#pragma once

#include <map>

#include "kvhostp/simulatedBus/tSimulatedBoard.h"

namespace nKvHostSim {

// A board for tests of single register sequences: keeps what is written, byte by byte, little-endian, and
// reads it back, except where a test has laid an input over the reading side.
class tRegisterFile : public tSimulatedBoard {
  public:
    void setInput(u32 space, u32 offset, u32 width, u32 value);
    void clearInput(u32 space, u32 offset, u32 width);
    u32 getOutput(u32 space, u32 offset, u32 width);  // last written, 0 at first
    void setInterrupt(bool asserted);

  protected:
    u64 advance(u64 now) override;
    u32 read(u32 space, u32 offset, u32 width) override;
    void write(u32 space, u32 offset, u32 width, u32 value) override;
    bool isInterruptAsserted() const override;

  private:
    using tBytes = std::map<u64, u8>;  // by space << 32 | offset

    tBytes written_;
    tBytes inputs_;
    bool isAsserted_ = false;
};

}  // namespace nKvHostSim
