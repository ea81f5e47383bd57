/*
 * Takes an older board through its start by sending control codes to its driver: tear down, load
 * the FPGA images, create the resources, load the calibration. bringUp reports a failed start to
 * the driver and leaves the error in the status, and initialize then clears that error. Errors
 * that mean a clash with another user pass through both unchanged.
 */
#include "kvvaror/driver/tDriverInitializer.h"

#include <algorithm>

#include "kvdiagp/statusHelpers.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvaror/driver/fpgaImages.h"
#include "kvvaror/eeprom/calibrationLoaders.h"
#include "kvvaror/eeprom/layoutUpgrade.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::tDriverProxy;

namespace {

// A start that ends with one of these codes has met a user of the board, a reset, another start or the
// board's removal. Nothing is wrong with the board that is there now, and the other keeps it.
bool isFailedStart(const tStatus2& status) {
    constexpr i32 kMeetings[] = {kStatusHeldByOther, kStatusResourceGone, kStatusCancelled,
                                 kStatusNotInThisMode, kStatusObjectMissing};
    // A code of 0 or above is no failed start, and neither is a listed error: kStatusCancelled
    // gives false, so it is neither reported nor cleared.
    return status.code < 0 && std::ranges::find(kMeetings, status.code) == std::end(kMeetings);
}

void bringUpOlderBoard(tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                       tStatus2& status) {
    const bool isSimulated = askDriver(proxy, kDriverIsSimulated, status) != 0;
    proxy.control(kDriverTearDown, nullptr, nullptr, status);
    if (isSimulated) {
        // No download runs here that could return memory sizes, so the usual ones for this
        // descriptor take their place.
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
    // The report has its own status, so that trouble in sending it can't replace the start's
    // error.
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
    if (isFailedStart(status))
        status.clear();
}

void tDriverInitializer::bringUp(tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                                 tStatus2& status) {
    // An earlier error ends here, before the tear-down, so the board stays as it is and no failed
    // start is reported.
    if (status.code < 0)
        return;
    bringUpOlderBoard(proxy, descriptor, status);
    if (isFailedStart(status))
        reportLoadFailure(proxy, status.code);
}

}  // namespace nSylR100
