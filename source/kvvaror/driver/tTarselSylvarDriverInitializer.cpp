/*
 * Loads a newer board's stored calibration through its EEPROM, and leaves a simulated board or one
 * without a descriptor alone.
 */
#include "kvvaror/driver/tTarselSylvarDriverInitializer.h"

#include "kvvaror/access/driverQueries.h"
#include "kvvaror/eeprom/calibrationLoaders.h"

namespace nSylR100 {

void tTarselSylvarDriverInitializer::initialize(nKvRt120::tDriverProxy& proxy, nKvDiag100::tStatus2& status) {
    if (askDriver(proxy, kDriverIsSimulated, status) != 0)
        return;
    const nSylRLP100::tBoardDescriptor* const descriptor = askBoardDescriptor(proxy, status);
    if (descriptor == nullptr)
        return;
    // The loader runs inside the callback because it needs the EEPROM manager, which exists only
    // there.
    withEEPROMWhenFree(proxy, *descriptor, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
        tTarselSylvarCalKelmLoader::loadCalibrationData(proxy.getDeviceGUID(), "", eeprom, status);
    });
}

}  // namespace nSylR100
