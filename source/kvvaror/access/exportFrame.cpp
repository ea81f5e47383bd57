/*
 * Runs a body of work on a device given by name. The name leads through the hardware configuration
 * to a GUID, which gives both the board's descriptor and the driver proxy that the body receives.
 */
#include "kvvaror/access/exportFrame.h"

#include "kvdiagp/statusHelpers.h"
#include "kvvaror/hardwareConfiguration.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylR100 {

i32 runExport(const char* deviceName, const tExportBody& body) {
    nKvDiag100::tStatus2 status;
    if (deviceName == nullptr)
        raise(status, kStatusObjectMissing);
    nKvDevCfg100::tDevCfgConfiguration* const configuration = getHardwareConfiguration(status);
    if (configuration == nullptr)
        return status.code;
    nKvDevCfg100::tDeviceConfiguration& devices = configuration->getDeviceConfiguration();
    const nKvBroker100::tGUID guid =
        devices.getDeviceGuidByDeviceIdentifier(nSylRLP100::bytesToWideString(deviceName, status), status);
    const auto* const descriptor =
        nSylRLP100::findBoardDescriptor(devices.getProductNumber(guid, status), status);
    nKvRt120::tDriverProxy proxy(guid, status);
    // A missing descriptor comes with an error, so this test also protects the dereference.
    if (status.code >= 0)
        body(proxy, *descriptor, status);
    return status.code;
}

}  // namespace nSylR100
