/*
 * Writes line levels through the output FIFO, and makes the six taps on FIFOs that the derived
 * class has to make first.
 */
#include "kvvarop/cdio/tBaseCDIOSubsystem.h"

#include "kvvarop/cdio/tCDIOFIFO.h"

namespace nSylP100 {

u32 iImmedDigWriteRedirector::write(u32 mask, u32 value, nKvDiag100::tStatus2& status) {
    u32 levels = 0;
    // A sample left in the FIFO would go out ahead of this one.
    fifo_.clear(status);
    read(nKvDigP100::kAllLines, levels, status);
    // A sample carries all lines, so those outside the mask repeat their levels: 1100 with mask
    // 0110 and value 0010 gives 1010.
    levels = (levels & ~mask) | (value & mask);
    std::array<u8, sizeof levels> sample{};
    for (u32 byte = 0; byte < sample.size(); ++byte)
        sample[byte] = static_cast<u8>(levels >> kBitsInSampleByte * byte);
    const u32 written = fifo_.write(sample.data(), fifo_.getBytesPerSample(), status);
    fifo_.strobe(status);
    return written;
}

void tBaseCDIOSubsystem::createTaps(const nKvBroker100::tGUID& device, const tDeviceInfo& info,
                                    nKvDiag100::tStatus2& status) {
    // After an error a FIFO may be null, and it is dereferenced below.
    if (status.code < 0)
        return;
    cdiInterruptTap = tryMake<tBaseCDIInterruptTap>(&status.code, *cdiFIFO, info, status);
    cdiImmediateTap = tryMake<tBaseCDIImmediateTap>(&status.code, *cdiFIFO, device, status);
    cdiDMATap = tryMake<tBaseCDIDMATap>(&status.code, *cdiFIFO, info, status);
    cdoInterruptTap = tryMake<tBaseCDOInterruptTap>(&status.code, *cdoFIFO, info, status);
    cdoImmediateTap = tryMake<tBaseCDOImmediateTap>(&status.code, *cdoFIFO, device, status);
    cdoDMATap = tryMake<tBaseCDODMATap>(&status.code, *cdoFIFO, info, status);
    if (status.code < 0)
        return;
    // The other taps took the device info in their constructors.
    cdiImmediateTap->setDeviceInfo(info, status);
    cdoImmediateTap->setDeviceInfo(info, status);
}

}  // namespace nSylP100
