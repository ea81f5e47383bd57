#include "kvvarop/ai/taps/tLossWatch.h"

namespace nSylP100 {

// Looks at each latch before its note. The interrupt handler notes a loss before it clears the latch, so a
// loss that leaves the latch meanwhile is found in the note.
tLossWatch::tLoss tLossWatch::look() const {
    nKvDiag100::tStatus2 dropped;
    const bool hasOverflowed = fifo_.isStatusBitSet(dropped) || isOverflowNoted_;
    const bool hasOverrun = converter_.isOverrunPending(dropped) || isOverrunNoted_;
    if (hasOverflowed || hasOverrun)
        fifo_.isHalfFull(dropped);  // a board that has gone claims every loss, but its FIFO does not answer
    if (dropped.code < 0)
        return {dropped.code, 0};
    if (hasOverrun)  // the gap can lie anywhere
        return {kStatusConverterOverrun, 0};
    if (hasOverflowed)  // the gap lies behind a full FIFO, which may lack a half of its first word
        return {kStatusFIFOOverflow, fifo_.getLeastAtOverflow()};
    return {};
}

}  // namespace nSylP100
