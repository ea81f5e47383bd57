#pragma once

#include "simulation/blocks/digital/tCorrelatedIO.h"

namespace nSimulation {

// The registers of the newer boards' correlated digital I/O.
class tTarselCorrelatedIO : public tCorrelatedIO {
  public:
    using tCorrelatedIO::tCorrelatedIO;

    std::optional<u32> read(u32 key);
    bool write(u32 key, u32 value, u64 now);

  private:
    void command(u32 value, u64 now);
    static void configure(tDirection& direction, u32 value, u64 now);
};

}  // namespace nSimulation
