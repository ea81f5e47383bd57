#include "kvvarop/ai/taps/tLossWatch.h"

namespace nSylP100 {

// Each latch before its note: what an interrupt takes from it meanwhile is noted by then.
tLossWatch::tLoss tLossWatch::look() const {
    nKvDiag100::tStatus2 dropped;
    const bool hasOverflowed = fifo_.isStatusBitSet(dropped) || isOverflowNoted_;
    if (converter_.isOverrunPending(dropped) || isOverrunNoted_)  // it can lie anywhere
        return {kStatusConverterOverrun, 0};
    if (hasOverflowed)  // behind a full FIFO, of whose first word a half may have been gone
        return {kStatusFIFOOverflow, fifo_.getLeastAtOverflow()};
    return {};
}

}  // namespace nSylP100
