#include "kvvarop/ai/taps/tLossWatch.h"

namespace nSylP100 {

// Looks at each latch before its note. The interrupt handler notes a loss before it clears the latch, so a
// loss that leaves the latch meanwhile is found in the note.
tLossWatch::tLoss tLossWatch::look() const {
    nKvDiag100::tStatus2 dropped;
    const auto events = converter_.getEvents(dropped);
    const bool isOverflowPending =
        events.hasFIFOOverflowed ? *events.hasFIFOOverflowed : fifo_.isStatusBitSet(dropped);
    const bool hasOverflowed = isOverflowPending || isOverflowNoted_;
    const bool hasOverrun = events.hasOverrun || isOverrunNoted_;
    if (hasOverflowed || hasOverrun)
        fifo_.isHalfFull(dropped);  // a board that has gone claims every loss, but its FIFO does not answer
    tLoss loss{.hasScanBegun = events.hasSampleStart};
    if (dropped.code < 0) {
        loss.code = dropped.code;
    } else if (hasOverrun) {  // the gap can lie anywhere
        loss.code = kStatusConverterOverrun;
    } else if (hasOverflowed) {  // the gap lies behind a full FIFO, which may lack a half of its first word
        loss.code = kStatusFIFOOverflow;
        loss.margin = fifo_.getLeastAtOverflow();
    }
    return loss;
}

}  // namespace nSylP100
