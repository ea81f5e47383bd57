/*
 * Specialises the base client for boards whose identity is read without reserving the device.
 * After the base initialization it adds a temperature scalar, and enabling may first reload FPGA
 * images. Identification compares a value read from the EEPROM with one taken from the descriptor,
 * and verifyDevice in the base turns a mismatch into an error.
 */
#include "kvvaror/clients/tDriverClient.h"

#include "kvhostp/iThread.h"
#include "kvvaror/calibration/qrt/tR77xCalibrationTemperatureDataScalar.h"
#include "kvvaror/driver/fpgaImages.h"
#include "kvvaror/eeprom/layoutUpgrade.h"
#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"

namespace nSylR100 {

void tDriverClient::initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) {
    tBaseDriverClient::initialize(context, status);
    if (status.code >= 0)
        temperatureScalar_ = tryMake<tR77xCalibrationTemperatureDataScalar>(&status.code, *descriptor_);
}

// Whoever used an R745 or R750 while it was disabled may have loaded anything into its FPGA, so the driver's
// images are loaded again. A driver that refuses them was not disabled, and still has them there.
void tDriverClient::enable(tStatus2& status) {
    constexpr u32 kFPGAStartMilliseconds = 500;
    if (status.code >= 0 && descriptor_ != nullptr && !isSimulated_ &&
        descriptor_->variantTag == nSylRLP100::tVariantTag::kLpl) {
        // The download has its own status because kStatusNotInThisMode is an expected answer: it
        // ends the call without an error and without kDriverReclaim. Other results are merged into
        // the caller's status.
        tStatus2 download;
        reloadMainImages(*proxy_, *descriptor_, download);
        if (download.code == kStatusNotInThisMode)
            return;
        status.mergeStatus(download);
        if (status.code >= 0)
            tThreadUtility::sleep(kFPGAStartMilliseconds);
    }
    tBaseDriverClient::enable(status);
}

bool tDriverClient::isIdentified(tStatus2& status) {
    const bool hasProductID = !hasFixedEEPROMLayout(*descriptor_);
    // Starts at zero because the fixed layout fills only the first byte. On a little-endian host
    // that is the low one, so a stored 0x4C becomes 0x004C and compares directly with the
    // identification byte.
    u16 stored = 0;
    const std::span<u8> bytes = nSylP100::bytesOf(stored);
    withEEPROM(*proxy_, *descriptor_, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
        eeprom.setArea(nSylP100::kSelfCalibrationArea, status);
        eeprom.openForRead(status);
        if (hasProductID)
            eeprom.readValue(nSylP100::tEEPROMPath::kDirect, kProductIDAddress, bytes, status);
        else
            eeprom.readValue(nSylP100::tEEPROMPath::kDirect, kIdentificationAddress, bytes.first(1), status);
        // A failure to close is dropped, so it cannot spoil a value that was read well.
        nKvDiag100::runDropped([&](tStatus2& own) { eeprom.close(own); });
    });
    return stored ==
           (hasProductID ? static_cast<u16>(descriptor_->productID) : getIdentificationByte(*descriptor_));
}

}  // namespace nSylR100
