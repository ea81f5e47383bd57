#pragma once

#include <atomic>

#include "kvvarop/ai/tBaseAIADC.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"

namespace nSylP100 {

// Tells whether a run has lost samples. Nothing marks the gap, and the interrupt may come any time later. So
// a sample counts only when a look AFTER it reached the FIFO has found no loss.
class tLossWatch {
  public:
    struct tLoss {
        i32 code = 0;  // 0: none so far
        // Of the samples that leave the FIFO after the last look without a loss, at least this many came
        // before the gap.
        u32 margin = 0;
        // The same look tells whether a scan has begun since the sample start was last acknowledged.
        bool hasScanBegun = false;

        u32 getMarginAfter(u32 taken) const { return margin - std::min(margin, taken); }
    };

    tLossWatch(tBaseAIADC& converter, tBaseAIDeviceFIFO& fifo) : converter_(converter), fifo_(fifo) {}

    tLoss look() const;  // ISR-safe

    // The interrupt tells of a loss before it acknowledges the latch.
    void note(i32 code) { (code == kStatusConverterOverrun ? isOverrunNoted_ : isOverflowNoted_) = true; }
    void forget() { isOverflowNoted_ = isOverrunNoted_ = false; }

  private:
    tBaseAIADC& converter_;
    tBaseAIDeviceFIFO& fifo_;
    std::atomic<bool> isOverflowNoted_ = false;
    std::atomic<bool> isOverrunNoted_ = false;
};

}  // namespace nSylP100
