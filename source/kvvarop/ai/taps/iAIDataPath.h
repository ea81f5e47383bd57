#pragma once

#include "kvdiagp/status.h"

namespace nSylP100 {

// What lies between the AI FIFO of a board generation and the taps.
class iAIDataPath {
  public:
    static constexpr u32 kNoChannel = 0xFFFFFFFF;

    virtual ~iAIDataPath() = default;

    // Chooses the DMA channel that empties the FIFO.
    virtual void selectDMAChannel(u32 channel, nKvDiag100::tStatus2& status) = 0;
    // Returns when the last conversion of a record has reached the FIFO; after some milliseconds in any case.
    void awaitLastConversion() { awaitConversion(10'000); }
    // The same for a scan that is under way in a run. Another may follow it at once.
    void awaitPresentScan() { awaitConversion(20); }

  private:
    virtual void awaitConversion(u32 microseconds) = 0;  // waits no longer than this
};

}  // namespace nSylP100
