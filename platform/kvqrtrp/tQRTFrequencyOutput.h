#pragma once

#include <memory>

#include "kvqrt2p/tMemMappedQRT.h"
#include "kvrtp/resourcePools.h"

namespace nKvQrtR100 {

inline constexpr const char* kQRTFREQOUTName = "QRTFREQOUT";

// The chip's frequency output: 10 MHz (timebase 0) or 100 kHz (1), divided by 1 to 16. The map outlives it.
class tQRTFrequencyOutput {
  public:
    explicit tQRTFrequencyOutput(nKvQrt200::tMemMappedQRT& map) : map_(map) {}

    // In force from the next commit on; kStatusInconsistent for a value that the chip does not have.
    void setTimebaseSelect(u32 timebase, nKvDiag100::tStatus2& status);
    void setDivisor(u16 divisor, nKvDiag100::tStatus2& status);

    void commit(nKvDiag100::tStatus2& status);
    void start(nKvDiag100::tStatus2& status) { switchOutput(true, status); }
    void stop(nKvDiag100::tStatus2& status);
    void reset(nKvDiag100::tStatus2& status);  // stops it and forgets the settings

  private:
    struct tSettings {
        u32 timebase = 0;
        u16 divisor = 1;
    };

    void switchOutput(bool on, nKvDiag100::tStatus2& status);

    nKvQrt200::tMemMappedQRT& map_;
    tSettings settings_;
};

// The pool that a driver files, with an iTypeSafeResource<tQRTFrequencyOutput*>: one holder at a time, and
// the next finds it reset.
std::unique_ptr<nKvRt100::iLeafResourcePool> createQRTFREQOUTResource(nKvQrt200::tMemMappedQRT& map,
                                                                      nKvDiag100::tStatus2& status);

}  // namespace nKvQrtR100
