#include "kvvaror/dio/tTarselDigitalResources.h"

#include "kvvaror/dio/tTarselProgPowerupPrim.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

tTarselDigitalResources::tTarselDigitalResources(nSylP100::tTarselSylvarDevice& device,
                                                 const nSylP100::tDeviceInfo& info, tStatus2& status)
    : dio_(*device.dio),
      portReserver_(device.bus->getDeviceGUID()),
      pfiReserver_(device.bus->getDeviceGUID(), {}) {
    if (device.cdio != nullptr)
        changeDetection = tryMake<tPCITarselChangeDetectionPrim>(&status.code);
    if (changeDetection != nullptr)
        changeDetection->initialize(*device.bus->getDispatcher(), device.bus->getDeviceGUID(),
                                    dio_.latchingPrims, info, status);
    for (u32 port = 0; port < ports.size(); ++port)
        ports[port] =
            tryMake<nKvDigR110::tImmedDigResource>(&status.code, dio_.controllers[port].get(), status);
    if (dio_.commRoutingPrim != nullptr) {
        dio_.commRoutingPrim->setPortReserver(&portReserver_);
        dio_.commRoutingPrim->setPFIReserver(&pfiReserver_);
    }
    constexpr u32 kStatesInEEPROM = 1;
    if (const nSylRLP100::tDIORecord& record = *device.descriptor->dioRecord;
        record.powerUpMode == kStatesInEEPROM)
        powerup = tryMake<tTarselProgPowerupPrim>(&status.code, *device.calibration->eeprom, record, status);
    applyPowerupStates(status);
}

tTarselDigitalResources::~tTarselDigitalResources() {
    if (dio_.commRoutingPrim == nullptr)
        return;
    dio_.commRoutingPrim->setPFIReserver(nullptr);
    dio_.commRoutingPrim->setPortReserver(nullptr);
}

void tTarselDigitalResources::applyPowerupStates(tStatus2& status) {
    u32 count = 0;
    const nKvPwrupR000::tPowerupState* const states =
        powerup != nullptr ? powerup->read(count, status) : nullptr;
    dio_.applyPowerUpStates({states, count}, status);
}

}  // namespace nSylR100
