#include "kvvaror/ai/tAIReadable.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

u32 tAIReadable::read(u8* target, u32 count, tStatus2& status) {
    const u32 samples = count / sizeof(u16);
    if (fifo->isRestOverdue(samples, status))
        return 0;
    return fifo->read(reinterpret_cast<u16*>(target), samples, status) * sizeof(u16);
}

// Returns the size of one sample at most, because the FIFO only tells whether it is empty.
u32 tAIReadable::getReadableCount(tStatus2& status) {
    return status.code < 0 || fifo->isEmpty(status, nSylP100::tBaseAIDeviceFIFO::kCountsSingleSample)
               ? 0
               : sizeof(u16);
}

}  // namespace nSylR100
