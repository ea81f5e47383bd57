#include "kvvaror/driver/tDriverInitializer.h"

#include "kvdiagp/statusHelpers.h"
#include "kvvaror/driver/driverQueries.h"
#include "kvvaror/driver/fpgaImages.h"
#include "kvvaror/eeprom/calibrationLoaders.h"
#include "kvvaror/eeprom/layoutUpgrade.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::tDriverProxy;

namespace {

void bringUpOlderBoard(tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                       tStatus2& status) {
    const bool isSimulated = askDriver(proxy, kDriverIsSimulated, status) != 0;
    if (isSimulated) {
        const tMemorySizes usual = getUsualMemorySizes(descriptor);
        loadCalibrationConstants(proxy, descriptor, usual.ai, usual.ao, isSimulated, status);
        proxy.control(kDriverCreateResources, nullptr, nullptr, status);
        return;
    }
    const tMemorySizes found = downloadFPGAImages(proxy, descriptor, status);
    proxy.control(kDriverCreateResources, nullptr, nullptr, status);
    loadCalibrationConstants(proxy, descriptor, found.ai, found.ao, isSimulated, status);
    upgradeEEPROMLayout(proxy, descriptor, status);
}

void reportLoadFailure(tDriverProxy& proxy, i32 code) {
    tStatus2 dropped;
    nKvRt100::tFixedSizeControlParameterBlock in(sizeof(code), dropped);
    in.writeI32(code, &dropped.code);
    proxy.control(kDriverStartFailed, &in, nullptr, dropped);
}

}  // namespace

void tDriverInitializer::initialize(tDriverProxy& proxy, tStatus2& status) {
    const nSylRLP100::tBoardDescriptor* const descriptor = askBoardDescriptor(proxy, status);
    if (descriptor == nullptr)
        return;
    bringUp(proxy, *descriptor, status);
    if (status.code < 0)
        status.clear();
}

void tDriverInitializer::bringUp(tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                                 tStatus2& status) {
    if (status.code < 0)
        return;
    bringUpOlderBoard(proxy, descriptor, status);
    if (status.code < 0)
        reportLoadFailure(proxy, status.code);
}

}  // namespace nSylR100
