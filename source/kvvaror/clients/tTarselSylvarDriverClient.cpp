/*
 * Specialises the base client for boards that are identified under a full reservation. Besides a
 * temperature scalar, made after the base initialization, it offers access to power-up states if
 * the board's digital record has a non-zero power-up mode. Verification takes the children, the
 * routing and the device in that order, reads the product ID from the EEPROM and then gives the
 * reservations back.
 */
#include "kvvaror/clients/tTarselSylvarDriverClient.h"

#include "kvdiagp/steps.h"
#include "kvvaror/calibration/tarsel/tTarselCalibrationTemperatureDataScalar.h"
#include "kvvaror/children/tRemoteChildDeviceDisabler.h"
#include "kvvaror/eeprom/tRoutingSuspension.h"

namespace nSylR100 {

using nSylP100::bytesOf;
using nSylP100::tEEPROMPath;

void tTarselSylvarDriverClient::initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) {
    tBaseDriverClient::initialize(context, status);
    if (status.code >= 0)
        temperatureScalar_ =
            tryMake<tTarselCalibrationTemperatureDataScalar>(&status.code, *proxy_, *descriptor_);
}

nKvBroker100::tObject* tTarselSylvarDriverClient::queryInterface(const nKvBroker100::tClass& interfaceClass,
                                                                 tStatus2& status) {
    // With a failed status or without power-up states, the request goes on to the base class,
    // which does not offer this interface and answers null.
    if (status.code >= 0 && hasPowerupStates() &&
        sameClass(interfaceClass, nKvBroker100::staticGetClass<iDigitalPowerupStatesAccessor>()))
        return this;
    return tBaseDriverClient::queryInterface(interfaceClass, status);
}

void tTarselSylvarDriverClient::getPowerupExpertName(std::string& className, tStatus2& status) {
    // Without power-up states, className stays as the caller passed it and no error is raised.
    if (hasPowerupStates())
        tryAllocate(&status.code, [&] { className = "nKvPwrupX000::tProgPowerupDeviceExpert"; });
}

bool tTarselSylvarDriverClient::hasPowerupStates() const {
    // The null tests come first because this can be asked before initialize, when there is no
    // descriptor yet, and for a board without a digital record.
    return descriptor_ != nullptr && descriptor_->dioRecord != nullptr &&
           descriptor_->dioRecord->powerUpMode != 0;
}

// The cached write makes the next read go to the chip, because only uncommitted bytes are read from there
// again. The driver does not know who has reserved what, so only what this call has reserved is given back.
bool tTarselSylvarDriverClient::isIdentified(tStatus2& status) {
    struct tTaken {
        iChildDeviceDisabler& children;
        tRoutingSuspension routing;
        nKvRt120::tDriverProxy& proxy;
    };
    // Each entry pairs an action with its reversal, so a step that is added here must bring both.
    static constexpr nKvDiag100::tStep<tTaken> kTakeDevice[] = {
        {[](tTaken& taken, tStatus2& own) { taken.children.disable(own); },
         [](tTaken& taken, tStatus2& own) { taken.children.enable(own); }},
        {[](tTaken& taken, tStatus2& own) { taken.routing.begin(own); },
         [](tTaken& taken, tStatus2& own) { taken.routing.end(own); }},
        {[](tTaken& taken, tStatus2& own) {
             taken.proxy.control(kDriverReserveDevice, nullptr, nullptr, own);
         },
         [](tTaken& taken, tStatus2& own) {
             taken.proxy.control(kDriverReleaseDevice, nullptr, nullptr, own);
         }},
    };
    if (children_ == nullptr)
        children_ = createChildDeviceDisabler(*proxy_, status);
    u16 stored = 0;
    withEEPROM(*proxy_, *descriptor_, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
        tTaken taken{*children_, {*proxy_, *descriptor_, eeprom}, *proxy_};
        nKvDiag100::runSteps<tTaken>(taken, kTakeDevice, status);
        // A failed reservation leaves before the EEPROM is touched and does not reach undoSteps
        // below.
        if (status.code < 0)
            return;
        // The zero that stored still holds is what goes into the cache. The direct read then
        // replaces it with the chip's value.
        eeprom.writeValue(tEEPROMPath::kCached, kProductIDAddress, bytesOf(stored), status);
        eeprom.openForRead(status);
        eeprom.readValue(tEEPROMPath::kDirect, kProductIDAddress, bytesOf(stored), status);
        eeprom.close(status);
        // No test of the status stands before this call, so it is reached even after a failed
        // write or read.
        nKvDiag100::undoSteps<tTaken>(taken, kTakeDevice, status);
    });
    // The EEPROM value has 16 bits, so a descriptor value of 0x12345 would be compared as 0x2345.
    return stored == static_cast<u16>(descriptor_->productID);
}

}  // namespace nSylR100
