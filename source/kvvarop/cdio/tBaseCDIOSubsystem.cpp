#include "kvvarop/cdio/tBaseCDIOSubsystem.h"

namespace nSylP100 {

void tBaseCDIOSubsystem::createTaps(const nKvBroker100::tGUID& device, const tDeviceInfo& info,
                                    nKvDiag100::tStatus2& status) {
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
    cdiImmediateTap->setDeviceInfo(info, status);
    cdoImmediateTap->setDeviceInfo(info, status);
}

}  // namespace nSylP100
