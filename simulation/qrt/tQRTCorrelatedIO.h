/*
 * Adds a register interface to the shared correlated digital I/O, whose FIFOs, events and
 * directions do the actual work.
 */
#pragma once

#include "simulation/blocks/digital/tCorrelatedIO.h"
#include "simulation/qrt/tToggle.h"

namespace nSimulation {

// The registers of the older boards' correlated digital I/O.
class tQRTCorrelatedIO : public tCorrelatedIO {
  public:
    tQRTCorrelatedIO(const tModelRecord& model, tSignals& signals, tPort& port);

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value, u64 now);

  private:
    void control(u32 value, u64 now);
    static void configure(tDirection& direction, u32 clockBits, bool isRunning, bool isRequestBitSet,
                          u64 now);

    // False if the model has no digital FIFO; read and write then know no key.
    const bool isFitted_;
    tToggle strobe_;
};

}  // namespace nSimulation
