#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// What lies between the AI FIFO of a board generation and the taps.
class iAIDataPath {
  public:
    static constexpr u32 kNoChannel = 0xFFFFFFFF;

    virtual ~iAIDataPath() = default;

    // The DMA channel that empties the FIFO.
    virtual void selectDMAChannel(u32 channel, nKvDiag100::tStatus2& status) = 0;
    // Returns when the last conversion of a record has reached the FIFO; after some milliseconds in any case.
    virtual void awaitLastConversion() = 0;
};

}  // namespace nSylP100
