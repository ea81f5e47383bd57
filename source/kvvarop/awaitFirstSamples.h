#pragma once

#include <atomic>

#include "kvhostp/iDMAChannel.h"
#include "kvvarop/pollUntil.h"

namespace nSylP100 {

// A bus takes its time with the first transfer to an output's FIFO. So the start waits until the FIFO has as
// many samples as it asks for, or all that there are. It is refused only if some of the `needed` ones,
// counted as the channel does, are missing when the time is over. `countSupplied` answers how many have been
// written, at least as far as the FIFO could take them. The flag ends the wait.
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
