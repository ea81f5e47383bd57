#pragma once

#include <atomic>

#include "kvhostp/iDMAChannel.h"
#include "kvvarop/pollUntil.h"

namespace nSylP100 {

// Holds the start of an output back until DMA has brought as many samples as the FIFO asks for, or all that
// there are: on a real bus that takes its time. The start is refused only if `needed` have not come when the
// time is over. The channel says what it counts as one.
template <class CountSupplied, class IsAsking>
void awaitFirstSamples(const iDMAChannel& channel, u64 needed, CountSupplied&& countSupplied,
                       IsAsking&& isAsking, const std::atomic<bool>& isCancelled,
                       nKvDiag100::tStatus2& status) {
    constexpr u32 kLongestWait = 100;  // milliseconds
    bool hasNeeded = false;
    const auto isReady = [&] {
        const u64 arrived = channel.getTransferCount(&status.code);
        const bool hasAll = arrived >= countSupplied();
        hasNeeded = hasAll || arrived >= needed;
        return isCancelled || hasAll || (hasNeeded && !isAsking());
    };
    pollUntil(isReady, kLongestWait, kMilliseconds, status);
    if (isCancelled)
        raise(status, kStatusCancelled);
    else if (!hasNeeded)
        raise(status, kStatusFIFOUnderflow);
}

}  // namespace nSylP100
