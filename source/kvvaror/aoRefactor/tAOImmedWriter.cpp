/*
 * Writes samples to the DACs one after another, with a software update after each if the settings
 * ask for it.
 */
#include "kvvaror/aoRefactor/tAOImmedWriter.h"

#include <algorithm>
#include <cstring>

#include "kvdiagp/statusHelpers.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

u32 tAOImmedWriter::write(u32 samples, u32, const void* buffer, u32, tStatus2& status) {
    if (status.code < 0 || samples == 0)
        return 0;
    if (dacs_ == nullptr || (settings_.softwareUpdate != 0 && timing_ == nullptr))
        raise(status, kStatusObjectMissing);
    if (settings_.stride < sizeof(u16))
        raise(status, kStatusInconsistent);

    const u8* value = static_cast<const u8*>(buffer);
    u32 written = 0;
    while (written < samples && status.code >= 0) {
        for (nSylP100::iAO_DAC* const dac : dacs_->dacs) {
            u16 code;
            // Copied bytewise, because the stride may put a value at an odd address.
            std::memcpy(&code, value, sizeof code);
            dac->writeValue(&code, status);
            value += settings_.stride;
        }
        if (settings_.softwareUpdate != 0)
            timing_->softwareUpdate(status);
        // Counts a sample only if its DACs and its update all went without an error.
        written += status.code >= 0;
    }
    return written;
}

u32 tAOImmedWriter::getSampleSizeInBytes() {
    const u64 bytes = dacs_ != nullptr ? u64{settings_.stride} * dacs_->dacs.size() : 0;
    // Two DACs with a stride of 2^31 make 2^32 bytes, which is capped at 2^32 - 1 instead of
    // wrapping to 0.
    return static_cast<u32>(std::min<u64>(bytes, ~u32{0}));
}

}  // namespace nSylR100
