#include "kvvaror/ai/tAIReadable.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

u32 tAIReadable::read(u8* target, u32 count, tStatus2& status) {
    const u32 samples = count / sizeof(u16);
    if (fifo->isRestOverdue(samples, status))
        return 0;
    u16* const destination = reinterpret_cast<u16*>(target);
    const u32 taken = fifo->read(destination, samples, status);
    // The data of a board that has gone meanwhile are all ones, but then its FIFO does not answer either.
    if (taken != 0 && destination[taken - 1] == 0xFFFF)
        fifo->isHalfFull(status);
    return status.code < 0 ? 0 : taken * sizeof(u16);
}

// Returns the size of one sample at most, because the FIFO only tells whether it is empty.
u32 tAIReadable::getReadableCount(tStatus2& status) {
    return status.code < 0 || fifo->isEmpty(status, nSylP100::tBaseAIDeviceFIFO::kCountsSingleSample)
               ? 0
               : sizeof(u16);
}

}  // namespace nSylR100
